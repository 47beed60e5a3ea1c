/*
 * Takes templates through their life against a running service: projects are saved, published,
 * used by another account, replaced, hidden and deleted. The tests share that service and its
 * database and need their order, as the last one reads the template that the one before has left
 * published. Ada and bea are named as administrators and may publish; `other` is not.
 */
import { gunzipSync, gzipSync } from "node:zlib";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { removeFilesOfNobody } from "../objects";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let ada: { id: string; token: string };
let other: { id: string; token: string };

beforeAll(async () => {
  velk = await startTestService({ VELK_ADMINISTRATORS: "ada@example.com, bea@example.com" });
  ada = await velk.signUp("ada@example.com");
  other = await velk.signUp("other@example.com");
  const { db } = await velk.service.awake;
  // `signUp` sets no confirmation time, so this gives one to everybody there by now. Whoever signs
  // up later, like bea, needs the statement again.
  await db.query("update people set email_confirmed_at = now()");
});
afterAll(() => velk.close());

const listing = { title: "Launch kit", description: "", category: "general", tags: [], status: "published" };

/** A saved project that shows a picture. */
async function saveProject({ token }: typeof ada, picture: string) {
  // `length` counts characters, which equals the bytes sent only while a picture is plain ASCII,
  // as those here are.
  const json = { filename: "a.png", contentType: "image/png", size: picture.length, assetType: "assets" };
  const { putUrl, key } = await velk.askJson("POST /v1/upload-presign", { token, json });
  await velk.ask(`PUT ${putUrl}`, { bytes: picture });
  await velk.askJson("POST /v1/save-asset", { token, json: { key, name: "a", mime: "image/png" } });
  const id = nanoid();
  // The key stands alone and inside a longer string, so that a copy must change both places. The
  // 50,000 é take 100,000 bytes unpacked but very little packed, which the check of `used` below
  // relies on.
  await save(
    token,
    id,
    0,
    JSON.stringify({ projectId: id, key, text: "é".repeat(50_000), again: `x/${key}?y` }),
  );
  return { id, key };
}
const save = (token: string, id: string, baseVersion: number, text: string, pack = gzipSync) => {
  const query = new URLSearchParams({
    id,
    baseVersion: `${baseVersion}`,
    sha256: "a",
    format: "3",
    name: "A",
  });
  return velk.ask(`POST /v1/studio/save?${query}`, { token, bytes: pack(text) });
};
const publish = (token: string, projectId: string, more: object = {}) =>
  velk.askJson("POST /v1/studio/templates", {
    token,
    json: { ...listing, projectId, slug: "launch-kit", ...more },
  });
async function readDocument(token: string, id: string) {
  const body = await velk.ask(`GET /v1/studio/version?id=${id}&version=1`, { token });
  return JSON.parse(gunzipSync(Buffer.from(await body.arrayBuffer())).toString());
}
const readPicture = async (token: string, key: string) => {
  const { urls } = await velk.askJson("POST /__sign", { token, json: { keys: [key] } });
  return urls[key] ? (await fetch(urls[key])).text() : null;
};
const begin = async (token: string, projectId = nanoid()) =>
  (await velk.askJson("POST /v1/studio/templates/launch-kit/use", { token, json: { projectId } })).project;

it("refuses a project that can't be read to its end", async () => {
  const id = nanoid();
  // Gzip ends in an 8-byte trailer, so dropping nine bytes also cuts into the packed data, and
  // unpacking fails only at the end. Publishing must leave the slug free, too: the next test
  // expects version 1 for it.
  await save(ada.token, id, 0, "a project", (text) => gzipSync(text).subarray(0, -9));
  expect((await publish(ada.token, id)).status).toBe(500);
});

/** A recording that says where it was made, and what others get of it. */
const [SONG, BARE] = ["Oslo", "\0\0\0\0"].map((place) => `ID3\x04\0\0\0\0\0\x04${place}, sung`) as [
  string,
  string,
];

