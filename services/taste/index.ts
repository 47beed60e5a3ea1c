/*
 * Keeps a library of reference pictures and videos with their tags, the guides written from them
 * and a log of what was cited. A new item arrives in two steps: upload stores a file and returns
 * its key, then saveItems records the item under that key, pending unless told otherwise. Only
 * approved items appear in the search and the list of kinds. Handlers that list or search items
 * plant the seeds first, and describe then adds the signed addresses. Files that no item took up
 * are cleared away by the tidying at the end.
 */
import { randomBytes } from "node:crypto";
import {
  citeTaste,
  judgeTaste,
  listTaste,
  listTasteKinds,
  readTasteGuides,
  readTasteLog,
  removeTaste,
  saveTaste,
  saveTasteGuides,
  searchTaste,
  type TasteFields,
  type TasteGuides,
  type TasteItem,
  type TasteKind,
  tasteFields,
  uploadTaste,
} from "@contracts/taste";
import { forAdministrators } from "../auth";
import type { Database } from "../db";
import { addObject, findObject, removeObjects, storeBody } from "../objects";
import { type Area, refuse, route } from "../server";
import { readSeedPicture, type Stored, signPictures } from "./pictures";
import { plantTaste } from "./seeds";
import tables from "./taste.sql?raw";

type Row = Omit<TasteItem, "url" | "thumb_url"> & Stored;

/**
 * The seed is needed to find the pictures of an item but is kept out of the answer.
 */
const describe = (db: Database, origin: string, rows: readonly Row[]) =>
  Promise.all(
    rows.map(async ({ seed, ...row }) => ({
      ...row,
      ...(await signPictures(db, origin, { ...row, seed })),
    })),
  );

/**
 * Needed only when an item is new; for a known one any of these may be left out and then keeps its
 * value.
 */
const NEEDED = ["kind", "media_key", "thumb_key", "width", "height", "measures", "tags"] as const;

/** Why an item can't be saved; null when it can. */
async function findFault(db: Database, item: TasteFields, isThere: boolean): Promise<string | null> {
  // A partial change to an item that has been removed ends here, instead of bringing it back half
  // empty.
  if (!isThere && NEEDED.some((name) => item[name] === undefined))
    return "This reference is no longer there.";
  for (const part of ["media", "thumb"] as const) {
    const key = item[`${part}_key`];
    if (key === undefined) continue;
    // The key must lie under the item's own id, so an item can't take over the file of another,
    // and the upload must have been registered already.
    if (!key.startsWith(`taste/${item.id}/`) || !(await findObject(db, key)))
      return "The file has not arrived.";
  }
  return null;
}

/**
 * The names go straight into the SQL text, so they come from the schema and not from the request.
 * The id is always $1, and facet only steers how tags are merged.
 */
const COLUMNS = Object.keys(tasteFields.shape).filter((name) => name !== "id" && name !== "facet");
const JSON_COLUMNS = new Set(["measures", "tags"]);

async function saveItem(db: Database, item: TasteFields): Promise<string | null> {
  const [known] = await db.query("select from taste_items where id = $1", [item.id]);
  const fault = await findFault(db, item, !!known);
  if (fault) return fault;
  // With a facet, the tags sent replace only those of that facet. If an item has tags in style and
  // discipline and new ones come for style, the discipline tags stay, placed after the new ones.
  if (known && item.facet && item.tags) {
    await db.query(
      `update taste_items set updated_at = now(), tags = $3::text::jsonb ||
         (select coalesce(jsonb_agg(tag), '[]') from jsonb_array_elements(tags) as tag where tag->>'facet' <> $2)
       where id = $1`,
      [item.id, item.facet, JSON.stringify(item.tags)],
    );
    // The tags are already merged; left in, they would be written again below and wipe out the
    // other facets.
    item = { ...item, tags: undefined };
  }
  const whole: Record<string, unknown> = known ? item : { why: "", status: "pending", ...item };
  const given = COLUMNS.filter((name) => whole[name] !== undefined);
  // Happens when only tags of one facet were sent: an update without columns would not be valid
  // SQL.
  if (given.length === 0) return null;
  const values = given.map((name) => (JSON_COLUMNS.has(name) ? JSON.stringify(whole[name]) : whole[name]));
  // Numbering starts at $2, as $1 is the id. If status and tags are given, the places are $2 and
  // $3::text::jsonb.
  const places = given.map((name, at) => `$${at + 2}${JSON_COLUMNS.has(name) ? "::text::jsonb" : ""}`);
  await db.query(
    known
      ? `update taste_items set ${given.map((name, at) => `${name} = ${places[at]}`).join()}, updated_at = now() where id = $1`
      : `insert into taste_items (id, ${given.join()}) values ($1, ${places.join()}) on conflict do nothing`,
    [item.id, ...values],
  );
  return null;
}

