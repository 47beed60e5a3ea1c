/*
 * Places the Field cards in space for one frame. Fixed scattered points give each card its x and
 * y, while time moves it between a near and a far depth, where it wraps around. The scatter is
 * costly and depends on count and spread alone, so the last result is kept at module level and
 * shared by later frames.
 */
import { clamp, type Point } from "@ground/basics";
import { Vector3 } from "three";
import { createMulberry32 } from "../../draw/random";
import { aimCamera, focalDistance } from "../../scenes/cards/camera";
import { cardCount } from "../../scenes/cards/loops";
import { signOf, turnedDegrees } from "../../scenes/cards/motion";
import type { ArrangeCards, SpaceCard } from "../../scenes/cards/space";
import { readField } from "./family";

/**
 * A fixed seed gives the same scatter again for the same count and spread, so cards don't jump
 * when it is rebuilt.
 */
const SEED = 1831565813;
/** Cards keep so far from both axes, so that none flies into the viewer's face. */
const CLEAR = 150;
const TRIES = 60;

/** Points all over a square, each as far from the others as a few tries allow. */
function scatter(count: number, spread: number): readonly Point[] {
  const random = createMulberry32(SEED);
  // A spread below the clearance would turn the range around, so the clearance shrinks with it.
  const clear = Math.min(CLEAR, spread);
  // Squared, because `room` is a squared distance. For 12 cards and a spread of 1900 it asks for
  // about 494 between neighbours.
  const wanted = ((0.9 * spread) / Math.sqrt(count)) ** 2;
  const along = () => {
    const at = 2 * random() - 1;
    return (at < 0 ? -1 : 1) * (clear + Math.abs(at) * (spread - clear));
  };
  const points: Point[] = [];
  while (points.length < count) {
    let best = { x: 0, y: 0, room: -1 };
    // Stops at the first point with enough room, or keeps the best of 60. The first card has no
    // neighbours, so its room is Infinity and one try is enough.
    for (let tried = 0; tried < TRIES && best.room < wanted; tried++) {
      const [x, y] = [along(), along()];
      const room = Math.min(Infinity, ...points.map((other) => (other.x - x) ** 2 + (other.y - y) ** 2));
      if (room > best.room) best = { x, y, room };
    }
    points.push(best);
  }
  return points;
}

let last = { count: 0, spread: 0, points: [] as readonly Point[] };

function pointsOf(count: number, spread: number): readonly Point[] {
  // Holds one entry: two fields with different settings drawn in turn would rebuild the scatter at
  // each switch.
  if (last.count !== count || last.spread !== spread)
    last = { count, spread, points: scatter(count, spread) };
  return last.points;
}

export const arrangeField: ArrangeCards = (frame, camera) => {
  const field = readField(frame.params);
  const position = new Vector3(0, 0, field.distance);
  aimCamera(camera, frame, field, focalDistance(field), { position });

  const far = Math.max(1, field.farZ);
  // Stays at least 1 below `far`, so the depth range is never empty or reversed.
  const near = clamp(field.nearZ, 0, far - 1);
  const passes = (turnedDegrees(field, frame.time) / 360) * signOf(field);
  const width = Math.max(1, field.planeSize);
  const strength = clamp(field.fade / 100, 0, 1);
  const points = pointsOf(cardCount(field.count), Math.max(0, field.spread));
  return points.flatMap(({ x, y }, index): SpaceCard | [] => {
    // With no slots the index is NaN, the picture undefined and the card left out, as for an empty
    // slot.
    const slot = index % frame.slots.length;
    const picture = frame.slots[slot];
    if (!picture) return [];
    const way = (index + 0.5) / points.length + passes;
    // Half a step keeps cards off the ends. With depths 2600 to 10000, card 0 of 12 starts at 2600
    // + 0.5 / 12 * 7400, about 2908.
    const z = near + (way - Math.floor(way)) * (far - near);
    // 1 at the near depth, 0 at the camera and beyond it; squared below, so fading eases off
    // quickly as a card approaches.
    const away = clamp((position.z - z) / Math.max(1, position.z - near), 0, 1);
    return {
      slot,
      position: new Vector3(x, y, z),
      turn: camera.quaternion,
      width,
      height: (width * picture.height) / picture.width,
      cornerRadius: clamp(field.cornerRadius / width, 0, 0.5),
      fade: strength * away ** 2,
    };
  });
};
