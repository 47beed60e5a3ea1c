/*
 * Draws one picture of a film, scaled down, as a WebP image. A file that can't be opened rejects,
 * while trouble after that, such as a track that can't be decoded, gives null.
 */
import { openMediaInput } from "@engine/media/source/container";

const USUAL_EDGE = 512;
const QUALITY = 0.8;
const LATER_S = 0.3;

/** A small picture of a recording, from shortly after its beginning. */
export async function makePoster(
  file: Blob,
  { maxEdge = USUAL_EDGE, atSeconds }: { maxEdge?: number; atSeconds?: number } = {},
): Promise<{ blob: Blob; width: number; height: number } | null> {
  const input = await openMediaInput(file);
  try {
    const { VideoSampleSink } = await import("mediabunny");
    const track = await input.getPrimaryVideoTrack();
    if (!track || !(await track.canDecode())) return null;
    const sink = new VideoSampleSink(track);
    const first = await track.getFirstTimestamp();
    // `atSeconds` counts on the film's own timeline, not from its first picture. Where nothing is
    // found, the first picture serves.
    const sample = (await sink.getSample(atSeconds ?? first + LATER_S)) ?? (await sink.getSample(first));
    if (!sample) return null;
    try {
      // Never enlarges. 1920 × 1080 with an edge of 512 becomes 512 × 288; the floor of 1 keeps a
      // very narrow picture from losing a side.
      const scale = Math.min(1, maxEdge / Math.max(sample.displayWidth, sample.displayHeight));
      const width = Math.max(1, Math.round(sample.displayWidth * scale));
      const height = Math.max(1, Math.round(sample.displayHeight * scale));
      const canvas = new OffscreenCanvas(width, height);
      sample.draw(canvas.getContext("2d", { alpha: false })!, 0, 0, width, height);
      return { blob: await canvas.convertToBlob({ type: "image/webp", quality: QUALITY }), width, height };
    } finally {
      sample.close();
    }
  } catch {
    return null;
  } finally {
    input.dispose();
  }
}
