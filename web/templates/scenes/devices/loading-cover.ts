import { clamp } from "@ground/basics";
import type { TemplateFrame } from "../../draw/cards";
import { coverCropRect } from "../../draw/paint";
import type { Context2D } from "../../draw/shadow";
import type { MockupParams } from "../../families/mockup01/params";

/** How the cover looks, and how long it takes. */
const MOCKUP_COVER = {
  /** Of the still behind it, in pixels. */
  side: 600,
  ground: "#111111",
  blur: "blur(18px) saturate(1.05)",
  veil: "rgba(0, 0, 0, 0.28)",
  /** Of the frame's shorter side, and of the bar's width. */
  barWidth: 148 / 600,
  barHeight: 3 / 148,
  barGround: "rgba(255, 255, 255, 0.25)",
  /** Whoever waits longer without any progress sees the frame as it is. */
  giveUpMs: 15_000,
  fillMs: 160,
  fadeMs: 260,
};
/** Nothing shows for what is there at once. */
const PATIENCE_MS = 40;
const STEP_MS = 50;
const FIRST_SHARE = 0.04;

type State = "loading" | "ready" | "failed";

/** A still from which one sees what is coming, but not more. */
async function blurredCoverBackdrop(address: string): Promise<OffscreenCanvas> {
  const still = await createImageBitmap(await (await fetch(address)).blob());
  const scale = MOCKUP_COVER.side / Math.min(still.width, still.height);
  const canvas = new OffscreenCanvas(Math.round(still.width * scale), Math.round(still.height * scale));
  const context = canvas.getContext("2d")!;
  context.fillStyle = MOCKUP_COVER.ground;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.filter = MOCKUP_COVER.blur;
  context.drawImage(still, 0, 0, canvas.width, canvas.height);
  still.close();
  context.filter = "none";
  context.fillStyle = MOCKUP_COVER.veil;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

function paintPlain(context: Context2D, width: number, height: number): void {
  context.fillStyle = MOCKUP_COVER.ground;
  context.fillRect(0, 0, width, height);
  const [x, y] = [width / 2, height / 2];
  const glow = context.createRadialGradient(x, y, 0, x, y, Math.min(width, height) * 0.6);
  glow.addColorStop(0, "rgba(255, 255, 255, 0.10)");
  glow.addColorStop(1, "rgba(255, 255, 255, 0)");
  context.fillStyle = glow;
  context.fillRect(0, 0, width, height);
}

/** Covers a frame while its device is on its way, and fades once it is there. */
export function createLoadingCover(repaint: () => void, stillOf: (params: MockupParams) => string | null) {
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
      if (!leaving && (state !== "loading" || now - best.at > MOCKUP_COVER.giveUpMs)) {
        // What was never covered needs no fading.
        if (!shown) {
          isDone = true;
          return;
        }
        leaving = { at: now, from: share };
      }
      const waited = now - since;
      if (leaving)
        share = leaving.from + (1 - leaving.from) * clamp((now - leaving.at) / MOCKUP_COVER.fillMs, 0, 1);
      else {
        // Without knowing how much is left it creeps.
        const wanted =
          progress === null ? Math.min(0.9, 1 - Math.exp(-waited / 1400)) : 0.04 + 0.86 * progress;
        share = Math.max(
          share,
          share + (wanted - share) * Math.min(1, (now - (shown || now)) / MOCKUP_COVER.fillMs),
        );
      }
      const opacity = leaving ? 1 - (now - leaving.at) / MOCKUP_COVER.fadeMs : 1;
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
      const bar = { width: Math.min(width, height) * MOCKUP_COVER.barWidth, height: 0 };
      bar.height = Math.max(2, bar.width * MOCKUP_COVER.barHeight);
      const [x, y] = [(width - bar.width) / 2, (height - bar.height) / 2];
      for (const [colour, filled] of [
        [MOCKUP_COVER.barGround, 1],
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
