/*
 * Paints one frame of a strip of small pictures over a large one, with a white outline around the
 * selected one. Everything follows from the frame's time and settings: storyAt derives the current
 * story, the progress of the selection and the drift, while stripOf derives the strip's geometry.
 * The painter then works from back to front: large picture, its blurred copy clipped to the strip,
 * grey tint, small pictures, outline. The blurred copies belong to the opened painter and share
 * its release. The painted cards are returned, the large one first.
 */
import { clamp, positiveModulo } from "@ground/basics";
import type { Card, TemplateFrame } from "../../draw/cards";
import { createSlotCopies } from "../../draw/copies";
import { bezierPeakSpeedTime, evaluateEasing, peakSplitProgress } from "../../draw/easing";
import { drawCovering, paintCards, type SlotPicture } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import type { Context2D } from "../../draw/shadow";
import { readStories } from "./family";

/** Which story has its turn, how far the selection has moved to it, and where the large picture stands. */
function storyAt({ params, time }: TemplateFrame) {
  const stories = readStories(params);
  const { count, duration } = stories;
  const turn = duration / count;
  // At most 95 percent of a turn is rest, so move stays above zero and since / move can be
  // divided. With 13.3 seconds, 8 stories and a delay of 0.33, a turn is 1.6625 seconds and the
  // move 1.3325.
  const rest = clamp(stories.delay, 0, 0.95 * turn);
  const move = turn - rest;
  // The template begins where the first story has just been selected.
  const now = positiveModulo(time + move, duration);
  const story = Math.min(count - 1, Math.floor(now / turn));
  const since = now - story * turn;
  const bezier = stories.bezier;
  const ease = (share: number) => evaluateEasing(share, bezier);

  // The large picture changes where the move is fastest, and so do its own two moves meet.
  const peak = bezierPeakSpeedTime(bezier);
  const hasChanged = since >= peak * move;
  // Before the change the large picture is still the one of the turn before, so its time runs on
  // across the turn's border. It nears a whole turn just before the change and starts again at 0.
  const sinceChange = hasChanged ? since - peak * move : turn - peak * move + since;
  const slowedDown = ((1 - peak) * move) / turn;
  return {
    story,
    previous: (story + count - 1) % count,
    selected: since >= move ? 1 : ease(since / move),
    large: hasChanged ? story : (story + count - 1) % count,
    drift: peakSplitProgress(sinceChange / turn, slowedDown, slowedDown + rest / turn, peak, ease) - 0.5,
  };
}

const THUMB_SHAPES: Readonly<Record<string, readonly [width: number, height: number]>> = {
  "3:4": [1, 4 / 3],
  "4:3": [4 / 3, 1],
};

/** The strip of small pictures and the place of each in it. */
function stripOf({ params, width, height }: TemplateFrame) {
  const stories = readStories(params);
  const { count } = stories;
  const direction = stories.direction;
  const isVertical = direction === "down" || direction === "up";
  const isReversed = direction === "left" || direction === "up";
  const size = Math.max(20, stories.thumbSize);
  const aspect = stories.thumbAspect;
  // The shorter side keeps the chosen size: 85 at 3:4 gives 85 by about 113. An unknown aspect
  // gives a square, and hasOwn keeps inherited names such as "constructor" from being found.
  const [wide, high] = Object.hasOwn(THUMB_SHAPES, aspect) ? THUMB_SHAPES[aspect] : [1, 1];
  const thumb = { width: size * wide, height: size * high };
  const [length, thickness] = isVertical ? [thumb.height, thumb.width] : [thumb.width, thumb.height];
  // Margin and gap grow with the pictures. At size 85 they are 10 and 14, so the pitch of square
  // pictures is 99 and a strip of 8 is 20 + 85 + 7 * 99 = 798 long.
  const margin = (size * 10) / 85;
  const pitch = length + (size * 14) / 85;
  const [whole, across] = [2 * margin + length + (count - 1) * pitch, 2 * margin + thickness];
  const middle = {
    x: width / 2 + (stories.offsetX * width) / 100,
    y: height / 2 + (stories.offsetY * height) / 100,
  };
  const moved = (along: number) =>
    isVertical ? { x: middle.x, y: middle.y + along } : { x: middle.x + along, y: middle.y };
  return {
    ...{ thumb, margin, middle, moved, isVertical },
    heading: isReversed ? -1 : 1,
    width: isVertical ? across : whole,
    height: isVertical ? whole : across,
    /** The middle of a story's picture, from the middle of the strip. */
    placeOf: (story: number) => (isReversed ? -1 : 1) * (story - (count - 1) / 2) * pitch,
    selectorLength: length,
  };
}

type Strip = ReturnType<typeof stripOf>;

const traceAround = (
  context: Context2D,
  { x, y }: { x: number; y: number },
  width: number,
  height: number,
  radius: number,
) => {
  context.beginPath();
  const round = Math.min(radius, width / 2, height / 2);
  context.roundRect(x - width / 2, y - height / 2, width, height, round);
};

/** A picture is made so small for its blur that the blur is this wide: it needs no more pixels. */
const SMALL_BLUR = 6;

