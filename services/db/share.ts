import { setImmediate as turn, setTimeout as wait } from "node:timers/promises";
import { Allowances } from "../server/allowance";
import { LIMITS } from "../server/limits";
import { Turns } from "../server/turns";

/**
 * Shares out the time of the embedded database, which works in this very thread while everybody waits: whoever has kept
 * it busy for long waits, so that nobody else does, and others are heard in between. `turns` are the database's own.
 */
export function shareOut(turns: Turns, atOnce: number = LIMITS.databaseMs.atOnce) {
  const { aSecond, inOneGo, waiting } = LIMITS.databaseMs;
  const times = new Allowances({ atOnce, aSecond });
  const ofOne = new Turns({ atOnce: Number.POSITIVE_INFINITY, forOne: 1, waiting });
  /** How long each has kept it busy since this thread last looked at what has come. */
  const recent = new Map<string, number>();

  /** Waiting for others costs nobody anything. */
  const measured = async <T>(asker: string, work: () => Promise<T>): Promise<T> => {
    const from = performance.now();
    try {
      return await work();
    } finally {
      const ms = performance.now() - from;
      times.take(asker, ms);
      if (recent.size === 0) setImmediate(() => recent.clear());
      recent.set(asker, (recent.get(asker) ?? 0) + ms);
    }
  };

  return <T>(asker: string, work: () => Promise<T>): Promise<T> =>
    ofOne.take(async () => {
      const waitMs = times.take(asker, 0);
      if (waitMs > 0) await wait(waitMs);
      else if ((recent.get(asker) ?? 0) > inOneGo) await turn();
      return turns.take(() => measured(asker, work), asker);
    }, asker);
}
