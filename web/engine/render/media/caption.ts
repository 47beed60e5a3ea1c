import { createSlots } from "@engine/basics";
import type { AssetRecord } from "@engine/media/source";
import { type CaptionType, type EditorWorld, hasComponent } from "@engine/world/core";
import { assetOf, dropDecoder, heldDecoder, holdDecoder } from "./slots";

/** Writes the words spoken at a time into a caption layer, and draws what its style adds. */
export interface CaptionStyleDecoder {
  readonly type: CaptionType;
  readonly asset: AssetRecord;
  readonly ready: boolean;
  /** Settles once the words are there, or can't be read. */
  readonly initialized: Promise<void>;
  applyStyles(world: EditorWorld, eid: number): void;
  seekTo(world: EditorWorld, eid: number, seconds: number): void;
  draw(world: EditorWorld, eid: number): void;
  dispose(): void;
}

type CreateCaptionDecoder = (type: CaptionType, asset: AssetRecord) => CaptionStyleDecoder | null;
/** For the folder that knows the caption styles; without it caption layers show their own text. */
export const captionStyles = createSlots<{ createDecoder: CreateCaptionDecoder }>("caption styles", {
  createDecoder: () => null,
});

export function getCaptionDecoder(world: EditorWorld, eid: number): CaptionStyleDecoder | null {
  const asset = assetOf(world, eid);
  if (asset === undefined) return null;
  if (!asset) {
    dropDecoder(world, eid, "CaptionDecoder");
    return null;
  }
  const { Caption, TextStyle } = world.components;
  const type = Caption.type[eid] ?? 0;
  const current = heldDecoder<CaptionStyleDecoder>(world, eid, "CaptionDecoder");
  if (current?.type === type && current.asset.id === asset.id) return current;
  dropDecoder(world, eid, "CaptionDecoder");
  const decoder = captionStyles.createDecoder(type, asset);
  if (!decoder) return null;
  holdDecoder(world, eid, "CaptionDecoder", decoder);
  // Whoever sets another type restyles the layer with it, as one step to undo.
  if (!hasComponent(world, eid, TextStyle)) decoder.applyStyles(world, eid);
  return decoder;
}
