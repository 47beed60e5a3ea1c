/*
 * Compares the answers of remembered queries with a plain filter over a list of living ids, while
 * entities and components change at random. Each query sits beside a predicate that says the same
 * in ordinary code, and the seed fixes the order of changes, so a failing run repeats exactly.
 */
import { expect, test } from "vitest";
import { attachComponent, createEntity, detachComponent, hasComponent, queryEntities } from ".";
import { anyOf, noneOf, removeStoreEntity } from "./store";
import { createTestWorld } from "./testing";

test.each([1, 2, 3])("queries know who joined and left since they were asked last (seed %i)", (seed) => {
  let state = seed;
  // The state must not start at 0, where it would stay. The product stays below 2^53, so the
  // remainder is exact.
  const random = (below: number) => {
    state = (state * 48271) % 0x7fffffff;
    return state % below;
  };
  const world = createTestWorld();
  const { Hidden, Culled, Hovering, Selected } = world.components;
  const tags = [Hidden, Culled, Hovering];
  const has = (eid: number, tag: (typeof tags)[number]) => hasComponent(world, eid, tag);
  const queries: [Parameters<typeof queryEntities>[1], (eid: number) => boolean][] = [
    [[], () => true],
    [[Hidden], (eid) => has(eid, Hidden)],
    [
      [Hidden, noneOf(Culled, Hovering)],
      (eid) => has(eid, Hidden) && !has(eid, Culled) && !has(eid, Hovering),
    ],
    [[noneOf(Culled)], (eid) => !has(eid, Culled)],
    [
      [anyOf(Hidden, Culled), anyOf(Culled, Hovering)],
      (eid) => has(eid, Culled) || (has(eid, Hidden) && has(eid, Hovering)),
    ],
    [[Selected], () => false],
  ];
  const living: number[] = [];
  for (let step = 0; step < 60; step++) {
    // Now and then more changes than a query remembers.
    for (let count = random(10) === 0 ? 1500 : random(12); count > 0; count--) {
      // With nobody alive the divisor becomes 1, the lookup gives undefined, and the branch below
      // creates an entity.
      const eid = living[random(living.length || 1)];
      const way = random(8);
      if (way === 0 || eid === undefined) living.push(createEntity(world));
      else if (way === 1 && living.length > 20) {
        removeStoreEntity(world.entities, eid);
        living.splice(living.indexOf(eid), 1);
      } else (way % 2 ? attachComponent : detachComponent)(world, eid, tags[random(3)]!, false);
    }
    // Freed ids are handed out again, so the order of creation isn't ascending, as the answers
    // are.
    living.sort((a, b) => a - b);
    for (const [terms, isFound] of queries) {
      const found = queryEntities(world, terms);
      expect(found).toEqual(living.filter(isFound));
      // Nothing changed in between, so the same array must come back, not just an equal one.
      expect(queryEntities(world, terms)).toBe(found);
    }
  }
});
