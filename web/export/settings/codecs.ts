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
  if (container === "gif") {
    if (isProResCodec(videoCodec)) patch.videoCodec = "avc";
    if (previousFormat === "ogg") patch.videoEnabled = true;
    if (fps && fps > GIF_MAX_FPS) patch.videoFps = GIF_MAX_FPS;
    return patch;
  }
  const admitted = <Codec extends string>(list: readonly string[], codec: string, usual: string) =>
    list.includes(codec) ? undefined : ((list.includes(usual) ? usual : list[0]) as Codec | undefined);

  const video = FORMAT_VIDEO_CODECS[container] ?? [];
  if (video.length) {
    const codec = videoCodec ? admitted<ExportVideoCodec>(video, videoCodec, "avc") : undefined;
    if (codec) patch.videoCodec = codec;
    if (previousFormat === "ogg") patch.videoEnabled = true;
  } else patch.videoEnabled = false;

  const audio = FORMAT_AUDIO_CODECS[container] ?? [];
  const codec = audioCodec ? admitted<ExportAudioCodec>(audio, audioCodec, "aac") : undefined;
  if (codec) patch.audioCodec = codec;
  if ((patch.audioCodec ?? audioCodec) === "opus" && sampleRate && sampleRate !== 48_000) {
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
