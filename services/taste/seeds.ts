/*
 * Supplies the references that a library begins with and writes them to the database. The folders
 * written by hand are joined with the sizes and colours that `readSeedPictures` reports, and
 * become rows whose ids are derived from their file paths. All rows go as one JSON parameter to a
 * single SQL statement, which also records the planted files, so that a later run adds just those
 * not recorded yet. Callers use `plantTaste`, which shares one run among all who ask with the same
 * database object.
 */
import { createHash } from "node:crypto";
import type { TasteItem, TasteTag } from "@contracts/taste";
import type { Database } from "../db";
import { readSeedPictures } from "../orvel/content";

/**
 * A group of seeds that share everything but their picture, styles and reason. The shared values
 * are copied into each item, so a change here affects newly planted items and not those already in
 * the table.
 */
interface Folder {
  /**
   * Goes into `measures.folders` as it stands. The kinds route reports it as the name of a kind.
   */
  name: string;
  /**
   * Becomes the single discipline tag of each picture in the folder.
   */
  subject: string;
  /**
   * One attribute tag each: a picture under Packaging gets both `design` and `presentation`.
   */
  roles: readonly string[];
  /** Each with its file, its styles, and what it is good for. */
  pictures: readonly (readonly [file: string, styles: string, why: string])[];
}

