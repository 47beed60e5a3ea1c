import { colorIntToRgb } from "@engine/world/colour";
import type { EditorWorld } from "@engine/world/core";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import { type Box, lettersOf, restingPlace, restOf } from "./rest";

/** Something that a picky designer would say of a frame, and what to do about it. */
export interface CheckIssue {
  issue: string;
  /** Absent where it concerns the whole frame. */
  layer_id?: number;
  fix: string;
}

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

/**
 * All layers of a frame, those in front last. What lies in a template or in a frame inside the frame is left out: it is
 * a piece of its own.
 */
export function flattenFrameLayers(world: EditorWorld, frame: TreeOutlineNode): FlatLayer[] {
  const { Computed } = world.components;
  const visit = (parent: TreeOutlineNode, across: number, down: number, seen: Span): FlatLayer[] =>
    (parent.children ?? []).flatMap((node) => {
      const place = restingPlace(world, node.eid, node);
      const [x, y] = [across + place.x, down + place.y];
      const letters = node.text ? lettersOf(world, node.eid) : null;
      const box = letters
        ? { ...letters, x: x + letters.x, y: y + letters.y }
        : { x, y, w: node.width ?? 0, h: node.height ?? 0 };
      const own = { eid: node.eid, name: node.name ?? node.kind, node, parent: parent.eid };
      const layer: FlatLayer = { ...own, ...box, left: x, ...within(restOf(world, node.eid), seen) };
      if (node.template || node.kind === "scene") return layer;
      const span = { start: Computed.start[node.eid] ?? 0, end: Computed.end[node.eid] ?? Infinity };
      return [layer, ...visit(node, x, y, within(span, seen))];
    });
  return visit(frame, 0, 0, { start: Number.NEGATIVE_INFINITY, end: Computed.end[frame.eid] ?? Infinity });
}

export const isSeenTogether = (a: FlatLayer, b: FlatLayer): boolean => a.start < b.end && b.start < a.end;

/** Whether one box holds another, give or take so many pixels. */
export const contains = (outer: Box, inner: Box, slack: number): boolean =>
  outer.x <= inner.x + slack &&
  outer.y <= inner.y + slack &&
  outer.x + outer.w >= inner.x + inner.w - slack &&
  outer.y + outer.h >= inner.y + inner.h - slack;

export const shorten = (text: string, length: number): string => text.slice(0, length);

/** A layer by its words, else by its name. */
export const labelOf = ({ name, node }: FlatLayer): string =>
  `"${node.text ? shorten(node.text.content.split("\n")[0]!, 24) : name}"`;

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

/** How well one colour can be read on another, 1 to 21. */
export function contrastRatio(a: string, b: string): number {
  const [dark, light] = [luminance(a), luminance(b)].sort((one, other) => one - other);
  return (light! + 0.05) / (dark! + 0.05);
}
