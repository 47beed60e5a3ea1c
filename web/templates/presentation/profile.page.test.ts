/*
 * Places a profile whose background can't be imported, and checks that the rest arrives and is
 * undone as a whole.
 */
import { createStage } from "@canvas/offline/testing";
import { noneOf, queryEntities } from "@document/world/core";
import { expect, test, vi } from "vitest";
import { placeWithPhotos } from "./place-with-photos";
import { PROFILES } from "./profile-documents";

test("a profile whose photo is missing comes without it, and without the layer that showed it", async () => {
  const { world } = await createStage();
  const { Deleted, Name } = world.components;
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // The address answers with text, so the fetch itself succeeds and the import as a picture fails.
  const files = { "bundled:instagram-profile-02-photo": "data:text/plain,no%20picture" };
  const frame = await placeWithPhotos(world, PROFILES["instagram-profile-02"], "Profile", files);
  const names = () => queryEntities(world, [Name, noneOf(Deleted)]).map((eid) => Name[eid]);
  expect([Name[frame!], names()]).toEqual([
    "Profile",
    ["Profile", "Card", "Story ring", "Avatar", "Name", "Line"],
  ]);
  expect(warn).toHaveBeenCalledOnce();
  // One undo is enough because all rows are created in a single transaction.
  world.history.undo();
  expect(names()).toEqual([]);
});
