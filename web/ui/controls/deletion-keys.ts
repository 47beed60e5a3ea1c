import { isTypingTarget } from "@ground/page";
import { onCleanup, onMount } from "solid-js";

const DELETES = ["Backspace", "Delete"];

/**
 * Keeps Backspace and Delete with a list in a panel while something in it is picked. What is deleted takes the focus
 * with it; the next press is still for the list, where the canvas would delete the whole layer. Call the answer when
 * something was deleted in another way, with a button or in a menu.
 */
export function useDeletionKeys(isPicked = () => false, deletePicked = () => {}): () => void {
  let isDeleting = false;
  onMount(() => {
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    window.addEventListener(
      "keydown",
      (event) => {
        const isForList = DELETES.includes(event.key) && !isTypingTarget(event) && (isPicked() || isDeleting);
        if (!isForList) {
          isDeleting = false;
          return;
        }
        event.preventDefault();
        event.stopImmediatePropagation();
        if (isPicked()) deletePicked();
        isDeleting = true;
      },
      options,
    );
    window.addEventListener("pointerdown", () => (isDeleting = false), options);
    onCleanup(() => listeners.abort());
  });
  return () => {
    isDeleting = true;
  };
}
