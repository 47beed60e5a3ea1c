import { type AssetRecord, readAssetFile, type TranscriptWord } from "@document/sources";
import { joinWords } from "@ground/basics";
import * as z from "zod/mini";
import { type CaptionCue, parseSubtitles } from "./subtitles";

const SUBTITLE_TYPES = ["application/x-subrip", "text/vtt"];
export const isSubtitleFile = ({ mimeType }: Pick<AssetRecord, "mimeType">): boolean =>
  SUBTITLE_TYPES.includes(mimeType);

/** What is said in an asset, cue by cue; nothing for assets without words. Rejects when the file can't be read. */
export async function loadTranscriptWords(asset: AssetRecord): Promise<CaptionCue[]> {
  if (asset.type === "TRANSCRIPT") {
    const text = await (await readAssetFile(asset)).text();
    if (isSubtitleFile(asset)) return parseSubtitles(text);
    return parseTranscript(text);
  }
  return asset.type === "AUDIO" || asset.type === "VIDEO" ? readCues(asset.transcript ?? []) : [];
}

const WORD = z.looseObject({ text: z.string(), start: z.number(), end: z.number() });
/** Single damaged words are left out. */
const WORDS = z.pipe(
  z.array(z.catch(z.nullable(WORD), null)),
  z.transform((words) => words.filter((word) => word !== null)),
);
const SEGMENT = z.looseObject({ words: WORDS });

export const parseTranscript = (text: string): CaptionCue[] => readCues(JSON.parse(text));

/** Transcripts are lists of segments with words; older ones are lists of words. */
function readCues(transcript: unknown): CaptionCue[] {
  if (!Array.isArray(transcript)) throw new Error("This transcript holds no words.");
  const segments = transcript.some((entry) => Array.isArray(entry?.words))
    ? transcript
    : [{ words: transcript }];
  return segments.flatMap((segment) => {
    const words: TranscriptWord[] = SEGMENT.safeParse(segment).data?.words ?? [];
    return words.length ? [{ text: joinWords(words), words }] : [];
  });
}

/** From the first spoken word to the last, in seconds; null without any. */
export function spokenSpan(cues: readonly CaptionCue[]): { start: number; end: number } | null {
  const start = cues[0]?.words[0]?.start;
  const end = cues.at(-1)?.words.at(-1)?.end;
  return start === undefined || end === undefined ? null : { start, end };
}
