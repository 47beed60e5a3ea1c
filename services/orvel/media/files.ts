import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { buffer } from "node:stream/consumers";
import { type Answering, findObject, readObject, type StoredObject, sendObject } from "../../objects";
import { refuse, type Service, sendBytes } from "../../server";
import { seedFile } from "../content";

export const noMedia = (): never =>
  refuse(404, "no_such_media", { message: "This picture is no longer there." });

/** The key under which an upload's bytes lie, or the picture of a film. */
export const mediaKey = (id: string, part: "file" | "poster"): string => `orvel/${id}/${part}`;

const findUploaded = async ({ db }: Service, id: string, part: "file" | "poster"): Promise<StoredObject> =>
  (await findObject(db, mediaKey(id, part))) ?? noMedia();

/** All bytes of a picture that the program brings along, or that somebody has sent. */
export async function readPicture(
  service: Service,
  { id, seed, kind }: { id: string; seed: string | null; kind: "image" | "video" },
): Promise<Buffer> {
  // The picture of a film lies beside it.
  if (seed) return readFile(seedFile(seed.replace(/\.webm$/, ".webp"))).catch(noMedia);
  const object = await findUploaded(service, id, kind === "video" ? "poster" : "file");
  return buffer(await readObject(service, object, null));
}

/** Sends a film, or a picture just as its owner has sent it. */
export async function sendWhole(call: Answering, { id, seed }: { id: string; seed: string | null }) {
  if (!seed) return sendObject(call, await findUploaded(call, id, "file"));
  const file = seedFile(seed);
  const { size } = await stat(file).catch(noMedia);
  await sendBytes(call.request, call.response, size, (part) => createReadStream(file, part ?? {}), {
    "Content-Type": "video/webm",
    "Cache-Control": "private, max-age=604800, immutable",
  });
}
