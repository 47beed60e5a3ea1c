import { EXPORT_FILES, type ExportFile, type ExportFormat } from "@contracts/export-files";
import type { ExportEncoderFactory } from "@export/offline";
import type { OutputFormat, VideoCodec } from "mediabunny";

export type { ExportFormat };
export type ExportVideoCodec = Extract<VideoCodec, "avc" | "hevc" | "vp9" | "av1" | "vp8">;
export type ExportAudioCodec = "aac" | "opus";

export const EXPORT_VIDEO_CODECS: readonly ExportVideoCodec[] = ["avc", "hevc", "vp9", "av1", "vp8"];
export const EXPORT_AUDIO_CODECS: readonly ExportAudioCodec[] = ["aac", "opus"];
export const GIF_MAX_FPS = 50;

/** Where a container keeps its index: at its end while it is streamed to a file, else at its start. */
export type FastStart = false | "in-memory";

/** All that sets one format of exported films apart from the others. */
export interface FormatFacts extends ExportFile {
  /** One word for it. */
  label: string;
  /** What people should know when they choose it. */
  note?: string;
  hasPicture: boolean;
  hasSound: boolean;
  /** What it takes, in the order of preference; null where there is no codec to choose. */
  videoCodecs: readonly (ExportVideoCodec | "prores")[] | null;
  audioCodecs: readonly ExportAudioCodec[] | null;
  maxFps?: number;
  /** How clear its pixels can be with a codec of the device: not at all, wholly or not, or to any degree. */
  clearness(codec?: string | null): "none" | "whole" | "any";
  /** What writes it: a container for what the device's encoders make, or an encoder of its own. */
  writer:
    | { openContainer(fastStart: FastStart): Promise<OutputFormat> }
    | { loadEncoder(): Promise<ExportEncoderFactory> };
}

const FORMATS: Record<ExportFormat, FormatFacts> = {
  mp4: {
    ...EXPORT_FILES.mp4,
    label: "MP4",
    hasPicture: true,
    hasSound: true,
    videoCodecs: EXPORT_VIDEO_CODECS,
    audioCodecs: EXPORT_AUDIO_CODECS,
    clearness: () => "none",
    writer: {
      openContainer: async (fastStart) => new (await import("mediabunny")).Mp4OutputFormat({ fastStart }),
    },
  },
  webm: {
    ...EXPORT_FILES.webm,
    label: "WebM",
    hasPicture: true,
    hasSound: true,
    videoCodecs: ["vp9", "av1", "vp8"],
    audioCodecs: ["opus"],
    // Players take the clear parts from VP8 and VP9 alone.
    clearness: (codec) => (codec === "av1" ? "none" : "any"),
    writer: { openContainer: async () => new (await import("mediabunny")).WebMOutputFormat() },
  },
  ogg: {
    ...EXPORT_FILES.ogg,
    label: "OGG",
    note: "OGG is audio-only — the export carries no video.",
    hasPicture: false,
    hasSound: true,
    videoCodecs: [],
    audioCodecs: ["opus"],
    clearness: () => "none",
    writer: { openContainer: async () => new (await import("mediabunny")).OggOutputFormat() },
  },
  mov: {
    ...EXPORT_FILES.mov,
    label: "MOV",
    hasPicture: true,
    hasSound: true,
    videoCodecs: [...EXPORT_VIDEO_CODECS, "prores"],
    audioCodecs: EXPORT_AUDIO_CODECS,
    clearness: () => "none",
    writer: {
      openContainer: async (fastStart) => new (await import("mediabunny")).MovOutputFormat({ fastStart }),
    },
  },
  gif: {
    ...EXPORT_FILES.gif,
    label: "GIF",
    note: "Loops forever, with no sound",
    hasPicture: true,
    hasSound: false,
    videoCodecs: null,
    audioCodecs: null,
    maxFps: GIF_MAX_FPS,
    clearness: () => "whole",
    writer: { loadEncoder: async () => (await import("@export/gif")).createGifEncoder },
  },
};

/** As people choose among them. */
export const EXPORT_FORMATS = Object.keys(FORMATS) as readonly ExportFormat[];

/** What is known of a format. Where none was chosen, and for one that only another version knows, that is MP4. */
export const factsOfFormat = (format: string | null | undefined): FormatFacts =>
  FORMATS[EXPORT_FORMATS.find((known) => known === format) ?? "mp4"];
