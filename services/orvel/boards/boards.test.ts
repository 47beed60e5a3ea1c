/*
 * Drives the boards, saves, follows and profile routes over one running service, as people who
 * enter by email address. The tests share that service, two people and the picture ids of the
 * feed, and boards made in one test stay for the next. The first test therefore depends on its
 * place: its exact list of ada's boards holds only before the others have made any for her. Tests
 * that need an empty start enter somebody of their own.
 */
import { randomUUID } from "node:crypto";
import { orvelNotificationDestination } from "@contracts/tabs";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../../testing";
import { enterOrvel, type OrvelPerson } from "../testing";

let velk: TestService;
let ada: OrvelPerson;
let bo: OrvelPerson;
let pictures: string[];
beforeAll(async () => {
  velk = await startTestService();
  ada = await enterOrvel(velk, "ada@example.com");
  bo = await enterOrvel(velk, "bo@example.com");
  // Eighty pictures are more than the 72 that the tests ask for in one page of a board, so a board
  // holding all of them needs a second page of 8.
  const { items } = await ada.ask("GET feed?limit=80");
  pictures = items.map(({ id }: { id: string }) => id);
});
afterAll(() => velk.close());

/**
 * Each call draws a new operation id, so it makes a new board instead of repeating an earlier
 * request. What is in `more` comes last and can replace the defaults.
 */
async function makeBoard(person: OrvelPerson, name: string, more = {}) {
  const asked = { operationId: randomUUID(), name, visibility: "private", ...more };
  return (await person.ask("POST boards", asked)).board;
}
const save = (person: OrvelPerson, boardId: string, mediaIds: string[], action = "save") =>
  person.ask("POST saves", { boardId, mediaIds, action });
/**
 * Reads the table directly, so news that were taken back show as an empty list. The query sets no
 * order, which suits comparisons with one link at most.
 */
async function newsOf(person: OrvelPerson, kind: string): Promise<string[]> {
  const { db } = await velk.service.awake;
  const rows = await db.query<{ link: string }>(
    "select link from account_notifications where user_id = $1 and kind = $2",
    [person.id, kind],
  );
  return rows.map(({ link }) => link);
}
const namesOf = async (person: OrvelPerson) =>
  (await person.ask("GET boards")).boards.map(({ name }: { name: string }) => name);

it("makes one board however often it is asked for it", async () => {
  const asked = { operationId: randomUUID(), name: "  My \n  board ", visibility: "private" };
  // All three carry the same operation id, which becomes the id of the board. The lock on the
  // owner's row makes them take turns, and the later ones find the board already there.
  const answers = await Promise.all([1, 2, 3].map(() => ada.ask("POST boards", asked)));
  for (const { board } of answers) {
    expect(board).toMatchObject({
      id: asked.operationId,
      name: "My board",
      slug: "my-board",
      viewerRole: "owner",
    });
  }
  expect(await namesOf(ada)).toEqual(["Inbox", "My board"]);
  // A new operation id gets past the check for repeats, so the name decides: "MY BOARD" is
  // compared in lower case and meets "my board".
  const again = { ...asked, operationId: randomUUID(), name: "MY BOARD" };
  expect(await ada.ask("POST boards", again)).toMatchObject({ status: 409, code: "board_name_taken" });
  // An operation id belongs to whoever used it first; from bo it is refused, not answered with
  // ada's board.
  expect((await bo.ask("POST boards", asked)).status).toBe(409);
});

it("keeps saves in the order in which they were told, and counts those that a board alone has", async () => {
  const [whole, other] = [await makeBoard(ada, "Whole"), await makeBoard(ada, "Other")];
  // Sorted ids make the order of saving and the order of ids agree. The board lists the newest
  // first, so both batches together must come back exactly reversed.
  const told = pictures.slice(0, 12).toSorted();
  for (const some of [told.slice(0, 6), told.slice(6)]) await save(ada, whole.id, some);
  const { media } = await ada.ask(`GET boards/${whole.id}?limit=72`);
  expect(media.map(({ id }: { id: string }) => id)).toEqual(told.toReversed());
  // The page holds one picture, but the number is counted over the whole board.
  const only = async () => (await ada.ask(`GET boards/${whole.id}?limit=1&countOnlyHere=1`)).onlyHere;
  expect(await only()).toBe(12);
  await save(ada, other.id, told);
  expect(await only()).toBe(0);
  await save(ada, other.id, told.slice(0, 5), "unsave");
  // Seven of the twelve are still on the other board, which leaves 12 - 7 = 5. Deleting that board
  // makes all twelve count again.
  expect(await only()).toBe(5);
  await ada.ask(`DELETE boards/${other.id}`);
  expect(await only()).toBe(12);
});

