/*
 * Resizes the selected layers while a handle of their frame is dragged. A press opens a history
 * step and a session in `resize`; once the pointer has gone beyond the slop, beginChange records
 * boxes, transforms and snap targets. Each later event turns the pointer's whole travel since the
 * press into growth of the sides, then into a BoxChange, lined up with neighbours where possible,
 * and apply carries that to the layers. Because every event works from the recorded start,
 * rounding doesn't add up. The end of the drag finishes the writer and commits the step.
 */
import { type GestureEvent, isBeyondSlop } from "@canvas/input";
import {
  addSnapLine,
  boxAtRest,
  collectSnapTargets,
  findNearestSnap,
  layerChildren,
  measureSelectionBox,
  pointSnapCandidates,
  type SelectionBox,
  SNAP_DISTANCE,
  selectionSnapQuad,
  snapshotSelectionTransforms,
  snapTargets,
  transformSnapshots,
} from "@canvas/snap";
import { canvasToScreen, isTilted, projectPoint } from "@document/camera";
import {
  acceptGroupPlaces,
  holdGroups,
  layerParts,
  placeAtRest,
  refreshTransforms,
  transformOrigin,
  updateContainerSize,
  updateLocalTransform,
} from "@document/transforms";
import {
  EditorTool,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  parentOf,
  selectedLayers,
} from "@document/world/core";
import {
  type Affine,
  applyAffine,
  multiplyAffine,
  type Point,
  type Quad,
  resizeEntity,
  scaleAffine,
  transformedRectQuad,
  translationAffine,
  twoDecimals,
} from "@document/world/geometry";
import { adjustmentsFor } from "@picture/effects";
import { createDragWriter, type DragWriter } from "./drag-writer";
import { type Handle, handleDirection, handleOf, showResizeCursor } from "./handles";
import { type HeldView, holdView } from "./held-view";
import { chain, changedMatrix, draggedSelection, invertible, placeAnchor, snapshotOf } from "./placement";
import { gestureServices } from "./rules";
import {
  adjustmentLayersIn,
  applyScaleToContent,
  collectScalableContent,
  collectWhole,
  type ScalableContent,
} from "./scale-content";
import { holdsShift } from "./selection";
import { beginGestureStep } from "./transaction";

/**
 * The state of one drag. Until `moved` is set, the layers, the maps and the resting box are empty;
 * beginChange fills them, and nothing may be applied before that.
 */
interface Resize {
  world: EditorWorld;
  writer: DragWriter;
  handle: Handle;
  moved: boolean;
  box: SelectionBox | null;
  /** Where that rests: an entrance or exit moves it for a while. */
  resting: SelectionBox | null;
  layers: number[];
  /** With the Scale tool, what the selected scenes hold grows with them. */
  contents: Map<number, ScalableContent>;
  /** Without it, what sets the content of some frames anew for each size. */
  fitted: Map<number, (size: { width: number; height: number }) => void>;
  /** The points about which groups turned when the drag began. */
  pivots: Map<number, Point>;
  settleGroups: () => void;
  view: HeldView;
  /** Where the pointer was pressed, in the held view. */
  press: Point;
}

