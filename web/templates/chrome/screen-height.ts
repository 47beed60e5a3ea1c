import type { PictureSize } from "../draw/cards";
import type { MockupParams } from "../families/mockup01/params";
import { flatVariantOf, hasFlatPhoneVariant } from "./flat-device";
import { postHeightOf } from "./post";
import { drawnScreenOf } from "./screens";
import { socialSlideKind } from "./slides";
import { storyHeight } from "./story";

/** The height of a story, a post or a flat device that shows whole, for a width of 1; null for what fills any shape. */
export function mockupHeightForWidth(params: MockupParams, picture: PictureSize | null): number | null {
  const kind = socialSlideKind(params);
  const isAlone = kind !== null && params.device === kind;
  if (drawnScreenOf(params) === "flat" || (isAlone && hasFlatPhoneVariant(params))) {
    const { width, height } = flatVariantOf(params.flatPhone).geometry;
    return height / width;
  }
  // On a device in space it is a part of that.
  if (!isAlone) return null;
  return kind === "story" ? storyHeight(params) : postHeightOf(params, picture);
}
