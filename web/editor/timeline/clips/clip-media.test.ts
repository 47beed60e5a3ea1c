/*
 * Checks which fill's asset stands for a layer as its fills are hidden and shown again. The layer
 * has no asset of its own, so the answer always comes from the fills, in their order.
 */
import type { AssetRecord } from "@document/sources";
import { attachComponent, createEntity, detachComponent, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import { clipAsset } from "./clip-media";

test("a clip shows the picture that its layer shows, not one that was hidden beneath it", () => {
  const world = createTestWorld();
  const { AssetId, Cache, Hidden } = world.components;
  const layer = createEntity(world);
  const fills = ["portrait", "cut out"].map((id) => {
    world.assets.set(id, { id, type: "IMAGE" } as AssetRecord);
    const fill = createEntity(world);
    setComponent(world, fill, AssetId, id);
    return fill;
  });
  // Written straight into the cache, with "portrait" first; that order decides the expectations
  // below.
  Cache.fills[layer] = fills;
  const shown = () => clipAsset(world, layer)?.id;
  expect(shown()).toBe("portrait");
  attachComponent(world, fills[0]!, Hidden);
  expect(shown()).toBe("cut out");
  // With both fills hidden the first hidden one is the fallback, so the answer returns to
  // "portrait" instead of becoming null.
  attachComponent(world, fills[1]!, Hidden);
  expect(shown()).toBe("portrait");
  detachComponent(world, fills[1]!, Hidden);
  expect(shown()).toBe("cut out");
});
