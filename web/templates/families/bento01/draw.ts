/*
 * Paints one frame of a bento and answers where its solid blocks lie. Blocks come from the timed
 * arrangement or, while a drag preview is among the params, from that preview, towards which they
 * glide. The glide state belongs to one opened painter and lasts from frame to frame, so a drag
 * depends on wall clock time and repaints.
 */
import type { TemplateParams } from "@document/world/templates";
import { type Box, clamp } from "@ground/basics";
import { drawCovering, type SlotPicture } from "../../draw/paint";
import type { OpenPainter, TemplatePainter } from "../../draw/painter";
import { drawPlaceholder, isPlaceholderImage } from "../../draw/placeholders";
import { type Context2D, drawCardShadow } from "../../draw/shadow";
import { arrangeBento, type DrawnBlock, differenceOf, scaleRectAboutCentre } from "./arrange";
import { BENTO_DRAG, type BentoDragPreview } from "./drag";
import { readBento } from "./settings";
import { bentoPlaceRect, clampPlace, orderBentoBlocksByPlacement } from "./state";

const LIFTED = { scale: 1.03, shadow: 45 };
/** Each sixtieth of a second a block goes this part of its way. */
const BENTO_DRAG_GLIDE = 0.3;
const LEAST_MOVE = 0.5;

export const openBento: OpenPainter = ({ repaint }) => {
  /** Where blocks were last seen during a drag, and when. */
  let glide = { rects: new Map<string, Box>(), at: 0 };

  function dragged(params: TemplateParams, drag: BentoDragPreview, frame: { width: number; height: number }) {
    const state = readBento(params);
    const tracks = state.layouts[clamp(drag.layout, 0, state.layouts.length - 1)];
    const layout = { ...tracks, places: drag.places };
    const now = performance.now();
    // The share follows the time passed, so the glide is equally fast at other frame rates: one
    // sixtieth gives 0.3, two give 1 - 0.7² = 0.51. The cap of six keeps a long pause to about
    // 0.88.
    const share = 1 - (1 - BENTO_DRAG_GLIDE) ** clamp((now - glide.at) / (1000 / 60), 1, 6);
    const rects = new Map<string, Box>();
    let isMoving = false;
    for (const id of orderBentoBlocksByPlacement(layout, state.blocks)) {
      const target = bentoPlaceRect(clampPlace(drag.places[id]!, tracks), tracks, frame, state);
      const before = glide.rects.get(id);
      // The held block follows its given corner without a glide. Its rect is still remembered, so
      // once the lift is null it glides from there to its cell.
      if (drag.lift?.id === id) rects.set(id, { ...target, x: drag.lift.x, y: drag.lift.y });
      else if (!before || differenceOf(before, target) < LEAST_MOVE) rects.set(id, target);
      else {
        isMoving = true;
        const between = (key: keyof Box) => before[key] + (target[key] - before[key]) * share;
        rects.set(id, {
          x: between("x"),
          y: between("y"),
          width: between("width"),
          height: between("height"),
        });
      }
    }
    glide = { rects, at: now };
    // Steps under half a unit snap to the target above, so this chain of repaints comes to an end.
    if (isMoving) requestAnimationFrame(repaint);
    const held = drag.lift?.id;
    // Held goes last to be painted over the others; the sort is stable, so these keep their order.
    return [...rects]
      .map(([id, rect]): DrawnBlock => ({ id, rect, alpha: 1, isSolid: true }))
      .sort((a, b) => Number(a.id === held) - Number(b.id === held));
  }

  const drawBento01: TemplatePainter["draw"] = (context, { params, time, width, height }, pictures) => {
    const state = readBento(params);
    const drag = params[BENTO_DRAG] as BentoDragPreview | undefined;
    // Without this the next drag would start gliding from where the former one ended.
    if (!drag && glide.rects.size) glide = { rects: new Map(), at: 0 };
    const { blocks, isClipped } = drag
      ? { blocks: dragged(params, drag, { width, height }), isClipped: false }
      : arrangeBento(state, time, { width, height });
    // Pictures repeat when there are fewer than blocks: five blocks with three pictures get slots
    // 0, 1, 2, 0, 1. The least divisor of 1 avoids NaN when there are none.
    const slotOf = new Map(state.blocks.map(({ id }, at) => [id, at % Math.max(1, pictures.length)]));
    const held = drag?.lift?.id;
    const shown = blocks.map((block) =>
      block.id === held ? { ...block, rect: scaleRectAboutCentre(block.rect, LIFTED.scale) } : block,
    );

    context.save();
    if (isClipped) clipToBentoInner(context, width, height, state.margin);
    for (const { id, rect, alpha } of shown) {
      const picture = pictures[slotOf.get(id)!];
      if (!picture || alpha <= 0) continue;
      if (id === held) drawCardShadow(context, rect, state.cornerRadius, LIFTED.shadow);
      drawBentoBlock(context, picture, rect, state.cornerRadius, alpha);
    }
    context.restore();
    return shown
      .filter(({ isSolid, rect }) => isSolid && rect.width > 0 && rect.height > 0)
      .map(({ id, rect: { x, y, width: w, height: h } }) => ({
        slot: slotOf.get(id)!,
        cx: x + w / 2,
        cy: y + h / 2,
        width: w,
        height: h,
      }));
  };
  return { draw: drawBento01 };
};

function clipToBentoInner(context: Context2D, width: number, height: number, margin: number): void {
  // Each inset stops at half its side, so a margin of 80 on a width of 100 leaves a width of 0,
  // not -60.
  const [x, y] = [width, height].map((side) => clamp(margin, 0, side / 2));
  context.beginPath();
  context.rect(x, y, width - 2 * x, height - 2 * y);
  context.clip();
}

/** Numbers are at most half as high as their block. */
const NUMBER_SHARE = 0.5 * (1080 / 260);

function drawBentoBlock(
  context: Context2D,
  picture: SlotPicture,
  box: Box,
  radius: number,
  alpha: number,
): void {
  const { x, y, width, height } = box;
  // Written as a negation so that NaN sizes leave here too.
  if (!(width > 0 && height > 0)) return;
  context.save();
  // Multiplied, not set, so that an alpha already on the context still counts.
  context.globalAlpha *= Math.min(1, alpha);
  if (radius > 0) {
    context.beginPath();
    context.roundRect(x, y, width, height, Math.min(radius, width / 2, height / 2));
    context.clip();
  }
  if (isPlaceholderImage(picture))
    drawPlaceholder(context, picture, box, Math.min(width, height * NUMBER_SHARE) / picture.width);
  else drawCovering(context, picture, box);
  context.restore();
}
