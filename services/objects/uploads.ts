/*
 * Takes files in two steps: a signed-in person is promised an upload, and then the bytes come in
 * under the token of that promise. Whatever the way, bytes are first kept as rows of upload_parts,
 * and finishUpload turns them into an object once they join up to the expected size. Taking a
 * part, finishing and ending an upload all lock the same uploads row, so they can't get in each
 * other's way. A finished upload stays until it expires, so that repeated requests can still be
 * answered.
 */
import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { extname } from "node:path";
import * as contract from "@contracts/uploads";
import { z } from "zod";
import type { Queries } from "../db";
import { hashToken, newToken } from "../db/secrets";
import { LIMITS, openRoute, refuse, route, type Service } from "../server";
import { dropFiles, hasRoom, keepFile, type StoredFile, storeBody } from "./files";

const MB = 2 ** 20;
const MAX_WHOLE_BYTES = 500 * MB;
/**
 * This is 2^31, one more than a signed 32-bit integer holds, so sizes and starts need a wider type
 * in the database.
 */
const MAX_BYTES = 2048 * MB;
const MAX_POSTER_BYTES = 2 * MB;
/**
 * Clients are told this size, and a part's number is turned into its start with it and back. With
 * another value, the parts of uploads already begun would no longer fit together.
 */
const PART_BYTES = 16 * MB;

/**
 * The names are those of the columns in uploads, as rows are read straight into this shape.
 */
interface Wish {
  person_id: string;
  key: string;
  type: string;
  /** The promised size; with the way "open" the largest one. */
  size: number;
  /** "whole" comes at once, "parts" come by number and in any order, "open" comes at once or piece after piece. */
  way: "whole" | "parts" | "open";
}

interface Upload extends Wish {
  hash: string;
  /**
   * Set together with making the object; from then on no more parts are taken.
   */
  is_done: boolean;
}

/** Promises to take bytes from whoever has the token. */
async function promiseUpload(queries: Queries, { person_id, key, type, size, way }: Wish): Promise<string> {
  // The table gets the hash alone. The token exists just in what is returned here, so a lost
  // address can't be made again from the row.
  const { token, hash } = newToken();
  await queries.query(
    "insert into uploads (hash, person_id, key, type, size, way) values ($1, $2, $3, $4, $5, $6)",
    [hash, person_id, key, type, size, way],
  );
  return token;
}

/**
 * Unknown, expired and somebody else's uploads get this same answer. Its type `never` lets it
 * stand where an upload is expected.
 */
const noUpload = (): never => refuse(404, "no_such_upload", { message: "This upload has ended." });

/**
 * An expired upload counts as gone even if its row hasn't been removed yet.
 */
async function findUpload(queries: Queries, token: string): Promise<Upload> {
  const [found] = await queries.query<Upload>(
    "select * from uploads where hash = $1 and expires_at > now()",
    [hashToken(token)],
  );
  return found ?? noUpload();
}

/** Takes the request's body as the part that begins at `start`. The same part may come again. */
async function takePart(
  service: Service,
  upload: Upload,
  start: number,
  request: IncomingMessage,
  maxBytes: number,
): Promise<StoredFile> {
  // The bytes are stored before the transaction begins, so a slow sender doesn't hold the row's
  // lock.
  const file = await storeBody(service, request, upload.person_id, maxBytes);
  await service.db.transaction(async (queries) => {
    // The lock makes two requests for one upload take turns. The select names no columns, but a
    // row that is found is still an object and so truthy.
    const [open] = await queries.query("select from uploads where hash = $1 and not is_done for update", [
      upload.hash,
    ]);
    // Another copy of the same request was faster.
    if (!open) return;
    // A part sent again takes the place of the one with the same start. Its old file is let go in
    // the same transaction, so a failure leaves the former part as it was.
    const replaced = await queries.query<{ file: string }>(
      "delete from upload_parts where hash = $1 and start = $2 returning file",
      [upload.hash, start],
    );
    await dropFiles(
      queries,
      replaced.map((part) => part.file),
    );
    await keepFile(queries, file);
    await queries.query("insert into upload_parts values ($1, $2, $3, $4)", [
      upload.hash,
      start,
      file.size,
      file.name,
    ]);
  });
  return file;
}

