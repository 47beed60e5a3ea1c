import type { FilterType } from "@canvas/edit/filters";
import { EffectType } from "@document/world/core";
import { FILTER_BLUR } from "@picture/paint";
import type { EffectSubject } from "../catalogue";
import { nativeFilterCss } from "./filter-css";
import { createPreviewLoop, drawCovering, fitToScreen, type Preview, showsAlready } from "./loop";
import { captureSubjectOnce } from "./subject";

const INTERVAL_MS = 80;
const STRIPE_PX = 12;
const STRIPES = ["#f2f2f2", "#3b3b3b"];

interface FilterPreview extends Preview {
  type: FilterType;
  subject: EffectSubject;
}

const usePreview = createPreviewLoop<FilterPreview>((preview) => {
  const { canvas, subject, type } = preview;
  const place = fitToScreen(canvas);
  if (!place) return;
  const { ctx, ratio } = place;
  const picture = captureSubjectOnce(subject);
  if (showsAlready(preview, picture?.takenAt)) return;
  ctx.clearRect(0, 0, canvas.width, canvas.height);
  if (!picture) return;
  if (type === EffectType.BACKGROUND_BLUR) drawBlurredStripes(ctx, ratio);
  else ctx.filter = nativeFilterCss(type);
  drawCovering(ctx, picture.canvas);
  ctx.filter = "none";
}, INTERVAL_MS);

/** What a layer blurs behind itself is not in its own picture. */
function drawBlurredStripes(ctx: CanvasRenderingContext2D, ratio: number): void {
  const stripe = STRIPE_PX * ratio;
  ctx.filter = `blur(${8 * FILTER_BLUR * ratio}px)`;
  for (let at = 0, x = -2 * stripe; x < ctx.canvas.width + stripe; at++, x += stripe) {
    ctx.fillStyle = STRIPES[at % 2];
    ctx.fillRect(x, 0, stripe, ctx.canvas.height);
  }
  ctx.filter = "none";
}

/** A filter as it would be on the layer. */
export function NativeFilterPreview(props: { type: FilterType; subject: EffectSubject; class?: string }) {
  let canvas!: HTMLCanvasElement;
  usePreview(() => ({ canvas, isVisible: false, type: props.type, subject: props.subject }));
  return <canvas ref={canvas} class={props.class} />;
}
