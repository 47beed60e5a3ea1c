import { useLocation } from "@solidjs/router";
import { createEffect, on, onCleanup } from "solid-js";

/** Closes a popup when the person goes elsewhere: to another page or window, or by Escape. */
export function useDismissOnLeave(isOpen: () => boolean, close: () => void): void {
  const location = useLocation();
  createEffect(on(() => location.pathname + location.search, close, { defer: true }));
  createEffect(() => {
    if (!isOpen()) return;
    const closing = new AbortController();
    const { signal } = closing;
    addEventListener("blur", close, { signal });
    document.addEventListener("visibilitychange", () => document.hidden && close(), { signal });
    addEventListener("keydown", ({ key }) => key === "Escape" && close(), { signal, capture: true });
    onCleanup(() => closing.abort());
  });
}
