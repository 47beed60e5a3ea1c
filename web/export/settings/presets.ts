import {
  EXPORT_VIDEO_CODECS,
  type ExportAudioCodec,
  type ExportFormat,
  type ExportVideoCodec,
  factsOfFormat,
} from "@export/formats";
import { desktopBridge } from "@ground/desktop";

/** The settings of one export, as the encoders take them. What is absent takes the encoder's default. */
export interface ExportConfig {
  format?: ExportFormat;
  video?: {
    enabled?: boolean;
    codec?: ExportVideoCodec | "prores";
    /** Bits per second. */
    bitrate?: number;
    fps?: number;
    /** Height of the output in lines. */
    resolution?: number;
    /** Take the bitrate as it is, however low for the size. */
    exactBitrate?: boolean;
  };
  audio?: {
    enabled?: boolean;
    codec?: ExportAudioCodec;
    sampleRate?: number;
    bitrate?: number;
    numberOfChannels?: number;
  };
}

/** Projects store the id: it never changes. */
export interface ExportPreset extends ExportConfig {
  id: string;
  name: string;
}

const preset = (
  id: string,
  name: string,
  format: ExportFormat,
  codec: ExportVideoCodec | "prores",
  bitrate: number | undefined,
  resolution: number,
  audioCodec: ExportAudioCodec,
): ExportPreset => ({
  id,
  name,
  format,
  video: { codec, ...(bitrate && { bitrate }), resolution },
  audio: { codec: audioCodec },
});

export const EXPORT_PRESET_GROUPS: readonly {
  id: string;
  label: string;
  presets: readonly ExportPreset[];
}[] = [
  {
    id: "standard",
    label: "Standard",
    presets: [
      preset("h264-mp4-720p", "HD", "mp4", "avc", 7_000_000, 720, "aac"),
      preset("h264-mp4-1080p", "Full HD", "mp4", "avc", 12_000_000, 1080, "aac"),
      preset("h264-mp4-1440p", "2k Quad HD", "mp4", "avc", 24_000_000, 1440, "aac"),
      preset("h264-mp4-2160p", "4K Ultra HD", "mp4", "avc", 64_000_000, 2160, "aac"),
    ],
  },
  {
    id: "social-media",
    label: "Social media",
    presets: [
      preset("youtube-1080p", "YouTube Shorts", "mp4", "avc", 12_000_000, 1080, "aac"),
      preset("youtube-4k", "YouTube 4k", "mp4", "avc", 64_000_000, 2160, "aac"),
      preset("instagram-1080p", "Instagram Reels", "mp4", "avc", 12_000_000, 1080, "aac"),
      preset("tiktok-1080p", "TikTok", "mp4", "avc", 12_000_000, 1080, "aac"),
    ],
  },
  {
    id: "web-embedding",
    label: "Web embedding",
    presets: [preset("web-embedding-720p", "HD", "webm", "vp9", 3_000_000, 720, "opus")],
  },
  // Only the desktop process can start the encoder.
  ...(desktopBridge()
    ? [
        {
          id: "velk-editing",
          label: "Editing",
          presets: [preset("prores-4444-mov", "ProRes 4444", "mov", "prores", undefined, 1080, "aac")],
        },
      ]
    : []),
];

const allPresets = () => EXPORT_PRESET_GROUPS.flatMap((group) => group.presets);

export const findExportPreset = (id: string): ExportPreset | undefined =>
  allPresets().find((entry) => entry.id === id);

export const defaultExportPreset = (): ExportPreset =>
  findExportPreset("h264-mp4-1080p") ?? EXPORT_PRESET_GROUPS[0].presets[0];

export const presetOfHeight = (height: number): ExportPreset | undefined =>
  allPresets().find((entry) => entry.video?.resolution === height);

/** The video codecs that this application can write at all. ProRes needs an encoder outside the page. */
export const exportCodecCandidates: readonly (ExportVideoCodec | "prores")[] = desktopBridge()
  ? [...EXPORT_VIDEO_CODECS, "prores"]
  : EXPORT_VIDEO_CODECS;

export const EXPORT_SAMPLE_RATES: readonly number[] = [44_100, 48_000, 96_000];
export const EXPORT_RESOLUTIONS: readonly number[] = [720, 1080, 1440, 2160];
/** The rates that imported projects may bring. */
export const EXPORT_FRAME_RATES: readonly number[] = [24, 25, 29.97, 30, 48, 50, 59.94, 60];

export const isProResCodec = (codec: string | null | undefined): boolean => codec === "prores";

const hasVideoCodecs = (format?: string | null) => Boolean(factsOfFormat(format).videoCodecs?.length);

/** A sound or a GIF may still know the codec that its film had before. */
export const isProResExport = (config: ExportConfig): boolean =>
  hasVideoCodecs(config.format) && isProResCodec(config.video?.codec);

/** Whether a video encoder of this device makes the film: not for sound alone, nor where another one does. */
export const usesDeviceEncoder = (format?: string | null, codec?: string | null): boolean =>
  hasVideoCodecs(format) && !isProResCodec(codec);

/** Whether a file keeps what is clear. */
export const keepsTransparency = (format?: string | null, codec?: string | null): boolean =>
  isProResCodec(codec) || factsOfFormat(format).clearness(codec) !== "none";

export const codecLabel = (codec?: string | null): string =>
  isProResCodec(codec) ? "ProRes 4444" : (codec ?? "avc").toUpperCase();

/** One word for what the export makes. */
export const exportFormatLabel = (config: ExportConfig): string =>
  isProResExport(config) ? "ProRes" : factsOfFormat(config.format).label;

/** How the name of its file ends. */
export const exportFileEnding = (config: ExportConfig): string =>
  factsOfFormat(isProResExport(config) ? "mov" : config.format).endings[0];
