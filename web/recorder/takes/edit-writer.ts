/*
 * Saves the open document by counting: schedule raises one counter and starts a timer, and a
 * finished write moves the other counter up to what has reached the disk. flush is the way into
 * save, and its callers share one running save. A deletion begins with suspend and ends with
 * resume if the take stays, or discardDeleted if it has gone.
 */
import type { RecordingEdit } from "@templates/families/recording/edit";
import { createStore } from "solid-js/store";
import { writeTakeEdits } from "./files";

const SAVE_DELAY_MS = 400;
const NOT_SAVED = "Your latest edits could not be saved on this device. Keep Recorder open and retry saving.";

export interface EditSaveState {
  status: "saved" | "pending" | "saving" | "error";
  error: string | null;
}

/** Keeps the open take's edits on disk, a moment after each change. */
export function createTakeEditWriter(currentDocument: () => RecordingEdit | null) {
  const [state, setState] = createStore<EditSaveState>({ status: "saved", error: null });
  let changes = 0;
  let saved = 0;
  let running: Promise<void> | null = null;
  let suspended = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const hasUnsaved = () => changes !== saved;
  const restart = () => {
    clearTimeout(timer);
    // Each change starts the wait again, so a quick run of edits is written once, 400 ms after the
    // last.
    timer = setTimeout(bestEffort, SAVE_DELAY_MS);
  };

  async function save() {
    while (!suspended && hasUnsaved()) {
      const document = currentDocument();
      if (!document) throw new Error("Unsaved Recorder edits have no open take.");
      // Noted before the write: if it is 3 and an edit arrives meanwhile, changes is 4, saved
      // becomes 3, and the loop writes again.
      const change = changes;
      setState({ status: "saving" });
      try {
        await writeTakeEdits(document.source.id, document);
      } catch (cause) {
        clearTimeout(timer);
        setState({ status: "error", error: NOT_SAVED });
        throw new Error(NOT_SAVED, { cause });
      }
      saved = change;
      if (!hasUnsaved()) setState({ status: "saved", error: null });
    }
  }

  async function flush(): Promise<void> {
    clearTimeout(timer);
    while (running || hasUnsaved()) {
      // A suspended save returns without writing, so without this throw the loop would never end.
      if (suspended && !running) throw new Error("The take is being deleted.");
      running ??= save().finally(() => {
        running = null;
      });
      await running;
    }
  }
  const bestEffort = () => flush().catch(() => {});
  const forget = () => {
    clearTimeout(timer);
    changes = 0;
    saved = 0;
    setState({ status: "saved", error: null });
  };

  return {
    state,
    hasUnsaved,
    flush,
    bestEffort,
    schedule() {
      changes++;
      setState({ status: running ? "saving" : "pending" });
      // After a failed write no timer starts until a flush has succeeded and cleared the error.
      if (!suspended && !state.error) restart();
    },
    /** For another take. */
    reset() {
      if (running || hasUnsaved()) throw new Error("Cannot replace unsaved Recorder edits.");
      forget();
    },
    async suspend() {
      suspended = true;
      clearTimeout(timer);
      // Waits out a write already under way, so that it can't bring back a file the deletion has
      // removed.
      await running?.catch(() => {});
    },
    resume() {
      suspended = false;
      setState({ status: state.error ? "error" : hasUnsaved() ? "pending" : "saved" });
      if (hasUnsaved() && !state.error) restart();
    },
    /** The take has gone, and its unsaved edits with it. */
    discardDeleted() {
      if (!suspended) throw new Error("Deletion must stop the edit writer first.");
      suspended = false;
      forget();
    },
  };
}
