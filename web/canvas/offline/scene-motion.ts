/*
 * Decides whether a scene looks and sounds the same at all its times. It walks down from the scene
 * and stops at the first entity that can change; a running program settles the matter before any
 * walk.
 */
import { keyframesOf } from "@document/world/animation";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  paintTraits,
  queryEntities,
} from "@document/world/core";
import { isMovingShader } from "@picture/effects";

const ANIMATED_IMAGE = /^image\/(gif|apng)/i;

function isMovingPaint(world: EditorWorld, layer: number): boolean {
  const { AssetId, Paint } = world.components;
  const kind = Paint[layer];
  if (kind === undefined || !hasComponent(world, layer, Paint)) return false;
  if (paintTraits(kind).moves) return true;
  // An image fill may also point to a film or a sequence. Without its asset it counts as still.
  const asset = kind === PaintKind.IMAGE && world.assets.get(AssetId[layer] ?? "");
  if (!asset) return false;
  return asset.type === "VIDEO" || asset.type === "SEQUENCE" || ANIMATED_IMAGE.test(asset.mimeType ?? "");
}

/** The first thing that makes a scene look or sound different from one time to another; null if none does. */
function findSceneMotion(world: EditorWorld, scene: number): number | null {
  const c = world.components;
  const moving = [
    c.MountScript,
    c.HtmlHost,
    c.SurfaceHost,
    c.Animation,
    c.TextAnimator,
    c.Transition,
    c.Caption,
    c.Audio,
  ];
  const { start, end } = c.Computed;
  // A trimmed scene's range is its trim moved by its delay; otherwise the computed times hold.
  const isTrimmed = hasComponent(world, scene, c.Trim);
  const delay = c.Computed.delay?.[scene] ?? 0;
  const from = isTrimmed ? (c.Trim.start[scene] ?? 0) + delay : (start[scene] ?? 0);
  const to = isTrimmed ? (c.Trim.end[scene] ?? 0) + delay : (end[scene] ?? 0);

  // One frame of slack at either end: in a scene from 0 to 100, a layer from 1 to 99 is there
  // throughout, one from 2 comes. An empty range switches this off.
  const comesOrGoes = (eid: number) =>
    to > from &&
    (hasComponent(world, eid, c.Geometry) || hasComponent(world, eid, c.Group)) &&
    ((start[eid] ?? from) > from + 1 || (end[eid] ?? to) < to - 1);

  const visit = (eid: number): number | null => {
    // A hidden layer is skipped with all below it, unless it has sound itself. The scene is
    // examined even when hidden.
    if (eid !== scene && hasComponent(world, eid, c.Hidden))
      return hasComponent(world, eid, c.Audio) ? eid : null;
    // A track with a single keyframe holds one value and moves nothing.
    if (
      moving.some((component) => hasComponent(world, eid, component)) ||
      (hasComponent(world, eid, c.KeyframeTrack) && keyframesOf(world, eid).length > 1) ||
      isMovingPaint(world, eid) ||
      isMovingShader(world, eid) ||
      (eid !== scene && comesOrGoes(eid))
    ) {
      return eid;
    }
    for (const child of queryEntities(world, [ChildOf(eid), noneOf(c.Deleted)])) {
      const found = visit(child);
      if (found !== null) return found;
    }
    return null;
  };
  return visit(scene);
}

/** Nobody knows what a running program will do. */
export const isSceneStatic = (world: EditorWorld, scene: number): boolean =>
  world.running.size === 0 && findSceneMotion(world, scene) === null;