it("keeps what is saved in pages that only a change moves", async () => {
  const board = await makeBoard(ada, "Long");
  await save(ada, board.id, pictures);
  const read = (cursor = "") => ada.ask(`GET boards/${board.id}?limit=72&includeTotal=1${cursor}`);
  const first = await read();
  expect([first.media.length, first.board.count]).toEqual([72, 80]);
  expect(first.media[0].viewerSaved).toBe(true);
  const second = await read(`&cursor=${first.nextCursor}`);
  expect([second.media.length, second.hasMore, second.nextCursor]).toEqual([8, false, null]);
  expect(second.board).toEqual(first.board);
  // The owner's reading changes nothing: the same pictures, cursor and time of change come back.
  expect(await read()).toEqual(first);
  // Saving what is there already succeeds, so the picture is completed, but it is not a change and
  // must not move the board's time.
  expect(await save(ada, board.id, [pictures[0]!])).toMatchObject({ completed: [pictures[0]], changed: [] });
  expect((await read()).board.updatedAt).toBe(first.board.updatedAt);
  await save(ada, board.id, [pictures[0]!], "unsave");
  const after = (await read()).board;
  // Both times are ISO strings of the same form, so comparing them as text compares them in time.
  expect([after.count, after.updatedAt > first.board.updatedAt]).toEqual([79, true]);
});

it("shows a private board to nobody but the people on it", async () => {
  const { id } = await makeBoard(ada, "Secret", { collaboratorIds: [bo.id] });
  const cy = await enterOrvel(velk, "cy@example.com");
  // An invited person may add before ever opening the board; ada finds this very save further
  // down.
  await save(bo, id, [pictures[3]!]);
  const find = async () =>
    (await bo.ask("GET boards")).boards.find((board: { id: string }) => board.id === id);
  // An invitation alone doesn't put the board in bo's list, because `listBoards` asks for
  // `opened_at`.
  expect(await find()).toBeUndefined();
  // By the link that came with the news.
  await bo.ask(`GET boards/${id}`);
  // Reading the board as an editor has set `opened_at`, and now it is listed.
  const shared = await find();
  // The count is the owner plus one other, 2, while the previews leave out whoever asks, so bo
  // sees ada alone.
  expect(shared).toMatchObject({ viewerRole: "editor", memberCount: 2, memberPreviews: [{ id: ada.id }] });
  expect((await ada.ask(`GET saves?mediaId=${pictures[3]}`)).boardIds).toContain(id);
  // Whole answers are compared, not just their status: a private board must look exactly like an
  // id that doesn't exist, or its existence would leak.
  expect(await cy.ask(`GET boards/${id}`)).toEqual(await cy.ask(`GET boards/${randomUUID()}`));
  expect(await save(cy, id, [pictures[4]!])).toEqual(await save(cy, randomUUID(), [pictures[4]!]));
  expect((await cy.ask(`GET saves?mediaId=${pictures[3]}`)).boardIds).toEqual([]);
  const seen = await cy.ask(`GET profiles/${ada.id}`);
  // A profile must not give the board away by its number of saves either.
  expect([seen.boards, seen.savedCount]).toEqual([[], 0]);
  expect((await cy.ask(`GET profile/library?tab=saves&profileId=${ada.id}`)).items).toEqual([]);
});

it("lets the owner alone change a board, and everybody leave it", async () => {
  const { id, updatedAt } = await makeBoard(ada, "Ours");
  const added = await ada.ask(`POST boards/${id}/members`, { userId: bo.id });
  expect(added).toMatchObject({ added: true, members: [{ role: "owner" }, { id: bo.id, role: "editor" }] });
  // Adding somebody twice is no error, but the answer says that nothing was added.
  expect(await ada.ask(`POST boards/${id}/members`, { userId: bo.id })).toMatchObject({ added: false });
  // Fetches bo's latest news with his own token, then checks that the contract takes its link as a
  // destination.
  const news = await velk.askJson("POST /backend/data", {
    token: bo.token,
    json: { table: "account_notifications", action: "select", columns: ["link"], newest: "created_at" },
  });
  expect(orvelNotificationDestination(news.data[0].link)).toBe(true);
  // As an editor bo can see the board, so he gets 403 here and not the 404 of a stranger. The last
  // of the three tries to put out the owner.
  for (const change of [
    `PATCH boards/${id}`,
    `DELETE boards/${id}`,
    `DELETE boards/${id}/members/${ada.id}`,
  ]) {
    expect((await bo.ask(change, change.startsWith("PATCH") ? { name: "Mine" } : undefined)).status).toBe(
      403,
    );
  }
  const { board } = await ada.ask(`PATCH boards/${id}`, { name: "Yours", visibility: "unlisted" });
  expect([board.name, board.slug, board.updatedAt > updatedAt]).toEqual(["Yours", "yours", true]);
  // Names clash regardless of case, and ada's first board already holds the key "inbox".
  expect((await ada.ask(`PATCH boards/${id}`, { name: "inbox" })).status).toBe(409);
  expect(await bo.ask(`DELETE boards/${id}/members/${bo.id}`)).toMatchObject({ removed: true, left: true });
  // The board is unlisted by now, yet its list of members is closed to bo once he has left.
  expect((await bo.ask(`GET boards/${id}/members`)).status).toBe(404);
  expect(await ada.ask(`DELETE boards/${id}`)).toMatchObject({ ok: true, deleted: true, id });
  // The inbox stands first in its owner's list, and it can't be deleted.
  const [inbox] = (await ada.ask("GET boards")).boards;
  expect((await ada.ask(`DELETE boards/${inbox.id}`)).status).toBe(409);
});

