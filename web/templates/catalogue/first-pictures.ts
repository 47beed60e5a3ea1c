import type { AssetRecord } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { fillsNewTemplates } from "@ground/settings";
import { isSlotMedia } from "../programs";
import { resolveFamilySlots, type SlotShape, type TemplateFamily } from "../registry/family";
import { addImages } from "../slots/slots";

/** A template with all of a full project's pictures would be no longer the one that was chosen. */
const MOST = 12;

/** How far a picture's shape is from that of a slot; nearly the same ones are as good. */
function misfit({ width = 0, height = 0 }: AssetRecord, shape: SlotShape | null | undefined): number {
  if (!shape || !(width > 0 && height > 0)) return 0;
  return Math.round(Math.abs(Math.log((width * shape.height) / (height * shape.width))) * 2);
}

/**
 * The photos and films that a new template shows: those that came last, and of those that came together first what has the
 * shape of its screen, then by name. None when the person wants new templates empty.
 */
export function firstPicturesFor(
  world: EditorWorld,
  family: TemplateFamily,
  preset: TemplateParams,
): string[] {
  if (!fillsNewTemplates()) return [];
  const shape = family.slotShape?.(preset, 0);
  const room = Math.min(MOST, resolveFamilySlots(family, preset));
  const pictures = [...world.assets.values()]
    .filter(({ id, velkStarterFingerprint }) => isSlotMedia(world, id) && !velkStarterFingerprint)
    .sort(
      (a, b) =>
        b.createdAt.localeCompare(a.createdAt) ||
        misfit(a, shape) - misfit(b, shape) ||
        a.name.localeCompare(b.name, undefined, { numeric: true }),
    )
    .map(({ id }) => id);
  return addImages([], pictures.slice(0, room), room, undefined, family.slotByHand?.(preset)).map(
    ({ image }) => image,
  );
}
