import { listBackgroundFills } from "@document/paints";
import { valueAtRest } from "@document/world/animation";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { type Affine, identityAffine, invertAffine, multiplyAffine } from "@document/world/geometry";
import { firstLetters } from "@ground/basics";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type Box, boxThrough, lettersOf, restingMatrix, restOf } from "./rest";
import type { Sheet } from "./sheet";

/** Something that a picky designer would say of a frame, and the calls that mend it. */
export interface CheckIssue {
  issue: string;
  /** Absent where it concerns the whole frame. */
  layer_id?: number;
  fix: string;
}

/** A call of a tool. */
export type Call = readonly [tool: string, args: Record<string, unknown>];

/** As a fix names it. */
export const toolCall = (...[name, args]: Call): string => `${name} ${JSON.stringify(args)}`;

/** A call, or one that depends on what those before it did. */
export type Step = Call | ((now: Sheet) => Call | null);

/** Something wrong, with what could mend it. */
export interface Finding {
  /** The same for the same fault, whatever its numbers are. */
  key: string;
  issue: string;
  layer_id?: number;
  /** The best first. Each is tried before it is named. */
  mends: readonly (readonly Step[])[];
  /** Whether it is mended only where nothing else has to follow: what to give up for it is the designer's choice. */
  isAlone?: boolean;
  /** What a designer would do besides, or where no call helps. */
  advice?: string;
  /** How bad it is, where one finding speaks of several things. */
  count?: number;
}

export const updateCall = (layer_id: number, change: object): Call => [
  "update_layer",
  { layer_id, ...change },
];

/** A layer of a frame as it stands there at rest, however deep it lies. Of a text the box is that of its letters. */
export interface FlatLayer extends Box {
  eid: number;
  name: string;
  /** Where its own box begins, which people line up. */
  left: number;
  /** When it stands so, in frames of the timeline. */
  start: number;
  end: number;
  /** What it lies in. */
  parent: number;
  /** It and what it lies in, the outermost first. */
  path: readonly number[];
  /** How what it lies in lies in the frame. */
  outer: Affine;
  /** How much larger it is seen than it is set. */
  scale: number;
  /** How much of what lies below its colour, picture or template hides, 0 to 1. */
  cover: number;
  /** What masks and frames around it let through; null where nothing cuts it. */
  window: Box | null;
  /** It, or what it lies in, goes from place to place: where it is now is a moment's. */
  isMoving: boolean;
  node: TreeOutlineNode;
}

interface Span {
  start: number;
  end: number;
}

/** Nothing is seen longer than what it lies in. */
const within = (inner: Span, outer: Span): Span => ({
  start: Math.max(inner.start, outer.start),
  end: Math.min(inner.end, outer.end),
});

function opacityOf(world: EditorWorld, eid: number): number {
  if (hasComponent(world, eid, world.components.Hidden)) return 0;
  return valueAtRest(world, eid, "opacity", Number.POSITIVE_INFINITY);
}

/** How dense the fills of a layer are together. */
function fillDensity(world: EditorWorld, { eid, template }: TreeOutlineNode): number {
  const fills = template ? listBackgroundFills(world, eid) : (world.components.Cache.fills[eid] ?? []);
  return 1 - fills.reduce((open, fill) => open * (1 - opacityOf(world, fill)), 1);
}

/** What two boxes have in common; without a size where that is nothing. */
export function intersectionOf(a: Box, b: Box | null): Box {
  if (!b) return a;
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
  const w = Math.max(0, Math.min(a.x + a.w, b.x + b.w) - x);
  const h = Math.max(0, Math.min(a.y + a.h, b.y + b.h) - y);
  return { x, y, w, h };
}

const MOVES = /^(position|offset)/;
const goesAround = ({ tracks }: TreeOutlineNode): boolean =>
  Array.isArray(tracks) && tracks.some((track) => MOVES.test(track));

/**
 * All layers of a frame that can be seen, those in front last. What lies in a template or in a frame inside the frame is
 * left out: it is a piece of its own.
 */
