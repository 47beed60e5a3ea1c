import { clampRecordingTrim, type RecordingEdit } from "@templates/families/recording/edit";
import { keptDurationMs, SHORTEST_CUT_MS } from "@templates/families/recording/time-map";

const MOST_STEPS = 100;

interface Step {
  label: string;
  before: RecordingEdit;
  after: RecordingEdit;
}

export interface EditedTake {
  document(): RecordingEdit | null;
  /** Shows the document and keeps it. */
  setDocument(document: RecordingEdit): void;
  /** False while the take is being left. */
  isOpen(): boolean;
}

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/** The changes of a take, each a step to undo. */
export function createEditHistory({ document, setDocument, isOpen }: EditedTake) {
  let done: Step[] = [];
  let undone: Step[] = [];
  let gestures = 0;
  let gestureStart: RecordingEdit | null = null;
  let lastLabel = "";

  const push = (label: string, before: RecordingEdit, after: RecordingEdit) => {
    done = [...done, { label, before, after }].slice(-MOST_STEPS);
    undone = [];
  };
  const replay = (from: Step[], to: Step[], side: "before" | "after") => {
    const step = gestures || !isOpen() ? undefined : from.pop();
    if (!step) return false;
    to.push(step);
    setDocument(step[side]);
    return true;
  };

  return {
    /** False when nothing changed or nothing would be left of the recording. */
    change(label: string, next: (edit: RecordingEdit) => RecordingEdit | null): boolean {
      const before = document();
      if (!before || !isOpen()) return false;
      const after = next(before);
      if (!after || isSame(before, after)) return false;
      if (keptDurationMs(clampRecordingTrim(after), after.cuts) < SHORTEST_CUT_MS) return false;
      if (!gestures) push(label, before, after);
      lastLabel = label;
      setDocument(after);
      return true;
    },
    /** The take as it was when the present gesture began. */
    beforeGesture: () => gestureStart,
    /** Everything until the matching end is one step. */
    beginGesture() {
      if (gestures++ === 0) gestureStart = document();
    },
    endGesture() {
      if (gestures === 0 || --gestures > 0) return;
      const after = document();
      if (gestureStart && after && !isSame(gestureStart, after)) push(lastLabel, gestureStart, after);
      gestureStart = null;
    },
    undo: () => replay(done, undone, "before"),
    redo: () => replay(undone, done, "after"),
    /** For another take. */
    forget() {
      done = [];
      undone = [];
      gestures = 0;
      gestureStart = null;
    },
  };
}
