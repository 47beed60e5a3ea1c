/*
 * Tests the library through the HTTP routes of a started test service, and at times straight
 * through its database. The tests upload small files, name them in saved projects or elsewhere,
 * and check what is kept, binned, listed or removed. They share one service and the person behind
 * token, so they look for their own files by key or sign up somebody else. Days in the bin pass by
 * tidyAfter, which moves the dates back.
 */
import { gzipSync } from "node:zlib";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { areas } from "../areas";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

const post = (path: string, json: unknown, as = token) => velk.askJson(`POST ${path}`, { token: as, json });

/**
 * Uploads the bytes but doesn't file them: the key has no row in the library until save-asset is
 * asked.
 */
async function send(as = token): Promise<string> {
  const wish = { filename: "film.mp4", contentType: "video/mp4", size: 4, assetType: "assets" };
  const { putUrl, key } = await post("/v1/upload-presign", wish, as);
  await velk.ask(`PUT ${putUrl}`, { bytes: "film" });
  return key;
}
const file = (key: string, as = token, more = {}) =>
  post("/v1/save-asset", { key, name: "film.mp4", mime: "video/mp4", ...more }, as);
async function upload(as = token): Promise<string> {
  const key = await send(as);
  await file(key, as);
  return key;
}

/** Saves a project whose document names the media. */
async function save(id: string, baseVersion: number, keys: string[], as = token) {
  // baseVersion is the version that the save builds on: 0 for a new project, 1 for the save after
  // it.
  const query = { id, baseVersion: `${baseVersion}`, sha256: "a", format: "1", name: `Project ${id}` };
  // The padding takes 140,000 bytes in UTF-8, two for each letter, so the media addresses come
  // only after a long stretch of text that isn't ASCII.
  const json = {
    padding: "ä".repeat(70_000),
    assets: keys.map((key) => ({ url: `http://velk/v1/media/${key}` })),
  };
  const bytes = new Uint8Array(gzipSync(JSON.stringify(json)));
  const answer = await velk.askJson(`POST /v1/studio/save?${new URLSearchParams(query)}`, {
    token: as,
    bytes,
  });
  expect(answer.status).toBe(200);
}

/**
 * Moves the dates of everything in the bin back, then tidies. What this very run puts into the bin
 * gets the present time, so it takes another call with 31 to remove it.
 */
async function tidyAfter(days: number) {
  const service = await velk.service.awake;
  await service.db.query("update library_rows set deleted_at = deleted_at - $1 * interval '1 day'", [days]);
  for (const area of areas) await area.tidyForAll?.(service);
}

/**
 * Null means that no address is given out for the key, as the tests expect once a file is gone.
 */
async function read(key: string) {
  const { urls } = await post("/__sign", { keys: [key] });
  return urls[key] ? (await velk.ask(`GET ${urls[key]}`)).text() : null;
}
const listed = async (path: string) =>
  (await velk.askJson(`GET ${path}`, { token })).rows.map((row: { path: string }) => row.path);

// A case gives what happens to the film before the project is deleted and, in the last one, what
// happens only after recycling.
it.each<
  [string, (copy: string, film: string) => Promise<unknown>, ((copy: string, film: string) => unknown)?]
>([
  ["another project", (copy, film) => save(copy, 0, [film])],
  ["an older version", (copy, film) => save(copy, 0, [film]).then(() => save(copy, 1, []))],
  [
    "a copy that waits to be saved",
    (id, film) => post("/v1/studio/project", { id, name: "Copy", media: [film] }),
  ],
  ["a copy of which nobody knew yet", async () => {}, (copy, film) => save(copy, 0, [film])],
])("keeps the film of a deleted project for %s", async (_, before, later) => {
  const [id, copy, film, unused] = [nanoid(), nanoid(), await upload(), await upload()];
  await save(id, 0, [film, unused]);
  await before(copy, film);
  await post("/v1/studio/delete", { id });
  // The page names no paths, so what is recycled comes from the service's own record of the
  // deleted project.
  const told = await post("/v1/library/recycle", { project: id, paths: [] });
  // Where the copy becomes known only later, nothing holds the film yet, so both files go into the
  // bin.
  expect(told.deleted.sort()).toEqual((later ? [film, unused] : [unused]).sort());
  expect(told.kept.length).toBe(later ? 0 : 1);
  await later?.(copy, film);
  await tidyAfter(31);
  // In the last case the film lay in the bin for 31 days too, but emptyBin finds it in use and
  // puts it back, since no person had thrown it away.
  expect([await read(film), await read(unused)]).toEqual(["film", null]);
  expect(await listed("/v1/library")).toContain(film);

  // No page recycles this time: the first tidying bins the film, and the second removes it after
  // its 31 days.
  await post("/v1/studio/delete", { id: copy });
  await tidyAfter(0);
  expect(await listed("/v1/library/bin")).toContain(film);
  await tidyAfter(31);
  expect(await read(film)).toBe(null);
});

