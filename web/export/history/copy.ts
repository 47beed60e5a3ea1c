/*
 * Reads a saved film back from where it was written and converts it into a small MP4 with
 * mediabunny. A target is reduced to a source, the job's pin reads that source once, and the
 * result is either a blob or a path with the size and time that identify the file. The job's make
 * converts what pin found, while handoff, present for paths alone, gives the same facts to the
 * desktop process instead. Conversions poll a busy test and answer "busy" rather than fail when
 * they have to yield.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import { DownloadFileTarget, type FileTarget, NativeFileTarget } from "@export/targets";
import { mainBridgeClient } from "@ground/desktop";
import { ensureAacEncoder } from "@picture/media/encode";
import { currentUser } from "@service/session";
import type { InputFormat, Source } from "mediabunny";
import { describeCause } from "./problems";

/** Where the bytes of a finished film are. */
export type ExportCopySource =
  | { kind: "blob"; blob: Blob }
  | { kind: "handle"; handle: FileSystemFileHandle }
  | { kind: "path"; path: string };

/**
 * Size and modification time go along with every later read as the expected state of the file, so
 * bytes of two different films don't get mixed.
 */
export interface SavedPath {
  kind: "path";
  path: string;
  size: number;
  mtimeMs: number;
}
export type ReadableExport = { kind: "blob"; blob: Blob } | SavedPath;

export type BusyTest = () => boolean;

/** Makes the small copy of one film. */
export interface ExportCopyMaker {
  readonly type: "video/mp4";
  /** Begins to read the saved film; later calls answer the same. */
  pin(): Promise<ReadableExport | null>;
  /** Leaves the copy to the desktop process, which outlives this page. False when it refuses. */
  handoff?(recordId: number): Promise<boolean>;
  make(isBusy: BusyTest): Promise<Blob | "busy">;
}

/** No copy is made of what has no pictures or what browsers can't read. */
export function copySourceOf(target: FileTarget, isUnreadable: boolean): ExportCopySource | null {
  if (isUnreadable) return null;
  if (target instanceof NativeFileTarget) return { kind: "path", path: target.path };
  if (target instanceof DownloadFileTarget) return target.file ? { kind: "blob", blob: target.file } : null;
  // Other targets are told apart by shape: whatever has a getFile method is treated as a file
  // handle, and the rest gets no copy.
  return "getFile" in target ? { kind: "handle", handle: target as unknown as FileSystemFileHandle } : null;
}

/** Larger films stay where they are and are read bit by bit. */
const MOST_IN_MEMORY = 300 * 2 ** 20;

/**
 * Throws when there is nothing to read; a job's pin turns that into null and remembers the error.
 */
export async function readSavedExport(source: ExportCopySource): Promise<ReadableExport> {
  if (source.kind === "blob") return source;
  if (source.kind === "handle") {
    const file = await source.handle.getFile();
    if (file.size === 0) throw new Error("the saved file is empty");
    if (file.size > MOST_IN_MEMORY) return { kind: "blob", blob: file };
    // A File from a handle only refers to the disk and stops being readable once the file is
    // written again. Up to 314,572,800 bytes are therefore taken into memory; a larger film keeps
    // that risk.
    return { kind: "blob", blob: new Blob([await file.arrayBuffer()], { type: file.type || "video/mp4" }) };
  }
  const { path } = source;
  // Without a range the answer is used for size and time alone. A failed call becomes null and
  // ends in the same error as an empty file.
  const read = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_READ_BACK, { path }).catch(() => null);
  const { size = 0, mtimeMs } = read ?? {};
  if (!(size > 0) || typeof mtimeMs !== "number") {
    throw new Error("the Mac app could not read the saved file back");
  }
  return { kind: "path", path, size, mtimeMs };
}

/** A film on disk, read through the desktop process as long as it stays the same. */
async function readBackSource({ path, size, mtimeMs }: SavedPath): Promise<Source> {
  const { CustomSource } = await import("mediabunny");
  return new CustomSource({
    getSize: () => size,
    async read(start, end) {
      const bytes = new Uint8Array(end - start);
      // An answer may be shorter than the range. If 1,000 bytes are wanted and 600 arrive, the
      // next request starts at 600 and is written behind them. An empty answer has to throw,
      // because the loop would otherwise never advance.
      for (let at = start; at < end; ) {
        const request = { path, start: at, end, expect: { size, mtimeMs } };
        const slice = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_READ_BACK, request);
        if (!slice?.data?.length) throw new Error("export read back failed");
        bytes.set(slice.data, at - start);
        at += slice.data.length;
      }
      return bytes;
    },
  });
}

const COPY_SHORT_SIDE = 720;
const COPY_SECONDS = 180;
const VIDEO_BITRATE = 2_000_000;
const AUDIO_BITRATE = 96_000;
const BUSY_CHECK_MS = 500;

