/*
 * Works out where the Dynamic cards lie at a given time. The time becomes a share of the loop,
 * from which the motion module gives the curve, the focus and the common turn in reference units.
 * Points are stretched and tilted around the middle of the reference, measured against the focus
 * for their size, and then zoomed and shifted into the frame. Nothing is kept between calls, so
 * frames can be asked for in any order.
 */
import { clamp, clampRound } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { readDynamic } from "./family";
import { dynamicAngleAt, dynamicRigAt, REFERENCE } from "./motion";

/** So many cards lie on the curve; more share their places. */
const PLACES = 12;
/**
 * Cards at or below this scale are left out, which also covers negative or zero results.
 */
const MIN_SCALE = 0.0015;
const RADIANS = Math.PI / 180;

/**
 * Wraps negative values upwards too: -0.25 becomes 0.75, where the % operator would keep the sign.
 */
const modulo1 = (value: number) => value - Math.floor(value);

export const drawDynamic01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const dynamic = readDynamic(params);
  const { seconds } = dynamic;
  const bezier = dynamic.bezier;
  const progress = modulo1(time / seconds);
  const { pointAt, focus, degrees } = dynamicRigAt(progress, bezier);

  const middle = { x: REFERENCE.width / 2, y: REFERENCE.height / 2 };
  const stretchX = Math.max(0.1, dynamic.pathStretchX / 100);
  const stretchY = Math.max(0.1, dynamic.pathStretchY / 100);
  const tilt = dynamic.pathTilt * RADIANS;
  const [cos, sin] = [Math.cos(tilt), Math.sin(tilt)];
  // Stretches first, then turns, and moves nothing, so it serves for directions as well as for
  // points.
  const formed = (x: number, y: number) => ({
    x: x * stretchX * cos - y * stretchY * sin,
    y: x * stretchX * sin + y * stretchY * cos,
  });
  /** From the middle of the curve, after it was stretched and tilted. */
  const placed = ({ x, y }: { x: number; y: number }) => formed(x - middle.x, y - middle.y);
  const focusMode = dynamic.focalMode;
  // Both the focus and the cards go through `placed`, so their distance is measured after stretch
  // and tilt but before zoom.
  const near = placed(focusMode === "center" ? middle : focusMode === "track" ? pointAt(0) : focus);

  const fitted = Math.min(width / REFERENCE.width, height / REFERENCE.height);
  // Applies to positions and not to card sizes: a larger scale spreads the curve without enlarging
  // the cards.
  const zoom = fitted * Math.max(0.1, dynamic.scale / 100);
  const shift = { x: (dynamic.offsetX * width) / 100, y: (dynamic.offsetY * height) / 100 };

  const count = clampRound(dynamic.count, 2, 40);
  const way = dynamic.direction === "reverse" ? -1 : 1;
  const stagger = clamp(dynamic.stagger, 0, 100) / 100;
  const least = clamp(dynamic.minScale, 0, 200) / 100;
  const most = clamp(dynamic.maxScale, 0, 400) / 100;
  const reach = Math.max(1, dynamic.maxDist);
  const cardRotation = dynamic.cardRotation;

  // With 12 places and 11 pictures, index 11 would wrap to slot 0 and repeat the picture right
  // beside it; slot 5 is taken instead.
  const isTwin = count === PLACES && slots.length === PLACES - 1;
  const cards: { card: Card; scale: number }[] = [];
  for (let index = 0; index < count; index++) {
    // The last place lies beside the first.
    const slot = isTwin && index === count - 1 ? Math.floor(slots.length / 2) : index % slots.length;
    const picture = slots[slot];
    if (!picture) continue;
    const behind = (index / PLACES) * stagger;
    // Later cards read the angle from an earlier moment. With a stagger of 0.5, card 6 is 0.25
    // behind; at progress 0.1 that is -0.15, which wraps to 0.85.
    const turns = dynamicAngleAt(modulo1(progress - behind), bezier);
    const point = pointAt(index / PLACES + way * turns);
    const at = placed(point);
    const distance = Math.min(1, Math.hypot(at.x - near.x, at.y - near.y) / reach);
    // Full size at the focus, least size from `reach` outwards. With 50 and 15 percent and a reach
    // of 500, a card 250 away gets 0.5 - 0.35 * 0.5 = 0.325.
    const scale = most + (least - most) * distance;
    if (scale <= MIN_SCALE) continue;
    const cardWidth = (Math.max(1, dynamic.planeSize) / 100) * width * 0.15 * scale;
    const aspect = dynamic.imageFit === "fit" ? picture.width / picture.height : width / height;
    const cardHeight = cardWidth / aspect;
    // The direction needs the same stretch and tilt as the point, or tangent cards would not
    // follow the curve as drawn.
    const along = formed(point.dx, point.dy);
    const tangent = cardRotation === "tangent" ? Math.atan2(along.y, along.x) : 0;
    cards.push({
      scale,
      card: {
        slot,
        cx: width / 2 + at.x * zoom + shift.x,
        cy: height / 2 + at.y * zoom + shift.y,
        width: cardWidth,
        height: cardHeight,
        rotation: cardRotation === "upright" ? 0 : tangent + degrees * RADIANS,
        cornerRadius: Math.min(Math.max(0, dynamic.cornerRadius) * scale, cardWidth / 2, cardHeight / 2),
      },
    });
  }
  // Smallest first, so that the largest card comes last and lies on top.
  return cards.sort((a, b) => a.scale - b.scale).map(({ card }) => card);
};
