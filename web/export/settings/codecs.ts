import {
  type ExportAudioCodec,
  type ExportFormat,
  type ExportVideoCodec,
  FORMAT_AUDIO_CODECS,
  FORMAT_VIDEO_CODECS,
  GIF_MAX_FPS,
  isProResCodec,
} from "./presets";

export interface CodecPatch {
  videoCodec?: ExportVideoCodec | "prores";
  audioCodec?: ExportAudioCodec;
  audioSampleRate?: number;
  videoEnabled?: boolean;
  videoFps?: number;
}

/** What else has to change once a format, codec or rate was chosen, for the container to take it all. */
export function reconcileExportCodecs(
  format: string | null | undefined,
  previousFormat: string | null | undefined,
  videoCodec?: string | null,
  audioCodec?: string | null,
  sampleRate?: number | null,
  fps?: number | null,
): CodecPatch {
  const container = (format ?? "mp4") as ExportFormat;
  const patch: CodecPatch = {};
  /** What the container makes of a codec; undefined where that stays. */
  const codecFor = (
    lists: Partial<Record<ExportFormat, readonly string[]>>,
    codec: string,
    usual: string,
  ) => {
    const admitted = lists[container] ?? [];
    const before = previousFormat === container ? undefined : lists[previousFormat as ExportFormat];
    // Only the last container asked for it, and few players take it in another one.
    const wanted = before?.[0] === codec && !before.includes(usual) ? usual : codec;
    const isAdmitted = !admitted.length || admitted.includes(wanted);
    const next = isAdmitted ? wanted : admitted.includes(usual) ? usual : admitted[0];
    return next === codec ? undefined : next;
  };
  const video = videoCodec && codecFor(FORMAT_VIDEO_CODECS, videoCodec, "avc");
  if (video) patch.videoCodec = video as ExportVideoCodec;
  const audio = audioCodec && codecFor(FORMAT_AUDIO_CODECS, audioCodec, "aac");
  if (audio) patch.audioCodec = audio as ExportAudioCodec;

  if (container === "ogg") patch.videoEnabled = false;
  else if (previousFormat === "ogg") patch.videoEnabled = true;
  if (container === "gif") {
    if (isProResCodec(videoCodec)) patch.videoCodec = "avc";
    if (fps && fps > GIF_MAX_FPS) patch.videoFps = GIF_MAX_FPS;
  } else if ((patch.audioCodec ?? audioCodec) === "opus" && sampleRate && sampleRate !== 48_000) {
    patch.audioSampleRate = 48_000;
  }
  return patch;
}

const choicesOf =
  (lists: Partial<Record<ExportFormat, readonly string[]>>) =>
  <Codec extends string>(format: string | null | undefined, candidates: readonly Codec[]): Codec[] => {
    const admitted = lists[(format ?? "mp4") as ExportFormat];
    return candidates.filter((codec) => !admitted || admitted.includes(codec));
  };

export const videoCodecChoices = choicesOf(FORMAT_VIDEO_CODECS);
export const audioCodecChoices = choicesOf(FORMAT_AUDIO_CODECS);

export const sampleRateChoices = (
  audioCodec: string | null | undefined,
  rates: readonly number[],
): number[] => rates.filter((rate) => audioCodec !== "opus" || rate === 48_000);
