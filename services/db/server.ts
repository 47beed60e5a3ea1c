import postgres from "postgres";
import type { Database, Queries } from ".";

const OPTIONS = {
  onnotice() {},
  // Counts are far below where numbers lose digits.
  types: { count: { to: 20, from: [20], parse: Number, serialize: String } },
  // Nobody's statement waits behind another one that waits for a lock.
  max_pipeline: 1,
};

/** Seconds. No statement takes nearly as long, and a database that went silent would hold people for many minutes. */
const LIMITS = { query_timeout: 15, cancel_timeout: 3 };

const TRIES = 10;

const codeOf = (error: unknown) => (error as { code?: unknown } | null)?.code;

/** Whether the database has answered neither the statement nor the wish to end it. */
const isSilence = (error: unknown) =>
  [codeOf(error), codeOf((error as Error | null)?.cause)].includes("CANCEL_UNANSWERED");

/**
 * Whether a transaction can go through the next time: it met tables that a newer copy of this program had just changed,
 * or another one that wanted the same rows in another order.
 */
const isWorthAnotherTry = (error: unknown) => ["0A000", "40P01"].includes(String(codeOf(error)));

const queriesOf = (on: postgres.Sql | postgres.TransactionSql): Queries => ({
  query: async <T>(text: string, values: readonly unknown[] = []) =>
    (await on.unsafe(text, values as postgres.ParameterOrJSON<never>[], {
      // Unless the address says "prepare=false", for a pooler that hands connections round.
      prepare: true,
    })) as unknown as T[],
  run: async (script) => void (await on.unsafe(script)),
});

const begin = <T>(on: postgres.Sql, work: (queries: Queries) => Promise<T>) =>
  on.begin((transaction) => work(queriesOf(transaction))) as Promise<T>;

/** A PostgreSQL server, which any number of copies of this program may share. */
export async function openServer(address: string): Promise<Database> {
  const connect = () => postgres(address, { ...OPTIONS, ...LIMITS });
  let client = connect();

  /** As after a failover, all connections may lead nowhere when one does. */
  async function watch<T>(work: (on: postgres.Sql) => Promise<T>): Promise<T> {
    const used = client;
    try {
      return await work(used);
    } catch (error) {
      if (isSilence(error) && client === used) {
        client = connect();
        used.end({ timeout: 1 }).catch(() => {});
      }
      throw error;
    }
  }

  await client`select 1`;
  return {
    isShared: true,
    query: (text, values) => watch((on) => queriesOf(on).query(text, values)),
    run: (script) => watch((on) => queriesOf(on).run(script)),
    async transaction(work) {
      for (let tries = 1; ; tries++) {
        try {
          return await watch((on) => begin(on, work));
        } catch (error) {
          if (tries === TRIES || !isWorthAnotherTry(error)) throw error;
        }
      }
    },
    async upgrade(work) {
      const patient = postgres(address, { ...OPTIONS, max: 1 });
      try {
        return await begin(patient, work);
      } finally {
        await patient.end({ timeout: 5 });
      }
    },
    async listen(channel, onNotice, onBreak) {
      const listener = postgres(address, { ...OPTIONS, ...LIMITS, max: 1 });
      const stop = () => listener.end({ timeout: 1 });
      try {
        await listener.listen(channel, onNotice, undefined, onBreak);
      } catch (error) {
        await stop();
        throw error;
      }
      return { stop };
    },
    close: () => client.end({ timeout: 5 }),
  };
}
