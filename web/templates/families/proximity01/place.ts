/*
 * Lays a jittered grid of cards over all that the camera can see on its tour, then sizes, fades
 * and blurs each by its distance from the camera. Lengths are in field units, 1080 to the frame's
 * width, until they are scaled to the frame at the end. Everything random comes from the card's
 * index, so cards stay put from frame to frame while the camera moves.
 */
import { clamp } from "@ground/basics";
import type { Card, PlaceCards } from "../../draw/cards";
import { cameraAt, MIDDLE, proximityBuildEnvelope } from "./camera";
import { readProximity } from "./family";

/** Width of the frame in the field's own units, in which all lengths here are. */
const FRAME_WIDTH = 1080;
const MARGIN = 200;
const CARD_WIDTH = 400;
const MIN_SCALE = 0.0015;
const MIN_OPACITY = 0.01;

const fraction = (value: number) => value - Math.floor(value);
/** The same number from 0 to 1 for the same card, for good. */
const noise = (value: number) => fraction(Math.sin(value * 12.9898) * 43758.5453);

export const drawProximity01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const proximity = readProximity(params);
  const { seconds } = proximity;
  const share = (value: number) => clamp(value, 0, 100) / 100;
  const positive = (value: number) => Math.max(0, value);
  const progress = fraction(time / seconds);
  const unit = width / FRAME_WIDTH;

  const path = cameraAt(params, progress, proximity.bezier);
  const pan = positive(proximity.panRange) / 100;
  // Scales the path about the middle: 0 keeps the camera there, 2 doubles its swing. The bounds
  // get the same treatment, so the field grows along.
  const panned = (value: number, middle: number) => middle + (value - middle) * pan;
  const camera = { x: panned(path.x, MIDDLE.x), y: panned(path.y, MIDDLE.y) };

  // The field reaches as far as the camera sees from any point of its path.
  const [seenX, seenY] = [FRAME_WIDTH / 2 + MARGIN, height / unit / 2 + MARGIN];
  const left = panned(path.bounds.left, MIDDLE.x) - seenX;
  const top = panned(path.bounds.top, MIDDLE.y) - seenY;
  const fieldWidth = panned(path.bounds.right, MIDDLE.x) + seenX - left;
  const fieldHeight = panned(path.bounds.bottom, MIDDLE.y) + seenY - top;
  const count = clamp(Math.trunc(proximity.count), 1, 800);
  // Makes cells about square. The default tour in a 1080 by 1350 frame gives a field of 3146 by
  // 2499, so 500 cards go into 25 columns and 20 rows.
  const columns = Math.max(1, Math.round(Math.sqrt((count * fieldWidth) / fieldHeight)));
  const rows = Math.ceil(count / columns);

  const size = proximity.buildInOut === "on" ? proximityBuildEnvelope(progress) : 1;
  const far = (positive(proximity.minScale) / 100) * size;
  const near = (positive(proximity.maxScale) / 100) * size;
  // Shrinks with the cards during intro and outro; the least value keeps the division below from
  // meeting 0.
  const radius = Math.max(0.01, (proximity.maxDist / 100) * FRAME_WIDTH * size);
  const isFilled = proximity.imageFit === "fill";
  const box = { width: CARD_WIDTH, height: isFilled ? (CARD_WIDTH * 4) / 3 : CARD_WIDTH * 1.5 };
  const [sizeMix, atmosphere, blur] = [
    share(proximity.sizeMix),
    share(proximity.atmosphere),
    share(proximity.blur),
  ];
  const tilt = (positive(proximity.tilt) * Math.PI) / 180;

  const placed: { card: Card; scale: number }[] = [];
  for (let index = 0; index < count; index++) {
    // Between 0.075 and 0.925, so the middle of a card never leaves its cell.
    const jitter = (seed: number) => 0.5 + (noise(2 * index + seed) - 0.5) * 0.85;
    const x = left + (((index % columns) + jitter(1)) * fieldWidth) / columns;
    const y = top + ((Math.floor(index / columns) + jitter(9)) * fieldHeight) / rows;
    const away = Math.min(1, Math.hypot(x - camera.x, y - camera.y) / radius);
    const varied = 1 + (noise(3.137 * index + 4.2) - 0.5) * sizeMix;
    // The near size at the camera, the far size at the radius and beyond; size mix varies it by up
    // to half either way.
    const scale = (near + (far - near) * away) * varied;
    if (scale <= MIN_SCALE) continue;
    const distant = clamp((away - 0.5) * 2, 0, 1);
    // Fades only past half the radius, with a smooth start and end: at 0.75 of it, half of the
    // fade applies.
    const opacity = 1 - atmosphere * distant * distant * (3 - 2 * distant);
    if (opacity <= MIN_OPACITY) continue;

    const cx = (x - camera.x) * unit + width / 2;
    const cy = (y - camera.y) * unit + height / 2;
    const [boxWidth, boxHeight] = [box.width * scale * unit, box.height * scale * unit];
    const isSeen =
      Math.abs(cx - width / 2) < (width + boxWidth) / 2 &&
      Math.abs(cy - height / 2) < (height + boxHeight) / 2;
    const slot = Math.floor(noise(2.399 * index + 1.7) * slots.length) % slots.length;
    const picture = slots[slot];
    if (!isSeen || !picture) continue;
    // Fill takes the shape of the box; fit keeps the picture's own, so one of 1000 by 500 becomes
    // 400 by 200 before scaling.
    const aspect = isFilled ? boxWidth / boxHeight : picture.width / picture.height;
    const cardWidth = Math.min(boxWidth, boxHeight * aspect);
    const cardHeight = cardWidth / aspect;
    placed.push({
      scale,
      card: {
        slot,
        cx,
        cy,
        width: cardWidth,
        height: cardHeight,
        rotation: (noise(1.917 * index + 8.3) - 0.5) * 2 * tilt,
        opacity,
        cornerRadius: Math.min(
          positive(proximity.cornerRadius) * scale * unit,
          cardWidth / 2,
          cardHeight / 2,
        ),
        shadow: proximity.shadow,
        blur: Math.min(blur * 9 * away, 0.3 * Math.max(cardWidth, cardHeight)),
      },
    });
  }
  // Smallest first, so the cards nearest the camera tend to come last in the list.
  return placed.sort((a, b) => a.scale - b.scale).map(({ card }) => card);
};
