/*
 * Resizes the selection by a handle of its frame, measuring each step from the box and snapshots
 * taken when the drag first passed the slop. Pointer travel becomes two ratios and a fixed point,
 * snapping adjusts the ratios, and the result becomes one matrix on the canvas. Each layer takes
 * that matrix into its own parent's space and turns the stretch into a new size. One running
 * resize is shared by the functions here, opened by `start` and committed by `finish`.
 */
import { isTilted } from "@engine/canvas/camera";
import type { GestureEvent } from "@engine/canvas/input";
import {
  collectSnapTargets,
  findNearestSnap,
  layerChildren,
  measureSelectionBox,
  pointSnapCandidates,
  type SelectionBox,
  SNAP_DISTANCE,
  snapshotSelectionTransforms,
  snapTargets,
} from "@engine/canvas/snap";
import {
  holdGroups,
  layerParts,
  transformOrigin,
  updateContainerSize,
  updateLocalTransform,
} from "@engine/transforms";
import { EditorTool, type EditorWorld, GeometryKind, hasComponent, selectedLayers } from "@engine/world/core";
import {
  type Affine,
  applyAffine,
  multiplyAffine,
  type Point,
  resizeEntity,
  scaleAffine,
  transformedRectQuad,
  translationAffine,
  twoDecimals,
} from "@engine/world/geometry";
import { createDragWriter, type DragWriter } from "./drag-writer";
import { type Handle, handleDirection, handleOf, showResizeCursor } from "./handles";
import { chain, draggedLayers, invertible, placeAnchor, snapshotOf } from "./placement";
import { gestureServices } from "./rules";
import { applyScaleToContent, collectScalableContent, type ScalableContent } from "./scale-content";
import { holdsShift } from "./selection";
import { beginGestureStep, isBeyondSlop } from "./transaction";

interface Resize {
  world: EditorWorld;
  writer: DragWriter;
  handle: Handle;
  moved: boolean;
  /**
   * Measured at the start for the cursor, and again in `beginChange` for the resizing itself.
   */
  box: SelectionBox | null;
  /**
   * Filled by `beginChange`; a drag that stays within the slop touches no layer.
   */
  layers: number[];
  /** With the Scale tool, what the selected scenes hold grows with them. */
  contents: Map<number, ScalableContent>;
  settleGroups: () => void;
}

/**
 * Dragging the right edge to double the width gives `ratioX` 2, `ratioY` 1 and a fixed point of 0
 * and 0.5, the middle of the left edge.
 */
interface BoxChange {
  /** Sides after the change, over the sides before it. */
  ratioX: number;
  ratioY: number;
  /** The point of the box that stays, as fractions of its sides. */
  fixed: Point;
}

/** The corners of the box that a handle moves, as places in its quad. */
const MOVING_CORNERS: Record<Handle, number[]> = {
  tl: [0],
  tr: [1],
  br: [2],
  bl: [3],
  t: [0, 1],
  r: [1, 2],
  b: [2, 3],
  l: [3, 0],
};

/**
 * Null between gestures; the cursor logic relies on this to tell hovering from resizing.
 */
let resize: Resize | null = null;

const usesScaleTool = (world: EditorWorld) => world.selection.tool === EditorTool.SCALE;

function start(world: EditorWorld, event: GestureEvent): void {
  finish();
  // A refused step leaves `resize` null, so later drag events pass by without effect.
  if (!beginGestureStep(world, "Resize")) return;
  const handle = handleOf(event);
  const writer = createDragWriter(world);
  resize = {
    world,
    writer,
    handle,
    moved: false,
    box: null,
    layers: [],
    contents: new Map(),
    settleGroups: () => {},
  };
  gestureServices.setDragTargetPose(world, selectedLayers(world)[0] ?? null);
  resize.box = measureSelectionBox(world);
  world.snapLines = [];
}

/** A text keeps the way it grows until its frame is really dragged. */
function beginChange(current: Resize): void {
  const { world, handle, contents } = current;
  current.moved = true;
  // Runs before the measuring, so that whatever it changes about a text is already in the box and
  // the snapshots.
  gestureServices.textResizing?.begin(world, handle);
  current.box = measureSelectionBox(world);
  current.layers = draggedLayers(world);
  current.settleGroups = holdGroups(world, current.layers, current.writer.set);
  snapshotSelectionTransforms(world);
  collectSnapTargets(world);
  if (!usesScaleTool(world)) return;
  const capture = (eid: number) => {
    contents.set(eid, collectScalableContent(world, eid));
    // The layers of a group are resized one by one.
    if (hasComponent(world, eid, world.components.Group)) layerChildren(world, eid).forEach(capture);
  };
  current.layers.forEach(capture);
}