it("outlives its publisher's project, files and account, and tells nothing of them", async () => {
  const { id, key } = await saveProject(ada, "a picture");
  expect(await publish(ada.token, nanoid())).toMatchObject({ status: 404 });
  const requestId = crypto.randomUUID();
  // The same `requestId` sent twice gives version 1 both times: a repeated request is neither a
  // second version nor a clash over the slug.
  for (let times = 0; times < 2; times++) {
    const { template } = await publish(ada.token, id, { requestId });
    expect(template).toMatchObject({ slug: "launch-kit", version: 1, assetCount: 1, missingKeys: [] });
  }
  const { templates } = await velk.askJson("GET /v1/studio/templates");
  expect(templates[0]).not.toHaveProperty("sourceProjectId");
  const seenBy = async ({ token }: typeof ada) =>
    (await velk.askJson("GET /v1/studio/templates?drafts=1", { token })).templates[0];
  expect(await seenBy(ada)).toMatchObject({ sourceProjectId: id });
  const first = await begin(other.token);
  expect(first).toMatchObject({ name: "Launch kit", version: 1 });

  // What they add afterwards is theirs alone, until they publish again.
  await publish(ada.token, (await saveProject(ada, SONG)).id, { replace: 1 });
  // The publish before it has moved the template from version 1 to 2, so a replacement that still
  // names 1 is refused.
  expect(await publish(ada.token, id, { replace: 1 })).toMatchObject({ status: 409, error: "version_moved" });
  const leave = { token: ada.token, json: { password: "long enough" } };
  expect((await velk.ask("POST /backend/functions/v1/delete-account", leave)).status).toBe(200);
  // This runs before the second `begin`, so what follows shows that the template does without
  // ada's own files.
  await removeFilesOfNobody(await velk.service.awake);

  const second = await begin(other.token);
  // The first project keeps the picture it began with, though the template has been replaced
  // since. The second gets the new one, with the four letters of the place turned into four zero
  // bytes.
  for (const [project, picture] of [
    [first, "a picture"],
    [second, BARE],
  ] as const) {
    const text = await readDocument(other.token, project.id);
    expect(JSON.stringify(text)).not.toContain(ada.id);
    expect(text).toMatchObject({ projectId: project.id, text: "é".repeat(50_000), again: `x/${text.key}?y` });
    expect(await readPicture(other.token, text.key)).toBe(picture);
    // A later version may still name it.
    await save(other.token, project.id, 1, JSON.stringify(text));
    expect(await readPicture(other.token, text.key)).toBe(picture);
  }
  expect(await readPicture(other.token, key)).toBeNull();
  const { db } = await velk.service.awake;
  const rooms = await db.query<{ used: number }>("select used from rooms where person_id = $1", [other.id]);
  // Two projects with 100,000 bytes of é each stay below this, so the unpacked size isn't what is
  // counted.
  expect(rooms[0]!.used).toBeLessThan(50_000);
});

it("gives a name to one of those who publish at the same moment", async () => {
  const bea = await velk.signUp("bea@example.com");
  const { db } = await velk.service.awake;
  await db.query("update people set email_confirmed_at = now()");
  // The project of somebody else's template isn't hers to open.
  const { templates } = await velk.askJson("GET /v1/studio/templates?drafts=1", { token: bea.token });
  expect(templates[0]).not.toHaveProperty("sourceProjectId");
  const { id } = await saveProject(bea, "x");
  // None of the six sends a `requestId`, so they are rivals and not repeats: one gets the slug,
  // five get 409.
  const answers = await Promise.all(
    Array.from({ length: 6 }, () => publish(bea.token, id, { slug: "teaser" })),
  );
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409, 409, 409, 409, 409]);
  expect(answers.find(({ status }) => status === 409)).toMatchObject({ error: "slug_taken" });
  expect((await publish(bea.token, id, { slug: "teaser", replace: 1 })).template.version).toBe(2);

  const draft = { token: bea.token, json: { status: "draft" } };
  await velk.askJson("PATCH /v1/studio/templates/teaser", draft);
  // Gives undefined for an answer without `templates`, which tells a refusal from a list that only
  // lacks the slug.
  const listed = async (path: string, token?: string) =>
    (await velk.askJson(`GET /v1/studio/templates${path}`, { token })).templates?.map(
      ({ slug }: { slug: string }) => slug,
    );
  expect(await listed("")).not.toContain("teaser");
  expect(await listed("?drafts=1", other.token)).toBeUndefined();
  expect(await listed("?drafts=1", bea.token)).toContain("teaser");
  await velk.ask("DELETE /v1/studio/templates/teaser", { token: bea.token });
  expect(await listed("?drafts=1", bea.token)).not.toContain("teaser");
});
