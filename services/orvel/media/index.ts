import { readFile } from "node:fs/promises";
import { z } from "zod";
import type { Queries } from "../../db";
import { type Area, refuse, type Service } from "../../server";
import { seedFile } from "../content";
import { orvelRoute } from "../session";
import { describeMediaFor, MEDIA, MEDIA_COLUMNS, type MediaRow } from "./record";
import { readRendition, removeOldRenditions } from "./renditions";
import tables from "./tables.sql?raw";

const noMedia = () => refuse(404, "no_such_media", { message: "This picture is no longer there." });

/** Refuses ids that name nothing. */
export async function findMedia({ query }: Queries, id: string): Promise<MediaRow & { seed: string | null }> {
  if (!z.uuid().safeParse(id).success) return noMedia();
  const [row] = await query<MediaRow & { seed: string | null }>(
    `select ${MEDIA_COLUMNS} from ${MEDIA} where media.id = $1`,
    [id],
  );
  return row ?? noMedia();
}

const readMedia = orvelRoute("GET /orvel/api/media/:id", {}, async ({ db, person, path }) => {
  const [media] = await describeMediaFor(db, person.id, [await findMedia(db, path.id!)]);
  return { media };
});

const countView = orvelRoute("POST /orvel/api/media/:id/view", {}, async ({ db, path }) => {
  await findMedia(db, path.id!);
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
    const { id } = await findMedia(db, path.id!);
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

const readOriginal = (_service: Service, { seed }: { seed: string | null }): Promise<Buffer> =>
  readFile(seedFile(seed ?? noMedia())).catch(noMedia);

const sendPicture = orvelRoute(
  "GET /orvel/api/media/:id/object",
  {
    query: z.object({
      variant: z.enum(["feed", "detail", "original", "thumb"]).default("detail"),
      width: z.coerce.number().min(160).max(2400).default(1600),
      quality: z.coerce.number().min(60).max(96).default(82),
    }),
  },
  async (call) => {
    const { db, settings, path, query, response } = call;
    const media = await findMedia(db, path.id!);
    const read = () => readOriginal(call, media);
    const isWhole = query.variant === "original";
    const bytes = isWhole ? await read() : await readRendition(settings, { ...media, read }, query);
    response.writeHead(200, {
      "Content-Type": "image/webp",
      "Content-Length": bytes.length,
      // A picture never changes; another one gets another address.
      "Cache-Control": "private, max-age=604800, immutable",
    });
    response.end(bytes);
  },
);

export const mediaArea: Area = {
  name: "orvel-media",
  routes: [readMedia, countView, listRelated, sendPicture],
  migrations: [tables],
  tidy: ({ settings }) => removeOldRenditions(settings),
};
