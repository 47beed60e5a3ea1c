import { pause, steadyNow } from "@ground/basics";
import { CaptureError } from "./capture-error";

const PIECE_MS = 1000;
export const AUDIO_BITS = 192_000;
const NO_PICTURE_MS = 3000;
/** Until whatever lay below something has drawn itself anew, and the picture shows it. */
export const UNCOVERED_MS = 60;

/** The size of the track's next picture; null when none comes. */
export async function nextPicture(
  track: MediaStreamTrack,
  patienceMs = NO_PICTURE_MS,
): Promise<{ width: number; height: number } | null> {
  const { MediaStreamTrackProcessor: Processor } = globalThis as unknown as {
    MediaStreamTrackProcessor?: new (from: {
      track: MediaStreamTrack;
    }) => {
      readable: ReadableStream<VideoFrame>;
    };
  };
  if (!Processor) return null;
  const look = track.clone();
  const reader = new Processor({ track: look }).readable.getReader();
  const late = new Promise<null>((done) => setTimeout(done, patienceMs, null));
  try {
    const frame = (await Promise.race([reader.read(), late]))?.value;
    if (!frame) return null;
    const size = { width: frame.displayWidth, height: frame.displayHeight };
    frame.close();
    return size;
  } finally {
    look.stop();
    reader.cancel().catch(() => {});
  }
}

export interface PreparedRecorder {
  /** Told once nothing more comes, with what went wrong. */
  ended: Promise<string | null>;
  /** Also tells of the pieces that have come before anybody asked. */
  onPiece(listener: (piece: Blob) => void): void;
  /**
   * Films from the moment on in which `clear` has taken away what must not be seen. Answers how much of the film comes
   * from before.
   */
  begin(clear?: () => Promise<unknown>): Promise<number>;
  /** False where there is nothing to pause. */
  pause(): boolean;
  resume(): boolean;
  halt(): void;
}

/**
 * A recorder that waits with its encoder running. The engine needs from 0.2 s to some seconds for its first picture, and
 * leaves out all that come meanwhile: the film would stand still.
 */
export async function prepareRecorder(
  stream: MediaStream,
  mimeType: string,
  videoBitsPerSecond: number,
): Promise<PreparedRecorder> {
  const [picture] = stream.getVideoTracks();
  let recorder: MediaRecorder;
  try {
    recorder = new MediaRecorder(stream, { mimeType, videoBitsPerSecond, audioBitsPerSecond: AUDIO_BITS });
  } catch {
    throw new CaptureError("unsupported", "This browser has no screen recording encoder.");
  }
  const early: Blob[] = [];
  let tell = (piece: Blob) => {
    early.push(piece);
  };
  recorder.addEventListener("dataavailable", ({ data }) => data.size && tell(data));
  let failure: string | null = null;
  recorder.addEventListener("error", (event) => {
    const { error } = event as Event & { error?: Error };
    failure = error?.message || "The recorder stopped unexpectedly.";
  });
  const ended = new Promise<string | null>((done) =>
    recorder.addEventListener("stop", () => done(failure), { once: true }),
  );
  let begun = false;
  let pausedAt = 0;
  // Told once picture and sound have both been encoded. A recorder that is paused before would never get that far.
  recorder.addEventListener(
    "start",
    () => {
      if (begun || recorder.state !== "recording") return;
      recorder.pause();
      pausedAt = steadyNow();
    },
    { once: true },
  );
  const startedAt = steadyNow();
  recorder.start(PIECE_MS);
  await nextPicture(picture!);
  return {
    ended,
    onPiece(listener) {
      tell = listener;
      for (const piece of early.splice(0)) listener(piece);
    },
    async begin(clear) {
      begun = true;
      if (recorder.state === "inactive") throw new Error("The recording could not start.");
      const waitedMs = pausedAt && steadyNow() - pausedAt;
      if (recorder.state === "paused") recorder.resume();
      await clear?.();
      await pause(UNCOVERED_MS);
      return steadyNow() - startedAt - waitedMs;
    },
    pause() {
      if (!begun || recorder.state !== "recording") return false;
      recorder.pause();
      return true;
    },
    resume() {
      if (recorder.state !== "paused") return false;
      recorder.resume();
      return true;
    },
    halt: () => recorder.state !== "inactive" && recorder.stop(),
  };
}
