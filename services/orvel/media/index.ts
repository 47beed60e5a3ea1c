import { z } from "zod";
import type { Queries } from "../../db";
import { type Answering, sendObject } from "../../objects";
import type { Area } from "../../server";
import { orvelRoute } from "../session";
import { findUploaded, noMedia, readPicture } from "./files";
import files from "./files.sql?raw";
import { ALL_MEDIA, describeMediaFor, isSeenBy, MEDIA, MEDIA_COLUMNS, type MediaRow } from "./record";
import { readRendition, removeOldRenditions } from "./renditions";
import tables from "./tables.sql?raw";

/** Refuses ids that name nothing, or nothing for this person. */
export async function findMedia(
  { query }: Queries,
  personId: string,
  id: string,
): Promise<MediaRow & { seed: string | null }> {
  if (!z.uuid().safeParse(id).success) return noMedia();
  const [row] = await query<MediaRow & { seed: string | null }>(
    `select ${MEDIA_COLUMNS} from ${ALL_MEDIA} where media.id = $2 and ${isSeenBy("$1")}`,
    [personId, id],
  );
  return row ?? noMedia();
}

const readMedia = orvelRoute("GET /orvel/api/media/:id", {}, async ({ db, person, path }) => {
  const [media] = await describeMediaFor(db, person.id, [await findMedia(db, person.id, path.id!)]);
  return { media };
});

const countView = orvelRoute("POST /orvel/api/media/:id/view", {}, async ({ db, person, path }) => {
  await findMedia(db, person.id, path.id!);
  const [row] = await db.query<{ view_count: number }>(
    "update orvel_media set view_count = view_count + 1 where id = $1 returning view_count",
    [path.id],
  );
  return { viewCount: row?.view_count ?? noMedia() };
});

const MOST_RELATED = 240;
/** Things, mood and colours in common, the most first. */
const listRelated = orvelRoute(
  "GET /orvel/api/media/:id/related",
  { query: z.object({ limit: z.coerce.number().int().min(1).max(MOST_RELATED).default(24) }) },
  async ({ db, person, path, query }) => {
    const { id } = await findMedia(db, person.id, path.id!);
    const common = (column: string) =>
      `cardinality(array(select unnest(media.${column}) intersect select unnest(shown.${column})))`;
    const rows = await db.query<MediaRow>(
      `select ${MEDIA_COLUMNS}
       from (select id, tags, color_words, owner_id from orvel_media where id = $1) as shown, ${MEDIA}
       where media.id <> shown.id
       order by 3 * ${common("tags")} + ${common("color_words")}
         + (media.owner_id = shown.owner_id)::integer desc, media.id limit $2`,
      [id, query.limit],
    );
    return { seedId: id, items: await describeMediaFor(db, person.id, rows) };
  },
);

const copy = z.object({
  variant: z.enum(["feed", "detail", "original", "thumb"]).default("detail"),
  width: z.coerce.number().min(160).max(2400).default(1600),
  quality: z.coerce.number().min(60).max(96).default(82),
});

/** A picture in the size that is asked for, of a film one that stands for it. */
async function sendCopy(
  call: Answering & { query: z.infer<typeof copy> },
  media: MediaRow & { seed: string | null },
): Promise<void> {
  const { settings, query, response } = call;
  const read = () => readPicture(call, media);
  const isWhole = query.variant === "original";
  const bytes = isWhole ? await read() : await readRendition(settings, { ...media, read }, query);
  response.writeHead(200, {
    "Content-Type": "image/webp",
    "Content-Length": bytes.length,
    // A picture never changes; another one gets another address.
    "Cache-Control": "private, max-age=604800, immutable",
  });
  response.end(bytes);
}

const sendMedia = orvelRoute("GET /orvel/api/media/:id/object", { query: copy }, async (call) => {
  const media = await findMedia(call.db, call.person.id, call.path.id!);
  const isAsSent = !media.seed && (media.kind === "video" || call.query.variant === "original");
  if (isAsSent) await sendObject(call, await findUploaded(call, media.id, "file"));
  else await sendCopy(call, media);
});

const sendPoster = orvelRoute("GET /orvel/api/media/:id/poster", { query: copy }, async (call) =>
  sendCopy(call, await findMedia(call.db, call.person.id, call.path.id!)),
);

export const mediaArea: Area = {
  name: "orvel-media",
  routes: [readMedia, countView, listRelated, sendMedia, sendPoster],
  migrations: [tables, files],
  tidy: ({ settings }) => removeOldRenditions(settings),
};
