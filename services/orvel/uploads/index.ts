/*
 * Media comes in by two ways. A client can announce a file, which leaves a row in orvel_uploads,
 * and then send its bytes to the address it is given; or it names a link, whose content is fetched
 * at once without such a row. Both build a `Wish` and end in `takeFile`, which gives null for new
 * media, stored under the wish's own id, or else describes what the person already had. Clients
 * then ask for the status of what they sent, and the tidy steps clear away what was left behind.
 */
import { randomUUID } from "node:crypto";
import {
  normalizeReferenceLink,
  ORVEL_API_BASE,
  ORVEL_UPLOAD_LIMITS,
  titleOfFile,
  uploadTooLarge,
} from "@contracts/orvel";
import * as contract from "@contracts/orvel-uploads";
import { z } from "zod";
import type { Queries } from "../../db";
import { hasRoom } from "../../objects";
import { type Area, Refusal, refuse, route } from "../../server";
import { findBoard, noBoard } from "../boards/record";
import { isKnownTo } from "../media/audience";
import { removeMedia } from "../media/owner";
import { describeMediaFor, MEDIA_COLUMNS, type MediaRow, mediaFor } from "../media/record";
import { copyWaitingFilms, removeLeftFilms } from "./copies";
import { fetchMedia } from "./import";
import { findKnown, noRoom, takeFile, tellKnown, type Wish } from "./take";
import tables from "./uploads.sql?raw";

async function readWish(
  db: Queries,
  personId: string,
  { title, attributionUrl, boardId }: { title?: string; attributionUrl?: string; boardId?: string },
): Promise<Wish> {
  const board = boardId ? await findBoard(db, personId, boardId) : null;
  if (board && !board.role) noBoard();
  // The id made here becomes that of the media if the bytes are new. Without a board the wish
  // isn't private; with one, it is unless that board is public.
  return {
    id: randomUUID(),
    person_id: personId,
    title: (title ?? "").trim().slice(0, ORVEL_UPLOAD_LIMITS.title),
    source_url: attributionUrl ? normalizeReferenceLink(attributionUrl) : null,
    board_id: board?.id ?? null,
    is_private: !!board && board.visibility !== "public",
  };
}

const promiseUpload = route(contract.promiseUpload, async (call) => {
  const { db, person, body } = call;
  const title = body.title?.trim() || titleOfFile(body.fileName);
  const wish = await readWish(db, person.id, { ...body, title });
  // `findKnown` looks only among the person's own media, so the hash of somebody else's file finds
  // nothing. A match is answered without a row or any bytes.
  const known = body.sourceFileHash && (await findKnown(db, person.id, body.sourceFileHash));
  if (known) return tellKnown(call, wish, known);
  const [kind, most] =
    body.mediaType === "video"
      ? (["film", ORVEL_UPLOAD_LIMITS.filmBytes] as const)
      : (["picture", ORVEL_UPLOAD_LIMITS.pictureBytes] as const);
  // This goes by the size that the client states, to refuse before anything is sent; `takeFile`
  // sets a limit of its own on the bytes that arrive.
  if (body.size > most) refuse(413, "too_large", { message: uploadTooLarge(kind, most) });
  if (!(await hasRoom(call, person.id, body.size))) noRoom();
  // The later PUT brings only the id and the bytes, so everything else that was wished has to wait
  // in this row.
  await db.query(
    `insert into orvel_uploads (id, person_id, title, source_url, board_id, is_private)
       values ($1, $2, $3, $4, $5, $6)`,
    [wish.id, wish.person_id, wish.title, wish.source_url, wish.board_id, wish.is_private],
  );
  // This can be told before the media exists, because new media takes the wish's id.
  const address = `${ORVEL_API_BASE}/media/${wish.id}/object`;
  return {
    id: wish.id,
    method: "PUT",
    uploadUrl: `${ORVEL_API_BASE}/uploads/${wish.id}`,
    thumbUrl: address,
    mediaUrl: address,
    previewUrl: address,
  };
});

