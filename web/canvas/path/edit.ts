/*
 * Lets the pointer reshape the outline of one selected layer. drawPathEditHud runs for each frame:
 * it checks that the edit still holds, draws the outline with its points, and registers the
 * regions whose gestures come to handlePathEditGesture. A drag is held between its start and its
 * release and forms one history step, while clicks, double clicks and deletion go through
 * changePath as steps of their own. Everything shares the module's single edit, and the path is
 * read afresh for each frame and gesture, so undo can change it in between.
 */
import { beginGestureStep, createDragWriter, type DragWriter } from "@canvas/gestures";
import { type HudFrame, pushHudRegion } from "@canvas/hud";
import { type GestureEvent, isBeyondSlop } from "@canvas/input";
import { readCurrentPath } from "@document/keyframes";
import { pausePlaybackOf } from "@document/world/animation";
import {
  EditorTool,
  type EditorWorld,
  hasComponent,
  isLive,
  selectedLayers,
  selectOnly,
  setComponent,
} from "@document/world/core";
import {
  deletePathVertex,
  findNearestPathPoint,
  insertPathVertex,
  type PathGeometry,
  type Point,
  pointOnPath,
  vertexCount,
} from "@document/world/geometry";
import { outlineOf } from "@picture/paint";
import {
  boxToScreen,
  changeLikePaths,
  fitPathBox,
  hasVectorPath,
  pathSight,
  sightOf,
  writeLayerPath,
} from "./layer-path";
import {
  drawAnchor,
  drawHandle,
  drawHoverPreview,
  followHover,
  HIT_SIZE,
  isHoveringPath,
  strokeOutline,
} from "./look";
import { isWithin, pointerOf, pushWholeCanvas, squareAround } from "./regions";
import { setTrimEditTarget } from "./stroke-start";
import {
  anchorOf,
  bendSegment,
  editSubpath,
  movePathPart,
  neighboursOf,
  type PathPart,
  toggleSmoothVertex,
  type VertexPart,
  vertexPart,
} from "./vertices";

/**
 * What a drag holds from dragstart until releaseHeld, whether a vertex, a handle or a segment was
 * grabbed.
 */
interface HeldPart {
  /** The path as it is after a drag so far; every step is made from the path as the drag began. */
  moved(dx: number, dy: number, breaksMirror: boolean): PathGeometry;
  /** Where the drag began, in path coordinates. */
  origin: Point;
  /**
   * Turns true once the pointer passes the slop and stays true, so the part can be brought back to
   * exactly where it was.
   */
  hasLeft: boolean;
  writer: DragWriter;
}

/**
 * The selection is kept as indices, which may point past the end once the path has changed, so
 * readers check them against the current path.
 */
interface PathEdit {
  world: EditorWorld;
  eid: number;
  selected: { subpath: number; vertex: number } | null;
  held: HeldPart | null;
}

/**
 * One edit at a time for the whole module, whatever the number of worlds; its world field tells
 * whose it is.
 */
let edit: PathEdit | null = null;

/**
 * Looks at the tool alone. The tool can be set while no edit is running for this world, which is
 * why activeEdit checks more.
 */
export const isPathEditing = (world: EditorWorld): boolean => world.selection.tool === EditorTool.PATH_EDIT;

/** The running edit, while its layer is there and selected. */
function activeEdit(world: EditorWorld): PathEdit | null {
  if (!edit || edit.world !== world || !isPathEditing(world) || !isLive(world, edit.eid)) return null;
  if (!hasComponent(world, edit.eid, world.components.Selected) || !hasVectorPath(world, edit.eid))
    return null;
  return edit;
}

/** The single selected layer whose outline could be edited. */
export function pathEditCandidate(world: EditorWorld): number | null {
  const selected = selectedLayers(world);
  return selected.length === 1 && hasVectorPath(world, selected[0]) ? selected[0] : null;
}

/**
 * The order matters: exitPathEdit closes a running edit with its drag and puts the tool back to
 * move, so the new edit and its tool are set after it.
 */
export function enterPathEdit(world: EditorWorld, eid: number): void {
  if (!hasVectorPath(world, eid)) return;
  exitPathEdit(world);
  const selected = selectedLayers(world);
  if (selected.length !== 1 || selected[0] !== eid) selectOnly(world, eid);
  setTrimEditTarget(null);
  pausePlaybackOf(world, eid);
  edit = { world, eid, selected: null, held: null };
  world.selection.tool = EditorTool.PATH_EDIT;
}

