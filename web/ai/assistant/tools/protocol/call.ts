import type { EditorWorld, StepSerial } from "@engine/world/core";
import { runAiTransaction } from "../methods/transaction";

/** A person who types or drags is waited for; an assistant that hears nothing for long gives up. */
const LONGEST_WAIT_MS = 45_000;

/** One call of a tool, with the tools that it calls in turn. */
export interface ToolCall {
  /** Whether the application's own chat calls. */
  readonly isFromChat: boolean;
  /** The undo steps that it made: one, unless the person changed something in between. */
  readonly steps: readonly StepSerial[];
  /** Waits until the person is in the middle of nothing. The project may be another one then: read it again. */
  whenFree(): Promise<void>;
  /**
   * Changes the project, as soon as the person is in the middle of nothing. All edits of a call are one undo step.
   * When `work` throws, nothing of it stays.
   */
  edit<T>(label: string, work: () => T): Promise<T>;
}

export function beginToolCall(world: EditorWorld, isFromChat: boolean): ToolCall {
  const { history } = world;
  const steps: StepSerial[] = [];

  async function whenFree(): Promise<void> {
    if (!history.isTransacting) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const late = new Promise<never>((_, fail) => {
      timer = setTimeout(() => {
        const done = steps.length ? "Only a part of this was done" : "Nothing was changed";
        fail(
          new Error(
            `The person is in the middle of an edit, such as typing a text. ${done}. ` +
              "Ask them to finish it (Escape ends a text), then try again.",
          ),
        );
      }, LONGEST_WAIT_MS);
    });
    try {
      while (history.isTransacting) await Promise.race([history.whenFree(), late]);
    } finally {
      clearTimeout(timer);
    }
  }

  return {
    isFromChat,
    steps,
    whenFree,
    async edit(label, work) {
      while (history.isTransacting) await whenFree();
      if (world.store.queue.isClosed) throw new Error("The project was closed. Nothing was changed.");
      const before = history.newestSerial;
      const result = runAiTransaction(world, label, work);
      if (history.newestSerial !== before) {
        if (steps.length && steps.at(-1) === before) history.velkFoldInto(before);
        else steps.push(history.newestSerial);
      }
      return result;
    },
  };
}
