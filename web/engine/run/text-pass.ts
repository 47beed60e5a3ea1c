import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  onComponent,
  parentOf,
  queryEntities,
  services,
} from "@engine/world/core";

/**
 * Text sizes itself, and its pivot, its group and its guides depend on that size. Drawing lays every shown
 * text out again; this pass sees to those whose size may have changed before anything is placed.
 */

const changedTexts = new WeakMap<EditorWorld, Set<number>>();

function watchTexts(world: EditorWorld): Set<number> {
  const changed = new Set<number>();
  changedTexts.set(world, changed);
  const { Chars, TextStyle, Size, TextRange } = world.components;
  const note = (eid: number) => {
    const text = hasComponent(world, eid, TextRange) ? parentOf(world, eid) : eid;
    if (text !== null) changed.add(text);
  };
  for (const component of [Chars, TextStyle, Size, TextRange]) {
    onComponent(world, "set", component, note);
    onComponent(world, "remove", component, note);
  }
  return changed;
}

export function measureTexts(world: EditorWorld): void {
  const { Geometry, Chars, TextCache, Cache, Deleted } = world.components;
  const changed = changedTexts.get(world) ?? watchTexts(world);
  for (const eid of queryEntities(world, [Geometry, Chars, noneOf(Deleted)])) {
    if (Geometry[eid] !== GeometryKind.TEXT) continue;
    const animated = (Cache.keyframeTracks[eid]?.length ?? 0) > 0 || (Cache.animations[eid]?.length ?? 0) > 0;
    if (animated || TextCache.tokens[eid] === undefined || changed.has(eid)) services.layoutText(world, eid);
  }
  changed.clear();
}