const listItems = route(listTaste, async ({ db, origin }) => {
  await plantTaste(db);
  return describe(db, origin, await db.query<Row>("select * from taste_items order by created_at desc, id"));
});

/**
 * Items are saved one after another, and one that can't be saved doesn't stop the rest. The set
 * keeps the same message from being repeated for many items.
 */
const saveItems = route(saveTaste, async ({ db, body }) => {
  const errors = new Set<string>();
  for (const item of body) {
    const fault = await saveItem(db, item);
    if (fault) errors.add(fault);
  }
  return { errors: [...errors] };
});

const setStatus = route(judgeTaste, async ({ db, body }) => {
  await db.query(
    `update taste_items set status = $2, updated_at = now()
       where id in (select jsonb_array_elements_text($1::text::jsonb))`,
    [JSON.stringify(body.ids), body.status],
  );
});

const removeItems = route(removeTaste, async ({ db, body }) => {
  await db.transaction(async (queries) => {
    // The delete hands back the keys, so the files go in the same transaction as the items that
    // named them. Items without a key of their own contribute none.
    const gone = await queries.query<Stored>(
      `delete from taste_items where id in (select jsonb_array_elements_text($1::text::jsonb))
         returning media_key, thumb_key`,
      [JSON.stringify(body.ids)],
    );
    const keys = gone.flatMap(({ media_key, thumb_key }) => [media_key ?? [], thumb_key ?? []].flat());
    if (keys.length) await removeObjects(queries, keys);
  });
});

/**
 * In bytes: 200 MiB for the picture or video itself, 2 MiB for its thumbnail.
 */
const MAX_BYTES = { media: 200 * 2 ** 20, thumb: 2 * 2 ** 20 };

const upload = route(uploadTaste, async (call) => {
  const { db, origin, person, request, query } = call;
  const type = request.headers["content-type"] ?? "";
  // The pattern must match the whole header, so a type followed by parameters, such as "image/png;
  // a=b", is refused too.
  if (!/^(image|video)\/[\w.+-]+$/.test(type)) {
    refuse(415, "no_picture", { message: "Only pictures and videos can be references." });
  }
  // The beginning is what findFault later asks for; the random end gives a second upload for the
  // same item a name of its own.
  const key = `taste/${query.id}/${query.part}-${randomBytes(6).toString("hex")}`;
  const file = await storeBody(call, request, person.id, MAX_BYTES[query.part]);
  // The body is received in full before the transaction begins, so a slow upload doesn't hold one
  // open.
  await db.transaction((queries) => addObject(queries, { key, person_id: person.id, type }, file));
  // There may be no item yet, so the one new key stands in for both parts, and only the url is
  // used.
  const names = { media_key: key, thumb_key: key, seed: null };
  return { key, url: (await signPictures(db, origin, { id: query.id, ...names })).url };
});

const listKinds = route(listTasteKinds, async ({ db }) => {
  await plantTaste(db);
  // Gives one row for each folder of an item, so an item in two folders counts in both kinds.
  const rows = await db.query<{ name: string; tags: TasteItem["tags"] }>(
    `select folder as name, tags from taste_items, jsonb_array_elements_text(measures -> 'folders') as folder
     where status = 'approved' order by folder, id`,
  );
  const kinds = new Map<string, TasteKind>();
  for (const { name, tags } of rows) {
    const kind = kinds.get(name) ?? { name, count: 0, roles: [], subjects: [] };
    kinds.set(name, kind);
    kind.count++;
    for (const { facet, slug } of tags) {
      // Roles gather the attribute tags and subjects the discipline tags, each slug once; tags of
      // other facets are passed over.
      const list = facet === "attribute" ? kind.roles : facet === "discipline" ? kind.subjects : null;
      if (list && !list.includes(slug)) list.push(slug);
    }
  }
  return [...kinds.values()];
});

