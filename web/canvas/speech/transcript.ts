import type { AssetRecord, TranscriptWord } from "@document/sources";
import { requireTranscription, transcribe, uploadSpeech } from "@service/studio";
import { transcodeAudioForTranscription } from "./speech-file";

export interface SpokenSegment {
  words: TranscriptWord[];
}

/** What is said in a sound file that was made for it. Rejects when that is nothing. */
export async function readSpeech(
  speech: File,
  onStatus?: (status: "uploading" | "transcribing") => void,
): Promise<SpokenSegment[]> {
  onStatus?.("uploading");
  const audio = await uploadSpeech(speech);
  if (audio === null) throw new Error("Failed to upload audio");
  onStatus?.("transcribing");
  const spoken = (await transcribe(audio)).filter(({ words }) => words.length > 0);
  if (spoken.length === 0)
    throw new Error("No speech detected. The audio does not appear to contain recognizable speech.");
  return spoken;
}

/** By import key, for as long as the page lives. */
const known = new Map<string, Promise<SpokenSegment[]>>();

/** What is said in a film or a sound of the project. The service listens once. */
export function transcribeAsset(asset: AssetRecord): Promise<SpokenSegment[]> {
  const before = known.get(asset.hash);
  if (before) return before;
  const listening = requireTranscription().then(async () =>
    readSpeech(await transcodeAudioForTranscription(asset)),
  );
  known.set(asset.hash, listening);
  listening.catch(() => known.delete(asset.hash));
  return listening;
}
