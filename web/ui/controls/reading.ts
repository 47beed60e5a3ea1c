import { useLiveValue } from "@document/live";
import { type PropertyName, valueAtRest } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { type Accessor, createComputed, createMemo, createSignal, on, untrack } from "solid-js";
import { useDocument } from "./document";

/** The document that the panel shows and edits. */
export function useWorld(): EditorWorld {
  const world = untrack(useDocument());
  if (!world) throw new Error("The property panel needs an open document");
  return world;
}

/**
 * Anything worked out from the document, right from the start and then once a frame. A new value is told by
 * identity, so `read` must not make a new list or record each time.
 */
export function useDocumentValue<T>(read: (world: EditorWorld) => T): Accessor<T> {
  const world = useWorld();
  return useLiveValue(
    () => read(world),
    untrack(() => read(world)),
  );
}

/**
 * A value for a field that edits it. While an entrance or exit runs, the canvas shows another one: a field that began from
 * that would store it.
 */
export const useValueAtRest = (eid: number, channel: PropertyName): Accessor<number> =>
  useDocumentValue((world) => valueAtRest(world, eid, channel));

/**
 * Closes an editor when what it shows goes away, for which `open` turns null while `wanted` stays. If it were only
 * hidden, it would open by itself when an undo brings the entity back, or another one takes its id.
 */
export function closeWithSubject(
  open: Accessor<number | null>,
  wanted: Accessor<number | null>,
  close: () => void,
): void {
  createComputed(
    on(open, (now, before) => {
      if (now === null && typeof before === "number" && before === wanted()) close();
    }),
  );
}

/**
 * Which entity's editor is open, and what opens or closes it. It closes when `isListed` no longer answers true. One
 * that was just made may be opened before it is listed.
 */
export function useOpenEditor(
  isListed: (eid: number) => boolean,
): [open: Accessor<number | null>, setOpen: (eid: number | null) => void] {
  const [wanted, setWanted] = createSignal<number | null>(null);
  const open = createMemo(() => {
    const eid = wanted();
    return eid !== null && isListed(eid) ? eid : null;
  });
  closeWithSubject(open, wanted, () => setWanted(null));
  return [open, setWanted];
}

/** Stands for the value of several layers that differ. */
export const MIXED = Symbol("mixed");
export type Shared<T> = T | typeof MIXED;

/** The value that all layers have in common, `MIXED` when they differ, undefined without layers. */
function sharedValue<T>(layers: Iterable<number>, read: (eid: number) => T): Shared<T> | undefined {
  let common: T | undefined;
  let isFirst = true;
  for (const eid of layers) {
    const value = read(eid);
    if (isFirst) common = value;
    else if (!Object.is(value, common)) return MIXED;
    isFirst = false;
  }
  return common;
}

/** `sharedValue` of the selected layers, kept up to date. */
export const useShared = <T>(
  layers: () => Iterable<number>,
  read: (eid: number, world: EditorWorld) => T,
): Accessor<Shared<T> | undefined> =>
  useDocumentValue((world) => sharedValue(layers(), (eid) => read(eid, world)));

/** The first of the selected layers, whose values a panel shows. */
export const firstOf = (layers: Iterable<number>): number => {
  for (const eid of layers) return eid;
  throw new Error("A section of layers needs at least one");
};
