/*
 * Handles the life of a team: reading, creating, renaming and ending it, changing seats, removing
 * members and moving projects into it. Apart from creating, the handlers first look up the
 * caller's team, with `findOwnTeam` for what is up to the owner and `findMembership` for the rest.
 * Changes that belong together share a transaction, and notices go out after it, so that nobody
 * hears of a change that was rolled back. `teamsArea` joins these routes with those for
 * invitations.
 */
import { randomUUID } from "node:crypto";
import {
  createTeam,
  discardTeam,
  moveProjectToTeam,
  readTeam,
  removeTeamMember,
  renameTeam,
  setMemberSeat,
} from "@contracts/teams";
import { describePerson } from "../auth/people";
import { notifyPeople } from "../data";
import { isTaken, type Queries } from "../db";
import {
  describeProject,
  lockForEdit,
  noteMediaAround,
  noteMemberActive,
  type Project,
  refuseEdit,
  removeEmptyTeams,
} from "../projects";
import { type Area, LIMITS, refuse, route } from "../server";
import { endLinksOf } from "../shares";
import { invite, join, readInvitation, resend, seatPhrase } from "./invitations";
import { describeTeam, findMembership, findOwnTeam } from "./record";
import tables from "./teams.sql?raw";

const read = route(readTeam, async ({ db, person }) => {
  const own = await findMembership(db, person.id);
  if (!own) return { team: null };
  await noteMemberActive(db, person.id);
  return describeTeam(db, person.id, own);
});

/**
 * Writes the team and the owner's membership together, so that no team is left without its first
 * member. There is no check beforehand whether the person is in a team: the insert clashes in that
 * case, which also settles two requests at the same moment.
 */
const create = route(createTeam, async (call) => {
  const { db, person, body } = call;
  const account = await describePerson(db, person.id);
  await db
    .transaction(async ({ query }) => {
      const id = randomUUID();
      await query("insert into teams (id, name, owner_id) values ($1, $2, $3)", [id, body.name, person.id]);
      await query(
        `insert into team_members (id, team_id, person_id, seat, email, joined_at, active_at)
         values ($4, $1, $2, 'editor', $3, now(), now())`,
        [id, person.id, account!.email, randomUUID()],
      );
    })
    .catch((error) => {
      const message = "You are in a team already. Someone can be in one team at a time.";
      throw isTaken(error) ? refuse(409, "in_another_team", { message }) : error;
    });
  // The membership was committed just above, so the lookup finds it.
  return describeTeam(db, person.id, (await findMembership(db, person.id))!);
});

const rename = route(renameTeam, async (call) => {
  const team = await findOwnTeam(call.db, call.person.id);
  await call.db.query("update teams set name = $2 where id = $1", [team.team_id, call.body.name]);
  return { name: call.body.name };
});

/** Only an owner who is alone, and whose team has no projects, can end it: nobody else loses anything. */
const discard = route(discardTeam, async ({ db, person }) => {
  const team = await findOwnTeam(db, person.id);
  const isDone = await db.transaction(async (queries) => {
    const { query } = queries;
    // Whoever joins or moves a project just now waits, and then finds no team.
    await query("select from teams where id = $1 for update", [team.team_id]);
    // Rows without columns are enough here, since any row is an object and counts as true. An open
    // invitation has a null `person_id`, for which `<>` is not true, so invitations don't keep a
    // team alive. Neither do deleted projects.
    const [used] = await query(
      `select from team_members where team_id = $1 and person_id <> $2
       union all select from projects where team_id = $1 and deleted_at is null`,
      [team.team_id, person.id],
    );
    if (used) return false;
    // Takes the owner's own row and all open invitations, whose links end with them.
    await query("delete from team_members where team_id = $1", [team.team_id]);
    await removeEmptyTeams(queries);
    return true;
  });
  const message = "A team can be given up when nobody else and no project is in it.";
  if (!isDone) refuse(409, "team_in_use", { message });
});

/**
 * Its type is `never`, so it can stand after `??` and leave a value that is not null.
 */
const noMember = (): never =>
  refuse(404, "no_such_member", { message: "They are not in the team any more." });

/** Others can edit at once what somebody can't edit any more. */
const endEditing = ({ query }: Queries, teamId: string, personId: string) =>
  query(
    `delete from edit_locks using sign_ins, projects
       where sign_ins.id = sign_in_id and projects.id = project_id and team_id = $1 and sign_ins.person_id = $2`,
    [teamId, personId],
  );

