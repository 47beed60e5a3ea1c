import { ancestorsOf, type EditorWorld, GeometryKind, hasComponent, isLive } from "@document/world/core";

/** The frame or shot in which a layer lies: a frame that was put into another one has become a layer. */
export const frameAround = (world: EditorWorld, layer: number): number | null =>
  ancestorsOf(world, layer).find((above) => ["scene", "frame"].includes(entityKindOf(world, above))) ?? null;

/** The word by which an assistant knows what an entity is. */
export function entityKindOf(world: EditorWorld, eid: number): string {
  const c = world.components;
  if (hasComponent(world, eid, c.Scene)) return "scene";
  if (hasComponent(world, eid, c.Effect)) return "effect";
  if (hasComponent(world, eid, c.KeyframeTrack)) return "track";
  if (hasComponent(world, eid, c.Keyframe)) return "keyframe";
  if (hasComponent(world, eid, c.TextAnimator)) return "animation";
  const hasGeometry = hasComponent(world, eid, c.Geometry);
  if (hasComponent(world, eid, c.Paint) && !hasGeometry) return "paint";
  if (hasComponent(world, eid, c.AdjustmentLayer)) return "adjustment";
  if (!hasGeometry) return "layer";
  switch (c.Geometry[eid]) {
    case GeometryKind.RECT: {
      const holdsLayers = (c.Cache.children[eid] ?? []).some(
        (child) => isLive(world, child) && hasComponent(world, child, c.Geometry),
      );
      return holdsLayers ? "frame" : "rect";
    }
    case GeometryKind.TEXT:
      return "text";
    case GeometryKind.ELLIPSE:
      return "ellipse";
    case GeometryKind.PATH:
      return "vector";
    default:
      return "layer";
  }
}
