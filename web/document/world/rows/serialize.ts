import { PaintKind } from "../core/codes";
import type { Component } from "../core/components";
import { hasComponent, parentOf } from "../core/entities";
import { durableIdOf } from "../core/identity";
import type { EditorWorld } from "../core/world";
import { type EntityRow, STORED_COMPONENTS, writeStored } from "./stored";

/** A selected sound shows its waveform to the person who edits; it is no part of the film. */
function isShownBySelection(world: EditorWorld, eid: number): boolean {
  const { Audio, Paint, Selected } = world.components;
  if (!hasComponent(world, eid, Paint) || Paint[eid] !== PaintKind.WAVEFORM) return false;
  const clip = parentOf(world, eid);
  return clip !== null && hasComponent(world, clip, Audio) && hasComponent(world, clip, Selected);
}

/** What is stored of an entity. The row shares nothing with the world. */
export function serializeEntityRow(world: EditorWorld, eid: number): EntityRow {
  const row: EntityRow = { id: String(eid), eid };
  for (const stored of STORED_COMPONENTS) {
    const { name } = stored;
    if (name === "IsMask") {
      const parent = parentOf(world, eid);
      if (parent !== null) row.ChildOf = parent;
    }
    if (!hasComponent(world, eid, world.components[name] as Component)) continue;
    const value = writeStored(world, eid, stored);
    if (value !== undefined) row[name] = value;
  }
  if (isShownBySelection(world, eid)) row.Hidden = true;
  const velkEntityId = durableIdOf(world, eid);
  if (velkEntityId) row.velkEntityId = velkEntityId;
  return row;
}
