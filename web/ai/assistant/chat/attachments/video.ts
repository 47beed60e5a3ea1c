import { openMediaInput } from "@document/sources";
import type { Size } from "@ground/basics";
import type { InputVideoTrack } from "mediabunny";

/** Times in containers are rounded. */
const ROUNDING_SECONDS = 1e-6;

export interface OpenedVideo extends Size {
  track: InputVideoTrack;
  /** The time of its first picture in the file; what people see counts from there. */
  begin: number;
  /** Seconds. */
  length: number;
}

/** Opens a video for as long as `read` takes, or until the signal ends it. */
export async function withVideo<T>(
  file: Blob,
  signal: AbortSignal | undefined,
  messages: { noVideo: string; cannotDecode: string },
  read: (video: OpenedVideo) => Promise<T>,
): Promise<T> {
  signal?.throwIfAborted();
  const input = await openMediaInput(file);
  const close = () => input.dispose();
  signal?.addEventListener("abort", close);
  try {
    const track = await input.getPrimaryVideoTrack().catch(() => null);
    signal?.throwIfAborted();
    if (!track) throw new Error(messages.noVideo);
    if (!(await track.canDecode())) throw new Error(messages.cannotDecode);
    const begin = await track.getFirstTimestamp();
    return await read({
      track,
      begin,
      width: await track.getDisplayWidth(),
      height: await track.getDisplayHeight(),
      length: Math.max(0, (await track.computeDuration()) - begin),
    });
  } finally {
    signal?.removeEventListener("abort", close);
    close();
  }
}

/** When the pictures of a stretch begin, in file time and in order. Nothing is decoded for it. */
export async function listFrameTimes(track: InputVideoTrack, from: number, to: number): Promise<number[]> {
  const { EncodedPacketSink } = await import("mediabunny");
  const sink = new EncodedPacketSink(track);
  const first = (await sink.getKeyPacket(from, { metadataOnly: true })) ?? (await sink.getFirstPacket());
  const times: number[] = [];
  let keysBehind = 0;
  if (first) {
    for await (const { timestamp, type } of sink.packets(first, undefined, { metadataOnly: true })) {
      if (timestamp >= from - ROUNDING_SECONDS && timestamp <= to + ROUNDING_SECONDS) times.push(timestamp);
      // Pictures that are shown before a key picture may stand behind it in the file, but not behind the next one.
      else if (timestamp > to && type === "key" && ++keysBehind === 2) break;
    }
  }
  return times.sort((a, b) => a - b);
}
