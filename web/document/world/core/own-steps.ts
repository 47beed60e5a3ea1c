import { type EditHistory, HISTORY_LIMIT, type StepSerial } from "./history";

/**
 * The steps of a piece of work that waits in between, while the person goes on working: they become one as long as nothing
 * of the person's lies between them.
 */
export function createOwnSteps(history: EditHistory) {
  const serials: StepSerial[] = [];
  /** To be told of each step as soon as it was made. */
  function join(serial: StepSerial): void {
    const [before, newest] = history.velkUndoTop(2);
    const isNext = newest?.serial === serial && before?.serial === serials.at(-1);
    if (isNext && before) history.velkFoldInto(before.serial);
    else serials.push(serial);
  }
  return {
    serials: serials as readonly StepSerial[],
    join,
    /** Runs something that waits and makes steps by itself, which have this label. */
    async during<T>(label: string, work: () => Promise<T>): Promise<T> {
      const since = history.newestSerial;
      const result = await work();
      for (const step of history.velkUndoTop(HISTORY_LIMIT))
        if (step.serial > since && step.label === label) join(step.serial);
      return result;
    },
    /** Takes them back, but for those on which something of the person's lies. Whether that was all. */
    takeBack(): boolean {
      for (let last = serials.at(-1); last !== undefined; last = serials.at(-1)) {
        if (history.velkUndoTop(1)[0]?.serial !== last) return false;
        history.undo();
        history.dropRedoBranch();
        serials.pop();
      }
      return true;
    },
  };
}
