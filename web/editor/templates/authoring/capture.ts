/*
 * Renders a preset's poster as a JPEG and its loop as a WebM film, and sends the result to the
 * template service. Both captures open a stage of their own: a separate world with one scene,
 * filled by an HTML layer that copies the preset's preview from a canvas. The renderer asks that
 * layer for a moment, the preview is drawn for it, and the finished file is uploaded. When the
 * upload is refused the file is downloaded instead, and the caller gets null as for other
 * failures. The preview is released on each way out.
 */
import { createScene } from "@canvas/tools";
import {
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { exportSceneVideo } from "@export/offline";
import { renderStill } from "@export/stills";
import { downloadFile } from "@ground/desktop";
import { notices } from "@ground/page";
import { entryOfArrival } from "@templates/catalogue";
import type { ReelParams } from "@templates/catalogue/arrived-reel";
import { openPreview, PREVIEW_FRAME } from "@templates/catalogue/previews";
import { type PresetEntry, templateServiceError, uploadTemplatePoster, uploadTemplateThumb } from "./service";

/** Lines of the pictures that lists show. */
const POSTER_LINES = 768;
const POSTER_QUALITY = 85;
const FILM_LINES = 640;
const FILM_BITRATE = 1_200_000;
const SHORTEST_SECONDS = 2;
/**
 * This limit wins over whole loops: a loop of 45 seconds is cut at 30.
 */
const LONGEST_SECONDS = 30;

/** How long a film is that begins anew without a jump: whole loops, unless one is very long. */
export function captureLoopSeconds(loopSec: number): number {
  // A loop of 0.75 seconds needs ceil(2 / 0.75) = 3 rounds and gives 2.25 seconds; one of 5
  // seconds runs once. Without a loop the product is 0, and the lower bound of 1/30 second
  // applies.
  const loops = loopSec > 0 ? Math.ceil(SHORTEST_SECONDS / loopSec) : 1;
  return Math.min(LONGEST_SECONDS, Math.max(loops * loopSec, 1 / 30));
}

/** A reel stands on its own colour where the picture has another shape. */
function groundOf({ params }: PresetEntry): number {
  // Settings of other families have no rows, so they end at 0, as does a reel without a solid fill
  // directly on its root.
  const { root, rows = [] } = params as Partial<ReelParams>;
  const fill = rows.find(({ ChildOf, Paint }) => ChildOf === root && Paint === PaintKind.SOLID);
  return typeof fill?.Color === "number" ? fill.Color : 0;
}

/**
 * Opens a preset as lists show it, alone in a project that nothing is stored of: the one that is worked in stays as it
 * is, whatever happens meanwhile.
 */
async function openStage(entry: PresetEntry, lines: number) {
  // Leaves out the earlier poster and film, so the new capture can't be made from an old one.
  const listed = entryOfArrival({ ...entry, poster: undefined, thumb: undefined, shelf: "" });
  if (!listed) throw new Error("This version can’t show such a template.");
  const preview = await openPreview(listed);
  const canvas = new OffscreenCanvas((lines * PREVIEW_FRAME.width) / PREVIEW_FRAME.height, lines);
  // An offline context gives the world its audio without opening an output device. It is never
  // asked to render here, so one sample is enough.
  const audio = new OfflineAudioContext(2, 1, 48_000) as unknown as AudioContext;
  const world = createEditorWorld("preset", audio, createInertStore());
  const scene = createScene(world, { x: 0, y: 0, ...PREVIEW_FRAME, name: entry.name });
  const { Cache, Color, HtmlHost, Paint, Trim } = world.components;
  // Colours the scene's own first fill, which shows wherever the preview above it leaves the
  // picture open.
  setComponent(world, Cache.fills[scene]![0]!, Color, groundOf(entry));
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.HTML);
  attachComponent(world, fill, HtmlHost);
  appendChild(world, fill, scene);
  HtmlHost[fill] = {
    isOnlyOne: true,
    // Preparing and drawing happen here, because draw below can't wait: it only copies what the
    // canvas holds by then.
    async whenReady(seconds: number) {
      await preview.prepare(seconds);
      preview.draw(canvas.getContext("2d")!, seconds);
    },
    draw: (context: CanvasRenderingContext2D, width: number, height: number) =>
      context.drawImage(canvas, 0, 0, width, height),
  };
  // Rounds to whole frames and keeps at least one, so a very short loop doesn't make an empty
  // scene.
  const setLength = (seconds: number) =>
    setComponent(world, scene, Trim, { start: 0, end: Math.max(1, Math.round(seconds * world.frameRate)) });
  return { world, scene, preview, setLength };
}

