import { desktopBridge } from "@ground/desktop";
import { createEffect, onCleanup } from "solid-js";

/** While `isNeeded`, the browser asks the person before it closes the page. Belongs to the calling owner. */
export function askBeforeClosing(isNeeded: () => boolean): void {
  // The desktop asks by itself before it closes a tab.
  if (desktopBridge()) return;
  const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
  createEffect(() => {
    if (!isNeeded()) return;
    addEventListener("beforeunload", askFirst);
    onCleanup(() => removeEventListener("beforeunload", askFirst));
  });
}
