/*
 * Tries the media routes from outside, through a running test service with two people, Ada and Bo.
 * The service and the wall are set up once and shared, so likes, saves and notices of one test are
 * still there in the next. Tests therefore compare with a count taken before, or upload a picture
 * of their own when they change or delete it.
 */
import { randomUUID } from "node:crypto";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../../testing";
import { enterOrvel, type OrvelPerson, orvelHeaders, uploadFor } from "../testing";

let velk: TestService;
let ada: OrvelPerson;
let bo: OrvelPerson;
let wall: { id: string; mediaType: string; src: string; posterUrl?: string; videoColorScript?: object[] }[];
// The order matters: people can enter only once the service runs, and the wall is asked for as
// Ada.
beforeAll(async () => {
  velk = await startTestService();
  ada = await enterOrvel(velk, "ada@example.com");
  bo = await enterOrvel(velk, "bo@example.com");
  wall = (await ada.ask("GET feed?limit=240")).items;
});
afterAll(() => velk.close());

it("sends a film in parts, and the picture that stands for it", async () => {
  const film = wall.find(({ mediaType }) => mediaType === "video")!;
  const headers = await orvelHeaders(velk, ada);
  // Both ends of a range are included, so 0-3 means four bytes, which are the eight hex digits
  // compared below.
  const part = await velk.ask(`GET ${film.src}`, { headers: { ...headers, range: "bytes=0-3" } });
  expect([part.status, part.headers.get("content-type")]).toEqual([206, "video/webm"]);
  expect(Buffer.from(await part.arrayBuffer()).toString("hex")).toBe("1a45dfa3");
  const poster = await velk.ask(`GET ${film.posterUrl}?width=320`, { headers });
  expect([poster.status, poster.headers.get("content-type")]).toEqual([200, "image/webp"]);
  expect(film.videoColorScript).toHaveLength(18);
});

it("lets a picture that moves do so on its own page", async () => {
  // Two frames of 8 by 8 pixels with three channels, 192 bytes each, one filled with 0 and the
  // other with 200, so that they differ.
  const frames = [0, 1].map((at) => Buffer.alloc(3 * 8 * 8, at * 200));
  // The frames lie below each other: a height of 16 with pages of 8 makes two pages, which the GIF
  // then shows in turn.
  const pages = { width: 8, height: 16, channels: 3 as const, pageHeight: 8 };
  const bytes = await sharp(Buffer.concat(frames), { raw: pages }).gif({ delay: 100 }).toBuffer();
  const facts = { fileName: "a.gif", mediaType: "image", contentType: "image/gif", width: 8, height: 8 };
  const { id, uploadUrl } = await ada.ask("POST uploads/intents", { ...facts, size: bytes.length });
  await velk.ask(`PUT ${uploadUrl}`, { headers: ada.headers, bytes: new Uint8Array(bytes) });
  const typeOf = async (variant: string) => {
    const address = `GET /orvel/api/media/${id}/object?variant=${variant}&width=640`;
    return (await velk.ask(address, { headers: ada.headers })).headers.get("content-type");
  };
  // `detail` sends the upload itself because it moves, hence its own type; `thumb` goes through a
  // rendition, which is WebP.
  expect([await typeOf("detail"), await typeOf("thumb")]).toEqual(["image/gif", "image/webp"]);
});

it("counts one like of each person, and tells who has saved a picture where others may see it", async () => {
  const { id } = wall[0]!;
  const react = (person: OrvelPerson, action: string) =>
    person.ask("POST reactions", { targetId: id, targetType: "media", action });
  // Bo likes first, so Ada's like makes two, and she stands before him in the list, which has the
  // newest first.
  await react(bo, "like");
  expect(await react(ada, "like")).toMatchObject({ reactionCount: 2, viewerReacted: true, didMutate: true });
  // A second like by the same person meets the row that is there already, so nothing changes and
  // the count stays.
  expect(await react(ada, "like")).toMatchObject({ reactionCount: 2, didMutate: false });
  const likers = await ada.ask(`GET reactions?targetType=media&targetId=${id}&limit=36`);
  expect([likers.total, likers.likers.map((one: { id: string }) => one.id)]).toEqual([2, [ada.id, bo.id]]);
  expect(await react(ada, "remove")).toMatchObject({ reactionCount: 1, viewerReacted: false });
  expect((await bo.ask(`GET media/${id}`)).media).toMatchObject({ likeCount: 1, viewerReacted: true });

  // Others may have saved this picture before, so what follows is measured against this number.
  const before = (await ada.ask(`GET media/${id}/savers`)).users.length;
  // The private board has to come first. Bo would otherwise be listed already through the public
  // one, and the private step would find 1 instead of 0.
  for (const visibility of ["private", "public"]) {
    const asked = { operationId: randomUUID(), name: visibility, visibility };
    const { board } = await bo.ask("POST boards", asked);
    await bo.ask("POST saves", { mediaId: id, boardId: board.id, action: "save" });
    const { users, nextCursor } = await ada.ask(`GET media/${id}/savers`);
    expect([users.length - before, nextCursor]).toEqual([visibility === "public" ? 1 : 0, null]);
  }
});

