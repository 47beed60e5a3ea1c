import { clamp, positiveModulo } from "@ground/basics";
import { type PerspectiveCamera, type Quaternion, Vector3 } from "three";
import type { TemplateFrame } from "../../draw/cards";
import type { BezierEasing } from "../../draw/easing";
import { AXES, axisAngleQuaternion } from "./camera";
import { cardCount } from "./loops";
import { facesCamera, fadeByDistance, signOf, stepsMade } from "./motion";
import type { SpaceCard } from "./space";

type Ring = Readonly<
  Record<
    "count" | "cycles" | "duration" | "delay" | "orbitRadius" | "planeSize" | "cornerRadius" | "fade",
    number
  > &
    Record<"axis" | "direction" | "solo" | "flipImage" | "surface" | "backface", string>
> & { readonly bezier: Readonly<BezierEasing> };

/** Cards around an axis, which bring one after the other to the front. */
export function arrangeRing(
  { slots, time }: TemplateFrame,
  camera: PerspectiveCamera,
  ring: Ring,
  { tilt, isFacing = false }: { tilt: Quaternion; isFacing?: boolean },
): SpaceCard[] {
  const count = cardCount(ring.count);
  const axis = ring.axis === "vertical" ? "vertical" : "horizontal";
  const isUpright = axis === "horizontal";
  const spacing = (2 * Math.PI) / count;
  const steps = stepsMade(ring, time, ring.duration, ring.cycles * count) * signOf(ring);
  const turned = isUpright ? steps : -steps;
  const front = positiveModulo(Math.round(-turned), count);
  const radius = ring.orbitRadius;
  const width = Math.max(1, ring.planeSize);

  const cards = Array.from({ length: count }, (_, index): SpaceCard | [] => {
    // Pictures come to the front in their order, whichever way the ring turns.
    const isReversed = isUpright !== (ring.direction === "reverse");
    const slot = (isReversed ? (count - index) % count : index) % slots.length;
    const picture = slots[slot];
    if (!picture || (ring.solo === "on" && index !== front)) return [];
    const turn = tilt
      .clone()
      .multiply(axisAngleQuaternion(isUpright ? AXES.Y : AXES.X, (index + turned) * spacing));
    const height = (width * picture.height) / picture.width;
    const card: SpaceCard = {
      slot,
      position: new Vector3(0, 0, radius).applyQuaternion(turn),
      turn: isFacing ? camera.quaternion : turn,
      width,
      height,
      cornerRadius: clamp(ring.cornerRadius / width, 0, 0.5),
      isMirrored: ring.flipImage === "on",
      bend: ring.surface === "cylinder" ? { axis, radius: Math.max(1, radius) } : undefined,
    };
    const isHidden = ring.backface === "hide" && !isFacing && !facesCamera(camera, card);
    return isHidden ? [] : card;
  }).flat();
  fadeByDistance(cards, camera, ring);
  return cards;
}