/**
 * One layer free of the aspect lock frees the whole selection, unless Shift or the Scale tool asks
 * for proportions.
 */
function keepsRatio(world: EditorWorld, layers: readonly number[], event: GestureEvent): boolean {
  const { KeepAspectRatio } = world.components;
  return (
    holdsShift(world, event) ||
    usesScaleTool(world) ||
    layers.every((eid) => hasComponent(world, eid, KeepAspectRatio))
  );
}

/** Pointer travel along the box's own sides. */
function travelInBox(world: EditorWorld, box: SelectionBox, event: GestureEvent): Point {
  const { mapPointThroughTargetPose: map } = gestureServices;
  const now = map(world, "live", event.clientX, event.clientY);
  const from = map(world, "full", world.pointer.dragStartX, world.pointer.dragStartY);
  return applyAffine(withoutTranslation(invertible(box.mat)), now.x - from.x, now.y - from.y);
}

/**
 * For vectors only: a box turned by a quarter clockwise reads a pointer travel of 30 downwards as
 * 30 along its width, whatever its place on the canvas.
 */
const withoutTranslation = (matrix: Affine): Affine => ({ ...matrix, e: 0, f: 0 });

/**
 * The fixed point is moved to the origin, scaled there and moved back. With a width of 200, a
 * fixed x of 1 and a ratio of 1.5, the right edge stays at 200 and the left one goes from 0 to
 * -100.
 */
function boxScaling({ width, height }: SelectionBox, { ratioX, ratioY, fixed }: BoxChange): Affine {
  const x = width * fixed.x;
  const y = height * fixed.y;
  return chain(translationAffine(x, y), scaleAffine(ratioX, ratioY), translationAffine(-x, -y));
}

function measureChange(current: Resize, event: GestureEvent): BoxChange {
  const { world, handle } = current;
  // `step` has already returned if there is no box.
  const box = current.box as SelectionBox;
  const { width, height } = box;
  const pull = handleDirection(handle);
  const aboutCentre = event.altKey ?? world.keys.has("alt");
  const doubled = aboutCentre ? 2 : 1;
  // A pull of 1 fixes the side at 0, a pull of -1 the side at 1, and a pull of 0 leaves the middle
  // at 0.5.
  const fixed = aboutCentre ? { x: 0.5, y: 0.5 } : { x: (1 - pull.x) / 2, y: (1 - pull.y) / 2 };
  // A box without width or height has no proportion to keep, and the divisions below would fail on
  // it.
  const proportional = keepsRatio(world, current.layers, event) && width > 0 && height > 0;

  const travel = travelInBox(world, box, event);
  // Multiplied by the pull, travel counts as growth when it leads outwards, whichever side is
  // dragged.
  let growX = travel.x * pull.x;
  let growY = travel.y * pull.y;
  if (proportional) {
    // At a corner the travel is projected onto the diagonal, so neither axis dominates. For a box
    // of 200 by 100 and growth of 30 and 10, `along` is 7000 / 50000 = 0.14, which gives 28 and
    // 14.
    if (pull.x !== 0 && pull.y !== 0) {
      const along = (growX * width + growY * height) / (width ** 2 + height ** 2);
      growX = width * along;
      growY = height * along;
    } else if (pull.x !== 0) growY = (height * growX) / width;
    else growX = (width * growY) / height;
  }
  // About the centre both sides move, so 10 pixels of pull add 20 to the length.
  growX *= doubled;
  growY *= doubled;

  // One unit of the canvas is the least a side shrinks to; a side of nothing, as a line has, stays nothing.
  const unit = Math.hypot(world.camera.a, world.camera.b) * world.resolution;
  // With a side of 50 and a unit of 2, a pull of -80 would give -30; the floor makes it 2 and the
  // ratio 0.04, so a box never flips over. A side already below one unit has itself as the floor
  // and does not jump up.
  const ratio = (side: number, grow: number) =>
    side === 0 ? 1 : Math.max(Math.min(side, unit), side + grow) / side;
  const change = { ratioX: ratio(width, growX), ratioY: ratio(height, growY), fixed };

  // Only the corners that the handle moves are tried against the neighbours, at the places the
  // unsnapped change would give them.
  const resized = multiplyAffine(box.mat, boxScaling(box, change));
  const quad = transformedRectQuad(resized, width, height);
  const sources = pointSnapCandidates(MOVING_CORNERS[handle].map((corner) => quad[corner]));
  // Corners of a tilted layer lie elsewhere than they are seen: nothing lines up with them.
  const isFlat = !current.layers.some((eid) => isTilted(world, eid));
  const limit = isFlat ? SNAP_DISTANCE * world.resolution : -1;
  if (proportional) {
    const anchor = applyAffine(box.mat, width * fixed.x, height * fixed.y);
    const factor = snapRatio(world, sources, anchor, limit);
    return { fixed, ratioX: change.ratioX * factor, ratioY: change.ratioY * factor };
  }
  // An axis the handle does not pull is left alone, or an edge drag would change the other side as
  // well.
  const x = pull.x === 0 ? null : findNearestSnap(sources.x, snapTargets.x, limit, "x");
  const y = pull.y === 0 ? null : findNearestSnap(sources.y, snapTargets.y, limit, "y");
  if (!x && !y) return change;
  const offset = { x: x?.offset ?? 0, y: y?.offset ?? 0 };
  for (const match of [x, y])
    if (match)
      world.snapLines.push({
        from: { x: match.sourcePoint.x + offset.x, y: match.sourcePoint.y + offset.y },
        to: match.targetPoint,
      });
  // Snap offsets are measured on the canvas but growth along the box, so they are turned into its
  // axes. About the centre they are doubled like the travel: a corner 5 short of a guide needs 10
  // more length. Passing through `ratio` again keeps the least size.
  const inBox = applyAffine(withoutTranslation(invertible(box.mat)), offset.x, offset.y);
  return {
    fixed,
    ratioX: ratio(width, growX + inBox.x * pull.x * doubled),
    ratioY: ratio(height, growY + inBox.y * pull.y * doubled),
  };
}

