/*
 * Reports the page's theme and the stored preference to the desktop process at mount and again
 * when either changes. A mutation observer and the preference watcher both call report, which
 * drops a pair equal to the last one sent.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import type { WindowThemeReport } from "@contracts/window-theme";
import { mainBridgeClient } from "@ground/desktop";
import { readThemePreference, watchThemePreference } from "@ui/theme";
import { onCleanup, onMount } from "solid-js";

/** Tells the desktop process which colours the page shows, for the window around it. */
export function WindowThemeSync() {
  let sent = "";
  function report() {
    // A missing or unknown attribute counts as dark.
    const theme = document.documentElement.dataset.kbTheme === "light" ? "light" : "dark";
    const pair: WindowThemeReport = { theme, preference: readThemePreference() };
    const text = JSON.stringify(pair);
    if (text === sent) return;
    // Remembered before the call is answered, so a failed report isn't repeated until the pair
    // changes.
    sent = text;
    mainBridgeClient.call(MAIN_CHANNELS.WINDOW_THEME, pair).catch(() => {});
  }
  onMount(() => {
    report();
    const observer = new MutationObserver(report);
    observer.observe(document.documentElement, { attributeFilter: ["data-kb-theme"] });
    const stopWatching = watchThemePreference(report);
    onCleanup(() => {
      observer.disconnect();
      stopWatching();
    });
  });
  return null;
}
