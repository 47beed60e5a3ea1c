/*
 * Checks that nine sample cards, given both as present and as former images, count as no pictures,
 * so that a count of 10 passes through withPictures unchanged.
 */
import type { EditorWorld } from "@document/world/core";
import { expect, test } from "vitest";
import { carousel01 } from "../families/carousel01/family";
import { withPictures } from "./media-params";

test("a template that still has its sample cards keeps the places that somebody sets", () => {
  const world = { assets: new Map() } as unknown as EditorWorld;
  const samples = Array.from({ length: 9 }, (_, index) => `/velk/cards/${index}.jpg`);
  expect(withPictures(world, carousel01, { count: 10 }, samples, samples)).toEqual({ count: 10 });
});