export function flattenFrameLayers(world: EditorWorld, frame: TreeOutlineNode): FlatLayer[] {
  const { Cache, ClipsContent, Computed, Hidden, IsMask, MaskMode } = world.components;
  interface Around {
    outer: Affine;
    seen: Span;
    opacity: number;
    path: readonly number[];
    window: Box | null;
    isMoving: boolean;
  }
  const boxIn = (outer: Affine, eid: number): Box => {
    const [x, y] = [Computed.originX[eid] ?? 0, Computed.originY[eid] ?? 0];
    const [w, h] = [Computed.width[eid] ?? 0, Computed.height[eid] ?? 0];
    return boxThrough(multiplyAffine(outer, restingMatrix(world, eid)), { x, y, w, h });
  };
  const visit = (parent: TreeOutlineNode, around: Around): FlatLayer[] =>
    (parent.children ?? []).flatMap((node) => {
      const { eid } = node;
      const { outer, seen, opacity, path } = around;
      if (hasComponent(world, eid, IsMask)) return [];
      const own = opacity * opacityOf(world, eid);
      if (own < 0.02) return [];
      const matrix = multiplyAffine(outer, restingMatrix(world, eid));
      const box = boxIn(outer, eid);
      const letters = node.text && lettersOf(world, eid);
      const layer: FlatLayer = {
        ...(letters ? boxThrough(matrix, letters) : box),
        ...within(restOf(world, eid), seen),
        eid,
        name: node.name ?? node.kind,
        node,
        parent: parent.eid,
        path: [...path, eid],
        outer,
        left: box.x,
        scale: Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c)),
        cover: own * fillDensity(world, node),
        window: around.window,
        isMoving: around.isMoving || goesAround(node),
      };
      if (node.template || node.kind === "scene") return layer;
      const span = { start: Computed.start[eid] ?? 0, end: Computed.end[eid] ?? Infinity };
      const masks = (Cache.masks[eid] ?? []).filter(
        (mask) => MaskMode[mask] !== 1 && !hasComponent(world, mask, Hidden),
      );
      const windows = [
        ...masks.map((mask) => boxIn(matrix, mask)),
        ...(hasComponent(world, eid, ClipsContent) ? [box] : []),
      ];
      const inside = {
        outer: matrix,
        seen: within(span, seen),
        opacity: own,
        path: layer.path,
        window: windows.reduce<Box | null>((left, one) => intersectionOf(one, left), around.window),
        // What they show comes and goes with them.
        isMoving: layer.isMoving || masks.some((mask) => !!Cache.keyframeTracks[mask]?.length),
      };
      return [layer, ...visit(node, inside)];
    });
  const seen = { start: Number.NEGATIVE_INFINITY, end: Computed.end[frame.eid] ?? Infinity };
  const free = { window: null, isMoving: false };
  return visit(frame, { outer: identityAffine(), seen, opacity: 1, path: [], ...free });
}

/** The call that moves a layer by so many pixels of the frame; null where it stays. */
export function moveCall({ eid, node, outer }: FlatLayer, across: number, down: number): Call | null {
  const { a, b, c, d } = invertAffine(outer);
  const [x, y] = [a * across + c * down, b * across + d * down].map(Math.round);
  if (!x && !y) return null;
  return updateCall(eid, {
    ...(x && { x: Math.round((node.x ?? 0) + x) }),
    ...(y && { y: Math.round((node.y ?? 0) + y) }),
  });
}

/** Moves a layer by so many pixels of the frame. */
export const move = (layer: FlatLayer, across: number, down: number): Step[] => {
  const call = moveCall(layer, across, down);
  return call ? [call] : [];
};

/** Brings a layer in front of another one: they may lie in groups. */
export function bringForward(layer: FlatLayer, other: FlatLayer): Call {
  const apart = layer.path.find((eid, at) => other.path[at] !== eid) ?? layer.eid;
  return ["reorder_layers", { layer_ids: [apart], to: "front" }];
}

export const isSeenTogether = (a: FlatLayer, b: FlatLayer): boolean => a.start < b.end && b.start < a.end;

/** Whether one box holds another, give or take so many pixels. */
export const contains = (outer: Box, inner: Box, slack: number): boolean =>
  outer.x <= inner.x + slack &&
  outer.y <= inner.y + slack &&
  outer.x + outer.w >= inner.x + inner.w - slack &&
  outer.y + outer.h >= inner.y + inner.h - slack;

/** A layer by its words, else by its name. */
export const labelOf = ({ name, node }: FlatLayer): string =>
  `"${node.text ? firstLetters(node.text.content.split("\n")[0]!, 24) : name}"`;
