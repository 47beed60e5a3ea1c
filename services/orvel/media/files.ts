import { readFile } from "node:fs/promises";
import { buffer } from "node:stream/consumers";
import { findObject, readObject, type StoredObject } from "../../objects";
import { refuse, type Service } from "../../server";
import { seedFile } from "../content";

export const noMedia = (): never =>
  refuse(404, "no_such_media", { message: "This picture is no longer there." });

/** The key under which an upload's bytes lie, or the picture of a film. */
export const mediaKey = (id: string, part: "file" | "poster"): string => `orvel/${id}/${part}`;

export const findUploaded = async (
  { db }: Service,
  id: string,
  part: "file" | "poster",
): Promise<StoredObject> => (await findObject(db, mediaKey(id, part))) ?? noMedia();

/** All bytes of a picture that the program brings along, or that somebody has sent. */
export async function readPicture(
  service: Service,
  { id, seed, kind }: { id: string; seed: string | null; kind: "image" | "video" },
): Promise<Buffer> {
  if (seed) return readFile(seedFile(seed)).catch(noMedia);
  const object = await findUploaded(service, id, kind === "video" ? "poster" : "file");
  return buffer(await readObject(service, object, null));
}