/**
 * Releases a held drag before forgetting the edit, so its step is closed. A tool other than path
 * editing is left as it is.
 */
export function exitPathEdit(world: EditorWorld): void {
  const ended = edit?.world === world ? edit : null;
  if (ended) releaseHeld(ended);
  if (ended) edit = null;
  if (isPathEditing(world)) world.selection.tool = EditorTool.MOVE;
}

function releaseHeld(current: PathEdit): void {
  if (!current.held) return;
  const { world, eid, held } = current;
  // Cleared first, so a second call finds nothing held and cannot commit twice.
  current.held = null;
  try {
    held.writer.finish();
    // A press without a drag records nothing.
    if (held.hasLeft && isLive(world, eid)) fitPathBox(world, eid);
  } finally {
    // In finally, so the history step is closed even if finishing the writer or fitting the box
    // throws.
    world.history.commitTransaction();
  }
}

/** One change of the outline as a step of its own. The layer's box follows in the same step, also through undo. */
function changePath(
  { world, eid }: PathEdit,
  label: string,
  path: PathGeometry,
  alsoChange = () => {},
): void {
  // The box is fitted last because it has to follow the path just written.
  world.history.transaction(label, () => {
    alsoChange();
    writeLayerPath(world, eid, path);
    fitPathBox(world, eid);
  });
}

/** Keeps the stroke's beginning where it was chosen, while vertices before it come or go. */
function keepFirstPoint(world: EditorWorld, eid: number, index: number, renumber: (first: number) => number) {
  const { PathStart } = world.components;
  const start = hasComponent(world, eid, PathStart) ? PathStart[eid] : undefined;
  const first = start?.first[index];
  // Writes nothing when no start is chosen for this subpath or its number stays the same. Below,
  // with() copies the list, so the stored one is not changed in place.
  if (!start || first === undefined || renumber(first) === first) return;
  setComponent(world, eid, PathStart, { ...start, first: start.first.with(index, renumber(first)) });
}

/**
 * Answers true whenever a vertex was selected and the path could be read, even if the path stayed
 * as it was.
 */
export function deleteSelectedPathVertex(world: EditorWorld): boolean {
  const current = activeEdit(world);
  const path = current && readCurrentPath(world, current.eid);
  if (!current?.selected || !path) return false;
  const { subpath: index, vertex } = current.selected;
  current.selected = null;
  const subpath = path.subpaths[index];
  const rest = subpath && deletePathVertex(subpath, vertex);
  if (rest && rest !== subpath) {
    const left = vertexCount(rest);
    // The start moves down when it lay behind the deleted vertex and wraps at the end. With four
    // vertices and the start at 3, deleting 1 makes it 2, and deleting 3 itself makes it 3 % 3 =
    // 0.
    changePath(
      current,
      "Delete vertex",
      editSubpath(path, index, () => rest),
      () => keepFirstPoint(world, current.eid, index, (first) => (first > vertex ? first - 1 : first) % left),
    );
  }
  return true;
}

