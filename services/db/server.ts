import postgres from "postgres";
import type { Database, Queries } from ".";

/** No statement of ours takes nearly as long; a database that went silent would hold everybody for a quarter of an hour. */
const LIMITS = { query_timeout: 15, cancel_timeout: 3, connect_timeout: 10 };

const TRIES = 10;

/** Whether a transaction met tables that a newer copy of this program had just changed. */
const isOutdatedPlan = (error: unknown) => (error as { code?: unknown })?.code === "0A000";

/** A PostgreSQL server, which any number of copies of this program may share. */
export async function openServer(address: string): Promise<Database> {
  const connect = (options: postgres.Options<Record<string, postgres.PostgresType>>) =>
    postgres(address, {
      onnotice() {},
      // Counts are far below where numbers lose digits.
      types: { count: { to: 20, from: [20], parse: Number, serialize: String } },
      ...options,
    });
  const client = connect(LIMITS);
  const queriesOf = (on: postgres.Sql | postgres.TransactionSql): Queries => ({
    query: async <T>(text: string, values: readonly unknown[] = []) =>
      (await on.unsafe(text, values as postgres.ParameterOrJSON<never>[], {
        // An address can say "prepare=false", for a pooler that hands connections round.
        prepare: client.options.prepare,
      })) as unknown as T[],
    run: async (script) => void (await on.unsafe(script)),
  });
  const begin = <T>(on: postgres.Sql, work: (queries: Queries) => Promise<T>) =>
    on.begin((transaction) => work(queriesOf(transaction))) as Promise<T>;
  await client`select 1`;
  return {
    ...queriesOf(client),
    async transaction(work) {
      for (let tries = 1; ; tries++) {
        try {
          return await begin(client, work);
        } catch (error) {
          if (tries === TRIES || !isOutdatedPlan(error)) throw error;
        }
      }
    },
    async upgrade(work) {
      const patient = connect({ max: 1 });
      try {
        return await begin(patient, work);
      } finally {
        await patient.end({ timeout: 5 });
      }
    },
    close: () => client.end({ timeout: 5 }),
  };
}
