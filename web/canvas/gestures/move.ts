import { type GestureEvent, isBeyondSlop } from "@canvas/input";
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
} from "@canvas/snap";
import { canvasToScreen } from "@document/camera";
import { bringToFront, type ShownMoment, shownMomentOf } from "@document/clips";
import {
  adjustmentHere,
  holdGroups,
  placeOnCanvas,
  refreshTransforms,
  transformOrigin,
  updateLocalTransform,
} from "@document/transforms";
import {
  ancestorsOf,
  detachComponent,
  type EditorWorld,
  entityExists,
  hasComponent,
  parentOf,
  selectedLayers,
  setComponent,
} from "@document/world/core";
import { type Affine, applyAffine, multiplyAffine, type Point, type Quad } from "@document/world/geometry";
import { notices } from "@ground/page";
import { doubleClickLayer } from "./double-click";
import { createDragWriter, type DragWriter } from "./drag-writer";
import { type HeldView, holdView } from "./held-view";
import { setLift } from "./lift";
import { draggedSelection, invertible, placeAnchor, snapshotOf } from "./placement";
import {
  type DropPlace,
  dropPlaceAt,
  homeScene,
  isKeptByKeyframes,
  noteOriginals,
  reparentDragged,
} from "./reparent";
import { dragsInside, gestureServices, isLiftedByMoves, notifyDrop, pressInnerDrags } from "./rules";
import { pickThroughFrame } from "./selection-zone";
import { beginGestureStep } from "./transaction";

interface MovedLayer {
  eid: number;
  /** The parent that it had as the drag began, and where its anchor was in the space of that. */
  home: number | null;
  /** Its place in the stack there; on the canvas itself a layer may have none. */
  index: number | undefined;
  anchorAt: Point;
  /** From that space to device pixels of the held view. */
  space: Affine;
  /** Takes a way in those pixels into that space. */
  toParent: Affine;
  /** The corners of its box, in device pixels of the held view. */
  box: readonly [Point, Point];
  /** The innermost scene around it, and those over which it lay without being in them. */
  scene: number | null;
  beneath: readonly number[];
  moment: ShownMoment;
}

interface Move {
  world: EditorWorld;
  writer: DragWriter;
  duplicates: boolean;
  moved: boolean;
  /** Something inside the layer was dragged instead. */
  inside: boolean;
  view: HeldView;
  /** Where the pointer was pressed, in the held view. */
  press: Point;
  box: SelectionBox | null;
  /** The selection's corners that line up with other layers; null where they don't move alike. */
  outline: Quad | null;
  /** The one under the pointer comes first. */
  layers: MovedLayer[];
  settleGroups: () => void;
}

let move: Move | null = null;

const withoutTranslation = (matrix: Affine): Affine => ({ ...matrix, e: 0, f: 0 });

