import type { Queries } from "../db";
import { refuse } from "./route";

const CURSOR = /^(\d{1,15})_([\da-f-]{36})$/;

/**
 * A page of a list that begins with the newest. `list` selects all of it, with the time of each as `listed_at`. A cursor
 * names the last one's time and id: what is added later changes no page that somebody has seen.
 */
export async function readNewest<Row extends object>(
  { query }: Queries,
  { list, values, id }: { list: string; values: readonly unknown[]; id: keyof Row & string },
  cursor: string | undefined,
  limit: number,
) {
  const [, time, last] = CURSOR.exec(cursor ?? "") ?? [];
  if (cursor && !last) refuse(400, "invalid_cursor");
  const next = values.length + 1;
  const found = await query<Row & { listed_at: Date }>(
    `select * from (${list}) as listed
       ${last ? `where (listed_at, ${id}) < ($${next + 1}, $${next + 2}::uuid)` : ""}
       order by listed_at desc, ${id} desc limit $${next}`,
    [...values, limit + 1, ...(last ? [new Date(Number(time)), last] : [])],
  );
  const rows = found.slice(0, limit);
  const hasMore = found.length > limit;
  const end = rows.at(-1);
  return { rows, hasMore, nextCursor: hasMore ? `${end!.listed_at.getTime()}_${end![id]}` : null };
}
