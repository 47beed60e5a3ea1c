import { clamp } from "@engine/basics";
import type { PictureSize } from "../../draw/cards";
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

/** Covers a frame while its device is on its way, and fades once it is there. */
export function createLoadingCover(repaint: () => void) {
  const since = performance.now();
  let shown = 0;
  let share = FIRST_SHARE;
  let best = { progress: -1, at: since };
  let leaving: { at: number; from: number } | null = null;
  let isDone = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const again = () => {
    clearTimeout(timer);
    timer = setTimeout(repaint, leaving ? 0 : STEP_MS);
  };

  return {
    paint(context: Context2D, { width, height }: PictureSize, state: State, progress: number | null): void {
      if (isDone) return;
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
      shown = now;
      context.save();
      context.globalAlpha *= opacity * opacity * (3 - 2 * opacity);
      context.fillStyle = "#111111";
      context.fillRect(0, 0, width, height);
      const glow = context.createRadialGradient(
        width / 2,
        height / 2,
        0,
        width / 2,
        height / 2,
        Math.min(width, height) * 0.6,
      );
      glow.addColorStop(0, "rgba(255, 255, 255, 0.10)");
      glow.addColorStop(1, "rgba(255, 255, 255, 0)");
      context.fillStyle = glow;
      context.fillRect(0, 0, width, height);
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
