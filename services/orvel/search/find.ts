import type { Database } from "../../db";
import { ON_WALL } from "../media/audience";
import { MEDIA, MEDIA_COLUMNS, type MediaRow } from "../media/record";
import { isStrongColor, shadesLike } from "./colors";
import { beginningOf, readTerms, type Term } from "./terms";
import { HOST, mendWord, nearestShades, readVocabulary } from "./vocabulary";

export interface Wish {
  /** Normalised. */
  query: string;
  /** "#rrggbb" */
  color: string | null;
  type: "image" | "video" | null;
  source: string | null;
  owner: string | null;
}

/** So many pictures make a wall: only a search that finds fewer goes on to those that fit less well. */
const ENOUGH = 12;
/** The more pictures there are, the nearer must be what counts as the same colour. */
const MOST_LIKE = 600;
const MOST_NAMED = 200;

/** What a search is about, as the database is told in $1. */
interface Asked {
  terms: readonly (Omit<Term, "shades"> & { place: number; shades: readonly string[] })[];
  /** Whose name was searched for. */
  owners: readonly string[];
  /** What looks like the colour, and how much. */
  near: readonly { shade: string; fit: number }[];
  /** How much less each further colour of a picture counts. */
  fading: number;
}

/**
 * Pictures by the things that they have in common with the search; the rarest of these say the most. Each way to find
 * them costs a look at many, so only those that are needed stand here.
 */
const byWords = ({ terms, owners }: Asked) => `
  terms as materialized (
    select place, to_tsquery('orvel', exact) as exact, to_tsquery('orvel', alike) as alike,
      array(select jsonb_array_elements_text(shades)) as shades
    from jsonb_to_recordset($1::text::jsonb -> 'terms') as term (place integer, exact text, alike text, shades jsonb)
  ), found as (
    select id, place, greatest(
      ts_rank('{0.1, 0.3, 0.6, 1}', words, exact),
      -- Other words for the same count less. Their rank is shared out among them, so it is gathered again.
      least(0.4, ts_rank('{0.1, 0.2, 0.3, 1}', words, alike) * (numnode(alike) + 1) / 4)
    ) as fit
    from terms join listed on words @@ alike
    ${
      terms.some(({ shades }) => shades.length > 0)
        ? `union all select id, place, 0.15 from terms join listed on listed.shades && terms.shades
           where listed.shades[1:2] && terms.shades`
        : ""
    }
    ${
      owners.length > 0
        ? `union all select id, place, 1 from terms, listed
           where owner_id in (select jsonb_array_elements_text($1::text::jsonb -> 'owners')::uuid)`
        : ""
    }
  ), best as (
    select id, place, max(fit) as fit from found group by id, place
  ), rare as (
    -- The last word is mostly the thing, and those before it say which.
    select place, 1 / (1 + floor(2 * log(count(*))) / 2) * case when place = max(place) over () then 1.5 else 1 end
      as weight
    from best group by place
  ), hits as (
    select id, count(*) as hits, sum(fit * weight) as fit from best join rare using (place) group by id
  ), ranked as (
    select *, rank() over (order by hits desc) - 1 as better from hits
  ), by_words as (
    select id, 100000 * hits + round(10000 * fit) as score from ranked where better < ${ENOUGH}
  )`;

/** By the colour that comes closest, out of all pictures or of those that the words have found. */
const byColor = (hasWords: boolean) => `
  near as materialized (
    select shade, fit from jsonb_to_recordset($1::text::jsonb -> 'near') as near (shade text, fit real)
  ), by_color as (
    select id, round(10000 * max(fit / (1 + ($1::text::jsonb ->> 'fading')::real * (place - 1)))) as score
    from listed ${hasWords ? "join by_words using (id)" : ""},
      unnest(shades) with ordinality as own (shade, place) join near using (shade)
    where shades && array(select shade from near) group by id
  )`;

/** What can't be found at all is taken for the beginning of a word, or for one with a wrong letter. */
async function mendTerms(
  db: Database,
  terms: readonly Term[],
): Promise<{ terms: Term[]; query: string | null }> {
  const lost = await db.query<{ place: number }>(
    `select place::integer from jsonb_array_elements_text($1::text::jsonb) with ordinality as term (alike, place)
     where not exists (select from ${ON_WALL} where words @@ to_tsquery('orvel', alike))`,
    [JSON.stringify(terms.map(({ alike }) => alike))],
  );
  const places = new Set(lost.map(({ place }) => place - 1));
  const isLost = (at: number) => places.has(at) && !terms[at]!.shades;
  if (!terms.some((_, at) => isLost(at))) return { terms: [...terms], query: null };
  const vocabulary = await readVocabulary(db);
  let isMended = false;
  const mended = terms.flatMap((term, at) => {
    if (!isLost(at)) return term;
    if ([...vocabulary.words.keys()].some((word) => word.startsWith(term.text)))
      return beginningOf(term.text);
    const word = mendWord(term.text, vocabulary);
    if (!word) return term;
    isMended = true;
    return readTerms(word);
  });
  return { terms: mended, query: isMended ? mended.map(({ text }) => text).join(" ") : null };
}

export interface Found {
  rows: (MediaRow & { score: number })[];
  /** What was searched for in place of words that nothing has. */
  corrected: string | null;
}

/** Pictures that fit, the best first, from behind a place on. */
export async function searchMedia(
  db: Database,
  wish: Wish,
  { begun, after, limit }: { begun: Date; after: { score: number; id: string } | null; limit: number },
): Promise<Found> {
  const { query, color, type, source, owner } = wish;
  const vocabulary = await readVocabulary(db);
  const owners = vocabulary.owners.filter(({ names }) => names.includes(query)).map(({ id }) => id);
  const read = readTerms(query);
  const mended = owners.length > 0 ? { terms: read, query: null } : await mendTerms(db, read);
  const asked: Asked = {
    terms: mended.terms.map((term, place) => ({
      ...term,
      place,
      shades: nearestShades(term.shades, vocabulary, MOST_NAMED).map(({ shade }) => shade),
    })),
    owners,
    near: color ? nearestShades(shadesLike([color]), vocabulary, query ? Infinity : MOST_LIKE) : [],
    fading: color && isStrongColor(color) ? 0.1 : 0.8,
  };
  const last = after ?? { score: 2 ** 31 - 1, id: "ffffffff-ffff-ffff-ffff-ffffffffffff" };
  const values: unknown[] = [JSON.stringify(asked), begun, last.score, last.id, limit];
  const filters = Object.entries({ kind: type, [HOST]: source, owner_id: owner }).flatMap(
    ([column, value]) => (value ? `and ${column} = $${values.push(value)}` : []),
  );
  const scores =
    query && color
      ? "select id, by_words.score + by_color.score as score from by_words join by_color using (id)"
      : `select id, score from ${query ? "by_words" : "by_color"}`;
  const rows = await db.query<MediaRow & { score: number }>(
    `with listed as not materialized (
       select * from ${ON_WALL} where created_at <= $2 ${filters.join(" ")}
     ), ${[query && byWords(asked), color && byColor(!!query)].filter(Boolean).join()},
     page as (
       select id, score::integer from (${scores}) as fitting where (score, id) < ($3, $4::uuid)
       order by score desc, id desc limit $5
     )
     select ${MEDIA_COLUMNS}, score from page join (${MEDIA}) on media.id = page.id
     order by score desc, media.id desc`,
    values,
  );
  return { rows, corrected: mended.query };
}
