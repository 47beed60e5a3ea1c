import { zoomToFitFrame } from "@document/camera";
import {
  activateScene,
  ChildOf,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { requireNumberArg } from "../protocol/arguments";
import { entityKindOf } from "./kind";

/** Whether a layer is what the template of a frame draws on. People see only the template. */
export function isTemplateDrawingSurface(world: EditorWorld, layer: number): boolean {
  const parent = parentOf(world, layer);
  return parent !== null && templates.getTemplateDrawingSurface(world, parent) === layer;
}

/** The live entity that an id names. */
export function requireLiveEntity(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireNumberArg(value, name);
  if (!Number.isSafeInteger(eid) || eid <= 0 || !isLive(world, eid)) throw new Error(`No entity ${eid}`);
  return eid;
}

/** The layer that an id names. What a template draws on stands for the template, as it does where people pick it. */
export function requireLayerArg(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireLiveEntity(world, value, name);
  if (!isLayer(world, eid))
    throw new Error(`${eid} is not a layer — get_frame lists the layers with their ids`);
  return isTemplateDrawingSurface(world, eid) ? parentOf(world, eid)! : eid;
}

/** The layers that a list of ids names; one id is a list, too. */
export function parseLayerIds(world: EditorWorld, value: unknown): number[] {
  const ids: unknown[] = Array.isArray(value) ? value : value === undefined || value === null ? [] : [value];
  if (!ids.length) throw new Error("Give layer_ids");
  return [...new Set(ids.map((id) => requireLayerArg(world, id, "layer_ids")))];
}

export function requireFrame(world: EditorWorld, value: unknown, name: string): number {
  const eid = requireLiveEntity(world, value, name);
  if (!hasComponent(world, eid, world.components.Scene)) {
    const isShot = entityKindOf(world, eid) === "frame";
    throw new Error(
      isShot
        ? `${eid} lies in another frame: ${name} takes one that stands on the canvas itself`
        : `${eid} is not a frame`,
    );
  }
  return eid;
}

/** Opens a new frame where none is open, and shows it when it is the first. Else the person's own stays. */
export function openFirstFrame(world: EditorWorld, frame: number): void {
  const { Deleted, Scene } = world.components;
  if (world.selection.scene === null) activateScene(world, frame);
  if (queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))]).length === 1) zoomToFitFrame(world, frame);
}
