/*
 * Draws the rings for a single selected layer and turns drags on them into new angles of its 3D
 * transform effect. The draw pass and the press both derive the ring from the current world, so
 * what is grabbed matches what is shown. The press stores a snapshot of ring and pointer angle,
 * each later move computes the whole turn from that snapshot, and the end of the drag commits the
 * history step. Rings appear only while the effect's dial is marked as shown.
 */
import { changeEffectNumber } from "@canvas/edit/effect-params";
import { beginGestureStep } from "@canvas/gestures";
import { type HudFrame, pushHudRegion, registerHudPass } from "@canvas/hud";
import { entityScreenTransform, projectPoint } from "@document/camera";
import { pausePlaybackOf } from "@document/world/animation";
import { type EditorWorld, type GestureEvent, perWorld, selectedLayers } from "@document/world/core";
import { applyAffine, type Point } from "@document/world/geometry";
import { shaderEffectDefinition } from "@picture/effects";
import { computeShaderPose, findTransform3dEffect } from "@picture/pose";
import { type Angles, rotate, rotationOf, turnAboutAxis, type Vector } from "./rotation";

/** Three rings around a tilted layer's pivot, one for each of its axes, by which it is turned on the canvas. */

const RADIUS = 64;
/**
 * Each segment covers 5 degrees.
 */
const SEGMENTS = 72;
const HIT_WIDTH = 12;
const BEHIND_ALPHA = 0.28;
const SNAP_DEGREES = 15;
/** Of an axis that points less towards the viewer, the ring is seen rather from its edge. */
const EDGE_ON = 0.5;
/**
 * The order counts: an index here is also the axis number, the place in the angles and the place
 * in the list of effect keys. The names go into the region ids.
 */
const AXES = [
  { name: "x", vector: [1, 0, 0], colour: "#F0524B" },
  { name: "y", vector: [0, 1, 0], colour: "#35B558" },
  { name: "z", vector: [0, 0, 1], colour: "#008CFF" },
] as const satisfies readonly { name: string; vector: Vector; colour: string }[];
type Axis = 0 | 1 | 2;

/** The effects whose dial a panel shows. */
const dials = perWorld(() => new Set<number>());

/** The rings stand on the canvas while the panel of a "3D transform" is open. */
export function setRotationDialShown(world: EditorWorld, effect: number, isShown: boolean): void {
  const shown = dials(world);
  if (isShown) shown.add(effect);
  else shown.delete(effect);
}

interface Ring {
  layer: number;
  effect: number;
  angles: Angles;
  centre: Point;
  /** Directions of the layer's flat sides on the canvas. */
  ex: Point;
  ey: Point;
}

/**
 * Null unless exactly one layer is selected, it is not being moved, its effect has an open dial
 * and a pose can be computed.
 */
function ringOf(world: EditorWorld): Ring | null {
  const [layer, ...others] = selectedLayers(world);
  if (layer === undefined || others.length > 0 || world.hudMode === "moving") return null;
  const effect = findTransform3dEffect(world, layer);
  if (effect === null || !dials(world).has(effect)) return null;
  const shader = computeShaderPose(world, layer, effect);
  if (!shader) return null;
  const { rotateX, rotateY, rotateZ, pivotX, pivotY } = shader.pose;
  const matrix = entityScreenTransform(world, layer);
  const pivot = applyAffine(matrix, pivotX, pivotY);
  // Dropping the length keeps the rings the same size whatever the layer's scale. A side of length
  // 0 is divided by 1 and stays (0, 0) instead of becoming NaN.
  const unit = (x: number, y: number) => {
    const length = Math.hypot(x, y) || 1;
    return { x: x / length, y: y / length };
  };
  return {
    layer,
    effect,
    angles: [rotateX, rotateY, rotateZ],
    centre: projectPoint(world, layer, pivot) ?? pivot,
    ex: unit(matrix.a, matrix.b),
    ey: unit(matrix.c, matrix.d),
  };
}

/**
 * The angles stay those of the press during the drag, so rounding of written values does not add
 * up from move to move.
 */
interface RingDrag extends Ring {
  axis: Axis;
  /** Of the pointer about the centre, at the press. */
  from: number;
  /** Whether a turn to the right on screen is one about the axis, or against it. */
  sense: 1 | -1;
  /** Which way the front of a ring goes that is seen from its edge: the pointer pushes it along, not around. */
  along: Point | null;
}
/**
 * An entry means that a history step is open for this world.
 */
const drags = new WeakMap<EditorWorld, RingDrag>();

