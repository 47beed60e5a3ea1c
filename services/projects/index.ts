/*
 * Serves a project's stored contents, its picture and its record over HTTP, and tidies up for all
 * projects. Uploads go to the file store before a transaction begins. Inside it the project's row
 * is locked, the request is checked against that row, and the file is kept along with the rows
 * that name it; a refused upload is removed again afterwards. Transactions report a refusal as a
 * string, or as null or an object when there is none, and the route turns that into an answer once
 * they are over. Routes that just read check the person's right to the project first or within the
 * statement itself.
 */
import * as contract from "@contracts/projects";
import { provenance } from "@contracts/projects";
import { describeKnown } from "../auth/people";
import { dropFiles, keepFile, readFile, removeFile, storeDocument } from "../objects";
import { type Area, refuse, route, type Service, sendBytes } from "../server";
import { baseRoutes, keepBase } from "./bases";
import { editLock } from "./edit-lock";
import { noteAllMedia, noteMediaAround, noteMediaSoon, noteUnsavedMedia, removeMediaOfNobody } from "./media";
import projectRooms from "./project-rooms.sql?raw";
import tables from "./projects.sql?raw";
import {
  describeProject,
  type EditRefusal,
  findOpen,
  lockForEdit,
  makeOrLock,
  noProject,
  type Project,
  refuseEdit,
} from "./record";
import { signKeys } from "./sign";
import { removeEmptyTeams } from "./team-projects";
import { thinVersions } from "./thin";

export {
  forgetDeletedMedia,
  type MediaUser,
  mediaOfDeletedProjects,
  mediaUsedByProjects,
  noteMediaAround,
  peopleWithDeletedMedia,
  removeMediaOfNobody,
} from "./media";
export { describeProject, findOpen, lockForEdit, type Project, refuseEdit } from "./record";
export { listShownMedia, openNewestVersion } from "./shown";
export { beginWith, dropSnapshot, keepSnapshot, nameExtra, newSnapshotId, takeSnapshot } from "./snapshots";
export { noteMemberActive, removeEmptyTeams } from "./team-projects";

const MAX_DOCUMENT_BYTES = 256 * 2 ** 20;
const MAX_THUMB_BYTES = 2 ** 20;

/**
 * Appends a version if the sender built on the newest one. With the project at version 3, a save
 * based on 3 becomes version 4; a second one based on 3 then finds 4 and gets the conflict, with
 * the project as it stands now, so that the page can catch up.
 */
const save = route(contract.saveProject, async (call) => {
  const { db, person, query: asked } = call;
  const origin = provenance.parse(asked);
  // Comes before the transaction, so that no row stays locked while up to 256 MiB arrive.
  const file = await storeDocument(call, call.request, person.id, MAX_DOCUMENT_BYTES);
  // One save of a version wins: the others wait for the row, and then find a newer version.
  const outcome = await db.transaction(async (queries) => {
    const first = { id: asked.id, name: asked.name, provenance: origin };
    // Whoever edits the project finds a newer version, and takes in what somebody had left to save.
    const project = await makeOrLock(queries, person.id, first, { besideOthers: asked.left === "1" });
    if (typeof project === "string") return project;
    // Must be compared under the lock. Checked earlier, two saves could both find their base
    // current and claim the same next number.
    if (project.version !== asked.baseVersion) return { newer: project };
    await keepFile(queries, file);
    await queries.query(
      `insert into project_versions (project_id, version, file, bytes, sha256, person_id, room_seq)
         values ($1, $2, $3, $4, $5, $6, $7)`,
      [...[asked.id, project.version + 1, file.name, file.size, asked.sha256, person.id], asked.upTo ?? null],
    );
    // The right-hand sides see the row as it was, so "version = 0" still means that nothing had
    // been saved before, although the same statement raises the version. An empty name leaves the
    // present one. Provenance is replaced by the first save of an import and by no later one.
    const [saved] = await queries.query<Project>(
      `update projects set version = version + 1, updated_at = now(), doc_bytes = $2, doc_sha256 = $3,
           name = coalesce(nullif($4, ''), name),
           provenance = case when version = 0 and $5 then $6::text::jsonb else provenance end,
           provisional_since = case when version = 0 and $5 then coalesce(provisional_since, now())
                                    else provisional_since end
         where id = $1 returning *`,
      [
        ...[asked.id, file.size, asked.sha256, asked.name, asked.provisional === "1"],
        // Which templates an import holds is known once it is built.
        JSON.stringify(origin),
      ],
    );
    if (asked.device) await keepBase(queries, asked.id, asked.device, saved!.version);
    return { saved: saved! };
  });
  // Not awaited: reading the document for its media may take much longer than saving it. If the
  // program ends before that, media_version stays behind version, and whoever needs the media
  // next, or the tidying, reads what is missing.
  if (typeof outcome === "object" && outcome.saved) {
    void noteMediaSoon({ db, settings: call.settings }, asked.id);
    return { project: describeProject(outcome.saved) };
  }
  // Both ways to get here left the transaction before keepFile, so no version names this upload.
  await removeFile(call, file.name);
  if (typeof outcome === "string") return refuseEdit(outcome);
  return refuse(409, "version_conflict", { project: describeProject(outcome.newer) });
});

