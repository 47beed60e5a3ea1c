import { requestEditLock } from "@contracts/projects";
import { describePerson } from "../auth/people";
import { route } from "../server";
import { findEditor, lockForEdit, noProject, refuseEdit } from "./record";
import { noteMemberActive } from "./team-projects";

/** Pages renew it every half a minute. One that ended without a word keeps others out for no longer. */
const LEASE = "interval '75 seconds'";

/** Lets one person at a time edit a project of a team. */
export const editLock = route(requestEditLock, async ({ db, person, body }) => {
  if (body.action === "release") {
    await db.query("delete from edit_locks where project_id = $1 and sign_in_id = $2 and page = $3", [
      body.id,
      person.signInId,
      body.page,
    ]);
    return { held: false };
  }
  await noteMemberActive(db, person.id);
  const outcome = await db.transaction(async (queries) => {
    const project = await lockForEdit(queries, person.id, body.id);
    if (typeof project === "string" || !project.team_id) return project;
    await queries.query(
      `insert into edit_locks (project_id, sign_in_id, page, until) values ($1, $2, $3, now() + ${LEASE})
         on conflict (project_id, sign_in_id, page) do update set until = excluded.until`,
      [body.id, person.signInId, body.page],
    );
    return project;
  });
  if (typeof outcome !== "string") return { held: true, personal: !outcome.team_id };
  if (outcome === "no_such_project") return noProject();
  if (outcome === "project_deleted") return refuseEdit(outcome);
  const refusal = {
    held: false,
    personal: false,
    readOnly: outcome !== "editing_elsewhere",
    reason: outcome,
  };
  // They may have ended a moment ago.
  const other = outcome === "editing_elsewhere" ? await findEditor(db, person.id, body.id) : null;
  return { ...refusal, editor: other && (await describePerson(db, other.person_id)), until: other?.until };
});
