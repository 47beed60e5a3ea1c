import { doAside } from "../aside";
import type { PictureRules } from "./open";
import type { PictureSource, SmallPictureRules } from "./read";

export { isVector, type PictureRules, type PictureType } from "./open";
export type { PictureFacts, PictureSource, SmallPicture } from "./read";

// Pictures come from strangers, and a small file can take minutes to draw: each is opened in a process of its own.

/** A small copy as RGBA pixels. */
export const samplePicture = (source: PictureSource, longSide: number, rules?: PictureRules) =>
  doAside("samplePicture", source, longSide, rules);

/** What lists want to know of a picture before they load it. A file that is none is refused, as the rules say. */
export const describePicture = (source: PictureSource, rules?: PictureRules) =>
  doAside("describePicture", source, rules);

/**
 * A copy whose longer side has at most these pixels, upright and without what the camera wrote into the file. Pictures
 * that are smaller keep their size; vector ones are drawn as large as asked, or in the size that they name.
 */
export const shrinkPicture = (source: PictureSource, longSide: number | "own", rules?: SmallPictureRules) =>
  doAside("shrinkPicture", source, longSide, rules);
