import type { TemplateParams } from "@document/world/templates";
import type { PictureSize, SlotPlacement } from "../draw/cards";
import type { Sight } from "../draw/painter";
import { applyFamilyParamTracks } from "../draw/tracks";
import type { FamilyContents, TemplateFamily } from "./family";

/** A loop is looked at so often a second, and no more often than this. */
const LOOKS_PER_SECOND = 15;
const MOST_LOOKS = 600;

/** A card of which less is in view shows nothing of its picture. */
const LEAST_SHARE = 0.02;

function isInView(
  { cx, cy, rotation = 0, ...card }: Omit<SlotPlacement, "slot">,
  frame: PictureSize,
): boolean {
  const [cos, sin] = [Math.abs(Math.cos(rotation)), Math.abs(Math.sin(rotation))];
  const [width, height] = [card.width * cos + card.height * sin, card.width * sin + card.height * cos];
  const shown = (middle: number, side: number, room: number) =>
    Math.max(0, Math.min(room, middle + side / 2) - Math.max(0, middle - side / 2));
  return shown(cx, width, frame.width) * shown(cy, height, frame.height) > LEAST_SHARE * width * height;
}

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
      if (card.slot !== null && !isClear && isInView(card, frame)) seen.add(card.slot);
    }
  }
  return seen;
}