it("puts boards in one order whole when two ask at once", async () => {
  // A person of their own, so that no boards from other tests are in the order.
  const person = await enterOrvel(velk, "dee@example.com");
  const names = ["a", "b", "c", "d"];
  for (const name of names) await makeBoard(person, name);
  const idsOf = async () => (await person.ask("GET boards")).boards.map(({ id }: { id: string }) => id);
  const [inbox, ...rest] = await idsOf();
  const previousBoardIds = [inbox, ...rest];
  // New boards go to the front, so `rest` is d, c, b, a. The two wishes are a, b, c, d and c, b,
  // a, d, both unlike the present order and both with the inbox in its place.
  const orders = [
    [inbox, ...[...rest].reverse()],
    [inbox, ...rest.slice(1), rest[0]],
  ];
  // Both name the same previous order. Whichever comes second finds it changed and gets 409.
  const answers = await Promise.all(
    orders.map((boardIds) => person.ask("PATCH boards/order", { boardIds, previousBoardIds })),
  );
  const won = answers.findIndex(({ status }) => status === 200);
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
  // The winner's order stands entire, with nothing mixed in from the other.
  expect(await idsOf()).toEqual(orders[won]);
  // The previous order is right this time, but the inbox is left out, so the set of boards differs
  // and the answer is 400.
  const lost = { boardIds: orders[won]!.slice(1), previousBoardIds: orders[won] };
  expect((await person.ask("PATCH boards/order", lost)).status).toBe(400);
});

it("counts who follows whom once", async () => {
  const follow = await ada.ask(`POST profiles/${bo.id}/follow`);
  expect(follow).toMatchObject({ ok: true, didMutate: true, following: true, followerCount: 1 });
  expect(await ada.ask(`POST profiles/${bo.id}/follow`)).toMatchObject({
    didMutate: false,
    followerCount: 1,
  });
  expect(await ada.ask(`GET profiles/${bo.id}`)).toMatchObject({ isFollowing: true, followerCount: 1 });
  // Two requests to follow have left one piece of news; unfollowing below takes it away again.
  expect(await newsOf(bo, "follow")).toEqual([`/orvel/profile/${ada.id}`]);
  expect(orvelNotificationDestination(`/orvel/profile/${ada.id}`)).toBe(true);
  expect(await ada.ask(`DELETE profiles/${bo.id}/follow`)).toMatchObject({
    following: false,
    followerCount: 0,
  });
  expect(await newsOf(bo, "follow")).toEqual([]);
  expect((await ada.ask(`POST profiles/${ada.id}/follow`)).status).toBe(400);
});

it("forgets invitations that lead nowhere any more", async () => {
  const guest = await enterOrvel(velk, "guest@example.com");
  const invite = (name: string) => makeBoard(ada, name, { collaboratorIds: [guest.id] });
  const [one, two, three] = [await invite("One"), await invite("Two"), await invite("Three")];
  await ada.ask(`DELETE boards/${one.id}`);
  await ada.ask(`DELETE boards/${two.id}/members/${guest.id}`);
  // Deleting a board and removing the guest from one both withdraw the invitation's news, so only
  // the third link is left.
  expect(await newsOf(guest, "board")).toEqual([`/orvel/boards/${three.slug}?id=${three.id}`]);
});

it("lets nobody fill another person's boards or news", async () => {
  const stranger = await enterOrvel(velk, "eve@example.com");
  const victim = await enterOrvel(velk, "fay@example.com");
  const answers = [];
  for (let count = 0; count < 25; count++) {
    const asked = { operationId: randomUUID(), name: `Buy ${count}`, visibility: "private" };
    answers.push(await stranger.ask("POST boards", { ...asked, collaboratorIds: [victim.id] }));
  }
  // All 25 boards are made, but only the first 20 invitations go through; the other five answers
  // carry a warning.
  expect(answers.filter(({ warning }) => !warning)).toHaveLength(20);
  // Not even the 20 that went through show up, since fay has opened none of them.
  expect(await namesOf(victim)).toEqual(["Inbox"]);
});
