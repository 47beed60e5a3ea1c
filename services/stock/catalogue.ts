import { STOCK_CATEGORIES, type StockRow } from "@contracts/stock";
import type { Database } from "../db";
import { readBook } from "./book";
import { colorWord } from "./color-words";

/** What people also call the shapes. */
const SHAPE_WORDS = {
  portrait: "upright vertical tall",
  square: "square",
  landscape: "wide horizontal panorama",
};
/** Colours that cover little of a picture say nothing about its look. */
const SEEN_COLORS = 3;

const FILL = `
  insert into images
    (id, name, title, category, aspect_ratio, width, height, tags, color_tags, dominant_colors, words)
  select id, name, title, array(select jsonb_array_elements_text(category)), shape, width, height,
    array(select jsonb_array_elements_text(tags)), array(select jsonb_array_elements_text(color_tags)), colors,
    setweight(to_tsvector('english', title), 'A') || setweight(to_tsvector('english', tags::text), 'B')
      || setweight(to_tsvector('english', category::text || ' ' || color_tags::text || ' ' || shape_words), 'C')
  from jsonb_to_recordset($1::text::jsonb) as picture (id integer, name text, title text, category jsonb,
    shape text, shape_words text, width integer, height integer, tags jsonb, color_tags jsonb, colors jsonb)
  order by id
  on conflict (id) do update set (name, title, category, aspect_ratio, width, height, tags, color_tags,
    dominant_colors, words, status) = (excluded.name, excluded.title, excluded.category, excluded.aspect_ratio,
    excluded.width, excluded.height, excluded.tags, excluded.color_tags, excluded.dominant_colors, excluded.words,
    'live')`;

async function fill(db: Database): Promise<void> {
  const rows = readBook().map(({ category, ...picture }) => ({
    ...picture,
    category: STOCK_CATEGORIES.find(({ id }) => id === category)?.dbNames ?? [],
    shape_words: SHAPE_WORDS[picture.shape],
    color_tags: [...new Set(picture.colors.slice(0, SEEN_COLORS).map(colorWord))],
  }));
  await db.transaction(async ({ query }) => {
    await query(FILL, [JSON.stringify(rows)]);
    // Boards may still hold what the stock no longer has.
    await query(
      `update images set status = 'gone'
       where id not in (select jsonb_array_elements_text($1::text::jsonb)::integer)`,
      [JSON.stringify(rows.map(({ id }) => id))],
    );
  });
}

const filled = new WeakMap<Database, Promise<void>>();
/** Brings the table of pictures up to what this program's stock holds, once. */
export function openCatalogue(db: Database): Promise<void> {
  let filling = filled.get(db);
  if (!filling) {
    filling = fill(db);
    filled.set(db, filling);
    filling.catch(() => filled.delete(db));
  }
  return filling;
}

/** What pages learn of a picture. */
export const STOCK_IMAGE_COLUMNS = [
  "id",
  "title",
  "category",
  "aspect_ratio",
  "color_tags",
  "dominant_colors",
  "width",
  "height",
]
  .map((column) => `images.${column}`)
  .join();

export type PictureRow = Omit<StockRow, "migrated_micro_url" | "migrated_thumbnail_url">;

export interface Listing<Row = PictureRow> {
  rows: Row[];
  /** Of all pages together. */
  total: number;
}

interface Paging {
  page: number;
  pageSize: number;
  aspectRatio?: string | null | undefined;
}

/** Takes the count, which a query gives in each row, out of them. */
export function listingOf(found: (PictureRow & { total: number })[]): Listing {
  return { rows: found.map(({ total: _, ...row }) => row), total: found[0]?.total ?? 0 };
}

/** Pictures of these categories, or of all, in an order that the seed alone decides; without one the newest first. */
export async function listPictures(
  db: Database,
  {
    page,
    pageSize,
    aspectRatio,
    dbNames,
    seed,
  }: Paging & { dbNames?: readonly string[]; seed?: string | null },
): Promise<Listing> {
  await openCatalogue(db);
  return listingOf(
    await db.query(
      `select ${STOCK_IMAGE_COLUMNS}, count(*) over () as total from images
       where status = 'live' and ($1::text is null or aspect_ratio = $1)
         and ($2::text is null or category && array(select jsonb_array_elements_text($2::text::jsonb)))
       order by case when $3::text is null then '' else md5($3 || ':' || id) end, created_at desc, id
       limit $4 offset $5`,
      [
        aspectRatio ?? null,
        dbNames?.length ? JSON.stringify(dbNames) : null,
        seed ?? null,
        pageSize,
        page * pageSize,
      ],
    ),
  );
}

