import type { Box, Size } from "@ground/basics";
import {
  type BentoLayout,
  type BentoParams,
  bentoPlaceRect,
  orderBentoBlocksByPlacement,
  sameBentoPlace,
} from "./state";
import {
  bentoBandOf,
  bentoBlockProgress,
  bentoPhaseAt,
  bentoTransitionFor,
  bentoZigzagAxis,
  bentoZigzagBands,
  layoutsOf,
} from "./timing";

/** A block as it is drawn. */
export interface DrawnBlock {
  id: string;
  rect: Box;
  alpha: number;
  /** It is still, or already, enough there to be pointed at. */
  isSolid: boolean;
}

export interface BentoFrame {
  /** The lowest first. */
  blocks: DrawnBlock[];
  /** Blocks that pass the margin are cut there. */
  isClipped: boolean;
}

type Direction = "left" | "right" | "up" | "down";

const OPPOSITE_DIRECTION: Readonly<Record<Direction, Direction>> = {
  left: "right",
  right: "left",
  up: "down",
  down: "up",
};

const middleOf = ({ x, y, width, height }: Box) => ({ x: x + width / 2, y: y + height / 2 });

const lerpRect = (a: Box, b: Box, share: number): Box => ({
  x: a.x + (b.x - a.x) * share,
  y: a.y + (b.y - a.y) * share,
  width: a.width + (b.width - a.width) * share,
  height: a.height + (b.height - a.height) * share,
});

const offsetRect = (rect: Box, dx: number, dy: number): Box => ({
  ...rect,
  x: rect.x + dx,
  y: rect.y + dy,
});

export function scaleRectAboutCentre(rect: Box, scale: number): Box {
  const { x, y } = middleOf(rect);
  const [width, height] = [rect.width * scale, rect.height * scale];
  return { x: x - width / 2, y: y - height / 2, width, height };
}

export const differenceOf = (a: Box, b: Box): number =>
  Math.abs(a.x - b.x) + Math.abs(a.y - b.y) + Math.abs(a.width - b.width) + Math.abs(a.height - b.height);

const distanceToEdge = (rect: Box, direction: Direction, frame: Size): number =>
  ({
    left: rect.x,
    right: frame.width - rect.x - rect.width,
    up: rect.y,
    down: frame.height - rect.y - rect.height,
  })[direction];

/** The side of the frame that a block is nearest to; on equal distances the earlier one. */
function nearestEdgeDirection(rect: Box, frame: Size): Direction {
  const { x, y } = middleOf(rect);
  const distances: [Direction, number][] = [
    ["left", x],
    ["right", frame.width - x],
    ["up", y],
    ["down", frame.height - y],
  ];
  return distances.reduce((nearest, next) => (next[1] < nearest[1] ? next : nearest))[0];
}

const isSolid = (alpha: number) => alpha >= 0.5;

/** Where all blocks of a bento are at a time. */
export function arrangeBento(state: BentoParams, time: number, frame: Size): BentoFrame {
  const phase = bentoPhaseAt(state, time);
  if (phase.kind === "pause") return atRest(state, state.layouts[phase.layout], frame);
  const { from, t } = phase;
  const turn = { state, from, t, frame, layouts: layoutsOf(state, from) };
  const { transition } = bentoTransitionFor(state, from);
  if (transition === "morph") return morph(turn);
  return transition === "fade" ? fade(turn) : push(turn, transition === "zigzag");
}

function atRest(state: BentoParams, layout: BentoLayout | undefined, frame: Size): BentoFrame {
  const ids = layout ? orderBentoBlocksByPlacement(layout, state.blocks) : [];
  const blocks = ids.map((id) => ({ id, rect: rectOf(state, layout!, frame, id), alpha: 1, isSolid: true }));
  return { blocks, isClipped: false };
}

const rectOf = (state: BentoParams, layout: BentoLayout, frame: Size, id: string): Box =>
  bentoPlaceRect(layout.places[id]!, layout, frame, state);

interface Turn {
  state: BentoParams;
  /** The layout that turns into the next one. */
  from: number;
  t: number;
  frame: Size;
  layouts: [from: BentoLayout, to: BentoLayout];
}

/** The order in which blocks set off: those that were there first. */
const bentoStaggerOrder = (leaving: readonly string[], coming: readonly string[]) =>
  new Map([...new Set([...leaving, ...coming])].map((id, rank) => [id, rank]));