export function drawPathEditHud({ world, context, resolution }: HudFrame): void {
  if (edit?.world !== world) {
    // A tool left over from another project has nothing to work on.
    if (isPathEditing(world)) world.selection.tool = EditorTool.MOVE;
    return;
  }
  // Must come before activeEdit, which answers null for any tool but path editing: the edit would
  // otherwise end as soon as the canvas is panned with the hand.
  if (world.selection.tool === EditorTool.HAND) return;
  const current = activeEdit(world);
  const path = current && readCurrentPath(world, current.eid);
  // The layer is gone, no longer selected or without a path, or another tool was taken up. Leaving
  // here also closes a drag that was still held.
  if (!current || !path) {
    exitPathEdit(world);
    return;
  }
  const sight = pathSight(world, current.eid);
  const { toScreen } = sight;
  // This id names no part of a vertex, so parsePart answers null and the gesture counts as one on
  // the surface.
  pushWholeCanvas(world, "path-edit", handlePathEditGesture);
  strokeOutline(context, path, sight, resolution);

  const drawn: Point[] = [];
  const place = (part: VertexPart, subpath: number, vertex: number, at: Point) => {
    drawn.push(at);
    const id = `${part}:${subpath}:${vertex}`;
    pushHudRegion(world, id, squareAround(at, HIT_SIZE * resolution), handlePathEditGesture);
  };

  const { selected } = current;
  const chosen = selected && path.subpaths[selected.subpath];
  if (selected && chosen && selected.vertex < vertexCount(chosen)) {
    const [previous, next] = neighboursOf(chosen, selected.vertex);
    // Besides its own two handles, the selected vertex shows the neighbours' handles that face it,
    // since those shape the same two segments. A neighbour is null where there is none.
    const handles: [VertexPart, number | null][] = [
      ["out", previous],
      ["in", next],
      ["in", selected.vertex],
      ["out", selected.vertex],
    ];
    for (const [part, vertex] of handles) {
      const handle = vertex === null ? null : vertexPart(chosen, vertex, part);
      if (vertex === null || !handle) continue;
      const anchor = toScreen(anchorOf(chosen, vertex));
      const at = toScreen(handle);
      // A handle this close to its anchor gets neither a mark nor a region, so it can't compete
      // with the anchor for the pointer.
      if (Math.hypot(at.x - anchor.x, at.y - anchor.y) <= 0.5 * resolution) continue;
      drawHandle(context, anchor, at, resolution);
      place(part, selected.subpath, vertex, at);
    }
  }
  path.subpaths.forEach((subpath, index) => {
    for (let vertex = 0; vertex < vertexCount(subpath); vertex++) {
      const at = toScreen(anchorOf(subpath, vertex));
      drawAnchor(context, at, selected?.subpath === index && selected.vertex === vertex, resolution);
      place("anchor", index, vertex, at);
    }
  });

  world.cursor.update("default");
  const pointer = pointerOf(world);
  if (!isHoveringPath() || world.pointer.state !== "lifted") return;
  // Half of HIT_SIZE matches the squares registered in place, so no new vertex is previewed where
  // a press would grab an existing part.
  if (drawn.some((at) => isWithin(at, pointer, (HIT_SIZE / 2) * resolution))) return;
  const nearest = nearestOnScreen(world, current.eid, path, pointer);
  if (nearest) drawHoverPreview(context, nearest.at, resolution);
}

/** The place of the outline that a pointer is on. */
function nearestOnScreen(world: EditorWorld, eid: number, path: PathGeometry, pointer: Point) {
  // The nearest point is sought in path coordinates, but its distance is measured on screen. The
  // reach therefore stays 6 times the resolution however far the layer is scaled: 12 at a
  // resolution of 2.
  const { toScreen, fromScreen } = pathSight(world, eid);
  const local = fromScreen(pointer);
  const found = findNearestPathPoint(path, local.x, local.y);
  if (!found) return null;
  const at = toScreen(pointOnPath(path, found.subpath, found.segment, found.t));
  const isNear = Math.hypot(at.x - pointer.x, at.y - pointer.y) <= 6 * (world.resolution || 1);
  return isNear ? { ...found, at } : null;
}

function isInsideFill(world: EditorWorld, eid: number, pointer: Point): boolean {
  const outline = outlineOf(world, eid);
  const { ctx } = world;
  if (!outline || !ctx) return false;
  const local = sightOf(world, eid, boxToScreen(world, eid)).fromScreen(pointer);
  ctx.save();
  // isPointInPath applies the canvas transform to the path but not to the point. Without the
  // reset, a transform left from drawing would shift the outline away from the local point.
  ctx.resetTransform();
  const isInside = ctx.isPointInPath(outline.path, local.x, local.y, outline.rule);
  ctx.restore();
  return isInside;
}

const PARTS: readonly VertexPart[] = ["anchor", "in", "out"];

/** What a region's id names: a part of a vertex, or nothing for the surface around them. */
function parsePart(event: GestureEvent): PathPart | null {
  // "anchor:0:3" becomes vertex 3 of subpath 0.
  const [part, subpath, vertex] = String(event.target.id).split(":");
  const known = PARTS.find((name) => name === part);
  return known ? { part: known, subpath: Number(subpath), vertex: Number(vertex) } : null;
}

