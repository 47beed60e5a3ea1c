import { isDesktopApp } from "@ground/page";
import { type Accessor, createEffect, on, onCleanup } from "solid-js";

/**
 * Lets the browser's Back lead out of what covers its page, as the button there does, and not away from the page. The
 * desktop application has no such way back.
 */
export function closeOnBack(isOpen: Accessor<boolean>, close: () => void): void {
  if (isDesktopApp()) return;
  // Whoever went elsewhere from there comes back to the page below it.
  if (history.state?.covers) history.back();
  let hasEntry = false;
  createEffect(
    on(isOpen, (open) => {
      if (open === hasEntry) return;
      hasEntry = open;
      if (!open) return history.back();
      history.pushState(history.state, "");
      // The router tells by this how far somebody goes.
      history.replaceState({ ...history.state, covers: true, _depth: history.length - 1 }, "");
    }),
  );
  const onReturn = () => {
    if (!hasEntry) return;
    hasEntry = false;
    close();
  };
  addEventListener("popstate", onReturn);
  onCleanup(() => removeEventListener("popstate", onReturn));
}
