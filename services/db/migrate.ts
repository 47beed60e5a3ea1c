import type { Area } from "../server/route";
import type { Database } from ".";

/**
 * Up to 3 January 2027 so many scripts made the tables, several for an area: "auth 1", "auth 2". Now one makes the same
 * ones, "auth/1", and who has run all of the earlier ones needs it no more.
 */
const EARLIER_SCRIPTS = 58;

/** Brings the tables of all areas up to date. */
export const migrate = (db: Database, areas: readonly Area[]): Promise<void> =>
  db.upgrade(async ({ query, run }) => {
    // Several copies of the program may start at once.
    await query("select pg_advisory_xact_lock(4870)");
    await run("create table if not exists migrations (name text primary key)");
    const done = new Set(
      (await query<{ name: string }>("select name from migrations")).map(({ name }) => name),
    );
    const earlier = [...done].filter((name) => name.includes(" "));
    if (earlier.length === EARLIER_SCRIPTS) for (const name of earlier) done.add(name.replace(/ .*/, "/1"));
    else if (earlier.length > 0) {
      throw new Error(
        "This database is from before 3 January 2027. Open it once with that day's version of Velk.",
      );
    }
    for (const area of areas) {
      // Copies that share a database become newer one after another; who has one alone went back to an older version.
      if (!db.isShared && done.has(`${area.name}/${area.migrations.length + 1}`)) {
        throw new Error("A newer version of Velk has changed this database, so this one doesn't open it.");
      }
      for (const [index, script] of area.migrations.entries()) {
        const name = `${area.name}/${index + 1}`;
        if (done.has(name)) continue;
        await run(script);
        await query("insert into migrations values ($1)", [name]);
      }
    }
  });
