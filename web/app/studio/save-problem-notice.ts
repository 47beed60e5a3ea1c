import { unsavedProblem } from "@document/store";
import { askBeforeClosing } from "@ground/page";
import { toast } from "@ui/kit";
import { createEffect, createRoot, on } from "solid-js";

const NOTICE = "velk-save-problem";
let isWatching = false;

/**
 * Says at once when changes aren't reaching the disk, and when they do again: for as long as the page lives, as a
 * project that was left is still being saved.
 */
export function watchSaveProblems(): void {
  if (isWatching) return;
  isWatching = true;
  createRoot(() => {
    askBeforeClosing(() => unsavedProblem() !== null);
    createEffect(
      on(unsavedProblem, (problem, before) => {
        if (problem) {
          toast.error("Not saved", {
            id: NOTICE,
            description: problem.message,
            duration: Number.POSITIVE_INFINITY,
          });
        } else if (before) {
          toast.success("Saved", { id: NOTICE, description: undefined, duration: 3000 });
        }
      }),
    );
  });
}
