import { type EditorWorld, parentOf } from "@document/world/core";
import { createOutOfViewTest } from "./out-of-view";

/** Which children of a layer are in view. Looking through thousands in each frame would take longer than drawing. */
interface View {
  siblings: readonly number[];
  /** The space in which the test was made, and the canvas's size. */
  space: readonly number[];
  isOutOfView(eid: number): boolean;
  shown: readonly number[];
}

/** Of the worlds whose changes are followed. Others are looked through each time. */
const views = new WeakMap<EditorWorld, Map<number, View>>();

/** Tells before a frame is drawn what changed since the last one. */
export function followChanges(world: EditorWorld, changes: "all" | readonly number[]): void {
  const known = views.get(world);
  if (changes === "all" || !known) {
    views.set(world, new Map());
    return;
  }
  for (const layer of changes) {
    const parent = parentOf(world, layer);
    const view = parent === null ? undefined : known.get(parent);
    if (parent !== null && view && view.shown.includes(layer) === view.isOutOfView(layer))
      known.delete(parent);
  }
}

/** For drawing another view between two frames; the returned function goes back to the person's. */
export function setViewsAside(world: EditorWorld): () => void {
  const known = views.get(world);
  views.delete(world);
  return () => void (known && views.set(world, known));
}

/** The children without those that surely leave no trace on the canvas, in the space that the context is in now. */
export function siblingsInView(
  world: EditorWorld,
  parent: number,
  siblings: readonly number[],
): readonly number[] {
  const ctx = world.ctx!;
  const { a, b, c, d, e, f } = ctx.getTransform();
  const space = [a, b, c, d, e, f, ctx.canvas.width, ctx.canvas.height];
  const known = views.get(world);
  const view = known?.get(parent);
  if (view?.siblings === siblings && view.space.every((value, at) => value === space[at])) return view.shown;
  const isOutOfView = createOutOfViewTest(world, siblings);
  if (!isOutOfView) return siblings;
  const shown = siblings.filter((eid) => !isOutOfView(eid));
  known?.set(parent, { siblings, space, isOutOfView, shown });
  return shown;
}
