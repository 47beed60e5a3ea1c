/*
 * Plays presets in small canvases, in an endless loop of move and pause. Mounted previews register
 * in one set, and a single animation frame loop draws those in sight with the same elapsed time.
 * For each frame drawPreview turns that time into progress, fits the motion to the card and draws
 * either the real layer or a sample text.
 */
import { resolveEasing } from "@document/keyframes";
import {
  DEFAULT_ANIMATION_EASING,
  type TextAnimationPreset,
  type TransformChannels,
  toTransformMotion,
} from "@document/text-animator";
import { type EditorWorld, TextAnimatorBasis, TextAnimatorOrigin, TextMotion } from "@document/world/core";
import { onCleanup, onMount } from "solid-js";
import { drawLayerPresetPreview } from "./sample-layer";
import { drawSampleText, sampleLines } from "./sample-text";

const PLAY_MS = 1200;
const PAUSE_MS = 700;
const FPS = 60;
const MAX_PIXEL_RATIO = 2;

export type PreviewSubject =
  { kind: "text"; chars?: string } | { kind: "layer"; world: EditorWorld; layer: number };

interface Preview {
  canvas: HTMLCanvasElement;
  preset: TextAnimationPreset;
  phase: "in" | "out";
  subject: PreviewSubject;
  isVisible: boolean;
}

// All previews of the page run on one clock, so that equal ones stay in step.
const previews = new Set<Preview>();
/**
 * Set by the first frame and kept from then on, so a preview mounted later joins the running
 * cycle.
 */
let epoch: number | undefined;
let isRunning = false;

function drawPreviews(now: number): void {
  epoch ??= now;
  for (const preview of previews) if (preview.isVisible) drawPreview(preview, now - epoch);
  // The loop ends when the last preview is gone. The flag tells the next mount to start it again,
  // and keeps a second loop from starting beside it.
  isRunning = previews.size > 0;
  if (isRunning) requestAnimationFrame(drawPreviews);
}

/** A preset as it plays, over and over. */
export function AnimationPresetPreview(props: {
  preset: TextAnimationPreset;
  phase: "in" | "out";
  subject?: PreviewSubject;
  class?: string;
}) {
  let canvas!: HTMLCanvasElement;
  onMount(() => {
    // A copy of the props at mount: later changes of them are not followed.
    const preview: Preview = {
      canvas,
      preset: props.preset,
      phase: props.phase,
      subject: props.subject ?? { kind: "text" },
      isVisible: false,
    };
    const sight = new IntersectionObserver((entries) => {
      // Several changes can arrive in one batch; the last is the current state.
      preview.isVisible = entries.at(-1)!.isIntersecting;
    });
    sight.observe(canvas);
    previews.add(preview);
    if (!isRunning) requestAnimationFrame(drawPreviews);
    isRunning = true;
    onCleanup(() => {
      previews.delete(preview);
      sight.disconnect();
    });
  });
  return <canvas ref={canvas} class={props.class} />;
}

const keepWithin = (value: number, most: number) => Math.min(most, Math.max(-most, value));

/** Ways are as long as layers are large; on a card they must stay in sight. */
function fitToCard(preset: TextAnimationPreset, width: number, height: number) {
  // On a card 120 px wide, an x of 300 becomes 26.4 and -300 becomes -26.4. Presets that are no
  // transform pass unchanged.
  const transform = toTransformMotion(preset);
  if (!transform) return preset;
  const { x, y, blur } = transform.channels;
  const channels: TransformChannels = {
    ...transform.channels,
    x: keepWithin(x, 0.22 * width),
    y: keepWithin(y, (preset.motion === TextMotion.RISE_SOFT ? 0.2 : 0.28) * height),
    blur: Math.min(8, blur),
  };
  return { ...preset, motion: transform.motion, channels };
}

/** How many units move one after another in the sample. */
function sampleUnits({ motion, basis }: TextAnimationPreset, lines: string[][]): number {
  // A counter moves digit by digit: a first word of "1,250" gives 4 units, and one without digits
  // still gives 1.
  if (motion === TextMotion.COUNTER) return Math.max(1, lines[0][0].replace(/\D/g, "").length);
  if (basis === TextAnimatorBasis.CHAR) return 4;
  return basis === TextAnimatorBasis.LAYER ? 1 : 2;
}

function drawPreview({ canvas, preset, phase, subject }: Preview, elapsedMs: number): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  const ctx = width && height ? canvas.getContext("2d") : null;
  if (!ctx) return;
  const ratio = Math.min(MAX_PIXEL_RATIO, window.devicePixelRatio || 1);
  const [columns, rows] = [Math.round(width * ratio), Math.round(height * ratio)];
  // Setting the size clears a canvas and resets its context even if the number is the same, so it
  // is done on a change only.
  if (canvas.width !== columns) canvas.width = columns;
  if (canvas.height !== rows) canvas.height = rows;
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
  ctx.clearRect(0, 0, width, height);

  const lines = sampleLines(preset, subject.kind === "text" ? subject.chars : undefined);
  // Later units need extra time: 4 characters with a delay of 0.1 take 1200 + 300 = 1500 ms, and
  // the cycle with its pause 2200 ms. At 750 ms the share is 0.5; from 1500 ms on it rests at 1,
  // which for "out" is a progress of 0.
  const playMs = PLAY_MS + Math.max(0, preset.delay) * 1000 * (sampleUnits(preset, lines) - 1);
  const share = Math.min(1, (elapsedMs % (playMs + PAUSE_MS)) / playMs);
  const progress = phase === "in" ? share : 1 - share;
  const ease = resolveEasing(preset.easing ?? DEFAULT_ANIMATION_EASING);
  const color = getComputedStyle(canvas).color || "#fff";
  const animator = fitToCard(preset, width, height);
  ctx.save();
  ctx.fillStyle = color;
  // A layer gets progress that is already eased. The sample text gets plain progress and the curve
  // separately.
  if (subject.kind === "layer") {
    drawLayerPresetPreview(ctx, subject.world, subject.layer, animator, ease(progress), width, height, color);
  } else {
    const record = {
      ...animator,
      origin: preset.origin ?? TextAnimatorOrigin.CENTER,
      progress,
      ease,
      spanFrames: (playMs / 1000) * FPS,
      fps: FPS,
    };
    drawSampleText(ctx, record, lines, width, height);
  }
  ctx.restore();
}