/** References to begin with. Administrators add better ones, and reject what they don't like. */
const FOLDERS: readonly Folder[] = [
  {
    name: "Posters",
    subject: "poster",
    roles: ["design"],
    pictures: [
      [
        "orvel/slowlight",
        "swiss minimal",
        "One red disc above a heavy two-line title; the details are tiny, and half of the sheet is empty.",
      ],
      [
        "orvel/festival",
        "minimal bold",
        "A halftone sun on black. Two colours, one shape, and condensed capitals as wide as the shape.",
      ],
      [
        "orvel/trio",
        "editorial warm",
        "The title stands in the sky between guitar and moon, so that picture and words are one composition.",
      ],
      [
        "pictures/open-air-cinema-blue-moon",
        "swiss bold",
        "One ink on white. The moon fills the upper half, the title runs from edge to edge below it.",
      ],
      [
        "pictures/night-swim-open-until-two",
        "bold playful",
        "The moon takes the place beside the title; one small swimmer makes the pattern of waves large.",
      ],
      [
        "pictures/market-day-fresh-and-early",
        "bold friendly",
        "Three equal things in a row, one huge word, one small line. It is read from across the street.",
      ],
      [
        "pictures/long-summer-seven-bands",
        "retro warm",
        "The rainbow is cropped by two edges and leads the eye up to the title in the opposite corner.",
      ],
      [
        "pictures/jazz-on-the-roof",
        "retro bold",
        "The title is split: the name above, the place below, the trumpet large in between.",
      ],
      [
        "pictures/book-fair-at-the-harbour",
        "friendly editorial",
        "One idea, a boat on a sea of books, centred with air on all sides.",
      ],
    ],
  },
  {
    name: "Typography",
    subject: "typography",
    roles: ["design"],
    pictures: [
      [
        "orvel/ampersand",
        "bold editorial",
        "A single character fills the sheet and is cropped by its edge; two tiny lines give it scale.",
      ],
      [
        "pictures/question-mark-very-large",
        "bold minimal",
        "Two tones of one hue and one serif character, so large that its curves become the picture.",
      ],
      [
        "pictures/hello-in-four-colours",
        "playful bold",
        "Each letter has its own field. Even columns hold five colours together.",
      ],
      [
        "orvel/neon",
        "night playful",
        "Three short words in one line of light; the underline answers in a second colour.",
      ],
    ],
  },
  {
    name: "Layouts",
    subject: "layout",
    roles: ["design"],
    pictures: [
      [
        "orvel/spread",
        "editorial minimal",
        "Title left, picture right, and body text that keeps to the foot of its page.",
      ],
      [
        "orvel/streets",
        "swiss minimal",
        "Thin lines everywhere, one thick blue one. The name sits small in the corner and is still read first.",
      ],
      [
        "orvel/cutouts",
        "playful bold",
        "Four uneven fields with one motif each; a single dot breaks the grid.",
      ],
    ],
  },
  {
    name: "Packaging",
    subject: "packaging",
    roles: ["design", "presentation"],
    pictures: [
      [
        "orvel/amber",
        "minimal warm",
        "A plain label on coloured glass, in the hard shade of a leaf. Nothing else in the picture competes.",
      ],
      [
        "orvel/matches",
        "retro bold",
        "Rays lead to the flame; the name has a dark band of its own above them.",
      ],
      [
        "orvel/vinyl",
        "swiss playful",
        "Bars of one width in six colours make a rhythm that one almost hears. The title is small, top left.",
      ],
      [
        "orvel/novel",
        "editorial minimal",
        "A sun, waves and a title on one axis, shown on a ground in a paler tone of the cover.",
      ],
      [
        "pictures/two-cold-cans-one-orange",
        "bold playful",
        "One standing, one lying: both faces of the range in one picture, and the fruit says the taste.",
      ],
      [
        "pictures/coffee-bags-on-a-counter",
        "minimal warm",
        "The same label on two colours. Only one thing changes from one sort to the next.",
      ],
      [
        "pictures/three-tubes-of-hand-cream",
        "friendly minimal",
        "A family: equal shapes and equal type, told apart by colour alone.",
      ],
    ],
  },
  {
    name: "Colour palette",
    subject: "colour",
    roles: ["design"],
    pictures: [
      [
        "pictures/orange-heat-blue-edge",
        "vivid night",
        "A warm middle against a deep blue edge; the small share of red joins them.",
      ],
      ["orvel/grain", "vivid night", "Two lights on black with visible grain. Most of the area stays dark."],
      [
        "pictures/sage-fading-into-cream",
        "calm minimal",
        "Two quiet neighbours without a hard edge: a ground on which dark type can be read anywhere.",
      ],
      [
        "orvel/bauhaus",
        "geometric bold",
        "Red, blue and black on cream; the cream takes the largest share and keeps the rest apart.",
      ],
      [
        "pictures/quarter-circles-and-squares",
        "geometric warm",
        "Five colours, each of which touches all others. Equal tiles keep them in order.",
      ],
    ],
  },
  {
    name: "Business cards",
    subject: "stationery",
    roles: ["design", "presentation"],
    pictures: [
      [
        "orvel/cards",
        "minimal editorial",
        "Three cards, three grounds, one layout, fanned so that each shows what only it has.",
      ],
    ],
  },
  {
    name: "App screens",
    subject: "ui",
    roles: ["design", "presentation"],
    pictures: [
      [
        "orvel/weather",
        "minimal friendly",
        "One large number tells the story, the list lies on the second screen behind it. Both lean the same way.",
      ],
      [
        "pictures/two-phones-leaning-on-blocks",
        "minimal playful",
        "The same screen by day and by night; the phones stand on things instead of floating.",
      ],
      [
        "pictures/phone-with-evening-wallpaper",
        "minimal calm",
        "The set takes its lilac and yellow from the screen, so that the device belongs to the room.",
      ],
    ],
  },
  {
    name: "Icons",
    subject: "icon",
    roles: ["design"],
    pictures: [
      [
        "pictures/letter-in-its-envelope",
        "soft playful",
        "A known shape with one red dot: the dot is the message.",
      ],
      [
        "pictures/two-speech-bubbles",
        "soft playful",
        "Two of the same form in two colours; that they overlap makes a conversation.",
      ],
      [
        "pictures/closed-yellow-padlock",
        "soft bold",
        "Fat, rounded forms with one dark detail stay clear at any size.",
      ],
    ],
  },
  {
    name: "Illustration",
    subject: "illustration",
    roles: ["design"],
    pictures: [
      [
        "orvel/cat",
        "flat calm",
        "A dark shape before the light; the window frames it, and the rest is left out.",
      ],
      ["orvel/tulips", "flat warm", "Four colours without outlines. The sun ties the flowers together."],
      [
        "pictures/woman-with-a-red-bob",
        "flat calm",
        "The circle behind the head holds the portrait; face and ground share a tone.",
      ],
    ],
  },
];

