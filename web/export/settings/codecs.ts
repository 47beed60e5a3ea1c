/*
 * Keeps codecs, sample rate and container compatible. One function works out which settings must
 * change after a new format or codec was chosen, and returns them as a patch; the others narrow
 * lists of candidates to what a format or codec admits. Both sides read the same facts about
 * formats.
 */
import {
  type ExportAudioCodec,
  type ExportVideoCodec,
  type FormatFacts,
  factsOfFormat,
} from "@export/formats";
import { isProResCodec } from "./presets";

/**
 * A field that is absent stays as it is.
 */
export interface CodecPatch {
  videoCodec?: ExportVideoCodec | "prores";
  audioCodec?: ExportAudioCodec;
  audioSampleRate?: number;
  videoEnabled?: boolean;
}

/** What else has to change once a format or codec was chosen, for the container to take it all. */
export function reconcileExportCodecs(
  format: string | null | undefined,
  previousFormat: string | null | undefined,
  videoCodec?: string | null,
  audioCodec?: string | null,
  sampleRate?: number | null,
): CodecPatch {
  const next = factsOfFormat(format);
  const previous = factsOfFormat(previousFormat);
  const patch: CodecPatch = {};
  /** What the container makes of a codec; undefined where that stays. */
  const codecFor = (kind: "videoCodecs" | "audioCodecs", codec: string, usual: string) => {
    const admitted: readonly string[] = next[kind] ?? [];
    const before: readonly string[] = previous[kind] ?? [];
    // Only the last container asked for it, and few players take it in another one.
    const wanted = before[0] === codec && !before.includes(usual) ? usual : codec;
    // An empty list means that the container names no limits, so the wanted codec stands.
    // Otherwise the usual codec is next in line, then the container's first one.
    const isAdmitted = !admitted.length || admitted.includes(wanted);
    const found = isAdmitted ? wanted : admitted.includes(usual) ? usual : admitted[0];
    return found === codec ? undefined : found;
  };
  const video = videoCodec && codecFor("videoCodecs", videoCodec, "avc");
  if (video) patch.videoCodec = video as ExportVideoCodec;
  const audio = audioCodec && codecFor("audioCodecs", audioCodec, "aac");
  if (audio) patch.audioCodec = audio as ExportAudioCodec;

  // Between two formats with a picture nothing is written, so a video that was switched off stays
  // off.
  if (!next.hasPicture) patch.videoEnabled = false;
  else if (!previous.hasPicture) patch.videoEnabled = true;
  // Without a list of codecs the steps above would let ProRes through, so it is replaced here.
  if (!next.videoCodecs && isProResCodec(videoCodec)) patch.videoCodec = "avc";
  // Looks at the patched codec first, because a switch to Opus made above also calls for 48,000. A
  // missing rate is left alone.
  const isOpus = next.hasSound && (patch.audioCodec ?? audioCodec) === "opus";
  if (isOpus && sampleRate && sampleRate !== 48_000) patch.audioSampleRate = 48_000;
  return patch;
}

const choicesOf =
  (kind: keyof Pick<FormatFacts, "videoCodecs" | "audioCodecs">) =>
  <Codec extends string>(format: string | null | undefined, candidates: readonly Codec[]): Codec[] => {
    // Null admits every candidate; the order of the candidates is kept.
    const admitted: readonly string[] | null = factsOfFormat(format)[kind];
    return candidates.filter((codec) => !admitted || admitted.includes(codec));
  };

export const videoCodecChoices = choicesOf("videoCodecs");
export const audioCodecChoices = choicesOf("audioCodecs");

export const sampleRateChoices = (
  audioCodec: string | null | undefined,
  rates: readonly number[],
): number[] => rates.filter((rate) => audioCodec !== "opus" || rate === 48_000);
