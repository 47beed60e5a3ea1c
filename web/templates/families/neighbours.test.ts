/*
 * Guards several families against showing the same photo twice side by side. For each preset and
 * number of photos it places the cards at moments spread over one loop, keeps those in the frame
 * and looks for neighbours with the same slot. Families that paint their frames themselves have no
 * cards to compare, so they raise an error instead of passing unnoticed.
 */
import { isSameJson } from "@document/store";
import { expect, test } from "vitest";
import type { Card } from "../draw/cards";
import { FAMILIES } from "./index";

const frame = { width: 1080, height: 1350 };

/**
 * A card counts once it reaches more than 20 pixels into the frame in both directions; the formula
 * is doubled to avoid halves.
 */
const isSeen = ({ cx, cy, width, height }: Card) =>
  Math.abs(2 * cx - frame.width) < frame.width + width - 40 &&
  Math.abs(2 * cy - frame.height) < frame.height + height - 40;

/**
 * Distances are measured in mean card sizes, so 1 means that edges touch. Two cards 100 wide at
 * the same height are neighbours with centres 130 apart (1.3), but not at 150 (1.5).
 */
function liesBeside(one: Card, other: Card): boolean {
  const across = (2 * Math.abs(one.cx - other.cx)) / (one.width + other.width);
  const down = (2 * Math.abs(one.cy - other.cy)) / (one.height + other.height);
  return Math.min(across, down) < 0.5 && Math.max(across, down) < 1.4;
}

test.each([
  ["marquee01", 4],
  ["grid01", 4],
  ["grid07", 4],
  ["carousel01", 4],
  // Its lanes pass each other while the camera moves.
  ["runway01", 7],
])("in %s none of %d photos or more lies beside itself", async (id, fewest) => {
  const family = FAMILIES.get(id)!;
  const contents = await family.load();
  if (!("place" in contents)) throw new Error("It draws its frames itself");
  for (const preset of contents.presets) {
    for (let count = fewest; count <= 12; count++) {
      const all = { ...family.defaults, ...preset.params };
      const params = family.followPictures?.(all, Array(count).fill(null), 0) ?? all;
      const slots = Array(count).fill({ width: 480, height: 600 });
      const cardsAt = (time: number) => contents.place({ params, slots, time, ...frame }).filter(isSeen);
      for (let share = 0; share < 1; share += 1 / 24) {
        const time = share * family.loopSec(params);
        const cards = cardsAt(time);
        // Moments at which the runway is still moving are passed over: its cards must be the same
        // 0.05 seconds later.
        if (id === "runway01" && !isSameJson(cards, cardsAt(time + 0.05))) continue;
        const twins = cards.filter((card, at) =>
          cards.slice(at + 1).some((other) => other.slot === card.slot && liesBeside(card, other)),
        );
        expect(twins, `${preset.slug} with ${count} photos at ${share}`).toEqual([]);
      }
    }
  }
});
