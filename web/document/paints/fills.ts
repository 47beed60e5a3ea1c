import { followMediaLength } from "@document/clips";
import type { AssetRecord } from "@document/sources";
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  appendChild,
  ChildOf,
  childrenInOrder,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  ScaleMode,
  setComponent,
} from "@document/world/core";
import { fillCropFromFit, isValidFillCrop, resetFillCrop } from "./crop";

export const NEW_FILL_COLOR = 0xe0e0e0;

/**
 * The fills of a layer, the rearmost first. A template draws on a surface of its own, which is no fill to the
 * person; `hideSurface` leaves it out.
 */
export function layerFillsOf(world: EditorWorld, layer: number, hideSurface = false): readonly number[] {
  const { Cache, Paint } = world.components;
  const fills = Cache.fills[layer] ?? [];
  return hideSurface ? fills.filter((fill) => Paint[fill] !== PaintKind.SURFACE) : fills;
}

/** Gives the fills these places. Surfaces that `fills` leaves out stay in front of them. */
export function placeFills(world: EditorWorld, layer: number, fills: readonly number[]): void {
  const { ItemIndex } = world.components;
  const others = layerFillsOf(world, layer).filter((fill) => !fills.includes(fill));
  for (const [index, fill] of [...fills, ...others].entries()) {
    if (ItemIndex[fill] !== index) setComponent(world, fill, ItemIndex, index);
  }
}

/** Adds a solid fill in front of the others, but behind the surface that `hideSurface` hides. */
export function appendFill(world: EditorWorld, layer: number, hideSurface = false): number {
  const { Paint, Color } = world.components;
  return world.history.transaction("Append fill", () => {
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    setComponent(world, fill, Color, NEW_FILL_COLOR);
    appendChild(world, fill, layer);
    const shown = layerFillsOf(world, layer, hideSurface);
    if (shown.length < layerFillsOf(world, layer).length) placeFills(world, layer, shown);
    return fill;
  });
}

/** Moves a fill by so many places towards the front. Beyond either end nothing happens. */
export function reorderFill(world: EditorWorld, fill: number, delta: number, hideSurface = false): void {
  const layer = parentOf(world, fill);
  if (layer === null) return;
  const fills = layerFillsOf(world, layer, hideSurface);
  const from = fills.indexOf(fill);
  const to = from + delta;
  if (from < 0 || to < 0 || to >= fills.length) return;
  world.history.transaction("Reorder fill", () =>
    placeFills(world, layer, fills.toSpliced(from, 1).toSpliced(to, 0, fill)),
  );
}

export const gradientStops = (world: EditorWorld, fill: number): readonly number[] => {
  const { ColorStop, Deleted } = world.components;
  return queryEntities(world, [ColorStop, noneOf(Deleted), ChildOf(fill)]);
};

export function addColorStop(
  world: EditorWorld,
  fill: number,
  data: { offset: number; color: number; opacity: number },
): number {
  const stop = createEntity(world);
  setComponent(world, stop, world.components.ColorStop, data);
  appendChild(world, stop, fill);
  return stop;
}

/** Makes a fill anew in the kind that a person chose, also when it has that kind already. */
export function resetFillTo(world: EditorWorld, fill: number, kind: "solid" | "gradient"): void {
  const { AssetId, Color, ImageCrop, KeyframeTrack, Paint, ScaleMode: Fit } = world.components;
  const layer = parentOf(world, fill);
  const followLength = followMediaLength(world, layer === null ? [] : [layer]);
  world.history.transaction("Change fill type", () => {
    for (const component of [Color, AssetId, Fit, ImageCrop]) detachComponent(world, fill, component);
    for (const child of childrenInOrder(world, fill, [])) {
      // Opacity means the same to every kind, so its animation stays.
      const isOpacity =
        hasComponent(world, child, KeyframeTrack) && KeyframeTrack.property[child] === "opacity";
      if (!isOpacity) deleteEntity(world, child);
    }
    if (kind === "solid") {
      setComponent(world, fill, Paint, PaintKind.SOLID);
      setComponent(world, fill, Color, NEW_FILL_COLOR);
    } else {
      setComponent(world, fill, Paint, PaintKind.LINEAR_GRADIENT);
      addColorStop(world, fill, { offset: 0, color: NEW_FILL_COLOR, opacity: 1 });
      addColorStop(world, fill, { offset: 1, color: 0x000000, opacity: 1 });
    }
    followLength();
  });
}