/** Takes the bytes, and answers once the picture or film is there. They may come again when that answer is lost. */
const takeUpload = route("PUT /orvel/api/uploads/:id", {}, async (call) => {
  const { db, person, request, path } = call;
  // An id that is no UUID skips the query and gets the same 404 as one that is unknown or another
  // person's.
  const isId = z.uuid().safeParse(path.id).success;
  const [upload] = isId
    ? await db.query<Wish & { media_id: string | null }>(
        "select * from orvel_uploads where id = $1 and person_id = $2",
        [path.id, person.id],
      )
    : [];
  if (!upload) return refuse(404, "no_such_upload", { message: "This upload has ended. Retry this file." });
  // Equal ids mean that these bytes have already become new media, so a repeated request ends
  // here. With another media's id it goes on, and `takeFile` describes that one again.
  if (upload.media_id === upload.id) return {};
  const length = request.headers["content-length"];
  const known = await takeFile(call, upload, request, length ? Number(length) : null);
  // If this update is lost, a repeat still works: `takeFile` finds the media by its hash, sees the
  // upload's own id and gives null again.
  await db.query("update orvel_uploads set media_id = $2 where id = $1", [upload.id, known?.id ?? upload.id]);
  return known ?? {};
});

/** For all that a link takes: finding it, and getting the last byte. */
const IMPORT_MS = 2 * 60_000;

const importLink = route(contract.importLink, async (call) => {
  const { db, person, body, response } = call;
  const link =
    normalizeReferenceLink(body.url) ?? refuse(400, "invalid_link", { message: "Use a valid URL." });
  // Comes before the fetch, so that a board which can't be used is found out before anything is
  // loaded.
  const wish = await readWish(db, person.id, body);
  const ending = new AbortController();
  const { signal } = ending;
  // The reasons are told apart below: after "left" nobody waits for an answer, while "slow" still
  // gets one.
  response.once("close", () => ending.abort("left"));
  // Node may forget a time-out of `AbortSignal` that only a combined one knows: the link could keep us for ever.
  setTimeout(() => ending.abort("slow"), IMPORT_MS).unref();
  const { bytes, size, title, sourcePageUrl } = await fetchMedia(link, signal);
  try {
    const named = { title: wish.title || title.slice(0, ORVEL_UPLOAD_LIMITS.title) };
    // What the person named comes first, then the page that was found, then the link itself.
    const source = wish.source_url ?? sourcePageUrl ?? link;
    const known = await takeFile(call, { ...wish, ...named, source_url: source }, bytes, size);
    if (known) return known;
  } catch (error) {
    // A refusal keeps its own status and message; other errors while the bytes are taken count as
    // a broken link.
    if (error instanceof Refusal || signal.reason === "left") throw error;
    return refuse(422, "broken_link", { message: "This link broke off before all of it had arrived." });
  } finally {
    bytes.destroy();
  }
  const [media] = await readMedia(db, person.id, [wish.id]);
  return { ...media, sourcePageUrl };
});

/** Those of some pictures and films that are there for the person. */
const readMedia = async (db: Queries, personId: string, ids: readonly string[]) =>
  describeMediaFor(
    db,
    personId,
    await db.query<MediaRow>(
      `select ${MEDIA_COLUMNS} from ${mediaFor("$1", isKnownTo)} where media.id = any($2)`,
      [personId, ids],
    ),
  );

const NO_COPY = "Browsers can't show this film. Save it as MP4, and add that.";

/** Pictures are ready once they have come, and so are films that browsers play as they are. */
const readStatus = route(contract.readUploadStatus, async (call) => {
  // Ids that the person may not know of are missing from the items, so there can be fewer items
  // than ids.
  const items = await readMedia(call.db, call.person.id, call.query.ids);
  // Whoever was at it may have ended.
  if (items.some(({ status }) => status === "processing")) copyWaitingFilms(call);
  return {
    items: items.map((media) => ({
      ...{ id: media.id, status: media.status, media },
      ...(media.status === "failed" && { error: NO_COPY }),
    })),
  };
});

export const uploadsArea: Area = {
  name: "orvel-uploads",
  routes: [promiseUpload, takeUpload, importLink, readStatus],
  migrations: [tables],
  async tidy(service) {
    copyWaitingFilms(service);
    await removeLeftFilms(service);
  },
  async tidyForAll(service) {
    const { db } = service;
    // From then on, a PUT to such an id gets the 404 of `takeUpload`.
    await db.run("delete from orvel_uploads where created_at < now() - interval '1 day'");
    // The day leaves clients time to read the failed status and its message.
    const failed = await db.query<{ id: string }>(
      "select id from orvel_media where status = 'failed' and created_at < now() - interval '1 day'",
    );
    for (const { id } of failed) await removeMedia(service, id);
  },
};
