import type { EditorWorld } from "@engine/world/core";
import { type Accessor, createSignal, onCleanup } from "solid-js";
import { useDocument } from "./document";

const readers = new Set<() => void>();
let frame = 0;

function readAll() {
  for (const read of readers) read();
  frame = requestAnimationFrame(readAll);
}

/** A value of the document, read anew with every frame: the document itself tells nobody of its changes. */
export function useLiveValue<T>(get: (world: EditorWorld) => T, initial: T): Accessor<T> {
  const document = useDocument();
  const [value, setValue] = createSignal(initial);
  const read = () => {
    const world = document();
    if (world) setValue(() => get(world));
  };
  read();
  if (!readers.size) frame = requestAnimationFrame(readAll);
  readers.add(read);
  onCleanup(() => {
    readers.delete(read);
    if (!readers.size) cancelAnimationFrame(frame);
  });
  return value;
}
