/*
 * Turns the dragged selection about a pivot as the pointer circles it. A drag start opens a
 * history transaction, snapshots the layers and stores one shared drag state; each drag event
 * works out the total angle since the start and places the layers from their snapshots; the drag
 * end closes the writer and commits. Outside a drag, the same handler keeps the cursor up to date.
 */
import { type GestureEvent, isBeyondSlop } from "@canvas/input";
import { boxAtRest, measureSelectionBox, type SelectionBox, snapshotSelectionTransforms } from "@canvas/snap";
import { entityScreenTransform } from "@document/camera";
import { holdGroups, layerParts, transformOrigin, updateLocalTransform } from "@document/transforms";
import type { EditorWorld } from "@document/world/core";
import {
  type Affine,
  applyAffine,
  type Point,
  rotationAffine,
  translationAffine,
  twoDecimals,
} from "@document/world/geometry";
import { createDragWriter, type DragWriter } from "./drag-writer";
import { showRotateCursor } from "./handles";
import { type HeldView, holdView } from "./held-view";
import { chain, changedMatrix, draggedSelection, placeAnchor, snapshotOf } from "./placement";
import { gestureServices } from "./rules";
import { holdsShift } from "./selection";
import { beginGestureStep } from "./transaction";

const SHIFT_STEP_DEGREES = 15;

interface Rotate {
  world: EditorWorld;
  writer: DragWriter;
  moved: boolean;
  /**
   * Measured once at the start; stays null when there is nothing to frame.
   */
  box: SelectionBox | null;
  layers: number[];
  /** What the pointer goes round, in device pixels. */
  pivot: Point;
  /** Where that rests: an entrance or exit moves it for a while. */
  restingPivot: Point;
  settleGroups: () => void;
  view: HeldView;
}

/**
 * One drag at a time for the whole module, null between drags. Starting another finishes the one
 * still held.
 */
let rotate: Rotate | null = null;

function start(world: EditorWorld): void {
  finish();
  if (!beginGestureStep(world, "Rotate")) return;
  const writer = createDragWriter(world);
  const layers = draggedSelection(world);
  const settleGroups = holdGroups(world, layers, writer.set);
  rotate = {
    world,
    writer,
    moved: false,
    box: null,
    layers: [],
    pivot: { x: 0, y: 0 },
    restingPivot: { x: 0, y: 0 },
    settleGroups,
    view: holdView(world),
  };
  gestureServices.setDragTargetPose(world, layers[0] ?? null);
  snapshotSelectionTransforms(world);
  const box = measureSelectionBox(world);
  // Without a box the drag stays open with an empty layer list, so steps write nothing and the end
  // still commits the transaction.
  if (!box) return;
  rotate.box = box;
  rotate.layers = layers;
  const snapshot = layers.length === 1 ? snapshotOf(layers[0]) : undefined;
  if (snapshot) {
    // One layer turns about its own pivot, several about the middle of their frame.
    const { x, y } = transformOrigin(world, layers[0]);
    rotate.pivot = applyAffine(entityScreenTransform(world, layers[0]), x, y);
    rotate.restingPivot = applyAffine(chain(snapshot.parentAtRest, snapshot.localTransform), x, y);
  } else {
    rotate.pivot = middleOf(box);
    rotate.restingPivot = middleOf(boxAtRest(world, layers, box));
  }
}

/**
 * Half the size is a point in the box's own space; taking it through the matrix gives the right
 * middle for a turned box too.
 */
const middleOf = ({ mat, width, height }: SelectionBox): Point => applyAffine(mat, width / 2, height / 2);

const turnAbout = ({ x, y }: Point, degrees: number): Affine =>
  chain(translationAffine(x, y), rotationAffine(degrees), translationAffine(-x, -y));

function turnedDegrees({ world, pivot, view }: Rotate, event: GestureEvent): number {
  const { mapPointThroughTargetPose: map } = gestureServices;
  const at = view.held({ x: event.clientX, y: event.clientY });
  const now = map(world, "above-now", at.x, at.y);
  const from = map(world, "above", world.pointer.dragStartX, world.pointer.dragStartY);
  // The difference can be off by a full turn: from 170° to -170° gives -340, not 20. As it only
  // feeds a rotation matrix, both come out the same.
  const angle = Math.atan2(now.y - pivot.y, now.x - pivot.x) - Math.atan2(from.y - pivot.y, from.x - pivot.x);
  return (angle * 180) / Math.PI;
}

function step(current: Rotate, event: GestureEvent): void {
  const { world, writer, restingPivot: pivot, layers } = current;
  // Once past the slop this stays true, so the pointer can return to its starting point and bring
  // the layers back with it.
  current.moved ||= isBeyondSlop(world, event);
  if (!current.moved) return;
  const degrees = turnedDegrees(current, event);
  for (const eid of layers) {
    const snapshot = snapshotOf(eid);
    if (!snapshot) continue;
    // Built from the snapshot with the total angle, so rounding in one step does not carry into
    // the next.
    let matrix = changedMatrix(snapshot, turnAbout(pivot, degrees));
    let { rotation } = layerParts(world, eid, matrix);
    // Shift snaps each layer's resulting rotation, not the turn. A layer at 10° turned by 12°
    // reaches 22°, is wanted at 15°, and so turns by 12 + 15 - 22 = 5°. Layers that began at
    // different angles can therefore turn by different amounts.
    if (holdsShift(world, event)) {
      const wanted = Math.round(rotation / SHIFT_STEP_DEGREES) * SHIFT_STEP_DEGREES;
      matrix = changedMatrix(snapshot, turnAbout(pivot, degrees + wanted - rotation));
      rotation = layerParts(world, eid, matrix).rotation;
    }
    const origin = transformOrigin(world, eid);
    placeAnchor(world, writer, eid, applyAffine(matrix, origin.x, origin.y), origin);
    writer.set(eid, world.components.Rotation, twoDecimals(rotation));
    updateLocalTransform(world, eid);
  }
  current.settleGroups();
}

function finish(): void {
  if (!rotate) return;
  const { world, writer } = rotate;
  // Cleared before the writer finishes, so an error there leaves no stale drag; the transaction is
  // committed even then.
  rotate = null;
  gestureServices.setDragTargetPose(world, null);
  try {
    writer.finish();
  } finally {
    world.history.commitTransaction();
  }
}

/** Dragging just outside a corner of the selection's frame. */
export function handleRotateGesture(world: EditorWorld, event: GestureEvent): void {
  if (event.type === "dragstart") start(world);
  else if (event.type === "drag" && rotate?.world === world) step(rotate, event);
  else if (event.type === "dragend") finish();
  // While a drag is held, leaving the handle does not reset the cursor.
  if (!rotate && (event.type === "pointerleave" || world.pointer.state === "pressed")) {
    world.cursor.update("default");
    return;
  }
  const box = rotate?.box ?? measureSelectionBox(world);
  if (box) showRotateCursor(world, String(event.target.id), box.mat);
}
