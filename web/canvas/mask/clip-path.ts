/*
 * Lets the user pick shapes that will clip a layer, and turns them into its masks. One signal
 * holds the layer and its world while the clip path tool is chosen; reads go through
 * `clipPathTarget`, which checks the layer anew. The shapes are whatever is selected and fit to
 * clip. `addClipPath` moves them into the layer in one history step, keeping their look, and then
 * ends the picking. `releaseMask` works without any picking and turns a single mask back into a
 * layer.
 */
import { isPanMode } from "@document/camera";
import { coverMaskedTime, reparentInPlace, trimToSpan } from "@document/clips";
import {
  layerParts,
  matrixAtRest,
  placeAtRest,
  positionForAnchor,
  transformOrigin,
} from "@document/transforms";
import {
  ancestorsOf,
  attachComponent,
  detachComponent,
  EditorTool,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  isLayer,
  moveToParent,
  paintTraits,
  parentOf,
  selectedLayers,
  selectOnly,
  setComponent,
} from "@document/world/core";
import {
  applyAffine,
  invertAffine,
  multiplyAffine,
  resizeEntity,
  twoDecimals,
} from "@document/world/geometry";
import { projectSignal } from "@ground/basics";
import { MASK_MODE_CLIP } from "./masked-pass";

/** The layer for which clip paths are being picked. Reactive. */
const [picking, setPicking] = projectSignal<{ world: EditorWorld; eid: number } | null>(null);

/** The layer that the picked shapes will clip, while it can be clipped. */
export function clipPathTarget(world: EditorWorld): number | null {
  const target = picking();
  if (target?.world !== world || !entityExists(world, target.eid)) return null;
  const { AdjustmentLayer, Deleted } = world.components;
  const { eid } = target;
  if (!isLayer(world, eid) || hasComponent(world, eid, AdjustmentLayer)) return null;
  // A deleted layer can still exist as an entity and carry this tag, so `entityExists` alone
  // doesn't settle it.
  return hasComponent(world, eid, Deleted) ? null : eid;
}

export function startClipPathPicking(world: EditorWorld, eid: number): void {
  // Tool and target are set together: `watchClipPathTool` ends the picking when it finds another
  // tool outside of panning.
  world.selection.tool = EditorTool.CLIP_PATH;
  setPicking({ world, eid });
}

/** Ends the picking, also when nothing was picked, and selects the layer it was for. */
export function finishClipPathPicking(world: EditorWorld): void {
  // Read before the signal is cleared, since afterwards there is no target to select.
  const target = clipPathTarget(world);
  setPicking(null);
  if (target !== null) selectOnly(world, target);
  // A tool chosen in the meantime is kept; only the clip path tool gives way.
  if (world.selection.tool === EditorTool.CLIP_PATH) world.selection.tool = EditorTool.MOVE;
}

/** Another tool ends the picking, and so does the end of its layer; panning in between does not. */
export function watchClipPathTool(world: EditorWorld): void {
  if (picking()?.world !== world) return;
  const goesOn = world.selection.tool === EditorTool.CLIP_PATH || isPanMode(world);
  // If the layer is gone, this still clears the signal and the tool but selects nothing.
  if (!goesOn || clipPathTarget(world) === null) finishClipPathPicking(world);
}

const SHAPES: readonly number[] = [GeometryKind.RECT, GeometryKind.ELLIPSE, GeometryKind.PATH];

function mayBecomeClipPath(world: EditorWorld, target: number, eid: number): boolean {
  const { Cache, Deleted, Geometry, IsMask, Paint, Scene } = world.components;
  if (eid === target || !hasComponent(world, eid, Geometry) || !SHAPES.includes(Geometry[eid])) return false;
  if ([Deleted, IsMask, Scene].some((tag) => hasComponent(world, eid, tag))) return false;
  if (Cache.fills[eid]?.some((fill) => paintTraits(Paint[fill]).isMedia)) return false;
  // A layer can't move into its own descendant: if group 5 holds target 7, putting 5 into 7 would
  // close a circle.
  return !ancestorsOf(world, target).includes(eid);
}

export function pickedClipShapes(world: EditorWorld): number[] {
  const target = clipPathTarget(world);
  return target === null ? [] : selectedLayers(world).filter((eid) => mayBecomeClipPath(world, target, eid));
}

/** Makes the picked shapes clip the target; they stay where they are on screen. */
export function addClipPath(world: EditorWorld): void {
  const target = clipPathTarget(world);
  const shapes = pickedClipShapes(world);
  // With nothing suitable selected the picking goes on, and no empty step enters the history.
  if (target === null || !shapes.length) return;
  const { Expanded, IsMask, MaskMode } = world.components;
  world.history.transaction("Add clip path", () => {
    for (const shape of shapes) {
      // `placeWithin` measures and writes only the pose at rest, so a shape with keyframes takes
      // the other way.
      const flies = (world.components.Cache.keyframeTracks[shape]?.length ?? 0) > 0;
      // Measured while the shape still has its old parent; the result is written by `place` after
      // the move, when position and size count from the target.
      const place = flies ? null : placeWithin(world, target, shape);
      if (place) moveToParent(world, shape, target);
      else reparentInPlace(world, shape, target);
      attachComponent(world, shape, IsMask);
      setComponent(world, shape, MaskMode, MASK_MODE_CLIP);
      coverMaskedTime(world, shape);
      place?.();
    }
    attachComponent(world, target, Expanded);
  });
  finishClipPathPicking(world);
}