/**
 * A box 200 wide whose right side is pulled out by 50 gets ratioX 1.25, ratioY 1 and the fixed
 * point (0, 0.5), the middle of its left side.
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

let resize: Resize | null = null;

const usesScaleTool = (world: EditorWorld) => world.selection.tool === EditorTool.SCALE;

function start(world: EditorWorld, event: GestureEvent): void {
  // A session that is still open is ended and its transaction committed before another one begins.
  // If no step can begin, `resize` stays null and the drag events that follow do nothing.
  finish();
  if (!beginGestureStep(world, "Resize")) return;
  const handle = handleOf(event);
  const writer = createDragWriter(world);
  resize = {
    world,
    writer,
    handle,
    moved: false,
    box: null,
    resting: null,
    layers: [],
    contents: new Map(),
    fitted: new Map(),
    pivots: new Map(),
    settleGroups: () => {},
    view: holdView(world),
    press: { x: world.pointer.dragStartX, y: world.pointer.dragStartY },
  };
  gestureServices.setDragTargetPose(world, selectedLayers(world)[0] ?? null);
  resize.box = measureSelectionBox(world);
  world.snapLines = [];
}

/** A text keeps the way it grows until its frame is really dragged. */
function beginChange(current: Resize): void {
  const { world, handle, contents } = current;
  current.moved = true;
  gestureServices.textResizing?.begin(world, handle);
  // The press is given in the view held since the start, so it has to be converted before the next
  // line replaces that view.
  current.press = current.view.now(current.press);
  current.view = holdView(world);
  // Measured again after the text has been prepared, so that the box and the snapshots below
  // describe the same state.
  current.box = measureSelectionBox(world);
  current.layers = draggedSelection(world);
  current.settleGroups = holdGroups(world, current.layers, current.writer.set);
  snapshotSelectionTransforms(world);
  current.resting = current.box && boxAtRest(world, current.layers, current.box);
  collectSnapTargets(world);
  // Goes down through nested groups. A group without a Pivot of its own gets no entry, and
  // resizeLayer then writes none for it.
  const notePivot = (eid: number) => {
    if (!hasComponent(world, eid, world.components.Group)) return;
    if (hasComponent(world, eid, world.components.Pivot))
      current.pivots.set(eid, transformOrigin(world, eid));
    layerChildren(world, eid).forEach(notePivot);
  };
  current.layers.forEach(notePivot);
  // Without the Scale tool `contents` stays empty, so the calls of applyScaleToContent further
  // down are skipped and what a layer holds keeps its scale.
  if (!usesScaleTool(world)) {
    for (const eid of current.layers) {
      const setSize = gestureServices.beginContentScale(world, eid);
      if (setSize) current.fitted.set(eid, setSize);
    }
    return;
  }
  const capture = (eid: number) => {
    contents.set(eid, collectScalableContent(world, eid));
    // The layers of a group are resized one by one.
    if (!hasComponent(world, eid, world.components.Group)) return;
    layerChildren(world, eid).forEach(capture);
    for (const layer of adjustmentLayersIn(world, eid)) contents.set(layer, collectWhole(world, layer));
  };
  current.layers.forEach(capture);
  // The check of the length matters: `every` is true for an empty list, and the snapshots of
  // layers that nothing adjusts would be rewritten too.
  for (const [eid, snapshot] of transformSnapshots) {
    const adjusting = adjustmentsFor(world, eid);
    // These grow along, and lend their layers the way that those make.
    if (adjusting.length && adjusting.every((layer) => contents.has(layer)))
      snapshot.parentAtRest = multiplyAffine(canvasToScreen(world), placeAtRest(world, parentOf(world, eid)));
  }
}

/**
 * One layer without KeepAspectRatio is enough to free the sides of the whole selection, unless
 * Shift or the Scale tool binds them.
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
function travelInBox({ world, view, press }: Resize, box: SelectionBox, event: GestureEvent): Point {
  // Both ends of the travel go through the pose of the target before they are subtracted. The
  // difference is a direction and not a place, so the box's matrix is inverted without its
  // translation: where the box is drawn at twice its size, 40 pixels of travel are 20 units of its
  // side.
  const { mapPointThroughTargetPose: map } = gestureServices;
  const at = view.held({ x: event.clientX, y: event.clientY });
  const now = map(world, "live", at.x, at.y);
  const from = map(world, "full", press.x, press.y);
  return applyAffine(withoutTranslation(invertible(box.mat)), now.x - from.x, now.y - from.y);
}

const withoutTranslation = (matrix: Affine): Affine => ({ ...matrix, e: 0, f: 0 });

/**
 * Matrices apply from right to left: the fixed point goes to the origin, the box is scaled, and
 * the point goes back. With a width of 200, a fixed x of 0.5 and a ratio of 1.5, the sides at 0
 * and 200 land at -50 and 250.
 */
function boxScaling({ width, height }: SelectionBox, { ratioX, ratioY, fixed }: BoxChange): Affine {
  const x = width * fixed.x;
  const y = height * fixed.y;
  return chain(translationAffine(x, y), scaleAffine(ratioX, ratioY), translationAffine(-x, -y));
}

