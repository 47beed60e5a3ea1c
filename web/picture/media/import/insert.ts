import { parentToLocalPoint } from "@document/camera";
import {
  addNewLayer,
  isSubtitleFile,
  loadTranscriptWords,
  type NewPlace,
  playheadIn,
  spokenSpan,
} from "@document/clips";
import { getEntityPixelSize } from "@document/commands";
import type { AssetRecord } from "@document/sources";
import { TRIM_TO_END } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  CaptionType,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  isLive,
  PaintKind,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { type Point, resizeEntity } from "@document/world/geometry";
import { notices } from "@ground/page";
import { applyCaptionLook } from "../captions";

const AUDIO_SIZE = { width: 500, height: 150 };
/** Pixels between layers that are placed together, so that none hides the others wholly. */
const CASCADE = 20;

const PAINT_OF: Partial<Record<AssetRecord["type"], PaintKind>> = {
  SEQUENCE: PaintKind.SEQUENCE,
  VIDEO: PaintKind.VIDEO,
  AUDIO: PaintKind.WAVEFORM,
};

interface TrimSeconds {
  start: number;
  end: number;
}

/** From the first spoken word to the last; null where nothing is said. Rejects when the file can't be read. */
const transcriptSpan = async (asset: AssetRecord): Promise<TrimSeconds | null> =>
  asset.type === "TRANSCRIPT" ? spokenSpan(await loadTranscriptWords(asset)) : null;

/** Makes the layer for an asset, without a parent. Call it inside a transaction. */
export function createAssetLayer(world: EditorWorld, asset: AssetRecord, span: TrimSeconds | null): number {
  const { Name, Geometry, Caption, Trim, Paint, AssetId, Hidden, Audio, KeepAspectRatio } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Name, asset.name);
  if (asset.type === "TRANSCRIPT") {
    setComponent(world, layer, Geometry, GeometryKind.TEXT);
    // Whoever wrote subtitles wrote lines.
    setComponent(world, layer, Caption, isSubtitleFile(asset) ? { type: CaptionType.WHISPER } : {});
    setComponent(world, layer, AssetId, asset.id);
    if (span) {
      const { frameRate } = world;
      setComponent(world, layer, Trim, {
        start: Math.round(span.start * frameRate),
        end: Math.round(span.end * frameRate),
      });
    }
    return layer;
  }
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PAINT_OF[asset.type] ?? PaintKind.IMAGE);
  setComponent(world, fill, AssetId, asset.id);
  appendChild(world, fill, layer);
  if (asset.type === "AUDIO") {
    attachComponent(world, fill, Hidden);
    attachComponent(world, layer, Audio);
    setComponent(world, layer, AssetId, asset.id);
    resizeEntity(world, layer, { ...AUDIO_SIZE });
  } else if (asset.width && asset.height) {
    const size = { width: Math.round(asset.width), height: Math.round(asset.height) };
    resizeEntity(world, layer, { ...size });
    setComponent(world, layer, KeepAspectRatio, size);
  }
  return layer;
}

/**
 * Puts an asset's new layer into a frame, where new things go; captions get their place and look there, and their times
 * count from its beginning. Music ends with the film under which it is put, whatever becomes of that.
 */
export function addAssetLayer(
  world: EditorWorld,
  layer: number,
  frame: number,
  { begin, position }: NewPlace = {},
): void {
  const { AssetId, Caption, Computed, Sequential, Trim } = world.components;
  const isMusic = world.assets.get(AssetId[layer])?.type === "AUDIO";
  const end = isMusic && !hasComponent(world, frame, Sequential) ? endOfFilm(world, frame) : 0;
  const isCaption = hasComponent(world, layer, Caption);
  addNewLayer(world, layer, frame, { begin: begin ?? (isCaption ? 0 : undefined), position });
  if ((Computed.start[layer] ?? 0) < end) setComponent(world, layer, Trim, { start: 0, end: TRIM_TO_END });
  styleCaption(world, layer);
}

/** When a frame's film ends: at the length that somebody gave it, else with the last layer that is to be seen. */
export function endOfFilm(world: EditorWorld, frame: number): number {
  const { Audio, Computed, Trim } = world.components;
  if (hasComponent(world, frame, Trim)) return Computed.end[frame] ?? 0;
  const seen = stackingOrderOf(world, frame).filter((eid) => !hasComponent(world, eid, Audio));
  return Math.max(0, ...seen.map((eid) => Computed.end[eid] ?? 0));
}

