import { CaptureError } from "./capture-error";

const PIECE_MS = 1000;
const AUDIO_BITS = 192_000;
const NO_PICTURE_MS = 3000;
const STANDS_STILL_MS = 500;
/** The recorder hands a picture to its encoder only after some steps; one that is paused before takes none. */
const ON_ITS_WAY_MS = 100;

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
  recorder: MediaRecorder;
  /** Also tells of the pieces that have come before anybody asked. */
  onPiece(listener: (piece: Blob) => void): void;
  /** Films from now on. Answers how much of the film comes from before. */
  begin(): Promise<number>;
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
  const encoded = new Promise<void>((done) => {
    for (const name of ["start", "stop"]) recorder.addEventListener(name, () => done(), { once: true });
  });
  const startedAt = Date.now();
  recorder.start(PIECE_MS);
  await nextPicture(picture!);
  await new Promise((later) => setTimeout(later, ON_ITS_WAY_MS));
  if (recorder.state === "recording") recorder.pause();
  const pausedAt = Date.now();
  return {
    recorder,
    onPiece(listener) {
      tell = listener;
      for (const piece of early.splice(0)) listener(piece);
    },
    async begin() {
      await Promise.race([encoded, new Promise((late) => setTimeout(late, NO_PICTURE_MS))]);
      if (recorder.state !== "paused") throw new Error("The recording could not start.");
      const resumedAt = Date.now();
      recorder.resume();
      await nextPicture(picture!, STANDS_STILL_MS);
      return pausedAt - startedAt + Date.now() - resumedAt;
    },
    halt: () => recorder.state !== "inactive" && recorder.stop(),
  };
}
