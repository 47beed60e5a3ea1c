import type { EditorWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { FAMILIES } from "../families/index";
import type { FamilyContents } from "../registry/family";
import { emptyHiddenSlots, readSlotCrops, visibleImageSlotIndices, visibleSlotImages } from "../slots/edits";
import { isSampleCardPath } from "../slots/sample-cards";
import { slotMediaOf } from "./slot-media";
import type { TemplateSettings } from "./text";

type SlotMediaHolder = ReturnType<typeof slotMediaOf>;

/** Holds open what a placed template shows: the pictures and films of its slots, and those that its settings name. */
export function createTemplateMedia(
  world: EditorWorld,
  current: () => TemplateSettings | null,
  family: FamilyContents,
) {
  let slots: { image: string; media: SlotMediaHolder }[] = [];
  let read: TemplateSettings | null = null;
  let drawn: TemplateSettings | null = null;
  /** What is shown now, with its slots: those that keep their picture keep it open. */
  const shown = () => {
    const template = current();
    if (!template) return null;
    if (template === read) return drawn;
    read = template;
    const { slots: countOf, slotLabels } = FAMILIES.get(template.template) ?? {};
    drawn = slotLabels?.(template.params).length ? emptyHiddenSlots(template) : template;
    const visible = visibleSlotImages(drawn.images, drawn.params, countOf?.(drawn.params));
    const left = [...slots];
    slots = (visible.every(isSampleCardPath) ? [] : visible).map((image) => {
      const at = left.findIndex((slot) => slot.image === image);
      return at < 0 ? { image, media: slotMediaOf(world, image) } : left.splice(at, 1)[0];
    });
    for (const { media } of left) media.close();
    return drawn;
  };
  /** What settings show, by the image. */
  const others = new Map<string, SlotMediaHolder>();
  const openOthers = (params: TemplateParams) => {
    const named = family.assets?.(params) ?? [];
    for (const image of named) if (!others.has(image)) others.set(image, slotMediaOf(world, image));
    for (const [image, media] of others) {
      if (named.includes(image)) continue;
      media.close();
      others.delete(image);
    }
  };
  /** How much finer the picture of each slot is needed where only a part of it fills its card. */
  const finenessOf = (params: TemplateParams) => {
    const visible = visibleImageSlotIndices(params, slots.length);
    const stored = readSlotCrops(params, (visible.at(-1) ?? -1) + 1);
    return visible.map((slot) => Math.max(1, stored[slot]?.scale ?? 1) ** 2);
  };

  /** Those of the slots, then the others. */
  const all = () => [...slots.map(({ media }) => media), ...others.values()];

  return {
    shown,
    openOthers,
    finenessOf,
    get slots() {
      return slots;
    },
    others,
    all,
    close(): void {
      for (const media of all()) media.close();
      others.clear();
    },
  };
}
