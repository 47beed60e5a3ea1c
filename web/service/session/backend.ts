import { readOwnRows } from "@contracts/account";
import type { Question, Unsent } from "@contracts/endpoint";
import type { Procedure } from "@contracts/procedure";
import type { Answer } from "./service";
import { askAsUser, askOrError } from "./session";

type Wanted = Question<typeof readOwnRows>["body"];
export type TableFilter = NonNullable<Wanted["filters"]>[number];

const readTable = async <Data>(wanted: Omit<Wanted, "action">): Promise<Answer<Data>> =>
  unwrap(
    (await askOrError(readOwnRows, { body: { action: "select", ...wanted } })) as Answer<{ data: Data }>,
  );

/** One row of the person's own, or null. */
export const readRow = <Row>(
  table: string,
  columns: readonly (keyof Row & string)[],
  filters: readonly TableFilter[],
): Promise<Answer<Row | null>> => readTable({ table, columns, filters, single: true });

/**
 * The person's own rows: all of them, or so many of those whose value in the column `newest` is the greatest, or in the
 * columns `oldest` the least.
 */
export const readRows = <Row>(
  table: string,
  columns: readonly (keyof Row & string)[],
  order: { newest?: keyof Row & string; oldest?: (keyof Row & string)[]; limit?: number } = {},
): Promise<Answer<Row[]>> => readTable({ table, columns, ...order });

/** Runs one of the backend's procedures with its named arguments. */
export const callProcedure = async <Named extends object, Data>(
  procedure: Procedure<Named, Data>,
  ...[named]: Record<never, never> extends Named ? [named?: Named] : [named: Unsent<Named>]
): Promise<Answer<Data>> =>
  unwrap(await askAsUser<{ data: Data }>(procedure.name.slice("POST /backend".length), named ?? {}));

const unwrap = <T>({ data, error }: Answer<{ data: T }>): Answer<T> =>
  error ? { data: null, error } : { data: data.data, error: null };