function styleCaption(world: EditorWorld, layer: number): void {
  if (hasComponent(world, layer, world.components.Caption)) applyCaptionLook(world, layer);
}

/** Adds an asset to the active frame, beginning at its playhead. The new layer; null without a frame. */
export async function insertAssetIntoScene(world: EditorWorld, asset: AssetRecord): Promise<number | null> {
  const begins = world.selection.scene;
  if (begins === null) {
    notices.info("Create a scene first", "Media goes into a scene.");
    return null;
  }
  const begin = playheadIn(world, begins);
  const span = await transcriptSpan(asset);
  await world.history.whenFree();
  return world.history.transaction("Insert asset", () => {
    const layer = createAssetLayer(world, asset, span);
    addAssetLayer(world, layer, begins, asset.type === "TRANSCRIPT" ? {} : { begin });
    return layer;
  });
}

function pointInFrame(world: EditorWorld, frame: number, point: Point | null): Point {
  if (point) return parentToLocalPoint(world, frame, point.x, point.y);
  const { width, height } = getEntityPixelSize(world, frame);
  return { x: width / 2, y: height / 2 };
}

/** Pixels between items that are spread. */
const SPACING = 40;

/** Spreads items in rows around a point. Answers the centre of each. */
export function layoutGridAround(
  sizes: readonly { width: number; height: number }[],
  center: { x: number; y: number },
): { x: number; y: number }[] {
  const columns = Math.ceil(Math.sqrt(sizes.length));
  const rows: (typeof sizes)[] = [];
  for (let at = 0; at < sizes.length; at += columns) rows.push(sizes.slice(at, at + columns));
  const widths = rows.map((row) => row.reduce((sum, { width }) => sum + width + SPACING, -SPACING));
  const heights = rows.map((row) => Math.max(...row.map(({ height }) => height)));
  const left = center.x - Math.max(...widths) / 2;
  let top = center.y - heights.reduce((sum, height) => sum + height + SPACING, -SPACING) / 2;
  return rows.flatMap((row, at) => {
    const y = top + heights[at]! / 2;
    top += heights[at]! + SPACING;
    let x = left;
    return row.map(({ width }) => {
      const place = { x: x + width / 2, y };
      x += width + SPACING;
      return place;
    });
  });
}

/**
 * Places assets with their centres at a point of the canvas, or in the middle of a frame. In a frame they begin at its
 * playhead, and lie on a pile, as it has no room to spread several. One that went while the files were read leaves them
 * on the canvas.
 */
export async function placeAssetsAsLayers(
  world: EditorWorld,
  assets: readonly AssetRecord[],
  point: Point | null,
  frame: number | null = null,
): Promise<number[]> {
  // Among several, one that can't be read is placed without its length.
  const spans = await Promise.all(assets.map((asset) => transcriptSpan(asset).catch(() => null)));
  // A text or a name under edit may still be taken back, and would take the layers along.
  await world.history.whenFree();
  const { Computed, Position } = world.components;
  const parent = frame !== null && isLive(world, frame) ? frame : null;
  return world.history.transaction(assets.length === 1 ? "Place asset" : "Place assets", () => {
    const layers = assets.map((asset, i) => createAssetLayer(world, asset, spans[i]!));
    // In a frame captions find their own place.
    if (parent === null) for (const layer of layers) styleCaption(world, layer);
    const sizes = layers.map((layer) => ({
      width: Computed.width[layer] ?? 0,
      height: Computed.height[layer] ?? 0,
    }));
    const centers =
      parent === null
        ? layoutGridAround(sizes, point ?? { x: 0, y: 0 })
        : sizes.map((_, i) => {
            const { x, y } = pointInFrame(world, parent, point);
            return { x: x + i * CASCADE, y: y + i * CASCADE };
          });
    layers.forEach((layer, i) => {
      const position = {
        x: Math.round(centers[i]!.x - sizes[i]!.width / 2),
        y: Math.round(centers[i]!.y - sizes[i]!.height / 2),
      };
      if (parent === null) setComponent(world, layer, Position, position);
      else addAssetLayer(world, layer, parent, { position });
    });
    return layers;
  });
}

export const placeAsset = async (
  world: EditorWorld,
  asset: AssetRecord,
  point: { x: number; y: number },
  frame: number | null = null,
): Promise<number> => (await placeAssetsAsLayers(world, [asset], point, frame))[0]!;
