/*
 * Draws new paths vertex by vertex and turns them into layers. A HUD pass shows the unfinished
 * path and takes the gestures: a press adds a vertex or closes the path, and a drag pulls handles
 * out of the newest one. Until finishPenPath runs, the vertices live in one module-level drawing
 * outside the document, so taking them back has its own undo and redo. Finishing converts them to
 * the frame's coordinates where there is one and creates the layer in one transaction.
 */
import type { HudFrame } from "@canvas/hud";
import type { GestureEvent } from "@canvas/input";
import { addToFrame, drawnColour } from "@canvas/tools";
import { canvasToScreen, parentToLocalPoint, screenToCanvasPoint } from "@document/camera";
import { uniqueLayerName } from "@document/commands";
import {
  appendChild,
  attachComponent,
  createEntity,
  EditorTool,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  selectOnly,
  setComponent,
} from "@document/world/core";
import {
  applyAffine,
  getVectorPathBounds,
  type PathGeometry,
  type Point,
  resizeEntity,
  serializeVectorPath,
  transformVectorPath,
} from "@document/world/geometry";
import { findSceneAt } from "@picture/render/hit";
import {
  drawAnchor,
  drawHandle,
  drawHoverPreview,
  followHover,
  HIT_SIZE,
  isHoveringPath,
  strokeOutline,
} from "./look";
import { pointerOf, pushWholeCanvas } from "./regions";

/** All in world coordinates. */
interface PenVertex {
  x: number;
  y: number;
  /**
   * The handles are absolute points, not offsets. A vertex without handles has both of them on its
   * own x and y.
   */
  inX: number;
  inY: number;
  outX: number;
  outY: number;
}

interface PenDrawing {
  world: EditorWorld;
  /** The button is down: the newest vertex's handles follow the pointer. */
  pressed: boolean;
  /** The frame under the first vertex. */
  scene: number | null;
  /**
   * May become empty when the vertices are taken back one by one; the drawing is kept then, so
   * that they can be set again.
   */
  vertices: PenVertex[];
  /** Taken back, the newest last; a new vertex forgets them. */
  undone: PenVertex[];
}

/**
 * In CSS pixels; it is multiplied by the resolution before it is compared with the pointer's
 * travel.
 */
const HANDLE_THRESHOLD = 3;

/**
 * There is one drawing at a time, whatever the number of worlds. A first press in another world
 * replaces it.
 */
let drawing: PenDrawing | null = null;

const drawingIn = (world: EditorWorld) => (drawing?.world === world ? drawing : null);

/**
 * False while the Hand tool is in use, though the drawing still exists; ask drawingIn to learn
 * whether there is one.
 */
export const isPenDrawing = (world: EditorWorld): boolean =>
  world.selection.tool === EditorTool.PEN && drawingIn(world) !== null;

/** One subpath through the vertices. */
function pathThrough(vertices: readonly PenVertex[], closed: boolean): PathGeometry {
  // Needs at least one vertex. The start takes two numbers and each segment six: three vertices
  // give 14 numbers when open and 20 when closed, because the way back to the first is a segment
  // too.
  const points = [vertices[0].x, vertices[0].y];
  const joined = closed ? [...vertices, vertices[0]] : vertices;
  for (let i = 1; i < joined.length; i++) {
    const [from, to] = [joined[i - 1], joined[i]];
    points.push(from.outX, from.outY, to.inX, to.inY, to.x, to.y);
  }
  return { subpaths: [{ closed, points }] };
}

function toScreen(world: EditorWorld, x: number, y: number): Point {
  return applyAffine(canvasToScreen(world), x, y);
}

function toWorld(world: EditorWorld, { x, y }: Point): Point {
  // Pointers come in device pixels: at a resolution of 2, (300, 200) is (150, 100) in CSS pixels.
  // A resolution of 0 counts as 1, which avoids a division by zero.
  const resolution = world.resolution || 1;
  return screenToCanvasPoint(world, x / resolution, y / resolution);
}

/** Whether a press here would close the path. */
function isOnFirstVertex(world: EditorWorld, pointer: Point): boolean {
  const vertices = drawingIn(world)?.vertices ?? [];
  if (vertices.length < 2) return false;
  const first = toScreen(world, vertices[0].x, vertices[0].y);
  // Measured on screen, so the target keeps its size at any zoom: 7 CSS pixels around the vertex,
  // or 14 device pixels at a resolution of 2.
  return Math.hypot(first.x - pointer.x, first.y - pointer.y) <= (HIT_SIZE / 2) * (world.resolution || 1);
}

