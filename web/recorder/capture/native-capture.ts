import type { RecorderArea } from "@contracts/recorder";
import { pause } from "@ground/basics";
import type { EncodedPacket, VideoCodec } from "mediabunny";
import { nanoid } from "nanoid";
import { onNativeCaptureEnded, startNativeCapture, stopNativeCapture } from "./desktop";

const FIRST_FRAME_MS = 3000;
const MOST_FAILURES = 10;
const TRY_AGAIN_MS = 100;

export interface FilmListener {
  /** Its time counts from the epoch. */
  picture(packet: EncodedPacket): void;
  /** The filmed window has gone elsewhere, and the newest pictures may show what lay behind it. */
  broken(): void;
  /** No more will come. */
  ended(): void;
}

export interface NativeScreenCapture {
  width: number;
  height: number;
  frameRate: number;
  decoderConfig: VideoDecoderConfig;
  /** Films until the answered function is called. */
  film(listener: FilmListener): () => void;
  /** The screen has gone, or the window was closed. */
  onEnded(listener: () => void): void;
  stop(): void;
}

interface Film {
  codec: VideoCodec | null;
  decoderConfig: VideoDecoderConfig | null;
  packets: AsyncGenerator<EncodedPacket, void, unknown>;
  end(): void;
}

/** Has a film begin, whose packets come as they are made. */
async function openFilm(address: string, patienceMs?: number): Promise<Film> {
  const { EncodedPacketSink, Input, MATROSKA, ReadableStreamSource } = await import("mediabunny");
  const ending = new AbortController();
  const end = () => ending.abort();
  const late = patienceMs && setTimeout(end, patienceMs);
  try {
    const { ok, body } = await fetch(address, { signal: ending.signal });
    if (!ok || !body) throw new Error("The screen is no longer filmed.");
    const source = new ReadableStreamSource(body, { handleUnhandledError() {} });
    const track = await new Input({ source, formats: [MATROSKA] }).getPrimaryVideoTrack();
    if (!track) throw new Error("The film of the screen is empty.");
    const [codec, decoderConfig] = [await track.getCodec(), await track.getDecoderConfig()];
    return { codec, decoderConfig, packets: new EncodedPacketSink(track).packets(), end };
  } catch (error) {
    end();
    throw error;
  } finally {
    clearTimeout(late);
  }
}

/**
 * Films what was chosen, or an area of it, without the pointer: the desktop process takes and encodes the pictures.
 * Null where it can't.
 */
export async function openNativeScreenCapture(
  area: RecorderArea | null,
  signal: AbortSignal,
): Promise<NativeScreenCapture | null> {
  const token = nanoid();
  const started = await startNativeCapture(token, area);
  if (!started.started) return null;
  const { address, width, height, frameRate } = started;
  const ends = new Set<() => void>();
  const forget = onNativeCaptureEnded((ended) => {
    if (ended.token === token) for (const end of ends) end();
  });
  let opened: Film | null = null;
  const stop = () => {
    opened?.end();
    forget();
    void stopNativeCapture(token);
  };
  try {
    opened = await openFilm(address, FIRST_FRAME_MS);
    const { codec, decoderConfig } = opened;
    signal.throwIfAborted();
    if (codec !== "avc" || !decoderConfig) throw new Error("The film of the screen can't be kept.");
    return {
      width,
      height,
      frameRate,
      decoderConfig,
      film(listener) {
        let isOver = false;
        const run = async () => {
          for (let failures = 0; failures < MOST_FAILURES; ) {
            try {
              const film = opened ?? (await openFilm(address));
              // Paused meanwhile: by now another one may run.
              if (isOver) return film.end();
              opened = film;
              for await (const packet of film.packets) {
                if (isOver) return;
                failures = 0;
                listener.picture(packet);
              }
            } catch {
              failures++;
            }
            if (isOver) return;
            opened = null;
            listener.broken();
            await pause(TRY_AGAIN_MS);
          }
          listener.ended();
        };
        void run();
        return () => {
          isOver = true;
          opened?.end();
          opened = null;
        };
      },
      onEnded: (listener) => ends.add(listener),
      stop,
    };
  } catch {
    stop();
    return null;
  }
}
