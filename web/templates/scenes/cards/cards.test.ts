/*
 * Runs the arrangements of nine scene families without drawing anything. Presets are projected to
 * screen rectangles and compared whole loops apart, parameters of wrong kinds must still give
 * finite cards in bounded time, and a ring must bring its pictures to the front in order. Families
 * come from the registry but arrangements straight from their modules, so the ids in the table
 * have to tie the two together.
 */
import { PerspectiveCamera } from "three";
import { expect, test } from "vitest";
import { arrangeDeck } from "../../families/cardflip01/arrange";
import { arrangeCarousel3d } from "../../families/carousel3d01/arrange";
import { arrangeField } from "../../families/field01/arrange";
import { arrangeGlobe } from "../../families/globe01/arrange";
import { FAMILIES } from "../../families/index";
import { arrangeOrbit } from "../../families/orbit01/arrange";
import { arrangeRing3d } from "../../families/ring3d01/arrange";
import { arrangeSpiral } from "../../families/spiral01/arrange";
import { poseStack3dCards } from "../../families/stack3d01/arrange";
import { arrangeTour } from "../../families/tour01/arrange";
import { sampleCardScreenRects } from "./placements";
import type { ArrangeCards } from "./space";

const SIZE = { width: 1080, height: 1350 };
/**
 * Widths run from 400 to 600 at one height, so there are upright, square and wide pictures among
 * them.
 */
const slots = Array.from({ length: 5 }, (_, index) => ({ width: 400 + 50 * index, height: 500 }));

const scenes: [id: string, ArrangeCards][] = [
  ["orbit01", arrangeOrbit],
  ["field01", arrangeField],
  ["spiral01", arrangeSpiral],
  ["carousel3d01", arrangeCarousel3d],
  ["cardflip01", arrangeDeck],
  ["tour01", arrangeTour],
  ["stack3d01", poseStack3dCards],
  ["globe01", arrangeGlobe],
  ["ring3d01", arrangeRing3d],
];

test.each(scenes)("every preset of %s ends its loop as it began", async (id, arrange) => {
  const family = FAMILIES.get(id)!;
  const { presets } = await family.load();
  for (const { slug, params } of presets) {
    const camera = new PerspectiveCamera();
    const seenAt = (time: number) => {
      const cards = arrange({ params, slots, time, ...SIZE }, camera);
      // Rounded to whole pixels and sorted, so that neither the order of the cards nor tiny
      // differences in floating point decide the comparison.
      return sampleCardScreenRects(cards, camera, SIZE)
        .map(({ slot, quad }) => [slot, ...quad!.map(Math.round)].join())
        .sort();
    };
    // Without this, two empty lists would count as equal below.
    expect(seenAt(1.03), slug).not.toEqual([]);
    for (const loops of [1, 7])
      expect(seenAt(1.03 + loops * family.loopSec(params)), slug).toEqual(seenAt(1.03));
  }
});

test.each(scenes)("stored parameters of any kind leave %s whole", (id, arrange) => {
  const { defaults } = FAMILIES.get(id)!;
  for (const value of [0, 1e9, -1e9, Number.NaN, "7", null, {}, []]) {
    const params = Object.fromEntries(Object.keys(defaults).map((key) => [key, value]));
    const started = process.cpuUsage();
    for (const pictures of [[], [null], [...slots, null]]) {
      const cards = arrange({ params, slots: pictures, time: 3, ...SIZE }, new PerspectiveCamera());
      for (const { position, turn, width, height } of cards) {
        const numbers = [...position.toArray(), ...turn.toArray(), width, height];
        expect(numbers.every(Number.isFinite), `${value}: ${numbers}`).toBe(true);
      }
    }
    // Processor time in seconds, so that waiting doesn't count; a number such as 1e9 must not lead
    // to endless work.
    expect(process.cpuUsage(started).user / 1e6).toBeLessThan(20);
  }
});

test.each(["horizontal", "vertical"])(
  "a %s ring shows its pictures in their order, whichever way it turns",
  (axis) => {
    for (const direction of ["forward", "reverse"]) {
      for (const solo of ["off", "on"]) {
        const params = { axis, direction, solo, count: 6, cycles: 2, duration: 12, delay: 0.5 };
        const fronts = [0.1, 1.6, 3.1, 4.6, 6.1, 7.6].map((time) => {
          const camera = new PerspectiveCamera();
          const cards = arrangeRing3d({ params, slots, time: time + 0.95, ...SIZE }, camera);
          expect(cards.length).toBe(solo === "on" ? 1 : 6);
          return cards.reduce((front, card) => (card.position.z > front.position.z ? card : front)).slot;
        });
        // Six cards share five pictures, so the sixth card shows picture 0 again just before the
        // first one does: hence 0 twice. The samples lie 1.5 apart, which is a step of 12 / (2 *
        // 6) = 1 plus the delay of 0.5.
        expect(fronts).toEqual([1, 2, 3, 4, 0, 0]);
      }
    }
  },
);
