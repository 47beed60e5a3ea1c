/*
 * Turns the loose parameters of a template into two things: what is painted behind the recording,
 * and a full recording edit. Values of a wrong type or out of range are replaced or clamped on the
 * way, so an odd parameter still gives a result. Neither function changes the parameters it is
 * given.
 */
import { RECORDING_BACKGROUNDS } from "@document/paints";
import type { BackgroundSpec, TemplateParams } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { createRecordingEdit, parseFrameBackground, type RecordingEdit, readPointerLook } from "./edit";
import { recordingDurationSec } from "./pieces";
import { decodeCursorTrackCached } from "./pointer-track";
import { SCREENREC } from "./settings";
import { zoomsOf } from "./zooms";

/** What lies behind the recorded screen; null for nothing. */
export function resolveScreenrecBackground(params: TemplateParams): BackgroundSpec | null {
  const { background, backgroundColor, backgroundOpacity, backgroundGradient } = params;
  if (background === "none") return null;
  if (background === "custom") {
    // A negative opacity becomes 0. One of 1 or more is left out of the result below, so 1.5 gives
    // the same as 1.
    const opacity = typeof backgroundOpacity === "number" ? Math.max(0, backgroundOpacity) : 1;
    const color = typeof backgroundColor === "string" ? backgroundColor : "#1c1c1e";
    return { kind: "color", color, ...(opacity < 1 && { opacity }) };
  }
  // A gradient that cannot be parsed does not end here: it falls through to the presets, where an
  // unknown id gets the first one.
  if (background === "gradient" && typeof backgroundGradient === "object") {
    const gradient = parseFrameBackground({ ...backgroundGradient, kind: "gradient" });
    if (gradient?.kind === "gradient") return gradient;
  }
  const preset = RECORDING_BACKGROUNDS.find(({ id }) => id === background) ?? RECORDING_BACKGROUNDS[0];
  return preset.background;
}

/** What the parameters of a template say is done to its recording. Cuts and speeds are those of its film. */
export function screenrecEditFromParams(params: TemplateParams): RecordingEdit {
  const read = SCREENREC.read(params);
  // Supplies a complete edit, so that the result below has to replace just what the parameters
  // decide. Sizes are raised to at least 1.
  const fresh = createRecordingEdit({
    id: "studio-layer",
    name: "",
    width: Math.max(1, read.sourceWidth),
    height: Math.max(1, read.sourceHeight),
    durationMs: recordingDurationSec(params) * 1000,
    hasAudio: false,
    mimeType: "video/mp4",
    recordedAt: 0,
    cursor: decodeCursorTrackCached(read.cursorData),
  });
  // The spread comes first, or its defaults would win. With zooms switched off the list is empty,
  // though the parameters keep theirs.
  return {
    ...fresh,
    frame: {
      ...fresh.frame,
      padding: clamp(read.padding, 0, 1),
      roundness: clamp(read.roundness, 0, 1),
      // The template has a list of its own.
      shadow: 0,
    },
    zooms: read.zoomsOn ? zoomsOf(params) : [],
    cursor: readPointerLook({
      show: read.cursorShow,
      size: read.cursorSize,
      smoothing: read.cursorSmoothing,
      clickBounce: read.clickBounce,
      theme: read.cursorTheme,
      trail: read.cursorTrail,
      hideWhenIdle: read.hideWhenIdle,
      clickEffect: read.clickEffect,
    }),
  };
}