/**
 * Measures where a shape lies as seen from a layer; the result writes that place and size. Null for one that also has to
 * be mirrored or skewed to look the same in there.
 */
function placeWithin(world: EditorWorld, target: number, shape: number): (() => void) | null {
  const { Computed, Position, Rotation, Skew } = world.components;
  const anchor = transformOrigin(world, shape);
  // Leads from the shape's own coordinates to the target's. Without rotation or scale, a shape at
  // 300 and a target at 100 give 200.
  const matrix = multiplyAffine(invertAffine(placeAtRest(world, target)), placeAtRest(world, shape));
  const at = applyAffine(matrix, anchor.x, anchor.y);
  const parts = layerParts(world, shape, matrix);
  // What the shape has under its present parent. It keeps its own scale and skew after the move,
  // so only the difference between `own` and `parts` has to be made up for.
  const own = layerParts(world, shape, matrixAtRest(world, shape));
  const skew = Math.abs(parts.skewX - own.skewX);
  // A negative product means that one axis is flipped; two flipped axes are only a half turn and
  // pass. The small tolerance keeps rounding from counting as skew.
  if (parts.scaleX * parts.scaleY < 0 || skew > 0.01 || (hasComponent(world, shape, Skew) && Skew.y[shape]))
    return null;
  const oldWidth = Computed.width[shape] ?? 0;
  const oldHeight = Computed.height[shape] ?? 0;
  // The change of scale goes into the size: with an own scale of 1 and a target scaled by 2,
  // `parts` has 0.5 and a width of 100 becomes 50. An own scale of 0 can't be divided by, so the
  // size stays.
  const width = Math.round(own.scaleX ? oldWidth * Math.abs(parts.scaleX / own.scaleX) : oldWidth);
  const height = Math.round(own.scaleY ? oldHeight * Math.abs(parts.scaleY / own.scaleY) : oldHeight);

  return () => {
    // One number that isn't finite would spoil the layer's data, so then none of them is written.
    if (![at.x, at.y, width, height].every(Number.isFinite)) return;
    // Both sides are rounded, so a width of 99.6 that stays the same doesn't count as a resize to
    // 100.
    if (width !== Math.round(oldWidth) || height !== Math.round(oldHeight)) {
      resizeEntity(world, shape, { width, height });
      // A corner has one radius for both directions, so it follows the square root of the change
      // in area: from 100 × 50 to 200 × 50 that is about 1.41, and a radius of 8 becomes about
      // 11.3.
      scaleCorners(world, shape, Math.sqrt((width * height) / (oldWidth * oldHeight)));
    }
    // The anchor is kept in place, not the corner, and it is taken for the new size because the
    // size may just have changed.
    const { x, y } = positionForAnchor(world, shape, at, transformOrigin(world, shape, width, height));
    setComponent(world, shape, Position, { x: Math.round(x), y: Math.round(y) });
    const rotation = twoDecimals(parts.rotation);
    // Compared at two decimals, so that noise from the matrices doesn't write a rotation that
    // hasn't changed.
    if (rotation !== twoDecimals(own.rotation)) setComponent(world, shape, Rotation, rotation);
  };
}

function scaleCorners(world: EditorWorld, shape: number, factor: number): void {
  const { CornerRadius, MixedCornerRadius: corners } = world.components;
  // An old width or height of 0 makes the factor infinite or not a number; the radii then stay as
  // they are.
  if (!Number.isFinite(factor)) return;
  // A corner without a stored radius counts as 0 and stays 0.
  const scaled = (radius = 0) => twoDecimals(radius * factor);
  if (hasComponent(world, shape, CornerRadius))
    setComponent(world, shape, CornerRadius, scaled(CornerRadius[shape]));
  if (!hasComponent(world, shape, corners)) return;
  setComponent(world, shape, corners, {
    topLeft: scaled(corners.topLeft[shape]),
    topRight: scaled(corners.topRight[shape]),
    bottomRight: scaled(corners.bottomRight[shape]),
    bottomLeft: scaled(corners.bottomLeft[shape]),
  });
}

/** The mask stops masking and stays as an ordinary layer. */
export function releaseMask(world: EditorWorld, mask: number): void {
  const { Computed, IsMask, MaskMode } = world.components;
  const holder = parentOf(world, mask);
  // Read before the mask is detached, because the holder's times may differ afterwards. If it ran
  // from 0 to 5 and then runs to 8, the former mask is trimmed to 0 to 5. Without a holder the
  // zeros are never used.
  const [start, end] = [Computed.start, Computed.end].map((edge) => (holder === null ? 0 : edge[holder]!));
  world.history.transaction("Release mask", () => {
    detachComponent(world, mask, IsMask);
    // Not every mask has a mode of its own, so this is asked first.
    if (hasComponent(world, mask, MaskMode)) detachComponent(world, mask, MaskMode);
    // Before, it was seen only as long as what it masked.
    if (holder !== null && (Computed.start[holder] !== start || Computed.end[holder] !== end))
      trimToSpan(world, mask, start!, end!);
  });
}