/** Somebody may have thousands, and everybody waits for each statement. */
const LISTED_AT_ONCE = 500;

/**
 * Reads in two steps: first the ids with their rights, in order, as a single value, then the rows
 * in portions. With 1200 projects the portions are 500, 500 and 200. For nobody's projects
 * json_agg gives null, not an empty list, and the loop doesn't run.
 */
const list = route(contract.listProjects, async ({ db, person, query }) => {
  // As one value, since thousands of rows would take five times as long.
  const [{ all } = { all: null }] = await db.query<{ all: [id: string, mayEdit: boolean][] | null }>(
    `select json_agg(json_build_array(id, may_edit) order by updated_at desc, id) as all
       from projects join project_rights on project_id = id
       where project_rights.person_id = $1 and not is_deleted and ($2 or provisional_since is null)`,
    [person.id, query.provisional === "1"],
  );
  const projects = [];
  for (let at = 0; at < (all?.length ?? 0); at += LISTED_AT_ONCE) {
    const some = all!.slice(at, at + LISTED_AT_ONCE);
    // Asks for deleted_at again, since a project may be deleted between the first statement and
    // this one.
    const rows = await db.query<Project>(
      "select * from projects where id in (select jsonb_array_elements_text($1::text::jsonb)) and deleted_at is null",
      [JSON.stringify(some.map(([id]) => id))],
    );
    const known = new Map(rows.map((row) => [row.id, row]));
    // Goes by the first statement's list, because "in" returns rows in no particular order. A
    // project without a row by now is left out.
    for (const [id, mayEdit] of some) {
      const project = known.get(id);
      if (project) projects.push({ ...describeProject(project), may_edit: mayEdit });
    }
  }
  return { projects };
});

/**
 * A project that isn't found is no error here: the answer carries the empty value in its place.
 */
const head = route(contract.readProject, async ({ db, person, query }) => {
  const project = await findOpen(db, person.id, query.id);
  return { project: project && describeProject(project) };
});

/**
 * Makes a project known before its contents are saved. The import mark is set while the version is
 * still 0, and coalesce keeps the first time when a device registers twice: deleting an import
 * compares that very time.
 */
const register = route(contract.registerProject, async (call) => {
  const { db, person, body } = call;
  const outcome = await db.transaction(async (queries) => {
    const project = await makeOrLock(queries, person.id, body);
    if (typeof project === "string" || !body.provisional || project.version > 0) return project;
    const [marked] = await queries.query<Project>(
      "update projects set provisional_since = coalesce(provisional_since, now()) where id = $1 returning *",
      [body.id],
    );
    return marked!;
  });
  if (typeof outcome === "string") return refuseEdit(outcome);
  // Has to follow the transaction: it looks the project up through the service's own connection,
  // which finds a new row once it is committed. For a project with saved versions it notes
  // nothing, but still answers which media are missing.
  const missing = await noteUnsavedMedia(call, person.id, body.id, body.media);
  return { project: describeProject(outcome), missing_media: missing };
});

/** Changes what isn't in a project's contents. */
const changeRecord = (call: Service, personId: string, id: string, change: string, values: unknown[] = []) =>
  call.db.transaction(async (queries) => {
    // The change becomes part of the SQL text, so it must be written in the code, with whatever a
    // request brings passed in the values. Those count from $2, as $1 is the id.
    const project = await lockForEdit(queries, personId, id, { besideOthers: true });
    if (typeof project === "string") return project;
    const [changed] = await queries.query<Project>(
      `update projects set ${change} where id = $1 returning *`,
      [id, ...values],
    );
    return changed!;
  });

