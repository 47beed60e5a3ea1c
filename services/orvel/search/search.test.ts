/*
 * Tries the search routes against one running service, signed in as one person, from typed words
 * and colours to pages, filters and pictures sent in. The tests share that service and its
 * pictures, so the renamed titles and the forty copies are put back or deleted before their tests
 * end. One test calls searchMedia itself, and therefore has to normalise the words first, as it
 * goes past the route.
 */
import { normalizeSearchQuery } from "@contracts/orvel";
import { COLOR_NAMES } from "@contracts/orvel-colors";
import { SEARCH_KEYWORDS } from "@contracts/orvel-keywords";
import { SEARCH_SYNONYMS } from "@contracts/orvel-words";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../../testing";
import { enterOrvel, type OrvelPerson } from "../testing";
import { searchMedia } from "./find";

let velk: TestService;
let ada: OrvelPerson;
beforeAll(async () => {
  velk = await startTestService();
  ada = await enterOrvel(velk, "ada@example.com");
});
afterAll(() => velk.close());

const search = (parts: Record<string, string>) => ada.ask(`GET search?${new URLSearchParams(parts)}`);
const titlesOf = ({ items }: { items: { title: string }[] }) => items.map(({ title }) => title);

it.each([
  ["orange chair", "Reading chair, late sun"],
  ["beach from above", "Parasols on the beach, from above"],
  ["cocktail glasses", "Two coupes at sunset"],
  ["monochrome architecture", "Stairwell, looking down"],
  ["hot air balloons", "Balloons at first light"],
  // A wrong letter, and a word that isn't finished.
  ["outer spoce", "Two planets, one ring"],
  ["potrait illustration", "Girl with one earring"],
  ["lightho", "Lighthouse on the last rock"],
])("shows what is meant by “%s” first", async (q, title) => {
  // Being among the first six is enough; the place within them isn't checked.
  expect(titlesOf(await search({ q, limit: "6" }))).toContain(title);
});

it.each([
  ["O’Brien’s pub", "o'brien's", "OBRIENS", "o brien"],
  ["Zürich im Café", "zurich", "zürich", "cafe"],
  ["L'été à Łódź", "ete", "été", "lodz", "l'ete"],
  ["Colourful grey ñandú.jpg", "colourful", "gray ñandú", "nandu"],
])("finds “%s” however its words are typed", async (title, ...typed) => {
  const { db } = await velk.service.awake;
  const before = "Balloons at first light";
  // Lends the title to a picture that is already there, so that each spelling is tried against the
  // stored words.
  await db.query("update orvel_media set title = $1 where title = $2", [title, before]);
  const found = await Promise.all(typed.map(async (q) => titlesOf(await search({ q })).includes(title)));
  // The old title returns before the check, so that a spelling that finds nothing doesn't leave
  // the new title to later tests.
  await db.query("update orvel_media set title = $1 where title = $2", [before, title]);
  // Compares the spellings that failed with an empty list, so that a failure names them.
  expect(typed.filter((_, at) => !found[at])).toEqual([]);
});

it("finds something for everything that it suggests", async () => {
  // A set, because keywords, synonyms, colours and suggestions overlap and each needs just one
  // search.
  const offered = new Set([
    ...SEARCH_KEYWORDS.flatMap(({ label, related }) => [label, ...related]),
    // All words of a line find the same.
    ...SEARCH_SYNONYMS.map(([first]) => first!),
    ...COLOR_NAMES,
  ]);
  for (const q of ["pa", "ki", "lamp", "clay", "nort"]) {
    const { suggestions } = await ada.ask(`GET search/suggest?q=${q}`);
    expect(suggestions.length).toBeGreaterThan(0);
    for (const { value } of suggestions) offered.add(value);
  }
  const lost: string[] = [];
  const { db } = await velk.service.awake;
  const whole = { color: null, type: null, source: null, owner: null };
  for (const q of offered) {
    // Hundreds of requests would take five times as long.
    const wish = { query: normalizeSearchQuery(q), ...whole };
    const { rows, corrected } = await searchMedia(db, wish, { begun: new Date(), after: null, limit: 1 });
    // Results that come only after a correction count as lost, too: what is offered has to find
    // something as it stands.
    if (rows.length === 0 || corrected) lost.push(q);
  }
  expect(lost).toEqual([]);
});

it("tells a search back as it was compared, and what it was mended to", async () => {
  // The original in the correction is the normalised “jewelery”, not the capitalised word that was
  // sent, and the colour comes back in lower case with its “#”.
  expect(await search({ q: "Jewelery", color: "FFD700", limit: "1" })).toMatchObject({
    query: "jewelery",
    color: "#ffd700",
    correction: { correctedQuery: "jewelry", originalQuery: "jewelery" },
  });
  // Nothing of these characters is left after normalising, so the query is empty and, with no
  // colour either, the route answers before it searches.
  expect(await search({ q: "日本" })).toMatchObject({
    query: "",
    items: [],
    hasMore: false,
    nextCursor: null,
  });
  expect((await search({ q: "chair", color: "reddish" })).status).toBe(400);
  // No word of ours, though programs know it.
  expect(await search({ q: "constructor", limit: "1" })).toMatchObject({ status: 200, query: "constructor" });
});

