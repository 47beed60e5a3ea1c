import { readFile } from "node:fs/promises";
import { z } from "zod";
import type { Database } from "../db";
import { isSigned, signText } from "../db/secrets";
import { signMedia } from "../objects";
import { seedFile } from "../orvel/content";
import { shrinkPicture } from "../pictures";
import { openRoute, refuse } from "../server";

const DAY_SECONDS = 24 * 60 * 60;
/** Pixels of the longer side. */
const COPIES = { small: 512, large: 1600 };
type Copy = keyof typeof COPIES;

/** Where the bytes of a reference lie. */
export interface Stored {
  id: string;
  seed: string | null;
  media_key: string | null;
  thumb_key: string | null;
}

async function signSeed(db: Database, origin: string, id: string, copy: Copy): Promise<string> {
  // The same for up to a day, so that browsers find what they have.
  const exp = (Math.floor(Date.now() / 1000 / DAY_SECONDS) + 2) * DAY_SECONDS;
  const signature = await signText(db, "taste", `${exp} ${id}`);
  return `${origin}/v1/taste/pictures/${id}/${copy}?exp=${exp}&signature=${signature}`;
}

/** Addresses of a reference and of its small picture that anybody can open for some hours. */
export async function signPictures(db: Database, origin: string, { id, seed, media_key, thumb_key }: Stored) {
  if (seed !== null) {
    return {
      url: await signSeed(db, origin, id, "large"),
      thumb_url: await signSeed(db, origin, id, "small"),
    };
  }
  return {
    url: media_key ? await signMedia(db, origin, media_key) : "",
    thumb_url: thumb_key ? await signMedia(db, origin, thumb_key) : "",
  };
}

/** Pictures that the program brings along. */
export const readSeedPicture = openRoute(
  "GET /v1/taste/pictures/:id/:copy",
  { query: z.object({ exp: z.coerce.number().default(0), signature: z.string().default("") }) },
  async ({ db, path, query, response }) => {
    const { exp, signature } = query;
    const { id, copy } = path as { id: string; copy: string };
    const isOpen = exp * 1000 > Date.now() && (await isSigned(db, "taste", `${exp} ${id}`, signature));
    if (!isOpen || !Object.hasOwn(COPIES, copy)) refuse(403, "signature_required");
    const [found] = await db.query<{ seed: string | null }>("select seed from taste_items where id = $1", [
      id,
    ]);
    if (!found?.seed) return refuse(404, "no_such_picture");
    const { bytes, type } = await shrinkPicture(() => readFile(seedFile(found.seed!)), COPIES[copy as Copy]);
    response.writeHead(200, {
      "Content-Type": type,
      "Content-Length": bytes.length,
      "Cache-Control": "private, max-age=86400, immutable",
    });
    response.end(bytes);
  },
);
