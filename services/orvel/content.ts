import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { Database } from "../db";
import { colorWord } from "../stock/color-words";

interface Picture {
  /** From the folder of all that the program brings along. */
  file: string;
  title: string;
  owner: string;
  tags: string[];
  width: number;
  height: number;
  colors: string[];
  blurhash: string;
}

/** From this folder as from that of the built program. */
const FOLDER = new URL("../../tools/", import.meta.url);
export const seedFile = (name: string): string => fileURLToPath(new URL(name, FOLDER));

/** Invented people. Their names are no addresses, so nobody can sign in as one of them. */
const OWNERS: Readonly<Record<string, string>> = {
  halfmoon: "Half Moon",
  tallpines: "Tall Pines",
  kiln_and_co: "Kiln and Co.",
  northlight: "Northlight",
  slow_objects: "Slow Objects",
  farfield: "Far Field",
  orange_hours: "Orange Hours",
  nightshift: "Night Shift",
  papercut: "Papercut",
  setinlead: "Set in Lead",
};
/** Colours that cover little of a picture say nothing about its look. */
const SEEN_COLORS = 3;

/** All pictures that the program brings along. */
export const readSeedPictures = (): Picture[] =>
  readFileSync(seedFile("orvel/content.jsonl"), "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line));

/** Each comes once: what somebody deletes stays away. */
async function plant(db: Database): Promise<void> {
  const pictures = readSeedPictures().map((picture) => ({
    ...picture,
    color_words: [...new Set(picture.colors.slice(0, SEEN_COLORS).map(colorWord))],
  }));
  const owners = Object.entries(OWNERS).map(([handle, name]) => ({ handle, name }));
  await db.transaction(async ({ query }) => {
    const planted = await query(
      `insert into orvel_seeds select file from jsonb_to_recordset($1::text::jsonb) as seed (file text)
       on conflict do nothing returning name`,
      [JSON.stringify(pictures)],
    );
    if (planted.length === 0) return;
    await query(
      `insert into people (id, email, email_confirmed_at, metadata)
       select gen_random_uuid(), 'orvel ' || handle, now(), jsonb_build_object('full_name', name)
       from jsonb_to_recordset($1::text::jsonb) as owner (handle text, name text) on conflict do nothing`,
      [JSON.stringify(owners)],
    );
    await query(
      `insert into account_handles
       select people.id, handle from jsonb_to_recordset($1::text::jsonb) as owner (handle text)
       join people on email = 'orvel ' || handle on conflict do nothing`,
      [JSON.stringify(owners)],
    );
    await query(
      `insert into orvel_media
         (id, owner_id, seed, kind, title, width, height, colors, color_words, blurhash, tags)
       select gen_random_uuid(), people.id, file, 'image', title, width, height,
         array(select jsonb_array_elements_text(colors)), array(select jsonb_array_elements_text(color_words)),
         blurhash, array(select jsonb_array_elements_text(tags))
       from jsonb_to_recordset($1::text::jsonb) as picture (file text, title text, owner text, width integer,
         height integer, colors jsonb, color_words jsonb, blurhash text, tags jsonb)
       join people on email = 'orvel ' || owner
       where file in (select jsonb_array_elements_text($2::text::jsonb))`,
      [JSON.stringify(pictures), JSON.stringify(planted.map(({ name }) => name))],
    );
  });
}

const plantings = new WeakMap<Database, Promise<void>>();
/** Puts the pictures that the program brings along on the wall, when somebody first looks at it. */
export function plantContent(db: Database): Promise<void> {
  let planting = plantings.get(db);
  if (!planting) {
    planting = plant(db);
    plantings.set(db, planting);
    planting.catch(() => plantings.delete(db));
  }
  return planting;
}
