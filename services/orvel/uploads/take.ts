import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { ORVEL_UPLOAD_LIMITS, uploadTooLarge } from "@contracts/orvel";
import { doAside } from "../../aside";
import type { Queries } from "../../db";
import { leaveBlank } from "../../notes";
import { addObject, readFile, removeFile, type StoredFile, storeBytes } from "../../objects";
import { Refusal, refuse, type Service } from "../../server";
import { colorWord } from "../../stock/color-words";
import { saveToBoard } from "../boards/saves";
import { hideWithBoards, isKnownTo, showToAll } from "../media/audience";
import { mediaKey } from "../media/files";
import { describeMediaFor, findMedia, MEDIA_COLUMNS, type MediaRow, mediaFor } from "../media/record";
import { copyWaitingFilms } from "./copies";
import type { MediaFacts } from "./facts";

/** What somebody has said of a file. */
export interface Wish {
  /** For the new picture or film. */
  id: string;
  person_id: string;
  title: string;
  source_url: string | null;
  board_id: string | null;
  is_private: boolean;
}

/** Colours that cover little of a picture say nothing about its look. */
const SEEN_COLORS = 3;

export const noRoom = (): never => {
  const message = "Your storage is full. Free up space and try again.";
  return refuse(413, "quota_exceeded", { quota: true, retryable: false, message });
};

/**
 * The picture or film of the person that these very bytes have become before. Others may have one, too: theirs can go any
 * day, and isn't for the same people.
 */
export async function findKnown(
  { query }: Queries,
  personId: string,
  hash: string,
): Promise<MediaRow | null> {
  const [known] = await query<MediaRow>(
    `select ${MEDIA_COLUMNS} from ${mediaFor("$1", isKnownTo)} where hash = $2 and media.owner_id = $1`,
    [personId, hash],
  );
  return known ?? null;
}

/** Puts it on the board that was chosen, unless that has gone. */
async function saveAsWished(
  { db }: Service,
  { person_id, board_id }: Wish,
  mediaId: string,
): Promise<boolean> {
  if (!board_id) return false;
  const asked = { boardId: board_id, mediaIds: [mediaId], isSaved: true };
  return saveToBoard(db, person_id, asked).then(
    ({ completed }) => completed.length > 0,
    (error) => (error instanceof Refusal ? false : Promise.reject(error)),
  );
}

/** For a file that the person has sent before: brings it where it is wanted now, and says so. */
export async function tellKnown(service: Service, wish: Wish, known: MediaRow) {
  const { db } = service;
  const addedToBoard = await saveAsWished(service, wish, known.id);
  if (!wish.board_id) await showToAll(db, wish.person_id, [known.id]);
  else if (addedToBoard && wish.is_private) {
    await db.transaction((queries) => hideWithBoards(queries, wish.person_id, [known.id], true));
  }
  const now = await findMedia(db, wish.person_id, known.id);
  const [media] = await describeMediaFor(db, wish.person_id, [now]);
  return {
    ...media!,
    ...{ reused: true, duplicateScope: "library", addedToBoard },
    // It is on a board for everybody as well, or was private until now.
    ...(wish.is_private !== known.is_private && !now.is_private && { everybodySees: true }),
  };
}

/** Adds the row with its files. False when the same bytes have come a second time in between. */
const add = (service: Service, wish: Wish, hash: string, facts: MediaFacts, files: StoredFile[]) =>
  service.db.transaction(async (queries) => {
    const [row] = await queries.query(
      `insert into orvel_media (id, owner_id, kind, title, source_url, width, height, colors, color_words, blurhash,
         tags, hash, is_private, is_animated, has_poster, color_script, status)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, '{}', $11, $12, $13, $14, $15::text::jsonb, $16)
       on conflict do nothing returning id`,
      [
        ...[wish.id, wish.person_id, facts.kind, wish.title, wish.source_url, facts.width, facts.height],
        ...[facts.colors, [...new Set(facts.colors.slice(0, SEEN_COLORS).map(colorWord))], facts.blurhash],
        ...[hash, wish.is_private, facts.isAnimated, !!facts.poster, JSON.stringify(facts.colorScript)],
        facts.needsCopy ? "processing" : "ready",
      ],
    );
    if (!row) return false;
    if (facts.needsCopy)
      await queries.query("insert into orvel_film_copies (media_id) values ($1)", [wish.id]);
    const types = [facts.type, "image/webp"];
    for (const [at, part] of (["file", "poster"] as const).entries()) {
      const object = { key: mediaKey(wish.id, part), person_id: wish.person_id, type: types[at]! };
      if (files[at]) await addObject(queries, object, files[at]);
    }
    return true;
  });

/**
 * Makes a picture or film of bytes that arrive; null when it is a new one, else what they are already. Nothing stays of
 * a file that is refused, or whose sender leaves.
 */
export async function takeFile(service: Service, wish: Wish, bytes: Readable, declared: number | null) {
  const files: StoredFile[] = [];
  const store = async (bytes: Readable, size: number | null) => {
    const most = ORVEL_UPLOAD_LIMITS.filmBytes;
    const file = await storeBytes(service, bytes, wish.person_id, most, size).catch((error) => {
      const { code } = error instanceof Refusal ? error : { code: null };
      if (code === "quota_exceeded") noRoom();
      if (code === "too_large") refuse(413, code, { message: uploadTooLarge("film", most) });
      throw error;
    });
    files.push(file);
    return file;
  };
  /** A copy without what says more than is to be seen, where there is any. */
  async function storeBare(sent: StoredFile, { bytes, notes = [] }: MediaFacts): Promise<StoredFile> {
    if (bytes) return store(Readable.from([bytes]), bytes.length);
    if (notes.length === 0) return sent;
    const whole = await readFile(service, sent.name, null);
    // Where there is no room for the copy, nobody reads it.
    return store(Readable.from(leaveBlank(whole, notes)), sent.size).finally(() => whole.destroy());
  }
  let isKept = false;
  try {
    const sent = await store(bytes, declared);
    const { digest: hash } = sent;
    let known = await findKnown(service.db, wish.person_id, hash);
    if (!known) {
      const facts = await doAside("readFacts", service.settings.encoder, sent.size, async (start, end) =>
        buffer(await readFile(service, sent.name, { start, end: end - 1 })),
      );
      const kept = await storeBare(sent, facts);
      const poster = facts.poster && (await store(Readable.from([facts.poster]), facts.poster.length));
      isKept = await add(service, wish, hash, facts, [kept, ...(poster ? [poster] : [])]);
      if (isKept && kept !== sent) await removeFile(service, sent.name);
      if (!isKept) known = await findKnown(service.db, wish.person_id, hash);
    }
    // The answer to the first time was lost, and its sender has sent the file once more.
    if (known && known.id !== wish.id) return await tellKnown(service, wish, known);
    await saveAsWished(service, wish, wish.id);
    copyWaitingFilms(service);
    return null;
  } finally {
    if (!isKept) for (const { name } of files) await removeFile(service, name);
  }
}
