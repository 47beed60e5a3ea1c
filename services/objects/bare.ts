import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { doAside } from "../aside";
import { type Blank, leaveBlank } from "../notes";
import { type Part, Refusal, refuse, type Service } from "../server";
import { readObject, type StoredObject } from "./media";

type Place = [start: number, end: number, head: string];

const write = (notes: readonly Blank[]): string =>
  JSON.stringify(notes.map(({ start, end, head }): Place => [start, end, Buffer.from(head).toString("hex")]));

const read = (places: string): Blank[] =>
  JSON.parse(places).map(([start, end, head]: Place) => ({ start, end, head: Buffer.from(head, "hex") }));

/** Files that are being looked through, by key: many ask for one at the same time. */
const looking = new Map<string, Promise<string | null>>();

async function look(service: Service, object: StoredObject): Promise<string | null> {
  const readPart = async (start: number, end: number) =>
    buffer(await readObject(service, object, { start, end: end - 1 }));
  const places = await doAside("findNotes", object.size, readPart).then(write, (error) => {
    // It was too much just now.
    if (error instanceof Refusal) throw error;
    return null;
  });
  await service.db.query(
    "insert into object_notes select key, $2 from objects where key = $1 on conflict do nothing",
    [object.key, places],
  );
  return places;
}

async function findNotes(service: Service, object: StoredObject): Promise<Blank[]> {
  const { key, size } = object;
  if (size === 0) return [];
  const [known] = await service.db.query<{ places: string | null }>(
    "select places from object_notes where key = $1",
    [key],
  );
  let places = known?.places;
  if (places === undefined) {
    const found = looking.get(key) ?? look(service, object).finally(() => looking.delete(key));
    looking.set(key, found);
    places = await found;
  }
  if (places === null) {
    const message = "This file can’t be shown to others, since nobody can tell what else it says.";
    return refuse(415, "unreadable_file", { message });
  }
  return read(places);
}

/**
 * An object's bytes as strangers get them: without the place where it was taken, or whose phone it was. There are as many
 * of them, and each is in its place.
 */
export async function openBare(service: Service, object: StoredObject) {
  const notes = await findNotes(service, object);
  return async (part: Part | null): Promise<Readable> => {
    const bytes = await readObject(service, object, part);
    return notes.length === 0 ? bytes : Readable.from(leaveBlank(bytes, notes, part?.start));
  };
}