/** So many pictures make a wall: only a search that finds fewer goes on to those that fit less well. */
const ENOUGH = 12;

/** What is seen comes first in "coffee being poured, warm light, close", so each further phrase weighs less. */
const NEXT_PHRASE_WEIGHS = 0.4;
/** What only the colours, the category or the shape say is true of many pictures. */
const LOOK_WEIGHS = 0.25;

/** Pictures that the most of the words speak of, best first. */
export async function searchPictures(
  db: Database,
  {
    query,
    page,
    pageSize,
    aspectRatio,
    dbNames,
  }: Paging & { query: string; dbNames?: readonly string[] | undefined },
): Promise<Listing> {
  await openCatalogue(db);
  const words = query
    .split(/[,;]+/)
    .map((phrase) => phrase.split(/\s+/).filter(Boolean))
    .filter((phrase) => phrase.length)
    .flatMap((phrase, index) =>
      phrase.map((word) => ({ word, weight: (NEXT_PHRASE_WEIGHS ** index).toFixed(6) })),
    )
    .slice(0, 20);
  return listingOf(
    await db.query(
      `with asked as (
         select plainto_tsquery('english', asked.word) as word, max(weight) as weight
         from jsonb_to_recordset($1::text::jsonb) as asked(word text, weight numeric) group by 1
       ), found as (
         select id, sum(ts_rank(words, word)) as rank,
           sum(weight * case when ts_filter(words, '{a,b}') @@ word then 1 else ${LOOK_WEIGHS} end) as hits
         from images join asked on words @@ word
         where status = 'live' and ($2::text is null or aspect_ratio = $2)
           and ($3::text is null or category && array(select jsonb_array_elements_text($3::text::jsonb)))
         group by id
       ), ranked as (
         select *, rank() over (order by hits desc) - 1 as better from found
       )
       select ${STOCK_IMAGE_COLUMNS}, count(*) over () as total from ranked join images on images.id = ranked.id
       where better < ${ENOUGH} order by hits desc, rank desc, images.id limit $4 offset $5`,
      [
        JSON.stringify(words),
        aspectRatio ?? null,
        dbNames?.length ? JSON.stringify(dbNames) : null,
        pageSize,
        page * pageSize,
      ],
    ),
  );
}

/** Pictures in the order of their ids; what the stock no longer has is left out. */
export async function findPictures(db: Database, ids: readonly number[]): Promise<PictureRow[]> {
  await openCatalogue(db);
  return db.query(
    `select ${STOCK_IMAGE_COLUMNS} from jsonb_array_elements_text($1::text::jsonb) with ordinality as wanted (id, place)
     join images on images.id = wanted.id::integer where status = 'live' order by place`,
    [JSON.stringify(ids)],
  );
}

/** Pictures with the same things, colours and mood. */
export async function findRelated(db: Database, id: number, limit: number): Promise<PictureRow[]> {
  await openCatalogue(db);
  const common = (column: string) =>
    `cardinality(array(select unnest(images.${column}) intersect select unnest(shown.${column})))`;
  return db.query(
    `select ${STOCK_IMAGE_COLUMNS} from images,
       (select id, tags, color_tags, category, aspect_ratio from images where id = $1) as shown
     where status = 'live' and images.id <> shown.id
     order by 3 * ${common("tags")} + ${common("color_tags")} + 2 * (images.category && shown.category)::integer desc,
       images.aspect_ratio = shown.aspect_ratio desc, images.id
     limit $2`,
    [id, limit],
  );
}

type Rgb = readonly [number, number, number];

/** Each further colour of a picture covers less of it, so it has to come closer. */
const PLACE_DISTANCE = 12;

/** Pictures that hold a colour, the nearest first. */
export async function findByColor(
  db: Database,
  [r, g, b]: Rgb,
  {
    threshold,
    limit,
    ...filter
  }: { threshold: number; limit: number } & Pick<Paging, "aspectRatio"> & {
      dbNames?: readonly string[] | undefined;
    },
): Promise<PictureRow[]> {
  const { rows } = await listPictures(db, { page: 0, pageSize: 10_000, ...filter });
  const distance = (color: string, place: number) => {
    const value = Number.parseInt(color.slice(1), 16);
    return (
      Math.hypot((value >> 16) - r, ((value >> 8) & 255) - g, (value & 255) - b) + place * PLACE_DISTANCE
    );
  };
  return rows
    .map((row) => ({ row, distance: Math.min(...(row.dominant_colors as string[]).map(distance)) }))
    .filter((found) => found.distance <= threshold)
    .sort((a, b) => a.distance - b.distance)
    .slice(0, limit)
    .map(({ row }) => row);
}
