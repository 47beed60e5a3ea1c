/*
 * Runs the stock area against a real test service, through the same requests a page would send.
 * One service and one account, ada, are shared by all tests, so what a test saves is still there
 * for the next. The test about boards expects to see only boards it made itself, so tests that
 * create boards for ada belong after it. The small helpers send requests as ada unless given
 * another token.
 */
import type { StockRow } from "@contracts/stock";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";
import { demoPictures, readBook } from "./book";
import { COLLECTIONS } from "./collections";

let velk: TestService;
let ada: { token: string };
beforeAll(async () => {
  velk = await startTestService();
  ada = await velk.signUp("ada@example.com");
});
afterAll(() => velk.close());

const ask = (name: string, json: object, { token } = ada) =>
  velk.askJson(`POST /backend/functions/v1/${name}`, { token, json });
/**
 * Unwraps data, the envelope in which the rpc routes answer.
 */
const call = async (name: string, json: object = {}, { token } = ada) =>
  (await velk.askJson(`POST /backend/rpc/${name}`, { token, json })).data;
const search = async (query: string, more = {}): Promise<StockRow[]> =>
  (await ask("stock-search", { query, ...more })).images;
/**
 * First picture of the book outside the demo, so one that needs an account or a signed address.
 */
const locked = () => readBook().find(({ id }) => !demoPictures().has(id))!;

it("finds pictures by words, colours and shape, best first", async () => {
  const upright = await search("something calm and green", { aspectRatio: "portrait" });
  expect(upright.length).toBeGreaterThan(5);
  // Only the first five must carry both tags, since results further down may match less well.
  for (const row of upright.slice(0, 5)) {
    const { tags } = readBook().find(({ id }) => id === row.id)!;
    expect(tags).toEqual(expect.arrayContaining(["calm", "green"]));
    expect(row.aspect_ratio).toBe("portrait");
  }
  const lemons = (await search("lemons")).map(({ title }) => title);
  expect(lemons.slice(0, 3).filter((title) => /lemon/i.test(title ?? ""))).toHaveLength(3);
  // Word order and extra words must not matter: the title shares only part of the query, and
  // "boat" and "underwater" have to find a submarine in deep water.
  expect((await search("orange boat, underwater"))[0]!.title).toBe("Orange submarine, deep water");
  const coffee = await search("coffee being poured, warm light, close", { aspectRatio: "portrait" });
  expect(coffee[0]!.title).toContain("Barista");
  expect(await search("xylophone")).toEqual([]);
  // These characters are operators in the text search of Postgres. A query made of nothing else
  // has to find nothing, not raise an error.
  expect(await search("' ) | :* &")).toEqual([]);
});

it("lists everything once, in the same order for the same seed", async () => {
  const pageOf = (page: number, seed: string) =>
    ask("stock-list", { kind: "merged", page, seed, dbNames: [] });
  const ids: number[] = [];
  // Pages are fetched until as many ids have come in as the book has pictures. The check for a
  // non-empty page below stops the loop from running forever if the listing ends early.
  for (let page = 0; ids.length < readBook().length; page++) {
    const { rows, total } = await pageOf(page, "a");
    expect(total).toBe(readBook().length);
    expect(rows.length).toBeGreaterThan(0);
    ids.push(...rows.map((row: StockRow) => row.id));
  }
  // As many different ids as pictures means that no page repeated one from another page.
  expect(new Set(ids).size).toBe(readBook().length);
  const first = async (seed: string) => (await pageOf(0, seed)).rows[0].id;
  // Asking again with seed "a" must start with the same picture as before, while seed "b" must
  // start with a different one.
  expect([await first("a"), (await first("b")) === ids[0]]).toEqual([ids[0], false]);
});

// Names that are not in the book are skipped silently when collections are listed, so a misspelt
// one would only show up here.
it("has all pictures of its collections", () => {
  const names = new Set(readBook().map(({ name }) => name));
  expect(COLLECTIONS.flatMap(({ pictures }) => pictures).filter((name) => !names.has(name))).toEqual([]);
});

it("shows pictures by signed addresses only, but those of the demo to everybody", async () => {
  const { id } = locked();
  const { rows } = await ask("stock-list", { kind: "related", imageId: id, limit: 1 });
  // The address listed belongs to a related picture; putting in the other id gives the unsigned
  // address of the locked picture itself.
  const address = rows[0].migrated_thumbnail_url.replace(String(rows[0].id), String(id));
  expect((await velk.ask(`GET ${address}`)).status).toBe(403);
  const { signedUrls } = await ask("batch-sign-urls", { urls: [address, "https://elsewhere.example/a"] });
  // The address on another host is left out of the answer, and the service's own is the key to its
  // signed form.
  expect(Object.keys(signedUrls)).toEqual([address]);
  const shown = await velk.ask(`GET ${signedUrls[address]}`);
  const { format, width, height } = await sharp(await shown.arrayBuffer()).metadata();
  // A thumbnail is a webp whose longer side measures 720 pixels, whichever way the picture lies.
  expect([format, Math.max(width, height)]).toEqual(["webp", 720]);

  const demo = await velk.askJson("GET /stock-service/demo/list");
  expect(demo.images).toHaveLength(100);
  // No token and no signature are sent here; a picture of the demo is shown all the same.
  expect((await velk.ask(`GET ${demo.images[0].thumb_url}`)).status).toBe(200);
});

