/*
 * Plants boards for a fixed set of handles and fills them with pictures chosen by their tags. Each
 * board first claims a name in `orvel_seeds`, and only a fresh claim leads on to the board and
 * then its saves. The saves are selected from the new board's row, so where no board came about,
 * none are written.
 */
import { randomUUID } from "node:crypto";
import type { Queries } from "../../db";
import { slugOf } from "./record";

/** What the invented people keep: boards with the words of the pictures on them. */
const BOARDS: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>> = {
  halfmoon: {
    "Quiet tables": ["vase", "ceramics", "still life", "craft"],
    "Good mornings": ["breakfast", "coffee", "morning"],
  },
  tallpines: {
    "Houses with a view": ["architecture", "window", "home", "windows"],
    "Far from the road": ["forest", "mountains", "mist"],
  },
  kiln_and_co: {
    "Made by hand": ["clay", "craft", "ceramics", "wood"],
    "Colours that hold": ["orange", "beige", "retro"],
  },
  northlight: {
    "Boxes and bottles": ["packaging", "bottle", "cosmetics"],
    "Light on things": ["shadow", "lamp", "glow", "reflection"],
  },
  slow_objects: {
    "Objects with one idea": ["product", "toy", "chair", "technology"],
    "On the shelf": ["glass", "vase", "lamp"],
  },
  farfield: {
    Horizons: ["sea", "ocean", "sunset", "mist"],
    "From the air": ["aerial", "above", "clouds"],
    "Small houses": ["house", "cabin", "farm", "snow"],
  },
  orange_hours: {
    "Long summer": ["summer", "beach", "pool", "holiday"],
    "Something sweet": ["fruit", "sweet", "food"],
  },
  nightshift: {
    "After ten": ["night", "lights", "moon"],
    "City on": ["city", "street", "road"],
  },
  papercut: {
    "Cut and layered": ["paper", "layers", "folds"],
    Patterns: ["pattern", "lines", "fabric"],
  },
  setinlead: {
    "Posters that breathe": ["poster", "typography", "print"],
    "Letters only": ["typography", "graphic"],
  },
};
/**
 * A ceiling only: a board gets fewer when fewer pictures carry one of its tags.
 */
const MOST_SAVES = 60;

/** Makes each of them once: what somebody deletes stays away. */
export async function plantBoards({ query }: Queries): Promise<void> {
  for (const [handle, boards] of Object.entries(BOARDS)) {
    // Places count from 0 for each handle in the order written above: "Quiet tables" gets 0, "Good
    // mornings" 1.
    for (const [place, [name, tags]] of Object.entries(boards).entries()) {
      const [isNew] = await query(
        "insert into orvel_seeds values ($1) on conflict do nothing returning name",
        [`board ${handle} ${name}`],
      );
      // No returned row means that the name was claimed before. The claim is made of handle and
      // board name, so renaming a board above plants it as a new one.
      if (!isNew) continue;
      const id = randomUUID();
      // Inserts nothing if the handle has no account or the board clashes with one that exists.
      await query(
        `insert into orvel_boards (id, owner_id, slug, name, name_key, visibility, place)
         select $1, user_id, $3, $4, lower($4), 'public', $5 from account_handles where handle = $2
         on conflict do nothing`,
        [id, handle, slugOf(name), name, place],
      );
      // One shared tag is enough. Hashing the board's name with the picture's seed gives a mixed
      // order that is the same on every run but differs between boards.
      await query(
        `insert into orvel_saves (board_id, media_id, saver_id)
         select board.id, media.id, board.owner_id from orvel_boards board, orvel_media media
         where board.id = $1 and media.tags && $2::text[] order by md5($3 || media.seed) limit ${MOST_SAVES}`,
        [id, tags, name],
      );
    }
  }
}
