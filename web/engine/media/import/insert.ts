import { applyCaptionLook } from "@engine/captions";
import { loadTranscriptWords, spokenSpan } from "@engine/clips";
import type { AssetRecord } from "@engine/media/source";
import { notices } from "@engine/page";
import { playbackClockFrame } from "@engine/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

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
    setComponent(world, layer, Caption, {});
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

/** Puts an asset's new layer into a frame; captions get their place and look there. */
export function addAssetLayer(world: EditorWorld, layer: number, frame: number): void {
  appendChild(world, layer, frame);
  styleCaption(world, layer);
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
  const delay = world.components.Computed.localTime[begins] ?? 0;
  const span = await transcriptSpan(asset);
  await world.history.whenFree();
  return world.history.transaction("Insert asset", () => {
    const layer = createAssetLayer(world, asset, span);
    setComponent(world, layer, world.components.Delay, delay);
    addAssetLayer(world, layer, begins);
    return layer;
  });
}

/**
 * Places assets with their centres at a point: in the parent's space, where they begin at its playhead, or the
 * canvas's without one.
 */
export async function placeAssetsAsLayers(
  world: EditorWorld,
  assets: readonly AssetRecord[],
  point: { x: number; y: number },
  parent: number | null = null,
): Promise<number[]> {
  // Among several, one that can't be read is placed without its length.
  const spans = await Promise.all(assets.map((asset) => transcriptSpan(asset).catch(() => null)));
  // A text or a name under edit may still be taken back, and would take the layers along.
  await world.history.whenFree();
  const { Computed, Delay, Position } = world.components;
  return world.history.transaction(assets.length === 1 ? "Place asset" : "Place assets", () =>
    assets.map((asset, i) => {
      const layer = createAssetLayer(world, asset, spans[i]!);
      // In a frame captions find their own place.
      if (parent === null) styleCaption(world, layer);
      const shift = i * CASCADE;
      setComponent(world, layer, Position, {
        x: Math.round(point.x + shift - (Computed.width[layer] ?? 0) / 2),
        y: Math.round(point.y + shift - (Computed.height[layer] ?? 0) / 2),
      });
      if (parent !== null) {
        setComponent(world, layer, Delay, playbackClockFrame(world, parent));
        addAssetLayer(world, layer, parent);
      }
      return layer;
    }),
  );
}

export const placeAsset = async (
  world: EditorWorld,
  asset: AssetRecord,
  point: { x: number; y: number },
  parent: number | null = null,
): Promise<number> => (await placeAssetsAsLayers(world, [asset], point, parent))[0]!;
