import { type AssetRecord, loadPrimaryVideoTrack } from "@document/sources";

/** Containers round the times of frames, some to whole milliseconds. */
const ROUNDING_SECONDS = 0.001;

/**
 * When the frame begins that a timecode names. Timecodes count whole frames a second, also where a film has 23.976: the
 * second that they stand for may still belong to the frame before.
 */
export function namedFrameTime(seconds: number, frameRate: number): number {
  const counted = Math.max(1, Math.round(frameRate));
  return Math.round((Math.round(seconds * counted) / counted) * frameRate) / frameRate;
}

export interface FilmFrame {
  /** Good until the next one is asked for. */
  canvas: HTMLCanvasElement | OffscreenCanvas;
  /** When it begins, in the seconds of the clip. */
  seconds: number;
}

/** The frames that a film shows at ascending seconds of the clip; null where it has none. */
export async function* framesAt(
  asset: AssetRecord,
  seconds: readonly number[],
  size: { width: number; height: number },
  fit: "cover" | "fill" = "cover",
): AsyncGenerator<FilmFrame | null, void, unknown> {
  const track = await loadPrimaryVideoTrack(asset);
  if (!track) throw new Error("Video track not found");
  const begin = Math.max(0, await track.getFirstTimestamp());
  const { CanvasSink } = await import("mediabunny");
  const sink = new CanvasSink(track, { ...size, fit, poolSize: 1 });
  const times = seconds.map((second) => begin + second + ROUNDING_SECONDS);
  for await (const frame of sink.canvasesAtTimestamps(times))
    yield frame && { canvas: frame.canvas, seconds: Math.max(0, frame.timestamp - begin) };
}