/** Blocks travel to their next places; others shrink away or grow out of nothing. */
function morph({ state, t, frame, layouts: [from, to] }: Turn): BentoFrame {
  const leaving = orderBentoBlocksByPlacement(from, state.blocks);
  const coming = orderBentoBlocksByPlacement(to, state.blocks);
  const ranks = bentoStaggerOrder(leaving, coming);
  const progressOf = (id: string) => bentoBlockProgress(state, t, ranks.get(id)!);

  const gone = leaving
    .filter((id) => !to.places[id])
    .map((id): DrawnBlock => {
      const p = progressOf(id);
      const rect = scaleRectAboutCentre(rectOf(state, from, frame, id), 1 - 0.15 * p);
      return { id, rect, alpha: 1 - p, isSolid: isSolid(1 - p) };
    });
  const arrived = coming.map((id) => {
    const p = progressOf(id);
    const target = rectOf(state, to, frame, id);
    const isNew = !from.places[id];
    const start = isNew ? null : rectOf(state, from, frame, id);
    const rect = start ? lerpRect(start, target, p) : scaleRectAboutCentre(target, 0.85 + 0.15 * p);
    const isMoving = p > 0 && p < 1 && (!start || differenceOf(start, target) > 0);
    return { id, rect, alpha: isNew ? p : 1, isSolid: true, order: isMoving ? 1 + ranks.get(id)! : 0 };
  });
  // What moves passes over what rests.
  return { blocks: [...gone, ...arrived.sort((a, b) => a.order - b.order)], isClipped: false };
}

/** Blocks stay where they are and fade; one that has the same place in both layouts just stays. */
function fade({ state, t, frame, layouts: [from, to] }: Turn): BentoFrame {
  const isSameGrid = from.cols === to.cols && from.rows === to.rows;
  const stays = (id: string) => {
    const [before, after] = [from.places[id], to.places[id]];
    return isSameGrid && before && after ? sameBentoPlace(before, after) : false;
  };
  const leaving = orderBentoBlocksByPlacement(from, state.blocks).map((id, rank): DrawnBlock => {
    const alpha = 1 - bentoBlockProgress(state, t, rank);
    return { id, rect: rectOf(state, from, frame, id), alpha, isSolid: isSolid(alpha) };
  });
  const coming = orderBentoBlocksByPlacement(to, state.blocks).map((id, rank): DrawnBlock => {
    const alpha = stays(id) ? 1 : bentoBlockProgress(state, t, rank);
    return { id, rect: rectOf(state, to, frame, id), alpha, isSolid: true };
  });
  return { blocks: [...leaving.filter(({ id }) => !stays(id)), ...coming], isClipped: false };
}

/** The way of a block out of the frame. */
function bentoPushOffset(direction: Direction, { width, height }: Size, { gap, margin }: BentoParams) {
  const [across, down] = [width, height].map((side) => Math.max(0, side - 2 * margin) + gap);
  if (direction === "left" || direction === "right")
    return { dx: direction === "left" ? -across : across, dy: 0 };
  return { dx: 0, dy: direction === "up" ? -down : down };
}

/** Keeps the strips of a zig zag apart when blocks are put in order. */
const BAND = 1e7;

/**
 * One layout pushes the other out of the frame. In a zig zag its strips go to opposite sides. The blocks nearest to
 * where they leave go first, and the next layout follows them.
 */
function push({ state, from: index, t, frame, layouts }: Turn, isZigzag: boolean): BentoFrame {
  const { pushAxis } = bentoTransitionFor(state, index);
  const axis = bentoZigzagAxis(state, index);
  const bands = isZigzag ? bentoZigzagBands(...layouts, axis) : [];
  const isUpright = isZigzag ? axis === "columns" : pushAxis === "up" || pushAxis === "down";
  const behind = isUpright ? frame.height : frame.width;
  const [gone, next] = layouts.map((layout) => orderBentoBlocksByPlacement(layout, state.blocks));

  const travelling = [gone, next].flatMap((ids, side) => {
    const layout = layouts[side];
    return ids.map((id, place) => {
      const rect = rectOf(state, layout, frame, id);
      const band = isZigzag ? bentoBandOf(bands, layout, layout.places[id]!, axis) : 0;
      let direction: Direction;
      if (isZigzag)
        direction = (axis === "rows" ? (["left", "right"] as const) : (["up", "down"] as const))[band % 2];
      else if (pushAxis !== "mixed") direction = pushAxis;
      // Through the nearest side each block leaves, or comes.
      else
        direction = side
          ? OPPOSITE_DIRECTION[nearestEdgeDirection(rect, frame)]
          : nearestEdgeDirection(rect, frame);
      const isMixed = !isZigzag && pushAxis === "mixed";
      const distance = isMixed
        ? place + side * gone.length
        : distanceToEdge(rect, direction, frame) + side * behind;
      return { id, rect, direction, isComing: side === 1, key: band * BAND + distance, place };
    });
  });
  const order = travelling.toSorted((a, b) => a.key - b.key || a.place - b.place);

  const blocks = travelling.map((block): DrawnBlock => {
    const progress = bentoBlockProgress(state, t, order.indexOf(block));
    const { dx, dy } = bentoPushOffset(block.direction, frame, state);
    const share = block.isComing ? progress - 1 : progress;
    return { id: block.id, rect: offsetRect(block.rect, dx * share, dy * share), alpha: 1, isSolid: true };
  });
  return { blocks, isClipped: true };
}