const answerProject = (outcome: Project | EditRefusal) =>
  typeof outcome === "string" ? refuseEdit(outcome) : { project: describeProject(outcome) };

/**
 * If the name was last given at 12:00, a change from 11:50 that arrives now alters neither name
 * nor time. One dated in the future is accepted but noted as of now, so that it can't block the
 * names that follow. At equal times the one that arrives later holds.
 */
const rename = route(contract.renameProject, async (call) => {
  const { id, name, at = new Date().toISOString() } = call.body;
  // A device that was offline tells of it late: the name that was given last holds. No clock may run ahead.
  const change = `name = case when named_at > $3 then name else $2 end,
      named_at = greatest(named_at, least($3, now()))`;
  return answerProject(await changeRecord(call, call.person.id, id, change, [name, at]));
});

/**
 * From here on the project is listed without asking for imports, and a late request to give up the
 * import is refused as not_provisional.
 */
const finishImport = route(contract.finishImport, async (call) =>
  answerProject(await changeRecord(call, call.person.id, call.body.id, "provisional_since = null")),
);

const remove = route(contract.deleteProject, async (call) => {
  const { db, person, body } = call;
  // The time at which the import was marked, sent by whoever gives the import up; without it this
  // is an ordinary deletion.
  const { provisional_since: since } = body;
  // Its media go, too, where nothing else needs them. Those of an import belong to what is imported.
  if (!since && (await findOpen(db, person.id, body.id))) await noteMediaAround(call, person.id);
  // Null means done, also for a project that was gone before, so a repeated request succeeds. A
  // string is the reason why nothing was deleted.
  const refusal = await db.transaction(async (queries) => {
    const project = await lockForEdit(queries, person.id, body.id);
    // It is gone from this account already, or never was in it.
    if (project === "no_such_project" || project === "project_deleted") return null;
    if (typeof project === "string") return project;
    // Compares milliseconds, as two Date objects are never equal by themselves. A finished import
    // has no time, which gives undefined and so differs from whatever was sent; the same goes for
    // a time that can't be parsed.
    if (since && project.provisional_since?.getTime() !== Date.parse(since)) return "not_provisional";
    // The file names have to be taken from the deletion itself, since no row holds them
    // afterwards.
    const versions = await queries.query<{ file: string }>(
      "delete from project_versions where project_id = $1 returning file",
      [body.id],
    );
    // An ordinary deletion keeps the emptied row. Unless a team owns the project, its
    // project_media rows stay as well, and mediaOfDeletedProjects finds through both what may need
    // removing.
    await queries.query(
      // An import that was given up is made anew under the same id.
      since
        ? "delete from projects where id = $1"
        : `update projects set deleted_at = now(), name = '', provenance = '{}', thumb_file = null where id = $1`,
      [body.id],
    );
    // The picture's name comes from the row as it was locked; the statement above has already
    // cleared it in the table.
    await dropFiles(queries, [
      ...versions.map(({ file }) => file),
      ...(project.thumb_file ? [project.thumb_file] : []),
    ]);
    // Its media lie in the libraries of those who brought them, and stay there.
    if (project.team_id) await queries.query("delete from project_media where project_id = $1", [body.id]);
    return null;
  });
  if (refusal === "not_provisional") refuse(409, refusal);
  if (refusal) refuseEdit(refusal);
});

const readVersion = route(contract.readProjectVersion, async (call) => {
  const { db, person, query } = call;
  // The right to the project is part of the statement, so a version that doesn't exist and one
  // that the person may not open get the same answer.
  const [found] = await db.query<{ file: string; bytes: number }>(
    `select file, bytes from project_versions join project_rights using (project_id)
       where project_id = $1 and version = $2 and project_rights.person_id = $3 and not is_deleted`,
    [query.id, query.version, person.id],
  );
  const { file, bytes } = found ?? noProject();
  await sendBytes(call.request, call.response, bytes, (part) => readFile(call, file, part), {
    // Pages pack the document themselves and want the very bytes back.
    "Content-Type": "application/octet-stream",
    "X-Velk-Doc-Version": query.version,
    // Somebody else may sign in at the same browser. Pages keep a copy of their own.
    "Cache-Control": "no-store",
  });
});

/**
 * One more than this is fetched, to tell whether older ones follow. With 350 versions the first
 * page holds 350 to 151; asking for those before 151 gives the remaining 150 and has_more is
 * false.
 */
