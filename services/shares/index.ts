import {
  readSharedDocument,
  readSharedProject,
  readShareLink,
  setShareLink,
  signSharedMedia,
} from "@contracts/shares";
import { returnAddress } from "../auth/links";
import { describePerson, type KnownPerson } from "../auth/people";
import { notifyPeople } from "../data/notifications";
import type { Database, Queries } from "../db";
import { hashToken, signText } from "../db/secrets";
import { findObject, mediaSize, sendMedia } from "../objects";
import { findOpen, listShownMedia, lockForEdit, openNewestVersion, refuseEdit } from "../projects";
import { type Area, isLoopback, openRoute, refuse, route, type Service, sendBytes } from "../server";
import tables from "./shares.sql?raw";

interface Share {
  project_id: string;
  turn: number;
  token_hash: string | null;
  person_id: string | null;
  opened: number;
}

const tokenOf = (db: Database, { project_id, turn }: Pick<Share, "project_id" | "turn">) =>
  signText(db, "share", `${project_id} ${turn}`);

async function findShare({ query }: Queries, id: string): Promise<Share | null> {
  const [share] = await query<Share>("select * from project_shares where project_id = $1", [id]);
  return share ?? null;
}

/** The link as those see it who may share the project; null while it is off. */
async function describeLink({ db, settings, origin }: Service & { origin: string }, id: string) {
  const share = await findShare(db, id);
  if (!share?.token_hash) return { link: null };
  const address = returnAddress(settings, origin, `/view/${await tokenOf(db, share)}`);
  return {
    link: { url: address.href, opened: share.opened, opensHereOnly: isLoopback(address.hostname) },
  };
}

const readLink = route(readShareLink, async (call) => {
  if (!(await findOpen(call.db, call.person.id, call.query.id))) refuseEdit("no_such_project");
  return describeLink(call, call.query.id);
});

const changeLink = route(setShareLink, async (call) => {
  const { db, person, body } = call;
  const { id, on } = body;
  const turn = ((await findShare(db, id))?.turn ?? 0) + 1;
  const hash = hashToken(await tokenOf(db, { project_id: id, turn }));
  const outcome = await db.transaction(async (queries) => {
    const project = await lockForEdit(queries, person.id, id, { besideOthers: true });
    if (!on && (typeof project !== "string" || project === "team_ended")) {
      // What a team shared can be taken back after its end, too.
      await queries.query("update project_shares set token_hash = null where project_id = $1", [id]);
      return null;
    }
    if (typeof project === "string") return project;
    if (project.version === 0) return "not_saved";
    // A link that is on stays, and one that was on never comes back.
    await queries.query(
      `insert into project_shares (project_id, turn, token_hash, person_id) values ($1, $2, $3, $4)
         on conflict (project_id) do update
           set turn = excluded.turn, token_hash = excluded.token_hash, person_id = excluded.person_id, opened = 0
           where project_shares.token_hash is null and project_shares.turn < excluded.turn`,
      [id, turn, hash, person.id],
    );
    return null;
  });
  if (outcome === "not_saved") refuse(409, outcome, { message: "This project was never saved." });
  if (outcome) refuseEdit(outcome);
  return describeLink(call, id);
});

/**
 * Ends the links that somebody has made to their team's projects, who knows them and could go on looking, and tells the
 * owner. Of an account that is about to go nobody is named.
 */
export async function endLinksOf(
  queries: Queries,
  personId: string,
  actor?: KnownPerson | null,
): Promise<void> {
  const ended = await queries.query<{ name: string; owner_id: string | null }>(
    `update project_shares set token_hash = null from projects join teams on teams.id = team_id
     where projects.id = project_id and project_shares.person_id = $1 and token_hash is not null
       and deleted_at is null returning projects.name, owner_id`,
    [personId],
  );
  const [first] = ended;
  if (!first?.owner_id || first.owner_id === personId) return;
  const what = ended.length === 1 ? `“${first.name.slice(0, 100)}”` : `${ended.length} projects`;
  await notifyPeople(queries, [first.owner_id], {
    ...{ source: "teams", kind: "unshared", link: "/?dashboard=team" },
    ...(actor && { actor }),
    title: `${actor ? "" : "Somebody who has deleted their account "}no longer shares ${what}`,
    body: "Their links are off. Share again what others still need.",
  });
}

const refuseLink = (): never =>
  refuse(404, "no_such_link", { message: "This link is off, or the project is gone." });

interface SharedProject {
  id: string;
  name: string;
  version: number;
  updated_at: Date;
  person_id: string | null;
}

/** The project that a link leads to. Whoever has the link needs no account. */
async function findShared({ query }: Queries, token: string): Promise<SharedProject> {
  const [found] = await query<SharedProject>(
    `select id, name, version, updated_at, project_shares.person_id
     from project_shares join projects on id = project_id
     where token_hash = $1 and deleted_at is null and version > 0`,
    [hashToken(token)],
  );
  return found ?? refuseLink();
}

const readShared = openRoute(readSharedProject, async ({ db, path }) => {
  const { id, person_id, ...project } = await findShared(db, path.token);
  await db.query("update project_shares set opened = opened + 1 where project_id = $1", [id]);
  const person = person_id && (await describePerson(db, person_id));
  return { project, shared_by: person ? { name: person.name, avatar_url: person.avatarUrl } : null };
});

const readDocument = openRoute(readSharedDocument, async (call) => {
  const { id } = await findShared(call.db, call.path.token);
  const newest = (await openNewestVersion(call, id)) ?? refuseLink();
  await sendBytes(call.request, call.response, newest.bytes, newest.read, {
    "Content-Type": "application/octet-stream",
    "X-Velk-Doc-Version": newest.version,
    "Cache-Control": "no-store",
  });
});

const signShared = openRoute(signSharedMedia, async (call) => {
  const token = call.path.token;
  const { id } = await findShared(call.db, token);
  const keys = await listShownMedia(call, id, call.body.keys);
  const address = (key: string) => `${call.origin}/v1/studio/shared/${token}/media/${key}`;
  return { urls: Object.fromEntries(keys.map((key) => [key, address(key)])) };
});

/** The link itself opens its files: they are off in the moment in which it is. */
const readMedia = openRoute("GET /v1/studio/shared/:token/media/*key", { query: mediaSize }, async (call) => {
  const { id } = await findShared(call.db, call.path.token!);
  const [key] = await listShownMedia(call, id, [call.path.key!]);
  const object = key && (await findObject(call.db, key));
  await sendMedia(call, object || refuseLink(), { isBare: true });
});

export const sharesArea: Area = {
  name: "shares",
  routes: [readLink, changeLink, readShared, readDocument, signShared, readMedia],
  migrations: [tables],
};
