import { entityScreenTransform, makePoseChainMapper } from "@document/camera";
import { setPathKeyframe } from "@document/keyframes";
import { holdGroups, moveOrigin, transformOrigin } from "@document/transforms";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
  suspend,
  type VectorPathValue,
} from "@document/world/core";
import {
  type Affine,
  applyAffine,
  type Bounds,
  compoundPathEntries,
  getVectorPathBounds,
  invertAffine,
  multiplyAffine,
  type PathGeometry,
  type Point,
  resizeEntity,
  scaleAffine,
  transformVectorPath,
  translationAffine,
  twoDecimals,
  vectorPathGeometry,
} from "@document/world/geometry";
import { toFlatPlane } from "@picture/render/hit";
import { vectorPathScale } from "@picture/shape";

export function hasVectorPath(world: EditorWorld, eid: number): boolean {
  const { Geometry, VectorPath } = world.components;
  return Geometry[eid] === GeometryKind.PATH && hasComponent(world, eid, VectorPath);
}

function pathScale(world: EditorWorld, eid: number) {
  const { Computed, VectorPath } = world.components;
  return vectorPathScale(VectorPath[eid], Computed.width[eid], Computed.height[eid]);
}

/** How a layer's own points are seen on the canvas, and the other way round. Layers may be tilted in space. */
export interface Sight {
  isTilted: boolean;
  toScreen(point: Point): Point;
  fromScreen(point: Point): Point;
}

/** `matrix` takes the points to where they lie on the flat canvas. */
export function sightOf(world: EditorWorld, eid: number, matrix: Affine): Sight {
  const back = invertAffine(matrix);
  const toSeen = makePoseChainMapper(world, eid);
  return {
    isTilted: toSeen !== null,
    toScreen({ x, y }) {
      const flat = applyAffine(matrix, x, y);
      return toSeen?.(flat) ?? flat;
    },
    fromScreen(point) {
      const { x, y } = toSeen ? toFlatPlane(world, eid, point) : point;
      return applyAffine(back, x, y);
    },
  };
}

/** From the layer's box, whose corner is the origin of its outline, to device pixels. */
export function boxToScreen(world: EditorWorld, eid: number): Affine {
  const { Computed } = world.components;
  return multiplyAffine(
    entityScreenTransform(world, eid),
    translationAffine(Computed.originX[eid] ?? 0, Computed.originY[eid] ?? 0),
  );
}

/** How the coordinates of the layer's path are seen. */
export function pathSight(world: EditorWorld, eid: number): Sight {
  const { sx, sy } = pathScale(world, eid);
  return sightOf(world, eid, multiplyAffine(boxToScreen(world, eid), scaleAffine(sx, sy)));
}

/**
 * Makes an edited path the layer's: in the keyframe at the playhead where the path is animated, and in the
 * layer itself. A regular polygon whose vertices were moved is none any more.
 */
export function writeLayerPath(
  world: EditorWorld,
  eid: number,
  path: PathGeometry,
  write?: (value: VectorPathValue) => void,
): void {
  const { VectorPath } = world.components;
  const { paths, w, h } = VectorPath[eid];
  setPathKeyframe(world, eid, path);
  const value = { paths: compoundPathEntries({ paths }, path), w, h };
  if (write) write(value);
  else setComponent(world, eid, VectorPath, value);
}

/**
 * Changes a subpath in all keyframes that have as many segments there as the shown path: what only one of them gets would
 * bend the way between them.
 */
export function changeLikePaths(
  world: EditorWorld,
  eid: number,
  shown: PathGeometry,
  index: number,
  change: (path: PathGeometry) => PathGeometry,
): void {
  const { Keyframe } = world.components;
  const track = findKeyframeTrack(world, eid, "path");
  for (const keyframe of track === null ? [] : keyframesOf(world, track)) {
    const path = Keyframe.path[keyframe];
    const isAlike = path?.subpaths[index]?.points.length === shown.subpaths[index].points.length;
    if (path && isAlike) setComponent(world, keyframe, Keyframe, { path: change(path) });
  }
}

/** What makes the box another one while the film plays. */
const BOX_CHANNELS = ["width", "height", "anchor.x", "anchor.y"];
const TURNS = ["rotation", "scale", "scale.x", "scale.y", "skew.x", "skew.y"];

/** Brings the layer's box around its edited path; nothing moves on screen. */
export function fitPathBox(world: EditorWorld, eid: number): void {
  const { Computed, KeepAspectRatio, Keyframe, Pivot, VectorPath } = world.components;
  if (!hasVectorPath(world, eid)) return;
  // An animated box belongs to its keyframes.
  if (BOX_CHANNELS.some((channel) => findKeyframeTrack(world, eid, channel) !== null)) return;

  const value = VectorPath[eid];
  const { sx, sy } = pathScale(world, eid);
  const track = findKeyframeTrack(world, eid, "path");
  const keyframes = track === null ? [] : keyframesOf(world, track).filter((key) => Keyframe.path[key]);
  const inBox = (path: PathGeometry) => transformVectorPath(path, sx, sy, 0, 0);
  const base = inBox(vectorPathGeometry(value));
  const keyed = keyframes.map((keyframe) => ({ keyframe, path: inBox(Keyframe.path[keyframe]!) }));
  const bounds = [base, ...keyed.map(({ path }) => path)].map(getVectorPathBounds).reduce<Bounds | null>(
    (all, own) =>
      all && own
        ? {
            minX: Math.min(all.minX, own.minX),
            minY: Math.min(all.minY, own.minY),
            maxX: Math.max(all.maxX, own.maxX),
            maxY: Math.max(all.maxY, own.maxY),
          }
        : (all ?? own),
    null,
  );
  if (!bounds) return;

  const { minX: left, minY: top } = bounds;
  const width = Math.max(1, Math.ceil(bounds.maxX - left - 0.005));
  const height = Math.max(1, Math.ceil(bounds.maxY - top - 0.005));
  const oldWidth = Computed.width[eid] ?? 0;
  const oldHeight = Computed.height[eid] ?? 0;
  const isFitted = [left, top, width - oldWidth, height - oldHeight].every((gap) => Math.abs(gap) < 0.005);
  if (isFitted && sx === 1 && sy === 1) return;

  const settleGroups = holdGroups(world, [eid]);
  const fit = () => {
    const fitted = (path: PathGeometry) => transformVectorPath(path, 1, 1, -left, -top);
    setComponent(world, eid, VectorPath, {
      ...value,
      paths: compoundPathEntries(value, fitted(base)),
      w: width,
      h: height,
    });
    for (const { keyframe, path } of keyed) setComponent(world, keyframe, Keyframe, { path: fitted(path) });
    if (hasComponent(world, eid, KeepAspectRatio))
      setComponent(world, eid, KeepAspectRatio, { width, height });
    // What lies in it has its place in the picture, whatever edges it keeps to.
    suspend(world, ["layout"], () => resizeEntity(world, eid, { width, height }));
    return { x: left, y: top };
  };
  world.history.transaction("Fit path box", () => {
    const turns = TURNS.some((channel) => findKeyframeTrack(world, eid, channel) !== null);
    // It goes on turning about the point about which it did.
    if (turns && !hasComponent(world, eid, Pivot)) {
      const { x, y } = transformOrigin(world, eid);
      setComponent(world, eid, Pivot, { x: twoDecimals(x), y: twoDecimals(y) });
    }
    moveOrigin(world, eid, fit);
    settleGroups();
  });
}
