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
  expect(checkpoint.records.get("mask")).toEqual(layer(1.5));
});

test("whoever hears of a deletion remembers what was deleted, and keeps what is there", () => {
  const checkpoint = createJournalCheckpoint([["kept", { parentId: null, properties: { Geometry: 0 } }]]);
  const [Name, before] = ["Title", checkpoint.records.get("kept")];
  const tell = (e: string) => ({ k: "put", e, g: null, b: { Geometry: 0, Name } }) as const;
  const { undo } = applyEntityOperations(checkpoint, [tell("kept"), tell("gone")]);
  expect([...checkpoint.records]).toEqual([["kept", before]]);
  expect([...checkpoint.tombstones]).toEqual([
    ["gone", { parentId: null, properties: { Geometry: 0, Name } }],
  ]);
  undo();
  expect(checkpoint.tombstones.size).toBe(0);
});
