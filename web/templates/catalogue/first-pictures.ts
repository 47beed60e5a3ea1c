import { fillsNewTemplates } from "@engine/settings";
import type { EditorWorld } from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";
import { isSlotMedia } from "../programs";
import { resolveFamilySlots, type TemplateFamily } from "../registry/family";

/** A template with all of a full project's pictures would be no longer the one that was chosen. */
const MOST = 12;

/**
 * The photos and films that a new template shows: those that came last, and those that came together by name. None when
 * the person wants new templates empty.
 */
export function firstPicturesFor(
  world: EditorWorld,
  family: TemplateFamily,
  preset: TemplateParams,
): string[] {
  if (!fillsNewTemplates()) return [];
  const room = Math.min(MOST, resolveFamilySlots(family, preset));
  return [...world.assets.values()]
    .filter(({ id, velkStarterFingerprint }) => isSlotMedia(world, id) && !velkStarterFingerprint)
    .sort(
      (a, b) =>
        b.createdAt.localeCompare(a.createdAt) || a.name.localeCompare(b.name, undefined, { numeric: true }),
    )
    .slice(0, room)
    .map(({ id }) => id);
}
