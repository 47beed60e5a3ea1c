import type { AssetRecord } from "@document/sources";
import { type CaptionType, type EditorWorld, hasComponent } from "@document/world/core";
import { createSlots } from "@ground/basics";
import { assetOf, dropDecoder, heldDecoder, holdDecoder } from "./slots";

/** Writes the words spoken at a time into a caption layer, and draws what its style adds. */
export interface CaptionStyleDecoder {
  readonly type: CaptionType;
  readonly asset: AssetRecord;
  readonly ready: boolean;
  /** Settles once the words are there, or can't be read. */
  readonly initialized: Promise<void>;
  /** All of them. */
  readonly words: string;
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

/** All words that the captions among these layers will show: they stand in no text. */
export async function captionWordsOf(world: EditorWorld, layers: readonly number[]): Promise<string> {
  const captions = layers.filter((eid) => hasComponent(world, eid, world.components.Caption));
  const decoders = captions.flatMap((eid) => getCaptionDecoder(world, eid) ?? []);
  await Promise.all(decoders.map(({ initialized }) => initialized));
  return decoders.map(({ words }) => words).join(" ");
}
