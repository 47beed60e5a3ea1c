/*
 * Tries Orvel's API over HTTP: the feed's pages, picture sizes, related pictures, planted content
 * and the session. All tests share one service, its database and Ada's cookie, which beforeAll
 * gets by handing her token over to an Orvel session. So a test that adds rows which others could
 * notice removes them again.
 */
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type Asked, startTestService, type TestService } from "../testing";

let velk: TestService;
let ada: { id: string; token: string };
let cookie: string;
beforeAll(async () => {
  velk = await startTestService();
  ada = await velk.signUp("ada@example.com");
  cookie = await handOver(ada);
});
afterAll(() => velk.close());

/**
 * Headers given by a test are spread last, so they can replace the proper origin with a foreign
 * one.
 */
const session = (method: string, json?: object, headers = {}) =>
  velk.ask(`${method} /orvel/api/platform/session`, {
    json,
    headers: { origin: velk.origin, "x-velk-orvel-session": "1", ...headers },
  });
/**
 * Trades a person's token for Orvel's session cookie, and fails the calling test at once if the
 * session is refused.
 */
async function handOver({ id, token }: { id: string; token: string }) {
  const answer = await session("POST", { userId: id, accessToken: token });
  expect(answer.status).toBe(204);
  // Only the name and value before the first semicolon go back to the service; the attributes
  // after it are for browsers.
  return answer.headers.get("set-cookie")!.split(";")[0]!;
}
/**
 * Takes a short name: "GET feed" becomes "GET /orvel/api/feed". A cookie among the headers
 * replaces Ada's.
 */
const orvel = (name: string, { headers, ...asked }: Asked = {}) =>
  velk.askJson(name.replace(" ", " /orvel/api/"), {
    ...asked,
    headers: { cookie, origin: velk.origin, ...headers },
  });

it("tells the wall in pages that stay as they were", async () => {
  const first = await orvel("GET feed?limit=80");
  expect(first.items).toHaveLength(80);
  // Seed and cursor both come from the first page, so every later page continues the same wall.
  const page = (cursor: string) => orvel(`GET feed?limit=80&seed=${first.seed}&cursor=${cursor}`);
  const seen = new Set(first.items.map(({ id }: { id: string }) => id));
  const second = await page(first.nextCursor);
  const { db } = await velk.service.awake;
  // Forty copies arrive between two readings of the second page, which must still come out the
  // same.
  await db.run(`insert into orvel_media (id, owner_id, kind, title, width, height, colors, color_words, blurhash, tags)
    select gen_random_uuid(), owner_id, kind, 'New', 1, 1, '{}', '{}', '', '{}' from orvel_media limit 40`);
  expect(await page(first.nextCursor)).toEqual(second);
  // Follows the cursors to the last page; hasMore must be false exactly where the cursor is null.
  for (let next = second; ; next = await page(next.nextCursor)) {
    for (const { id } of next.items) seen.add(id);
    expect(next.hasMore).toBe(next.nextCursor !== null);
    if (!next.hasMore) break;
  }
  const [{ count }] = (await db.query<{ count: number }>(
    "select count(*) from orvel_media where title <> 'New'",
  )) as [{ count: number }];
  // The copies are left out of the count, so one that slipped into a later page would make the set
  // too large, and a skipped picture too small.
  expect(seen.size).toBe(count);
  await db.run("delete from orvel_media where title = 'New'");
  expect((await orvel("GET feed?cursor=none")).status).toBe(400);
});

it("sends a picture as wide as asked, and finds what is like it", async () => {
  const { items } = await orvel("GET feed");
  // Wider than 1000, so that a width of 320 can come only from scaling down.
  const picture = items.find(({ width }: { width: number }) => width > 1000);
  const sizeOf = async (query: string) => {
    const answer = await velk.ask(`GET ${picture.src}?${query}`, { headers: { cookie } });
    expect(answer.status).toBe(200);
    return (await sharp(Buffer.from(await answer.arrayBuffer())).metadata()).width;
  };
  expect(await sizeOf("variant=feed&width=320&quality=82")).toBe(320);
  // The original keeps its full width, whatever else stands in the query.
  expect(await sizeOf("variant=original&originalVersion=2&retry=5")).toBe(picture.width);
  const { items: related, seedId } = await orvel(`GET media/${picture.id}/related?limit=24`);
  expect([seedId, related.length]).toEqual([picture.id, 24]);
  // The best match must share at least one tag with the picture.
  expect(related[0].tags.filter((tag: string) => picture.tags.includes(tag))).not.toEqual([]);
  expect((await orvel(`POST media/${picture.id}/view`)).viewCount).toBe(picture.viewCount + 1);
  expect((await orvel("GET media/none")).status).toBe(404);
});

it("keeps away what somebody has deleted", async () => {
  const { db } = await velk.service.awake;
  // Removes a planted picture and plants again: the second planting must not bring it back.
  await db.run("delete from orvel_media where seed = 'orvel/pictures/cat.webp'");
  const { plantContent } = await import("./content");
  await plantContent({ ...db });
  expect(await db.query("select from orvel_media where seed = 'orvel/pictures/cat.webp'")).toEqual([]);
});

it("lets only its own pages change anything, for as long as the sign-in lasts", async () => {
  const { items } = await orvel("GET feed?limit=1");
  const view = `POST media/${items[0].id}/view`;
  // Another origin with an otherwise valid session, which must get 403 for a change as well as for
  // starting or ending a session.
  const neighbour = { origin: "http://localhost:1" };
  expect((await orvel(view, { headers: neighbour })).status).toBe(403);
  expect((await session("DELETE", undefined, neighbour)).status).toBe(403);
  expect((await session("POST", { userId: ada.id, accessToken: ada.token }, neighbour)).status).toBe(403);
  expect((await session("POST", { userId: ada.id, accessToken: "none" })).status).toBe(401);
  // One letter more makes the cookie invalid, which gives 401 rather than 403.
  expect((await orvel(view, { headers: { cookie: `${cookie}x` } })).status).toBe(401);
  // Ada's own cookie still works, so the refused DELETE above has not ended her session.
  expect((await orvel(view)).status).toBe(200);
  const { token, id } = await velk.signUp("bo@example.com");
  const theirs = await handOver({ id, token });
  expect((await orvel(view, { headers: { cookie: theirs } })).status).toBe(200);
  // Signing out happens at the account, not at Orvel, and yet the Orvel cookie made from that
  // token must stop working.
  await velk.ask("POST /backend/auth/sign-out", { token, json: {} });
  expect((await orvel(view, { headers: { cookie: theirs } })).status).toBe(401);
});