/** The one factor, closest to 1, that lines a proportionally resized box up with a neighbour. */
function snapRatio(
  world: EditorWorld,
  sources: ReturnType<typeof pointSnapCandidates>,
  anchor: Point,
  limit: number,
): number {
  let best: { factor: number; source: Point; target: Point } | null = null;
  for (const axis of ["x", "y"] as const) {
    const match = findNearestSnap(sources[axis], snapTargets[axis], limit, axis);
    // With the anchor at 100, a corner at 300 and an offset of 10, the reach is 200 and the factor
    // 210 / 200 = 1.05. A corner level with the anchor has no reach: no factor can move it, and
    // the division would be by zero.
    const reach = match ? match.sourcePoint[axis] - anchor[axis] : 0;
    if (!match || Math.abs(reach) < 1e-9) continue;
    const factor = (reach + match.offset) / reach;
    // A factor of zero or less would collapse or mirror the box. Of the remaining ones, the
    // mildest correction wins across both axes.
    if (factor > 0 && (!best || Math.abs(factor - 1) < Math.abs(best.factor - 1)))
      best = { factor, source: match.sourcePoint, target: match.targetPoint };
  }
  if (!best) return 1;
  const { factor, source, target } = best;
  world.snapLines.push({
    from: { x: anchor.x + (source.x - anchor.x) * factor, y: anchor.y + (source.y - anchor.y) * factor },
    to: target,
  });
  return factor;
}

function step(current: Resize, event: GestureEvent): void {
  const { world } = current;
  if (!current.moved) {
    if (!isBeyondSlop(world, event)) return;
    beginChange(current);
  }
  const { box, layers } = current;
  if (!box) return;
  world.snapLines = [];
  const change = measureChange(current, event);
  // Read from the right: canvas into box, scaled there, and back onto the canvas. The box is the
  // one from the beginning, so the matrix holds the whole change and not just this step's.
  const onCanvas = chain(box.mat, boxScaling(box, change), invertible(box.mat));
  // A turned layer among several is also sheared; alone, its sides are the box's.
  const turns = layers.length > 1 || layers.some((eid) => hasComponent(world, eid, world.components.Group));
  for (const eid of layers) resizeLayer(current, eid, onCanvas, change.fixed, turns);
  current.settleGroups();
}

/** A text that grows downwards with its words does so while its sides are dragged, too. */
const growsDown = (world: EditorWorld, eid: number): boolean =>
  world.components.Geometry[eid] === GeometryKind.TEXT &&
  hasComponent(world, eid, world.components.AutoHeight) &&
  !usesScaleTool(world);