/** By tags, and by the folder if one is given. */
const MATCHING = `from taste_items
  where status = 'approved' and tags @> $1::text::jsonb and ($2::text is null or exists (
    select from jsonb_array_elements_text(measures -> 'folders') as folder where lower(folder) = lower($2)))`;

const search = route(searchTaste, async ({ db, origin, query }) => {
  await plantTaste(db);
  const { discipline, role, style, kind, count, page } = query;
  // Brings what was typed to the form of a slug: "Warm Light" becomes "warm-light". Fields not
  // given drop out, and an empty list is contained in every list of tags, so it narrows nothing.
  const wanted = Object.entries({ discipline, attribute: role, style }).flatMap(([facet, slug]) =>
    slug ? { facet, slug: slug.trim().toLowerCase().replaceAll(" ", "-") } : [],
  );
  // Both queries below share these two values as $1 and $2. A blank folder becomes null, which
  // turns that condition off.
  const asked = [JSON.stringify(wanted), kind?.trim() || null];
  const rows = await db.query<Row>(
    `select * ${MATCHING} order by quality desc nulls last, created_at desc, id limit $3 offset $4`,
    [...asked, count, page * count],
  );
  // Counted separately, so the total is right even for a page beyond the last, which has no rows.
  const [all] = await db.query<{ total: number }>(`select count(*) as total ${MATCHING}`, asked);
  return { refs: await describe(db, origin, rows), total: all!.total };
});

const addToLog = route(citeTaste, async ({ db, person, body }) => {
  await db.query("insert into taste_log (person_id, context) values ($1, $2::text::jsonb)", [
    person.id,
    JSON.stringify(body),
  ]);
});

const LISTED = 2000;
const readLog = route(readTasteLog, ({ db }) =>
  db.query(`select context, created_at from taste_log order by id desc limit ${LISTED}`),
);

const readGuides = route(readTasteGuides, async ({ db }) => {
  const [newest] = await db.query<Omit<TasteGuides, "updatedAt"> & { created_at: Date }>(
    "select * from taste_guides order by version desc limit 1",
  );
  // Version 0 is also what saveGuides assumes for an empty table, so it can be sent back with the
  // first save.
  if (!newest) return { version: 0, updatedAt: null, topics: {}, checks: "" };
  const { created_at, ...guides } = newest;
  return { ...guides, updatedAt: created_at.toISOString() };
});

const saveGuides = route(saveTasteGuides, async ({ db, body }) => {
  // Each save adds a version. If 3 is the newest, a save based on 3 becomes 4, while one based on
  // 2 inserts nothing and gets the 409. Without a version in the request that comparison is
  // skipped. An aggregate without grouping yields a row even from an empty table, so the first
  // save becomes 1.
  const [saved] = await db.query<{ version: number }>(
    `insert into taste_guides (version, topics, checks)
       select coalesce(max(version), 0) + 1, $1::text::jsonb, $2 from taste_guides
       having $3::integer is null or coalesce(max(version), 0) = $3
       on conflict do nothing returning version`,
    [JSON.stringify(body.topics), body.checks, body.version ?? null],
  );
  const message = "Somebody else saved at the same moment. Save again.";
  return { version: (saved ?? refuse(409, "newer_guides", { message })).version };
});

export const tasteArea: Area = {
  name: "taste",
  routes: [
    ...[listItems, saveItems, setStatus, removeItems, upload, readLog, saveGuides].map(forAdministrators),
    ...[listKinds, search, addToLog, readGuides, readSeedPicture],
  ],
  migrations: [tables],
  async tidyForAll({ db }) {
    await db.run("delete from taste_log where created_at < now() - interval '1 year'");
    // Uploads whose item was never saved.
    const loose = await db.query<{ key: string }>(
      `select key from objects where key like 'taste/%' and created_at < now() - interval '1 day'
         and not exists (select from taste_items where objects.key in (media_key, thumb_key))`,
    );
    if (loose.length)
      await db.transaction((queries) =>
        removeObjects(
          queries,
          loose.map(({ key }) => key),
        ),
      );
  },
};