it("lets people without an account download the demo's pictures only", async () => {
  const download = (imageId: number, token?: string) =>
    velk.ask(`GET /stock-service/download?imageId=${imageId}&quality=small`, { token });
  const [free] = demoPictures().keys();
  const answer = await download(free!);
  expect(answer.headers.get("Content-Disposition")).toMatch(/filename="[a-z0-9-]+-small\.jpg"/);
  const { width, height } = await sharp(await answer.arrayBuffer()).metadata();
  expect(Math.max(width, height)).toBe(640);
  // In turn: no account, a token that is not valid, and a valid account asking for a picture that
  // does not exist.
  const statuses = [
    await download(locked().id),
    await download(locked().id, "x"),
    await download(1, ada.token),
  ];
  expect(statuses.map(({ status }) => status)).toEqual([401, 401, 404]);
  expect((await download(locked().id, ada.token)).status).toBe(200);
});

it("keeps a picture on boards only together with all assets", async () => {
  const { id } = locked();
  // The spaces around the name are there to show that it is stored trimmed.
  const board = await call("create_board", { p_name: " Greens " });
  const other = await call("create_board", { p_name: "Walls" });
  expect(board.name).toBe("Greens");
  const setSaved = (p_saved: boolean) => call("set_image_saved", { p_image_id: id, p_saved });
  const setIn = ({ id: p_folder_id }: { id: string }, p_in: boolean) =>
    call("set_image_in_board", { p_image_id: id, p_folder_id, p_in });

  // Putting a picture on a board saves it as well, without a separate request.
  expect(await setIn(board, true)).toEqual({ saved: true, boardIds: [board.id] });
  await setIn(other, true);
  expect(await setIn(board, false)).toEqual({ saved: true, boardIds: [other.id] });
  // Nobody saved it by hand, so leaving the last board takes it out of all assets too.
  expect(await setIn(other, false)).toEqual({ saved: false, boardIds: [] });
  // Saved by hand, it stays.
  await setSaved(true);
  await setIn(board, true);
  expect(await setIn(board, false)).toEqual({ saved: true, boardIds: [] });
  await setIn(board, true);
  expect((await call("get_boards_with_previews"))[0]).toMatchObject({ name: "Greens", count: 1 });
  // Unsaving works the other way round and takes the picture off its boards.
  expect(await setSaved(false)).toEqual({ saved: false, boardIds: [] });
  await setIn(board, true);
  await call("delete_board", { p_folder_id: board.id });
  // Deleting a board removes the board but leaves its picture among all assets.
  expect(await call("get_saved_image_ids")).toEqual([id]);
  const stranger = await velk.signUp("stranger@example.com");
  // The stranger knows the right id, yet neither the new name nor the deletion may take effect, as
  // the list below shows.
  await call("rename_board", { p_folder_id: other.id, p_name: "Mine" }, stranger);
  await call("delete_board", { p_folder_id: other.id }, stranger);
  expect((await call("get_boards_with_previews")).map(({ name }: { name: string }) => name)).toEqual([
    "Walls",
  ]);
});

it("comes to the same end on two devices that save and unsave at random", async () => {
  const boards = [await call("create_board", { p_name: "A" }), await call("create_board", { p_name: "B" })];
  const pictures = readBook().slice(0, 4);
  let random = 7;
  // A Lehmer generator with a fixed start, so each run presses the same buttons in the same order.
  // The first call gives 7 * 48271 = 337897, and 337897 % 4 = 1 picks the second picture. Products
  // stay below 2 ** 53, so the arithmetic is exact.
  const next = (below: number) => (random = (random * 48271) % 2147483647) % below;
  const press = () => {
    const p_image_id = pictures[next(pictures.length)]!.id;
    return next(3) === 0
      ? call("set_image_saved", { p_image_id, p_saved: next(2) === 0 })
      : call("set_image_in_board", { p_image_id, p_folder_id: boards[next(2)].id, p_in: next(2) === 0 });
  };
  // Four presses are in flight at once, for 80 in all. What is pressed is settled before the
  // requests go out; only the order in which the service handles them can vary.
  for (let round = 0; round < 20; round++) await Promise.all([press(), press(), press(), press()]);
  const { db } = await velk.service.awake;
  // Reads the table itself, because doubled rows could go unnoticed in the answers of the routes.
  const rows = await db.query<{ place: string; image: number }>(
    `select coalesce(folder_id::text, 'all') as place, image_id as image from bookmarks
     where image_id in (select jsonb_array_elements_text($1::text::jsonb)::integer)`,
    [JSON.stringify(pictures.map(({ id }) => id))],
  );
  const places = rows.map(({ place, image }) => `${place} ${image}`);
  // No picture may be twice in the same place, neither on a board nor among all assets.
  expect(new Set(places).size).toBe(places.length);
  // Each row, on a board or not, must have its partner among all assets, whatever the order of the
  // presses.
  for (const { image } of rows) expect(places).toContain(`all ${image}`);
});
