import { type EditorWorld, hasComponent, stackingOrderOf } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import type { DropPlace } from "@editor/canvas/drops";
import { hitTestEntity } from "@picture/render/hit";
import { findTemplateMountsInSubtree } from "@templates/programs";

/** A point of a drop in canvas pixels. */
export const onScreen = ({ resolution }: EditorWorld, { x, y }: DropPlace["onCanvas"]) => ({
  x: x * resolution,
  y: y * resolution,
});

/** The topmost template layer under a point, also one in a group. */
function layerAt(world: EditorWorld, parent: number, point: Point): number | null {
  const { Computed, Hidden } = world.components;
  for (const eid of stackingOrderOf(world, parent).toReversed()) {
    if (Computed.visibility[eid] === 0 || hasComponent(world, eid, Hidden)) continue;
    // One that was pasted with its frame is still a frame of its own.
    const isTemplate = templates.hostKind(world, eid) !== null;
    const found = isTemplate ? (hitTestEntity(world, eid, point) ? eid : null) : layerAt(world, eid, point);
    if (found !== null) return found;
  }
  return null;
}

/** The template under the pointer: a layer of the frame there, or the frame itself. */
export function templateAt(world: EditorWorld, { onCanvas, scene }: DropPlace): number | null {
  if (scene === null) return null;
  const layer = layerAt(world, scene, onScreen(world, onCanvas));
  return layer ?? (templates.hostKind(world, scene) === "scene" ? scene : null);
}

/** The template of the frame under the pointer where it is the only one there: a dock is much smaller than its frame. */
export function templateAround(world: EditorWorld, { scene }: DropPlace): number | null {
  const found = scene === null ? [] : findTemplateMountsInSubtree(world, scene);
  return found.length === 1 ? found[0]! : null;
}
