import { isAudioLayer } from "@canvas/edit/kinds";
import { type AssetRecord, awaitedPictureOf } from "@document/sources";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  notePictureChange,
  PaintKind,
} from "@document/world/core";
import { makeStillThumbnail } from "@picture/media/posters/still";
import type { ClipKind } from "../canvas/colors";

/** The media that a clip plays: its own, else that of its first fill with any. Hidden ones count where no other is. */
export function clipAsset(world: EditorWorld, clip: number): AssetRecord | null {
  const { AssetId, Cache, Hidden } = world.components;
  let hidden: AssetRecord | null = null;
  for (const holder of [clip, ...(Cache.fills[clip] ?? [])]) {
    const asset =
      AssetId[holder] && hasComponent(world, holder, AssetId) && world.assets.get(AssetId[holder]);
    if (!asset) continue;
    if (holder === clip || !hasComponent(world, holder, Hidden)) return asset;
    hidden ??= asset;
  }
  return hidden;
}

const ASSET_KINDS: Partial<Record<AssetRecord["type"], ClipKind>> = {
  VIDEO: "video",
  SEQUENCE: "video",
  IMAGE: "image",
  AUDIO: "audio",
  TRANSCRIPT: "caption",
};
export const assetClipKind = ({ type }: AssetRecord): ClipKind => ASSET_KINDS[type] ?? "shape";

/** What a clip is, for its colour and its icon. */
export function clipKind(world: EditorWorld, clip: number, asset: AssetRecord | null): ClipKind {
  const c = world.components;
  if (hasComponent(world, clip, c.Caption)) return "caption";
  if (c.Geometry[clip] === GeometryKind.TEXT && hasComponent(world, clip, c.Geometry)) return "text";
  if (hasComponent(world, clip, c.Scene)) return "scene";
  if (hasComponent(world, clip, c.Group)) return "group";
  if (hasComponent(world, clip, c.IsMask)) return "mask";
  if (hasComponent(world, clip, c.AdjustmentLayer)) return "adjustment";
  const paints = (c.Cache.fills[clip] ?? []).map((fill) => c.Paint[fill]);
  if (paints.includes(PaintKind.HTML) || paints.includes(PaintKind.SURFACE)) return "html";
  // A film may be there for its sound alone.
  if (isAudioLayer(world, clip)) return "audio";
  return asset ? assetClipKind(asset) : "shape";
}

const PICTURE_HEIGHT = 192;
/** One small picture for each asset, however large the file; null while there is none. */
const pictures = new WeakMap<AssetRecord, ImageBitmap | null>();

/** The picture of an image or of a sequence's first frame, as soon as it is read. */
export function clipPicture(asset: AssetRecord): ImageBitmap | null {
  if (!pictures.has(asset)) {
    pictures.set(asset, null);
    makeStillThumbnail(asset, { width: 0, height: PICTURE_HEIGHT })
      .then(createImageBitmap)
      .then(
        (picture) => {
          pictures.set(asset, picture);
          notePictureChange();
        },
        // The canvas tells of files that can't be read; the clip just stays without a picture.
        () => {},
      );
  }
  return pictures.get(asset) ?? null;
}

/** Whether a clip of the asset shows pictures of it. Of a file that isn't here it may have none. */
export const hasClipPictures = (world: EditorWorld, asset: AssetRecord): boolean =>
  awaitedPictureOf(world, asset.id) !== undefined ||
  (asset.type === "VIDEO" ? !asset.velkGap : clipPicture(asset) !== null);
