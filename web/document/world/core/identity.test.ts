/*
 * Checks how durable ids are bound to stored rows. The first test binds three rows without an
 * index, then feeds the result back in to show that a second pass changes nothing. The table test
 * hands in rows and indexes that disagree, and expects the error naming each conflict.
 */
import { expect, test } from "vitest";
import { bindDurableEntityIds, parseEntityIdentityIndex } from "./identity";

/**
 * Repeats a single character 21 times, the exact length isDurableEntityId asks for.
 */
const id = (letter: string) => letter.repeat(21);

test("rows get the same durable ids everywhere, and keep the ones they have", async () => {
  const rows = [
    { eid: 2, ChildOf: 1 },
    { eid: 1, velkEntityId: id("a") },
    { eid: 3, ChildOf: 9 },
  ];
  const { entities, index } = await bindDurableEntityIds("project", rows);
  expect(entities[1].velkEntityId).toBe(id("a"));
  // Bindings come sorted by eid although the rows came as 2, 1, 3. Parent 9 has no row, so eid 3
  // gets no parentId.
  expect(index.bindings.map(({ localEid, parentId }) => [localEid, parentId])).toEqual([
    [1, undefined],
    [2, id("a")],
    [3, undefined],
  ]);
  expect(await bindDurableEntityIds("project", rows)).toEqual({ entities, index });
  // The rows are still unsorted, so isIndexOf declines and the full check runs.
  expect(await bindDurableEntityIds("project", entities, index)).toEqual({ entities, index });
  expect(parseEntityIdentityIndex(undefined)).toBeNull();
});

const binding = (localEid: number, entityId: string, parentId?: string) => ({ localEid, entityId, parentId });

test.each([
  ["Unsupported entity identity index", [{ eid: 1 }], { version: 2, bindings: [] }],
  ["Missing identity binding for eid 1", [{ eid: 1 }], { version: 1, bindings: [] }],
  ["Entity identity index contains an unknown eid", [], { version: 1, bindings: [binding(1, id("a"))] }],
  ["Malformed or duplicate entity eid", [{ eid: 1 }, { eid: 1 }], undefined],
  [
    "Contradictory entity identity for eid 1",
    [{ eid: 1, velkEntityId: id("b") }],
    { version: 1, bindings: [binding(1, id("a"))] },
  ],
  [
    "Contradictory parent identity for eid 1",
    [{ eid: 1, velkEntityId: id("a") }],
    { version: 1, bindings: [binding(1, id("a"), id("b"))] },
  ],
  [
    "Duplicate durable entity id",
    [1, 2].map((eid) => ({ eid, velkEntityId: id("a") })),
    { version: 1, bindings: [binding(1, id("a")), binding(2, id("a"))] },
  ],
])("refuses rows with: %s", async (message, rows, index) => {
  await expect(bindDurableEntityIds("project", rows, index)).rejects.toThrow(message);
});