it("keeps the picture behind a saved look when the project goes that it came from", async () => {
  const [id, picture, other] = [nanoid(), await upload(), await upload()];
  await save(id, 0, [picture, other]);
  const looks = [{ name: "Fjord", assets: [{ remote: { key: picture } }] }];
  await velk.askJson("PUT /v1/studio/prefs", { token, json: { recordingPresets: looks } });
  await post("/v1/studio/delete", { id });
  const { deleted, kept } = await post("/v1/library/recycle", { project: id, paths: [] });
  // The saved look counts as a user of the picture just as a project does, under a name of its
  // own.
  expect([deleted, kept]).toEqual([[other], [{ path: picture, projects: ["Saved looks"] }]]);
  await tidyAfter(31);
  expect([await read(picture), await read(other)]).toEqual(["film", null]);
});

it("gives nobody a hold on the film of somebody else", async () => {
  const ben = await velk.signUp("ben@example.com");
  const film = await upload();
  // Ben's project names Ada's film. That gives him no row to recycle, and it doesn't keep hers out
  // of the bin.
  await save(nanoid(), 0, [film], ben.token);
  expect(await post("/v1/library/recycle", { paths: [film] }, ben.token)).toMatchObject({ absent: [film] });
  expect(await post("/v1/library/recycle", { paths: [film] })).toMatchObject({ deleted: [film], kept: [] });
});

it("keeps the film of a project that is filed as another one's picture, or as a second copy", async () => {
  const [film, unfiled, other] = [await upload(), await send(), await send()];
  await save(nanoid(), 0, [film, unfiled]);
  expect((await post("/v1/library/recycle", { paths: [film] })).kept).toHaveLength(1);
  // The film isn't the key that thumbKeyOf gives for the other file, so it must not become its
  // picture. Otherwise the picture sent next would replace it, and the film would be removed as
  // the old one.
  const { row } = await file(other, token, { thumbKey: film });
  await velk.ask(`PUT /v1/library/rows/${row.id}/thumb`, { token, bytes: "picture" });
  // It has the name and bytes of the film and comes as new, but a project names its key, so it may
  // not give way to the film.
  await file(unfiled, token, { isNew: true });
  // The same with a project saved just before the filing, which save may first have to read
  // through noteMediaAround.
  const late = await send();
  await save(nanoid(), 0, [late]);
  await file(late, token, { isNew: true });
  expect(await Promise.all([film, unfiled, late].map(read))).toEqual(["film", "film", "film"]);
});

it("has a file once that two devices send at the same time", async () => {
  const { token: ben } = await velk.signUp("ben.twice@example.com");
  const { token: cleo } = await velk.signUp("cleo.twice@example.com");
  const send = async (bytes: string, name = "film.mp4", as = ben) => {
    const wish = { filename: name, contentType: "video/mp4", size: 4, assetType: "assets" };
    const { putUrl, key } = await post("/v1/upload-presign", wish, as);
    await velk.ask(`PUT ${putUrl}`, { bytes });
    return { key, save: () => post("/v1/save-asset", { key, name, mime: "video/mp4", isNew: true }, as) };
  };
  const others = await send("film", "film.mp4", cleo);
  // The same file twice, then other bytes of the same size, then the same bytes by another name:
  // only the first two may become one.
  const sent = [await send("film"), await send("film"), await send("mlif"), await send("film", "copy.mp4")];
  const saved = await Promise.all(sent.map(({ save }) => save()));
  const [first, second, ...rest] = saved.map(({ row }) => row.path);
  expect(second).toBe(first);
  expect(rest).toEqual(sent.slice(2).map(({ key }) => key));
  expect((await others.save()).row.path).toBe(others.key);
  // The answer was lost.
  const again = await Promise.all(sent.map(({ save }) => save()));
  // The upload that gave way as a second copy is gone, so filing it again is refused; the other
  // three have their rows already.
  expect(again.map(({ status }) => status).sort()).toEqual([200, 200, 200, 400]);
  // Two that came before the service told bytes apart may differ.
  const { db } = await velk.service.awake;
  // Both have the same name and four bytes, and no digest is left to compare, yet each must keep
  // its own key.
  const early = [await send("1999", "early.mp4"), await send("2000", "early.mp4")];
  await db.query("update stored_files set digest = null");
  for (const { key, save } of early) expect((await save()).row.path).toBe(key);
  // Nobody gets rid of another one's file by it.
  const stolen = { key: others.key, name: "film.mp4", mime: "video/mp4", isNew: true };
  expect((await post("/v1/save-asset", stolen, ben)).error).toBe("upload_not_found");
  expect((await others.save()).row.path).toBe(others.key);
});