/** Makes an object of the parts that have arrived, unless they are not `size` bytes without a gap. Repeatable. */
async function finishUpload(db: Service["db"], { hash, key }: Upload, size: number): Promise<void> {
  const isWhole = await db.transaction(async ({ query }) => {
    const [open] = await query("select from uploads where hash = $1 and not is_done for update", [hash]);
    if (!open) return true;
    const parts = await query<{ start: number; size: number }>(
      "select start, size from upload_parts where hash = $1 order by start",
      [hash],
    );
    // `end` is where the next part has to begin. Parts of 16777216, 16777216 and 5 bytes lead to
    // 33554437. Without the second, the third begins at 33554432 instead of 16777216 and the
    // answer is false; overlapping parts fail in the same way.
    let end = 0;
    for (const part of parts) {
      if (part.start !== end) return false;
      end += part.size;
    }
    if (end !== size) return false;
    // The size comes from the caller, because for the way "open" the row knows just the largest
    // one allowed.
    await query(
      "insert into objects (key, person_id, type, size) select key, person_id, type, $2 from uploads where hash = $1",
      [hash, size],
    );
    await query("insert into object_parts select $2, start, size, file from upload_parts where hash = $1", [
      hash,
      key,
    ]);
    // The files now belong to the object. If these rows stayed, endUploads would drop the files
    // when the upload expires.
    await query("delete from upload_parts where hash = $1", [hash]);
    await query("update uploads set is_done = true where hash = $1", [hash]);
    return true;
  });
  // Nothing has been written in this case, and the parts stay, so the sender can bring the rest
  // and try again.
  if (!isWhole) refuse(400, "upload_incomplete", { message: "Not all bytes of this file have arrived." });
}

/** Says whose file it is and, by its ending, of what kind. */
function newKey(personId: string, fileName: string): string {
  // "Film.MP4" gives ".mp4"; a name without an ending, or with one that is longer or has other
  // characters, gives none.
  const ending = /^\.[a-z0-9]{1,8}$/.exec(extname(fileName).toLowerCase())?.[0] ?? "";
  return `users/${personId}/${randomBytes(16).toString("hex")}${ending}`;
}

/** Nobody should send a film for minutes to hear that it has no place. */
async function checkRoom(service: Service, personId: string, bytes: number): Promise<void> {
  if (!(await hasRoom(service, personId, bytes))) refuse(413, "quota_exceeded");
}

export const mediaAddress = (origin: string, key: string): string => `${origin}/v1/media/${key}`;

/**
 * Whoever has this address can send the bytes, as the route behind it asks for no person.
 */
const putAddress = (origin: string, token: string) => `${origin}/v1/uploads/put?upload=${token}`;

/** The key of the small picture that comes with a file. */
export const thumbKeyOf = (key: string): string => key.replace(/(\.\w+)?$/, "_thumb.webp");

const promiseWhole = route(contract.beginUpload, async (call) => {
  const { db, origin, person, body } = call;
  if (body.size > MAX_WHOLE_BYTES) refuse(413, "too_large", { maxBytes: MAX_WHOLE_BYTES });
  await checkRoom(call, person.id, body.size);
  const key = newKey(person.id, body.filename);
  // A key that ends in "ab.mp4" gives "ab_thumb.webp".
  const thumbKey = thumbKeyOf(key);
  const file: Wish = { person_id: person.id, key, type: body.contentType, size: body.size, way: "whole" };
  // The picture's size isn't known yet, so it goes the way "open" with a limit in place of a
  // promise.
  const thumb: Wish = { ...file, key: thumbKey, type: "image/webp", size: MAX_POSTER_BYTES, way: "open" };
  return {
    putUrl: putAddress(origin, await promiseUpload(db, file)),
    contentType: body.contentType,
    key,
    publicUrl: mediaAddress(origin, key),
    thumbPutUrl: putAddress(origin, await promiseUpload(db, thumb)),
    thumbKey,
  };
});