/** How the sides grow without a neighbour to line up with, and along which lines they can. */
function measureGrowth(current: Resize, event: GestureEvent) {
  const { world, handle } = current;
  const box = current.box as SelectionBox;
  const { width, height } = box;
  const pull = handleDirection(handle);
  // A box with a side of nothing has no ratio to keep, and the divisions below would fail on it.
  const proportional = keepsRatio(world, current.layers, event) && width > 0 && height > 0;
  const travel = travelInBox(current, box, event);
  // Growth counts outwards. Dragging a left handle 30 units to the left is a travel of -30 times a
  // pull of -1, which makes 30.
  const grow = { x: travel.x * pull.x, y: travel.y * pull.y };
  if (proportional) {
    if (pull.x !== 0 && pull.y !== 0) {
      // The pull on a corner is projected onto the diagonal. For a box of 300 by 400 pulled by
      // (50, 0), `along` is 15000 / 250000 = 0.06, so the sides grow by 18 and 24 and keep their
      // ratio.
      const along = (grow.x * width + grow.y * height) / (width ** 2 + height ** 2);
      grow.x = width * along;
      grow.y = height * along;
    } else if (pull.x !== 0) grow.y = (height * grow.x) / width;
    else grow.x = (width * grow.y) / height;
  }
  const diagonal = Math.hypot(width, height);
  const sides = [...(pull.x ? [{ x: 1, y: 0 }] : []), ...(pull.y ? [{ x: 0, y: 1 }] : [])];
  // Unit directions in which the sides are free to grow. snapTilted accepts as many neighbours as
  // there are ways, hence one for a proportional resize.
  const ways = proportional ? [{ x: width / diagonal, y: height / diagonal }] : sides;
  return { box, pull, proportional, grow, ways, aboutCentre: event.altKey ?? world.keys.has("alt") };
}
type Growth = ReturnType<typeof measureGrowth>;

function changeBy(world: EditorWorld, { box, pull, aboutCentre }: Growth, grow: Point): BoxChange {
  // One unit of the canvas is the least a side shrinks to; a side of nothing, as a line has, stays nothing.
  const unit = Math.hypot(world.camera.a, world.camera.b) * world.resolution;
  // The lower bound keeps the ratio from reaching zero or turning negative, which would flip the
  // box. A side of 100 pulled by -150 with a unit of 2 ends at 2, a ratio of 0.02. A side already
  // shorter than the unit has its own length as the bound, so it doesn't jump up. About the centre
  // both sides move, so the growth counts twice.
  const ratio = (side: number, by: number) =>
    side === 0 ? 1 : Math.max(Math.min(side, unit), side + (aboutCentre ? 2 : 1) * by) / side;
  // A pull of 1 fixes the side at 0, a pull of -1 the side at 1. Across an edge handle the pull is
  // 0 and the middle is fixed, so a proportional resize spreads evenly to both sides there.
  return {
    ratioX: ratio(box.width, grow.x),
    ratioY: ratio(box.height, grow.y),
    fixed: aboutCentre ? { x: 0.5, y: 0.5 } : { x: (1 - pull.x) / 2, y: (1 - pull.y) / 2 },
  };
}

/** The change that also lines up with a neighbour, for layers that lie flat. */
function snapChange(current: Resize, growth: Growth): BoxChange {
  const { world, handle } = current;
  const { box, grow, proportional, pull } = growth;
  const { width, height } = box;
  const change = changeBy(world, growth, grow);
  // The neighbours are looked for from where the unsnapped change would put the moving corners;
  // the corners that stay are left out.
  const quad = transformedRectQuad(multiplyAffine(box.mat, boxScaling(box, change)), width, height);
  const sources = pointSnapCandidates(MOVING_CORNERS[handle].map((corner) => quad[corner]));
  const limit = SNAP_DISTANCE * world.resolution;
  if (proportional) {
    const { fixed } = change;
    const anchor = applyAffine(box.mat, width * fixed.x, height * fixed.y);
    // The factor scales about the same fixed point as the change itself, so multiplying both
    // ratios by it keeps the proportion.
    const factor = snapRatio(world, sources, anchor, limit);
    return { fixed, ratioX: change.ratioX * factor, ratioY: change.ratioY * factor };
  }
  const x = pull.x === 0 ? null : findNearestSnap(sources.x, snapTargets.x, limit, "x");
  const y = pull.y === 0 ? null : findNearestSnap(sources.y, snapTargets.y, limit, "y");
  if (!x && !y) return change;
  const offset = { x: x?.offset ?? 0, y: y?.offset ?? 0 };
  for (const match of [x, y]) {
    if (!match) continue;
    const { sourcePoint, targetPoint } = match;
    // The match was found before the correction, so the line starts at the corner shifted by both
    // offsets, also when they come from different neighbours.
    addSnapLine(world, { x: sourcePoint.x + offset.x, y: sourcePoint.y + offset.y }, targetPoint);
  }
  // The offset is measured on the canvas. It is turned into the box's own directions and counted
  // outwards like `grow`, and changeBy runs again so that the least size still holds.
  const inBox = applyAffine(withoutTranslation(invertible(box.mat)), offset.x, offset.y);
  return changeBy(world, growth, { x: grow.x + inBox.x * pull.x, y: grow.y + inBox.y * pull.y });
}

