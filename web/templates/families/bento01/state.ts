import type { TemplateParams } from "@document/world/templates";
import { type Box, clampRound } from "@ground/basics";
import type { BezierEasing } from "../../draw/easing";
import type { FamilySettings } from "../../registry/settings";

/** A block's cells: those of its top left corner, and how many it covers. */
export interface BentoPlace {
  c: number;
  r: number;
  w: number;
  h: number;
}

/** The first block shows the first picture, and so on. */
export interface BentoBlock {
  id: string;
}

/** One arrangement. A block without a place isn't part of it. */
export interface BentoLayout {
  cols: number;
  rows: number;
  places: Readonly<Record<string, BentoPlace | null>>;
}

export const TRANSITIONS = ["fade", "push", "morph", "zigzag"] as const;
const PUSH_AXES = ["left", "right", "up", "down", "mixed"] as const;
const ZIGZAG_SPLITS = ["rows", "columns", "mixed"] as const;

/** How one layout turns into the next. */
export interface BentoTransition {
  transition: (typeof TRANSITIONS)[number];
  /** The side through which pushed blocks leave. */
  pushAxis: (typeof PUSH_AXES)[number];
  zigzagSplit: (typeof ZIGZAG_SPLITS)[number];
}

/** What a transition does differently from all others. */
export type BentoWave = Partial<BentoTransition> | null;

export interface BentoParams extends BentoTransition {
  blocks: readonly BentoBlock[];
  layouts: readonly BentoLayout[];
  /** The one after each layout. */
  waves: readonly BentoWave[];
  /** Seconds that a block travels, that a layout rests, and from one block's start to the next one's. */
  duration: number;
  delay: number;
  stagger: number;
  gap: number;
  margin: number;
  cornerRadius: number;
  bezier: Readonly<BezierEasing>;
  /** Films begin anew when their block comes in. */
  videoLoop: boolean;
}

export const BENTO_MIN_TRACKS = 2;
export const BENTO_MAX_TRACKS = 8;
export const BENTO_MAX_LAYOUTS = 6;
export const BENTO_MAX_BLOCKS = 64;

/** How layouts turn into each other where nothing else is said. */
export const USUAL_TRANSITION: BentoTransition = {
  transition: "morph",
  pushAxis: "left",
  zigzagSplit: "rows",
};

export const clampTracks = (tracks: unknown): number =>
  typeof tracks === "number" && Number.isFinite(tracks)
    ? clampRound(tracks, BENTO_MIN_TRACKS, BENTO_MAX_TRACKS)
    : 4;

/** Brings a place into its grid. One that is too large shrinks first. */
export function clampPlace({ c, r, w, h }: BentoPlace, { cols, rows }: Tracks): BentoPlace {
  const width = clampRound(w, 1, cols);
  const height = clampRound(h, 1, rows);
  return {
    c: clampRound(c, 0, cols - width),
    r: clampRound(r, 0, rows - height),
    w: width,
    h: height,
  };
}

export type Tracks = Pick<BentoLayout, "cols" | "rows">;

const fieldsOf = (value: unknown) =>
  typeof value === "object" && value !== null ? (value as Record<string, unknown>) : {};
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const oneOf = <T extends string>(choices: readonly T[], value: unknown): T | undefined =>
  choices.find((choice) => choice === value);

/** Older templates know only the axis. */
const OLD_AXES: Readonly<Record<string, string>> = { horizontal: "left", vertical: "up" };
const normalizePushAxis = (value: unknown) => oneOf(PUSH_AXES, OLD_AXES[String(value)] ?? value);

function readTransition(value: unknown): Partial<BentoTransition> {
  const { transition, pushAxis, zigzagSplit } = fieldsOf(value);
  const read = {
    transition: oneOf(TRANSITIONS, transition),
    pushAxis: normalizePushAxis(pushAxis),
    zigzagSplit: oneOf(ZIGZAG_SPLITS, zigzagSplit),
  };
  return Object.fromEntries(Object.entries(read).filter(([, choice]) => choice));
}

function readPlace(value: unknown, tracks: Tracks): BentoPlace | null {
  const { c, r, w = 1, h = 1 } = fieldsOf(value) as Partial<BentoPlace>;
  const place = { c, r, w, h } as BentoPlace;
  return Object.values(place).every(Number.isFinite) ? clampPlace(place, tracks) : null;
}

function readBlocks(value: unknown): BentoBlock[] {
  const found = new Map<string, number>();
  for (const entry of listOf(value)) {
    const { id, slot } = fieldsOf(entry);
    if (typeof id !== "string" || !id || found.has(id) || found.size >= BENTO_MAX_BLOCKS) continue;
    found.set(id, Number.isInteger(slot) && Number(slot) >= 0 ? Number(slot) : Number.POSITIVE_INFINITY);
  }
  // Some name the picture that they show. The others follow, and all keep their order else.
  const order = [...found].sort(([, a], [, b]) => (a === b ? 0 : a - b));
  return order.map(([id]) => ({ id }));
}

