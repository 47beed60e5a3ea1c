import { areas } from "./areas";
import { personOf } from "./auth";
import { type Database, openDatabase } from "./db";
import { migrate } from "./db/migrate";
import { outboxAddress } from "./outbox";
import type { Service, Settings } from "./server";
import { listen } from "./server/listen";

/** Soon enough for those who use it for minutes at a time. */
const TIDY_FIRST_MS = 60 * 1000;
const TIDY_EVERY_MS = 60 * 60 * 1000;

export interface RunningService {
  readonly port: number;
  /** Rejects when the database can't be opened. */
  readonly awake: Promise<Service>;
  /** Where the person at this machine reads the mails, at the given origin. */
  outboxAddress(origin: string): Promise<string | null>;
  close(): Promise<void>;
}

/** Listens at once; what needs the database waits for it. */
export async function startService(settings: Settings): Promise<RunningService> {
  const db: Promise<Database> = openDatabase(settings).then(async (db) => {
    await migrate(db, areas);
    return db;
  });
  // Whoever waits is told; without anybody it is no fault yet.
  db.catch(() => {});
  const listener = await listen({ settings, db, areas, personOf });
  const awake = db.then((db) => ({ settings, db }));
  awake.catch(() => {});
  const tidy = async () => {
    const service = await awake;
    for (const area of areas) {
      await area.tidy?.(service).catch((error) => console.error(`Tidying ${area.name} failed:`, error));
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
  return {
    port: listener.port,
    awake,
    outboxAddress: async (origin) => outboxAddress(await awake, origin),
    async close() {
      clearTimeout(timer);
      await listener.close();
      await db.then(
        (db) => db.close(),
        () => {},
      );
    },
  };
}