/**
 * No size is told beforehand, so the limit depends on the type: images have a smaller one of their
 * own. The key names no person.
 */
const promiseReference = route(contract.beginReference, async ({ db, origin, person, body }) => {
  const type = body.contentType ?? "application/octet-stream";
  const key = `uploads/${randomBytes(32).toString("hex")}`;
  const size = type.startsWith("image/") ? LIMITS.referenceBytes : MAX_BYTES;
  const token = await promiseUpload(db, { person_id: person.id, key, type, size, way: "open" });
  return { uploadUrl: putAddress(origin, token), fileRef: { object: key } };
});

const uploadToken = z.object({ upload: z.string().max(100) });

/**
 * Opens no session of its own: Location is the same address again, and the pieces are sent there
 * by PUT.
 */
const startPieces = openRoute("POST /v1/uploads/put", { query: uploadToken }, async (call) => {
  const { way } = await findUpload(call.db, call.query.upload);
  if (way !== "open" || call.request.headers["x-goog-resumable"] !== "start") refuse(400, "invalid_request");
  call.response.setHeader("Location", putAddress(call.origin, call.query.upload));
  call.response.statusCode = 201;
});

/** "bytes 0-99/*" is a piece, "bytes 100-149/150" the last one; "bytes *\/150" says that nothing more comes. */
function readPiece(header: string) {
  const match = /^bytes (?:(\d+)-(\d+)|\*)\/(\d+|\*)$/.exec(header);
  if (!match) return refuse(400, "invalid_range");
  const [, start, end, total] = match;
  return {
    start: Number(start ?? 0),
    size: start === undefined ? 0 : Number(end) + 1 - Number(start),
    total: total === "*" ? null : Number(total),
  };
}

/**
 * Without a Content-Range the body is the entire file. With one it is the next piece, and the
 * answer is 308 until a request tells a total that equals what has arrived.
 */
const put = openRoute("PUT /v1/uploads/put", { query: uploadToken }, async (call) => {
  const { db, request, response } = call;
  const upload = await findUpload(db, call.query.upload);
  if (upload.way === "parts") noUpload();
  // The answer to the first time may have been lost.
  if (upload.is_done) return;
  const range = request.headers["content-range"];
  if (range === undefined) {
    const { size } = await takePart(call, upload, 0, request, upload.size);
    // A "whole" upload must reach its promised size, while an "open" one is as large as what came.
    return finishUpload(db, upload, upload.way === "whole" ? upload.size : size);
  }
  const piece = readPiece(range);
  // A sum over no rows is null, so before the first piece this has to become 0.
  const [have] = await db.query<{ size: number }>(
    "select coalesce(sum(size), 0)::bigint as size from upload_parts where hash = $1",
    [upload.hash],
  );
  let size = have!.size;
  // A piece that ends within what is there has come before. With four bytes stored, 0-3 again
  // gives 0 + 4 > 4, which is false, and nothing is read.
  if (piece.size > 0 && piece.start + piece.size > size) {
    if (piece.start !== size) refuse(400, "invalid_range", { message: `The next byte is ${size}.` });
    if (size + piece.size > upload.size) refuse(413, "too_large", { maxBytes: upload.size });
    // Adds what really came. If the body was shorter than its header said, the answer names the
    // smaller number and the sender goes on from there.
    size += (await takePart(call, upload, piece.start, request, piece.size)).size;
  }
  if (piece.total === size) return finishUpload(db, upload, size);
  // The range's end is its last byte: after four bytes it is "bytes=0-3". With none there is no
  // way to write it, so the header is left out.
  response.writeHead(308, size > 0 ? { Range: `bytes=0-${size - 1}` } : {}).end();
});

