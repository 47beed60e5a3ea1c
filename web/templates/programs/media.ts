import { findEntityByKey, referencedFrameKey } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { AVATAR_KEYS } from "../chrome/brush";
import { drawnScreenOf } from "../chrome/screens";
import { FAMILIES } from "../families/index";
import { resolveFamilySlots } from "../registry/family";
import { isSampleCardPath } from "../slots/sample-cards";
import { addImages, newSlot, slotsOf, withImage, withSlots } from "../slots/slots";
import { editTemplate } from "./edit";
import { shownTemplate } from "./run";
import type { TemplateSettings } from "./text";

const SHOWN_TYPES = new Set<string | undefined>(["IMAGE", "VIDEO"]);

/** Whether a template can show an asset in a slot. */
export const isSlotMedia = (world: EditorWorld, assetId: string): boolean =>
  SHOWN_TYPES.has(world.assets.get(assetId)?.type);

const slotCount = ({ template, params }: TemplateSettings) =>
  resolveFamilySlots(FAMILIES.get(template), params);

const ownImages = ({ images }: TemplateSettings) =>
  images.filter((image) => image && !isSampleCardPath(image));

/** Whether all slots of a template hold pictures of the person's, so that the next one takes the place of another. */
export function isTemplateFull(world: EditorWorld, host: number): boolean {
  const shown = shownTemplate(world, host);
  return shown !== null && ownImages(shown).length >= slotCount(shown);
}

/** Docks and home screens show a frame or picture as the person's own icon. */
export const usesDeviceChrome = (params: TemplateParams): boolean =>
  ["dock", "home"].includes(drawnScreenOf(params) ?? "");

export const setStoryAvatarImage = (
  world: EditorWorld,
  host: number,
  label: string,
  image: string,
): boolean =>
  editTemplate(world, host, label, ({ params }) => {
    const shownBy = `${drawnScreenOf(params)}Show_user`;
    const icon = { [AVATAR_KEYS.assetKey]: image, [AVATAR_KEYS.modeKey]: "image" };
    return { params: { ...params, ...icon, ...(params[shownBy] === false && { [shownBy]: true }) } };
  });

/** Puts assets or frames into a template behind those that it has; in a full one the first takes another's place. */
export function addToSlots(
  world: EditorWorld,
  host: number,
  label: string,
  images: readonly string[],
): boolean {
  const template = shownTemplate(world, host);
  if (template && images.length && !slotCount(template) && usesDeviceChrome(template.params))
    return setStoryAvatarImage(world, host, label, images[0]);
  return editTemplate(world, host, label, (shown) => {
    const present = ownImages(shown).length ? slotsOf(shown) : [];
    const byHand = FAMILIES.get(shown.template)?.slotByHand?.(shown.params);
    return withSlots(shown, addImages(present, images, slotCount(shown), undefined, byHand));
  });
}

/** A frame in a slot that is a template itself, such as a post of a carousel: it takes what is meant for its slot. */
export function templateInSlot(world: EditorWorld, image = ""): number | null {
  const key = referencedFrameKey(image);
  const frame = key === null ? null : findEntityByKey(world, key);
  return frame !== null && shownTemplate(world, frame) ? frame : null;
}

/**
 * Where a template shows nothing but others, as a carousel of posts does, each empty one of these gets a picture.
 * Answers those that are left.
 */
export function fillShownTemplates(
  world: EditorWorld,
  host: number,
  label: string,
  images: readonly string[],
): readonly string[] {
  const inner = (shownTemplate(world, host)?.images ?? []).map((image) => templateInSlot(world, image));
  // A scene becomes a slide of its own: it may be one of those that show here already.
  if (inner.includes(null) || images.some((image) => referencedFrameKey(image) !== null)) return images;
  const isEmpty = (frame: number) => {
    const shown = shownTemplate(world, frame)!;
    return !ownImages(shown).length && slotCount(shown) > 0;
  };
  let left = images;
  for (const frame of inner) {
    if (frame !== null && left.length && isEmpty(frame) && addToSlots(world, frame, label, left.slice(0, 1)))
      left = left.slice(1);
  }
  return left;
}

export function addMediaToTemplate(world: EditorWorld, host: number, assetIds: readonly string[]): boolean {
  const label = "Add media to template";
  const added = assetIds.filter((id) => isSlotMedia(world, id));
  return world.history.transaction(label, () => {
    const left = fillShownTemplates(world, host, label, added);
    return (added.length > 0 && !left.length) || addToSlots(world, host, label, left);
  });
}

/** Puts media in the place of one picture, or where there is none yet; those after the first follow it. */
export function replaceTemplateMedia(
  world: EditorWorld,
  host: number,
  image: number,
  assetIds: readonly string[],
): boolean {
  const [first, ...others] = assetIds.filter((id) => isSlotMedia(world, id));
  return editTemplate(world, host, "Replace media", (shown) => {
    const slots = slotsOf(shown);
    if (first === undefined || image >= slotCount(shown)) return null;
    while (slots.length <= image) slots.push(newSlot(""));
    const next = slots.toSpliced(image, 1, withImage(slots[image], first), ...others.map(newSlot));
    return withSlots(shown, next.slice(0, slotCount(shown)));
  });
}
