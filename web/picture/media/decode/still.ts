import type { InputVideoTrack } from "mediabunny";
import { markMayHaveAlpha } from "./transparency";

/** Longest side of a full-size still. */
const MAX_SIDE = 4096;

/** The size at which a still of a video is decoded: its own, or shrunk to the longest side allowed. */
export function fullFrameDecodeSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}

/** One picture of a video at its full size; null when there is none or it isn't the one that was wanted. */
export async function decodeFullFrame(
  loadingTrack: Promise<InputVideoTrack | null>,
  {
    seconds,
    acceptsTimestamp,
    software,
  }: { seconds: number; acceptsTimestamp: (seconds: number) => boolean; software: boolean },
): Promise<ImageBitmap | null> {
  const track = await loadingTrack;
  if (!track) return null;
  const [width, height, alpha] = await Promise.all([
    track.getDisplayWidth(),
    track.getDisplayHeight(),
    track.canBeTransparent(),
  ]);
  const { CanvasSink } = await import("mediabunny");
  const sink = new CanvasSink(track, {
    ...(Math.max(width, height) > MAX_SIDE
      ? { ...fullFrameDecodeSize(width, height), fit: "fill" as const }
      : {}),
    alpha,
    decoderOptions: software ? { hardwareAcceleration: "prefer-software" } : {},
  });
  const still = await sink.getCanvas(seconds);
  if (!still || !acceptsTimestamp(still.timestamp)) return null;
  const bitmap = await createImageBitmap(still.canvas);
  if (alpha) markMayHaveAlpha(bitmap);
  return bitmap;
}
