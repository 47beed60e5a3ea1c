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
      // Copies that share a database become newer one after another; who has one alone went back to an older version.
      if (!db.isShared && done.has(`${area.name} ${area.migrations.length + 1}`)) {
        throw new Error("A newer version of Velk has changed this database, so this one doesn't open it.");
      }
      for (const [index, script] of area.migrations.entries()) {
        const name = `${area.name} ${index + 1}`;
        if (done.has(name)) continue;
        await run(script);
        await query("insert into migrations values ($1)", [name]);
      }
    }
  });