type MediaSize = Pick<AssetRecord, "width" | "height">;
interface CropBox {
  width: number;
  height: number;
  mediaWidth: number;
  mediaHeight: number;
}

/** The sides of a layer and of its picture, by which a crop is worked out; null while one isn't known. */
export function cropBoxOf(world: EditorWorld, layer: number, media: MediaSize | undefined): CropBox | null {
  const { Computed } = world.components;
  const box = {
    width: Computed.width[layer] ?? 0,
    height: Computed.height[layer] ?? 0,
    mediaWidth: media?.width ?? 0,
    mediaHeight: media?.height ?? 0,
  };
  return Object.values(box).every((side) => side > 0) ? box : null;
}

/** How a picture fills its layer. One that never got a mode is drawn whole. */
export function fitModeOf(world: EditorWorld, fill: number): ScaleMode {
  const { ScaleMode: Fit } = world.components;
  return (hasComponent(world, fill, Fit) ? Fit[fill] : undefined) ?? ScaleMode.FIT;
}

/** Chooses how a picture fills its layer. A crop begins where the former mode showed the picture. */
export function setFitMode(world: EditorWorld, layer: number, fill: number, mode: ScaleMode): void {
  const { AssetId, ImageCrop, ScaleMode: Fit } = world.components;
  const current = fitModeOf(world, fill);
  const hasCrop = hasComponent(world, fill, ImageCrop) && isValidFillCrop(ImageCrop[fill]);
  world.history.transaction("Fit mode", () => {
    if (mode === ScaleMode.CROP && !hasCrop) {
      const box = cropBoxOf(world, layer, world.assets.get(AssetId[fill] ?? ""));
      if (!box) return;
      const from = current === ScaleMode.CROP ? ScaleMode.COVER : current;
      const crop = fillCropFromFit(from, box.width, box.height, box.mediaWidth, box.mediaHeight);
      setComponent(world, fill, ImageCrop, crop);
    }
    if (mode !== current || !hasComponent(world, fill, Fit)) setComponent(world, fill, Fit, mode);
  });
}

const MEDIA_PAINTS: Partial<Record<AssetRecord["type"], PaintKind>> = {
  IMAGE: PaintKind.IMAGE,
  VIDEO: PaintKind.VIDEO,
  SEQUENCE: PaintKind.SEQUENCE,
};

/** Fills with a picture, a film or an image sequence of the project. Answers whether the fill took it. */
export function fillWithAsset(world: EditorWorld, layer: number, fill: number, asset: AssetRecord): boolean {
  const paint = MEDIA_PAINTS[asset.type];
  if (paint === undefined) return false;
  const { AssetId, Color, ColorStop, ImageCrop, Name, Paint, ScaleMode: Fit } = world.components;
  // A layer that is called like its file goes on being so.
  const isNamedAfterFile = Name[layer] !== undefined && Name[layer] === world.assets.get(AssetId[fill])?.name;
  const followLength = followMediaLength(world, [layer]);
  world.history.transaction("Change fill media", () => {
    if (isNamedAfterFile) setComponent(world, layer, Name, asset.name);
    for (const stop of gradientStops(world, fill)) detachComponent(world, stop, ColorStop);
    replaceTrackKeyframes(world, fill, "color", []);
    detachComponent(world, fill, Color);
    setComponent(world, fill, AssetId, asset.id);
    setComponent(world, fill, Paint, paint);
    const isCropped = hasComponent(world, fill, Fit) && Fit[fill] === ScaleMode.CROP;
    if (isCropped && cropBoxOf(world, layer, asset)) setComponent(world, fill, ImageCrop, resetFillCrop());
    else if (isCropped || !hasComponent(world, fill, Fit)) {
      detachComponent(world, fill, ImageCrop);
      setComponent(world, fill, Fit, ScaleMode.COVER);
    }
    followLength();
  });
  return true;
}
