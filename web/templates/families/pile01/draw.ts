/*
 * Paints a pile of cards with paper borders, tape and shadows, and can give the whole a printed
 * look. Each frame is placed first, then painted into a layer under a key made of what it shows.
 * The print is worked out on a second layer and laid over the finished cards. Both layers belong
 * to one opened painter and last until its release.
 */
import type { Box } from "@ground/basics";
import { createFrameLayer, keyOfPictures } from "../../draw/layer";
import { drawCovering, drawPictureShadow, type SlotPicture, traceCard } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { applyPrintGrade, drawGrain, grainFrameAt, grainModeOf, readPrintLook } from "../../draw/print";
import { type Context2D, drawCardShadow } from "../../draw/shadow";
import { type PiledCard, placePile } from "./place";

const PILE_BORDER_COLOUR = "#F7F5F0";

export const openPile: OpenPainter = () => {
  const layer = createFrameLayer();
  const printed = createFrameLayer();
  const drawPile01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const { params, time } = frame;
    const { tick, pile, cards } = placePile(frame);
    const look = pile.printLook ? readPrintLook(pile) : null;
    const mode = grainModeOf(pile);
    // How often the grain changes: not at all, with the time, or once for each pause of the pile.
    const steps = { static: 0, continuous: grainFrameAt(time), "per-step": Math.floor(tick / pile.pause) };
    // Without a printed look this stays 0, so the grain cannot change the key.
    const tile = look ? steps[mode] : 0;
    // The pile rests from one card to the next, though its frames go on.
    const places = cards.map(({ slot, cx, cy, rotation }) => `${slot} ${cx} ${cy} ${rotation}`).join();
    const shown = keyOfPictures(pictures);
    // Whatever changes the painting has to show up in here. Borders and corners are not listed by
    // themselves, so they must follow from the parameters or the frame.
    const key = shown && [params, frame.width, frame.height, places, tile, ...shown];
    layer.draw(context, frame, key, (canvas) => {
      for (const card of cards) drawCard(canvas, card, pictures[card.slot]!);
      if (!look) return;
      // All cards are printed at once: each by itself would take as many times as long.
      canvas.globalCompositeOperation = "source-atop";
      // The canvas is set to source-atop, so the print lands where cards are and leaves the space
      // around them empty. No key is given, because this runs as part of painting the cards anew.
      printed.draw(canvas, frame, null, (print) => {
        drawSolid(print, canvas.canvas);
        const whole = { x: 0, y: 0, width: frame.width, height: frame.height };
        applyPrintGrade(print, look, whole);
        drawGrain(print, tile, look.grain, 1, whole);
      });
    });
    return cards;
  };
  return {
    draw: drawPile01,
    release() {
      layer.release();
      printed.release();
    },
  };
};

/** Copies a canvas without its soft edges, which colours would spoil: laid over itself, it grows solid. */
function drawSolid(context: Context2D, source: OffscreenCanvas): void {
  context.save();
  // The source is copied pixel for pixel, so a scale set on the context must not apply to it.
  context.resetTransform();
  // Each copy covers part of what still shows through: a pixel of half opacity ends at 1 - 0.5 **
  // 8, about 0.996.
  for (let copy = 0; copy < 8; copy++) context.drawImage(source, 0, 0);
  context.restore();
}

/** The picture of a card, with the paper around it. */
function drawPileCardImage(
  context: Context2D,
  picture: SlotPicture,
  { x, y, width, height }: Box,
  border: number,
): void {
  if (border > 0) {
    context.fillStyle = PILE_BORDER_COLOUR;
    context.fillRect(x, y, width, height);
  }
  // The border is taken off on both sides: a card 300 wide with a border of 12 leaves 276 for the
  // picture.
  const inner = { x: x + border, y: y + border, width: width - 2 * border, height: height - 2 * border };
  drawCovering(context, picture, inner);
}

/**
 * Moves the origin to the middle of the card and turns it there, so that the box, the corners and
 * the tape can be given relative to that middle.
 */
function drawCard(context: Context2D, card: PiledCard, picture: SlotPicture): void {
  const { cx, cy, width, height, rotation = 0, cornerRadius = 0, shadow = 0, border, tape } = card;
  context.save();
  context.translate(cx, cy);
  context.rotate(rotation);
  const box = { x: -width / 2, y: -height / 2, width, height };
  // Paper fills the whole box, so its shadow needs the box alone; without paper the picture takes
  // part in the shadow.
  if (border > 0) drawCardShadow(context, box, cornerRadius, shadow);
  else drawPictureShadow(context, picture, box, cornerRadius, shadow);
  // This second save confines the rounded clip to the picture. The tape sticks out over the edge
  // and would otherwise be cut off.
  context.save();
  if (cornerRadius > 0) {
    traceCard(context, width, height, cornerRadius);
    context.clip();
  }
  drawPileCardImage(context, picture, box, border);
  context.restore();
  if (tape) drawTape(context, card, tape);
  context.restore();
}

const TEETH = 5;

/**
 * Draws a strip with jagged ends across the top edge of a card. It relies on the origin that
 * drawCard has set, and moves it without saving, so it has to come last before the restore there.
 * On a card of 400 by 500 the strip is 44 thick and reaches 76 to either side.
 */
function drawTape(
  context: Context2D,
  { width, height }: PiledCard,
  { shift, turn }: NonNullable<PiledCard["tape"]>,
): void {
  const thickness = 0.11 * Math.min(width, height);
  const [halfWidth, half] = [0.19 * width, thickness / 2];
  // Odd steps stand out by 0.09 of the thickness, which makes the zigzag.
  const tooth = (step: number) => halfWidth + (step % 2 ? 0.09 * thickness : 0);
  const steps = Array.from({ length: TEETH + 1 }, (_, step) => step);
  // The middle of the strip lies on the edge itself, so half of it is above the card.
  context.translate(0.12 * width * shift, -height / 2);
  context.rotate((6 * Math.PI * turn) / 180);
  context.beginPath();
  for (const step of steps) context.lineTo(tooth(step), -half + (step / TEETH) * thickness);
  // Back up the left side: reversing the steps keeps the outline from crossing itself.
  for (const step of steps.toReversed()) context.lineTo(-tooth(step), -half + (step / TEETH) * thickness);
  context.closePath();
  context.fillStyle = "rgba(232, 223, 198, 0.86)";
  context.fill();
  context.fillStyle = "rgba(255, 255, 255, 0.18)";
  context.fillRect(-halfWidth, -half, 2 * halfWidth, 0.35 * thickness);
}
