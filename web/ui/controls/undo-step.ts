import type { EditorWorld, StepSerial } from "@document/world/core";
import { onCleanup } from "solid-js";
import { useDocument } from "./document";

/**
 * Makes one undo step of a drag. Ending without having begun does nothing, so it may stand at every release; a
 * control that goes away in the middle of a drag ends it.
 */
export function useSliderTransaction(label = "Adjust value") {
  const document = useDocument();
  let open: EditorWorld | undefined;
  const end = () => {
    const world = open;
    open = undefined;
    world?.history.commitTransaction();
  };
  onCleanup(end);
  return {
    begin(name = label) {
      if (open) return;
      open = document();
      open?.history.startTransaction(name);
    },
    end,
  };
}

/**
 * Makes one undo step of values that are written while a person types, or while an arrow key is held. No transaction
 * stays open meanwhile, because the person may leave the field standing.
 */
export function useTypingStep() {
  const document = useDocument();
  let first: StepSerial | undefined;
  let last: StepSerial | undefined;
  return {
    write(work: () => void) {
      const history = document()?.history;
      const before = history?.newestSerial;
      work();
      if (!history || history.isTransacting || history.newestSerial === before) return;
      // Only what follows directly on our own last write belongs to it.
      if (first !== undefined && last === before) history.velkFoldInto(first);
      else first = history.newestSerial;
      last = history.newestSerial;
    },
    end() {
      first = last = undefined;
    },
    /** Takes back what was written, unless something else has been done since. */
    cancel() {
      const history = document()?.history;
      if (last !== undefined && history?.newestSerial === last && !history.isTransacting) history.undo();
      this.end();
    },
  };
}
