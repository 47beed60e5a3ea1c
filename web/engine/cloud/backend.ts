import type { Answer } from "./service";
import { askAsUser } from "./session";

export interface TableFilter {
  column: string;
  is: "equal" | "null" | "notNull" | "in" | "overlaps";
  value?: unknown;
}

/** One row of the person's own, or null. */
export async function readRow<Row>(
  table: string,
  columns: readonly (keyof Row & string)[],
  filters: readonly TableFilter[],
): Promise<Answer<Row | null>> {
  const query = { table, action: "select", columns, filters, single: true };
  return unwrap(await askAsUser<{ data: Row | null }>("/data", query));
}

/**
 * The person's own rows: all of them, or so many of those whose value in the column `newest` is the greatest, or in the
 * columns `oldest` the least.
 */
export const readRows = async <Row>(
  table: string,
  columns: readonly (keyof Row & string)[],
  order: { newest?: keyof Row & string; oldest?: (keyof Row & string)[]; limit?: number } = {},
): Promise<Answer<Row[]>> =>
  unwrap(await askAsUser<{ data: Row[] }>("/data", { table, action: "select", columns, ...order }));

/** Runs one of the backend's procedures with its named arguments. */
export const callProcedure = async <Result>(name: string, named: object = {}): Promise<Answer<Result>> =>
  unwrap(await askAsUser<{ data: Result }>(`/rpc/${name}`, named));

const unwrap = <T>({ data, error }: Answer<{ data: T }>): Answer<T> =>
  error ? { data: null, error } : { data: data.data, error: null };
