import type { EditorWorld } from "@engine/world/core";
import { type Accessor, createSignal, onCleanup } from "solid-js";
import { useDocument } from "./document";

/** A value of the document, read anew with every frame. */
export function useLiveValue<T>(get: (world: EditorWorld) => T, initial: T): Accessor<T> {
  const document = useDocument();
  const [value, setValue] = createSignal(initial);
  const read = () => {
    const world = document();
    if (world) setValue(() => get(world));
  };
  read();
  let frame = requestAnimationFrame(function next() {
    read();
    frame = requestAnimationFrame(next);
  });
  onCleanup(() => cancelAnimationFrame(frame));
  return value;
}
