import postgres from "postgres";
import type { Database, Queries } from ".";

/** A PostgreSQL server, which any number of copies of this program may share. */
export async function openServer(address: string): Promise<Database> {
  const client = postgres(address, {
    onnotice() {},
    // Counts are far below where numbers lose digits.
    types: { count: { to: 20, from: [20], parse: Number, serialize: String } },
  });
  const queriesOf = (on: postgres.Sql | postgres.TransactionSql): Queries => ({
    query: async <T>(text: string, values: readonly unknown[] = []) =>
      (await on.unsafe(text, values as postgres.ParameterOrJSON<never>[], {
        prepare: true,
      })) as unknown as T[],
    run: async (script) => void (await on.unsafe(script)),
  });
  await client`select 1`;
  return {
    ...queriesOf(client),
    transaction: <T>(work: (queries: Queries) => Promise<T>) =>
      client.begin((transaction) => work(queriesOf(transaction))) as Promise<T>,
    close: () => client.end({ timeout: 5 }),
  };
}
