import type { TemplateParams } from "@engine/world/templates";
import type { PictureSize, SlotPlacement } from "../draw/cards";
import type { Sight } from "../draw/painter";
import { applyFamilyParamTracks } from "../draw/tracks";
import type { FamilyContents, TemplateFamily } from "./family";

/** A loop is looked at so often a second, and no more often than this. */
const LOOKS_PER_SECOND = 15;
const MOST_LOOKS = 600;

const reaches = ({ cx, cy, width, height }: Omit<SlotPlacement, "slot">, frame: PictureSize): boolean => {
  const reach = Math.hypot(width, height) / 2;
  return cx + reach > 0 && cy + reach > 0 && cx - reach < frame.width && cy - reach < frame.height;
};

/**
 * Which pictures of a template are seen within its loop, each by its place among those that aren't hidden. A family that
 * draws its frames itself tells how many places it has, and with a `sight` also which of these come into view.
 */
export function seenPictures(
  { loopSec }: Pick<TemplateFamily, "loopSec">,
  contents: FamilyContents,
  params: TemplateParams,
  slots: readonly PictureSize[],
  frame: PictureSize,
  sight?: Sight | null,
): ReadonlySet<number> {
  let most = slots.length;
  if ("open" in contents) {
    const positions = contents.positions(params);
    if (typeof positions !== "number") return new Set(positions.map((slot) => slot % slots.length));
    most = Math.min(most, positions);
    if (!sight) return new Set([...slots.keys()].slice(0, most));
  }
  const cardsAt = "place" in contents ? contents.place : sight!;
  const seen = new Set<number>();
  const seconds = loopSec(params);
  const looks = Math.min(MOST_LOOKS, Math.ceil(seconds * LOOKS_PER_SECOND) + 1);
  for (let look = 0; look < looks && seen.size < most; look++) {
    const time = (look / looks) * seconds;
    const now = applyFamilyParamTracks(params, time, contents.controls);
    for (const card of cardsAt({ params: now, slots, time, ...frame })) {
      const isClear = "opacity" in card && card.opacity === 0;
      if (card.slot !== null && !isClear && reaches(card, frame)) seen.add(card.slot);
    }
  }
  return seen;
}
