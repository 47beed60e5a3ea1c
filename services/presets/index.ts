/*
 * Lets administrators draft, publish and retract presets, and sends their posters and films
 * through an open route. A file is stored first under a fresh address, a draft then names that
 * address, and publishing copies one draft's entry into live, which the catalogue shows to
 * everybody. Changes to entries run in a transaction that calls raiseCatalogue before it touches
 * them, and showToAll follows only where the live entry changed. Files that no entry names any
 * more stay until tidyForAll takes them.
 */
import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { Readable } from "node:stream";
import {
  deletePresetDraft,
  listPresetDrafts,
  type PresetEntry,
  publishPreset,
  removePresetFilm,
  retractPreset,
  savePresetDraft,
  savePresetFilm,
  savePresetPoster,
} from "@contracts/presets";
import { forAdministrators } from "../auth";
import type { Queries } from "../db";
import { addObject, findObject, removeObjects, sendObject, storeBytes } from "../objects";
import { shrinkPicture } from "../pictures";
import { type Area, openRoute, refuse, route, type Service } from "../server";
import { raiseCatalogue, readCatalogueRoute, showToAll } from "./catalogue";
import tables from "./presets.sql?raw";

const MAX_POSTER_BYTES = 4 * 2 ** 20;
const MAX_FILM_BYTES = 20 * 2 ** 20;
/** The longer side of a poster. */
const POSTER_SIDE = 1200;
/** How films of this kind begin. */
const WEBM = Buffer.from([0x1a, 0x45, 0xdf, 0xa3]);

const MEDIA = "/template-service/media/";
/**
 * Turns the address in an entry into the key of the stored object:
 * /template-service/media/dusk/ab.jpg becomes presets/dusk/ab.jpg. The address must begin with
 * MEDIA, since its length is cut off unchecked.
 */
const keyOf = (address: string) => `presets/${address.slice(MEDIA.length)}`;

/** Changes fields of a preset's newest draft, and of what everybody has. Answers which of them there are. */
async function changeEntries(queries: Queries, slug: string, fields: Partial<PresetEntry>) {
  const { query } = queries;
  // Comes before the updates, so that a second change waits here and then sees the newest draft as
  // this one left it.
  await raiseCatalogue(queries);
  const changed = [slug, JSON.stringify(fields)];
  // The || replaces the given fields and leaves the others. Older drafts keep what they had, and
  // without a draft no row comes back.
  const [draft] = await query<{ version: number }>(
    `update template_preset_drafts set entry = entry || $2::text::jsonb
     where slug = $1 and version = (select max(version) from template_preset_drafts where slug = $1)
     returning version`,
    changed,
  );
  // The version returned is the catalogue's, just raised above, not that of a draft. It reaches
  // the caller of attach as overlayVersion.
  const [live] = await query<{ version: number }>(
    `update template_presets set live = live || $2::text::jsonb from template_catalogue
     where slug = $1 and live is not null returning version`,
    changed,
  );
  // A change to a draft alone leaves live_version as it was, so pages that show the live catalogue
  // need not load it again.
  if (live) await showToAll(queries);
  return { draft, live };
}

/** Keeps a poster or film for a preset, and gives it to the preset where there is one. */
async function attach<Fields extends Partial<PresetEntry>>(
  call: Service,
  slug: string,
  bytes: Buffer,
  type: "image/jpeg" | "video/webm",
  fieldsOf: (address: string) => Fields,
) {
  const name = `${slug}/${randomBytes(16).toString("hex")}.${type === "image/jpeg" ? "jpg" : "webm"}`;
  // The bytes are stored before the transaction begins, so other changes don't wait for that
  // behind the catalogue's row.
  const file = await storeBytes(call, Readable.from([bytes]), null, bytes.length, bytes.length);
  const fields = fieldsOf(MEDIA + name);
  // The object's row and the entries that name it change together. Where the preset doesn't exist
  // yet, the answer holds the fields alone, and the caller puts the address into the draft it
  // saves next.
  return call.db.transaction(async (queries) => {
    await addObject(queries, { key: `presets/${name}`, person_id: null, type }, file);
    const { draft, live } = await changeEntries(queries, slug, fields);
    return {
      ...fields,
      ...(draft && { draftVersion: draft.version }),
      ...(live && { overlayVersion: live.version }),
    };
  });
}