function drawRotateRing({ world, context, resolution }: HudFrame): void {
  const ring = ringOf(world);
  if (!ring) return;
  const { centre, ex, ey, layer } = ring;
  const radius = RADIUS * resolution;
  const rotation = rotationOf(ring.angles);
  context.lineCap = context.lineJoin = "round";
  for (const [axis, { name, colour }] of AXES.entries()) {
    // One point more than there are segments, so that the last one closes the circle.
    const points = Array.from({ length: SEGMENTS + 1 }, (_, step) => {
      const angle = (2 * Math.PI * step) / SEGMENTS;
      const around = [Math.cos(angle), Math.sin(angle)];
      // The circle lies across its axis, which gets the 0: for axis 1 the point is [cos, 0, sin].
      // After the rotation, z tells front from back.
      const [x, y, z] = rotate(rotation, around.toSpliced(axis, 0, 0) as unknown as Vector);
      return {
        x: centre.x + radius * (x * ex.x + y * ey.x),
        y: centre.y + radius * (x * ex.y + y * ey.y),
        z,
      };
    });
    const segments = points.slice(1).map((to, at) => [points[at], to] as const);
    context.strokeStyle = colour;
    context.lineWidth = (drags.get(world)?.axis === axis ? 3 : 2) * resolution;
    // The faint back half goes first, so that the front half of the same ring covers it where they
    // meet. The second pass also leaves the alpha at 1.
    for (const isFront of [false, true]) {
      context.globalAlpha = isFront ? 1 : BEHIND_ALPHA;
      context.beginPath();
      for (const [from, to] of segments) {
        if (from.z + to.z >= 0 !== isFront) continue;
        context.moveTo(from.x, from.y);
        context.lineTo(to.x, to.y);
      }
      context.stroke();
    }
    for (const [from, to] of segments) {
      // Segments whose middle is within 28.8 pixels of the centre, at resolution 1, get no region
      // but are still drawn.
      const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
      // Near the centre the rings cross, and the layer itself is to be had.
      if (Math.hypot(middle.x - centre.x, middle.y - centre.y) < 0.45 * radius) continue;
      const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
      const half = (HIT_WIDTH / 2) * resolution;
      const x = (-(to.y - from.y) / length) * half;
      const y = ((to.x - from.x) / length) * half;
      const quad = [
        { x: from.x + x, y: from.y + y },
        { x: to.x + x, y: to.y + y },
        { x: to.x - x, y: to.y - y },
        { x: from.x - x, y: from.y - y },
      ] as [Point, Point, Point, Point];
      // The segments of one ring share an id, so grabbing any of them selects the same axis.
      pushHudRegion(world, `ring3d:${name}:${layer}`, quad, onRotateRing);
    }
  }
}

/**
 * Screen y points down, so the angle grows clockwise.
 */
const angleAbout = ({ x, y }: Point, px: number, py: number) => Math.atan2(py - y, px - x);

function onRotateRing(world: EditorWorld, event: GestureEvent): void {
  if (event.type === "dragstart") hold(world, event);
  else if (event.type === "drag") turnTo(world, event);
  else if (event.type === "dragend" && drags.delete(world)) world.history.commitTransaction();
}

function hold(world: EditorWorld, { target }: GestureEvent): void {
  const ring = ringOf(world);
  const axis =
    target.kind === "hud" ? AXES.findIndex(({ name }) => target.id.startsWith(`ring3d:${name}:`)) : -1;
  // The history step is opened last, after the other checks have passed; otherwise a refused press
  // would leave it open.
  if (!ring || axis < 0 || !beginGestureStep(world, "Rotate in 3D")) return;
  pausePlaybackOf(world, ring.effect);
  const { ex, ey, angles, centre } = ring;
  // The third component is how far the axis points to the viewer: 1 is head on, 0 is a ring seen
  // from its edge.
  const [x, y, depth] = rotate(rotationOf(angles), AXES[axis].vector);
  // A flipped layer has its sides in the opposite order on screen, which reverses the visible
  // sense of a turn. An axis pointing away does the same, and the two together cancel out.
  const isMirrored = ex.x * ey.y - ex.y * ey.x < 0;
  drags.set(world, {
    ...ring,
    axis: axis as Axis,
    from: angleAbout(centre, world.pointer.dragStartX, world.pointer.dragStartY),
    sense: depth >= 0 === isMirrored ? -1 : 1,
    along: Math.abs(depth) < EDGE_ON ? { x: y * ex.x - x * ey.x, y: y * ex.y - x * ey.y } : null,
  });
}

function turnTo(world: EditorWorld, event: GestureEvent): void {
  const drag = drags.get(world);
  const definition = drag && shaderEffectDefinition(world, drag.effect);
  if (!drag || !definition) return;
  const { along, angles, axis, centre, effect, from, sense } = drag;
  const { dragStartX, dragStartY } = world.pointer;
  // The part of the pointer's way that runs along the push direction. At resolution 1, 64 pixels
  // make one radian, about 57 degrees.
  const pushed = along && (event.clientX - dragStartX) * along.x + (event.clientY - dragStartY) * along.y;
  const turned =
    pushed === null
      ? sense * (angleAbout(centre, event.clientX, event.clientY) - from)
      : pushed / (RADIUS * world.resolution);
  let by = (turned * 180) / Math.PI;
  // Crossing the left side makes the pointer angle jump by a full turn: -358 becomes 2 here. A
  // drag therefore reaches at most half a turn from the press.
  by -= 360 * Math.round(by / 360);
  // The turn is snapped, not the resulting angle: 22 becomes 15, so a layer at 10 about x alone
  // goes to 25.
  if (event.shiftKey) by = SNAP_DEGREES * Math.round(by / SNAP_DEGREES);
  const keys = ["rotateX", "rotateY", "rotateZ"] as const;
  // A turn about one own axis can change all three angles, so all are written.
  for (const [at, angle] of turnAboutAxis(angles, axis, by).entries()) {
    // Brought into half a turn either way, then rounded to tenths: 190 is stored as -170.
    const within = angle - 360 * Math.round(angle / 360);
    changeEffectNumber(world, effect, definition, keys[at], Math.round(within * 10) / 10);
  }
}

export const joinRotateRing = (): void => void registerHudPass("rotateRing", drawRotateRing);
