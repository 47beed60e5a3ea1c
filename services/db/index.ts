import { LIMITS } from "../server/limits";
import { isLocal, type Settings } from "../server/settings";
import { askerNow, Turns } from "../server/turns";
import { hasEmbedded, openEmbedded } from "./embedded";
import { openServer } from "./server";
import { shareOut } from "./share";

export type Row = Record<string, unknown>;

export interface Queries {
  /**
   * The statement's rows. Times come as dates, counts as numbers, JSON as what it says; pass JSON as text, and cast it
   * with `::text::jsonb`.
   */
  query<T = Row>(text: string, values?: readonly unknown[]): Promise<T[]>;
  /** Runs several statements without values. */
  run(script: string): Promise<void>;
}

export interface Database extends Queries {
  /**
   * All or nothing. Use only the given queries inside, and wait there for nothing else, neither a file nor a request:
   * the embedded database has one connection for everybody. The work may be done anew when it meets another copy's.
   */
  transaction<T>(work: (queries: Queries) => Promise<T>): Promise<T>;
  /** A transaction for new tables and the like, which may take longer than anybody would wait for an answer. */
  upgrade<T>(work: (queries: Queries) => Promise<T>): Promise<T>;
  /** Whether other copies of the program may use the database, too. */
  readonly isShared: boolean;
  /**
   * Hears notices, which all listeners get in the same order. `onBreak` tells that some may be lost, or that nobody
   * listens any more.
   */
  listen(channel: string, onNotice: (text: string) => void, onBreak: () => void): Promise<Listening>;
  close(): Promise<void>;
}

export interface Listening {
  stop(): Promise<void>;
}

export async function openDatabase(settings: Settings): Promise<Database> {
  const db = settings.database
    ? await openServer(settings.database)
    : await openEmbedded(settings.dataFolder);
  const turns = new Turns(LIMITS.statements[db.isShared ? "server" : "embedded"]);
  const share = db.isShared || isLocal(settings) ? null : shareOut(turns);
  const take = <T>(work: () => Promise<T>): Promise<T> => {
    const asker = askerNow();
    return share && asker ? share(asker, work) : turns.take(work);
  };
  return {
    ...db,
    query: (text, values) => take(() => db.query(text, values)),
    transaction: (work) => take(() => db.transaction(work)),
  };
}

/** Whether there is a database already, so that somebody may have an account. */
export const hasDatabase = (settings: Settings): boolean =>
  !!settings.database || hasEmbedded(settings.dataFolder);

/** Whether a statement failed because a unique value is there already. */
export const isTaken = (error: unknown): boolean => (error as { code?: unknown })?.code === "23505";