/** The film's shape with its shorter side at most 720 pixels long, both sides even. */
function copySize(width: number, height: number): { width: number; height: number } {
  // Never enlarges. 1920x1080 becomes 1280x720, and 2560x2160 becomes 854x720, since 853.3 is
  // rounded to the nearest even number. H.264 with its usual halved colour planes needs even
  // sides.
  const scale = Math.min(1, COPY_SHORT_SIDE / Math.min(width, height));
  const even = (side: number) => Math.max(2, Math.round((side * scale) / 2) * 2);
  return { width: even(width), height: even(height) };
}

/** A small film of the first three minutes. Gives up as soon as somebody exports. */
export async function makeExportCopy(saved: ReadableExport, isBusy: BusyTest): Promise<Blob | "busy"> {
  const media = await import("mediabunny");
  await ensureAacEncoder();
  const source = saved.kind === "path" ? await readBackSource(saved) : new media.BlobSource(saved.blob);
  const formats: InputFormat[] = media.ALL_FORMATS;
  const input = new media.Input({ source, formats });
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) throw new Error("the saved file has no video track");
    const size = copySize(track.displayWidth, track.displayHeight);
    if (!(await media.canEncodeVideo("avc", { ...size, bitrate: VIDEO_BITRATE }))) {
      throw new Error(`this browser cannot encode H.264 at ${size.width}x${size.height}`);
    }
    // Trimming is asked for only when the film is longer than the limit, so a short one keeps its
    // own end.
    const isLong = (await input.computeDuration()) > COPY_SECONDS;
    const target = new media.BufferTarget();
    const output = new media.Output({
      format: new media.Mp4OutputFormat({ fastStart: "in-memory" }),
      target,
    });
    const conversion = await media.Conversion.init({
      input,
      output,
      ...(isLong && { trim: { start: 0, end: COPY_SECONDS } }),
      video: { ...size, fit: "contain", codec: "avc", bitrate: VIDEO_BITRATE, forceTranscode: true },
      audio: { codec: "aac", bitrate: AUDIO_BITRATE },
      showWarnings: false,
    });
    if (!conversion.isValid) {
      const reasons = conversion.discardedTracks.map(({ reason }) => reason).join(", ");
      throw new Error(`the conversion is not possible: ${reasons || "unknown"}`);
    }
    // The timer first looks after half a second, so an export that began during the preparations
    // is caught here.
    if (isBusy()) return "busy";
    let isStopped = false;
    const timer = setInterval(() => {
      if (isStopped || !isBusy()) return;
      // Set before cancelling, so that the conversion is cancelled once and the code below knows
      // why it ended.
      isStopped = true;
      void conversion.cancel();
    }, BUSY_CHECK_MS);
    try {
      await conversion.execute();
    } catch (error) {
      // Whatever error follows a requested stop counts as "busy", which lets the caller try again
      // instead of reporting a failure.
      if (isStopped || error instanceof media.ConversionCanceledError) return "busy";
      throw error;
    } finally {
      clearInterval(timer);
    }
    // The conversion may finish just as it is being stopped; its result is dropped then too.
    if (isStopped) return "busy";
    if (!target.buffer) throw new Error("the conversion produced no file");
    return new Blob([target.buffer], { type: "video/mp4" });
  } finally {
    // Reached on every way out, including the early "busy" and the errors, so the input doesn't
    // stay open.
    input.dispose();
  }
}

/**
 * The promise of the first pin is kept and shared by handoff and make. It resolves to null instead
 * of rejecting, so callers may start it without waiting for it; the reason is held in failure
 * until make throws it.
 */
export function createExportCopyJob(source: ExportCopySource): ExportCopyMaker {
  let reading: Promise<ReadableExport | null> | undefined;
  let failure: unknown = null;
  const pin = () =>
    (reading ??= readSavedExport(source).catch((error: unknown) => {
      failure = error;
      return null;
    }));
  return {
    type: "video/mp4",
    pin,
    ...(source.kind === "path" && {
      // Answers false when nobody is signed in, the file can't be read or the call fails. The
      // caller can then still make the copy in the page.
      async handoff(noteId: number) {
        const userId = currentUser()?.id;
        const saved = userId ? await pin() : null;
        if (!userId || saved?.kind !== "path") return false;
        const { path, size, mtimeMs } = saved;
        const job = { noteId, userId, path, size, mtimeMs };
        const answer = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_COPY_ADD, job).catch(() => false);
        return answer === true;
      },
    }),
    async make(isBusy) {
      const saved = await pin();
      if (saved) return makeExportCopy(saved, isBusy);
      const error = new Error(
        `the saved file could not be read${failure instanceof Error ? ` (${describeCause(failure)})` : ""}`,
      );
      // Keeps the stack of the read that failed, which says more than the place where it is thrown
      // again.
      if (failure instanceof Error && failure.stack) error.stack = failure.stack;
      throw error;
    },
  };
}
