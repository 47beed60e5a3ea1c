import { analyzeMedia, requireAnalysis, uploadSpeech } from "@engine/cloud/studio";
import { type AssetRecord, openMediaInput, readAssetFile } from "@engine/media/source";

interface Question {
  prompt: string;
  /** Seconds; the whole file without them. */
  start?: number;
  end?: number;
  /** Only what is heard is asked about. */
  stripVideo?: boolean;
}

/** The asked part of a film or sound, in a form that the service takes. */
async function encodePart(asset: AssetRecord, { start, end, stripVideo = true }: Question): Promise<File> {
  const { BufferTarget, Conversion, Mp4OutputFormat, OggOutputFormat, Output } = await import("mediabunny");
  const isHeardOnly = stripVideo || asset.type === "AUDIO";
  const input = await openMediaInput(await readAssetFile(asset));
  try {
    const target = new BufferTarget();
    const format = isHeardOnly ? new OggOutputFormat() : new Mp4OutputFormat({ fastStart: "fragmented" });
    const conversion = await Conversion.init({
      input,
      output: new Output({ format, target }),
      trim: { start, end },
      ...(isHeardOnly && { video: { discard: true }, audio: { codec: "opus" } }),
      showWarnings: false,
    });
    if (!conversion.isValid || !conversion.utilizedTracks.length)
      throw new Error(`There is nothing to ${isHeardOnly ? "hear" : "see or hear"} in ${asset.name}.`);
    await conversion.execute();
    const kind = isHeardOnly ? { ending: "ogg", type: "audio/ogg" } : { ending: "mp4", type: "video/mp4" };
    return new File([target.buffer!], `${crypto.randomUUID()}.${kind.ending}`, { type: kind.type });
  } finally {
    input.dispose();
  }
}

/** Has the service answer a question about a film or a sound. */
export async function listenTo(asset: AssetRecord, question: Question): Promise<object> {
  await requireAnalysis();
  const media = await uploadSpeech(await encodePart(asset, question));
  if (media === null) throw new Error(`Failed to upload asset ${asset.id}.`);
  const { prompt, start, end } = question;
  return { result: await analyzeMedia(media, prompt), start, end };
}
