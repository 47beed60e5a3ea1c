import { openCameraChunkWriter, probeRecording, RecorderStorageFailure, writeCameraMeta } from "../takes";

const CODECS = ["video/webm;codecs=h264", "video/webm;codecs=vp9", "video/webm;codecs=vp8", "video/webm"];
const BITS = 8_000_000;
const PIECE_MS = 1000;
const SMALLEST_FILM_BYTES = 1024;

export interface CameraRecorder {
  start(): void;
  /** The film's place in time beside that of the screen counts from here. */
  screenStarted(atMs: number): void;
  pause(): void;
  resume(): void;
  /** Keeps the film. Throws only for want of room: then its pieces are kept, as those of the screen are. */
  finish(): Promise<void>;
  discard(): Promise<void>;
}

/** Gets ready to record the camera into a film of its own. Whatever fails, the take goes on without it. */
export async function prepareCamera(takeId: string, track: MediaStreamTrack): Promise<CameraRecorder | null> {
  const codec = CODECS.find((type) => MediaRecorder.isTypeSupported(type));
  if (!codec || track.readyState === "ended") return null;
  let writer: Awaited<ReturnType<typeof openCameraChunkWriter>>;
  let recorder: MediaRecorder;
  try {
    writer = await openCameraChunkWriter(takeId);
    recorder = new MediaRecorder(new MediaStream([track]), { mimeType: codec, videoBitsPerSecond: BITS });
  } catch {
    console.warn("[recorder] The camera could not be recorded; the take goes on without it.");
    return null;
  }
  const { width = 0, height = 0 } = track.getSettings();
  let hasBegun = false;
  let startedAt = 0;
  let screenStart = Date.now();
  let bytes = 0;
  let writes = Promise.resolve();
  const meta = (durationMs: number, size = { width, height }) =>
    writeCameraMeta(takeId, { offsetMs: Math.round(startedAt - screenStart), ...size, durationMs });
  const halt = () => recorder.state !== "inactive" && recorder.stop();
  recorder.addEventListener("dataavailable", ({ data }) => {
    if (!data.size) return;
    writes = writes.then(async () => {
      try {
        await writer.write(data);
        if (!bytes) await meta(0);
        bytes += data.size;
      } catch {
        halt();
      }
    });
  });
  const ended = new Promise<void>((done) => recorder.addEventListener("stop", () => done(), { once: true }));
  const end = async () => {
    if (hasBegun) {
      halt();
      await ended;
    }
    await writes;
  };
  return {
    start() {
      try {
        recorder.start(PIECE_MS);
        // The film begins with the next picture. The recorder's own event comes only after that is encoded.
        startedAt = Date.now();
        hasBegun = true;
      } catch {
        console.warn("[recorder] The camera recorder would not start; the take goes on without it.");
      }
    },
    screenStarted(atMs) {
      screenStart = atMs;
    },
    pause: () => recorder.state === "recording" && recorder.pause(),
    resume: () => recorder.state === "paused" && recorder.resume(),
    async finish() {
      await end();
      try {
        if (bytes < SMALLEST_FILM_BYTES || !startedAt) return await writer.abort();
        const facts = await probeRecording(await writer.close());
        const size = { width: facts.width || width, height: facts.height || height };
        if (!facts.durationMs || !size.width || !size.height) return await writer.abort();
        await meta(facts.durationMs, size);
      } catch (error) {
        if (error instanceof RecorderStorageFailure) throw error;
        console.warn("[recorder] The camera could not be kept; the take is fine without it.");
        await writer.abort();
      }
    },
    async discard() {
      await end();
      await writer.abort();
    },
  };
}