const VERSIONS_LISTED = 200;

interface SavedVersion {
  version: number;
  created_at: Date;
  bytes: number;
  /** Who saved it; null once they are gone. */
  person_id: string | null;
  /**
   * Null, like the metadata, when the left join finds no such person; the version is listed all
   * the same, without a name.
   */
  email: string | null;
  metadata: Record<string, unknown> | null;
}

const listVersions = route(contract.listProjectVersions, async ({ db, person, query }) => {
  // The statement below doesn't look at rights, so this has to come first.
  if (!(await findOpen(db, person.id, query.id))) noProject();
  const versions = await db.query<SavedVersion>(
    `select version, project_versions.created_at, bytes, person_id, email, metadata
       from project_versions left join people on people.id = person_id
       where project_id = $1 and ($2::int is null or version < $2) order by version desc limit ${VERSIONS_LISTED + 1}`,
    [query.id, query.before ?? null],
  );
  // Takes the person's id, address and metadata out of what is sent, and names the saver if it was
  // somebody else: by name, or by email where the name is empty. One's own versions carry null.
  const describe = ({ person_id: id, email, metadata, ...saved }: SavedVersion) => {
    const by = id && id !== person.id && email ? describeKnown(id, email, metadata) : null;
    return { ...saved, saved_by: by && (by.name || by.email) };
  };
  return {
    versions: versions.slice(0, VERSIONS_LISTED).map(describe),
    has_more: versions.length > VERSIONS_LISTED,
  };
});

const readThumb = route(contract.readProjectPicture, async (call) => {
  const project = await findOpen(call.db, call.person.id, call.query.id);
  // A project that can't be opened and one without a picture are answered alike.
  const file = project?.thumb_file ?? refuse(404, "no_such_thumb");
  const [found] = await call.db.query<{ size: number }>("select size from stored_files where name = $1", [
    file,
  ]);
  // With "no-cache" a browser may keep the picture but has to ask again before showing it;
  // "private" keeps it out of shared caches.
  await sendBytes(call.request, call.response, found!.size, (part) => readFile(call, file, part), {
    "Content-Type": "image/jpeg",
    "Cache-Control": "private, no-cache",
  });
});

/**
 * Replaces the picture without looking at versions: the last to arrive holds. Its time grows by at
 * least a millisecond with each picture, even if two come within the same one or the clock was set
 * back.
 */
const saveThumb = route(contract.saveProjectPicture, async (call) => {
  const { db, person, query: asked } = call;
  const file = await storeDocument(call, call.request, person.id, MAX_THUMB_BYTES);
  const outcome = await db.transaction(async (queries) => {
    // Whoever edited last sends theirs a moment after the next one has begun.
    const project = await lockForEdit(queries, person.id, asked.id, { besideOthers: true });
    if (typeof project === "string") return project;
    await keepFile(queries, file);
    // Pages tell pictures apart by this time alone.
    const [saved] = await queries.query<{ thumb_at: Date }>(
      `update projects set thumb_file = $2, thumb_at = greatest(now(), thumb_at + interval '1 millisecond')
       where id = $1 returning thumb_at`,
      [asked.id, file.name],
    );
    // This is the earlier picture's file, read before the update. Dropping it in the same
    // transaction means that a failure leaves the old picture in place.
    if (project.thumb_file) await dropFiles(queries, [project.thumb_file]);
    return saved!.thumb_at;
  });
  if (typeof outcome !== "string") return { thumb_at: outcome };
  await removeFile(call, file.name);
  return refuseEdit(outcome);
});

export const projectsArea: Area = {
  name: "projects",
  routes: [
    save,
    list,
    head,
    register,
    rename,
    finishImport,
    remove,
    readVersion,
    listVersions,
    readThumb,
    saveThumb,
    ...baseRoutes,
    editLock,
    signKeys,
  ],
  migrations: [tables, projectRooms],
  // The order matters at the end, too: removeMediaOfNobody takes media without an owner that no
  // project_media row names, so what new versions name has to be written down before it runs.
  async tidyForAll(service) {
    await service.db.run("delete from edit_locks where until < now()");
    // First: a copy that was just saved may name what it has from a version that goes now.
    await noteAllMedia(service);
    await thinVersions(service.db);
    await service.db.transaction(async (queries) => {
      await removeEmptyTeams(queries);
      await removeMediaOfNobody(queries);
    });
  },
};
