import { clamp } from "@ground/basics";
import { boundsOf, type PictureSize, placeBetween, type SlotPlacement } from "./cards";
import { createSlotCopies } from "./copies";
import { drawCovering, type SlotPicture, traceCard } from "./paint";
import { type Context2D, contextPixelScale } from "./shadow";

/** A line across a card that is turned or bent. */
export interface CardLine {
  /** Along the frame, from the point that all recedes to. */
  at: number;
  /** Towards the eye. */
  depth: number;
  /** How dark it lies, from 0 to 1. */
  shade: number;
}

/** A card that turns or bends about lines that run across it: each of them keeps its distance from the eye. */
export interface TurnedCard {
  slot: number;
  /** The size of the card while it lies flat. */
  width: number;
  height: number;
  cornerRadius: number;
  /** Whether the lines follow each other from the picture's left side to its right one; else downwards. */
  isSideways: boolean;
  /** Evenly spaced over the card, from the first side of the picture to the last. */
  lines: readonly CardLine[];
  /** The point that all recedes to, and how far the eye is from it. */
  center: { x: number; y: number };
  eye: number;
  /** How many times its own size it is shown at most while it turns: so many pixels its picture needs. */
  growth: number;
}

const NEAREST = 1;

/** Where the corners of a turned card lie, x0, y0 … x3, y3; null where it comes too near to the eye. */
export function cornersOf({ lines, eye, center, isSideways, width, height }: TurnedCard): number[] | null {
  if (lines.some(({ depth }) => !(eye - depth >= NEAREST))) return null;
  const across = (isSideways ? height : width) / 2;
  const cornerAt = ({ at, depth }: CardLine, side: number) => {
    const scale = eye / (eye - depth);
    const [along, aside] = [at * scale, side * across * scale];
    return isSideways ? [center.x + along, center.y + aside] : [center.x + aside, center.y + along];
  };
  const [first, last] = [lines[0], lines[lines.length - 1]];
  return isSideways
    ? [cornerAt(first, -1), cornerAt(last, -1), cornerAt(last, 1), cornerAt(first, 1)].flat()
    : [cornerAt(first, -1), cornerAt(first, 1), cornerAt(last, 1), cornerAt(last, -1)].flat();
}

/** Where a turned card can be clicked. */
export function placementOf(card: TurnedCard): SlotPlacement | null {
  const quad = cornersOf(card);
  return quad && placeBetween(card.slot, quad);
}

/** A clear rim, in pixels, makes the edges of the card smooth. */
const RIM = 2;
/** Steps as small as this at the edges of a card can't be seen, in pixels. */
const EDGE_STEP = 0.3;
const MIN_SHADE = 0.005;
const MAX_SIDE = 4096;

export interface TurnedCards {
  /** Draws cards that all turn the same way, the first one lowest. */
  draw(
    context: Context2D,
    frame: PictureSize,
    pictures: readonly (SlotPicture | null)[],
    cards: readonly TurnedCard[],
  ): void;
  release(): void;
}

/** Where the sheet lies over the canvas, pixel upon pixel: only over what can be seen of the cards. */
function layOut(context: Context2D, frame: PictureSize, cards: readonly TurnedCard[]) {
  const { a, b, c, d, e, f } = context.getTransform();
  const isUpright = !b && !c && a > 0 && a === d;
  const { canvas } = context;
  const shown = isUpright
    ? { left: -e / a, top: -f / a, right: (canvas.width - e) / a, bottom: (canvas.height - f) / a }
    : { left: 0, top: 0, right: frame.width, bottom: frame.height };
  const bounds = boundsOf(cards.flatMap((card) => cornersOf(card) ?? []));
  const seen = {
    left: Math.max(bounds.left, shown.left, 0),
    top: Math.max(bounds.top, shown.top, 0),
    right: Math.min(bounds.right, shown.right, frame.width),
    bottom: Math.min(bounds.bottom, shown.bottom, frame.height),
  };
  if (!(seen.right > seen.left && seen.bottom > seen.top)) return null;
  const longest = Math.max(seen.right - seen.left, seen.bottom - seen.top);
  const scale = Math.min(isUpright ? a : contextPixelScale(context), (MAX_SIDE - 4) / longest);
  const offset = isUpright && scale === a ? { x: e, y: f } : { x: 0, y: 0 };
  const left = (Math.floor(seen.left * scale + offset.x) - 1 - offset.x) / scale;
  const top = (Math.floor(seen.top * scale + offset.y) - 1 - offset.y) / scale;
  const [width, height] = [seen.right - left, seen.bottom - top].map((side) => Math.ceil(side * scale) + 1);
  return { scale, left, top, width, height };
}

/**
 * Draws turned cards. A picture can only be drawn as a rectangle, so a card is drawn in strips, each a whole
 * number of pixels high and a little wider or narrower than the last. What turns sideways is drawn lying down,
 * since strips of upright pixels take several times as long.
 */