it("finds a small strong colour, and dull tones of a bright one, but no other hue", async () => {
  const knot = await search({ color: "c81e1e", limit: "12" });
  expect(titlesOf(knot)).toContain("Red knot");
  const violet = await search({ color: "a855f7" });
  expect(violet.items.length).toBeGreaterThan(5);
  expect(titlesOf(violet)).not.toContain("Red knot");
  // Here the place counts: word and colour together must bring this chair to the top.
  expect(titlesOf(await search({ q: "chair", color: "2563eb" }))[0]).toBe("Blue armchair in late sun");
});

it("tells long results in pages that stay as they were, whatever comes meanwhile", async () => {
  const page = (cursor?: string) => search({ q: "blue sky", limit: "20", ...(cursor && { cursor }) });
  const first = await page();
  const second = await page(first.nextCursor);
  const { db } = await velk.service.awake;
  // These copies carry both searched words but are added after the time in the first cursor, so
  // the second page must not shift by them.
  await db.run(`insert into orvel_media (id, owner_id, kind, title, width, height, colors, color_words, blurhash, tags)
    select gen_random_uuid(), owner_id, kind, 'New', 1, 1, colors, '{}', blurhash, '{blue,sky}' from orvel_media limit 40`);
  expect(await page(first.nextCursor)).toEqual(second);
  const seen = [...first.items, ...second.items];
  // Follows the cursors until one is null, which is how the last page is told.
  for (let next = second.nextCursor; next; ) {
    const { items, nextCursor } = await page(next);
    seen.push(...items);
    next = nextCursor;
  }
  // A picture told on two pages would make the set smaller than the list.
  expect(new Set(seen.map(({ id }) => id)).size).toBe(seen.length);
  expect(seen.some(({ title }) => title === "New")).toBe(false);
  // Without a cursor the search takes a new time, so the copies may now appear.
  expect(titlesOf(await page())).toContain("New");
  await db.run("delete from orvel_media where title = 'New'");
});

it("narrows down by kind, site and person, and finds a person's pictures by the name", async () => {
  const { items } = await search({ q: "Half Moon", limit: "120" });
  const { ownerId } = items[0];
  expect(items[0].ownerDisplayName).toBe("Half Moon");
  const own = await search({ q: "shadow", owner: ownerId });
  expect(own.items.length).toBeGreaterThan(0);
  expect(own.items.every((item: { ownerId: string }) => item.ownerId === ownerId)).toBe(true);
  const { db } = await velk.service.awake;
  await db.query(
    "update orvel_media set source_url = 'https://www.Museum.example/a?b' where title = 'Three vessels, noon'",
  );
  // The site is asked for once as a filter beside a word, and once as plain words without a
  // filter.
  const parts: Record<string, string>[] = [{ q: "vase", source: "museum.example" }, { q: "museum example" }];
  for (const one of parts) {
    expect(titlesOf(await search(one))).toEqual(["Three vessels, noon"]);
  }
  expect((await search({ q: "vase", type: "video" })).items).toEqual([]);
});

it("tells nothing of pictures that only some people see", async () => {
  const { db } = await velk.service.awake;
  // The copy is tagged with the very word that is searched for, and its last value makes it
  // private.
  await db.run(`insert into orvel_media
      (id, owner_id, kind, title, width, height, colors, color_words, blurhash, tags, is_private)
    select gen_random_uuid(), owner_id, kind, 'Zeppelin', 1, 1, colors, '{}', blurhash, '{zeppelin}', true
    from orvel_media limit 1`);
  expect((await search({ q: "zeppelin" })).items).toEqual([]);
});

it("finds what has like colours in like places for a picture of one's own", async () => {
  const { items } = await search({ q: "last light on open water", limit: "1" });
  const answer = await velk.ask(`GET ${items[0].src}?variant=thumb&width=320`, { headers: ada.headers });
  const form = new FormData();
  form.set("image", new Blob([await answer.arrayBuffer()]), "mine.webp");
  // A Response writes the form as bytes and names the boundary between its parts in the content
  // type; both have to come from the same one, or the form can't be read.
  const sent = new Response(form);
  const found = await velk.askJson("POST /orvel/api/search/image", {
    bytes: new Uint8Array(await sent.arrayBuffer()),
    headers: { ...ada.headers, "Content-Type": sent.headers.get("content-type")! },
  });
  expect(titlesOf(found)[0]).toBe("Last light on open water");
  expect(found.query.length).toBeGreaterThan(1);
  const similar = await ada.ask(`GET media/${items[0].id}/similar`);
  // The picture sent in finds its original first, while the list for the original leaves that out,
  // so places 1 to 3 here match places 2 to 4 there.
  expect(titlesOf(similar).slice(0, 3)).toEqual(titlesOf(found).slice(1, 4));
});
