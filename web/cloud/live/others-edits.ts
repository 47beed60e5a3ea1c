import { describeChange, isSameJson, type SharedEntity } from "@document/store";

/** Values that follow each other so soon are one drag. */
const DRAG_MS = 1000;
const DRAGS_KEPT = 10;

/** What somebody else dragged: where it stood before, and what it passed. */
interface Drag {
  from: unknown;
  passed: unknown[];
  time: number;
}

/** Counts what others do, and remembers what they drag. */
export function createOthersEdits() {
  /** The newest drags of each value, by its entity and path. */
  const drags = new Map<string, Drag[]>();
  let count = 0;

  function noteDrag(key: string, from: unknown, value: unknown) {
    const known = drags.get(key) ?? [];
    drags.set(key, known);
    const time = Date.now();
    let last = known.at(-1);
    if (!last || time - last.time > DRAG_MS) {
      last = { from, passed: [], time };
      known.push(last);
      known.splice(0, known.length - DRAGS_KEPT);
    }
    last.time = time;
    last.passed.push(value);
  }

  return {
    get count() {
      return count;
    },
    /** Somebody else made `after` of `before`. */
    note(id: string, before: SharedEntity | undefined, after: SharedEntity | undefined): void {
      count++;
      if (!before || !after) return;
      const { parts } = describeChange(new Map([[id, after]]), new Map([[id, before]])).get(id) ?? {};
      for (const [path, { before: from, after: value }] of parts ?? [])
        if (typeof from === "number" && typeof value === "number") noteDrag(`${id} ${path}`, from, value);
    },
    /** Where a value stood that a drag by somebody else only passed; else the value itself. */
    settle(id: string, path: string, value: unknown): unknown {
      const isIt = (passed: unknown) => isSameJson(passed, value);
      const drag = drags.get(`${id} ${path}`)?.findLast(({ passed }) => passed.some(isIt));
      return drag && !isIt(drag.passed.at(-1)) ? drag.from : value;
    },
  };
}
