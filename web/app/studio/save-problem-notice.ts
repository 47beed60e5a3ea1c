import { desktopBridge } from "@engine/desktop";
import { unsavedProblem } from "@engine/store";
import { toast } from "@ui/kit";
import { createEffect, createRoot, on, onCleanup } from "solid-js";

const NOTICE = "velk-save-problem";
const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
let isWatching = false;

/**
 * Says at once when changes aren't reaching the disk, and when they do again: for as long as the page lives, as a
 * project that was left is still being saved.
 */
export function watchSaveProblems(): void {
  if (isWatching) return;
  isWatching = true;
  createRoot(() =>
    createEffect(
      on(unsavedProblem, (problem, before) => {
        if (!problem) {
          if (before) toast.success("Saved", { id: NOTICE, description: undefined, duration: 3000 });
          return;
        }
        toast.error("Not saved", {
          id: NOTICE,
          description: problem.message,
          duration: Number.POSITIVE_INFINITY,
        });
        // The desktop asks by itself before it closes a tab.
        if (desktopBridge()) return;
        addEventListener("beforeunload", askFirst);
        onCleanup(() => removeEventListener("beforeunload", askFirst));
      }),
    ),
  );
}
