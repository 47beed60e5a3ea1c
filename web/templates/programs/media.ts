import type { EditorWorld } from "@engine/world/core";
import { FAMILIES } from "../registry/families";
import { hiddenSlots, slotCrops, slotLooks, slotTints, slotTrims } from "../slots/edits";
import { isSampleCard } from "../slots/sample-cards";
import { shownTemplate } from "./run";
import { editTemplate } from "./save";
import type { StoredTemplate } from "./text";

const SHOWN_TYPES = new Set<string | undefined>(["IMAGE", "VIDEO"]);

/** Whether a template can show an asset in a slot. */
export const isSlotMedia = (world: EditorWorld, assetId: string): boolean =>
  SHOWN_TYPES.has(world.assets.get(assetId)?.type);

const slotCount = ({ template, params }: StoredTemplate) =>
  FAMILIES.get(template)?.slots?.(params) ?? Number.POSITIVE_INFINITY;

const ownImages = ({ images }: StoredTemplate) => images.filter((image) => image && !isSampleCard(image));

/** Whether all slots of a template hold pictures of the person's, so that the next one takes the place of another. */
export function isTemplateFull(world: EditorWorld, host: number): boolean {
  const shown = shownTemplate(world, host);
  return shown !== null && ownImages(shown).length >= slotCount(shown);
}

/** Puts media into a template behind those that it has; in a full one they take the places of the last. */
export function addMediaToTemplate(world: EditorWorld, host: number, assetIds: readonly string[]): boolean {
  const added = assetIds.filter((id) => isSlotMedia(world, id));
  return editTemplate(world, host, "Add media to template", (shown) => {
    if (!added.length) return null;
    const present = ownImages(shown).length ? shown.images : [];
    const room = slotCount(shown);
    const first = Math.max(0, Math.min(present.length, room - added.length));
    const images = [...present.slice(0, first), ...added].slice(0, room);
    let params = shown.params;
    for (const edits of [hiddenSlots, slotCrops, slotTrims, slotTints, slotLooks])
      params = edits.write(params, edits.read(params, first));
    return { images, params };
  });
}
