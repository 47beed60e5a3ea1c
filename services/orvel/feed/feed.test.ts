/*
 * Tries the feed through its routes, with changes made directly in the database where no route
 * would do. All tests share one service and its pictures, so each enters people of its own, and
 * what one test leaves behind the others can meet. The helpers read a page, list its cards' ids,
 * make boards and save to them.
 */
import { randomUUID } from "node:crypto";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../../testing";
import { enterOrvel, type OrvelPerson } from "../testing";

let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

// biome-ignore lint/suspicious/noExplicitAny: the answer is what is tried.
type Told = any;
const cardsOf = (page: Told): string[] => page.items.map(({ targetId }: Told) => targetId);
/**
 * Without a cursor this asks for a new feed, and more is ignored. The cursor is encoded because it
 * contains bars.
 */
const read = ({ ask }: OrvelPerson, cursor?: string | null, more = ""): Promise<Told> =>
  ask(`GET social-feed?limit=24${cursor ? `&cursor=${encodeURIComponent(cursor)}${more}` : ""}`);
const about = ({ placement }: Told) => ({ feedEvent: { placement } });

/**
 * A random name, so that one person can have several boards made here.
 */
async function makeBoard({ ask }: OrvelPerson, visibility = "public") {
  const { board } = await ask("POST boards", { operationId: randomUUID(), name: randomUUID(), visibility });
  return board.id as string;
}
const save = ({ ask }: OrvelPerson, mediaIds: string[], boardId: string) =>
  ask("POST saves", { mediaIds, boardId, action: "save" });

it("shows everything once, in pages that stay as they were", async () => {
  const ada = await enterOrvel(velk, "ada@example.com");
  // The pictures are put there when somebody first looks, and the update below needs some to be
  // there.
  await read(ada);
  const { db } = await velk.service.awake;
  await db.run(
    "update orvel_media set is_private = true where id = (select min(id::text)::uuid from orvel_media)",
  );
  // A new feed, made after one picture became private.
  const first = await read(ada);
  expect(first.items).toHaveLength(24);
  expect(first.followingCount).toBe(0);
  expect(first.suggestedUsers.length).toBeGreaterThan(3);
  const seen = [...cardsOf(first)];
  // Goes on to the last page. As seen starts with the first 24 cards, its next 24 must be the
  // second page.
  let page = first;
  while (page.hasMore) {
    page = await read(ada, page.nextCursor);
    seen.push(...cardsOf(page));
  }
  const [second, again] = [await read(ada, first.nextCursor), await read(ada, first.nextCursor)];
  expect(again).toEqual(second);
  expect(cardsOf(second)).toEqual(seen.slice(24, 48));
  const all = await db.query("select from orvel_media where not is_private");
  // The first number shows that nothing is missing or extra, the second that nothing came twice.
  expect([seen.length, new Set(seen).size]).toEqual([all.length, all.length]);
  const bo = await enterOrvel(velk, "bo@example.com");
  // A cursor belongs to one person's feed. For somebody else it counts as expired, which is an
  // answer and not an error.
  expect(await read(bo, first.nextCursor)).toEqual({ status: 200, cursorExpired: true });
});

it("begins with those whom the person follows", async () => {
  const [ada, mia] = [await enterOrvel(velk, "ada2@example.com"), await enterOrvel(velk, "mia@example.com")];
  const liked = cardsOf(await read(mia)).slice(0, 2);
  const board = await makeBoard(mia);
  await save(mia, liked, board);
  // A save that must not show up: it would make more than the three deeds expected below.
  await save(mia, cardsOf(await read(mia)).slice(0, 1), await makeBoard(mia, "private"));
  await ada.ask(`POST profiles/${mia.id}/follow`);
  const { items, followingCount } = await read(ada);
  const deeds = items.filter(({ actor }: Told) => actor.id === mia.id);
  expect(followingCount).toBe(1);
  expect(deeds.map(({ type }: Told) => type).sort()).toEqual(["board", "save", "save"]);
  // The three deeds stand among the first five cards, in whatever order.
  expect(items.slice(0, 5)).toEqual(expect.arrayContaining(deeds));
  const shown = deeds.find(({ type }: Told) => type === "board").item;
  expect([shown.count, shown.coverImages.length]).toEqual([2, 2]);
});

it.each(["a board made private", "a deleted picture", "a deleted account"])(
  "never again shows %s",
  async (what) => {
    // Random addresses, as this runs once for each case on the same service.
    const [ada, mia] = [
      await enterOrvel(velk, `${randomUUID()}@example.com`),
      await enterOrvel(velk, `${randomUUID()}@example.com`),
    ];
    const { db } = await velk.service.awake;
    // A picture of the test's own, so that deleting it takes nothing from the others. Its owner is
    // one of the invented people, who must be there already.
    const [picture] = await db.query<{ id: string }>(
      `insert into orvel_media (id, owner_id, kind, title, width, height, colors, color_words, blurhash, tags)
       select gen_random_uuid(), id, 'image', 'New', 1, 1, '{}', '{}', '', '{}' from people
       where email = 'orvel halfmoon' returning id`,
    );
    const board = await makeBoard(mia);
    await save(mia, [picture!.id], board);
    await ada.ask(`POST profiles/${mia.id}/follow`);
    const first = await read(ada);
    // Both cards must be there first, or their absence later would show nothing.
    expect(cardsOf(first)).toEqual(expect.arrayContaining([picture!.id, board]));
    if (what === "a deleted picture") await db.query("delete from orvel_media where id = $1", [picture!.id]);
    else if (what === "a deleted account") await db.query("delete from people where id = $1", [mia.id]);
    else await mia.ask(`PATCH boards/${board}`, { visibility: "private" });
    // Neither in the page that was seen, nor in a new one.
    for (const cursor of [`fy2|ranked|${first.meta.snapshotId}|0`, undefined]) {
      // The first cursor leads back to the start of the feed that was seen; without one, a new
      // feed is made.
      const { items } = await read(ada, cursor);
      // Only the cards concerned may go, not the page around them.
      expect(items.length).toBeGreaterThan(20);
      expect(items.filter(({ actor, targetId }: Told) => actor.id === mia.id && targetId !== board)).toEqual(
        [],
      );
      // With the picture deleted, the board itself is still public and may be shown.
      if (what !== "a deleted picture")
        expect(items.map(({ targetId }: Told) => targetId)).not.toContain(board);
    }
    // The newest of all pictures would come first in the feeds of other tests.
    await db.query("delete from orvel_media where id = $1", [picture!.id]);
  },
);

