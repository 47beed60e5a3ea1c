/*
 * Checks that the asset id of a layer follows the image fills that it has at the moment, and is
 * null without one.
 */
import {
  appendChild,
  createEntity,
  deleteEntity,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { createTestWorld } from "@engine/world/core/testing";
import { expect, test } from "vitest";
import { layerAssetId } from "./media-uses";

test("a layer shows the picture that it has now, and none once that is gone", () => {
  const world = createTestWorld();
  const { AssetId, Geometry, Paint } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  const fillWith = (id: string) => {
    world.assets.set(id, { id } as never);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.IMAGE);
    setComponent(world, fill, AssetId, id);
    appendChild(world, fill, layer);
    return fill;
  };
  // The first fill goes before the second is made, so a lookup that still counted deleted fills
  // could answer "first" here, or "second" at the end.
  deleteEntity(world, fillWith("first"));
  const second = fillWith("second");
  expect(layerAssetId(world, layer)).toBe("second");
  deleteEntity(world, second);
  expect(layerAssetId(world, layer)).toBeNull();
});
