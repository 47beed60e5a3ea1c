import { deleteAccount as leave } from "@contracts/sign-in";
import { removeFilesOfNobody } from "../objects";
import { removeMailsAbout } from "../outbox";
import { noteMediaAround, removeEmptyTeams, removeMediaOfNobody } from "../projects";
import { route } from "../server";
import { endLinksOf } from "../shares";
import { checkPassword } from "./changes";

/** Deletes the person with all that is theirs, but for what their team needs. An account that has no password needs none. */
export const deleteAccount = route(leave, async (call) => {
  const { db, person, body } = call;
  const [account] = await db.query<{ email: string; has_password: boolean }>(
    "select email, password_hash is not null as has_password from people where id = $1",
    [person.id],
  );
  if (account!.has_password) await checkPassword(call, body.password);
  await removeMailsAbout(call, person.id, account!.email);
  await noteMediaAround(call, person.id);
  await db.transaction(async (queries) => {
    const { query } = queries;
    const links = await query<{ email: string | null }>(
      "delete from link_tokens where person_id = $1 returning email",
      [person.id],
    );
    await endLinksOf(queries, person.id);
    await query("delete from people where id = $1", [person.id]);
    await removeEmptyTeams(queries);
    await removeMediaOfNobody(queries);
    // What was counted names whom it was about at its end.
    for (const name of new Set([person.id, account!.email, ...links.map(({ email }) => email)])) {
      await query("delete from attempts where right(key, length($1) + 1) = ' ' || $1", [name]);
    }
  });
  // Thousands of files take a while; the hourly tidying goes on with what this can't end.
  removeFilesOfNobody(call).catch((error) => console.error("Files of a deleted account stay:", error));
});
