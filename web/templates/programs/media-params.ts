import { isSceneStatic } from "@canvas/offline";
import { findEntityByKey, getEntityPixelSize, referencedFrameKey } from "@document/commands";
import { playedFrames } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import type { PictureSize } from "../draw/cards";
import { editedSizes } from "../draw/slot-pictures";
import { FAMILIES } from "../families/index";
import type { TemplateFamily } from "../registry/family";
import { readSlotTrims, visibleSlotImages } from "../slots/edits";
import { isSampleCardPath } from "../slots/sample-cards";
import { trimmedVideoDuration } from "../slots/timing";
import type { TemplateSettings } from "./text";

/** What a template sets by the photos and films in its slots. */

/** A film in a slot, or a frame in which something moves, with its length; undefined for a picture. */
function filmIn(world: EditorWorld, image: string): Parameters<typeof trimmedVideoDuration>[0] {
  const key = referencedFrameKey(image);
  const frame = key === null ? null : findEntityByKey(world, key);
  if (frame === null) return world.assets.get(image);
  if (isSceneStatic(world, frame)) return undefined;
  const { start, end } = playedFrames(world, frame);
  return { type: "VIDEO", duration: (end - start) / world.frameRate };
}

export function withPictures(
  world: EditorWorld,
  family: TemplateFamily,
  params: TemplateParams,
  images: readonly string[],
  former: readonly string[] = [],
): TemplateParams {
  if (!family.followPictures) return params;
  const trims = readSlotTrims(params, images.length);
  const films = images.map((image, slot) => trimmedVideoDuration(filmIn(world, image), trims[slot]));
  // Hiding one leaves the others where they are.
  const before = visibleSlotImages(former, params).filter(
    (image) => image && !isSampleCardPath(image),
  ).length;
  // Sample cards only hold the places of pictures.
  const shown = images.every(isSampleCardPath) ? [] : visibleSlotImages(films, params);
  return family.followPictures(params, shown, before);
}

/** The parameters of a template that shows these pictures, and showed the former ones before. */
export function withMedia(
  world: EditorWorld,
  family: TemplateFamily,
  params: TemplateParams,
  images: readonly string[],
  formerImages: readonly string[] = [],
): TemplateParams {
  const [[image], [former]] = [images, formerImages];
  const media = image && image !== former ? world.assets.get(image) : undefined;
  const fitting = media && family.mediaParams ? family.mediaParams(params, media, Boolean(former)) : params;
  return withPictures(world, family, fitting, images, formerImages);
}

/** The parameters with which a template is stored: its background is a fill of its frame or layer. */
export const withoutBackground = (
  { backgroundOf }: TemplateFamily,
  params: TemplateParams,
): TemplateParams => (backgroundOf?.(params) ? { ...params, background: "none" } : params);

/** The size of the picture that a template shows first, as it is turned and cropped; null where there is none. */
export function firstPictureSize(
  world: EditorWorld,
  { template, images, params }: Pick<TemplateSettings, "template" | "images" | "params">,
): PictureSize | null {
  const [image] = visibleSlotImages(images, params, FAMILIES.get(template)?.slots?.(params));
  if (!image) return null;
  const key = referencedFrameKey(image);
  const frame = key === null ? null : findEntityByKey(world, key);
  const { width = 0, height = 0 } =
    frame === null ? (world.assets.get(image) ?? {}) : getEntityPixelSize(world, frame);
  if (!(width > 0 && height > 0)) return null;
  const { slotShape } = FAMILIES.get(template) ?? {};
  return editedSizes([{ width, height }], params, (slot) => slotShape?.(params, slot))[0];
}