const kilobytes = ({ size }: Blob) => Math.round(size / 1024);

/** Keeps what couldn't be sent on the person's own device. */
async function saveToDisk(title: string, file: Blob, name: string): Promise<null> {
  // The download comes before the notice, so the notice is shown only when there is a file to
  // speak of.
  await downloadFile(file, name);
  notices.warning(
    title,
    `Couldn’t attach it (${templateServiceError() || "unknown"}) — ${name} downloaded instead.`,
  );
  return null;
}

const explain = (error: unknown) => (error instanceof Error && error.message) || "Unknown render error";

/** Makes the picture of a preset at a second of its loop, and sends it. Null when that failed, which is said. */
export async function capturePresetPoster(entry: PresetEntry, seconds: number) {
  try {
    const { world, scene, preview, setLength } = await openStage(entry, POSTER_LINES);
    try {
      // Second 7.5 of a 3-second loop is second 1.5, which at 30 frames a second is frame 45. A
      // preset without a loop gives frame 0 for any second.
      const frame = Math.round((preview.loopSec ? seconds % preview.loopSec : 0) * world.frameRate);
      // One second beyond the wanted frame, so that it lies inside the scene and not on its end.
      setLength(frame / world.frameRate + 1);
      const settings = { format: "jpg", quality: POSTER_QUALITY, scale: 1, transparent: false } as const;
      const { blob } = await renderStill(world, scene, settings, { resolution: POSTER_LINES, frame });
      const sent = await uploadTemplatePoster(entry.slug, blob);
      // Awaited inside the try, so that a failing download is also told as a failed capture.
      if (!sent) return await saveToDisk("Poster saved to disk", blob, `${entry.slug}.jpg`);
      return { ...sent, kb: kilobytes(blob) };
    } finally {
      preview.release();
    }
  } catch (error) {
    notices.error("Poster capture failed", explain(error));
    return null;
  }
}

/** The same with a film of its loop. */
export async function capturePresetVideo(
  entry: PresetEntry,
  onProgress: (share: number) => void,
  signal: AbortSignal,
) {
  try {
    const { world, scene, preview, setLength } = await openStage(entry, FILM_LINES);
    try {
      const durSec = captureLoopSeconds(preview.loopSec);
      setLength(durSec);
      const job = await exportSceneVideo(world, {
        ...{ scene, format: "webm", audio: { enabled: false } },
        video: { codec: "vp9", resolution: FILM_LINES, bitrate: FILM_BITRATE, exactBitrate: true, fps: 30 },
        onProgress: ({ progress, total }) => onProgress(progress / total),
        signal,
      });
      signal.addEventListener("abort", job.cancel);
      const result = await job.render();
      // Thrown so that a failed render takes the same way to a notice as a failed stage or
      // download.
      if (result.type === "error") throw result.error;
      if (result.type === "canceled") return null;
      const film = result.data as Blob;
      const sent = await uploadTemplateThumb(entry.slug, film, durSec);
      if (!sent) return await saveToDisk("Video saved to disk", film, `${entry.slug}.webm`);
      return { ...sent, durSec, kb: kilobytes(film) };
    } finally {
      preview.release();
    }
  } catch (error) {
    // Stopping can also surface as an error from whichever step was under way. The person asked
    // for it, so nothing is said.
    if (signal.aborted) return null;
    notices.error("Video capture failed", explain(error));
    return null;
  }
}
