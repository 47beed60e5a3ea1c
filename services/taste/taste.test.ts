/*
 * Checks the taste routes over HTTP against a running service, with one administrator and one
 * ordinary person. The tests share the service and its data and depend on their order: the first
 * confirms the mail addresses, without which the administrator's requests in the later ones would
 * be refused. What one test uploads, removes or logs is still in effect for the next.
 */
import type { TasteItem } from "@contracts/taste";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

/**
 * `atob` gives one character per byte, and the callback turns each into its number.
 */
const PHOTO = Uint8Array.from(atob("UklGRhoAAABXRUJQVlA4TA0AAAAvAAAAEAcQERGIiP4HAA=="), (letter) =>
  letter.charCodeAt(0),
);

/**
 * One service for all tests, closed at the end.
 */
let velk: TestService;
let head: string;
let ada: string;
// The address of `head` is the one named in the settings. Signing up leaves both addresses
// unconfirmed, which the first test needs.
beforeAll(async () => {
  velk = await startTestService({ VELK_ADMINISTRATORS: "head@velk.example" });
  ({ token: head } = await velk.signUp("head@velk.example"));
  ({ token: ada } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

/**
 * Works only after the first test has confirmed the administrator's address.
 */
const list = async (): Promise<TasteItem[]> =>
  (await velk.ask("GET /v1/taste/items", { token: head })).json();
const search = (query: object) =>
  velk.askJson(`GET /v1/taste/search?${new URLSearchParams({ ...query })}`, { token: ada });

it("lets only administrators write, and only once their address is confirmed", async () => {
  expect((await velk.ask("GET /v1/taste/items", { token: head })).status).toBe(403);
  // Confirms both people, so that the last 403 shows that a confirmed address alone gives no
  // rights.
  const { db } = await velk.service.awake;
  await db.query("update people set email_confirmed_at = now()");
  expect((await velk.ask("GET /v1/taste/items", { token: head })).status).toBe(200);
  expect((await velk.ask("GET /v1/taste/items", { token: ada })).status).toBe(403);
});

it("begins with references that everybody who is signed in finds and sees", async () => {
  const kinds = await (await velk.ask("GET /v1/taste/kinds", { token: ada })).json();
  expect(kinds).toContainEqual({ name: "Posters", count: 9, roles: ["design"], subjects: ["poster"] });
  // Two of the nine posters have the style `swiss`. With a count of 1 the answer holds one of
  // them, while the total still says 2.
  const { refs, total } = await search({ kind: "posters", style: "swiss", count: "1" });
  expect([refs.length, total]).toEqual([1, 2]);
  // Fetched without a token: the signature in the address is enough.
  for (const address of [refs[0].url, refs[0].thumb_url]) {
    const picture = await fetch(address);
    expect([picture.status, picture.headers.get("content-type")]).toEqual([200, "image/webp"]);
  }
  expect((await fetch(refs[0].url.replace(/signature=.*/, "signature=guessed"))).status).toBe(403);
  // A page beyond the end is empty, yet keeps the total.
  expect(await search({ discipline: "poster", page: "9" })).toMatchObject({ refs: [], total: 9 });
});

it("takes a reference in, and gives it to assistants once it is approved", async () => {
  const id = "ref-abc123";
  const send = (part: string) =>
    velk.askJson(`POST /v1/taste/upload?id=${id}&part=${part}`, {
      token: head,
      bytes: PHOTO,
      headers: { "Content-Type": "image/webp" },
    });
  const [media, thumb] = [await send("media"), await send("thumb")];
  const tags = [{ facet: "discipline", slug: "logo", source: "human", confidence: null }];
  const item = { id, kind: "image", width: 1, height: 1, measures: { folders: ["Logos"] }, tags };
  const save = (json: object[]) => velk.askJson("POST /v1/taste/items", { token: head, json });
  // A key under which nothing was uploaded.
  const lost = { ...item, media_key: `taste/${id}/lost`, thumb_key: thumb.key };
  expect((await save([lost])).errors).toEqual(["The file has not arrived."]);
  expect((await save([{ ...lost, media_key: media.key }])).errors).toEqual([]);
  // Saves just one field. The width sent before is still there in the search further down.
  expect((await save([{ id, why: "One line." }])).errors).toEqual([]);
  expect((await search({ discipline: "logo" })).refs).toEqual([]);

  // Each save names one facet and leaves the tags of the other alone. The style is saved first but
  // expected last.
  const style = { ...tags[0], facet: "style", slug: "swiss" };
  await save([{ id, facet: "style", tags: [style] }]);
  await save([{ id, facet: "discipline", tags }]);
  await velk.ask("POST /v1/taste/status", { token: head, json: { ids: [id], status: "approved" } });
  const [found] = (await search({ discipline: "logo" })).refs;
  expect(found).toMatchObject({ id, why: "One line.", width: 1, tags: [...tags, style] });
  expect((await fetch(found.url)).status).toBe(200);

  const before = await list();
  // Seeds have no `media_key`, so the removal covers an uploaded reference and a seeded one.
  const seed = before.find(({ media_key }) => !media_key)!.id;
  await velk.ask("POST /v1/taste/remove", { token: head, json: { ids: [id, seed] } });
  expect((await list()).length).toBe(before.length - 2);
  // The address was signed before the removal and stops working with it.
  expect((await fetch(found.url)).status).toBe(403);
  expect((await save([{ id, why: "Late." }])).errors).toEqual(["This reference is no longer there."]);
});

it("keeps what assistants cite, and the guides by their versions", async () => {
  const context = { project: "p", frame: "Poster", refs: ["ref-abc123"], adapted: "The crop" };
  expect((await velk.ask("POST /v1/taste/log", { token: ada, json: context })).status).toBe(200);
  const log = await (await velk.ask("GET /v1/taste/log", { token: head })).json();
  // The array must match in length too, so this is the only entry in the log.
  expect(log).toMatchObject([{ context }]);

  const topics = { brand: { title: "Brand", body: "Begin with the idea." } };
  const save = () =>
    velk.askJson("PUT /v1/taste/guides", { token: head, json: { topics, checks: "No drop shadows" } });
  expect([(await save()).version, (await save()).version]).toEqual([1, 2]);
  // Version 2 is current by now, so a save based on version 1 is refused, and the guides read
  // below are unchanged.
  const late = { topics: {}, checks: "", version: 1 };
  expect((await velk.ask("PUT /v1/taste/guides", { token: head, json: late })).status).toBe(409);
  const guides = await velk.askJson("GET /v1/taste/guides", { token: ada });
  expect(guides).toMatchObject({ version: 2, topics, checks: "No drop shadows" });
});
