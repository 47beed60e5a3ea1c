/*
 * Serves project templates: administrators publish a snapshot of a project under a slug, change
 * its texts, give it a cover and remove it, and people begin projects with it. Publishing takes
 * the snapshot before its transaction opens, then checks under a lock whether the slug is still as
 * it was found. Changes to an existing template lock its row first, and what is answered is read
 * again after the commit and passed through `describe`, which adds details for administrators.
 */
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import * as contract from "@contracts/project-templates";
import { forAdministrators, isAdministrator, personOf } from "../auth";
import { describePerson } from "../auth/people";
import type { Queries } from "../db";
import { addObject, dropFiles, keyOfNobody, removeObjects, signMedia, storeBytes } from "../objects";
import { shrinkPicture } from "../pictures";
import {
  beginWith,
  describeProject,
  dropSnapshot,
  findOpen,
  keepSnapshot,
  nameExtra,
  newSnapshotId,
  refuseEdit,
  takeSnapshot,
} from "../projects";
import { type Area, openRoute, refuse, route, type Service } from "../server";
import tables from "./templates.sql?raw";

/**
 * 256 MiB, the most that takeSnapshot is allowed for a project's document.
 */
const MAX_DOCUMENT_BYTES = 256 * 2 ** 20;
const MAX_COVER_BYTES = 2 * 2 ** 20;
/** The longer side of a cover as everybody gets it. */
const COVER_SIDE = 1600;
/**
 * 604,800 seconds, how long the signed address of a cover is asked to last.
 */
const WEEK_SECONDS = 7 * 24 * 60 * 60;

interface Template {
  slug: string;
  title: string;
  description: string;
  category: string;
  tags: readonly string[];
  status: "published" | "draft";
  /**
   * Starts at 1 and goes up by one with each publishing over it. Changing texts or the cover
   * leaves it alone, so those don't upset a `replace` that names the version.
   */
  version: number;
  /**
   * Kept when the template is published again: the new snapshot is stored under the same id. A
   * different id under a known slug means that the template was removed and made anew.
   */
  snapshot_id: string;
  missing_keys: readonly string[];
  cover_key: string | null;
  source_project_id: string;
  publisher_id: string | null;
  /**
   * Comes from the request that published last, so that the same request sent again is recognised
   * and not carried out twice.
   */
  request_id: string | null;
  updated_at: Date;
  asset_count: number;
}

/**
 * Ends with its from clause, so that each query can add its own where, order or lock.
 */
const TEMPLATE = `select project_templates.*, (
    select count(*)::int from project_media where project_id = snapshot_id and first_version > 0
  ) as asset_count from project_templates`;

/** What administrators alone learn: the project that it was made of, where they have it, else who published it. */
async function describeSource(db: Queries, row: Template, reader: string) {
  // The reader's own access decides: an administrator who can't open the project gets the
  // publisher instead. A publisher without a name is shown by email, and null is given where no
  // publisher is known.
  if (await findOpen(db, reader, row.source_project_id)) return { sourceProjectId: row.source_project_id };
  const publisher = row.publisher_id && (await describePerson(db, row.publisher_id));
  return { publishedBy: publisher ? publisher.name || publisher.email : null };
}

/** As pages read it. */
const describe = async (
  { db, origin }: Service & { origin: string },
  row: Template,
  administrator: string | null,
) => ({
  slug: row.slug,
  title: row.title,
  description: row.description,
  category: row.category,
  tags: row.tags,
  status: row.status,
  version: row.version,
  cover: row.cover_key && (await signMedia(db, origin, row.cover_key, WEEK_SECONDS)),
  assetCount: row.asset_count,
  updatedAt: row.updated_at,
  ...(administrator && {
    ...(await describeSource(db, row, administrator)),
    missingKeys: row.missing_keys,
  }),
});

const noTemplate = (): never => refuse(404, "no_such_template", { message: "There is no such template." });
const notAdmin = (): never => refuse(403, "not_admin", { message: "Only administrators can do this." });

/**
 * `lock` becomes part of the SQL as it stands, so pass fixed text only. A row lock lasts until the
 * transaction ends, so it is of use only with the `queries` of one.
 */
