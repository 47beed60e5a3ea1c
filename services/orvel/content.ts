import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { Database } from "../db";
import { colorWord } from "../stock/color-words";
import { plantBoards } from "./boards/content";

interface SeedMedia {
  /** From the folder of all that the program brings along. */
  file: string;
  /** Of a film: how its colours change. Its picture lies beside it. */
  script?: { hex: string; t: number; weight: number }[];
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
const OWNERS: Readonly<Record<string, { name: string; bio: string }>> = {
  halfmoon: { name: "Half Moon", bio: "Still lifes and what the light does to them." },
  tallpines: { name: "Tall Pines", bio: "Houses, courtyards and the trees around them." },
  kiln_and_co: { name: "Kiln and Co.", bio: "Clay, stone and patience." },
  northlight: { name: "Northlight", bio: "Products in one soft light from the left." },
  slow_objects: { name: "Slow Objects", bio: "Things that were made to be kept." },
  farfield: {
    name: "Far Field",
    bio: "Weather, distance and the last boat home. Pictures taken from as far away as possible.",
  },
  orange_hours: { name: "Orange Hours", bio: "Fruit, heat and long afternoons." },
  nightshift: { name: "Night Shift", bio: "What stays lit when everybody has gone home." },
  papercut: { name: "Papercut", bio: "Shapes in layers, mostly by hand." },
  setinlead: { name: "Set in Lead", bio: "Letters first, pictures if there is room." },
};
/** Colours that cover little of a picture say nothing about its look. */
const SEEN_COLORS = 3;

/** All pictures and films that the program brings along. */
export const readSeedPictures = (): SeedMedia[] =>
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
  const owners = Object.entries(OWNERS).map(([handle, owner]) => ({ handle, ...owner }));
  await db.transaction(async ({ query }) => {
    const planted = await query(
      `insert into orvel_seeds select file from jsonb_to_recordset($1::text::jsonb) as seed (file text)
       on conflict do nothing returning name`,
      [JSON.stringify(pictures)],
    );
    if (planted.length === 0) return;
    await query(
      `insert into people (id, email, email_confirmed_at, metadata)
       select gen_random_uuid(), 'orvel ' || handle, now(), jsonb_build_object('full_name', name, 'bio', bio)
       from jsonb_to_recordset($1::text::jsonb) as owner (handle text, name text, bio text)
       on conflict do nothing`,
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
         (id, owner_id, seed, has_poster, color_script, kind, title, width, height, colors, color_words, blurhash, tags)
       select gen_random_uuid(), people.id, file, script is not null, coalesce(script, '[]'),
         case when script is null then 'image' else 'video' end, title, width, height,
         array(select jsonb_array_elements_text(colors)), array(select jsonb_array_elements_text(color_words)),
         blurhash, array(select jsonb_array_elements_text(tags))
       from jsonb_to_recordset($1::text::jsonb) as picture (file text, script jsonb, title text, owner text, width integer,
         height integer, colors jsonb, color_words jsonb, blurhash text, tags jsonb)
       join people on email = 'orvel ' || owner
       where file in (select jsonb_array_elements_text($2::text::jsonb))`,
      [JSON.stringify(pictures), JSON.stringify(planted.map(({ name }) => name))],
    );
  });
  await db.transaction(plantBoards);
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
