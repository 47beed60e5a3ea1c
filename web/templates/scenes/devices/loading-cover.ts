import { clamp } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import type { TemplateFrame } from "../../draw/cards";
import { coverCropRect } from "../../draw/paint";
import type { Context2D } from "../../draw/shadow";

/** Nothing shows for what is there at once. */
const PATIENCE_MS = 40;
/** Whoever waits longer without any progress sees the frame as it is. */
const GIVE_UP_MS = 15_000;
const FILL_MS = 160;
const FADE_MS = 260;
const STEP_MS = 50;
const FIRST_SHARE = 0.04;

type State = "loading" | "ready" | "failed";

const BACKDROP_SIDE = 600;

/** A still from which one sees what is coming, but not more. */
async function blurredCoverBackdrop(address: string): Promise<OffscreenCanvas> {
  const still = await createImageBitmap(await (await fetch(address)).blob());
  const scale = BACKDROP_SIDE / Math.min(still.width, still.height);
  const canvas = new OffscreenCanvas(Math.round(still.width * scale), Math.round(still.height * scale));
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#111111";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.filter = "blur(18px) saturate(1.05)";
  context.drawImage(still, 0, 0, canvas.width, canvas.height);
  still.close();
  context.filter = "none";
  context.fillStyle = "rgba(0, 0, 0, 0.28)";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

function paintPlain(context: Context2D, width: number, height: number): void {
  context.fillStyle = "#111111";
  context.fillRect(0, 0, width, height);
  const [x, y] = [width / 2, height / 2];
  const glow = context.createRadialGradient(x, y, 0, x, y, Math.min(width, height) * 0.6);
  glow.addColorStop(0, "rgba(255, 255, 255, 0.10)");
  glow.addColorStop(1, "rgba(255, 255, 255, 0)");
  context.fillStyle = glow;
  context.fillRect(0, 0, width, height);
}

/** Covers a frame while its device is on its way, and fades once it is there. */
export function createLoadingCover(repaint: () => void, stillOf: (params: TemplateParams) => string | null) {
  const since = performance.now();
  let shown = 0;
  let share = FIRST_SHARE;
  let best = { progress: -1, at: since };
  let leaving: { at: number; from: number } | null = null;
  let isDone = false;
  let isAsked = false;
  let backdrop: OffscreenCanvas | null = null;
  /** Without one the ground stays plain. */
  const ask = (address: string | null) => {
    isAsked = true;
    if (address) blurredCoverBackdrop(address).then((made) => (backdrop = made), console.warn);
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const again = () => {
    clearTimeout(timer);
    timer = setTimeout(repaint, leaving ? 0 : STEP_MS);
  };

  return {
    paint(context: Context2D, frame: TemplateFrame, state: State, progress: number | null): void {
      if (isDone) return;
      const { width, height } = frame;
      const now = performance.now();
      if (progress !== null && progress > best.progress) best = { progress, at: now };
      if (!leaving && (state !== "loading" || now - best.at > GIVE_UP_MS)) {
        // What was never covered needs no fading.
        if (!shown) {
          isDone = true;
          return;
        }
        leaving = { at: now, from: share };
      }
      const waited = now - since;
      if (leaving) share = leaving.from + (1 - leaving.from) * clamp((now - leaving.at) / FILL_MS, 0, 1);
      else {
        // Without knowing how much is left it creeps.
        const wanted =
          progress === null ? Math.min(0.9, 1 - Math.exp(-waited / 1400)) : 0.04 + 0.86 * progress;
        share = Math.max(share, share + (wanted - share) * Math.min(1, (now - (shown || now)) / FILL_MS));
      }
      const opacity = leaving ? 1 - (now - leaving.at) / FADE_MS : 1;
      if (opacity <= 0) {
        isDone = true;
        return;
      }
      again();
      if (waited < PATIENCE_MS) return;
      if (!isAsked) ask(stillOf(frame.params));
      shown = now;
      context.save();
      context.globalAlpha *= opacity * opacity * (3 - 2 * opacity);
      if (backdrop) {
        const { x, y, width: across, height: down } = coverCropRect(backdrop, width / height);
        context.drawImage(backdrop, x, y, across, down, 0, 0, width, height);
      } else paintPlain(context, width, height);
      const bar = { width: (Math.min(width, height) * 148) / 600, height: 0 };
      bar.height = Math.max(2, (bar.width * 3) / 148);
      const [x, y] = [(width - bar.width) / 2, (height - bar.height) / 2];
      for (const [colour, filled] of [
        ["rgba(255, 255, 255, 0.25)", 1],
        ["#ffffff", Math.max(bar.height / bar.width, share)],
      ] as const) {
        context.fillStyle = colour;
        context.beginPath();
        context.roundRect(x, y, bar.width * filled, bar.height, bar.height / 2);
        context.fill();
      }
      context.restore();
    },
    release: () => clearTimeout(timer),
  };
}
