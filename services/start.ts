import { setImmediate as turn } from "node:timers/promises";
import { areas } from "./areas";
import { personOf } from "./auth";
import { hasDatabase, openDatabase } from "./db";
import { migrate } from "./db/migrate";
import { takeTurn } from "./db/turns";
import { checkStore } from "./objects";
import type { Service, Settings } from "./server";
import { listen } from "./server/listen";

/** Soon enough for those who use it for minutes at a time. */
const TIDY_FIRST_MS = 60 * 1000;
const TIDY_EVERY_MS = 60 * 60 * 1000;
/** A little less, since no clock is exact. */
const TURN_MS = 0.9 * TIDY_EVERY_MS;

/**
 * Waits for a moment in which nobody stands before the door: whoever does when it closes is cut off, though their
 * request may have been sent. Each turn of the loop lets all of them in.
 */
async function waitForShortTurn(): Promise<void> {
  const start = performance.now();
  await turn();
  for (let from = performance.now(); ; from = performance.now()) {
    await turn();
    const now = performance.now();
    // A busy machine has to make do with longer ones, more so the longer it takes.
    const shortMs = 0.5 + ((now - start) / 4000) ** 3;
    if (now - from < shortMs) return;
  }
}

export interface RunningService {
  readonly port: number;
  /** Opens the database; rejects when that can't be done. */
  wake(): Promise<Service>;
  /** Fulfils or rejects once somebody has woken it. */
  readonly awake: Promise<Service>;
  close(): Promise<void>;
}

/**
 * Listens at once; what needs the database waits for it. On a machine where nobody has an account there is none until
 * somebody asks: it takes a quarter of a gigabyte.
 */
export async function startService(settings: Settings): Promise<RunningService> {
  let opening: Promise<Service> | undefined;
  let tellAwake = (_opening: Promise<Service>) => {};
  const awake = new Promise<Service>((tell) => (tellAwake = tell));
  // Whoever waits is told; without anybody it is no fault yet.
  awake.catch(() => {});
  const wake = () => {
    if (!opening) {
      opening = openDatabase(settings).then(async (db) => {
        await migrate(db, areas);
        await checkStore({ settings, db });
        return { settings, db };
      });
      tellAwake(opening);
    }
    return opening;
  };
  const listener = await listen({ settings, wake, areas, personOf });
  if (hasDatabase(settings)) wake();

  let ending: Promise<void> | undefined;
  const tidy = async () => {
    const service = await opening;
    if (!service) return;
    const isOurTurn = await takeTurn(service.db, "tidy", TURN_MS);
    for (const area of areas) {
      // The next copy of the program goes on with what this one can't end.
      if (ending) return;
      const tell = (error: unknown) => ending ?? console.error(`Tidying ${area.name} failed:`, error);
      await area.tidy?.(service).catch(tell);
      if (isOurTurn) await area.tidyForAll?.(service).catch(tell);
    }
  };
  let timer: NodeJS.Timeout;
  const tidyIn = (delayMs: number) => {
    timer = setTimeout(() => {
      tidy().catch(() => {});
      tidyIn(TIDY_EVERY_MS);
    }, delayMs);
  };
  tidyIn(TIDY_FIRST_MS);
  const end = async () => {
    clearTimeout(timer);
    await waitForShortTurn();
    await listener.close();
    const service = await opening?.catch(() => null);
    if (!service) return;
    for (const area of areas) await area.end?.(service).catch(() => {});
    await service.db.close();
  };
  return {
    port: listener.port,
    wake,
    awake,
    close: () => (ending ??= end()),
  };
}