const setSeat = route(setMemberSeat, async ({ db, person, body }) => {
  const team = await findOwnTeam(db, person.id);
  const changed = await db.transaction(async (queries) => {
    // `is distinct from` also holds for null, where `<>` would not, so the seat of an open
    // invitation can be changed as well. The owner's own row is left out and gives the same answer
    // as an unknown id.
    const [member] = await queries.query<{ person_id: string | null }>(
      `update team_members set seat = $3
         where id = $1 and team_id = $2 and person_id is distinct from $4 returning person_id`,
      [body.memberId, team.team_id, body.seat, person.id],
    );
    // In the same transaction as the seat, so that a new viewer keeps no edit lock.
    if (member?.person_id && body.seat === "viewer") {
      await endEditing(queries, team.team_id, member.person_id);
    }
    return member;
  });
  if (!changed) return noMember();
  // An open invitation has nobody to notify yet.
  if (!changed.person_id) return;
  await notifyPeople(db, [changed.person_id], {
    ...{ source: "teams", kind: "seat", link: "/?dashboard=team" },
    actor: (await describePerson(db, person.id)) ?? undefined,
    title: `made you ${seatPhrase(body.seat)} in ${team.team_name}`,
  });
});

/**
 * Serves three cases: a member leaves, the owner removes a member, or the owner cancels an
 * invitation that nobody has accepted.
 */
const remove = route(removeTeamMember, async (call) => {
  const { db, person, body } = call;
  const own = (await findMembership(db, person.id)) ?? noMember();
  const isLeaving = own.id === body.memberId;
  // Whoever removes somebody else has to be the owner; leaving needs no such right.
  if (!isLeaving) await findOwnTeam(db, person.id);
  if (isLeaving && own.owner_id === person.id) {
    refuse(409, "owner_stays", { message: "The owner can’t leave the team." });
  }
  const [member] = await db.query<{ person_id: string | null }>(
    "select person_id from team_members where id = $1 and team_id = $2",
    [body.memberId, own.team_id],
  );
  if (!member) return noMember();
  const { person_id: memberPerson } = member;
  // Has to come before the transaction, while the person is still a member.
  if (memberPerson) await noteMediaAround(call, memberPerson);
  // Describes the person who goes, who need not be the caller.
  const actor = memberPerson ? await describePerson(db, memberPerson) : null;
  await db.transaction(async (queries) => {
    // The row also holds the hash of the invitation's token, so deleting it ends an open link.
    await queries.query("delete from team_members where id = $1", [body.memberId]);
    if (memberPerson) {
      await endEditing(queries, own.team_id, memberPerson);
      await endLinksOf(queries, memberPerson, actor);
    }
    // A team can be without an owner. Its last member may leave, and then nobody is left in it.
    await removeEmptyTeams(queries);
  });
});

const moveToTeam = route(moveProjectToTeam, async ({ db, person, body }) => {
  const team = await findMembership(db, person.id);
  if (!team) return refuse(409, "no_team", { message: "You are in no team." });
  // A team that has lost its owner takes in no more projects, whatever seat the caller has.
  if (!team.owner_id) return refuseEdit("team_ended");
  if (team.seat === "viewer") return refuseEdit("viewer_seat");
  const outcome = await db.transaction(async (queries) => {
    const project = await lockForEdit(queries, person.id, body.id);
    // A string is the reason why the project can't be edited. A project that is in a team already
    // is returned as it is, so a repeated request changes nothing and sends no second notice.
    if (typeof project === "string" || project.team_id) return { project, isNew: false };
    const [all] = await queries.query<{ count: number }>(
      "select count(*) from projects where team_id = $1 and deleted_at is null",
      [team.team_id],
    );
    // The project itself is not counted yet, so a team can reach the limit exactly but not pass
    // it. The refusal throws and rolls the transaction back.
    if (all!.count >= LIMITS.projects) {
      refuse(409, "too_many_projects", { message: `A team can have at most ${LIMITS.projects} projects.` });
    }
    // The project passes from the person to the team: the one id is cleared as the other is set.
    const [moved] = await queries.query<Project>(
      "update projects set person_id = null, team_id = $2, provisional_since = null where id = $1 returning *",
      [body.id, team.team_id],
    );
    return { project: moved!, isNew: true };
  });
  const { project, isNew } = outcome;
  if (typeof project === "string") return refuseEdit(project);
  if (isNew) {
    // Open invitations drop out here too, because their `person_id` is null.
    const others = await db.query<{ person_id: string }>(
      "select person_id from team_members where team_id = $1 and person_id <> $2",
      [team.team_id, person.id],
    );
    // A project at version 0 is announced as “started … in” the team, one with a higher version as
    // “moved … to” it. Names are cut after 100 characters.
    await notifyPeople(
      db,
      others.map(({ person_id }) => person_id),
      {
        ...{ source: "teams", kind: "project", link: `/studio?project=${body.id}` },
        actor: (await describePerson(db, person.id)) ?? undefined,
        title: `${project.version > 0 ? "moved" : "started"} “${project.name.slice(0, 100)}” ${project.version > 0 ? "to" : "in"} ${team.team_name}`,
      },
    );
  }
  return { project: describeProject(project) };
});

export const teamsArea: Area = {
  name: "teams",
  routes: [
    ...[read, create, rename, discard, setSeat, remove, moveToTeam],
    ...[invite, resend, readInvitation, join],
  ],
  migrations: [tables],
};
