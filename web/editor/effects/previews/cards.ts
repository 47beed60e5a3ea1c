/*
 * Sketches grey cards on a 2D canvas to show how rotation and perspective parameters would place
 * layers. Both exported functions read the parameters with fallbacks, build poses and leave the
 * projection to drawCard. drawTurnedCard gives its one card a distance in the pose and draws lines
 * on it through the returned `place`; drawCardsInPerspective has three cards seen by one shared
 * eye, which it marks with a dot.
 */
import { identityAffine } from "@document/world/geometry";
import type { EffectParams } from "@picture/effects";
import { computeLayerPoseHomography, type LayerPose, type PerspectiveEye, projectPoint } from "@picture/pose";

/** Cards that stand in space as an effect would have its layers stand. */

interface Card {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** How far the eye is at 100 %, in sizes of what it looks at. */
const NEAREST = 0.8;

const numberOf = (value: unknown, fallback: number) =>
  typeof value === "number" && Number.isFinite(value) ? value : fallback;
/**
 * Kept within 0 and 100, so 130 counts as 100; the fallback is used when the value is no finite
 * number.
 */
const shareOf = (value: unknown, fallback: number) => Math.min(100, Math.max(0, numberOf(value, fallback)));

/** Draws a card and gives what puts points of it, in shares of its sides, on the canvas. */
function drawCard(
  ctx: CanvasRenderingContext2D,
  { x, y, width, height }: Card,
  pose: LayerPose,
  eye: PerspectiveEye | null,
) {
  const seen = computeLayerPoseHomography(identityAffine(), pose, eye);
  const place = (across: number, down: number) => {
    const point = { x: x + across * width, y: y + down * height };
    // Without a homography the point stays where it lies on the flat card.
    const { x: px, y: py } = seen ? projectPoint(seen.m, point) : point;
    return [px, py] as const;
  };
  ctx.beginPath();
  for (const [across, down] of [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ])
    ctx.lineTo(...place(across, down));
  ctx.closePath();
  ctx.fillStyle = "rgba(140, 140, 140, 0.28)";
  ctx.strokeStyle = "rgba(140, 140, 140, 0.9)";
  ctx.lineWidth = 1.25;
  ctx.lineJoin = "round";
  ctx.fill();
  ctx.stroke();
  return place;
}

export function drawTurnedCard(
  ctx: CanvasRenderingContext2D,
  params: EffectParams,
  canvasWidth: number,
  canvasHeight: number,
): void {
  // The size follows the tighter side: on a canvas of 300 by 100 the card is 150 * 0.52 = 78 wide
  // and 51.48 high.
  const width = Math.min(canvasWidth, canvasHeight * 1.5) * 0.52;
  const height = width * 0.66;
  const card = { x: (canvasWidth - width) / 2, y: (canvasHeight - height) / 2, width, height };
  const angles = [params.rotateX, params.rotateY, params.rotateZ].map((angle) => numberOf(angle, 0));
  // A card that lies flat would show nothing of the effect.
  const [rotateX, rotateY, rotateZ] = angles.some(Boolean) ? angles : [25, -30, 0];
  // At 0 the `&&` below gives a distance of 0 and avoids the division; at 40 the distance is twice
  // the card's width.
  const share = shareOf(params.perspective, 0);
  const pose = {
    rotateX,
    rotateY,
    rotateZ,
    depth: 0,
    distance: share && (NEAREST * width * 100) / share,
    pivotX: card.x + (width * numberOf(params.originX, 50)) / 100,
    pivotY: card.y + (height * numberOf(params.originY, 50)) / 100,
  };
  const place = drawCard(ctx, card, pose, null);
  // The lines keep the stroke colour that drawCard has set, and go through `place` so that they
  // tilt with the card.
  ctx.lineCap = "round";
  ctx.lineWidth = Math.max(1.5, height * 0.07);
  for (const [end, down] of [
    [0.8, 0.3],
    [0.62, 0.5],
    [0.72, 0.7],
  ]) {
    ctx.beginPath();
    ctx.moveTo(...place(0.16, down));
    ctx.lineTo(...place(end, down));
    ctx.stroke();
  }
}

export function drawCardsInPerspective(
  ctx: CanvasRenderingContext2D,
  params: EffectParams,
  width: number,
  height: number,
): void {
  // Here 0 puts the eye at infinity. The fallback of 40 puts it at twice the longer side of the
  // canvas.
  const share = shareOf(params.perspective, 40);
  const eye = {
    x: (width * numberOf(params.originX, 50)) / 100,
    y: (height * numberOf(params.originY, 50)) / 100,
    distance: share ? (NEAREST * Math.max(width, height) * 100) / share : Number.POSITIVE_INFINITY,
  };
  for (const middle of [0.2, 0.5, 0.8]) {
    // A fifth of the width around `middle`, so 0.2 covers 0.1 to 0.3. Each card turns about its
    // own centre, and its own distance is 0 because the eye is passed in.
    const card = { x: (middle - 0.1) * width, y: 0.25 * height, width: 0.2 * width, height: 0.5 * height };
    const pivot = { pivotX: middle * width, pivotY: height / 2 };
    drawCard(ctx, card, { rotateX: 0, rotateY: 55, rotateZ: 0, depth: 0, distance: 0, ...pivot }, eye);
  }
  ctx.beginPath();
  ctx.arc(eye.x, eye.y, 2.5, 0, 2 * Math.PI);
  ctx.fillStyle = "#008CFF";
  ctx.fill();
}
