import type { TemplateFamily } from "../../registry/family";
import { resolveScreenrecBackground } from "./params";
import { piecesOf, shownSeconds, splitPiece, withPieces } from "./pieces";
import { zoomClips } from "./zooms";

export const SCREENREC_DEFAULTS = {
  durationSec: 10,
  sourceWidth: 1920,
  sourceHeight: 1080,
  padding: 0.25,
  roundness: 0.5,
  shadow: 0.6,
  background: "graphite",
  backgroundColor: "#1c1c1e",
  backgroundOpacity: 1,
  cursorShow: true,
  cursorSize: 1.5,
  cursorSmoothing: 0.67,
  cursorTheme: "classic",
  clickEffect: "none",
  clickBounce: 0.8,
  cursorTrail: 0.35,
  hideWhenIdle: false,
  zoomsOn: true,
  zooms: [],
  cursorData: "",
};

export const screenrec01: TemplateFamily = {
  id: "screenrec01",
  label: "Screen recording",
  motion: "A recorded screen before a background, with the pointer drawn anew and zooms where they help.",
  isSeamless: false,
  defaults: SCREENREC_DEFAULTS,
  slugs: ["screen-recording"],
  nameOf: () => "Screen recording",
  loopSec: shownSeconds,
  slots: () => 1,
  clips: zoomClips,
  backgroundOf: resolveScreenrecBackground,
  soundOf: piecesOf,
  split(params, seconds) {
    const pieces = splitPiece(piecesOf(params), seconds);
    return pieces && withPieces(params, pieces);
  },
  mediaParams(params, { duration, width, height }, isOther) {
    const next = {
      ...params,
      ...(duration && { durationSec: duration }),
      ...(width && height && { sourceWidth: width, sourceHeight: height }),
    };
    // The pointer and the cuts are those of the recording that was there.
    return isOther ? { ...next, cursorData: "", zooms: [], __velkSlotTrims: undefined } : next;
  },
  ofFilm: ["cursorData", "zooms", "zoomTiming"],
  load: async () => (await import("./contents")).contents,
};
