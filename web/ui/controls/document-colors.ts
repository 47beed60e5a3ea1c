import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { type Accessor, createMemo } from "solid-js";
import { useDocument } from "./document";

const MOST = 24;

/** The colours of a document's paints, strokes, shadows and gradient stops, the most used first. */
export function documentColors(world: EditorWorld): number[] {
  const { Color, ColorStop, Deleted } = world.components;
  const uses = new Map<number, number>();
  const count = (color: number | undefined) => {
    if (typeof color === "number") uses.set(color, (uses.get(color) ?? 0) + 1);
  };
  for (const eid of queryEntities(world, [Color, noneOf(Deleted)])) count(Color[eid]);
  for (const eid of queryEntities(world, [ColorStop, noneOf(Deleted)])) count(ColorStop.color[eid]);
  return [...uses]
    .sort((a, b) => b[1] - a[1] || a[0] - b[0])
    .slice(0, MOST)
    .map(([color]) => color);
}

/** Follows the document from step to step, so that the row stands still during a drag. */
export function useDocumentColors(wanted: () => boolean): Accessor<number[]> {
  const document = useDocument();
  return createMemo(() => {
    const world = document();
    if (!world || !wanted()) return [];
    void world.history.undoLabels;
    return documentColors(world);
  });
}
