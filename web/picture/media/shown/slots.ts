import type { AssetRecord } from "@document/sources";
import { attachComponent, type EditorWorld, hasComponent } from "@document/world/core";

export type DecoderSlot =
  "ImageDecoder" | "VideoDecoder" | "SequenceDecoder" | "CaptionDecoder" | "AudioDecoder";

/** What an entity holds in one of its decoder components. */
export const heldDecoder = <T>(world: EditorWorld, eid: number, slot: DecoderSlot): T | null =>
  (world.components[slot][eid] as T | null | undefined) ?? null;

/** Gives the entity a decoder, outside the history. The caller has disposed of the one before. */
export function holdDecoder(world: EditorWorld, eid: number, slot: DecoderSlot, decoder: unknown): void {
  attachComponent(world, eid, world.components[slot], false);
  world.components[slot][eid] = decoder;
}

export function dropDecoder(world: EditorWorld, eid: number, slot: DecoderSlot): void {
  const held = heldDecoder<{ dispose(): void }>(world, eid, slot);
  if (!held) return;
  world.components[slot][eid] = null;
  held.dispose();
}

/** The media behind an entity: undefined when it names none, null when the project has it no more. */
export function assetOf(world: EditorWorld, eid: number): AssetRecord | null | undefined {
  const { AssetId } = world.components;
  if (!hasComponent(world, eid, AssetId) || !AssetId[eid]) return undefined;
  return world.assets.get(AssetId[eid]) ?? null;
}