export const openStories: OpenPainter = () => {
  const copies = createSlotCopies();

  /** The large picture as frosted glass shows it. */
  function blur(slot: number, picture: SlotPicture, width: number, height: number, radius: number) {
    // The radius must be above zero here, which the caller checks. A radius of 60 gives a scale of
    // 0.1 and a blur of 6 on the small copy; a radius of 6 or less leaves the full size.
    const scale = Math.min(1, SMALL_BLUR / radius);
    return copies.copy(
      slot,
      picture,
      { width: width * scale, height: height * scale },
      `${radius}`,
      (context) => {
        const whole = { x: 0, y: 0, width: context.canvas.width, height: context.canvas.height };
        // What is blurred fades out at its edges: there the plain picture shows through.
        drawCovering(context, picture, whole);
        // Set only after the first drawing, as the filter would otherwise soften the plain picture
        // under it too.
        context.filter = `blur(${radius * scale}px)`;
        drawCovering(context, picture, whole);
      },
    );
  }

  const drawStories01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const { params, slots, width, height } = frame;
    // Slots are found by remainder below, and a remainder by zero is NaN.
    if (!slots.length) return [];
    const stories = readStories(params);
    const { count } = stories;
    const { story, previous, selected, large, drift } = storyAt(frame);
    const strip = stripOf(frame);

    const largeSlot = large % slots.length;
    const size = slots[largeSlot];
    const bigCards: Card[] = [];
    if (size) {
      // The larger ratio makes the picture cover the frame. A square of 1000 in a frame of 1080 by
      // 1350 takes 1.35, and with a big scale of 115 it becomes 1552.5 wide, which leaves room for
      // the drift.
      const scale =
        Math.max(width / size.width, height / size.height) * Math.max(0.5, stories.bigScale / 100);
      const shift = drift * Math.max(0, stories.bigDrift) * strip.heading;
      bigCards.push({
        slot: largeSlot,
        cx: width / 2 + (strip.isVertical ? 0 : shift),
        cy: height / 2 + (strip.isVertical ? shift : 0),
        width: size.width * scale,
        height: size.height * scale,
      });
    }
    paintCards(context, pictures, bigCards);

    const cornerRadius = Math.max(0, stories.cornerRadius);
    const traceStrip = () => traceAround(context, strip.middle, strip.width, strip.height, cornerRadius + 2);
    const radius = Math.max(0, stories.containerBlur);
    const picture = pictures[largeSlot];
    context.save();
    traceStrip();
    context.clip();
    if (radius > 0 && picture) {
      // The blurred copy takes the place and size of the large card, so that it lines up with the
      // plain picture around the strip.
      for (const { cx, cy, width: w, height: h } of bigCards) {
        context.imageSmoothingQuality = "high";
        context.drawImage(blur(largeSlot, picture, w, h, radius), cx - w / 2, cy - h / 2, w, h);
      }
    }
    context.restore();
    traceStrip();
    context.fillStyle = `rgba(53, 53, 53, ${clamp(stories.containerOpacity / 100, 0, 1)})`;
    context.fill();

    const dim = clamp(stories.dimAmount / 100, 0, 1);
    const thumbs = Array.from({ length: count }, (_, index): Card => {
      const { x: cx, y: cy } = strip.moved(strip.placeOf(index));
      // The shade passes from the new story to the previous one as the selection moves. With a dim
      // of 0.2 and a quarter of the move done, the new one has 0.15, the previous one 0.05 and the
      // others 0.2.
      const shade = index === story ? dim * (1 - selected) : index === previous ? dim * selected : dim;
      const slot = index % slots.length;
      return { slot, cx, cy, ...strip.thumb, cornerRadius, shadow: stories.shadow, shade };
    }).filter(({ slot }) => slot !== null && slots[slot]);
    paintCards(context, pictures, thumbs);

    const stroke = Math.max(0, stories.selectorStroke);
    // A canvas ignores a line width of zero and would stroke with the width it had before.
    if (stroke) {
      context.save();
      traceStrip();
      context.clip();
      context.strokeStyle = "#ffffff";
      context.lineWidth = stroke;
      const pad = 2 * Math.max(0, stories.selectorPad);
      for (const along of selectorsAt(strip, story, previous, selected, pad)) {
        const { width: w, height: h } = strip.thumb;
        traceAround(context, strip.moved(along), w + pad, h + pad, cornerRadius + 2);
        context.stroke();
      }
      context.restore();
    }
    return [...bigCards, ...thumbs];
  };
  return { draw: drawStories01, release: copies.release };
};

/** Where the selection is. From the last story to the first one leaves at the end and another one comes in. */
function selectorsAt(strip: Strip, story: number, previous: number, selected: number, pad: number): number[] {
  const [from, to] = [strip.placeOf(previous), strip.placeOf(story)];
  if (story > 0 || selected === 1) return [from + (to - from) * selected];
  // Far enough for the outline to leave the clipped strip entirely. With pictures of 85, a pad of
  // 10 and margins of 10 it is 115: in a strip of 8 one outline goes from 346.5 to 461.5, past the
  // edge at 399, while the other comes from -461.5 to -346.5.
  const way = (strip.selectorLength + pad + 2 * strip.margin) * strip.heading;
  return [from + way * selected, to - way * (1 - selected)];
}