function resizeLayer(current: Resize, eid: number, change: Affine, side: Point, turns: boolean): void {
  const { world, writer } = current;
  // Such a text sets its own height, so its top is held. The children of a group are given the
  // original side and decide this each for themselves.
  const fixed = growsDown(world, eid) ? { x: side.x, y: 0 } : side;
  const { Group, Deleted, Rotation, Skew, Computed } = world.components;
  const snapshot = snapshotOf(eid);
  if (!snapshot || hasComponent(world, eid, Deleted)) return;
  // A group has no content to stretch: its children take the change, and its bounds are then
  // worked out from them.
  if (hasComponent(world, eid, Group)) {
    for (const child of layerChildren(world, eid)) resizeLayer(current, child, change, side, turns);
    updateContainerSize(world, eid);
    // The pivot moved with the bounds; the group's own matrix must not.
    const pivot = transformOrigin(world, eid);
    placeAnchor(world, writer, eid, applyAffine(snapshot.localTransform, pivot.x, pivot.y), pivot);
    updateLocalTransform(world, eid);
    return;
  }

  const { parentTransform, localTransform } = snapshot;
  // The change is expressed on the canvas, so the layer is taken out through its parent, changed,
  // and brought back into the parent's space.
  const matrix = chain(invertible(parentTransform), change, parentTransform, localTransform);
  const before = layerParts(world, eid, localTransform);
  const after = layerParts(world, eid, matrix);
  // The stretch goes into the size and not into the layer's scale. A scale of 1 that would become
  // 1.5 makes a width of 200 into 300; a scale of 0 gives no ratio and leaves the size alone.
  const ratioX = before.scaleX === 0 ? 1 : after.scaleX / before.scaleX;
  const ratioY = before.scaleY === 0 ? 1 : after.scaleY / before.scaleY;
  const scaled = (length: number, ratio: number) =>
    length === 0 ? 0 : Math.max(1, Math.round(length * ratio));
  resizeContent(current, eid, scaled(snapshot.width, ratioX), scaled(snapshot.height, ratioY), ratioX);

  // Only here are rotation and skew written; a single layer keeps its own values untouched.
  if (turns) {
    const rotation = twoDecimals(after.rotation);
    const skew = { x: twoDecimals(after.skewX), y: twoDecimals(after.skewY) };
    // An upright layer among them stays without what it never had.
    if (rotation || hasComponent(world, eid, Rotation)) writer.set(eid, Rotation, rotation);
    if (skew.x || skew.y || hasComponent(world, eid, Skew)) writer.set(eid, Skew, skew);
  }
  // Sizes are whole numbers: the side that stays is placed, so that it does not tremble.
  const stays = applyAffine(matrix, snapshot.width * fixed.x, snapshot.height * fixed.y);
  const pivot = transformOrigin(world, eid);
  // The way from the held side to the pivot, with the stretch divided out because the size already
  // carries it. A plain layer 101 wide, stretched by 1.5 from its right edge, rounds to 152; with
  // a centred pivot this is 76 - 152 = -76, so the right edge stays at 101 and the left goes to
  // -51. The width is read after resizing, as the layer may have settled on another.
  const toPivot = applyAffine(
    withoutTranslation(multiplyAffine(matrix, scaleAffine(1 / ratioX, 1 / ratioY))),
    pivot.x - (Computed.width[eid] ?? 0) * fixed.x,
    pivot.y - (Computed.height[eid] ?? 0) * fixed.y,
  );
  placeAnchor(world, writer, eid, { x: stays.x + toPivot.x, y: stays.y + toPivot.y }, pivot);
  updateLocalTransform(world, eid);
}

function resizeContent(current: Resize, eid: number, width: number, height: number, ratio: number): void {
  const { world } = current;
  const { Geometry, Size } = world.components;
  const isText = Geometry[eid] === GeometryKind.TEXT;
  const scaled =
    isText && usesScaleTool(world) && gestureServices.textResizing?.scaleType(world, eid, ratio) === true;
  // Once the type itself was scaled, a size is written only to a text that has one.
  if (!scaled || hasComponent(world, eid, Size)) resizeEntity(world, eid, { width, height });
  // Filled only under the Scale tool, which asks for equal ratios; the horizontal one therefore
  // serves for all content.
  const content = current.contents.get(eid);
  if (content) applyScaleToContent(world, content, ratio, current.writer);
}

function finish(): void {
  if (!resize) return;
  const { world, writer } = resize;
  resize = null;
  world.snapLines = [];
  gestureServices.setDragTargetPose(world, null);
  // The transaction closes even if the final writes throw.
  try {
    writer.finish();
  } finally {
    world.history.commitTransaction();
  }
}

/** Dragging an edge or a corner of the selection's frame. */
export function handleResizeGesture(world: EditorWorld, event: GestureEvent): void {
  if (event.type === "dragstart") start(world, event);
  else if (event.type === "drag" && resize?.world === world) step(resize, event);
  else if (event.type === "dragend") finish();
  else if (event.type === "dblclick") gestureServices.textResizing?.grow(world);
  // Without a running resize, leaving or pressing gives the plain cursor back. During one, the
  // handle's cursor stays even when the pointer runs off the frame.
  if (!resize && (event.type === "pointerleave" || world.pointer.state === "pressed")) {
    world.cursor.update("default");
    return;
  }
  const box = resize?.box ?? measureSelectionBox(world);
  if (box) showResizeCursor(world, handleOf(event), box.mat);
}
