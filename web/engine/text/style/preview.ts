import type { EditorWorld } from "@engine/world/core";
import { applyTextStyle } from "./commands";
import type { TextStylePatch } from "./keys";

let previewed: EditorWorld | null = null;

/**
 * Shows texts in another style while an entry of a menu is pointed at. The change is a level of the history that is
 * always taken back, so it leaves neither a step nor a trace on the texts.
 */
export function previewTextStyle(world: EditorWorld, texts: readonly number[], patch: TextStylePatch): void {
  endTextStylePreview(previewed ?? world);
  previewed = world;
  world.history.startTransaction("Style text");
  for (const text of texts) applyTextStyle(world, text, patch);
}

export function endTextStylePreview(world: EditorWorld): void {
  if (previewed !== world) return;
  previewed = null;
  world.history.rollbackTransaction();
}

export const isTextStylePreviewActive = (world: EditorWorld): boolean => previewed === world;
