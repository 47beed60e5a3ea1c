/*
 * Takes a person's profile photo and serves stored ones. An upload is first stored as a file and
 * judged by its leading bytes; then one transaction replaces the person's earlier photo objects
 * and points the metadata at the new path. Reading goes by that same path, under the "photos/"
 * prefix.
 */
import { buffer } from "node:stream/consumers";
import { savePhoto } from "@contracts/account";
import { z } from "zod";
import { readUser } from "../auth";
import {
  addObject,
  findObject,
  readFile,
  removeFile,
  removeObjects,
  sendObject,
  storeBody,
} from "../objects";
import { openRoute, refuse, route } from "../server";
import { readPictureSize } from "./picture-size";

const MAX_BYTES = 2 ** 20;
const MAX_PIXELS = 512;

const takePhoto = route(savePhoto, async (call) => {
  const { db, person } = call;
  const file = await storeBody(call, call.request, person.id, MAX_BYTES);
  // Both ends of the range count, so this reads at most 64 bytes, enough for every header that
  // readPictureSize knows. An empty file is not read at all.
  const head = file.size > 0 ? await buffer(await readFile(call, file.name, { start: 0, end: 63 })) : null;
  const picture = head && readPictureSize(head);
  const isFit = picture && Math.max(picture.width, picture.height) <= MAX_PIXELS;
  // A file that fails has no object entry yet, so it is removed here by its name.
  if (!isFit || Math.min(picture.width, picture.height) < 1) {
    await removeFile(call, file.name);
    const message = `A profile photo is a WebP or PNG picture of at most ${MAX_PIXELS} × ${MAX_PIXELS} pixels.`;
    return refuse(400, "no_photo", { message });
  }
  await db.transaction(async (queries) => {
    // Locking the person's row makes two uploads by one person take turns. Without it, both could
    // read the same earlier keys and leave two photos behind.
    await queries.query("select from people where id = $1 for update", [person.id]);
    const before = await queries.query<{ key: string }>(
      "select key from objects where person_id = $1 and key like 'photos/%'",
      [person.id],
    );
    await removeObjects(
      queries,
      before.map(({ key }) => key),
    );
    // The type gives the ending: "image/webp" becomes "webp". The metadata gets this path without
    // the "photos/" that the object's key has.
    const path = `${person.id}/${Date.now()}.${picture.type.slice("image/".length)}`;
    await addObject(queries, { key: `photos/${path}`, person_id: person.id, type: picture.type }, file);
    await queries.query("update people set metadata = metadata || $2::text::jsonb where id = $1", [
      person.id,
      JSON.stringify({ avatar_url: path, velk_avatar_url: path }),
    ]);
  });
  return { user: await readUser(db, person.id) };
});

/** For everybody who knows of the person. */
const readPhoto = openRoute("GET /backend/photos/:person/:name", {}, async (call) => {
  const { person, name } = call.path;
  // The first part must be a UUID before it becomes part of a key; otherwise the answer is 404
  // without a lookup.
  const isId = z.uuid().safeParse(person).success;
  const photo = isId ? await findObject(call.db, `photos/${person}/${name}`) : null;
  await sendObject(call, photo ?? refuse(404, "no_such_photo"));
});

export const photoRoutes = [takePhoto, readPhoto];
