/*
 * Renders a ready-made frame offline and copies it, scaled to fit and centred, onto a caller's
 * canvas. Each preview has its own scene and canvas, while all share one world, made at the first
 * call. A caller awaits `prepare` for a time before it draws that time, and calls `release` at the
 * end.
 */
import { OfflineScene } from "@engine/render/offline";
import { createEditorWorld, createInertStore, type EditorWorld } from "@engine/world/core";
import type { ReadyFrame } from "@templates/presentation/ready-frame";
import type { TemplatePreview } from "./previews";

/** No project is open where the pictures are made, and a preview needs nothing of one. */
let source: EditorWorld | undefined;

/** Opens a frame that comes with layers of its own. It shows whole, with nothing around it. */
export async function openFramePreview(frame: ReadyFrame): Promise<TemplatePreview> {
  const { records, width, height } = await frame.load();
  const audio = new OfflineAudioContext(2, 1, 48_000);
  // Nothing is awaited between the test and the assignment, so previews opened at once still share
  // one world.
  source ??= createEditorWorld("previews", audio as unknown as AudioContext, createInertStore());
  const canvas = new OffscreenCanvas(1, 1);
  const options = { mode: "offline-video", still: true, silent: true, audio, canvas } as const;
  const scene = await OfflineScene.open(source, { entity: { rows: records, frameRate: 30 }, ...options });
  const { still, seconds } = frame;
  // Time repeats with the loop: with 4 seconds, 9.5 becomes 1.5. A frame without a length stays at
  // 0. `prepare` and `draw` both go through this, so they mean the same moment.
  const wrap = (time: number) => (seconds ? time % seconds : 0);
  return {
    ...{ loopSec: seconds, still },
    prepare: (time) => scene.step(wrap(time)),
    draw(context, time) {
      // The smaller ratio lets the whole frame fit. A 1080 × 1920 frame on a 300 × 400 canvas gets
      // scale 0.208, so it is drawn 225 × 400 with 37.5 left free on each side.
      const scale = Math.min(context.canvas.width / width, context.canvas.height / height);
      const [across, down] = [Math.round(width * scale), Math.round(height * scale)];
      // Setting a canvas size clears the canvas even when the number is the same, so it is set
      // only on a change.
      if (canvas.width !== across) canvas.width = across;
      if (canvas.height !== down) canvas.height = down;
      scene.frame(0, 0, scale);
      scene.lay(wrap(time));
      scene.draw(false);
      // Clearing and centring count in canvas pixels, whatever transform the caller left behind.
      context.resetTransform();
      context.clearRect(0, 0, context.canvas.width, context.canvas.height);
      context.drawImage(canvas, (context.canvas.width - across) / 2, (context.canvas.height - down) / 2);
    },
    // Ends this scene only; the shared world stays for the next preview.
    release: () => scene.dispose(),
  };
}
