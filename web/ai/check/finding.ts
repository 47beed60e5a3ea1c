import { firstLetters } from "@engine/basics";
import { listBackgroundFills } from "@engine/paints";
import { valueAtRest } from "@engine/world/animation";
import { colorIntToRgb } from "@engine/world/colour";
import { type EditorWorld, hasComponent } from "@engine/world/core";
import { type Affine, identityAffine, invertAffine, multiplyAffine } from "@engine/world/geometry";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type Box, boxThrough, lettersOf, restingMatrix, restOf } from "./rest";

/** Something that a picky designer would say of a frame, and the calls that mend it. */
export interface CheckIssue {
  issue: string;
  /** Absent where it concerns the whole frame. */
  layer_id?: number;
  fix: string;
}

/** A call of a tool as a fix names it. */
export const toolCall = (name: string, args: object): string => `${name} ${JSON.stringify(args)}`;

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

/**
 * All layers of a frame that can be seen, those in front last. What lies in a template or in a frame inside the frame is
 * left out: it is a piece of its own.
 */
export function flattenFrameLayers(world: EditorWorld, frame: TreeOutlineNode): FlatLayer[] {
  const { Computed } = world.components;
  interface Around {
    outer: Affine;
    seen: Span;
    opacity: number;
    path: readonly number[];
  }
  const visit = (parent: TreeOutlineNode, { outer, seen, opacity, path }: Around): FlatLayer[] =>
    (parent.children ?? []).flatMap((node) => {
      const { eid } = node;
      const own = opacity * opacityOf(world, eid);
      if (own < 0.02) return [];
      const matrix = multiplyAffine(outer, restingMatrix(world, eid));
      const [x, y] = [Computed.originX[eid] ?? 0, Computed.originY[eid] ?? 0];
      const box = boxThrough(matrix, { x, y, w: node.width ?? 0, h: node.height ?? 0 });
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
      };
      if (node.template || node.kind === "scene") return layer;
      const span = { start: Computed.start[eid] ?? 0, end: Computed.end[eid] ?? Infinity };
      const around = { outer: matrix, seen: within(span, seen), opacity: own, path: layer.path };
      return [layer, ...visit(node, around)];
    });
  const seen = { start: Number.NEGATIVE_INFINITY, end: Computed.end[frame.eid] ?? Infinity };
  return visit(frame, { outer: identityAffine(), seen, opacity: 1, path: [] });
}

/** The call that moves a layer by so many pixels of the frame. */
export function moveCall({ eid, node, outer }: FlatLayer, across: number, down: number): string {
  const { a, b, c, d } = invertAffine(outer);
  const [x, y] = [a * across + c * down, b * across + d * down].map(Math.round);
  return toolCall("update_layer", {
    layer_id: eid,
    ...(x && { x: Math.round((node.x ?? 0) + x) }),
    ...(y && { y: Math.round((node.y ?? 0) + y) }),
  });
}

/** The call that brings a layer in front of another one: they may lie in groups. */
export function frontCall(layer: FlatLayer, other: FlatLayer): string {
  const apart = layer.path.find((eid, at) => other.path[at] !== eid) ?? layer.eid;
  return toolCall("reorder_layers", { layer_ids: [apart], to: "front" });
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

// Colours are texts such as "#ff2900".

export const channelsOf = (hex: string): number[] => {
  const { r, g, b } = colorIntToRgb(Number.parseInt(hex.slice(1, 7), 16));
  return [r, g, b];
};

/** The largest difference of a channel, 0 to 255. */
export function colorDifference(a: string, b: string): number {
  const other = channelsOf(b);
  return Math.max(...channelsOf(a).map((value, at) => Math.abs(value - other[at]!)));
}

function luminance(hex: string): number {
  const [r, g, b] = channelsOf(hex).map((value) => {
    const share = value / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!;
}

/** The colour that one makes over another. */
export function blendOver(under: string, over: string, cover: number): string {
  const below = channelsOf(under);
  const mixed = channelsOf(over).map((value, at) => Math.round(value * cover + below[at]! * (1 - cover)));
  return `#${mixed.map((value) => value.toString(16).padStart(2, "0")).join("")}`;
}

/** How well one colour can be read on another, 1 to 21. */
export function contrastRatio(a: string, b: string): number {
  const [dark, light] = [luminance(a), luminance(b)].sort((one, other) => one - other);
  return (light! + 0.05) / (dark! + 0.05);
}