function handlePathEditGesture(world: EditorWorld, event: GestureEvent): void {
  followHover(event.type);
  const current = activeEdit(world);
  const path = current && readCurrentPath(world, current.eid);
  if (!current || !path) return;
  const part = parsePart(event);
  // A part goes before the segment, because near a vertex the pointer is usually within reach of
  // the line as well.
  if (event.type === "dragstart" && part) grabPart(current, path, part, event);
  else if (event.type === "dragstart") grabSegment(current, path, event);
  else if (event.type === "drag") drag(current, event);
  else if (event.type === "dragend") releaseHeld(current);
  else if (event.type === "dblclick" && part?.part === "anchor")
    changePath(current, "Toggle smooth vertex", toggleSmoothVertex(path, part.subpath, part.vertex));
  else if (event.type === "click" && !part) clickSurface(current, path, event);
}

function toPath({ world, eid }: PathEdit, event: GestureEvent): Point {
  return pathSight(world, eid).fromScreen({ x: event.clientX, y: event.clientY });
}

function grab(current: PathEdit, event: GestureEvent, moved: HeldPart["moved"]): void {
  releaseHeld(current);
  const origin = toPath(current, event);
  // The sum is finite only if both coordinates are, so one test covers both. When either condition
  // fails nothing is held, and the drags that follow do nothing.
  if (!Number.isFinite(origin.x + origin.y) || !beginGestureStep(current.world, "Edit path")) return;
  current.held = { moved, origin, hasLeft: false, writer: createDragWriter(current.world) };
}

function grabPart(current: PathEdit, path: PathGeometry, part: PathPart, event: GestureEvent): void {
  // A handle belongs to a neighbour as often as to the selected vertex, which stays selected.
  if (part.part === "anchor") current.selected = { subpath: part.subpath, vertex: part.vertex };
  grab(current, event, (dx, dy, breaksMirror) => movePathPart(path, part, dx, dy, breaksMirror));
}

/** The line between two vertices bends after the pointer. */
function grabSegment(current: PathEdit, path: PathGeometry, event: GestureEvent): void {
  const pointer = { x: event.clientX, y: event.clientY };
  const place = nearestOnScreen(current.world, current.eid, path, pointer);
  // Away from the line nothing is grabbed, so dragging over the empty surface leaves the path
  // alone.
  if (place) grab(current, event, (dx, dy) => bendSegment(path, place, dx, dy));
}

function drag(current: PathEdit, event: GestureEvent): void {
  const { world, eid, held } = current;
  if (!held) return;
  held.hasLeft ||= isBeyondSlop(world, event);
  if (!held.hasLeft) return;
  const { x, y } = toPath(current, event);
  // An altKey of false is an answer too; the keyboard state is asked only when the event carries
  // none.
  const breaksMirror = event.altKey ?? world.keys.has("alt");
  // The offset counts from the press, not from the last event: with the origin at 10, a pointer at
  // 15 and then 18 gives 5 and then 8.
  const moved = held.moved(x - held.origin.x, y - held.origin.y, breaksMirror);
  // Goes through the drag's writer, not changePath, so moving the pointer adds no steps. The box
  // is fitted once, in releaseHeld.
  writeLayerPath(world, eid, moved, (value) => held.writer.set(eid, world.components.VectorPath, value));
}

/** A click beside the vertices: adds one on the line, lets go of the selected one inside, ends the edit outside. */
function clickSurface(current: PathEdit, path: PathGeometry, event: GestureEvent): void {
  const { world, eid } = current;
  // The end of a drag that began on a vertex is no click on what lies there.
  if (isBeyondSlop(world, event)) return;
  const pointer = { x: event.clientX, y: event.clientY };
  const nearest = nearestOnScreen(world, eid, path, pointer);
  if (nearest) {
    const { subpath: index, segment, t } = nearest;
    const add = (to: PathGeometry) =>
      editSubpath(to, index, (subpath) => insertPathVertex(subpath, segment, t));
    // A vertex added on segment 2 becomes vertex 3, so a start at 3 moves to 4 while one at 2
    // stays. The like paths change in the same step, so one undo takes back both.
    changePath(current, "Add vertex", add(path), () => {
      changeLikePaths(world, eid, path, index, add);
      keepFirstPoint(world, eid, index, (first) => (first > segment ? first + 1 : first));
    });
    current.selected = { subpath: index, vertex: segment + 1 };
  } else if (isInsideFill(world, eid, pointer)) current.selected = null;
  else exitPathEdit(world);
}
