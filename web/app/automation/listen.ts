import type { AssetRecord } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { openMediaAnalysisStream } from "@picture/media/analysis";
import { analyzeMedia, requireAnalysis, uploadWhileMade } from "@service/studio";

interface Question {
  prompt: string;
  /** Seconds; the whole file without them. */
  start?: number;
  end?: number;
  /** Only what is heard is asked about. */
  stripVideo?: boolean;
}

/** Names what is asked about: a service that has it already needs no upload. */
function uploadIdOf(world: EditorWorld, asset: AssetRecord, { start, end }: Question, type: string): string {
  const whole = `${world.projectId}-${world.assets.has(asset.id) ? asset.id : asset.hash}-analyze`;
  const part = start === undefined && end === undefined ? "" : `-${start ?? 0}-${end ?? "end"}`;
  return `${whole}${type.startsWith("audio/") ? "-audio" : ""}${part}`.replace(/[^\w.-]/g, "_");
}

/** Has the service answer a question about a film or a sound. */
export async function listenTo(world: EditorWorld, asset: AssetRecord, question: Question): Promise<object> {
  await requireAnalysis();
  const { prompt, start, end, stripVideo = true } = question;
  const { type, run } = openMediaAnalysisStream(asset, { start, end, stripVideo });
  const media = await uploadWhileMade(uploadIdOf(world, asset, question, type), type, run);
  return { result: await analyzeMedia(media, prompt), start, end };
}
