/*
 * Answers requests about single pictures and films, for their facts, views, relatives and bytes,
 * and joins these routes with those for reactions, reports and owners into one area. The handlers
 * here call `findMedia` first, which refuses what the person may not know of, so the later steps
 * can rely on its row. Facts then pass through `describeMediaFor`, while bytes go out unchanged
 * through `sendWhole` or as a copy through `sendCopy`.
 */
import * as contract from "@contracts/orvel-media";
import { z } from "zod";
import type { Answering } from "../../objects";
import { type Area, refuse, route } from "../../server";
import { noMedia, readPicture, sendWhole } from "./files";
import tables from "./media.sql?raw";
import { ownerRoutes } from "./owner";
import { reactionRoutes } from "./reactions";
import { describeMediaFor, findMedia, MEDIA, MEDIA_COLUMNS, type MediaRow } from "./record";
import { readRendition, removeOldRenditions } from "./renditions";
import { reportRoutes } from "./reports";

const readMedia = route(contract.readMedia, async ({ db, person, path }) => {
  const [media] = await describeMediaFor(db, person.id, [await findMedia(db, person.id, path.id)]);
  return { media };
});

const countView = route(contract.countView, async ({ db, person, path }) => {
  // The update below checks no rights, so this has to come first: whoever may not see the picture
  // can't add a view to it.
  await findMedia(db, person.id, path.id);
  const [row] = await db.query<{ view_count: number }>(
    "update orvel_media set view_count = view_count + 1 where id = $1 returning view_count",
    [path.id],
  );
  // No row comes back if the picture was deleted between the two queries; that ends in the same
  // 404.
  return { viewCount: row?.view_count ?? noMedia() };
});

/** Things, mood and colours in common, the most first. */
const listRelated = route(contract.listRelated, async ({ db, person, path, query }) => {
  const { id } = await findMedia(db, person.id, path.id);
  // The name goes into the SQL as plain text, so it must stay a fixed column name from this code.
  // `intersect` drops repeats, so a shared tag counts once.
  const common = (column: string) =>
    `cardinality(array(select unnest(media.${column}) intersect select unnest(shown.${column})))`;
  // Two shared tags, one shared colour word and the same owner give 3 * 2 + 1 + 1 = 8. Equal
  // scores are ordered by id, which keeps the list steady.
  const rows = await db.query<MediaRow>(
    `select ${MEDIA_COLUMNS}
       from (select id, tags, color_words, owner_id from orvel_media where id = $1) as shown, ${MEDIA}
       where media.id <> shown.id
       order by 3 * ${common("tags")} + ${common("color_words")}
         + (media.owner_id = shown.owner_id)::integer desc, media.id limit $2`,
    [id, query.limit],
  );
  return { seedId: id, items: await describeMediaFor(db, person.id, rows) };
});

const copy = z.object({
  variant: z.enum(["feed", "detail", "original", "thumb"]).optional(),
  width: z.coerce.number().min(160).max(2400).default(1600),
  quality: z.coerce.number().min(60).max(96).default(82),
});

/** A picture in the size that is asked for, of a film one that stands for it. */
async function sendCopy(call: Answering & { query: z.infer<typeof copy> }, media: MediaRow): Promise<void> {
  const { settings, query, response } = call;
  // Not called until the bytes are needed: a copy kept on the disk spares reading the original.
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

/** A film comes whole, unless a variant of its picture is asked for; so does what moves by itself, where it is large. */
const sendMedia = route("GET /orvel/api/media/:id/object", { query: copy }, async (call) => {
  const { db, person, path, query } = call;
  const media = await findMedia(db, person.id, path.id!);
  const isLarge = !query.variant || query.variant === "detail";
  const isOriginal = query.variant === "original" || (media.is_animated && isLarge);
  // A film goes whole as `original` or without a variant, otherwise as its poster. An uploaded GIF
  // that moves goes whole as `detail`, but as a WebP copy for `thumb`.
  const isWhole = media.kind === "video" ? isOriginal || !query.variant : isOriginal && !media.seed;
  // Browsers would keep what they can't play, and put the copy together with it.
  if (isWhole && media.status !== "ready")
    refuse(409, "no_copy", { message: "This film can't be played yet." });
  await (isWhole ? sendWhole(call, media) : sendCopy(call, media));
});

const sendPoster = route("GET /orvel/api/media/:id/poster", { query: copy }, async (call) =>
  sendCopy(call, await findMedia(call.db, call.person.id, call.path.id!)),
);

export const mediaArea: Area = {
  name: "orvel-media",
  routes: [
    ...[readMedia, countView, listRelated, sendMedia, sendPoster],
    ...[...reactionRoutes, ...reportRoutes, ...ownerRoutes],
  ],
  migrations: [tables],
  // Age counts from when a copy was written, so one still in use goes after 30 days too and is
  // made anew on the next request.
  tidy: ({ settings }) => removeOldRenditions(settings),
};
