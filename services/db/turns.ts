import type { Queries } from ".";

/** Whether this copy of the program is to do now what one of them does for all, unless another did a short while ago. */
export async function takeTurn({ query }: Queries, name: string, everyMs: number): Promise<boolean> {
  const taken = await query(
    `insert into turns values ($1, now()) on conflict (name) do update set taken_at = excluded.taken_at
     where turns.taken_at < now() - $2 * interval '1 millisecond' returning name`,
    [name, everyMs],
  );
  return taken.length > 0;
}