function readLayouts(value: unknown, blocks: readonly BentoBlock[]): BentoLayout[] {
  const stored = listOf(value).filter((entry) => typeof entry === "object" && entry !== null);
  return stored.slice(0, BENTO_MAX_LAYOUTS).map((entry) => {
    const layout = fieldsOf(entry);
    const tracks = { cols: clampTracks(layout.cols), rows: clampTracks(layout.rows) };
    const places = fieldsOf(layout.places);
    const placeOf = (id: string) => (Object.hasOwn(places, id) ? readPlace(places[id], tracks) : null);
    return { ...tracks, places: Object.fromEntries(blocks.map(({ id }) => [id, placeOf(id)])) };
  });
}

const states = new WeakMap<TemplateParams, BentoParams>();

type Plain = "duration" | "delay" | "stagger" | "gap" | "margin" | "cornerRadius" | "bezier" | "videoLoop";
type Stored = Pick<BentoParams, Plain> & { readonly blocks: unknown; readonly layouts: unknown };

/** The bento in stored parameters, which may come from anybody. Where they hold no layout, the standard gives its own. */
export function normalizeBentoParams(
  params: TemplateParams,
  { read, standard }: Pick<FamilySettings<Stored>, "read" | "standard">,
): BentoParams {
  const known = states.get(params);
  if (known) return known;
  const { duration, delay, stagger, gap, margin, cornerRadius, bezier, videoLoop } = read(params);
  const hasLayouts = listOf(params.layouts).some((entry) => typeof entry === "object" && entry !== null);
  const stored = readBlocks(params.blocks);
  const blocks = stored.length || hasLayouts ? stored : readBlocks(standard.blocks);
  const state: BentoParams = {
    ...USUAL_TRANSITION,
    ...readTransition(params),
    blocks,
    layouts: readLayouts(hasLayouts ? params.layouts : standard.layouts, blocks),
    waves: listOf(params.waves).map((wave) => {
      const read = readTransition(wave);
      return Object.keys(read).length ? read : null;
    }),
    ...{ duration, delay, stagger, gap, margin, cornerRadius, bezier, videoLoop },
  };
  states.set(params, state);
  return state;
}

/** The place of a block among all, by which it has its picture; -1 for one that is gone. */
export const bentoBlockIndex = (blocks: readonly BentoBlock[], id: string): number =>
  blocks.findIndex((block) => block.id === id);

/** The first layout that shows a block; -1 when none does. */
export const bentoFirstLayoutOf = ({ layouts }: Pick<BentoParams, "layouts">, id: string): number =>
  layouts.findIndex(({ places }) => places[id]);

/** The blocks that a layout shows, in reading order. */
export function orderBentoBlocksByPlacement(
  { places }: Pick<BentoLayout, "places">,
  blocks: readonly BentoBlock[],
): string[] {
  const placed = blocks.flatMap(({ id }) => {
    const place = places[id];
    return place ? [{ id, place }] : [];
  });
  return placed.sort((a, b) => a.place.r - b.place.r || a.place.c - b.place.c).map(({ id }) => id);
}

export const bentoPlacesOverlap = (a: BentoPlace, b: BentoPlace): boolean =>
  a.c < b.c + b.w && b.c < a.c + a.w && a.r < b.r + b.h && b.r < a.r + a.h;

export const sameBentoPlace = (a: BentoPlace, b: BentoPlace): boolean =>
  a.c === b.c && a.r === b.r && a.w === b.w && a.h === b.h;

/** The cells that no block covers, row by row. */
export function bentoHoles(layout: BentoLayout): BentoPlace[] {
  const placed = Object.values(layout.places).filter((place) => place !== null);
  return Array.from({ length: layout.cols * layout.rows }, (_, at) => ({
    c: at % layout.cols,
    r: Math.floor(at / layout.cols),
    w: 1,
    h: 1,
  })).filter((cell) => !placed.some((place) => bentoPlacesOverlap(place, cell)));
}

interface Spacing {
  gap: number;
  margin: number;
}

/** The size of one cell in a frame. */
export const bentoCellSize = (
  { cols, rows }: Tracks,
  frame: { width: number; height: number },
  { gap, margin }: Spacing,
) => ({
  width: Math.max(1, (frame.width - 2 * margin - (cols - 1) * gap) / cols),
  height: Math.max(1, (frame.height - 2 * margin - (rows - 1) * gap) / rows),
});

/** Where a place lies in a frame. */
export function bentoPlaceRect(
  { c, r, w, h }: BentoPlace,
  tracks: Tracks,
  frame: { width: number; height: number },
  spacing: Spacing,
): Box {
  const { gap, margin } = spacing;
  const cell = bentoCellSize(tracks, frame, spacing);
  return {
    x: margin + c * (cell.width + gap),
    y: margin + r * (cell.height + gap),
    width: w * cell.width + (w - 1) * gap,
    height: h * cell.height + (h - 1) * gap,
  };
}
