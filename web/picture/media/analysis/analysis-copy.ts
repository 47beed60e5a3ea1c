import { type AssetRecord, mediaStartOf, openMediaInput, readAssetFile } from "@document/sources";
import type { MediaWindow } from "./grid";

// Enough to tell what is seen and heard, and hours of it are sent in a moment.
const WIDTH = 640;
const FRAME_RATE = 24;
const PICTURE_BITS_PER_SECOND = 500_000;
const SOUND_RATE = 16_000;

export interface AnalysisCopy {
  type: "video/mp4" | "audio/ogg";
  /** Makes it. The stream gets its bytes from the first to the last, and is closed after them. */
  run(writable: WritableStream<Uint8Array>): Promise<void>;
}

/** A small copy of a film or sound, or of a part of it; of a sound, or with `stripVideo`, what is heard alone. */
export function openMediaAnalysisStream(
  asset: AssetRecord,
  { start, end, stripVideo = false }: MediaWindow & { stripVideo?: boolean | undefined },
): AnalysisCopy {
  const isSeen = asset.type === "VIDEO" && !stripVideo;
  return {
    type: isSeen ? "video/mp4" : "audio/ogg",
    async run(writable) {
      const { AppendOnlyStreamTarget, Conversion, Mp4OutputFormat, OggOutputFormat, Output, Quality } =
        await import("mediabunny");
      const input = await openMediaInput(await readAssetFile(asset));
      // The clip's seconds: some containers start counting later than at 0.
      const begin = await mediaStartOf(asset);
      const sound = { numberOfChannels: 1, sampleRate: SOUND_RATE };
      const quality = new Quality({ bitrate: PICTURE_BITS_PER_SECOND });
      try {
        const conversion = await Conversion.init({
          input,
          output: new Output({
            format: isSeen ? new Mp4OutputFormat({ fastStart: "fragmented" }) : new OggOutputFormat(),
            target: new AppendOnlyStreamTarget(writable),
          }),
          trim: { start: begin + (start ?? 0), ...(end !== undefined && { end: begin + end }) },
          video: isSeen ? { width: WIDTH, frameRate: FRAME_RATE, quality } : { discard: true },
          audio: isSeen ? sound : { ...sound, codec: "opus" },
          showWarnings: false,
        });
        if (!conversion.isValid || !conversion.utilizedTracks.length)
          throw new Error("Nothing to analyze. The asset has no usable video or audio track.");
        await conversion.execute();
      } finally {
        input.dispose();
      }
    },
  };
}
