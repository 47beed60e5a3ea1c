/*
 * Draws a ring on the vertices of one target layer and an arrow where each subpath starts, and
 * turns a drag start on either into a new PathStart value. Every drawn frame rebuilds the list of
 * marks and pushes one hit region per mark, in the same order. The gesture handler gets the mark
 * back from the index in the region's id, so drawing has to come before handling. Writes go
 * through a history transaction; reversing a whole layer needs neither target nor marks.
 */
import { ACCENT, type HudFrame, pushHudRegion } from "@canvas/hud";
import type { GestureEvent } from "@canvas/input";
import { entityScreenTransform } from "@document/camera";
import {
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  type PathStartValue,
  setComponent,
} from "@document/world/core";
import { type Point, pointInQuad, type Quad, segmentTangent } from "@document/world/geometry";
import { projectSignal } from "@ground/basics";
import { rectangleStart, startOn, startOutlineAt } from "@picture/paint";
import { buildShapeOutline, segmentVertices } from "@picture/shape";
import { sightOf } from "./layer-path";
import { pointerOf, squareAround } from "./regions";

/** The layer whose stroke start is being chosen on the canvas. One for the page. */
const [trimEditTarget, setTarget] = projectSignal<number | null>(null);
export const getTrimEditTarget = trimEditTarget;
export const setTrimEditTarget = (eid: number | null): void => void setTarget(eid);

// In CSS pixels.
const VERTEX_RADIUS = 5;
const START_RADIUS = 4.5;
const ARROW_LENGTH = 24;
const BARB = 7;
const HIT_HALF = 7;

/** What a region of the last frame stands for: a vertex, or without one the arrow of its subpath. */
interface Mark {
  subpath: number;
  vertex: number | null;
}
/**
 * Shared by the draw pass, which replaces it, and the gesture handler, which reads it. The layer
 * is kept beside the list so that a region of another layer finds no mark.
 */
let marks: { eid: number; list: Mark[] } = { eid: -1, list: [] };

export function drawPathStartHud({ world, context, resolution }: HudFrame): void {
  const eid = trimEditTarget();
  if (eid === null) return;
  const { Deleted, Selected } = world.components;
  // The target lets go of itself: once the layer is gone, deleted or no longer selected, it
  // becomes null and later frames stop at the check above.
  if (!entityExists(world, eid) || !hasComponent(world, eid, Selected) || hasComponent(world, eid, Deleted)) {
    setTrimEditTarget(null);
    return;
  }
  const outline = buildShapeOutline(world, eid) ?? [];
  // Two outlines are in use. Vertices are numbered in the stored one, so their indices do not
  // shift with the chosen start; the arrow is placed by the started one. Both are read with the
  // same subpath index.
  const started = startOutlineAt(outline, startOn(world, eid, outline));
  const { toScreen } = sightOf(world, eid, entityScreenTransform(world, eid));
  marks = { eid, list: [] };
  const quads: Quad[] = [];
  // The two lists grow together, so that quad i belongs to mark i.
  const mark = (subpath: number, vertex: number | null, quad: Quad) => {
    marks.list.push({ subpath, vertex });
    quads.push(quad);
  };

  outline.forEach((subpath, index) => {
    segmentVertices(subpath).forEach((point, vertex) => {
      const at = toScreen(point);
      context.beginPath();
      context.arc(at.x, at.y, VERTEX_RADIUS * resolution, 0, 2 * Math.PI);
      context.strokeStyle = "#FFFFFF";
      // The wide white line lies under the narrow coloured one and leaves a rim of one pixel on
      // both sides, visible on any background.
      context.lineWidth = 3.5 * resolution;
      context.stroke();
      context.strokeStyle = ACCENT;
      context.lineWidth = 1.5 * resolution;
      context.stroke();
      mark(index, vertex, squareAround(at, 2 * HIT_HALF * resolution));
    });
    const { x, y, segs } = started[index];
    if (!segs.length) return;
    const tangent = segmentTangent(x, y, segs[0], 0);
    const at = toScreen({ x, y });
    // A second point, one tangent further on, is projected too. Scaling the difference to length 1
    // keeps the arrow equally long at every zoom.
    const ahead = toScreen({ x: x + tangent.x, y: y + tangent.y });
    const length = Math.hypot(ahead.x - at.x, ahead.y - at.y);
    // Written as a negation so that NaN is turned away as well as 0; either would spoil the
    // division below.
    if (!(length > 0)) return;
    const direction = { x: (ahead.x - at.x) / length, y: (ahead.y - at.y) / length };
    drawArrow(context, at, direction, resolution);
    mark(index, null, arrowQuad(at, direction, resolution));
  });

  for (const [i, quad] of quads.entries())
    pushHudRegion(world, `pathstart:${eid}:${i}`, quad, handlePathStartGesture);
  const pointer = pointerOf(world);
  if (quads.some((quad) => pointInQuad(pointer.x, pointer.y, quad))) world.cursor.update("pointer");
}