async function find({ query }: Queries, slug: string, lock = ""): Promise<Template> {
  const [found] = await query<Template>(`${TEMPLATE} where slug = $1 ${lock}`, [slug]);
  return found ?? noTemplate();
}

const list = openRoute(contract.listProjectTemplates, async (call) => {
  // An open route brings no person along, so the token is read from the header here, and only if
  // drafts are asked for. Without that wish even an administrator gets the public list.
  const token = /^Bearer (.+)$/.exec(call.request.headers.authorization ?? "")?.[1];
  const person = call.query.drafts && token ? await personOf(call, token) : null;
  const isAdmin = person !== null && (await isAdministrator(call, person.id));
  if (call.query.drafts && !isAdmin) notAdmin();
  const rows = await call.db.query<Template>(
    `${TEMPLATE} where status = 'published' or $1 order by updated_at desc, slug`,
    [isAdmin],
  );
  return {
    templates: await Promise.all(rows.map((row) => describe(call, row, isAdmin ? person.id : null))),
  };
});

const publish = route(contract.publishTemplate, async (call) => {
  const { db, person, body } = call;
  const { projectId, slug, replace, requestId = null } = body;
  const [known] = await db.query<Template>(`${TEMPLATE} where slug = $1`, [slug]);
  // Null is ruled out first, since a request without an id would otherwise match a template that
  // has none.
  const isDone = requestId !== null && known?.request_id === requestId;
  if (isDone) return { template: await describe(call, known!, person.id) };
  if (known && !replace) refuse(409, "slug_taken", { title: known.title });
  if (!(await findOpen(db, person.id, projectId))) refuseEdit("no_such_project");
  // A known template lends its snapshot id, a new one gets a fresh id. The transaction compares
  // this choice with the row as it is by then.
  const snapshotId = known?.snapshot_id ?? newSnapshotId();
  const snapshot =
    (await takeSnapshot(call, projectId, snapshotId, MAX_DOCUMENT_BYTES)) ?? refuse(409, "project_unsaved");
  const outcome = await db.transaction(async (queries) => {
    const fields = [
      slug,
      body.title,
      body.description,
      body.category,
      JSON.stringify(body.tags),
      body.status,
    ];
    // Whoever else publishes under this slug at the same moment waits here, and then finds it taken.
    await queries.query("select pg_advisory_xact_lock(hashtext('template ' || $1))", [slug]);
    // Read again under the lock, because taking the snapshot took time in which the slug may have
    // been published, replaced or removed.
    const [before] = await queries.query<Template>(`${TEMPLATE} where slug = $1`, [slug]);
    if (before && requestId !== null && before.request_id === requestId) return "done";
    // Replacing is for the one who published it; where publisher_id is null, any administrator
    // may.
    if (before && (!replace || (before.publisher_id && before.publisher_id !== person.id)))
      return "slug_taken";
    // `replace` has to name the version that is there now: 3 is refused once the template is at 4.
    // For a new slug both sides are undefined. The snapshot ids differ if the template was removed
    // and made anew meanwhile, which the version alone might not show.
    const isSame = before?.version === replace && (before?.snapshot_id ?? snapshotId) === snapshotId;
    if (!isSame) return "version_moved";
    // In the same transaction as the row, so a template never points to a snapshot that wasn't
    // kept.
    await keepSnapshot(queries, snapshotId, snapshot);
    await queries.query(
      `insert into project_templates
           (slug, title, description, category, tags, status, version, snapshot_id, missing_keys,
            source_project_id, publisher_id, request_id)
         values ($1, $2, $3, $4, $5::text::jsonb, $6, 1, $7, $8::text::jsonb, $9, $10, $11)
         on conflict (slug) do update set title = excluded.title, description = excluded.description,
           category = excluded.category, tags = excluded.tags, status = excluded.status,
           version = project_templates.version + 1, missing_keys = excluded.missing_keys,
           source_project_id = excluded.source_project_id, publisher_id = excluded.publisher_id,
           request_id = excluded.request_id, updated_at = now()`,
      [...fields, snapshotId, JSON.stringify(snapshot.missing), projectId, person.id, requestId],
    );
    return null;
  });
  // Null means published. With any other outcome, "done" included, the file just written belongs
  // to nothing and is dropped, and "done" is then answered like a success.
  if (outcome) await dropFiles(db, [snapshot.file.name]);
  if (outcome && outcome !== "done") refuse(409, outcome, { title: known?.title });
  return { template: await describe(call, await find(db, slug), person.id) };
});