async function readFileOf(request: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request) {
    // Counts what really arrives and stops at the first piece that goes over, so no more than the
    // limit is gathered. A file of exactly maxBytes passes.
    if ((size += piece.length) > maxBytes) refuse(413, "too_large", { maxBytes });
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

const savePoster = route(savePresetPoster, async (call) => {
  const sent = await readFileOf(call.request, MAX_POSTER_BYTES);
  // The type asked for here must match the one given to attach, which names the file .jpg and
  // records it as a JPEG.
  const { bytes } = await shrinkPicture(sent, POSTER_SIDE, { type: "image/jpeg", noVectors: true });
  return attach(call, call.query.slug, bytes, "image/jpeg", (poster) => ({ poster }));
});

const saveFilm = route(savePresetFilm, async (call) => {
  const { slug, dur: thumbDur } = call.query;
  const bytes = await readFileOf(call.request, MAX_FILM_BYTES);
  // A file shorter than the mark gives a shorter subarray, which is not equal either, so an empty
  // body is refused as well.
  if (!bytes.subarray(0, WEBM.length).equals(WEBM))
    refuse(415, "no_webm", { message: "A loop is a WebM film." });
  return attach(call, slug, bytes, "video/webm", (thumb) => ({ thumb, thumbDur }));
});

const removeFilm = route(removePresetFilm, ({ db, query }) =>
  db.transaction(async (queries) => {
    // Empties the fields but leaves the file, which an older draft may still name.
    const { draft, live } = await changeEntries(queries, query.slug, { thumb: "", thumbDur: 0 });
    return draft || live ? { success: true as const } : refuse(404, "no_such_preset");
  }),
);

/**
 * Newest first: saveDraft takes the first as the last version, and the lists in the answers keep
 * this order.
 */
const VERSIONS = "select version from template_preset_drafts where slug = $1 order by version desc";
const versionsOf = async ({ query }: Queries, slug: string) =>
  (await query<{ version: number }>(VERSIONS, [slug])).map(({ version }) => version);

const listDrafts = route(listPresetDrafts, async ({ db, query }) => {
  const rows = await db.query<{ slug: string; live: PresetEntry | null }>(
    "select slug, live from template_presets where $1::text is null or slug = $1 order by slug",
    [query.slug ?? null],
  );
  // Promise.all keeps the order of the rows, so the answer stays sorted by slug.
  return Promise.all(
    rows.map(async ({ slug, live }) => {
      const [newest] = await db.query<{ entry: PresetEntry }>(
        "select entry from template_preset_drafts where slug = $1 order by version desc limit 1",
        [slug],
      );
      const versions = await versionsOf(db, slug);
      // The newest draft wins over what is published, so an editor goes on from the latest work.
      // Without drafts it gets the live entry.
      return { slug, versions, published: live !== null, entry: newest?.entry ?? live };
    }),
  );
});

const saveDraft = route(savePresetDraft, async ({ db, body }) => {
  // An empty or absent address is passed over, as a preset may have no poster or loop. Any other
  // must belong to a stored file, or the entry would point at nothing.
  for (const address of [body.poster, body.thumb]) {
    if (address && !(await findObject(db, keyOf(address))))
      refuse(409, "no_such_file", { message: "The poster or loop has not arrived." });
  }
  return db.transaction(async (queries) => {
    await raiseCatalogue(queries);
    // Makes the preset with nothing published on its first draft. For a slug that exists this does
    // nothing, so a live entry stays.
    await queries.query("insert into template_presets values ($1, null) on conflict do nothing", [body.slug]);
    const [last = 0] = await versionsOf(queries, body.slug);
    // Versions are times in milliseconds, but must rise even when two saves share one or the clock
    // goes back: with last 1000 and a clock at 1000 or 990, the draft gets 1001.
    const version = Math.max(Date.now(), last + 1);
    await queries.query("insert into template_preset_drafts values ($1, $2, $3::text::jsonb)", [
      ...[body.slug, version],
      JSON.stringify(body),
    ]);
    return { versions: await versionsOf(queries, body.slug), version };
  });
});

const publish = route(publishPreset, ({ db, query }) =>
  db.transaction(async (queries) => {
    await raiseCatalogue(queries);
    // Copies the entry of exactly the version asked for, which need not be the newest. Later
    // changes to the draft's row don't reach live by themselves.
    const published = await queries.query(
      `update template_presets set live = entry from template_preset_drafts as draft
         where template_presets.slug = $1 and draft.slug = $1 and version = $2 returning version`,
      [query.slug, query.version],
    );
    if (!published.length) refuse(404, "no_such_draft");
    await showToAll(queries);
    return { success: true as const };
  }),
);

const retract = route(retractPreset, ({ db, query }) =>
  db.transaction(async (queries) => {
    // Clears only live, so the drafts remain and can be published again. A preset that isn't live
    // matches no row and gets 404.
    await raiseCatalogue(queries);
    const retracted = await queries.query(
      "update template_presets set live = null where slug = $1 and live is not null returning slug",
      [query.slug],
    );
    if (!retracted.length) refuse(404, "not_published");
    await showToAll(queries);
    return { success: true as const };
  }),
);

const removeDraft = route(deletePresetDraft, ({ db, query }) =>
  db.transaction(async (queries) => {
    // No showToAll follows, because only a preset that isn't live can be deleted, and everybody's
    // catalogue stays the same.
    await raiseCatalogue(queries);
    const [preset] = await queries.query<{ live: PresetEntry | null }>(
      "select live from template_presets where slug = $1",
      [query.slug],
    );
    if (preset?.live) refuse(409, "published", { message: "Retract it from the catalogue first." });
    // Read before the delete, since the answer tells how many versions there were.
    const versions = await versionsOf(queries, query.slug);
    if (!versions.length) refuse(404, "no_such_draft");
    await queries.query("delete from template_presets where slug = $1", [query.slug]);
    return { versions: versions.length };
  }),
);

/** Nobody can guess the names of a draft's files. */
const readFile = openRoute("GET /template-service/media/:slug/:file", {}, async (call) => {
  // Builds the same key under which attach stored the file.
  const object = await findObject(call.db, `presets/${call.path.slug}/${call.path.file}`);
  await sendObject(call, object ?? refuse(404, "no_such_file"));
});

/** Presets that administrators add to the application's own templates. */
export const presetsArea: Area = {
  name: "presets",
  routes: [
    ...[savePoster, saveFilm, removeFilm, listDrafts, saveDraft, publish, retract, removeDraft].map(
      forAdministrators,
    ),
    ...[readCatalogueRoute, readFile],
  ],
  migrations: [tables],
  // Removes files older than a day that no live entry and no draft, old or new, names as poster or
  // thumb. Since "presets/" has eight characters and SQL counts from 1, substr(key, 9) leaves
  // dusk/ab.jpg, and MEDIA before it gives the address as entries hold it.
  async tidyForAll({ db }) {
    // A file is sent before the draft that names it.
    const loose = await db.query<{ key: string }>(
      `select key from objects where key like 'presets/%' and created_at < now() - interval '1 day'
         and not exists (
           select from (select live as entry from template_presets union all select entry from template_preset_drafts) as entries
           where '${MEDIA}' || substr(key, 9) in (entry ->> 'poster', entry ->> 'thumb')
         )`,
    );
    if (loose.length === 0) return;
    await db.transaction((queries) =>
      removeObjects(
        queries,
        loose.map(({ key }) => key),
      ),
    );
  },
};