/** A point seen from another along a direction and to its right. */
const along = (from: Point, { x, y }: Point, ahead: number, aside = 0): Point => ({
  x: from.x + x * ahead - y * aside,
  y: from.y + y * ahead + x * aside,
});

function drawArrow(context: CanvasRenderingContext2D, at: Point, direction: Point, resolution: number): void {
  const barb = BARB * resolution;
  const tail = along(at, direction, START_RADIUS * resolution);
  const tip = along(at, direction, ARROW_LENGTH * resolution);
  context.lineCap = "round";
  context.lineJoin = "round";
  context.beginPath();
  context.moveTo(tail.x, tail.y);
  context.lineTo(tip.x, tip.y);
  for (const side of [-0.75, 0.75]) {
    // Each barb ends 7 pixels back from the tip and 5.25 to the side, before resolution is
    // applied.
    const end = along(tip, direction, -barb, side * barb);
    context.moveTo(tip.x, tip.y);
    context.lineTo(end.x, end.y);
  }
  context.strokeStyle = "#FFFFFF";
  context.lineWidth = 5 * resolution;
  context.stroke();
  context.strokeStyle = ACCENT;
  context.lineWidth = 2 * resolution;
  context.stroke();
  context.beginPath();
  context.arc(at.x, at.y, START_RADIUS * resolution, 0, 2 * Math.PI);
  context.fillStyle = ACCENT;
  context.fill();
}

function arrowQuad(at: Point, direction: Point, resolution: number): Quad {
  const half = HIT_HALF * resolution;
  // The region runs from 7 to 26 pixels ahead of the start, which leaves the vertex itself to its
  // own square.
  const from = along(at, direction, HIT_HALF * resolution);
  const to = along(at, direction, (ARROW_LENGTH + 2) * resolution);
  return [
    along(from, direction, 0, -half),
    along(to, direction, 0, -half),
    along(to, direction, 0, half),
    along(from, direction, 0, half),
  ];
}

/** The choices of every subpath, those never made included. */
function readStart(world: EditorWorld, eid: number, count: number): PathStartValue {
  // The stored arrays may be absent or shorter than the outline; gaps become 0 and false. The
  // result is made of new arrays, so the caller can change it before it is written.
  const known = world.components.PathStart[eid];
  return {
    first: Array.from({ length: count }, (_, i) => known?.first[i] ?? 0),
    reverse: Array.from({ length: count }, (_, i) => known?.reverse[i] ?? false),
  };
}

function handlePathStartGesture(world: EditorWorld, event: GestureEvent): void {
  if (event.type !== "dragstart") return;
  // "pathstart:12:3" splits into NaN, 12 and 3; the first is skipped.
  const [, eid, index] = String(event.target.id).split(":").map(Number);
  const mark = eid === marks.eid ? marks.list[index] : undefined;
  // Built anew, since the geometry can have changed since the frame that made the marks. A subpath
  // that is no longer there ends the gesture without a write.
  const outline = buildShapeOutline(world, eid);
  const subpath = mark && outline?.[mark.subpath];
  if (!subpath) return;
  const start = readStart(world, eid, outline.length);
  const write = (label: string) =>
    world.history.transaction(label, () => setComponent(world, eid, world.components.PathStart, start));
  if (mark.vertex === null) {
    start.reverse[mark.subpath] = !start.reverse[mark.subpath];
    write("Reverse path");
  } else if (subpath.closed) {
    // The first point of a rectangle is not stored as the plain vertex index; rectangleStart works
    // out the value.
    const isRectangle = world.components.Geometry[eid] === GeometryKind.RECT;
    start.first[mark.subpath] = isRectangle ? rectangleStart(subpath, mark.vertex) : mark.vertex;
    write("Set first point");
  } else if (mark.vertex === 0 || mark.vertex === subpath.segs.length) {
    // An open line can only begin at one of its ends.
    start.reverse[mark.subpath] = mark.vertex > 0;
    // With three segments, vertex 0 stores false and vertex 3 stores true, while vertices 1 and 2
    // change nothing.
    write("Set first point");
  }
}

/** Lets the strokes of a layer run the other way round. */
export function reversePathDirection(world: EditorWorld, eid: number): void {
  const outline = buildShapeOutline(world, eid);
  if (!outline?.length) return;
  // Each subpath is flipped by itself: false, true becomes true, false, so subpaths that ran
  // against each other still do.
  const { first, reverse } = readStart(world, eid, outline.length);
  world.history.transaction("Reverse path", () =>
    setComponent(world, eid, world.components.PathStart, {
      first,
      reverse: reverse.map((backwards) => !backwards),
    }),
  );
}
