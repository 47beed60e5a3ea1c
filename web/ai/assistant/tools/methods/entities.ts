import { activateScene, type EditorWorld, hasComponent, isLayer, isLive } from "@engine/world/core";
import { requireNumberArg } from "../protocol/arguments";

/** The live entity that an id names. */
export function requireLiveEntity(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireNumberArg(value, name);
  if (!Number.isSafeInteger(eid) || eid <= 0 || !isLive(world, eid)) throw new Error(`No entity ${eid}`);
  return eid;
}

export function requireLayer(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireLiveEntity(world, value, name);
  if (!isLayer(world, eid))
    throw new Error(`${eid} is not a layer — get_frame lists the layers with their ids`);
  return eid;
}

export function requireFrame(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireLiveEntity(world, value, name);
  if (!hasComponent(world, eid, world.components.Scene)) throw new Error(`${eid} is not a frame`);
  return eid;
}

/** Opens a new frame where none is open. Else the person's own stays. */
export function openFirstFrame(world: EditorWorld, frame: number): void {
  if (world.selection.scene === null) activateScene(world, frame);
}