export function createTurnedCards(): TurnedCards {
  const copies = createSlotCopies();
  const sheet = new OffscreenCanvas(1, 1);

  /** The picture as it lies on the card, within a clear rim; or only the card's shape, for its shade. */
  function faceOf(picture: SlotPicture, card: TurnedCard, scale: number, isShape = false): ImageBitmap {
    const { width, height, cornerRadius, isSideways } = card;
    const slot = isShape ? -1 - card.slot : card.slot;
    const fine = Math.min(scale * card.growth, (MAX_SIDE - 2 * RIM) / Math.max(width, height));
    const [across, along] = isSideways ? [height, width] : [width, height];
    const size = { width: across * fine + 2 * RIM, height: along * fine + 2 * RIM };
    return copies.copy(slot, picture, size, `${cornerRadius},${isSideways}`, (context) => {
      const { canvas } = context;
      context.translate(canvas.width / 2, canvas.height / 2);
      context.scale((canvas.width - 2 * RIM) / across, (canvas.height - 2 * RIM) / along);
      if (isSideways) context.transform(0, 1, 1, 0, 0, 0);
      if (cornerRadius > 0) {
        traceCard(context, width, height, cornerRadius);
        context.clip();
      }
      if (isShape) context.fillRect(-width / 2, -height / 2, width, height);
      else drawCovering(context, picture, { x: -width / 2, y: -height / 2, width, height });
    });
  }

  const draw: TurnedCards["draw"] = (context, frame, pictures, cards) => {
    const near = cards.filter((card) => pictures[card.slot] && cornersOf(card));
    const place = near.length ? layOut(context, frame, near) : null;
    if (!place) return;
    const { scale, left, top } = place;
    const { isSideways } = near[0];
    const [width, height] = isSideways ? [place.height, place.width] : [place.width, place.height];
    if (sheet.width < width) sheet.width = width;
    if (sheet.height < height) sheet.height = height;
    const target = sheet.getContext("2d")!;
    target.reset();
    for (const card of near) {
      const [x, y] = [(card.center.x - left) * scale, (card.center.y - top) * scale];
      const [middle, origin] = isSideways ? [y, x] : [x, y];
      const picture = pictures[card.slot]!;
      const isShaded = card.lines.some(({ shade }) => shade >= MIN_SHADE);
      const shape = isShaded && card.cornerRadius > 0 ? faceOf(picture, card, scale, true) : null;
      const face = faceOf(picture, card, scale);
      drawStrips(target, { face, shape }, card, { scale, origin, middle, height });
    }
    context.save();
    context.translate(left, top);
    if (isSideways) context.transform(0, 1, 1, 0, 0, 0);
    context.drawImage(sheet, 0, 0, width, height, 0, 0, width / scale, height / scale);
    context.restore();
  };
  return { draw, release: copies.release };
}

/** Draws a card, row by row, into a canvas whose row `origin` and column `middle` are where all recedes to. */
function drawStrips(
  target: Context2D,
  { face, shape }: { face: ImageBitmap; shape: ImageBitmap | null },
  { lines, eye, width, height, isSideways }: TurnedCard,
  { scale, origin, middle, height: rows }: { scale: number; origin: number; middle: number; height: number },
): void {
  const across = isSideways ? height : width;
  /** The rim belongs to each strip, too. */
  const rim = face.width / (face.width - 2 * RIM);
  const parts = lines.length - 1;
  for (let part = 0; part < parts; part++) {
    const [from, to] = [lines[part], lines[part + 1]];
    const [nearFrom, nearTo] = [eye / (eye - from.depth), eye / (eye - to.depth)];
    const [start, end] = [origin + from.at * nearFrom * scale, origin + to.at * nearTo * scale];
    // This part looks away.
    if (end <= start) continue;
    const shareOf = (row: number) => clamp((row - start) / (end - start), 0, 1);
    /** What is farther away takes less room: the row of the picture that shows at a row of the canvas. */
    const pictureAt = (row: number) => {
      const at = (row - origin) / scale;
      const share =
        (at * (eye - from.depth) - eye * from.at) / (eye * (to.at - from.at) + at * (to.depth - from.depth));
      return RIM + ((part + share) / parts) * (face.height - 2 * RIM);
    };
    const slope = (Math.abs(nearTo - nearFrom) * across * scale) / 2 / (end - start);
    const step = Math.max(1, Math.floor(Math.min(EDGE_STEP / slope, end - start)));
    const first = Math.max(0, Math.round(start) - (part ? 0 : 1));
    const last = Math.min(rows, Math.round(end) + (part === parts - 1 ? 1 : 0));
    for (let row = first; row < last; row += step) {
      const next = Math.min(last, row + step);
      const [begin, stop] = [Math.max(0, pictureAt(row)), Math.min(face.height, pictureAt(next))];
      if (!(stop > begin)) continue;
      const share = shareOf((row + next) / 2);
      const size = across * scale * (nearFrom + (nearTo - nearFrom) * share);
      const whole = size * rim;
      const strip = [0, begin, face.width, stop - begin, middle - whole / 2, row, whole, next - row] as const;
      target.drawImage(face, ...strip);
      const shade = from.shade + (to.shade - from.shade) * share;
      if (shade < MIN_SHADE) continue;
      target.globalAlpha = shade;
      if (shape) target.drawImage(shape, ...strip);
      else target.fillRect(middle - size / 2, row, size, next - row);
      target.globalAlpha = 1;
    }
  }
}