it("learns what somebody likes from the very next page on, and forgets it again", async () => {
  const ada = await enterOrvel(velk, "ada3@example.com");
  const first = await read(ada);
  // The card needs tags, since likeness is counted by them.
  const card = first.items.find(({ item }: Told) => item.tags.length > 0);
  const likeIt = (action: string) =>
    ada.ask("POST feed/preferences", { preference: "more_like_this", action, ...about(card) });
  // Counts shared tags, not cards: one picture that shares two tags with the card counts twice.
  const common = (page: Told) =>
    page.items.flatMap(({ item }: Told) => item.tags.filter((tag: string) => card.item.tags.includes(tag)))
      .length;
  const before = await read(ada, first.nextCursor);
  expect(await likeIt("set")).toMatchObject({ ok: true, didMutate: true });
  // The same wish again is accepted but changes nothing.
  expect(await likeIt("set")).toMatchObject({ didMutate: false });
  // The same cursor as before, but refresh has what follows made anew with the new preference.
  const learnt = await read(ada, first.nextCursor, "&refresh=1");
  expect(common(learnt)).toBeGreaterThan(common(before));
  expect(learnt.items[0].reason).toBe("similar");
  // What was made anew is asked for by its own name, and the old page is still the old one.
  expect(await read(ada, `fy2|ranked|${learnt.meta.snapshotId}|24`)).toEqual(learnt);
  expect(cardsOf(await read(ada, first.nextCursor))).toEqual(cardsOf(before));
  await likeIt("undo");
  // Once undone, a page made anew shares as many tags as the one before the preference.
  expect(common(await read(ada, first.nextCursor, "&refresh=1"))).toBe(common(before));

  await ada.ask("POST feed/preferences", { preference: "not_interested", action: "set", ...about(card) });
  const ids = [];
  // Reads the whole new feed, as the card could otherwise just have moved to a later page.
  for (let page = await read(ada); ; page = await read(ada, page.nextCursor)) {
    ids.push(...cardsOf(page));
    if (!page.hasMore) break;
  }
  expect(ids).not.toContain(card.targetId);
});

it("gives each taste its own kind", async () => {
  const tastes = ["night", "typography", "food"];
  const { db } = await velk.service.awake;
  // One row for each person and one column for each tag: how many of their first 48 cards have it.
  const counts = await Promise.all(
    tastes.map(async (tag) => {
      const person = await enterOrvel(velk, `${tag}@example.com`);
      // The order by title makes this the same eight pictures in each run.
      const own = await db.query<{ id: string }>(
        "select id from orvel_media where $1 = any(tags) order by title limit 8",
        [tag],
      );
      await save(
        person,
        own.map(({ id }) => id),
        await makeBoard(person),
      );
      const first = await read(person);
      const items = [...first.items, ...(await read(person, first.nextCursor)).items];
      return tastes.map((other) => items.filter(({ item }: Told) => item.tags.includes(other)).length);
    }),
  );
  for (const [at] of tastes.entries()) {
    const found = counts.map((count) => count[at]!);
    // The count at the same place as the tag is that of the person who saved it, and must be the
    // highest alone. Counts of 20, 6 and 9 pass for the first person; 9, 9 and 3 don't, as two of
    // them reach 9.
    expect(found.filter((count) => count >= found[at]!)).toHaveLength(1);
  }
});

it("counts what somebody has seen once, and shows other things next time", async () => {
  const ada = await enterOrvel(velk, "ada4@example.com");
  const { items } = await read(ada);
  // One event for each card, with an id that stays the same when the list is sent twice. The
  // card's placement is completed with what it points to.
  const events = items.map(({ targetId, targetType, placement }: Told) => ({
    eventId: randomUUID(),
    type: "feed.impression",
    visibleMs: 1000,
    occurredAt: new Date().toISOString(),
    placement: { ...placement, targetId, targetType },
  }));
  await ada.ask("POST feed/events", { events });
  await ada.ask("POST feed/events", { events });
  const { db } = await velk.service.awake;
  // 24 and not 48: the second sending added nothing.
  expect(await db.query("select from orvel_feed_events where person_id = $1", [ada.id])).toHaveLength(24);
  const seen = new Set(cardsOf({ items }));
  // None of the cards just seen is on the first page of the next feed.
  expect(cardsOf(await read(ada)).filter((id) => seen.has(id))).toEqual([]);
});
