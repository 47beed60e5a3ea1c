import { clamp } from "@ground/basics";
import { type PerspectiveCamera, Vector3 } from "three";
import { type BezierEasing, evaluateEasing } from "../../draw/easing";
import { depthOf } from "./camera";
import type { SpaceCard } from "./space";

/** Which way a setting turns a scene. */
export const signOf = ({ direction }: { direction: string }): 1 | -1 => (direction === "reverse" ? -1 : 1);

/** Degrees that a scene has turned: one eased move after the other, each followed by a rest. */
export function turnedDegrees(
  {
    bezier,
    cycleDeg,
    ...turn
  }: Readonly<Record<"duration" | "delay" | "cycleDeg", number>> & { bezier: Readonly<BezierEasing> },
  time: number,
): number {
  const duration = Math.max(0.5, turn.duration);
  const period = duration + Math.max(0, turn.delay);
  const moves = Math.floor(time / period);
  const share = clamp((time - moves * period) / duration, 0, 1);
  return (moves + evaluateEasing(share, bezier)) * cycleDeg;
}

/** Steps that a scene has made from card to card, of which a loop has so many. Each is followed by a rest. */
export function stepsMade(
  { delay, bezier }: { delay: number; bezier: Readonly<BezierEasing> },
  time: number,
  duration: number,
  steps: number,
): number {
  const move = duration / Math.max(1, steps);
  const period = move + Math.max(0, delay);
  if (!(period > 0)) return 0;
  const made = Math.floor(time / period);
  const share = move > 0 ? clamp((time - made * period) / move, 0, 1) : 1;
  return made + evaluateEasing(share, bezier);
}

const distanceAhead = (camera: PerspectiveCamera, card: SpaceCard) =>
  Math.abs(depthOf(camera, card.position));
/** For a camera that looks around. */
export const distanceAround = (camera: PerspectiveCamera, card: SpaceCard): number =>
  camera.position.distanceTo(card.position);

/** Lets cards fade with their distance, from none for the nearest one to as much as set. */
export function fadeByDistance(
  cards: readonly SpaceCard[],
  camera: PerspectiveCamera,
  { fade }: { fade: number },
  distanceOf = distanceAhead,
): void {
  const strength = clamp(fade / 100, 0, 1);
  if (!strength || !cards.length) return;
  const distances = cards.map((card) => distanceOf(camera, card));
  const nearest = Math.min(...distances);
  const span = Math.max(1, Math.max(...distances) - nearest);
  const gain = 1 + 20 * strength ** 2;
  for (const [index, card] of cards.entries()) {
    card.fade = Math.min(((distances[index] - nearest) / span) * gain, 1) * strength;
  }
}

/** Whether a card shows its front to the camera. */
export function facesCamera(camera: PerspectiveCamera, { position, turn }: SpaceCard): boolean {
  const front = new Vector3(0, 0, 1).applyQuaternion(turn);
  return front.dot(camera.position.clone().sub(position)) > 0;
}
