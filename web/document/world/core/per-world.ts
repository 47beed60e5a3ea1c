import type { EditorWorld } from "./world";

/**
 * What a module keeps for each world: `make` is asked the first time, and all goes with the world.
 *
 *     const drawnTexts = perWorld(() => new Set<number>());
 *     drawnTexts(world).add(text);
 */
export function perWorld<T extends object>(make: (world: EditorWorld) => T): (world: EditorWorld) => T {
  const kept = new WeakMap<EditorWorld, T>();
  return (world) => {
    const known = kept.get(world);
    if (known) return known;
    const made = make(world);
    kept.set(world, made);
    return made;
  };
}
