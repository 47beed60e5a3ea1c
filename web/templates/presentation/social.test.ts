/*
 * Checks the plain calculations behind the layouts without a stage: colours, card counts, shadows,
 * centring, durations and slide settings. The resolve helper looks up a slug and applies options,
 * and the same options then go on to the card builders, which read the pictures from them.
 */
import { expect, test } from "vitest";
import { cardParams, rowOfCards } from "./social-cards";
import { carouselOf } from "./social-carousel";
import {
  isDarkColor,
  presentationLoopSeconds,
  presentationTemplateOf,
  type SocialOptions,
  velkResolveLayout,
} from "./social-layouts";

const resolve = (slug: string, options: SocialOptions = {}) =>
  velkResolveLayout(presentationTemplateOf(slug)!, options);
const pictures = (count: number) => Array.from({ length: count }, (_, index) => `photo ${index}`);

test("the ground is dark below a fifth of the light", () => {
  // #333333 is 51 of 255 in each channel, which is a fifth and so just not dark; #323232 falls
  // below it.
  const colours = ["#323232", "#333333", "#ffffff", "no colour"];
  expect(colours.map(isDarkColor)).toEqual([true, false, false, false]);
});

test.each<[string, SocialOptions, number, boolean]>([
  ["ig-three-posts-01", { images: pictures(2) }, 2, false],
  ["ig-three-posts-01", { images: pictures(2), ground: "#FFFFFF" }, 2, true],
  ["ig-three-stories", { ground: "#ffffff" }, 3, true],
  ["ig-three-phones-01", { ground: "#ffffff" }, 3, false],
])("%s with %o shows %i cards", (slug, options, count, hasShadow) => {
  const layout = resolve(slug, options);
  const row = rowOfCards(layout, options);
  expect([row.length, layout.shadow]).toEqual([count, hasShadow]);
  const last = row.at(-1)!;
  // As much room on both sides, and above and below.
  expect(Math.abs(row[0].x - (layout.width - last.x - last.width))).toBeLessThanOrEqual(1);
  // Doubled to compare middles without halves; one pixel allows for rounding.
  expect(Math.abs(2 * last.y + last.height - layout.height)).toBeLessThanOrEqual(1);
});

test("a carousel has a card for each picture, and each plays as long as all of them take", () => {
  expect([2, 8, 20].map((count) => resolve("ig-phone-carousel", { images: pictures(count) }).count)).toEqual([
    5, 8, 12,
  ]);
  const options = { images: pictures(8) };
  const layout = resolve("ig-story-carousel", options);
  // Eight cards at 2.6 seconds each.
  expect(presentationLoopSeconds(layout)).toBe(20.8);
  const { cards, fps } = carouselOf(layout, options);
  expect(cards.map(({ params }) => params.duration)).toEqual(Array(8).fill(20.8));
  // The last card, at index 7, begins at story 8, so carousel stories count from one.
  expect([cards[7].images, cards[7].params.storyStartAt, fps]).toEqual([["photo 7"], 8, 60]);
});

test("a single story shows all of its pictures for three seconds each", () => {
  const { card } = resolve("ig-single-story-01");
  // Five pictures at 3 seconds make 15.
  const shown = { storyCount: 5, storyStartAt: 0, duration: 15, slideLength: "equal" };
  expect(cardParams(card, 0, 1, 5, {})).toEqual(shown);
});
