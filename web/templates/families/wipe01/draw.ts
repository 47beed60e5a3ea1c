/*
 * Paints one moment of an endless round of pictures in which the next one uncovers or pushes out
 * the current one. The time gives a step and an eased progress; these choose the two slots, the
 * shape of the box and the line that divides it. The painter returns where each picture is
 * visible, and keeps one layer for soft edges until it is released. The film timing reads the same
 * count and period, so restarts fall on the changes that are drawn.
 */
import type { TemplateParams } from "@document/world/templates";
import { type Box, clamp, positiveModulo } from "@ground/basics";
import type { PictureSize } from "../../draw/cards";
import { evaluateEasing } from "../../draw/easing";
import { createFrameLayer } from "../../draw/layer";
import { drawCovering } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { type Context2D, drawCardShadow } from "../../draw/shadow";
import { elapsedSinceLatestAnchor } from "../../slots/timing";
import { readWipe } from "./family";

/** The strip of a box between two distances from the side at which a wipe begins. */
const STRIPS: Readonly<Record<string, (box: Box, from: number, to: number) => Box>> = {
  // Distances grow in the direction of travel, so "up" counts from the bottom: in a box 400 high
  // at y 0, the strip from 0 to 100 starts at y 300, while for "down" it starts at y 0.
  up: (box, from, to) => ({ ...box, y: box.y + box.height - to, height: to - from }),
  down: (box, from, to) => ({ ...box, y: box.y + from, height: to - from }),
  left: (box, from, to) => ({ ...box, x: box.x + box.width - to, width: to - from }),
  right: (box, from, to) => ({ ...box, x: box.x + from, width: to - from }),
};

const middleOf = ({ x, y, width, height }: Box) => ({ x: x + width / 2, y: y + height / 2 });

const boxAround = ({ x, y }: { x: number; y: number }, width: number, height: number): Box => ({
  x: x - width / 2,
  y: y - height / 2,
  width,
  height,
});

/** The largest size of an aspect within another one. */
const contain = ({ width, height }: PictureSize, aspect: number): PictureSize =>
  aspect > width / height ? { width, height: width / aspect } : { width: height * aspect, height };

/**
 * A negative width or height would turn the rectangle over and still let paint through; cut to 0
 * it clips everything away. The caller has to save and restore the context around this.
 */
const clipTo = (context: Context2D, { x, y, width, height }: Box, radius = 0) => {
  context.beginPath();
  context.roundRect(x, y, Math.max(0, width), Math.max(0, height), radius);
  context.clip();
};