const startParts = route(contract.beginParts, async (call) => {
  const { db, person, body } = call;
  if (body.size > MAX_BYTES) refuse(413, "too_large", { maxBytes: MAX_BYTES });
  await checkRoom(call, person.id, body.size);
  const key = newKey(person.id, body.filename);
  const file: Wish = { person_id: person.id, key, type: body.contentType, size: body.size, way: "parts" };
  // The uploadId is the token itself, here given as an id and not within an address.
  return { key, uploadId: await promiseUpload(db, file), partSize: PART_BYTES };
});

async function findOwnParts(
  db: Queries,
  personId: string,
  { key, uploadId }: { key: string; uploadId: string },
) {
  const upload = await findUpload(db, uploadId);
  // The token isn't enough here: the person, the key and the way have to fit, too.
  const isOwn = upload.person_id === personId && upload.key === key && upload.way === "parts";
  return isOwn ? upload : noUpload();
}

const putPart = route(contract.savePart, async (call) => {
  const { part } = call.query;
  const upload = await findOwnParts(call.db, call.person.id, call.query);
  if (upload.is_done) noUpload();
  // Part 1 begins at 0 and part 3 at 33554432. The etag is the stored file's name, so a part sent
  // again gets a new one.
  const { name } = await takePart(call, upload, (part - 1) * PART_BYTES, call.request, PART_BYTES);
  return { partNumber: part, etag: name };
});

const finishParts = route(contract.finishParts, async ({ db, origin, person, body }) => {
  const upload = await findOwnParts(db, person.id, body);
  // When it is done, the list isn't compared any more and the answer is the same as the first
  // time.
  if (!upload.is_done) {
    const stored = await db.query<{ start: number; file: string }>(
      "select start, file from upload_parts where hash = $1",
      [upload.hash],
    );
    // Turns starts back into numbers: 33554432 / 16777216 + 1 is 3.
    const files = new Map(stored.map(({ start, file }) => [start / PART_BYTES + 1, file]));
    // The order of the list doesn't matter. Whether the parts leave a gap is for finishUpload to
    // find out.
    if (
      body.parts.length !== files.size ||
      body.parts.some(({ partNumber, etag }) => files.get(partNumber) !== etag)
    ) {
      refuse(400, "upload_incomplete", { message: "These are not the parts that have arrived." });
    }
    await finishUpload(db, upload, upload.size);
  }
  return { publicUrl: mediaAddress(origin, body.key), key: body.key };
});

const dropParts = route(contract.dropParts, async ({ db, person, body }) => {
  const upload = await findOwnParts(db, person.id, body);
  // A finished upload is left alone, and its object with it.
  if (!upload.is_done) await endUploads(db, "hash = $1", [upload.hash]);
});

/**
 * The condition becomes part of the SQL text, so it has to be fixed text from this code; what
 * varies goes into `values`.
 */
const endUploads = (db: Service["db"], condition: string, values: readonly unknown[]) =>
  db.transaction(async (queries) => {
    // The names are read before the uploads are deleted, and the lock waits for a part that is
    // just being taken. `now()` stands still within a transaction, so both statements mean the
    // same uploads.
    const parts = await queries.query<{ file: string }>(
      `select file from upload_parts where hash in (select hash from uploads where ${condition} for update)`,
      values,
    );
    await queries.query(`delete from uploads where ${condition}`, values);
    await dropFiles(
      queries,
      parts.map((part) => part.file),
    );
  });

/**
 * Finished uploads go as well, but their files have moved to object_parts and stay.
 */
export const removeOldUploads = ({ db }: Service): Promise<void> => endUploads(db, "expires_at < now()", []);

export const uploadRoutes = [
  promiseWhole,
  promiseReference,
  startPieces,
  put,
  startParts,
  putPart,
  finishParts,
  dropParts,
];
