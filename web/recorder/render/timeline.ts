import { clamp, type Size } from "@ground/basics";
import { clampRecordingTrim, type RecordingEdit } from "@templates/families/recording/edit";
import { croppedSize } from "@templates/families/recording/layout";
import { buildTakeTimeMap, type ShownStretch } from "@templates/families/recording/time-map";

const ASPECTS = { "16:9": 16 / 9, "9:16": 9 / 16, "1:1": 1, "4:5": 4 / 5 } as const;
const NAME_LENGTH = 120;

const even = (side: number) => Math.max(2, 2 * Math.round(side / 2));

const recordingOutputAspect = (aspect: RecordingEdit["frame"]["aspect"], { width, height }: Size): number =>
  aspect === "source" ? width / height : ASPECTS[aspect];

/** The film's size: its height is the chosen resolution. */
export function takeOutputSize(edit: RecordingEdit): Size {
  const ratio = recordingOutputAspect(edit.frame.aspect, croppedSize(edit));
  const height = even(edit.output.resolution);
  return { width: even(height * ratio), height };
}

export interface FrameTimeline {
  stretches: ShownStretch[];
  fps: number;
  count: number;
  durationMs: number;
  /** The moment of the recording that a frame shows. */
  sourceMsAt(frame: number): number;
}

export function takeFrameTimeline(edit: RecordingEdit): FrameTimeline {
  const stretches = buildTakeTimeMap(clampRecordingTrim(edit), edit.cuts, edit.speeds);
  const fps = clamp(Math.round(edit.output.fps), 1, 120);
  const length = stretches.at(-1)?.outputEndMs ?? 0;
  const count = length > 0 ? Math.max(1, Math.round((length / 1000) * fps)) : 0;
  return {
    stretches,
    fps,
    count,
    durationMs: Math.round((count * 1000) / fps),
    sourceMsAt(frame) {
      const at = Math.min(length, (frame * 1000) / fps);
      const shown = stretches.find(({ outputEndMs }) => outputEndMs > at) ?? stretches.at(-1);
      return shown
        ? Math.min(shown.sourceEndMs, shown.sourceStartMs + (at - shown.outputStartMs) * shown.rate)
        : 0;
    },
  };
}

const USUAL_BITS = 8_000_000;
const FEWEST_BITS = 1_500_000;

export function takeRenderBitrate(width: number, height: number, fps: number): number {
  const size = (width * height) / (1920 * 1080);
  const rate = Math.max(1, fps) / 30;
  return Math.max(FEWEST_BITS, Math.round(USUAL_BITS * size ** 0.9 * rate ** 0.75));
}

/** Encoders go beyond what they are told now and then. */
const FITTING_SHARE = 0.9;

/** The most that the pictures of a film may have when it is to be no larger than so many bytes. */
export const fittingBitrate = (bytes: number, durationMs: number, audioBits: number): number =>
  Math.round((FITTING_SHARE * 8 * bytes) / (durationMs / 1000)) - audioBits;

/** The name of a file after that of a take, without what file systems refuse. */
export function renderFileName(name: string, extension: string): string {
  const plain = name
    .replace(/[\\/:*?"<>|·-]+/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, NAME_LENGTH)
    .trim();
  return `${plain || "Recording"}.${extension}`;
}
