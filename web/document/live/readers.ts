import {
  type Column,
  type Component,
  type EditorWorld,
  hasComponent,
  type QueryTerm,
  queryEntities,
} from "@document/world/core";
import { type Accessor, batch, createComputed, createSignal, onCleanup, untrack } from "solid-js";

/**
 * The document is plain columns and tells nobody of its changes. Components of the page watch it through the
 * readers below; once per frame the engine compares each with what it showed last and publishes the difference.
 */

type LiveReader = (world: EditorWorld) => void;

const readers = new Set<LiveReader>();
/** Readers that came while others were being published: what they show is on screen in this frame already. */
let latecomers: Set<LiveReader> | null = null;

const MAX_ROUNDS = 8;

function addReader(read: LiveReader): () => void {
  readers.add(read);
  latecomers?.add(read);
  return () => {
    readers.delete(read);
    latecomers?.delete(read);
  };
}

/** Publishes every change since the last frame. The last system of a frame. */
export function flushLiveReaders(world: EditorWorld): void {
  const failures = new Map<LiveReader, unknown>();
  untrack(() => {
    let due = readers;
    for (let round = 0; due.size && round < MAX_ROUNDS; round++) {
      latecomers = new Set();
      batch(() => {
        for (const read of due) {
          try {
            read(world);
          } catch (error) {
            // One panel's fault must not keep the others from their values.
            failures.set(read, error);
          }
        }
      });
      // A component that the values before it have closed may have found nothing to read any more.
      for (const read of failures.keys()) if (!readers.has(read)) failures.delete(read);
      due = latecomers;
    }
    latecomers = null;
  });
  for (const error of failures.values()) throw error;
}

export type LiveEntity = number | null | undefined;
type MaybeAccessor<T> = T | Accessor<T>;

const resolve = <T>(source: MaybeAccessor<T>): T =>
  typeof source === "function" ? (source as Accessor<T>)() : source;

/** Runs `watch` for the present input and again whenever that changes; what it returns ends the former watch. */
function watchInput<T>(source: MaybeAccessor<T>, watch: (input: T) => () => void): void {
  createComputed(() => {
    const input = resolve(source);
    onCleanup(untrack(() => watch(input)));
  });
}

/**
 * A value of the document. With a fallback it also follows a value that goes away; without one it keeps the
 * last, unless `clears` is on.
 */
export function useLiveField<T>(
  store: Column<T>,
  entity: MaybeAccessor<LiveEntity>,
  fallback: T,
  clears?: boolean,
): Accessor<T>;
export function useLiveField<T>(
  store: Column<T>,
  entity: MaybeAccessor<LiveEntity>,
  fallback?: undefined,
  clears?: boolean,
): Accessor<T | undefined>;
export function useLiveField<T>(
  store: Column<T>,
  entity: MaybeAccessor<LiveEntity>,
  fallback?: T,
  clears = false,
): Accessor<T | undefined> {
  const [value, setValue] = createSignal<T | undefined>();
  const reportsLoss = clears || fallback !== undefined;
  watchInput(entity, (eid) => {
    const current = () => (typeof eid === "number" ? store[eid] : undefined);
    let shown = current();
    setValue(() => shown ?? fallback);
    return addReader(() => {
      const next = current();
      if (Object.is(next, shown) || (next === undefined && !reportsLoss)) return;
      shown = next;
      setValue(() => next ?? fallback);
    });
  });
  return value;
}

/** A value of the document that may be missing. */
export const useLiveFieldOrUnset = <T>(store: Column<T>, entity: MaybeAccessor<LiveEntity>) =>
  useLiveField(store, entity, undefined, true);

/** Whether an entity has a component; false until the next frame. */
export function useHasComponent(component: Component, entity: MaybeAccessor<LiveEntity>): Accessor<boolean> {
  const [present, setPresent] = createSignal(false);
  watchInput(entity, (eid) => {
    if (typeof eid !== "number") setPresent(false);
    return addReader((world) => {
      setPresent(typeof eid === "number" && hasComponent(world, eid, component));
    });
  });
  return present;
}

/** The answer of a query; empty until the next frame. */
export function useLiveQuery(terms: MaybeAccessor<readonly QueryTerm[]>): Accessor<readonly number[]> {
  const [found, setFound] = createSignal<readonly number[]>([]);
  watchInput(terms, (list) =>
    addReader((world) => {
      const next = queryEntities(world, list);
      const shown = found();
      if (next === shown) return;
      if (next.length === shown.length && next.every((eid, at) => eid === shown[at])) return;
      setFound(next);
    }),
  );
  return found;
}

/** Anything that can be worked out from the document; a new value is told by identity. */
export function useLiveValue<T>(get: (world: EditorWorld) => T, initial: T): Accessor<T> {
  const [value, setValue] = createSignal(initial);
  let shown = initial;
  onCleanup(
    addReader((world) => {
      const next = get(world);
      if (Object.is(next, shown)) return;
      shown = next;
      setValue(() => next);
    }),
  );
  return value;
}
