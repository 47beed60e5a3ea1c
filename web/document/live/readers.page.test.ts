/*
 * Checks how values of the document reach the page through live readers. Most tests change a
 * world, flush the readers as the end of a frame would, and compare what the accessors and effects
 * then hold. Reactive roots own the readers, so disposing a root also removes its readers.
 */
import {
  attachComponent,
  createEntity,
  detachComponent,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { createEffect, createRoot, createSignal } from "solid-js";
import { expect, test } from "vitest";
import {
  flushLiveReaders,
  useHasComponent,
  useLiveField,
  useLiveFieldOrUnset,
  useLiveQuery,
  useLiveValue,
} from ".";

test("fields show the document as of the last frame", () =>
  createRoot((dispose) => {
    const world = createTestWorld();
    const { Rotation } = world.components;
    const [first, second] = [createEntity(world), createEntity(world)];
    setComponent(world, first, Rotation, 10);
    const [entity, setEntity] = createSignal<number | null>(first);
    const withFallback = useLiveField(Rotation, entity, 0);
    const keeping = useLiveField(Rotation, entity);
    const unset = useLiveFieldOrUnset(Rotation, entity);
    const shown = () => [withFallback(), keeping(), unset()];
    expect(shown()).toEqual([10, 10, 10]);

    setComponent(world, first, Rotation, 20);
    expect(withFallback()).toBe(10);
    flushLiveReaders(world);
    expect(shown()).toEqual([20, 20, 20]);

    // All three readers now find undefined. The first falls back to 0, the second has no fallback
    // and keeps 20, and the third is told to clear.
    delete (Rotation as unknown[])[first];
    flushLiveReaders(world);
    expect(shown()).toEqual([0, 20, undefined]);

    setComponent(world, second, Rotation, 5);
    // Another entity is read at once, without a flush, because the watch itself runs again when
    // its input changes.
    setEntity(second);
    expect(withFallback()).toBe(5);
    setEntity(null);
    expect(withFallback()).toBe(0);
    dispose();
  }));

test("queries tell of other members only, and what a change puts on screen is complete in the same frame", () => {
  const world = createTestWorld();
  const { Selected, Name, Hidden } = world.components;
  const layers = [createEntity(world), createEntity(world)];
  attachComponent(world, layers[1], Hidden);
  let runs = 0;
  const hidden: boolean[] = [];
  const dispose = createRoot((end) => {
    const selected = useLiveQuery([Selected]);
    createEffect(() => {
      runs++;
      for (const eid of selected()) {
        const isHidden = useHasComponent(Hidden, eid);
        // The inner effect alone follows this answer, so a change to it does not run the outer one
        // again.
        createEffect(() => {
          hidden[eid] = isHidden();
        });
      }
    });
    return end;
  });
  for (const eid of layers) attachComponent(world, eid, Selected, false);
  // The first round publishes the selection, whose effect adds the two component readers; a second
  // round in the same flush feeds them. Without it both would still say false.
  flushLiveReaders(world);
  expect(layers.map((eid) => hidden[eid])).toEqual([false, true]);
  expect(runs).toBe(2);
  // By the time of the flush the query has the same members in the same order, so nothing is
  // published.
  detachComponent(world, layers[0], Selected, false);
  attachComponent(world, layers[0], Selected, false);
  setComponent(world, layers[0], Name, "Other");
  flushLiveReaders(world);
  expect(runs).toBe(2);
  dispose();
});

test("a reader that fails keeps the others fed, and a disposed one is no longer asked", () => {
  const world = createTestWorld();
  createEntity(world);
  let asked = 0;
  const [count, dispose] = createRoot((end) => {
    useLiveValue(() => {
      asked++;
      throw new Error("broken panel");
    }, 0);
    return [useLiveValue((world) => queryEntities(world, []).length, 0), end] as const;
  });
  // The error is held back until the other readers have been fed, and only then thrown.
  expect(() => flushLiveReaders(world)).toThrow("broken panel");
  expect(count()).toBeGreaterThan(0);
  dispose();
  flushLiveReaders(world);
  expect(asked).toBe(1);
});

test("a part of the page that closes with what it shows fails nobody by its last look", () => {
  const world = createTestWorld();
  const { Selected } = world.components;
  const layer = createEntity(world);
  attachComponent(world, layer, Selected, false);
  const dispose = createRoot((end) => {
    const selected = useLiveQuery([Selected]);
    createEffect(() => {
      if (selected().length === 0) return;
      const subject = () => {
        if (selected().length === 0) throw new Error("Stale read");
        return selected()[0]!;
      };
      useLiveValue(subject, layer);
    });
    return end;
  });
  flushLiveReaders(world);
  detachComponent(world, layer, Selected, false);
  // The selection empties within the batch, so the inner reader throws on its last look. The
  // effect then runs again and removes that reader, and the failure of a reader that is gone is
  // dropped.
  expect(() => flushLiveReaders(world)).not.toThrow();
  dispose();
});
