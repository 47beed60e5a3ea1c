/*
 * Moves the selected layers with the pointer, inside one history transaction. The start of a drag
 * notes where each layer's anchor stood; each step adds the whole travel since then to those
 * places, so neither rounding nor snapping adds up from step to step. One running move is shared
 * by the functions here: `start` closes a leftover one before opening its own, `step` works on it,
 * and `finish` clears it and commits. A layer that changes parents on the way has its noted place
 * carried over by a matrix.
 */
import type { GestureEvent } from "@engine/canvas/input";
import {
  addSnapLine,
  collectSnapTargets,
  findNearestSnap,
  measureSelectionBox,
  quadSnapCandidates,
  type SelectionBox,
  SNAP_DISTANCE,
  selectionSnapQuad,
  snapshotSelectionTransforms,
  snapTargets,
} from "@engine/canvas/snap";
import { notices } from "@engine/page";
import {
  holdGroups,
  matchMatrix,
  refreshTransforms,
  transformOrigin,
  updateLocalTransform,
} from "@engine/transforms";
import {
  detachComponent,
  type EditorWorld,
  entityExists,
  hasComponent,
  parentOf,
  selectedLayers,
} from "@engine/world/core";
import { type Affine, applyAffine, multiplyAffine, type Point, type Quad } from "@engine/world/geometry";
import { doubleClickLayer } from "./double-click";
import { createDragWriter, type DragWriter } from "./drag-writer";
import { setLift } from "./lift";
import { draggedLayers, invertible, placeAnchor, snapshotOf } from "./placement";
import { isKeptByKeyframes, reparentDragged, scenesUnderPointer } from "./reparent";
import { dragsInside, gestureServices, isLiftedByMoves, notifyDrop, pressInnerDrags } from "./rules";
import { pickThroughFrame } from "./selection-zone";
import { beginGestureStep, isBeyondSlop } from "./transaction";

interface MovedLayer {
  eid: number;
  /** Where its anchor was in the space of its parent, both as the drag began. */
  anchorAt: Point;
  /** Takes a vector of device pixels into that space. */
  toParent: Affine;
  /** Its own matrix in that space. */
  matrix: Affine;
  /** From that space into the present parent's, once the layer changed hands. */
  handover: Affine | null;
}

interface Move {
  world: EditorWorld;
  writer: DragWriter;
  duplicates: boolean;
  /**
   * Stays true once the slop is passed, so a pointer that comes back near its start still moves
   * the layers back with it.
   */
  moved: boolean;
  /** Something inside the layer was dragged instead. */
  inside: boolean;
  /**
   * Null until captured, or where there was nothing to measure; a step then moves no layer.
   */
  box: SelectionBox | null;
  /** The selection's corners that line up with other layers; null where they don't move alike. */
  outline: Quad | null;
  layers: MovedLayer[];
  settleGroups: () => void;
}

/**
 * One move serves all worlds, which is why a drag event is checked against the world stored here.
 */
let move: Move | null = null;

/**
 * Travel is a vector, not a place: the offset of a matrix must not be added to it. Under a parent
 * scaled by 2, a travel of 30 device pixels becomes 15 units, wherever that parent lies.
 */
const withoutTranslation = (matrix: Affine): Affine => ({ ...matrix, e: 0, f: 0 });

/**
 * Takes everything the steps measure from. It runs at the start and again after duplicating,
 * because the selection and its neighbours may then be different ones.
 */
function captureSelection(current: Move): void {
  const { world } = current;
  current.box = measureSelectionBox(world);
  snapshotSelectionTransforms(world);
  collectSnapTargets(world);
  current.outline = selectionSnapQuad(world);
  current.settleGroups = holdGroups(world, draggedLayers(world), current.writer.set);
  current.layers = draggedLayers(world).flatMap((eid) => {
    const snapshot = snapshotOf(eid);
    // A layer without a snapshot has no starting place to add travel to, so it is left out of the
    // move.
    if (!snapshot) return [];
    const toParent = withoutTranslation(invertible(snapshot.parentTransform));
    const anchor = transformOrigin(world, eid);
    const anchorAt = applyAffine(snapshot.localTransform, anchor.x, anchor.y);
    return [{ eid, anchorAt, matrix: snapshot.localTransform, toParent, handover: null }];
  });
}

function start(world: EditorWorld, event: GestureEvent): void {
  finish();
  pressInnerDrags(world, event);
  // A frame that a template fills moves as one, also when its content is selected with it.
  for (const eid of selectedLayers(world)) {
    const parent = parentOf(world, eid);
    if (parent === null || !isLiftedByMoves(world, parent)) continue;
    if (hasComponent(world, parent, world.components.Selected))
      detachComponent(world, eid, world.components.Selected, false);
  }
  // The event's own answer wins, also when it is false; the keyboard state counts only where the
  // event carries none.
  const duplicates = event.altKey ?? world.keys.has("alt");
  // Without a granted step there is no transaction, and `move` stays null, so the drag events that
  // follow do nothing.
  if (!beginGestureStep(world, duplicates ? "Duplicate" : "Transform")) return;
  move = {
    world,
    writer: createDragWriter(world),
    duplicates,
    moved: false,
    inside: false,
    box: null,
    outline: null,
    layers: [],
    settleGroups: () => {},
  };
  world.hudMode = "moving";
  world.snapLines = [];
  gestureServices.setDragTargetPose(world, selectedLayers(world)[0] ?? null);
  captureSelection(move);
}

