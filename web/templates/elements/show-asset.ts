/*
 * Puts an asset's file onto a layer entity, or marks the layer as waiting for one. Sound and
 * transcripts are tied to the layer itself, while images and videos become a paint among its
 * fills. What the caller states in the props wins over what the asset would supply, and a size
 * that the layer already has survives a picture or a wait.
 */
import { GENERATION_RATIOS, generatedSize } from "@contracts/generation";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  hasComponent,
  PaintKind,
  paintTraits,
  ScaleMode,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import type { AssetSpec } from "./generate";
import type { Props } from "./timing";
import { codeOf } from "./values";

const AUDIO_SIZE = { width: 500, height: 150 };

/** Has a layer show or play a file. `spoken` tells of a transcript when its words are said, in seconds. */
export function showAsset(
  world: EditorWorld,
  eid: number,
  asset: AssetRecord,
  props: Props,
  spoken: { start: number; end: number } | null,
): void {
  const { AssetId, Name, Trim } = world.components;
  if (props.name === undefined) setComponent(world, eid, Name, asset.name);
  if (asset.type === "TRANSCRIPT" || asset.type === "AUDIO") setComponent(world, eid, AssetId, asset.id);
  if (asset.type === "AUDIO") resizeEntity(world, eid, { ...AUDIO_SIZE });
  // Trim counts in frames: words said from 1.5 to 4 seconds at 30 frames a second give 45 to 120.
  if (spoken)
    setComponent(world, eid, Trim, {
      start: Math.round(spoken.start * world.frameRate),
      end: Math.round(spoken.end * world.frameRate),
    });
  if (asset.type === "IMAGE" || asset.type === "VIDEO") showPicture(world, eid, asset, props);
}

/** In place of the picture that the layer has, else behind its paints. */
function showPicture(world: EditorWorld, eid: number, asset: AssetRecord, { objectFit }: Props): void {
  const { AssetId, Cache, ItemIndex, Paint, ScaleMode: Mode, Size } = world.components;
  const others = Cache.fills[eid] ?? [];
  // Reusing the picture paint keeps its place among the fills, and its scale mode unless
  // `objectFit` is given.
  const before = others.find((fill) => paintTraits(Paint[fill]).isPicture);
  const paint = before ?? createEntity(world);
  setComponent(world, paint, Paint, asset.type === "VIDEO" ? PaintKind.VIDEO : PaintKind.IMAGE);
  if (objectFit !== undefined) setComponent(world, paint, Mode, codeOf("objectFit", ScaleMode, objectFit));
  else if (before === undefined) setComponent(world, paint, Mode, ScaleMode.COVER);
  setComponent(world, paint, AssetId, asset.id);
  if (before !== undefined) return;
  appendChild(world, paint, eid);
  // One below the lowest index puts the picture behind the rest: fills at 0 and 2 give -1.
  if (others.length)
    setComponent(world, paint, ItemIndex, Math.min(...others.map((fill) => ItemIndex[fill] ?? 0)) - 1);
  if (!hasComponent(world, eid, Size) && asset.width && asset.height)
    resizeEntity(world, eid, { width: asset.width, height: asset.height });
}

/** Shows a layer as one that waits for what is being made for it. */
export function markGenerating(world: EditorWorld, eid: number, { aspectRatio }: AssetSpec): void {
  const { Generating, Size } = world.components;
  attachComponent(world, eid, Generating, false);
  if (hasComponent(world, eid, Size)) return;
  // A ratio that is missing or not in the list falls back to 16:9.
  const ratio = GENERATION_RATIOS.find((one) => one === aspectRatio) ?? "16:9";
  resizeEntity(world, eid, generatedSize(ratio));
}
