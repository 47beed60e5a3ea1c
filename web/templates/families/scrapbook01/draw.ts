/*
 * Paints the scrapbook: torn pieces that show parts of one picture area in a deck, or a picture of
 * their own on a board. Settings and time give a step, the step gives placed cards, and these are
 * painted through a layer that the painter keeps from frame to frame. The same cards go back to
 * the caller. Sizes from the settings pass through one scale first, so they keep their proportion
 * to the frame.
 */
import { type Box, clamp } from "@ground/basics";
import { createFrameLayer, keyOfPictures } from "../../draw/layer";
import { drawCovering, traceCard } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import {
  applyPrintGrade,
  drawGrain,
  grainFrameAt,
  grainModeOf,
  grainTileAt,
  readPrintLook,
} from "../../draw/print";
import { keyedRandom } from "../../draw/random";
import type { Context2D } from "../../draw/shadow";
import { SCRAPBOOK, scrapbookTimeline } from "./family";
import { regionTornEdges, scrapbookLayout, scrapbookScale, type TornEdges, type TornPoint } from "./layout";
import { scrapbookStepAt, scrapbookStepState } from "./steps";

export const openScrapbook: OpenPainter = () => {
  const layer = createFrameLayer();
  const drawScrapbook01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const { params, time, width, height } = frame;
    const book = scrapbookTimeline(params);
    const { isBoard } = book;
    const step = scrapbookStepAt(book, time);
    const scale = scrapbookScale(width, height);
    const { inner, boxes } = scrapbookLayout(book, params, width, height);
    // Negative settings count as zero, so no width or nudge turns round.
    const length = (value: number) => Math.max(0, value) * scale;
    const [nudgeX, nudgeY] = [length(book.jitterX), length(book.jitterY)];
    const cards = scrapbookStepState(book, step).map(({ piece, card, x, y, tilt }) => {
      const box = boxes[piece];
      // Card numbers wrap round the pictures: with 3 pictures, card 3 shows picture 0. Without
      // pictures the slot is null and the piece stays plain paper.
      return {
        piece,
        box,
        slot: pictures.length ? card % pictures.length : null,
        cx: box.x + box.width / 2 + x * nudgeX,
        cy: box.y + box.height / 2 + y * nudgeY,
        width: box.width,
        height: box.height,
        rotation: (tilt * Math.PI) / 180,
      };
    });

    const look = book.printLook ? readPrintLook(book) : null;
    const grain = grainModeOf(book);
    // The tile is drawn from seed and step, so painting a step again gives the same grain. Still
    // grain asks for step 0 throughout.
    const tileStep = grain === "static" ? 0 : step;
    const tile =
      grainTileAt(keyedRandom(book.seed, tileStep, "grain")()) +
      (grain === "continuous" ? grainFrameAt(time) : 0);
    const paper = book.paper || SCRAPBOOK.standard.paper;
    const shown = keyOfPictures(pictures);
    // It holds the step and not the time, so it stays equal through a step with the same settings
    // and pictures. Only continuous grain changes it in between, and without the print look the
    // tile counts as 0.
    const key = shown && [params, width, height, step, look ? tile : 0, ...shown];
    layer.draw(context, frame, key, (canvas) => {
      // Reaches over the frame, whose edge stays smooth that way.
      const whole = grown({ x: 0, y: 0, width, height }, 2);
      fill(canvas, whole, paper);
      for (const { piece, box, slot, cx, cy, rotation } of cards) {
        // Written as a negation so that NaN is skipped as well as an empty box.
        if (!(box.width > 0 && box.height > 0)) continue;
        const edges = regionTornEdges(book, piece, box, scale);
        const middle = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
        canvas.save();
        // The origin moves to the middle of the card for turning and rounding, and back again
        // below, so that edges, picture and seams can use the coordinates of the unmoved box.
        canvas.translate(cx, cy);
        canvas.rotate(rotation);
        // At most half the shorter side: a box of 100 by 40 has corners of 20 or less.
        const corner = Math.min(length(book.corner), box.width / 2, box.height / 2);
        if (corner > 0) {
          traceCard(canvas, box.width, box.height, corner);
          canvas.clip();
        }
        canvas.translate(-middle.x, -middle.y);
        traceTornOutline(canvas, box, edges);
        canvas.clip();
        // A torn edge may bulge out of its box, so the paper has to reach further than the box
        // does.
        fill(canvas, grown(box, length(book.torn) + 1), paper);
        // In a deck the picture covers the whole inner area and the clip leaves a strip of it, so
        // strips of one card fit together. On a board it covers just its own box.
        if (slot !== null) drawCovering(canvas, pictures[slot], isBoard ? box : inner);
        drawSeams(canvas, box, edges, {
          thickness: length(book.seamThickness),
          shadow: clamp(book.seamShadow, 0, 100) / 100,
          highlight: clamp(book.seamHighlight, 0, 100) / 100,
        });
        if (isBoard && book.pin) {
          const size = (clamp(book.pinSize, 0, 100) / 100) * Math.min(box.width, box.height);
          // Measured to the middle of the pin. In a box of 200 by 100, size 11 and gap 3.5 percent
          // give 3.5 + 5.5 = 9.
          const down = (clamp(book.pinGap, 0, 100) / 100) * box.height + size / 2;
          drawScrapbookPin(canvas, middle.x, box.y + down, size, book.pinColor);
        }
        // Ends the clips and the turning of this piece; otherwise the next one would be cut by
        // them too.
        canvas.restore();
      }
      if (!look) return;
      // Both go over pieces and paper alike. The grade comes last, so that it takes in the grain
      // too.
      drawGrain(canvas, tile, look.grain, scale, whole);
      applyPrintGrade(canvas, look, whole);
    });
    return cards;
  };
  return {
    draw: drawScrapbook01,
    release: layer.release,
  };
};

