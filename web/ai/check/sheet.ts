import { smallestLetters } from "@canvas/edit/arrange";
import type { EditorWorld } from "@document/world/core";
import type { TreeOutlineNode } from "../assistant/tools/methods/tree";
import type { BrandSummary } from "./brand";
import { type FlatLayer, flattenFrameLayers, intersectionOf } from "./finding";

/** A text with what its rules ask for. */
export interface TextLayer extends FlatLayer {
  said: string;
  /** As it is seen. */
  size: number;
}

/** A frame with all that its rules go by. */
export interface Sheet {
  /** The frame itself. */
  eid: number;
  width: number;
  height: number;
  /** What has to stay free at each edge. */
  margin: number;
  /** Smaller letters can't be read on a phone. */
  smallest: number;
  /** The frame's own colour. */
  ground?: string;
  layers: readonly FlatLayer[];
  texts: readonly TextLayer[];
  /** Colours that fit: those of its texts, then the project's. */
  colors: readonly string[];
}

/** Null when the frame has no size. */
export function readSheet(
  world: EditorWorld,
  frame: TreeOutlineNode,
  brand: BrandSummary | null,
): Sheet | null {
  const { eid, width = 0, height = 0 } = frame;
  if (!width || !height) return null;
  const side = Math.min(width, height);
  const layers = flattenFrameLayers(world, frame);
  const texts = layers.flatMap((layer) => {
    const { text } = layer.node;
    return text?.content ? { ...layer, said: text.content, size: text.size * layer.scale } : [];
  });
  const colors = [
    ...texts.map(({ node }) => node.text!.color),
    ...(brand?.colors.map(({ hex }) => hex) ?? []),
  ];
  return {
    ...{ eid, width, height, layers, texts, ground: frame.fill },
    margin: Math.round(side * 0.04),
    smallest: smallestLetters({ width, height }),
    colors: [...new Set(colors.filter((color) => color !== undefined))],
  };
}

/** What of a layer is in sight: masks and frames around it may cut it. */
export const inSight = (layer: FlatLayer) => intersectionOf(layer, layer.window);

/** Whether a layer is cut by what it lies in: its edges there are no matter of its own. */
export function isCutInside(layer: FlatLayer): boolean {
  const { w, h } = inSight(layer);
  return w < layer.w - 1 || h < layer.h - 1;
}

/** Whether nothing of a layer is in sight. */
export function isOutside(layer: FlatLayer): boolean {
  const { w, h } = inSight(layer);
  return w < 1 || h < 1;
}
