/*
 * Checks drawCarousel01 by the cards it returns for a frame of 1080 by 1350, whose middle is at
 * 540, 675. A small helper fills in a belt of three cards that stands still, and the tests
 * override single params to set it moving, scale it, tilt it or fade it. Many of them look at the
 * last card, since the one nearest to the middle is returned last. The presets are run through the
 * same helper.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { drawCarousel01 } from "./place";
import { CAROUSEL_PRESETS } from "./presets";

const slots = Array(3).fill({ width: 400, height: 500 });
/**
 * With cycles at 0 the belt doesn't move, whatever the time. Size and gap make a pitch of 520, the
 * number in the expected positions below.
 */
const place = (params: TemplateParams, time = 0) =>
  drawCarousel01({
    params: { count: 3, planeSize: 500, gap: 20, cycles: 0, bezier: EASE_LINEAR, ...params },
    slots,
    time,
    width: 1080,
    height: 1350,
  });

test("a still belt has its middle card on top", () => {
  const cards = place({});
  // Cards are kept up to 675 + 500 = 1175 from the middle: those at 0, 520 and 1040 on both sides,
  // but not those at 1560.
  expect(cards).toHaveLength(5);
  expect(cards.at(-1)).toMatchObject({ slot: 1, cx: 540, cy: 675, width: 400, height: 500 });
});

/**
 * A step takes 2 seconds here, one of gliding and one of rest, so at 1.5 the next card has arrived
 * and waits.
 */
const moving = { cycles: 1, duration: 1, stagger: 0, delay: 1 };

/** The card nearest to the middle. */
test.each<[string, TemplateParams, number, object]>([
  ["has gone half a card up", moving, 0.49, { slot: 1, cy: 675 - 0.49 * 520 }],
  ["rests after its step", moving, 1.5, { slot: 2, cy: 675 }],
  [
    "went left by the width of a card",
    { ...moving, direction: "left" },
    1,
    { slot: 2, cx: 540, height: 625 },
  ],
  [
    "starts later than the one before it",
    { ...moving, stagger: 0.25 },
    0.5,
    { slot: 1, cy: 675 - 0.25 * 520 },
  ],
  ["jumps at once without a duration", { ...moving, duration: 0 }, 0.01, { slot: 2, cy: 675 }],
  ["is larger", { scaleCenter: "on", centerScale: 2 }, 0, { slot: 1, width: 800, height: 1000 }],
  ["lies at the edge", { align: "end", offsetX: 10 }, 0, { cx: 1080 - 200 + 108 }],
  ["is cut to a ratio", { ratio: "16:9" }, 0, { width: (500 * 16) / 9, height: 500 }],
])("the middle card %s", (_name, params, time, expected) => {
  const card = place(params, time).at(-1)!;
  for (const [key, value] of Object.entries(expected)) {
    expect(card[key as "cx"], key).toBeCloseTo(value, 6);
  }
});

// Solo presets are left out because their belt isn't shifted by cardsBefore, so the second
// expectation couldn't hold for them.
test.each(CAROUSEL_PRESETS.filter(({ params }) => !params.solo))(
  "the cards of $slug keep their places while their size changes",
  ({ params }) => {
    // The slot in the middle at six sizes, from several cards in the frame to less than one.
    const middles = (own: TemplateParams) =>
      [200, 346, 486, 620, 900, 1400].map((planeSize) => place({ ...own, planeSize }).at(-1)!.slot);
    expect(new Set(middles(params)).size).toBe(1);
    // Stored ones, which don't say how many stand before the middle one, look as they did.
    expect(new Set(middles({ ...params, cardsBefore: undefined })).size).toBeGreaterThan(1);
  },
);

test("cards tilt, grow and fade by their distance from the middle", () => {
  // Leaves out the card in the middle, for which the sign of the distance says nothing.
  const far = (params: TemplateParams) => place(params).filter(({ cy }) => Math.round(cy) !== 675);
  for (const { cy, rotation } of far({ tiltStyle: "fan", tilt: 50 })) {
    // A tilt of 50 is half of the largest turn, a third of π, hence a sixth of π at the edge of
    // the frame.
    expect(rotation).toBeCloseTo((Math.sign(cy - 675) * Math.min(1, Math.abs(cy - 675) / 675) * Math.PI) / 6);
  }
  const toStart = far({ scaleCenter: "on", scaleFocus: "start", centerScale: 1.5 });
  for (const { cy, height } of toStart) expect(height > 500).toBe(cy < 675);
  for (const { cy, fade } of far({ depthFade: 50, fadeBg: "#123456" })) {
    expect(fade?.color).toBe("#123456");
    expect(fade?.amount).toBeCloseTo(Math.min(1, Math.abs(cy - 675) / 675) / 2, 6);
  }
  // Solo keeps one card and drops its tilt and fade, though both are set.
  expect(place({ solo: true, tiltStyle: "fan", tilt: 50, depthFade: 50 }, 0.2)).toMatchObject([
    { slot: 0, cy: 675, rotation: 0, fade: undefined },
  ]);
});