/** Pixels by which a side grows to see how the corners follow. */
const TRIAL = 10;

/**
 * Lines a tilted layer up as it is seen. Its pose depends on its size, so how its corners follow is tried out. Layers
 * take whole sizes, which is why the second round only comes closer.
 */
function snapTilted(current: Resize, growth: Growth): void {
  const { world, handle, layers } = current;
  const { ways } = growth;
  // This really resizes the layer, and whatever call comes last is what remains. Trials don't
  // build on each other, because apply starts from the snapshots.
  const cornersAfter = (grow: Point) => {
    apply(current, changeBy(world, growth, grow));
    refreshTransforms(world, layers[0]);
    const quad = selectionSnapQuad(world) as Quad;
    return MOVING_CORNERS[handle].map((corner) => quad[corner]);
  };
  const start = cornersAfter(growth.grow);
  const sources = pointSnapCandidates(start);
  const limit = SNAP_DISTANCE * world.resolution;
  const found = (["x", "y"] as const).flatMap((axis) => {
    const match = findNearestSnap(sources[axis], snapTargets[axis], limit, axis);
    // indexOf compares by reference: a match has to carry the very point object that cornersAfter
    // returned.
    return match ? [{ axis, match, corner: start.indexOf(match.sourcePoint) }] : [];
  });
  // What grows along one line only can meet one neighbour.
  const matches = found.sort((a, b) => a.match.distance - b.match.distance).slice(0, ways.length);
  if (matches.length === 0) return;
  // The nearest match decides which corner is steered. On an axis without a match the wanted place
  // is the corner's present one, so it is held there.
  const { corner } = matches[0];
  const wanted = { ...start[corner] };
  for (const { axis, match } of matches) wanted[axis] = match.targetPoint[axis];

  const moved = (grow: Point, way: Point, by: number) => ({ x: grow.x + way.x * by, y: grow.y + way.y * by });
  // How far the corner moves for one unit of growth along each way, measured by a trial: if
  // growing by 10 takes it from x = 100 to x = 108, it follows by 0.8.
  const follows = ways.map((way) => {
    const point = cornersAfter(moved(growth.grow, way, TRIAL))[corner];
    return { x: (point.x - start[corner].x) / TRIAL, y: (point.y - start[corner].y) / TRIAL };
  });
  let grow = growth.grow;
  let at = start[corner];
  for (let round = 0; round < 2; round++) {
    const missing = { x: wanted.x - at.x, y: wanted.y - at.y };
    const [first, second] = follows;
    const { axis } = matches[0];
    // With two ways, the two steps solve a pair of linear equations by Cramer's rule. With one
    // way, it is a plain division: 4 pixels missing at a rate of 0.8 need 5 units of growth. A
    // determinant near zero means that the corner hardly follows, and dividing by it would throw
    // the size far off.
    const determinant = second ? first.x * second.y - first.y * second.x : first[axis];
    if (Math.abs(determinant) < 0.05) break;
    const steps = second
      ? [missing.x * second.y - missing.y * second.x, first.x * missing.y - first.y * missing.x]
      : [missing[axis]];
    for (const [way, step] of steps.entries()) grow = moved(grow, ways[way], step / determinant);
    at = cornersAfter(grow)[corner];
  }
  // The trials have changed the layer, so if the corner missed its goal, the plain growth has to
  // be applied once more.
  const isThere = matches.every(({ axis }) => Math.abs(wanted[axis] - at[axis]) <= world.resolution);
  if (!isThere) cornersAfter(growth.grow);
  else for (const { match } of matches) addSnapLine(world, at, match.targetPoint);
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
    // The signed distance from the fixed point to the corner. A corner 200 from it with a
    // neighbour 10 further on needs the factor 210 / 200 = 1.05. A corner level with the fixed
    // point isn't moved by scaling along this axis, and a factor that isn't positive would flip
    // the box.
    const reach = match ? match.sourcePoint[axis] - anchor[axis] : 0;
    if (!match || Math.abs(reach) < 1e-9) continue;
    const factor = (reach + match.offset) / reach;
    if (factor > 0 && (!best || Math.abs(factor - 1) < Math.abs(best.factor - 1)))
      best = { factor, source: match.sourcePoint, target: match.targetPoint };
  }
  if (!best) return 1;
  const { factor, source, target } = best;
  const along = (axis: "x" | "y") => anchor[axis] + (source[axis] - anchor[axis]) * factor;
  addSnapLine(world, { x: along("x"), y: along("y") }, target);
  return factor;
}

