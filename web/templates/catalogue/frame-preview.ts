/*
 * Turns a frame into a preview that can be prepared, drawn at a given second and released. A frame
 * with a loader is opened as an offline scene, rendered to a canvas of its own and copied from
 * there; any other supplies its own drawing, which is wrapped here. Both ways scale the frame to
 * fit the target canvas and centre it. Loaded frames share one editor world, made on first use,
 * where their bundled pictures gather by id.
 */
import { OfflineScene } from "@canvas/offline";
import type { AssetRecord } from "@document/sources";
import { createEditorWorld, createInertStore, type EditorWorld } from "@document/world/core";
import type { DrawnFrame, ReadyFrame, StoredFrame } from "../presentation/ready-frame";
import type { TemplatePreview } from "./previews";

/** No project is open where the pictures are made, and a preview needs nothing of one. */
let source: EditorWorld | undefined;

/** Opens a frame that comes with layers of its own. It shows whole, with nothing around it. */
export const openFramePreview = (
  frame: ReadyFrame,
  photos: () => Promise<ImageBitmap[]>,
): Promise<TemplatePreview> => ("load" in frame ? openStored(frame) : openDrawn(frame, photos));

async function openDrawn(
  { width, height, preview }: DrawnFrame,
  photos: () => Promise<ImageBitmap[]>,
): Promise<TemplatePreview> {
  const opened = await preview(await photos());
  return {
    ...opened,
    draw(context, seconds) {
      const { canvas } = context;
      // The smaller ratio keeps the whole frame visible: 1080 × 1350 on a canvas of 288 × 384 gets
      // 0.267, so it is 360 high with 12 clear pixels above and below.
      const scale = Math.min(canvas.width / width, canvas.height / height);
      context.resetTransform();
      context.clearRect(0, 0, canvas.width, canvas.height);
      context.translate((canvas.width - width * scale) / 2, (canvas.height - height * scale) / 2);
      context.scale(scale, scale);
      context.save();
      context.beginPath();
      context.rect(0, 0, width, height);
      // Keeps layers that reach past the frame out of the clear margins; the restore below lifts
      // the clip again.
      context.clip();
      opened.draw(context, seconds);
      context.restore();
    },
  };
}

/** A picture that comes with the application, as if a project had it. */
const bundledPicture = (id: string, address: string): AssetRecord => ({
  ...{ id, hash: id, name: id, type: "IMAGE", mimeType: "image/jpeg", size: 0, lastModified: 0 },
  ...{ createdAt: "", folderId: null, generationId: null, generationKey: null },
  handle: {
    ...{ kind: "file", name: id },
    getFile: async () => new File([await (await fetch(address)).blob()], id, { type: "image/jpeg" }),
  },
});

async function openStored(frame: StoredFrame): Promise<TemplatePreview> {
  const { records, width, height } = await frame.load();
  const audio = new OfflineAudioContext(2, 1, 48_000);
  source ??= createEditorWorld("previews", audio as unknown as AudioContext, createInertStore());
  // A later frame that brings the same id replaces the earlier record, as the world outlives each
  // preview.
  for (const [id, address] of Object.entries(frame.files ?? {}))
    source.assets.set(id, bundledPicture(id, address));
  const canvas = new OffscreenCanvas(1, 1);
  const options = { mode: "offline-video", still: true, silent: true, audio, canvas } as const;
  const scene = await OfflineScene.open(source, { entity: { rows: records, frameRate: 30 }, ...options });
  const { still, seconds } = frame;
  // Time runs round the loop: in one of 9 s, 10.5 becomes 1.5. Without a length it stays 0, since
  // a remainder by zero is NaN.
  const wrap = (time: number) => (seconds ? time % seconds : 0);
  return {
    ...{ loopSec: seconds, still },
    prepare: (time) => scene.step(wrap(time)),
    draw(context, time) {
      const scale = Math.min(context.canvas.width / width, context.canvas.height / height);
      const [across, down] = [Math.round(width * scale), Math.round(height * scale)];
      // Setting a canvas's size clears it even when the number is the same, so it is set only on
      // change.
      if (canvas.width !== across) canvas.width = across;
      if (canvas.height !== down) canvas.height = down;
      scene.frame(0, 0, scale);
      scene.lay(wrap(time));
      scene.draw(false);
      context.resetTransform();
      context.clearRect(0, 0, context.canvas.width, context.canvas.height);
      context.drawImage(canvas, (context.canvas.width - across) / 2, (context.canvas.height - down) / 2);
    },
    release: () => scene.dispose(),
  };
}