it("frees room when the bin is emptied, and keeps there what is still in use", async () => {
  const { db } = await velk.service.awake;
  const used = async () =>
    (await db.query<{ used: number }>("select sum(used)::bigint as used from rooms"))[0]!.used;
  const [film, other, id] = [await upload(), await upload(), nanoid()];
  await save(id, 0, [film]);
  // The newest version drops the film, but the older one still needs it.
  await save(id, 1, []);
  const rows = (await velk.askJson("GET /v1/library", { token })).rows as { id: string; path: string }[];
  const rowOf = (path: string) => rows.find((row) => row.path === path)!.id;
  const remove = (path: string) => velk.askJson(`DELETE /v1/library/${path}`, { token });
  expect(await remove(`rows/${rowOf(film)}`)).toEqual({ status: 200 });
  expect(await remove(`rows/${rowOf(other)}`)).toEqual({ status: 200 });
  expect(await remove(`bin/${rowOf(film)}`)).toMatchObject({ error: "in_use", projects: [`Project ${id}`] });
  const before = await used();
  expect(await remove(`bin/${rowOf(other)}`)).toEqual({ status: 200 });
  expect(before - (await used())).toBe(4096);
  expect(await read(other)).toBe(null);
  await tidyAfter(31);
  // The person threw the film away, so it stays in the bin although a project uses it: neither
  // removed nor put back.
  expect(await read(film)).toBe("film");
  expect(await listed("/v1/library/bin")).toContain(film);
});

it("lists a large library piece by piece, and then only what has changed", async () => {
  const person = await velk.signUp("cleo@example.com");
  const ask = (name: string, json?: unknown) => velk.askJson(name, { token: person.token, json });
  const paths: string[] = [];
  for (let i = 0; i < 5; i++) paths.push(await upload(person.token));
  const { db } = await velk.service.awake;
  // As after an import: all of the same moment.
  await db.query(
    "update library_rows set created_at = now(), changed_at = now() - interval '1 hour' where person_id = $1",
    [person.id],
  );
  // The five rows come in pieces of 2, 2 and 1; as they share one moment, their order rests on the
  // id alone.
  const first = await ask("GET /v1/library?limit=2");
  expect(first).toMatchObject({ total: 5, truncated: true });
  const found = [...first.rows];
  for (let next = first.next; next; ) {
    const piece = await ask(`GET /v1/library?limit=2&after=${next}`);
    found.push(...piece.rows);
    next = piece.next;
  }
  expect(found.map(({ path }) => path).sort()).toEqual(paths.sort());

  const [renamed, gone] = found;
  await ask(`PATCH /v1/library/rows/${renamed.id}`, { name: " Sea " });
  await ask(`DELETE /v1/library/rows/${gone.id}`);
  // The changes dated an hour back keep the untouched rows out, even with the minute of overlap
  // that list allows.
  const news = await ask(`GET /v1/library?since=${first.at}`);
  expect(news.rows).toEqual([{ ...renamed, name: "Sea" }]);
  expect(news).toMatchObject({ removed: [gone.id], total: 4 });
});

it("keeps files in folders, no two of a name side by side and none inside itself", async () => {
  const ask = (name: string, json?: unknown) => velk.askJson(name, { token, json });
  const make = async (name: string, parent_id: string | null = null) =>
    (await ask("POST /v1/library/folders", { name, parent_id })).folder;
  const trips = await make(" Trips ");
  const alps = await make("Alps", trips.id);
  expect(trips.name).toBe("Trips");
  const film = await upload();
  const { rows } = await ask("GET /v1/library");
  const { id } = rows.find((row: { path: string }) => row.path === film);
  expect((await ask(`PATCH /v1/library/rows/${id}`, { folder_id: alps.id })).row.folder_id).toBe(alps.id);

  // Names clash regardless of case, and Trips can't move into Alps, which lies inside it.
  const refusals: [string, unknown, string][] = [
    ["POST /v1/library/folders", { name: "trips" }, "duplicate_name"],
    ["POST /v1/library/folders", { name: "  " }, "name_required"],
    [`PATCH /v1/library/folders/${trips.id}`, { parent_id: alps.id }, "inside_itself"],
  ];
  for (const [name, json, error] of refusals) expect(await ask(name, json)).toMatchObject({ error });
  await ask(`DELETE /v1/library/folders/${trips.id}`);
  const after = await ask("GET /v1/library");
  // The inner folder goes with the outer one, while the film stays and lies at the top again.
  expect(after.folders).toEqual([]);
  expect(after.rows.find((row: { path: string }) => row.path === film).folder_id).toBe(null);
});

it("shows small pictures by the address in the list, and keeps no old ones", async () => {
  const film = await upload();
  const { rows } = await velk.askJson("GET /v1/library", { token });
  const { id } = rows.find((row: { path: string }) => row.path === film);
  const put = (bytes: string) =>
    velk.askJson(`PUT /v1/library/rows/${id}/thumb?tw=4&th=2&duration=1.5`, { token, bytes });
  const first = await put("one");
  const { row } = await put("two");
  expect(row.meta).toEqual({ tw: 4, th: 2, duration: 1.5 });
  expect(await (await velk.ask(`GET ${row.thumb_url}`)).text()).toBe("two");
  const { urls } = await velk.askJson("POST /__sign", { token, json: { keys: [film] } });
  expect(await (await velk.ask(`GET ${urls[film]}&small=true`)).text()).toBe("two");
  // The second picture got a new key and the first was removed, so its address fails although it
  // was signed for a week.
  expect((await velk.ask(`GET ${first.row.thumb_url}`)).status).toBe(403);
});