/**
 * Has the same form as a tag that an administrator sends: the source is `human`, and the
 * confidence is null because no estimate stands behind a choice made by hand.
 */
const tag = (facet: TasteTag["facet"], slug: string): TasteTag => ({
  facet,
  slug,
  source: "human",
  confidence: null,
});

/** The same on every machine, so that citations stay right. */
const idOf = (file: string) => `ref-${createHash("sha256").update(file).digest("hex").slice(0, 10)}`;

/**
 * Builds the rows for `PLANT`. The type is partial because the kind and the status are missing
 * here: the SQL sets both to the same value for all seeds. The keys have to keep the names that
 * the SQL lists as columns.
 */
function listSeeds(): Partial<TasteItem & { seed: string }>[] {
  // Keyed by the full file path, the same form that `seed` takes below.
  const known = new Map(readSeedPictures().map((picture) => [picture.file, picture]));
  // The first poster, with the styles "swiss minimal", ends up with four tags: discipline
  // `poster`, attribute `design`, style `swiss` and style `minimal`. Styles are split at single
  // spaces, so a double space would make a tag with an empty slug.
  return FOLDERS.flatMap(({ name, subject, roles, pictures }) =>
    pictures.map(([short, styles, why]) => {
      // Replaces the first slash alone: "orvel/slowlight" becomes "orvel/pictures/slowlight.webp".
      // The id is a hash of this long path and `taste_seeds` remembers the path too, so a renamed
      // file counts as a new reference, with a new id, and is planted beside the old one.
      const seed = `${short.replace("/", "/pictures/")}.webp`;
      // Each file named in the folders needs a record among the seed pictures. Without one this
      // line throws, and as the rows are built before the query is sent, nothing at all is
      // planted.
      const { width, height, colors } = known.get(seed)!;
      return {
        id: idOf(seed),
        seed,
        width,
        height,
        why,
        measures: { palette: colors, file: seed.split("/").at(-1)!, folders: [name] },
        tags: [
          tag("discipline", subject),
          ...roles.map((role) => tag("attribute", role)),
          ...styles.split(" ").map((style) => tag("style", style)),
        ],
      };
    }),
  );
}

/**
 * `jsonb_to_recordset` finds values by key, and a key that is missing becomes null. The step
 * `fresh` records the paths and returns those that were not there before; the join lets only these
 * through to `taste_items`. A reference that was deleted still has its path recorded, yields no
 * row in `fresh`, and so does not come back. Since it is one statement, an error in the second
 * insert also undoes the first, and no path stays recorded for a run that failed. Seeds arrive
 * approved, so that searches find them at once.
 */
const PLANT = `
  with seeds as (
    select * from jsonb_to_recordset($1::text::jsonb) as seed
      (id text, seed text, width integer, height integer, why text, measures jsonb, tags jsonb)
  ), fresh as (
    insert into taste_seeds select seed from seeds on conflict do nothing returning name
  )
  insert into taste_items (id, kind, seed, width, height, measures, why, status, tags)
  select id, 'image', seed, width, height, measures, why, 'approved', tags from seeds
  join fresh on fresh.name = seeds.seed on conflict do nothing`;

/**
 * The run for each database, pending or finished. Several databases in one process are planted
 * independently, and the weak keys let a database that is no longer used be collected.
 */
const plantings = new WeakMap<Database, Promise<unknown>>();
/** Brings the references along with which the library begins. Each comes once: what somebody removes stays away. */
export function plantTaste(db: Database): Promise<unknown> {
  let planting = plantings.get(db);
  if (!planting) {
    // A finished promise stays in the map, so the statement is sent once per process and database
    // unless it fails. After a restart it runs again and finds its paths recorded.
    planting = db.query(PLANT, [JSON.stringify(listSeeds())]);
    // Stored without waiting for the result, so that callers who come while the query runs get the
    // same promise and send no second one.
    plantings.set(db, planting);
    // Forgets a failed run, so that the next call tries again. This handler hangs on a promise of
    // its own: whoever awaits the returned one still gets the error.
    planting.catch(() => plantings.delete(db));
  }
  return planting;
}