const grown = ({ x, y, width, height }: Box, by: number): Box => ({
  x: x - by,
  y: y - by,
  width: width + 2 * by,
  height: height + 2 * by,
});

function fill(context: Context2D, { x, y, width, height }: Box, colour: string): void {
  context.fillStyle = colour;
  context.fillRect(x, y, width, height);
}

/**
 * Goes round clockwise. Points are listed from left to right and from top to bottom, so the bottom
 * and left edges run backwards; an edge that is null is straight. The first lineTo of an empty
 * path only sets its start.
 */
function traceTornOutline(context: Context2D, { x, y, width, height }: Box, edges: TornEdges): void {
  const [right, bottom] = [x + width, y + height];
  const straight = (from: number, to: number) => [
    { along: from, off: 0 },
    { along: to, off: 0 },
  ];
  context.beginPath();
  for (const { along, off } of edges.top ?? straight(x, right)) context.lineTo(along, y + off);
  for (const { along, off } of edges.right ?? straight(y, bottom)) context.lineTo(right + off, along);
  // A reversed copy: the seams read the same points afterwards in their own order.
  for (const { along, off } of (edges.bottom ?? straight(x, right)).toReversed()) {
    context.lineTo(along, bottom + off);
  }
  for (const { along, off } of (edges.left ?? straight(y, bottom)).toReversed())
    context.lineTo(x + off, along);
  context.closePath();
}

/** The band between a torn edge and the same one `depth` further in. */
function tornBandPath(
  context: Context2D,
  points: readonly TornPoint[],
  base: number,
  isLying: boolean,
  depth: number,
): void {
  const to = (along: number, across: number) =>
    isLying ? context.lineTo(along, across) : context.lineTo(across, along);
  context.beginPath();
  for (const { along, off } of points) to(along, base + off);
  // Coming back along the shifted edge keeps the outline from crossing itself.
  for (const { along, off } of points.toReversed()) to(along, base + off + depth);
  context.closePath();
}

interface SeamLook {
  thickness: number;
  /** Opacities. */
  shadow: number;
  highlight: number;
}

/** Light falls on the pieces from the top left. */
function drawSeams(
  context: Context2D,
  { x, y, width, height }: Box,
  { top, right, bottom, left }: TornEdges,
  { thickness, shadow, highlight }: SeamLook,
): void {
  if (!(thickness > 0)) return;
  // Fades from the edge inwards and skips edges that are null. The gradient starts at the straight
  // base while the band follows the tear, so where the edge lies 2 further in, with a thickness of
  // 5, it begins at three fifths of its opacity.
  const band = (
    points: TornPoint[] | null,
    base: number,
    isLying: boolean,
    inwards: number,
    grey: number,
    opacity: number,
  ) => {
    if (!points || opacity <= 0) return;
    const depth = inwards * thickness;
    const gradient = isLying
      ? context.createLinearGradient(0, base, 0, base + depth)
      : context.createLinearGradient(base, 0, base + depth, 0);
    gradient.addColorStop(0, `rgba(${grey}, ${grey}, ${grey}, ${opacity})`);
    gradient.addColorStop(1, `rgba(${grey}, ${grey}, ${grey}, 0)`);
    tornBandPath(context, points, base, isLying, depth);
    context.fillStyle = gradient;
    context.fill();
  };
  // Depth is negative here because inwards means up from the bottom edge and left from the right
  // one: at 300 with thickness 5 the band ends at 295.
  const drawSeamShadow = (points: TornPoint[] | null, base: number, isLying: boolean) =>
    band(points, base, isLying, -1, 0, shadow);
  const drawSeamHighlight = (points: TornPoint[] | null, base: number, isLying: boolean) =>
    band(points, base, isLying, 1, 255, highlight);
  drawSeamShadow(bottom, y + height, true);
  drawSeamShadow(right, x + width, false);
  drawSeamHighlight(top, y, true);
  drawSeamHighlight(left, x, false);
}

/** A colour on its way to white (255) or black (0). */
function shadePinColour(colour: string, to: number, amount: number): string {
  // Anything but six hex digits, short forms and names included, falls back to the standard
  // colour.
  const digits = /^#?([\da-f]{6})$/i.exec(colour.trim())?.[1] ?? SCRAPBOOK.standard.pinColor.slice(1);
  const channels = [0, 2, 4].map((at) => {
    const channel = Number.parseInt(digits.slice(at, at + 2), 16);
    // For 233 on its way to 255 by 0.45 this gives 243, and to 0 by 0.4 it gives 140.
    return Math.round(channel + (to - channel) * amount);
  });
  return `rgb(${channels})`;
}

function drawScrapbookPin(context: Context2D, x: number, y: number, size: number, colour: string): void {
  if (!(size > 0)) return;
  const disc = (cx: number, cy: number, style: string | CanvasGradient) => {
    context.beginPath();
    context.arc(cx, cy, 0.42 * size, 0, 2 * Math.PI);
    context.fillStyle = style;
    context.fill();
  };
  // Painted before the head, which leaves only a rim of it in view at the lower right.
  disc(x + 0.06 * size, y + 0.1 * size, "rgba(0, 0, 0, 0.25)");
  // The bright spot sits at the upper left, in keeping with the light on the seams. The gradient
  // reaches to 0.45, a little past the disc's 0.42, so the rim doesn't quite get the darkest
  // shade.
  const head = context.createRadialGradient(x - 0.15 * size, y - 0.15 * size, 0.05 * size, x, y, 0.45 * size);
  head.addColorStop(0, shadePinColour(colour, 255, 0.45));
  head.addColorStop(1, shadePinColour(colour, 0, 0.4));
  disc(x, y, head);
}
