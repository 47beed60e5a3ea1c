import type { TemplateParams } from "@engine/world/templates";
import type { PictureSize } from "../draw/cards";
import { flatVariantOf, hasFlatPhone } from "./flat-device";
import { postHeightOf } from "./post";
import { socialSlideKind } from "./slides";
import { storyHeight } from "./story";

/** The height of a story or a post that shows whole, for a width of 1; null for what fills any shape. */
export function mockupHeightForWidth(params: TemplateParams, picture: PictureSize | null): number | null {
  const kind = socialSlideKind(params);
  // On a device in space it is a part of that.
  if (!kind || params.device !== kind) return null;
  if (hasFlatPhone(params)) {
    const { width, height } = flatVariantOf(params.flatPhone).geometry;
    return height / width;
  }
  return kind === "story" ? storyHeight(params) : postHeightOf(params, picture);
}
