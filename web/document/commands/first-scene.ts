import type { EditorWorld } from "@document/world/core";

/** Makes the scene that an empty project offers. The answer puts what came into it since into the same step. */
type BeginFirstScene = (world: EditorWorld) => () => void;
let begin: BeginFirstScene | null = null;

/** For whoever shows that scene, as long as it does. Returns the remover. */
export function offerFirstScene(make: BeginFirstScene): () => void {
  begin = make;
  return () => {
    if (begin === make) begin = null;
  };
}

/** Places something in the open scene; in a project that offers its first one, in that. */
export async function placeInFirstScene<T>(world: EditorWorld, place: () => T | Promise<T>): Promise<T> {
  const end = world.selection.scene === null ? begin?.(world) : undefined;
  const placed = await place();
  end?.();
  return placed;
}
