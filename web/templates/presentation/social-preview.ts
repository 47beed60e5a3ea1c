/*
 * Draws a moving preview of a layout straight onto a canvas, with no world or undo history
 * involved. The layout is resolved with made-up picture names, which are numbers that lead back to
 * the given photos. Rows paint their cards directly into the frame, while a carousel first paints
 * each card onto a canvas of its own and hands these to the carousel family as pictures. One
 * mockup painter serves all cards, so the caller prepares a time, draws it, and releases both
 * painters at the end.
 */
import { type Context2D, contextPixelScale } from "../draw/shadow";
import { carousel01 } from "../families/carousel01/family";
import { mockup01 } from "../families/mockup01/family";
import { drawTemplateFrame, openFamily } from "../programs";
import type { FramePreview } from "./ready-frame";
import { type PlacedCard, rowOfCards } from "./social-cards";
import { carouselOf } from "./social-carousel";
import {
  POST_LAYOUTS,
  presentationLoopSeconds,
  type SocialLayout,
  STORY_LAYOUTS,
  velkResolveLayout,
} from "./social-layouts";

const SLIDES = 3;

/** Draws a layout with photos in its cards, without placing it. */
export async function openSocialPreview(
  known: SocialLayout,
  photos: readonly ImageBitmap[],
): Promise<FramePreview> {
  const [mockup, carousel] = await Promise.all([mockup01.load(), carousel01.load()]);
  // Layouts beside each other begin with different photos.
  const first = [...POST_LAYOUTS, ...STORY_LAYOUTS].indexOf(known) * 2;
  // Each name is an index as text, which drawCard turns back into a number. The layout must be the
  // very object from the lists, as indexOf compares by identity and would give -1 for a copy.
  const options = {
    images: Array.from({ length: known.single ? SLIDES : known.count }, (_, index) => String(first + index)),
  };
  const layout = velkResolveLayout(known, options);
  const moving = layout.motion ? carouselOf(layout, options) : null;
  const row = moving ? [] : rowOfCards(layout, options);
  const cards = moving?.cards ?? row;
  const open = (family: typeof mockup) =>
    openFamily(family, { mode: "offline", repaint: () => {}, isDraft: true });
  const [painter, belt] = [open(mockup), open(carousel)];
  const drawCard = (context: Context2D, card: (typeof cards)[number], seconds: number) => {
    // The remainder starts over when the photos run out: with 6 photos, image 7 shows photo 1.
    const pictures = card.images.map((image) => photos[Number(image) % photos.length]);
    const drawn = { family: mockup, painter };
    drawTemplateFrame(context, drawn, pictures, card.params, seconds, card.width, card.height);
  };
  const drawInRow = (context: Context2D, card: PlacedCard, seconds: number) => {
    // Saved and restored around each card, as its shift and clip would otherwise add up for the
    // next one.
    context.save();
    context.translate(card.x, card.y);
    context.beginPath();
    context.roundRect(0, 0, card.width, card.height, card.cornerRadius);
    context.clip();
    drawCard(context, card, seconds);
    context.restore();
  };
  const drawCarousel = (context: Context2D, params: Record<string, unknown>, seconds: number) => {
    // From the card's source width to the pixels it covers on screen: a planeSize of 270 at a
    // pixel scale of 2 over a width of 540 gives 1.
    const scale = (contextPixelScale(context) * Number(params.planeSize)) / cards[0].width;
    const pictures = cards.map((card) => {
      const canvas = new OffscreenCanvas(Math.ceil(card.width * scale), Math.ceil(card.height * scale));
      const inside = canvas.getContext("2d")!;
      // Filled before scaling, because the size here is in canvas pixels. What the card leaves
      // clear then shows the ground.
      inside.fillStyle = layout.ground;
      inside.fillRect(0, 0, canvas.width, canvas.height);
      inside.scale(scale, scale);
      drawCard(inside, card, seconds);
      return canvas;
    });
    const drawn = { family: carousel, painter: belt };
    drawTemplateFrame(context, drawn, pictures, params, seconds, layout.width, layout.height);
  };
  return {
    loopSec: presentationLoopSeconds(layout),
    prepare(seconds) {
      // Answers null when no card has to wait, so the caller can draw at once.
      const waits = cards.map(({ params }) => painter.prepare?.(params, seconds) ?? null);
      return waits.some(Boolean) ? Promise.all(waits) : null;
    },
    draw(context, seconds) {
      context.fillStyle = layout.ground;
      context.fillRect(0, 0, layout.width, layout.height);
      if (moving) drawCarousel(context, moving.params, seconds);
      else for (const card of row) drawInRow(context, card, seconds);
    },
    release() {
      painter.release?.();
      belt.release?.();
    },
  };
}
