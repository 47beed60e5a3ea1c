import { clamp, positiveModulo } from "@ground/basics";
import { evaluateBezierHandles } from "../../draw/easing";
import {
  type BentoBlock,
  type BentoLayout,
  type BentoParams,
  type BentoPlace,
  type BentoTransition,
  bentoFirstLayoutOf,
  orderBentoBlocksByPlacement,
} from "./state";

/**
 * A bento rests on each layout and then turns it into the next one, the last into the first. The transition after a
 * layout has the layout's number.
 */

const pauseOf = ({ delay }: BentoParams) => Math.max(0, delay);
const travelOf = ({ duration }: BentoParams) => Math.max(0.05, duration);
const staggerOf = ({ stagger }: BentoParams) => Math.max(0, stagger);

/** What a transition is like: its own settings, else those of all. */
export function bentoTransitionFor(state: BentoParams, index: number): BentoTransition {
  const { transition, pushAxis, zigzagSplit, waves, layouts } = state;
  return { transition, pushAxis, zigzagSplit, ...waves[positiveModulo(index, layouts.length)] };
}

export const hasWaveOverride = ({ waves }: BentoParams, index: number): boolean =>
  Object.keys(waves[index] ?? {}).length > 0;

/** The two layouts of a transition. */
export const layoutsOf = ({ layouts }: BentoParams, index: number): [from: BentoLayout, to: BentoLayout] => [
  layouts[positiveModulo(index, layouts.length)],
  layouts[positiveModulo(index + 1, layouts.length)],
];

/** Pushed blocks leave and come one by one; else a block that stays moves once. */
const movesSeparately = ({ transition }: BentoTransition) => transition === "push" || transition === "zigzag";

/** How many moves follow each other in a transition. */
function bentoTransitionSteps(state: BentoParams, index: number): number {
  const [from, to] = layoutsOf(state, index).map((layout) =>
    orderBentoBlocksByPlacement(layout, state.blocks),
  );
  const isSeparate = movesSeparately(bentoTransitionFor(state, index));
  return Math.max(1, isSeparate ? from.length + to.length : new Set([...from, ...to]).size);
}

const bentoTransitionSpan = (state: BentoParams, index: number): number =>
  travelOf(state) + staggerOf(state) * (bentoTransitionSteps(state, index) - 1);

const spans = new WeakMap<BentoParams, readonly number[]>();

/** Seconds of each transition. */
function spansOf(state: BentoParams): readonly number[] {
  let known = spans.get(state);
  if (!known)
    spans.set(state, (known = state.layouts.map((_layout, index) => bentoTransitionSpan(state, index))));
  return known;
}

/** Seconds until a bento begins anew. A single layout just stands for as long as it rests. */
export function bentoCycleSeconds(state: BentoParams): number {
  const pause = pauseOf(state);
  if (state.layouts.length < 2) return Math.max(0.5, pause);
  return Math.max(
    0.5,
    spansOf(state).reduce((sum, span) => sum + pause + span, 0),
  );
}

/** When a layout's rest begins. */
export const bentoLayoutStart = (state: BentoParams, index: number): number =>
  spansOf(state)
    .slice(0, clamp(index, 0, state.layouts.length - 1))
    .reduce((sum, span) => sum + pauseOf(state) + span, 0);

export type BentoPhase =
  | { kind: "pause"; layout: number }
  /** `t` counts the seconds since the transition after a layout began. */
  | { kind: "transition"; from: number; t: number; span: number };

/** Times that fall a hair short of a layout's rest belong to it. */
const TOLERANCE_S = 1e-6;
/** The first frame of a transition still shows the layout at rest. */
const BENTO_PAUSE_HOLD = 1 / 30 + TOLERANCE_S;

export function bentoPhaseAt(state: BentoParams, time: number): BentoPhase {
  if (state.layouts.length < 2 || !Number.isFinite(time)) return { kind: "pause", layout: 0 };
  const pause = pauseOf(state);
  let left = positiveModulo(time, bentoCycleSeconds(state));
  for (const [from, span] of spansOf(state).entries()) {
    if (left < pause + BENTO_PAUSE_HOLD) return { kind: "pause", layout: from };
    if (left < pause + span - TOLERANCE_S) return { kind: "transition", from, t: left - pause, span };
    left -= pause + span;
  }
  return { kind: "pause", layout: 0 };
}

