import type { Area } from "../server/route";
import type { Database } from ".";

/** Brings the tables of all areas up to date. */
export const migrate = (db: Database, areas: readonly Area[]): Promise<void> =>
  db.upgrade(async ({ query, run }) => {
    // Several copies of the program may start at once.
    await query("select pg_advisory_xact_lock(4870)");
    await run("create table if not exists migrations (name text primary key)");
    const done = new Set(
      (await query<{ name: string }>("select name from migrations")).map(({ name }) => name),
    );
    for (const area of areas) {
      for (const [index, script] of area.migrations.entries()) {
        const name = `${area.name} ${index + 1}`;
        if (done.has(name)) continue;
        await run(script);
        await query("insert into migrations values ($1)", [name]);
      }
    }
  });
