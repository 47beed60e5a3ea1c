/*
 * Runs a render in a worker of its own and gives the page the finished file. The document is
 * posted to the worker, which answers with progress and then with a result or an error; the film
 * itself is read from the device's storage, not sent. One id ties together the request, its
 * answers and the stored file. The worker ends with each call, and a failed or cancelled one also
 * deletes its output.
 */
import { clamp } from "@ground/basics";
import type { RecordingEdit } from "@templates/families/recording/edit";
import { deleteTakeOutput, readTakeOutput } from "../takes/files";
import { type RenderAnswer, RenderError, type RenderedTake, type TakeCodec } from "./job";

/**
 * So long a cancelled worker may take to answer before the page stops waiting for it.
 */
const CANCEL_MS = 1500;

export interface RenderedFile {
  id: string;
  file: File;
  width: number;
  height: number;
  durationMs: number;
  codec: TakeCodec;
  /** Removes the film from this device; the file can't be read any more. */
  dispose(): Promise<void>;
}

/**
 * Looks only whether the interfaces exist. Whether a size or codec works is found out during the
 * render.
 */
export const isRenderSupported = (): boolean =>
  [globalThis.Worker, globalThis.VideoEncoder, globalThis.VideoDecoder, globalThis.OffscreenCanvas].every(
    Boolean,
  );

/** Has a worker make the film, and reads it back. */
export async function renderTake(
  document: RecordingEdit,
  source: Blob,
  options: {
    signal: AbortSignal;
    onProgress?(fraction: number): void;
    background?: Blob | null;
    mostBytes?: number;
  },
): Promise<RenderedFile> {
  const { signal, onProgress, background = null, mostBytes } = options;
  if (!isRenderSupported()) {
    throw new RenderError(
      "unsupported",
      "This browser cannot render video. Use Chrome, or Velk for desktop.",
    );
  }
  const cancelled = () => new RenderError("cancelled", "Rendering was canceled.");
  if (signal.aborted) throw cancelled();
  // 32 hexadecimal digits, without the dashes.
  const id = crypto.randomUUID().replaceAll("-", "");
  const extension = document.output.format;
  const worker = new Worker(new URL("./take-render.worker.ts", import.meta.url), {
    type: "module",
    name: "velk-recorder",
  });
  let patience: ReturnType<typeof setTimeout> | undefined;
  try {
    const film = await new Promise<RenderedTake>((done, failed) => {
      worker.onmessage = ({ data }: MessageEvent<RenderAnswer>) => {
        if (data.id !== id) return;
        if (data.type === "progress") onProgress?.(clamp(data.fraction, 0, 1));
        else if (data.type === "done") done(data);
        else failed(new RenderError(data.code, data.message));
      };
      worker.onerror = ({ message }) =>
        failed(new RenderError("failed", message || "The render worker crashed."));
      // The worker is asked to stop and may clean up. If it hasn't answered after 1500 ms, the
      // promise fails anyway; whichever comes first counts.
      signal.addEventListener(
        "abort",
        () => {
          worker.postMessage({ type: "cancel", id });
          patience = setTimeout(() => failed(cancelled()), CANCEL_MS);
        },
        { once: true },
      );
      // A copy: what a page's state holds can't be sent.
      const plain = JSON.parse(JSON.stringify(document)) as RecordingEdit;
      worker.postMessage({ type: "render", id, document: plain, file: source, background, mostBytes });
    });
    // The film may be done just as the signal is aborted. It is then given up, and deleted below.
    if (signal.aborted) throw cancelled();
    const file = await readTakeOutput(id, film.extension, film.mimeType, film.name);
    if (!file) throw new RenderError("storage", "The rendered video could not be read back.");
    const { width, height, durationMs, codec } = film;
    const dispose = () => deleteTakeOutput(id, extension);
    return { id, file, width, height, durationMs, codec, dispose };
  } catch (error) {
    // Stopped before the file is deleted, so that it can't go on writing to it.
    worker.terminate();
    await deleteTakeOutput(id, extension);
    // After an abort the caller hears of a cancel, whatever the worker failed with.
    throw signal.aborted ? cancelled() : error;
  } finally {
    // Otherwise the timer would run on after the worker has answered a cancel.
    clearTimeout(patience);
    worker.terminate();
  }
}
