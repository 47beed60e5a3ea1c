import { valueAtRest } from "@document/world/animation";
import { type EditorWorld, hasComponent, PaintKind } from "@document/world/core";
import type { Point } from "@document/world/geometry";

/** Where a gradient lies, in units of its layer's box; the angle in degrees. */
export interface GradientPlacement {
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
  rotation: number;
}

export type HandleName = "start" | "end" | "center" | "rx" | "ry";

const SMALLEST_SCALE = 0.0001;
const toRadians = (degrees: number) => (degrees * Math.PI) / 180;
const toDegrees = (radians: number) => (radians * 180) / Math.PI;

export function readPlacement(world: EditorWorld, fill: number): GradientPlacement {
  const placed = hasComponent(world, fill, world.components.Position);
  return {
    x: placed ? valueAtRest(world, fill, "position.x") : 0.5,
    y: placed ? valueAtRest(world, fill, "position.y") : 0.5,
    scaleX: valueAtRest(world, fill, "scale.x"),
    scaleY: valueAtRest(world, fill, "scale.y"),
    rotation: valueAtRest(world, fill, "rotation"),
  };
}

/** The point at the end of the first half-axis, or with -1 the opposite one. */
function alongFirstAxis({ x, y, scaleX, rotation }: GradientPlacement, side: 1 | -1): Point {
  const angle = toRadians(rotation);
  return { x: x + 0.5 * side * scaleX * Math.cos(angle), y: y + 0.5 * side * scaleX * Math.sin(angle) };
}

function alongSecondAxis({ x, y, scaleY, rotation }: GradientPlacement): Point {
  const angle = toRadians(rotation);
  return { x: x - 0.5 * scaleY * Math.sin(angle), y: y + 0.5 * scaleY * Math.cos(angle) };
}

/** The radius that a radial gradient is drawn with, in pixels of a box of this size. */
export function radialRadius({ scaleX, scaleY, rotation }: GradientPlacement, width: number, height: number) {
  const cos = Math.cos(toRadians(rotation));
  const sin = Math.sin(toRadians(rotation));
  return Math.max(
    SMALLEST_SCALE,
    0.5 * scaleX * Math.hypot(cos * width, sin * height),
    0.5 * scaleY * Math.hypot(sin * width, cos * height),
  );
}

/** Where the gradient's handles stand. */
export function handlesOf(
  paint: PaintKind,
  placement: GradientPlacement,
  width: number,
  height: number,
): [HandleName, Point][] {
  const first = alongFirstAxis(placement, 1);
  if (paint === PaintKind.LINEAR_GRADIENT) {
    return [
      ["start", alongFirstAxis(placement, -1)],
      ["end", first],
    ];
  }
  const center: Point = { x: placement.x, y: placement.y };
  if (paint === PaintKind.ANGULAR_GRADIENT) {
    return [
      ["center", center],
      ["rx", first],
      ["ry", alongSecondAxis(placement)],
    ];
  }
  // On the circle, which in a box that isn't square is wider than one of the half-axes.
  const angle = toRadians(placement.rotation);
  const reach = Math.hypot(Math.cos(angle) * width, Math.sin(angle) * height);
  const share = radialRadius(placement, width, height) / reach;
  return [
    ["center", center],
    ["rx", { x: center.x + Math.cos(angle) * share, y: center.y + Math.sin(angle) * share }],
  ];
}

/** The same direction as `angle`, in degrees, at the turn nearest to `before`. */
function continuous(angle: number, before: number): number {
  const turned = angle + 360 * Math.round((before - angle) / 360);
  return Math.round(turned * 100) / 100 + 0;
}

const toStep = (value: number) => Math.round(value * 10_000) / 10_000 + 0;
const scaleStep = (value: number) => Math.max(SMALLEST_SCALE, toStep(value));

/** The placement after a handle of `before` was dragged to a point. */
export function dragHandle(
  paint: PaintKind,
  before: GradientPlacement,
  handle: HandleName,
  to: Point,
  width: number,
  height: number,
): GradientPlacement {
  if (handle === "center") return { ...before, x: toStep(to.x), y: toStep(to.y) };
  if (handle === "start" || handle === "end") {
    const start = handle === "start" ? to : alongFirstAxis(before, -1);
    const end = handle === "end" ? to : alongFirstAxis(before, 1);
    const length = Math.hypot(end.x - start.x, end.y - start.y);
    const angle = length > 0 ? toDegrees(Math.atan2(end.y - start.y, end.x - start.x)) : before.rotation;
    return {
      x: toStep((start.x + end.x) / 2),
      y: toStep((start.y + end.y) / 2),
      scaleX: scaleStep(length),
      scaleY: before.scaleY,
      rotation: continuous(angle, before.rotation),
    };
  }
  const across = to.x - before.x;
  const down = to.y - before.y;
  const quarter = handle === "ry" ? 90 : 0;
  const rotation = continuous(toDegrees(Math.atan2(down, across)) - quarter, before.rotation);
  if (paint === PaintKind.RADIAL_GRADIENT) {
    const whole = radialRadius({ ...before, scaleX: 1, scaleY: 1, rotation }, width, height);
    const scale = scaleStep(Math.hypot(across * width, down * height) / whole);
    return { ...before, scaleX: scale, scaleY: scale, rotation };
  }
  const length = scaleStep(2 * Math.hypot(across, down));
  return { ...before, rotation, ...(handle === "rx" ? { scaleX: length } : { scaleY: length }) };
}