function captureSelection(current: Move): void {
  const { world } = current;
  current.press = current.view.now(current.press);
  current.view = holdView(world);
  current.box = measureSelectionBox(world);
  snapshotSelectionTransforms(world);
  collectSnapTargets(world);
  current.outline = selectionSnapQuad(world);
  const dragged = draggedSelection(world);
  current.settleGroups = holdGroups(world, dragged, current.writer.set);
  const { ItemIndex } = world.components;
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  const { x, y } = current.press;
  const isPressed = (eid: number) => x >= minX[eid] && x <= maxX[eid] && y >= minY[eid] && y <= maxY[eid];
  const { path } = dropPlaceAt(world, current.press);
  current.layers = dragged
    .toSorted((a, b) => Number(isPressed(b)) - Number(isPressed(a)))
    .flatMap((eid) => {
      const snapshot = snapshotOf(eid);
      if (!snapshot) return [];
      const anchor = transformOrigin(world, eid);
      const around = ancestorsOf(world, eid);
      return [
        {
          eid,
          home: parentOf(world, eid),
          index: hasComponent(world, eid, ItemIndex) ? ItemIndex[eid] : undefined,
          anchorAt: applyAffine(snapshot.localTransform, anchor.x, anchor.y),
          space: snapshot.parentTransform,
          toParent: withoutTranslation(invertible(snapshot.parentTransform)),
          box: [
            { x: minX[eid], y: minY[eid] },
            { x: maxX[eid], y: maxY[eid] },
          ],
          scene: homeScene(world, eid),
          beneath: path.filter((scene) => !around.includes(scene)),
          moment: shownMomentOf(world, eid),
        },
      ];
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
  const duplicates = event.altKey ?? world.keys.has("alt");
  if (!beginGestureStep(world, duplicates ? "Duplicate" : "Transform")) return;
  move = {
    world,
    writer: createDragWriter(world),
    duplicates,
    moved: false,
    inside: false,
    view: holdView(world),
    press: { x: world.pointer.dragStartX, y: world.pointer.dragStartY },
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

/** How far the pointer went, in device pixels of the held view, on the plane of what is dragged. */
function pointerTravel({ world, view, press }: Move, event: GestureEvent): Point {
  const { mapPointThroughTargetPose: map } = gestureServices;
  const at = view.held({ x: event.clientX, y: event.clientY });
  const now = map(world, "above-now", at.x, at.y);
  const from = map(world, "above", press.x, press.y);
  return { x: now.x - from.x, y: now.y - from.y };
}

/** Pulls the moved box into line with its neighbours and notes the guides. */
function snapTravel(world: EditorWorld, outline: Quad, travel: Point): Point {
  const moved = outline.map(({ x, y }) => ({ x: x + travel.x, y: y + travel.y }));
  const sources = quadSnapCandidates(moved as Quad);
  const limit = SNAP_DISTANCE * world.resolution;
  const x = findNearestSnap(sources.x, snapTargets.x, limit, "x");
  const y = findNearestSnap(sources.y, snapTargets.y, limit, "y");
  const offset = { x: x?.offset ?? 0, y: y?.offset ?? 0 };
  for (const match of [x, y]) {
    if (!match) continue;
    const from = { x: match.sourcePoint.x + offset.x, y: match.sourcePoint.y + offset.y };
    addSnapLine(world, from, match.targetPoint);
  }
  return { x: travel.x + offset.x, y: travel.y + offset.y };
}

/** Puts copies where the dragged layers are, and goes on with those. */
function duplicate(current: Move): void {
  const { world } = current;
  noteOriginals(draggedSelection(world));
  gestureServices.duplicateInPlace(world);
  for (const eid of selectedLayers(world)) refreshTransforms(world, eid);
  captureSelection(current);
}

/**
 * Lets the dragged layers change their scenes. The one under the pointer leads: those of its scene go where it goes, as
 * far as they can be seen there, and when it goes nowhere, nobody does. Others go by their own middle.
 */
function followScenes({ world, writer, layers, view }: Move, event: GestureEvent, travel: Point): void {
  let hasMoved = false;
  const follow = (layer: MovedLayer, to: DropPlace) => {
    if (!reparentDragged(world, layer.eid, to, layer)) return;
    writer.release(layer.eid);
    hasMoved = true;
  };
  const place = dropPlaceAt(world, { x: event.clientX, y: event.clientY });
  const [first] = layers.filter(({ eid }) => isThere(world, eid));
  if (!first) return;
  const isAway = () => parentOf(world, first.eid) !== first.home;
  const wasAway = isAway();
  follow(first, place);
  if (!wasAway && !isAway()) return;
  const to = parentOf(world, first.eid);
  for (const layer of layers) {
    if (layer === first || !isThere(world, layer.eid)) continue;
    const [low, high] = layer.box.map(({ x, y }) => view.now({ x: x + travel.x, y: y + travel.y }));
    const goesAlong = layer.scene === first.scene && (to === null || isSeenIn(world, to, low, high));
    const middle = { x: (low.x + high.x) / 2, y: (low.y + high.y) / 2 };
    follow(layer, goesAlong ? place : dropPlaceAt(world, middle));
  }
  if (hasMoved) stackDragged(world, layers);
}

/** As on the canvas itself: those without a place lie in front, the latest last. */
function compareStacked(a: MovedLayer, b: MovedLayer): number {
  const [first, second] = [a.index ?? Infinity, b.index ?? Infinity];
  return first === second ? a.eid - b.eid : first - second;
}

/** In another scene the dragged layers lie before all others, in their own order; back in theirs, where they lay. */
function stackDragged(world: EditorWorld, layers: readonly MovedLayer[]): void {
  const { ItemIndex } = world.components;
  for (const { eid, home, index } of layers.toSorted(compareStacked)) {
    if (!isThere(world, eid)) continue;
    if (parentOf(world, eid) !== home) bringToFront(world, eid);
    else if (index === undefined) detachComponent(world, eid, ItemIndex);
    else if (ItemIndex[eid] !== index) setComponent(world, eid, ItemIndex, index);
  }
}

function isSeenIn({ components }: EditorWorld, scene: number, low: Point, high: Point): boolean {
  const { minX, maxX, minY, maxY } = components.WorldBounds;
  return low.x < maxX[scene] && high.x > minX[scene] && low.y < maxY[scene] && high.y > minY[scene];
}

const isThere = (world: EditorWorld, eid: number): boolean =>
  entityExists(world, eid) && !hasComponent(world, eid, world.components.Deleted);

function step(current: Move, event: GestureEvent): void {
  const { world, writer } = current;
  if (dragsInside(world, event)) {
    current.inside = true;
    return;
  }
  if (!current.moved) {
    if (!isBeyondSlop(world, event)) return;
    current.moved = true;
    if (current.duplicates) duplicate(current);
  }
  if (!current.box) return;
  const { view } = current;
  world.snapLines = [];
  let travel = pointerTravel(current, event);
  if (current.outline && !world.keys.has("mod")) travel = snapTravel(world, current.outline, travel);
  world.snapLines = world.snapLines.map(({ from, to }) => ({ from: view.now(from), to: view.now(to) }));

  followScenes(current, event, travel);
  for (const { eid, home, anchorAt, space, toParent } of current.layers) {
    if (!isThere(world, eid)) continue;
    const parent = parentOf(world, eid);
    const shift = applyAffine(toParent, travel.x, travel.y);
    let at = { x: anchorAt.x + shift.x, y: anchorAt.y + shift.y };
    if (parent !== home) {
      const seen = view.now(applyAffine(space, at.x, at.y));
      const around = multiplyAffine(canvasToScreen(world), placeOnCanvas(world, parent));
      const seenThrough = multiplyAffine(around, adjustmentHere(world, eid));
      at = applyAffine(invertible(seenThrough), seen.x, seen.y);
    }
    placeAnchor(world, writer, eid, at);
    updateLocalTransform(world, eid);
  }
  current.settleGroups();
}

/** Closes the running move, whatever state it is in. */
function finish(event?: GestureEvent): void {
  if (!move) return;
  const { world, writer, inside, layers } = move;
  move = null;
  world.snapLines = [];
  world.hudMode = "idle";
  setLift(world, null);
  gestureServices.setDragTargetPose(world, null);
  try {
    writer.finish();
  } finally {
    world.history.commitTransaction();
  }
  if (event && !inside && isBeyondSlop(world, event)) drop(world, event, layers);
  noteOriginals([]);
}

function drop(world: EditorWorld, event: GestureEvent, layers: readonly MovedLayer[]): void {
  const place = dropPlaceAt(world, { x: event.clientX, y: event.clientY });
  notifyDrop(world, place.scenes);
  const kept = layers.find(({ eid }) => entityExists(world, eid) && isKeptByKeyframes(world, eid, place));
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
