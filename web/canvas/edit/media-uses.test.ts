/*
 * Checks that a layer's media is looked up from the fills it has now, not from ones that were
 * deleted. Each test starts with one rectangle, adds image fills as child entities through
 * `fillWith`, and deletes them again before asking `layerAssetId` or `mediaUsesOf`.
 */
import {
  appendChild,
  createEntity,
  deleteEntity,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import { layerAssetId, mediaUsesOf } from "./media-uses";

function createPicture() {
  const world = createTestWorld();
  const { AssetId, Geometry, Paint } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  const fillWith = (id: string) => {
    // `layerAssetId` passes over ids that `world.assets` doesn't have, so the asset is registered
    // before a fill names it.
    world.assets.set(id, { id } as never);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.IMAGE);
    setComponent(world, fill, AssetId, id);
    appendChild(world, fill, layer);
    return fill;
  };
  return { world, layer, fillWith };
}

test("a layer shows the picture that it has now, and none once that is gone", () => {
  const { world, layer, fillWith } = createPicture();
  deleteEntity(world, fillWith("first"));
  const second = fillWith("second");
  expect(layerAssetId(world, layer)).toBe("second");
  deleteEntity(world, second);
  expect(layerAssetId(world, layer)).toBeNull();
});

test("a picture that was taken off a layer and put back is in use", async () => {
  const { world, layer, fillWith } = createPicture();
  deleteEntity(world, fillWith("photo"));
  expect(await mediaUsesOf(world, "photo")).toEqual([]);
  // Both fills name the same file on one layer, so the scan folds them into one use. Its `deleted`
  // is true for the old fill and false for the new one, which together give false.
  const again = fillWith("photo");
  expect(await mediaUsesOf(world, "photo")).toMatchObject([{ layer, deleted: false }]);
  deleteEntity(world, again);
  expect(await mediaUsesOf(world, "photo")).toEqual([]);
});
