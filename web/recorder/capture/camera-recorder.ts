import { steadyNow } from "@ground/basics";
import { openCameraChunkWriter, probeRecording, RecorderStorageFailure, writeCameraMeta } from "../takes";
import { type PreparedRecorder, prepareRecorder } from "./prepared-recorder";

const CODECS = ["video/webm;codecs=h264", "video/webm;codecs=vp9", "video/webm;codecs=vp8", "video/webm"];
const BITS = 8_000_000;
const SMALLEST_FILM_BYTES = 1024;

const withoutCamera = (reason: string) =>
  console.warn(`[recorder] The camera ${reason}; the take goes on without it.`);

/** A camera with its encoder running, which films as soon as it is told to. */
export interface PreparedCamera {
  track: MediaStreamTrack;
  encoder: PreparedRecorder;
}

/** Null when it can't be recorded; the take goes on without it. */
export async function prepareCamera(track: MediaStreamTrack): Promise<PreparedCamera | null> {
  const codec = CODECS.find((type) => MediaRecorder.isTypeSupported(type));
  if (!codec || track.readyState === "ended") return null;
  try {
    return { track, encoder: await prepareRecorder(new MediaStream([track]), codec, BITS) };
  } catch {
    withoutCamera("could not be recorded");
    return null;
  }
}

export interface CameraRecorder {
  /** Films from now on. */
  begin(): Promise<void>;
  /** The film's place in time beside that of the screen counts from here. */
  screenStarted(atMs: number): void;
  pause(): boolean;
  resume(): boolean;
  /** Keeps the film. Throws only for want of room: then its pieces are kept, as those of the screen are. */
  finish(): Promise<void>;
  discard(): Promise<void>;
}

/** Keeps what the camera films beside the screen's film. Whatever fails, the take goes on without it. */
export async function openCameraRecorder(
  takeId: string,
  { track, encoder }: PreparedCamera,
): Promise<CameraRecorder | null> {
  const { halt } = encoder;
  let writer: Awaited<ReturnType<typeof openCameraChunkWriter>>;
  try {
    writer = await openCameraChunkWriter(takeId);
  } catch {
    halt();
    withoutCamera("could not be recorded");
    return null;
  }
  const { width = 0, height = 0 } = track.getSettings();
  let startedAt = 0;
  let screenStart = 0;
  let bytes = 0;
  let writes = Promise.resolve();
  const meta = (durationMs: number, size = { width, height }) =>
    writeCameraMeta(takeId, { offsetMs: Math.round(startedAt - screenStart), ...size, durationMs });
  const listen = () =>
    encoder.onPiece((piece) => {
      writes = writes.then(async () => {
        try {
          await writer.write(piece);
          if (!bytes) await meta(0);
          bytes += piece.size;
        } catch {
          halt();
        }
      });
    });
  const end = async () => {
    halt();
    await encoder.ended;
    await writes;
  };
  return {
    async begin() {
      try {
        const leadMs = await encoder.begin();
        startedAt = steadyNow() - leadMs;
      } catch {
        withoutCamera("recorder would not start");
      }
    },
    screenStarted(atMs) {
      screenStart = atMs;
      // Its place in time is noted with the first of them.
      if (startedAt) listen();
    },
    pause: encoder.pause,
    resume: encoder.resume,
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
