/*
 * Shows the organiser's state as toasts while rendering nothing itself. One effect runs for each
 * new kind of state, makes a fresh toast id and hands it to `tellRun`, which rewrites the toast as
 * progress comes in, or to `tellResult`, which shows the outcome once. When the kind changes, the
 * old toast is dismissed without closing the organiser, which has already moved on.
 */
import { toast } from "@ui/kit";
import { createEffect, createMemo, on, onCleanup, untrack } from "solid-js";
import type { Organiser } from "./organiser";
import { progressText, resultText } from "./words";

/**
 * Lives outside the component, so that ids stay distinct even when it is mounted again.
 */
let count = 0;

/** Tells how a plan gets on, and lets the person stop it and take it back. It shows no element of its own. */
export function OrganiseProgress(props: { organiser: Organiser }) {
  const { state, stop, undo, close } = props.organiser;
  const kind = createMemo(() => {
    const now = state();
    return now?.phase === "applied" && now.error ? "stopped" : now?.phase;
  });

  function tellRun(id: string): void {
    // Belongs to the outer effect that calls `tellRun`, so it ends with that kind and can't bring
    // back a dismissed toast.
    createEffect(() => {
      const now = state();
      if (now?.phase !== "applying" && now?.phase !== "undoing") return;
      toast.loading(progressText(now), {
        ...{ id, duration: Number.POSITIVE_INFINITY, dismissible: false, closeButton: false },
        description: now.progress.isWaiting && "Many changes at once: it goes on within a minute.",
        action: {
          label: "Stop",
          onClick: (event: MouseEvent) => {
            // It stays until the last write has ended.
            event.preventDefault();
            stop();
          },
        },
      });
    });
  }
  function tellResult(id: string, isGone: () => boolean): void {
    const now = untrack(state);
    if (now?.phase !== "applied" && now?.phase !== "undone") return;
    const end = () => {
      if (!isGone()) close();
    };
    const isShort = now.phase === "undone" && now.notes.length === 0;
    const show = now.phase === "applied" && now.error ? toast.warning : toast.success;
    show(resultText(now), {
      ...{ id, onDismiss: end, onAutoClose: end },
      ...(!isShort && { duration: Number.POSITIVE_INFINITY }),
      ...(now.phase === "applied" && { action: { label: "Undo", onClick: () => void undo() } }),
    });
  }
  createEffect(
    on(kind, (kind) => {
      const id = `velk-orvel-organise-${count++}`;
      let isGone = false;
      onCleanup(() => {
        // Must be set before the dismissal, or `onDismiss` would call `close()` on the state that
        // has just begun.
        isGone = true;
        toast.dismiss(id);
      });
      if (kind === "applying" || kind === "undoing") tellRun(id);
      else tellResult(id, () => isGone);
    }),
  );
  return null;
}