export function drawPenHud({ world, context, resolution }: HudFrame): void {
  const { tool } = world.selection;
  if (tool !== EditorTool.PEN) {
    // With the Hand tool the drawing waits; any other tool finishes it.
    if (tool !== EditorTool.HAND && drawingIn(world)) finishPenPath(world, false);
    return;
  }
  pushWholeCanvas(world, "pen", handlePenGesture);
  world.cursor.update("cross");
  const pointer = pointerOf(world);
  const pressed = drawingIn(world)?.pressed ?? false;
  // While the button is down the pointer is shaping handles, so neither the closing mark nor the
  // preview segment is shown.
  const closes = !pressed && isOnFirstVertex(world, pointer);
  const follows = !pressed && isHoveringPath();

  const vertices = drawingIn(world)?.vertices ?? [];
  const last = vertices.at(-1);
  if (last) {
    const path = pathThrough(vertices, false);
    if (follows) {
      const { x, y } = toWorld(world, pointer);
      // A preview segment to the pointer. It leaves along the newest vertex's handle and arrives
      // without one. The path was built for this frame, so the drawing itself is not changed.
      path.subpaths[0].points.push(last.outX, last.outY, x, y, x, y);
    }
    const sight = { isTilted: false, toScreen: ({ x, y }: Point) => toScreen(world, x, y) };
    strokeOutline(context, path, sight, resolution);
    // Handles are set as mirror images, so if the outgoing one lies on the vertex, the incoming
    // one does too.
    if (last.outX !== last.x || last.outY !== last.y) {
      const anchor = toScreen(world, last.x, last.y);
      drawHandle(context, anchor, toScreen(world, last.inX, last.inY), resolution);
      drawHandle(context, anchor, toScreen(world, last.outX, last.outY), resolution);
    }
    vertices.forEach((vertex, i) => {
      // The newest vertex is filled, but the first one is filled just when a press would close the
      // path, even if it is also the newest.
      const filled = i === 0 ? closes : i === vertices.length - 1;
      drawAnchor(context, toScreen(world, vertex.x, vertex.y), filled, resolution);
    });
  }
  if (follows && !closes) drawHoverPreview(context, pointer, resolution);
}

function handlePenGesture(world: EditorWorld, event: GestureEvent): void {
  followHover(event.type);
  if (event.type === "dragstart") press(world, { x: event.clientX, y: event.clientY });
  else if (event.type === "drag") pullHandles(world, { x: event.clientX, y: event.clientY });
  else if (event.type === "dragend" && drawing) drawing.pressed = false;
}

function press(world: EditorWorld, pointer: Point): void {
  if (world.selection.tool !== EditorTool.PEN) return;
  if (isOnFirstVertex(world, pointer)) {
    finishPenPath(world, true);
    return;
  }
  const { x, y } = toWorld(world, pointer);
  const known = drawingIn(world);
  // A drawing whose vertices were all taken back counts as none: the new first vertex looks up its
  // frame afresh instead of keeping the old one.
  const current = known?.vertices.length
    ? known
    : {
        world,
        pressed: true,
        scene: findSceneAt(world, x, y),
        vertices: [],
        undone: [],
      };
  drawing = current;
  current.pressed = true;
  current.undone = [];
  // Both handles start on the vertex, which makes straight segments unless a drag follows.
  current.vertices.push({ x, y, inX: x, inY: y, outX: x, outY: y });
}

function pullHandles(world: EditorWorld, pointer: Point): void {
  const current = drawingIn(world);
  const last = current?.vertices.at(-1);
  if (!current?.pressed || !last) return;
  const { dragStartX, dragStartY } = world.pointer;
  const travel = Math.hypot(pointer.x - dragStartX, pointer.y - dragStartY);
  // Below the threshold the target is the vertex itself, so a shaky click makes no handles, and
  // moving back near the start takes pulled ones in again.
  const { x, y } = travel < HANDLE_THRESHOLD * (world.resolution || 1) ? last : toWorld(world, pointer);
  last.outX = x;
  last.outY = y;
  // Mirrors the outgoing handle through the vertex: for x 200 and a pointer at 220 the incoming
  // one is at 180.
  last.inX = 2 * last.x - x;
  last.inY = 2 * last.y - y;
}

