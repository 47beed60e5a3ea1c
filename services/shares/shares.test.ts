/*
 * Runs one service for all tests here and drives it through its routes as one signed-up account. A
 * test uploads files, saves a document whose text mentions their keys, switches the link on and
 * then asks without the account's token what that link yields. Service and account are shared, but
 * each test takes a fresh project id, so none needs another to have run first.
 */
import { gzipSync } from "node:zlib";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

async function upload(bytes = "x"): Promise<string> {
  const json = { filename: "a.png", contentType: "image/png", size: bytes.length, assetType: "assets" };
  const { putUrl, key } = await velk.askJson("POST /v1/upload-presign", { token, json });
  await velk.ask(`PUT ${putUrl}`, { bytes });
  return key;
}
/**
 * The base is the version that the save builds on: 0 for a first save, 1 for the next, which then
 * becomes version 2.
 */
const save = (id: string, baseVersion: number, bytes: string | Buffer<ArrayBuffer>) => {
  const query = new URLSearchParams({
    id,
    baseVersion: `${baseVersion}`,
    sha256: "a",
    format: "3",
    name: "Film",
  });
  return velk.ask(`POST /v1/studio/save?${query}`, { token, bytes });
};
const share = (id: string, on: boolean) => velk.askJson("POST /v1/studio/share", { token, json: { id, on } });
/**
 * Turns the page's address into the route's path: "/view/abc" becomes "/v1/studio/shared/abc".
 */
const pathOf = (url: string) => `/v1/studio/shared/${new URL(url).pathname.slice("/view/".length)}`;

it("shows the newest version and its media to whoever has the link, until it is off", async () => {
  const id = nanoid();
  // One key stands only in the old version, one only in the newest and one in neither, so signing
  // all three has to yield just the second.
  const [dropped, shown, other] = [await upload(), await upload(), await upload()];
  await velk.askJson("POST /v1/studio/project", { token, json: { id, name: "Film" } });
  expect(await share(id, true)).toMatchObject({ status: 409, error: "not_saved" });
  await save(id, 0, `old ${dropped}`);
  const { link } = await share(id, true);
  expect((await share(id, true)).link).toEqual(link);
  await save(id, 1, `new ${shown}`);

  const path = pathOf(link.url);
  const sign = () => velk.askJson(`POST ${path}/sign`, { json: { keys: [dropped, shown, other] } });
  expect(await velk.askJson(`GET ${path}`)).toMatchObject({
    project: { name: "Film" },
    shared_by: { name: "" },
  });
  const document = await velk.ask(`GET ${path}/doc`);
  expect([document.headers.get("x-velk-doc-version"), await document.text()]).toEqual(["2", `new ${shown}`]);
  const { urls } = await sign();
  expect(Object.keys(urls)).toEqual([shown]);
  expect(await (await fetch(urls[shown])).text()).toBe("x");
  const read = await velk.askJson(`GET /v1/studio/share?id=${id}`, { token });
  // Describing the film, reading its document, signing and fetching a file count as one opening
  // together.
  expect(read.link).toEqual({ ...link, opened: 1 });

  expect((await share(id, false)).link).toBeNull();
  // The last of these was signed while the link was on: switching it off has to end addresses
  // already handed out, too.
  const answers = [await sign(), await velk.ask(`GET ${path}/doc`), await fetch(urls[shown])];
  expect(answers.map(({ status }) => status)).toEqual([404, 404, 404]);
  // Switching on again makes a new token, so the old link stays dead.
  const next = pathOf((await share(id, true)).link.url);
  expect([
    next === path,
    (await velk.ask(`GET ${path}`)).status,
    (await velk.ask(`GET ${next}`)).status,
  ]).toEqual([false, 404, 200]);
  await velk.ask("POST /v1/studio/delete", { token, json: { id } });
  expect((await velk.ask(`GET ${next}`)).status).toBe(404);
});

it.each([
  ["at the end of a long document", (key: string) => " ".repeat(9 * 2 ** 20) + key],
  [
    "among thousands of names that stand for nothing",
    (key: string) => {
      // Each has 75 characters, so with the commas about 4.5 million follow the one real key.
      const invented = Array.from({ length: 60_000 }, (_, at) =>
        `users/${"a".repeat(36)}/${at}`.padEnd(75, "0"),
      );
      return [key, ...invented].join();
    },
  ],
])("finds a film's photo %s", async (_, write) => {
  const [id, key] = [nanoid(), await upload()];
  await save(id, 0, gzipSync(write(key)));
  const { link } = await share(id, true);
  const { urls } = await velk.askJson(`POST ${pathOf(link.url)}/sign`, { json: { keys: [key] } });
  expect(Object.keys(urls)).toEqual([key]);
});

it("tells nobody with a link where a recording was made, whichever part of the file they ask for", async () => {
  // A tag's header takes ten bytes, the last of which gives the length of what follows: 4, for
  // "Oslo" at bytes 10 to 13.
  const [id, key] = [nanoid(), await upload("ID3\x04\0\0\0\0\0\x04Oslo, sung")];
  await save(id, 0, key);
  const { link } = await share(id, true);
  const { urls } = await velk.askJson(`POST ${pathOf(link.url)}/sign`, { json: { keys: [key] } });
  const read = async (Range = "") => (await fetch(urls[key], { headers: Range ? { Range } : {} })).text();
  // Bytes 12 to 17 begin inside the tag, so "lo" must come as two zeros before ", su". Blanking
  // keeps the length, and with it the offsets.
  const all = await Promise.all([read(), read("bytes=12-17"), read("bytes=14-")]);
  expect(all).toEqual(["ID3\x04\0\0\0\0\0\x04\0\0\0\0, sung", "\0\0, su", ", sung"]);
});