const change = route(contract.changeTemplate, async (call) => {
  const { db, path, body } = call;
  await db.transaction(async (queries) => {
    // The row stays locked from reading to writing, so fields that the body leaves out keep their
    // current values even if two changes come at once.
    const now = { ...(await find(queries, path.slug, "for update of project_templates")), ...body };
    await queries.query(
      `update project_templates set title = $2, description = $3, category = $4, tags = $5::text::jsonb,
           status = $6, updated_at = now() where slug = $1`,
      [path.slug, now.title, now.description, now.category, JSON.stringify(now.tags), now.status],
    );
  });
  return { template: await describe(call, await find(db, path.slug), call.person.id) };
});

const saveCover = route(contract.saveTemplateCover, async (call) => {
  const { db, path, request } = call;
  // Answers 404 before the upload is read. The template may still go meanwhile, so it is looked up
  // again in the transaction.
  await find(db, path.slug);
  if (Number(request.headers["content-length"] ?? 0) > MAX_COVER_BYTES) {
    refuse(413, "too_large", { maxBytes: MAX_COVER_BYTES });
  }
  const sent = await buffer(request);
  // The header may be missing or wrong, so the bytes that arrived are measured too.
  if (sent.length > MAX_COVER_BYTES) refuse(413, "too_large", { maxBytes: MAX_COVER_BYTES });
  const { bytes, type } = await shrinkPicture(sent, COVER_SIDE);
  const file = await storeBytes(call, Readable.from([bytes]), null, bytes.length, bytes.length);
  await db.transaction(async (queries) => {
    // The old cover's key is read under the lock. Of two uploads at once, the second then finds
    // the first one's cover and removes it, so none is left over.
    const { snapshot_id, cover_key } = await find(queries, path.slug, "for update of project_templates");
    // The ending comes from the picture's type: "image/webp" gives "webp".
    const key = keyOfNobody(`users/x/${"0".repeat(32)}_cover.${type.slice("image/".length)}`);
    await addObject(queries, { key, person_id: null, type }, file);
    await nameExtra(queries, snapshot_id, key);
    await queries.query("update project_templates set cover_key = $2, updated_at = now() where slug = $1", [
      path.slug,
      key,
    ]);
    // Done last, when the template names the new cover and no longer needs the old one.
    if (cover_key) await removeObjects(queries, [cover_key]);
  });
  return { template: await describe(call, await find(db, path.slug), call.person.id) };
});

/** Projects that began with it keep what they need. */
const remove = route(contract.removeTemplate, ({ db, path }) =>
  db.transaction(async (queries) => {
    // Read before the delete, since the snapshot's id is known only from this row.
    const { snapshot_id } = await find(queries, path.slug, "for update of project_templates");
    await queries.query("delete from project_templates where slug = $1", [path.slug]);
    await dropSnapshot(queries, snapshot_id);
  }),
);

const use = route(contract.useTemplate, async (call) => {
  const { db, person, path, body } = call;
  const template = await find(db, path.slug);
  // To everybody else a draft looks just like a slug that doesn't exist.
  if (template.status === "draft" && !(await isAdministrator(call, person.id))) noTemplate();
  // An empty name counts as none, so the project then takes the template's title.
  const begun = { id: body.projectId, name: body.name || template.title };
  const project = await beginWith(call, person.id, template.snapshot_id, begun);
  if (project) return { project };
  // The answer of the first time may have been lost.
  const mine = await findOpen(db, person.id, body.projectId);
  // A repeated request finds the project that the first one made and gets it as if it were new. If
  // the id belongs to a project that this person can't open, the answer is 409.
  return mine ? { project: describeProject(mine) } : refuse(409, "project_exists");
});

/** Projects that administrators made templates of. */
export const templatesArea: Area = {
  name: "templates",
  routes: [list, ...[publish, change, saveCover, remove].map(forAdministrators), use],
  migrations: [tables],
};