/** The layout that is seen at a time: halfway through a transition it is the next one. */
export function bentoLayoutAt(state: BentoParams, time: number): number {
  const phase = bentoPhaseAt(state, time);
  if (phase.kind === "pause") return phase.layout;
  return phase.t < phase.span / 2 ? phase.from : (phase.from + 1) % state.layouts.length;
}

/** How far a block is on its way, when so many began before it. */
export function bentoBlockProgress(state: BentoParams, t: number, before: number): number {
  const share = clamp((t - staggerOf(state) * before) / travelOf(state), 0, 1);
  return evaluateBezierHandles(share, state.bezier);
}

/** When a block first comes in; null for one that no layout shows. */
function bentoBlockEntryTime(state: BentoParams, { id }: BentoBlock): number | null {
  const { layouts } = state;
  const first = bentoFirstLayoutOf(state, id);
  if (first < 0) return null;
  return bentoLayoutStart(state, positiveModulo(first - 1, layouts.length)) + pauseOf(state);
}

/** The second of the film in a block: it begins when the block first comes in. */
export function bentoSlotTime(state: BentoParams, slot: number, time: number): number {
  const { blocks, layouts, videoLoop } = state;
  const block = blocks[slot];
  if (!videoLoop || !block || layouts.length < 2 || !Number.isFinite(time)) return time;
  const start = bentoBlockEntryTime(state, block);
  return start === null ? time : positiveModulo(time - start, bentoCycleSeconds(state));
}

export type SplitAxis = "rows" | "columns";
interface Band {
  from: number;
  to: number;
}

const sideOf = ({ c, r, w, h }: BentoPlace, axis: SplitAxis): [start: number, size: number] =>
  axis === "rows" ? [r, h] : [c, w];
const tracksOf = ({ cols, rows }: BentoLayout, axis: SplitAxis) => (axis === "rows" ? rows : cols);

/** Where a layout can be cut through without cutting a block, as shares of its height or width. */
function bentoCutLines(layout: BentoLayout, axis: SplitAxis): number[] {
  const tracks = tracksOf(layout, axis);
  const sides = Object.values(layout.places).flatMap((place) => (place ? [sideOf(place, axis)] : []));
  return Array.from({ length: tracks - 1 }, (_, at) => at + 1)
    .filter((line) => !sides.some(([start, size]) => start < line && line < start + size))
    .map((line) => line / tracks);
}

/** The strips into which two layouts can both be cut. */
export function bentoZigzagBands(from: BentoLayout, to: BentoLayout, axis: SplitAxis): Band[] {
  const others = bentoCutLines(to, axis);
  const shared = bentoCutLines(from, axis).filter((line) =>
    others.some((other) => Math.abs(other - line) < 1e-6),
  );
  const edges = [0, ...shared, 1];
  return edges.slice(1).map((edge, at) => ({ from: edges[at], to: edge }));
}

export function bentoBandOf(bands: readonly Band[], layout: BentoLayout, place: BentoPlace, axis: SplitAxis) {
  const [start, size] = sideOf(place, axis);
  const middle = (start + size / 2) / tracksOf(layout, axis);
  return Math.max(
    0,
    bands.findIndex(({ from, to }) => from - 1e-9 <= middle && middle < to + 1e-9),
  );
}

/** Whether a transition can send strips of the picture to opposite sides. */
export const bentoWaveCanSplit = (state: BentoParams, index: number, axis: SplitAxis): boolean =>
  state.layouts.length > 1 && bentoZigzagBands(...layoutsOf(state, index), axis).length > 1;

export const bentoAllWavesCanSplit = (state: BentoParams, axis: SplitAxis): boolean =>
  state.layouts.length > 1 && state.layouts.every((_layout, index) => bentoWaveCanSplit(state, index, axis));

/** The way in which a zig zag cuts: "mixed" takes turns where both are possible. */
export function bentoZigzagAxis(state: BentoParams, index: number): SplitAxis {
  const { zigzagSplit } = bentoTransitionFor(state, index);
  if (zigzagSplit !== "mixed") return zigzagSplit;
  const [rows, columns] = [
    bentoWaveCanSplit(state, index, "rows"),
    bentoWaveCanSplit(state, index, "columns"),
  ];
  if (rows && columns) return index % 2 ? "columns" : "rows";
  return columns ? "columns" : "rows";
}