function step(current: Resize, event: GestureEvent): void {
  const { world } = current;
  // Runs once per drag. A press that never leaves the slop therefore changes no layer here.
  if (!current.moved) {
    if (!isBeyondSlop(world, event)) return;
    beginChange(current);
  }
  if (!current.box) return;
  world.snapLines = [];
  const growth = measureGrowth(current, event);
  const [layer, ...others] = current.layers;
  // Flat layers, and a single layer in the plane of its tilted parent, line up by plain geometry.
  // A single tilted layer needs trials. Several layers with a tilted one among them are resized
  // without lining up.
  if (
    !current.layers.some((eid) => isTilted(world, eid)) ||
    (others.length === 0 && liesOnPlane(current, layer))
  )
    apply(current, snapChange(current, growth));
  else if (others.length === 0) snapTilted(current, growth);
  else apply(current, changeBy(world, growth, growth.grow));
  const { view } = current;
  // The lines were found in the view held since the change began and are converted to the present
  // one.
  world.snapLines = world.snapLines.map(({ from, to }) => ({ from: view.now(from), to: view.now(to) }));
}

/** Whether a layer in a tilted one isn't tilted itself. */
function liesOnPlane({ world, box }: Resize, layer: number): boolean {
  const parent = parentOf(world, layer);
  if (parent === null || !box) return false;
  // Each corner of the box is projected once as part of the layer and once as part of its parent.
  // If the two agree within 0.01, the layer adds no tilt of its own. A corner that can't be
  // projected counts as a difference.
  return transformedRectQuad(box.mat, box.width, box.height).every((corner) => {
    const [own, around] = [layer, parent].map((eid) => projectPoint(world, eid, corner));
    return own && around && Math.hypot(own.x - around.x, own.y - around.y) < 0.01;
  });
}

function apply(current: Resize, change: BoxChange): void {
  const { world, layers } = current;
  // The change was measured on the box as seen, but the snapshots hold matrices at rest. The
  // ratios and the fixed fraction carry over to the resting box, and the result maps the canvas
  // onto itself, as changedMatrix expects.
  const box = current.resting as SelectionBox;
  const onCanvas = chain(box.mat, boxScaling(box, change), invertible(box.mat));
  // A turned layer among several is also sheared; alone, its sides are the box's.
  const turns = layers.length > 1 || layers.some((eid) => hasComponent(world, eid, world.components.Group));
  for (const eid of layers) resizeLayer(current, eid, onCanvas, change.fixed, turns);
  current.settleGroups();
  acceptGroupPlaces(world);
}

/** A text that grows downwards with its words does so while its sides are dragged, too. */
const growsDown = (world: EditorWorld, eid: number): boolean =>
  world.components.Geometry[eid] === GeometryKind.TEXT &&
  hasComponent(world, eid, world.components.AutoHeight) &&
  !usesScaleTool(world);