export const openWipe: OpenPainter = () => {
  const layer = createFrameLayer();

  const drawWipe01: TemplatePainter["draw"] = (context, frame, pictures) => {
    const { params, slots, time, width, height } = frame;
    // Without slots there is nothing to paint, and the remainder by slots.length below would be
    // NaN.
    if (!slots.length) return [];
    const wipe = readWipe(params);
    const { count, duration, period } = wipe;
    const now = positiveModulo(time, period * count);
    const step = Math.floor(now / period);
    // The change fills the first part of a period and the delay the rest: with a duration of 1.67
    // and a delay of 1, second 2 is already clamped to 1 and the new picture rests.
    const progress = evaluateEasing(clamp((now - step * period) / duration, 0, 1), wipe.bezier);
    // The position wraps at count before it is mapped to a slot. With 5 positions and 3 slots the
    // order is 0, 1, 2, 0, 1 and then 0 again.
    const [leaving, coming] = [step % count, (step + 1) % count].map((position) => position % slots.length);

    const isFilling = wipe.imageFit === "fill";
    const size = clamp(wipe.planeSize, 1, 200) / 100;
    const area = { width: width * size, height: height * size };
    const aspectOf = (slot: number) => {
      // An empty slot counts as having the aspect of the frame.
      const picture = slots[slot];
      return picture ? picture.width / picture.height : width / height;
    };
    // Blending the aspects lets a fitted box change shape gradually instead of jumping when the
    // step changes.
    const aspect = aspectOf(leaving) + (aspectOf(coming) - aspectOf(leaving)) * progress;
    const shape = isFilling ? area : contain(area, aspect);
    const box = boxAround({ x: width / 2, y: height / 2 }, shape.width, shape.height);

    // A picture shrinks over two changes: at 4 percent it comes in from 1.08 to 1.04 and leaves
    // from 1.04 to 1. Both formulas meet at 1 + zoom, so its size doesn't jump between the steps.
    const zoom = wipe.scale / 100;
    // While the box takes the shape of the next picture, both fill it.
    const paint = (target: Context2D, slot: number, scale: number, shift = { x: 0, y: 0 }) => {
      const middle = { x: width / 2 + shift.x, y: height / 2 + shift.y };
      drawCovering(target, pictures[slot], boxAround(middle, box.width * scale, box.height * scale));
    };
    const paintLeaving = (target: Context2D, shift?: { x: number; y: number }) =>
      paint(target, leaving, 1 + zoom * (1 - progress), shift);
    const paintComing = (target: Context2D, shift?: { x: number; y: number }) =>
      paint(target, coming, 1 + zoom * (2 - progress), shift);

    // A stored direction that is no key of STRIPS becomes "up"; hasOwn also keeps out inherited
    // names such as "toString".
    const direction = Object.hasOwn(STRIPS, wipe.direction) ? wipe.direction : "up";
    const strip = (from: number, to: number) => STRIPS[direction](box, from, to);
    const length = direction === "up" || direction === "down" ? box.height : box.width;
    const isPush = wipe.transition === "push";
    const feather = isPush ? 0 : (length * clamp(wipe.feather, 0, 100)) / 100;
    const edge = length * progress;
    const isChanging = progress < 1;

    // No more than half of the shorter side, so that opposite corners can't overlap.
    const radius = Math.min(Math.max(0, wipe.cornerRadius), box.width / 2, box.height / 2);
    // Has to come before the clip, which would cut off the part of the shadow outside the box.
    drawCardShadow(context, box, radius, wipe.shadow);
    context.save();
    clipTo(context, box, radius);
    if (!isChanging) paintComing(context);
    else if (feather) {
      paintComing(context);
      // The leaving picture gets a layer of its own because "destination-out" erases whatever is
      // on its canvas; drawn directly, it would take the coming picture away too.
      layer.draw(context, frame, null, (picture) => {
        paintLeaving(picture);
        // The ramp starts wholly before the box and ends wholly behind it. With length 400 and
        // feather 40 it runs from -40 to 0 at progress 0, and from 400 to 440 at progress 1.
        const from = progress * (length + feather) - feather;
        const [clear, full] = [middleOf(strip(from, from)), middleOf(strip(from + feather, from + feather))];
        const ramp = picture.createLinearGradient(clear.x, clear.y, full.x, full.y);
        ramp.addColorStop(0, "#000000");
        ramp.addColorStop(1, "#00000000");
        picture.globalCompositeOperation = "destination-out";
        picture.fillStyle = ramp;
        // The extra pixel on each side also reaches the partly covered pixels at fractional box
        // edges.
        picture.fillRect(box.x - 1, box.y - 1, box.width + 2, box.height + 2);
      });
    } else {
      const [start, end] = [middleOf(strip(0, 0)), middleOf(strip(length, length))];
      // Shares are parts of the whole way across the box. At progress 0.25 the coming picture is
      // shifted by -0.75 and the leaving one by 0.25, so they stay edge to edge. A reveal moves
      // neither.
      const moved = (share: number) =>
        isPush ? { x: (end.x - start.x) * share, y: (end.y - start.y) * share } : undefined;
      context.save();
      // The two overlap by a pixel, so that no seam shows between them.
      clipTo(context, strip(0, edge + 1));
      paintComing(context, moved(progress - 1));
      context.restore();
      context.save();
      clipTo(context, strip(edge, length));
      paintLeaving(context, moved(progress));
      context.restore();
    }
    if (wipe.edgeLine && progress > 0 && isChanging) {
      // The middle of the ramp; without a feather this is the dividing edge itself.
      const at = progress * (length + feather) - feather / 2;
      drawEdge(context, wipe, (lineWidth) => strip(at - lineWidth / 2, at + lineWidth / 2));
    }
    context.restore();

    // Parts half a pixel thin or less are left out, so at rest only the picture in view is
    // reported.
    const place = (slot: number, part: Box) => {
      const { x: cx, y: cy } = middleOf(part);
      return part.width > 0.5 && part.height > 0.5
        ? [{ slot, cx, cy, width: part.width, height: part.height }]
        : [];
    };
    return [...place(coming, strip(0, edge)), ...place(leaving, strip(edge, length))];
  };
  return { draw: drawWipe01, release: layer.release };
};

type Edge = Pick<ReturnType<typeof readWipe>, "edgeWidth" | "edgeOpacity" | "edgeColor">;

/**
 * The caller turns the line width into a box, since only it knows the direction and the position
 * of the edge.
 */
function drawEdge(context: Context2D, edge: Edge, lineOf: (width: number) => Box): void {
  const { x, y, width, height } = lineOf(Math.max(0, edge.edgeWidth));
  context.save();
  context.globalAlpha *= clamp(edge.edgeOpacity, 0, 100) / 100;
  context.fillStyle = "#ffffff";
  // One that is no colour leaves it white.
  context.fillStyle = edge.edgeColor;
  context.fillRect(x, y, width, height);
  context.restore();
}

/** The film in a slot begins anew each time its picture comes in. */
export function wipe01SlotTime(params: TemplateParams, slot: number, time: number, slots: number): number {
  const { count, period, videoLoop } = readWipe(params);
  // Where the last picture is also the first one it stays in view, and its film goes on.
  const isShownTwice = count > slots && (count - 1) % slots === 0;
  if (!videoLoop || count < 3 || slots < 2 || isShownTwice) return time;
  // Position p comes in during the change before it, and position 0 during the last change of the
  // round. With 5 positions, 3 slots and a period of 1, slot 0 holds positions 0 and 3, which
  // start at 4 and 2.
  const starts = Array.from({ length: count }, (_, position) => position)
    .filter((position) => position % slots === slot)
    .map((position) => ((position + count - 1) % count) * period);
  return elapsedSinceLatestAnchor(time, count * period, starts);
}