/** Takes the newest vertex of the drawing back; false when there is none. */
export function undoPenVertex(world: EditorWorld): boolean {
  const current = drawingIn(world);
  const last = isPenDrawing(world) ? current?.vertices.pop() : undefined;
  if (!current || !last) return false;
  // Otherwise a drag still in progress would go on to pull the handles of the vertex before.
  current.pressed = false;
  current.undone.push(last);
  return true;
}

/** Sets a vertex again that was taken back; false when there is none. */
export function redoPenVertex(world: EditorWorld): boolean {
  const current = drawingIn(world);
  const last = isPenDrawing(world) ? current?.undone.pop() : undefined;
  if (!current || !last) return false;
  current.vertices.push(last);
  return true;
}

export const canUndoPenVertex = (world: EditorWorld): boolean =>
  isPenDrawing(world) && drawingIn(world)!.vertices.length > 0;
export const canRedoPenVertex = (world: EditorWorld): boolean =>
  isPenDrawing(world) && drawingIn(world)!.undone.length > 0;

/** Ends the drawing. Two vertices and more become a layer, in one undo step. */
export function finishPenPath(world: EditorWorld, closed: boolean): void {
  const finished = drawingIn(world);
  // Dropped whatever the number of vertices, so a lone vertex disappears here without a trace in
  // the history.
  if (finished) drawing = null;
  // When another tool ended the drawing, that tool stays chosen.
  if (world.selection.tool === EditorTool.PEN) {
    world.selection.tool = EditorTool.MOVE;
    world.cursor.update("default");
  }
  if (!finished || finished.vertices.length < 2) return;

  const { Deleted, Scene } = world.components;
  const { scene } = finished;
  // The frame was found at the first press and may have been deleted since or be no scene any
  // more. The path then keeps its world coordinates and gets no frame.
  const frame =
    scene !== null &&
    entityExists(world, scene) &&
    hasComponent(world, scene, Scene) &&
    !hasComponent(world, scene, Deleted)
      ? scene
      : null;
  const path = pathThrough(finished.vertices, closed);
  if (frame !== null) {
    const { points } = path.subpaths[0];
    // Goes through the handles as well as the vertices; converting the vertices alone would
    // distort the curves.
    for (let i = 0; i < points.length; i += 2) {
      const local = parentToLocalPoint(world, frame, points[i], points[i + 1]);
      points[i] = local.x;
      points[i + 1] = local.y;
    }
  }
  createPathLayer(world, path, frame);
}

function createPathLayer(world: EditorWorld, path: PathGeometry, frame: number | null): void {
  const bounds = getVectorPathBounds(path);
  if (!bounds) return;
  const left = Math.floor(bounds.minX);
  const top = Math.floor(bounds.minY);
  // Whole-pixel edges around the outline: x from 100.5 to 150 gives left 100 and width 50. A level
  // line has no height, so at least 1 is used.
  const width = Math.max(1, Math.ceil(bounds.maxX - left));
  const height = Math.max(1, Math.ceil(bounds.maxY - top));
  const { Color, Geometry, Name, Position, Stroke, StrokeStyle, VectorPath } = world.components;

  const layer = world.history.transaction("Draw path", () => {
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.PATH);
    setComponent(world, eid, Name, uniqueLayerName(world, "Path"));
    setComponent(world, eid, Position, { x: left, y: top });
    resizeEntity(world, eid, { width, height });
    // The points become relative to the box's corner, which Position holds; together they put the
    // path where it was drawn.
    const d = serializeVectorPath(transformVectorPath(path, 1, 1, -left, -top));
    setComponent(world, eid, VectorPath, { paths: [{ d }], w: width, h: height });
    setComponent(world, eid, StrokeStyle, { width: 4 });
    const stroke = createEntity(world);
    attachComponent(world, stroke, Stroke);
    setComponent(world, stroke, Color, drawnColour(world, frame));
    appendChild(world, stroke, eid);
    if (frame !== null) addToFrame(world, eid, frame);
    return eid;
  });
  selectOnly(world, layer);
}