it("tells somebody who likes or saves their pictures, once and only what they may know", async () => {
  // An upload of Ada's own, since notices go only to owners whose email has an @ sign.
  const id = await uploadFor(velk, ada.id);
  const news = {
    ...{ table: "account_notifications", action: "select", newest: "created_at" },
    columns: ["title", "link", "group_key"],
  };
  const told = async () => (await velk.askJson("POST /backend/data", { token: ada.token, json: news })).data;
  const before = (await told()).length;
  const react = (person: typeof bo, action: "like" | "remove") =>
    person.ask("POST reactions", { targetId: id, targetType: "media", action });
  await react(bo, "like");
  await react(bo, "remove");
  // Taking back a like removes its notice while it is unread, so the count is where it was.
  expect(await told()).toHaveLength(before);
  // Bo's second like changes nothing, and Ada's like of her own picture isn't told to her: one
  // notice comes of three calls.
  for (const person of [bo, bo, ada]) await react(person, "like");
  // Two saves on different boards, yet a single notice is expected below, as both share the group
  // `save:` with this id.
  for (const visibility of ["public", "private"]) {
    const asked = { operationId: randomUUID(), name: `News ${visibility}`, visibility };
    const { board } = await bo.ask("POST boards", asked);
    await bo.ask("POST saves", { mediaId: id, boardId: board.id, action: "save" });
  }
  const link = `/orvel/media/${id}`;
  // The newest come first, so cutting `before` entries off the end leaves the new ones. With none
  // before, -0 is falsy and becomes `undefined`, which keeps the whole list; `slice(0, 0)` would
  // be empty.
  expect((await told()).slice(0, -before || undefined)).toEqual([
    { title: expect.stringMatching(/^saved your picture “/), link, group_key: `save:${id}` },
    { title: expect.stringMatching(/^liked your picture “/), link, group_key: `like:${id}` },
  ]);
  // Deleting the picture also deletes its notices of likes and saves.
  await ada.ask(`DELETE media/${id}`);
  expect(await told()).toHaveLength(before);
});

it("sends a report once, with a link by which the picture can be taken away", async () => {
  const id = await uploadFor(velk, ada.id);
  // The angle brackets are there to show that the page escapes what a reporter writes.
  const report = () => bo.ask(`POST media/${id}/report`, { reason: "spam", details: "Category: <Spam>" });
  expect(await report()).toMatchObject({ ok: true, duplicate: false });
  expect(await report()).toMatchObject({ ok: true, duplicate: true });
  const links = await velk.mailedLinks("you");
  // Two reports were sent, but the repeated one must not cause a second mail.
  expect(links).toHaveLength(1);
  const page = await (await velk.ask(`GET ${links[0]}`)).text();
  expect(page).toMatch(/<img src="data:image\/webp;.*Category: &#60;Spam&#62;/s);
  // The address stays the same except for the key, so the 404 comes from the key alone, for
  // looking as well as for taking away.
  const guessed = links[0]!.replace(/key=.*/, "key=guessed");
  for (const method of ["GET", "POST"]) expect((await velk.ask(`${method} ${guessed}`)).status).toBe(404);
  expect((await bo.ask(`GET media/${id}`)).status).toBe(200);
  expect((await velk.ask(`POST ${links[0]}`)).status).toBe(200);
  expect((await bo.ask(`GET media/${id}`)).status).toBe(404);
  const news = { table: "account_notifications", action: "select", columns: ["title"], newest: "created_at" };
  const { data } = await velk.askJson("POST /backend/data", { token: ada.token, json: news });
  expect(data[0].title).toContain("was reported");
});

it("lets only its owner change a picture, and takes a deleted one off every board", async () => {
  const id = await uploadFor(velk, ada.id);
  // Each value needs tidying: spaces around the title, an empty description, and a link without a
  // scheme and with a capital letter.
  const words = { title: " Chair ", description: "", sourceUrl: "Example.org/a" };
  expect((await bo.ask(`PATCH media/${id}`, words)).status).toBe(403);
  expect((await bo.ask(`DELETE media/${id}`)).status).toBe(403);
  expect((await ada.ask(`PATCH media/${id}`, { ...words, sourceUrl: "word" })).status).toBe(400);
  const { media } = await ada.ask(`PATCH media/${id}`, words);
  expect(media).toEqual({ id, title: "Chair", description: null, sourceUrl: "https://example.org/a" });
  // Fields that aren't sent must keep what the edit before has stored.
  const later = await ada.ask(`PATCH media/${id}`, { description: "Oak" });
  expect(later.media).toEqual({ ...media, description: "Oak" });

  // The board is Bo's and private, so the check below shows that a deletion reaches boards which
  // the owner of the picture can't see.
  const { board } = await bo.ask("POST boards", {
    operationId: randomUUID(),
    name: "B",
    visibility: "private",
  });
  await bo.ask("POST saves", { mediaId: id, boardId: board.id, action: "save" });
  // Asked for only to have a copy written to the disk, so that its removal can be seen.
  await velk.ask(`GET /orvel/api/media/${id}/object?width=320`, { headers: await orvelHeaders(velk, bo) });
  const kept = () => readdirSync(join(velk.folder, "orvel-pictures")).filter((name) => name.startsWith(id));
  expect(kept()).toHaveLength(1);
  expect(await ada.ask(`DELETE media/${id}`)).toMatchObject({ ok: true, deleted: true, id });
  expect(kept()).toEqual([]);
  expect((await bo.ask(`GET boards/${board.id}?limit=72`)).media).toEqual([]);
  expect((await bo.ask(`GET media/${id}`)).status).toBe(404);
});