/** How far the pointer went, in device pixels on the plane of what is dragged. */
function pointerTravel(world: EditorWorld, event: GestureEvent): Point {
  const { dragStartX, dragStartY } = world.pointer;
  const { mapPointThroughTargetPose: map } = gestureServices;
  const now = map(world, "above-now", event.clientX, event.clientY);
  const from = map(world, "above", dragStartX, dragStartY);
  return { x: now.x - from.x, y: now.y - from.y };
}

/** Pulls the moved box into line with its neighbours and notes the guides. */
function snapTravel(world: EditorWorld, outline: Quad, travel: Point): Point {
  // Neighbours are matched against the outline where the bare travel would put it. If an edge then
  // lies 2 pixels short of a guide, a travel of 40 becomes 42.
  const moved = outline.map(({ x, y }) => ({ x: x + travel.x, y: y + travel.y }));
  const sources = quadSnapCandidates(moved as Quad);
  const limit = SNAP_DISTANCE * world.resolution;
  const x = findNearestSnap(sources.x, snapTargets.x, limit, "x");
  const y = findNearestSnap(sources.y, snapTargets.y, limit, "y");
  const offset = { x: x?.offset ?? 0, y: y?.offset ?? 0 };
  // Each axis snaps by itself, but a guide starts from the source point shifted by both offsets,
  // which is where that point ends up.
  for (const match of [x, y]) {
    if (!match) continue;
    const from = { x: match.sourcePoint.x + offset.x, y: match.sourcePoint.y + offset.y };
    addSnapLine(world, from, match.targetPoint);
  }
  return { x: travel.x + offset.x, y: travel.y + offset.y };
}

function step(current: Move, event: GestureEvent): void {
  const { world, writer } = current;
  // What is dragged inside a layer takes the whole step, and the flag later keeps `finish` from
  // treating the gesture as a drop.
  if (dragsInside(world, event)) {
    current.inside = true;
    return;
  }
  if (!current.moved) {
    if (!isBeyondSlop(world, event)) return;
    current.moved = true;
    // Copies are made only once the pointer has really travelled, so a click with the key held
    // leaves none behind. Their transforms are refreshed before the capture reads them.
    if (current.duplicates) {
      gestureServices.duplicateInPlace(world);
      for (const eid of selectedLayers(world)) refreshTransforms(world, eid);
      captureSelection(current);
    }
  }
  if (!current.box) return;
  world.snapLines = [];
  let travel = pointerTravel(world, event);
  if (current.outline && !world.keys.has("mod")) travel = snapTravel(world, current.outline, travel);

  const scenes = scenesUnderPointer(world, { x: event.clientX, y: event.clientY });
  for (const layer of current.layers) {
    const { eid, anchorAt, toParent } = layer;
    // A layer can disappear while the drag goes on, as the list dates from its capture.
    if (!entityExists(world, eid) || hasComponent(world, eid, world.components.Deleted)) continue;
    const handover = reparentDragged(world, eid, scenes);
    if (handover) {
      // Handovers are chained with the newest on the left: after moves from A to B and B to C, the
      // product takes points from A straight to C. The noted matrix and anchor therefore never
      // need to be rewritten.
      layer.handover = layer.handover ? multiplyAffine(handover, layer.handover) : handover;
      matchMatrix(world, eid, multiplyAffine(layer.handover, layer.matrix), writer.set);
    }
    const shift = applyAffine(toParent, travel.x, travel.y);
    let at = { x: anchorAt.x + shift.x, y: anchorAt.y + shift.y };
    // The sum is made in the first parent's space and mapped afterwards. With an unscaled old
    // parent at 100 and a new one at 300, the handover subtracts 200, and an anchor at 250 lands
    // at 50.
    if (layer.handover) at = applyAffine(layer.handover, at.x, at.y);
    placeAnchor(world, writer, eid, at);
    updateLocalTransform(world, eid);
  }
  // Groups settle after all layers of the step have been placed, not in between.
  current.settleGroups();
}

/** Closes the running move, whatever state it is in. */
function finish(event?: GestureEvent): void {
  if (!move) return;
  const { world, writer, inside, layers } = move;
  // Cleared before anything below can throw, so a failing write leaves no stale move for the next
  // drag event.
  move = null;
  world.snapLines = [];
  world.hudMode = "idle";
  setLift(world, null);
  gestureServices.setDragTargetPose(world, null);
  // The transaction is committed even when the last writes fail; otherwise it would stay open
  // beyond the gesture.
  try {
    writer.finish();
  } finally {
    world.history.commitTransaction();
  }
  // `start` passes no event when it closes a leftover move, and that is no drop.
  if (!event || inside || !isBeyondSlop(world, event)) return;
  const scenes = scenesUnderPointer(world, { x: event.clientX, y: event.clientY });
  notifyDrop(world, scenes);
  // One notice is enough: the first layer held back by its keyframes speaks for the others.
  const kept = layers.find(({ eid }) => entityExists(world, eid) && isKeptByKeyframes(world, eid, scenes));
  if (kept)
    notices.info(
      `“${world.components.Name[kept.eid] || "Layer"}” stays in its scene`,
      "The keyframes of its position belong there. Remove them to move it out.",
    );
}

/** Dragging the selected layers, by one of them or by their frame. */
export function handleMoveGesture(world: EditorWorld, event: GestureEvent): void {
  pickThroughFrame(world, event);
  if (event.type === "dragstart") start(world, event);
  else if (event.type === "drag" && move?.world === world) step(move, event);
  else if (event.type === "dragend") finish(event);
  else if (event.type === "dblclick") {
    const layers = selectedLayers(world);
    if (layers.length === 1) doubleClickLayer(world, layers[0], event);
  }
  if (world.pointer.state === "lifted") world.cursor.update("default");
}
