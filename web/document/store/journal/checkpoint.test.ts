/*
 * Checks how unsetting IsMask in a checkpoint settles a clash of ItemIndex.
 */
import { expect, test } from "vitest";
import { applyEntityOperations, createJournalCheckpoint } from "./checkpoint";

test("a mask that is released where somebody has put a layer meanwhile goes right above it", () => {
  const layer = (ItemIndex: number) => ({ parentId: null, properties: { Geometry: 0, ItemIndex } });
  const mask = { parentId: null, properties: { Geometry: 0, ItemIndex: 1, IsMask: {} } };
  const checkpoint = createJournalCheckpoint([
    ["below", layer(1)],
    ["mask", mask],
    ["above", layer(2)],
  ]);
  applyEntityOperations(checkpoint, [{ k: "put", e: "mask", u: ["IsMask"] }]);
  // Now of the same kind as "below", it can't share index 1 and takes the middle up to "above": (1
  // + 2) / 2.
  expect(checkpoint.records.get("mask")).toEqual(layer(1.5));
});
