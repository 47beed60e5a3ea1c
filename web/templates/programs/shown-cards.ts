import { type EditorWorld, notePictureChange, perWorld } from "@document/world/core";
import type { SlotPlacement } from "../draw/cards";
import type { HeldPart, Placed } from "../draw/painter";
import { visibleImageSlotIndices } from "../slots/edits";
import { getTemplateDrawingSurface, listTemplateMounts } from "./surfaces";
import type { TemplateSettings } from "./text";

/** A picture of a template where it lies now. */
export interface ShownCard extends SlotPlacement {
  /** Which of the stored pictures it is, hidden ones counted; `slot` counts those that are shown. */
  image: number;
  /** A screen that has no picture of its own yet. */
  isFree?: boolean;
}

export interface ShownCards {
  /** The lowest first. */
  cards: readonly ShownCard[];
  /** What can be dragged, such as icons. */
  parts: readonly Placed[];
  /** The size in whose pixels they lie. */
  width: number;
  height: number;
}

const shown = perWorld(() => new Map<number, ShownCards>());

/** Notes where a template has just drawn its pictures, for whoever points at them. */
export function registerTemplateCardHits(
  world: EditorWorld,
  layer: number,
  { params, images }: TemplateSettings,
  placements: readonly Placed[],
  size: { width: number; height: number },
): void {
  const layers = shown(world);
  // A screen without a picture of its own is there for the next one.
  const count = Math.max(0, ...placements.map(({ slot }) => (slot ?? -1) + 1));
  const imageOf = visibleImageSlotIndices(params, count);
  const cards = placements.flatMap(({ slot, ...place }) =>
    slot === null ? [] : [{ ...place, slot, image: imageOf[slot], isFree: !images[imageOf[slot]] }],
  );
  layers.set(layer, { cards, parts: placements.filter(({ part }) => part !== undefined), ...size });
}

/** What a layer's template has just drawn. */
export const templateCardsOf = (world: EditorWorld, layer: number): ShownCards | undefined =>
  shown(world).get(layer);

let held: { layer: number; part: HeldPart } | null = null;

/** Shows a part of a template under the pointer, until it is let go with null. */
export function holdPart(layer: number, part: HeldPart | null): void {
  held = part && { layer, part };
  notePictureChange();
}
export const heldPartOf = (layer: number): HeldPart | null => (held?.layer === layer ? held.part : null);

export const forgetShownCards = (world: EditorWorld, layer: number): void => void shown(world).delete(layer);

/** The templates of a world that show pictures, each with the layer that it draws into. */
export function shownCards(world: EditorWorld): (ShownCards & { host: number; layer: number })[] {
  const layers = shown(world);
  if (!layers.size) return [];
  return listTemplateMounts(world).flatMap((host) => {
    const layer = getTemplateDrawingSurface(world, host);
    const found = layer === null ? undefined : layers.get(layer);
    return layer !== null && found?.cards.length ? [{ ...found, host, layer }] : [];
  });
}
