import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let token: string;
const film = {
  projectId: null,
  projectName: "Teaser",
  sceneName: "Story",
  kind: "video",
  format: "mp4",
  width: 1920,
  height: 1080,
  fps: 30,
  durationSec: 2.5,
  bytes: 4000,
  files: 1,
  platform: "web",
  version: "1.0.0",
};

// A tenth of this room holds two copies of 40 kB.
const ROOM_GB = String(900_000 / 2 ** 30);
beforeAll(async () => {
  velk = await startTestService({ VELK_ROOM_GB: ROOM_GB });
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

const add = async (more: object = {}): Promise<number> =>
  (await velk.askJson("POST /v1/studio/exports", { token, json: { ...film, copy: "coming", ...more } })).id;
const putCopy = (id: number, bytes: string) =>
  velk.askJson(`PUT /v1/studio/exports/${id}/copy`, { token, bytes });
const list = async () => (await velk.askJson("GET /v1/studio/exports", { token })).exports;

it("keeps the first copy of a film, the newest copies, and none of a deleted one", async () => {
  const bytes = (letter: string) => letter.repeat(40_000);
  const first = await add();
  for (const letter of "ab") expect((await putCopy(first, bytes(letter))).status).toBe(200);
  const [{ copyUrl, ...told }] = await list();
  expect(told).toMatchObject({ ...film, id: first, copy: "there" });
  expect(await (await fetch(copyUrl)).text()).toBe(bytes("a"));

  const [second, third] = [await add(), await add()];
  for (const id of [second, third]) await putCopy(id, bytes("c"));
  const shown = (await list()).map(({ id, copy }: { id: number; copy: string }) => [id, copy]);
  expect(shown).toEqual([
    [third, "there"],
    [second, "there"],
    [first, "none"],
  ]);
  expect((await fetch(copyUrl)).status).toBe(403);

  const lost = await add();
  await velk.ask(`DELETE /v1/studio/exports/${lost}/copy`, { token });
  expect((await list())[0].copy).toBe("missing");
  for (const { id } of await list()) await velk.ask(`DELETE /v1/studio/exports/${id}`, { token });
  expect(await list()).toEqual([]);
  const { db } = await velk.service.awake;
  expect(await db.query("select key from objects where key like '%_export.mp4'")).toEqual([]);
});

it("takes no copy of a film from before the person turned them off", async () => {
  const choose = (on: boolean) => velk.ask("POST /v1/studio/export-copies", { token, json: { on } });
  const id = await add();
  await choose(false);
  expect(await putCopy(id, "film")).toMatchObject({ status: 409 });
  expect((await list())[0].copy).toBe("none");
  await choose(true);
  await velk.ask(`DELETE /v1/studio/exports/${id}`, { token });
});

it("reads the list page by page", async () => {
  const ids = [];
  for (let count = 0; count < 101; count++) ids.unshift(await add({ copy: "none" }));
  const { exports, next } = await velk.askJson("GET /v1/studio/exports", { token });
  expect(exports.map(({ id }: { id: number }) => id)).toEqual(ids.slice(0, 100));
  const rest = await velk.askJson(`GET /v1/studio/exports?before=${next}`, { token });
  expect([rest.exports[0].id, rest.exports.length, rest.next]).toEqual([ids[100], 1, null]);
});

it("says before a file is sent that there is no room for it", async () => {
  const json = { filename: "a.mp4", contentType: "video/mp4", size: 900_001, assetType: "assets" };
  for (const path of ["upload-presign", "upload-multipart-init"]) {
    const answer = await velk.askJson(`POST /v1/${path}`, { token, json });
    expect([answer.status, answer.error]).toEqual([413, "quota_exceeded"]);
  }
});