function resizeLayer(current: Resize, eid: number, change: Affine, side: Point, turns: boolean): void {
  const { world, writer } = current;
  // For such a text the top stays in place whichever handle is dragged, since its words set the
  // height.
  const fixed = growsDown(world, eid) ? { x: side.x, y: 0 } : side;
  const { Group, Deleted, Rotation, Skew, Computed } = world.components;
  const snapshot = snapshotOf(eid);
  if (!snapshot || hasComponent(world, eid, Deleted)) return;
  if (hasComponent(world, eid, Group)) {
    // The children come first, as the group's size is updated from them afterwards. They get the
    // same change of the canvas, so they keep their arrangement.
    for (const child of layerChildren(world, eid)) resizeLayer(current, child, change, side, turns);
    for (const layer of adjustmentLayersIn(world, eid)) {
      const content = current.contents.get(layer);
      if (content) applyScaleToContent(world, content, Math.hypot(change.a, change.b), writer);
    }
    updateContainerSize(world, eid);
    // What it turns about grows with it.
    const kept = current.pivots.get(eid);
    if (kept) {
      const space = chain(snapshot.parentAtRest, snapshot.localTransform);
      // The pivot is taken from the group's space to the canvas, changed there and brought back
      // through the matrix from before the change, because the group keeps that matrix.
      const grown = applyAffine(chain(invertible(space), change, space), kept.x, kept.y);
      writer.set(eid, world.components.Pivot, { x: twoDecimals(grown.x), y: twoDecimals(grown.y) });
    }
    // The pivot moved with the bounds; the group's own matrix must not.
    const pivot = transformOrigin(world, eid);
    placeAnchor(world, writer, eid, applyAffine(snapshot.localTransform, pivot.x, pivot.y), pivot);
    updateLocalTransform(world, eid);
    return;
  }

  const matrix = changedMatrix(snapshot, change);
  const before = layerParts(world, eid, snapshot.localTransform);
  const after = layerParts(world, eid, matrix);
  // The growth goes into width and height and not into the layer's scale. If the scale went from 1
  // to 1.5, a width of 81 becomes 121.5, rounded to 122. A length of nothing stays nothing, and
  // others don't fall below 1.
  const ratioX = before.scaleX === 0 ? 1 : after.scaleX / before.scaleX;
  const ratioY = before.scaleY === 0 ? 1 : after.scaleY / before.scaleY;
  const scaled = (length: number, ratio: number) =>
    length === 0 ? 0 : Math.max(1, Math.round(length * ratio));
  resizeContent(current, eid, scaled(snapshot.width, ratioX), scaled(snapshot.height, ratioY), ratioX);

  if (turns) {
    const rotation = twoDecimals(after.rotation);
    const skew = { x: twoDecimals(after.skewX), y: twoDecimals(after.skewY) };
    // An upright layer among them stays without what it never had.
    if (rotation || hasComponent(world, eid, Rotation)) writer.set(eid, Rotation, rotation);
    if (skew.x || skew.y || hasComponent(world, eid, Skew)) writer.set(eid, Skew, skew);
  }
  // Sizes are whole numbers: the side that stays is placed, so that it does not tremble.
  const stays = applyAffine(matrix, snapshot.width * fixed.x, snapshot.height * fixed.y);
  // Has to be read after resizeContent, like the computed sizes below, because it may depend on
  // the new size.
  const pivot = transformOrigin(world, eid);
  // From the side that stays to the pivot. The computed sizes already contain the growth, so it is
  // divided out of the matrix. With a width rounded from 121.5 to 122 and the right side fixed, a
  // pivot in the middle lies 61 to the left of that side, and the half pixel shows on the side
  // being dragged.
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
  // A frame that sets its own content takes the new size and nothing else; the steps below would
  // resize it a second time.
  const setSize = current.fitted.get(eid);
  if (setSize) {
    setSize({ width, height });
    return;
  }
  const { Geometry, Size } = world.components;
  const isText = Geometry[eid] === GeometryKind.TEXT;
  const scaled =
    isText && usesScaleTool(world) && gestureServices.textResizing?.scaleType(world, eid, ratio) === true;
  // Where scaling the type has done the work, the frame is resized just for a text that has a Size
  // of its own.
  if (!scaled || hasComponent(world, eid, Size)) resizeEntity(world, eid, { width, height });
  const content = current.contents.get(eid);
  if (content) applyScaleToContent(world, content, ratio, current.writer);
}

function finish(): void {
  if (!resize) return;
  const { world, writer } = resize;
  // Cleared before anything that could throw, so a failure can't leave a session that later drag
  // events would continue.
  resize = null;
  world.snapLines = [];
  gestureServices.setDragTargetPose(world, null);
  try {
    writer.finish();
  } finally {
    // The transaction is closed even if the writer fails; left open, it would outlast the gesture.
    world.history.commitTransaction();
  }
}

/** Dragging an edge or a corner of the selection's frame. */
export function handleResizeGesture(world: EditorWorld, event: GestureEvent): void {
  if (event.type === "dragstart") start(world, event);
  else if (event.type === "drag" && resize?.world === world) step(resize, event);
  else if (event.type === "dragend") finish();
  else if (event.type === "dblclick") gestureServices.textResizing?.grow(world);
  // A running drag keeps its resize cursor even when the pointer leaves. Its angle comes from the
  // box recorded for the drag, while hovering measures the selection anew.
  if (!resize && (event.type === "pointerleave" || world.pointer.state === "pressed")) {
    world.cursor.update("default");
    return;
  }
  const box = resize?.box ?? measureSelectionBox(world);
  if (box) showResizeCursor(world, handleOf(event), box.mat);
}
