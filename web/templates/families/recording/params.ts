import { RECORDING_BACKGROUNDS } from "@document/paints";
import type { BackgroundSpec, TemplateParams } from "@document/world/templates";
import { createRecordingEdit, parseFrameBackground, type RecordingEdit, readPointerLook } from "./edit";
import { recordingDurationSec } from "./pieces";
import { decodeCursorTrackCached } from "./pointer-track";
import { zoomsOf } from "./zooms";

/** What lies behind the recorded screen; null for nothing. */
export function resolveScreenrecBackground(params: TemplateParams): BackgroundSpec | null {
  const { background, backgroundColor, backgroundOpacity, backgroundGradient } = params;
  if (background === "none") return null;
  if (background === "custom") {
    const opacity = typeof backgroundOpacity === "number" ? Math.max(0, backgroundOpacity) : 1;
    const color = typeof backgroundColor === "string" ? backgroundColor : "#1c1c1e";
    return { kind: "color", color, ...(opacity < 1 && { opacity }) };
  }
  if (background === "gradient" && typeof backgroundGradient === "object") {
    const gradient = parseFrameBackground({ ...backgroundGradient, kind: "gradient" });
    if (gradient?.kind === "gradient") return gradient;
  }
  const preset = RECORDING_BACKGROUNDS.find(({ id }) => id === background) ?? RECORDING_BACKGROUNDS[0];
  return preset.background;
}

const numberOr = (value: unknown, fallback: number) =>
  typeof value === "number" && Number.isFinite(value) ? value : fallback;
const shareOr = (value: unknown, fallback: number) => Math.min(1, Math.max(0, numberOr(value, fallback)));

/** What the parameters of a template say is done to its recording. Cuts and speeds are those of its film. */
export function screenrecEditFromParams(params: TemplateParams): RecordingEdit {
  const look = readPointerLook({
    show: params.cursorShow,
    size: params.cursorSize,
    smoothing: params.cursorSmoothing,
    clickBounce: params.clickBounce,
    theme: params.cursorTheme,
    trail: params.cursorTrail,
    hideWhenIdle: params.hideWhenIdle,
    clickEffect: params.clickEffect,
  });
  const fresh = createRecordingEdit({
    id: "studio-layer",
    name: "",
    width: Math.max(1, numberOr(params.sourceWidth, 1920)),
    height: Math.max(1, numberOr(params.sourceHeight, 1080)),
    durationMs: recordingDurationSec(params) * 1000,
    hasAudio: false,
    mimeType: "video/mp4",
    recordedAt: 0,
    cursor: decodeCursorTrackCached(params.cursorData),
  });
  return {
    ...fresh,
    frame: {
      ...fresh.frame,
      padding: shareOr(params.padding, fresh.frame.padding),
      roundness: shareOr(params.roundness, fresh.frame.roundness),
      // The template has a list of its own.
      shadow: 0,
    },
    zooms: params.zoomsOn === false ? [] : zoomsOf(params),
    cursor: look,
  };
}
