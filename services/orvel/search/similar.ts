/*
 * Ranks pictures on the wall by their likeness to a given look. The database first picks those
 * that share a shade or a tag, then their blurhashes are compared here point by point, and a
 * second query fetches full rows for the nearest. termsOf reads words from those rows, so it
 * relies on their order.
 */
import type { SimilarMode } from "@contracts/orvel-search";
import type { Database } from "../../db";
import { colorWord } from "../../stock/color-words";
import { ON_WALL } from "../media/audience";
import { readBlurhash } from "../media/blurhash";
import { MEDIA, MEDIA_COLUMNS, type MediaRow } from "../media/record";
import { type Seen, seenOfLight, shadesLike } from "./colors";

/** What a picture looks like from afar. */
export interface Look {
  /**
   * The order matters: the first three choose what is compared, and the first two become words.
   */
  colors: readonly string[];
  blurhash: string;
}

/** So many points each way tell what is where. */
const POINTS = 6;
const COMPARED_COLORS = 3;
const MOST_COMPARED = 5000;

function pointsOf(blurhash: string): Seen[] {
  const { across, down, waves } = readBlurhash(blurhash);
  // Takes the middle of each cell, row by row: at 7 is column 1, row 1, so both places are 1.5 of
  // 6, or a quarter of π.
  return Array.from({ length: POINTS * POINTS }, (_, at) => {
    const [x, y] = [(at % POINTS) + 0.5, Math.floor(at / POINTS) + 0.5].map(
      (place) => (Math.PI * place) / POINTS,
    );
    const light: [number, number, number] = [0, 0, 0];
    for (let j = 0; j < down; j++) {
      for (let i = 0; i < across; i++) {
        const height = Math.cos(i * x!) * Math.cos(j * y!);
        for (let channel = 0; channel < 3; channel++)
          light[channel]! += waves[j * across + i]![channel]! * height;
      }
    }
    // The waves can add up to less than zero, which no light can be, so such sums are cut to 0.
    return seenOfLight(light.map((value) => Math.max(0, value)) as [number, number, number]);
  });
}

/**
 * The mean over all points; both lists need the same length, which pointsOf gives whatever the
 * blurhash.
 */
const distance = (a: readonly Seen[], b: readonly Seen[]) =>
  a.reduce((sum, one, at) => sum + Math.hypot(...one.map((value, part) => value - b[at]![part]!)), 0) /
  a.length;

/** How much nearer a thing that both pictures show brings them. */
const TAG_NEARNESS: Record<SimilarMode, number> = { image: 0, text: 1, blend: 0.03 };

/** Pictures with like colours in like places, or with the same things on them; the nearest first. */
export async function findSimilar(
  db: Database,
  { colors, blurhash }: Look,
  {
    tags = [],
    except = null,
    mode,
    limit,
  }: { tags?: string[]; except?: string | null; mode: SimilarMode; limit: number },
): Promise<MediaRow[]> {
  // In “image” mode the tags are left empty, so shades alone choose. Ordering by id makes the cut
  // at 5000 repeatable.
  const others = await db.query<{ id: string; blurhash: string; common: number }>(
    `select id, blurhash, cardinality(array(select unnest(tags) intersect select unnest($2::text[]))) as common
     from ${ON_WALL} where kind = 'image' and id is distinct from $3
       and (shades && $1::text[] or tags && $2::text[]) order by id limit ${MOST_COMPARED}`,
    [Object.keys(shadesLike(colors.slice(0, COMPARED_COLORS))), mode === "image" ? [] : tags, except],
  );
  const own = pointsOf(blurhash);
  const nearest = others
    .map((other) => ({
      id: other.id,
      far: distance(own, pointsOf(other.blurhash)) - TAG_NEARNESS[mode] * other.common,
    }))
    .sort((a, b) => a.far - b.far)
    .slice(0, limit);
  // A join keeps no order of its own, so each id brings its place along.
  return db.query<MediaRow>(
    `select ${MEDIA_COLUMNS} from unnest($1::uuid[]) with ordinality as near (near_id, place)
     join (${MEDIA}) on media.id = near_id order by place`,
    [nearest.map(({ id }) => id)],
  );
}

const READ_PICTURES = 12;
const MOST_TERMS = 8;

/** What a picture may show: its colours, and what those that look like it have in common. */
export function termsOf({ colors }: Look, similar: readonly MediaRow[]): string[] {
  const counts = new Map<string, number>();
  for (const tag of similar.slice(0, READ_PICTURES).flatMap(({ tags }) => tags)) {
    counts.set(tag, (counts.get(tag) ?? 0) + 1);
  }
  // A tag counted just once says nothing in common and is dropped; equal counts keep the order in
  // which they were met, nearest picture first.
  const common = [...counts].filter(([, count]) => count > 1).sort((a, b) => b[1] - a[1]);
  const seen = colors.slice(0, 2).map(colorWord);
  return [...new Set([...seen, ...common.map(([tag]) => tag)])].slice(0, MOST_TERMS);
}
