/*
 * Describes the screen recording family to the registry: its defaults, its single slot, and how
 * its length, clips, sound and background follow from the parameters. The drawing code is not
 * imported here but loaded on demand. Splitting and swapping the media return new parameters and
 * leave the given ones as they are.
 */
import type { TemplateFamily } from "../../registry/family";
import { resolveScreenrecBackground } from "./params";
import { piecesOf, shownSeconds, splitPiece, withPieces } from "./pieces";
import { SCREENREC } from "./settings";
import { zoomClips } from "./zooms";

export const screenrec01: TemplateFamily = {
  id: "screenrec01",
  label: "Screen recording",
  motion: "A recorded screen before a background, with the pointer drawn anew and zooms where they help.",
  isSeamless: false,
  defaults: SCREENREC.defaults,
  slugs: ["screen-recording"],
  nameOf: () => "Screen recording",
  loopSec: shownSeconds,
  slots: () => 1,
  clips: zoomClips,
  backgroundOf: resolveScreenrecBackground,
  soundOf: piecesOf,
  // Passes on the empty result of `splitPiece` when there is nothing to split, so callers have to
  // check for it.
  split(params, seconds) {
    const pieces = splitPiece(piecesOf(params), seconds);
    return pieces && withPieces(params, pieces);
  },
  // Takes over only what is known about the new media. A duration of 0 or a missing one keeps the
  // earlier value, and the sides are replaced only as a pair so that the aspect never mixes two
  // recordings.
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
