import { findEntityByKey, getEntityPixelSize, referencedFrameKey } from "@engine/world/commands";
import { type EditorWorld, setComponent } from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import type { TemplateParams } from "@engine/world/templates";
import type { PictureSize } from "../draw/cards";
import type { TemplateFamily } from "../registry/family";
import { readSlotTrims, visibleSlotImages } from "../slots/edits";
import { isSampleCardPath } from "../slots/sample-cards";
import { trimmedVideoDuration } from "../slots/timing";
import { loadedFamily } from "./run";
import { hostKind } from "./surfaces";
import type { TemplateHeader } from "./text";

/** What a template sets by the photos and films in its slots. */

export function withPictures(
  world: EditorWorld,
  family: TemplateFamily,
  params: TemplateParams,
  images: readonly string[],
  former: readonly string[] = [],
): TemplateParams {
  if (!family.followPictures) return params;
  const trims = readSlotTrims(params, images.length);
  const films = images.map((image, slot) => trimmedVideoDuration(world.assets.get(image), trims[slot]));
  const before = former.filter((image) => image && !isSampleCardPath(image)).length;
  return family.followPictures(params, visibleSlotImages(films, params), before);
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

function sizeOfImage(world: EditorWorld, image: string | undefined): PictureSize | null {
  if (!image) return null;
  const key = referencedFrameKey(image);
  const frame = key === null ? null : findEntityByKey(world, key);
  const { width = 0, height = 0 } =
    frame === null ? (world.assets.get(image) ?? {}) : getEntityPixelSize(world, frame);
  return width > 0 && height > 0 ? { width, height } : null;
}

/** By how much a height may differ from the one that a layer needs: layers lie on whole pixels. */
const ROUNDING = 1.5;

/** A layer that is as high as its template needs stays so, around its middle. Call it inside a transaction. */
export function keepOwnHeight(
  world: EditorWorld,
  host: number,
  before: TemplateHeader,
  after: TemplateHeader,
): void {
  const contents = loadedFamily(after.template);
  if (!contents?.ownHeight || hostKind(world, host) !== "layer") return;
  const { width, height } = getEntityPixelSize(world, host);
  const heightOf = ({ params, images }: TemplateHeader) => {
    const [first] = visibleSlotImages(images, params);
    return width * (contents.ownHeight?.(params, sizeOfImage(world, first)) ?? 0);
  };
  const [former, next] = [heightOf(before), heightOf(after)];
  if (!former || !next || Math.abs(next - former) < 0.5 || Math.abs(height - former) > ROUNDING) return;
  const { Position } = world.components;
  const rounded = Math.round(next);
  setComponent(world, host, Position, {
    x: Position.x[host],
    y: Math.round(Position.y[host] - (rounded - height) / 2),
  });
  resizeEntity(world, host, { width, height: rounded });
}
