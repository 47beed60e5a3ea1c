/*
 * Tests, by requests to one running service, what is kept about people, who can read it and what
 * goes when an account is deleted. All tests share that service with its database and folders, so
 * each signs up people under addresses of its own. Where answers don't show enough, the tests look
 * at the rows of all tables and at the files on disk.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

/**
 * Goes the way of a page: asks for an address, puts the bytes there, then saves the asset under
 * its key. The size is the length of the string, which is the number of bytes only for plain ASCII
 * text.
 */
async function upload(token: string, bytes: string) {
  const wish = { filename: "a.png", contentType: "image/png", size: bytes.length, assetType: "assets" };
  const { putUrl, key } = await velk.askJson("POST /v1/upload-presign", { token, json: wish });
  await velk.ask(`PUT ${putUrl}`, { bytes });
  await velk.ask("POST /v1/save-asset", { token, json: { key, name: "a", mime: "image/png" } });
}

/** A WebP file's first bytes, as of a picture without transparency. */
function webp(width: number, height: number): Uint8Array<ArrayBuffer> {
  const bytes = Buffer.alloc(64);
  // In latin1 each character becomes one byte. As UTF-8, \x9d would take two, and what follows
  // would move away from offsets 26 and 28, where the width and height go.
  bytes.write("RIFF\x38\0\0\0WEBPVP8 \x2c\0\0\0\0\0\0\x9d\x01\x2a", "latin1");
  bytes.writeUInt16LE(width, 26);
  bytes.writeUInt16LE(height, 28);
  return Uint8Array.from(bytes);
}

/** All rows that hold one of the texts, by their tables. */
async function rowsNaming(...texts: string[]): Promise<string[]> {
  const { db } = await velk.service.awake;
  const tables = await db.query<{ name: string }>(
    "select table_name as name from information_schema.tables where table_schema = 'public'",
  );
  const found: string[] = [];
  for (const { name } of tables) {
    // The whole row becomes text, so a match in any column counts, also inside nested JSON. A row
    // that holds several of the texts is listed once.
    const rows = await db.query<{ row: string }>(`select to_jsonb(t)::text as row from ${name} t`);
    for (const { row } of rows) if (texts.some((text) => row.includes(text))) found.push(`${name}: ${row}`);
  }
  return found;
}

/** What the files of a folder say. */
function textsIn(folder: string): string[] {
  const whole = join(velk.folder, folder);
  if (!existsSync(whole)) return [];
  const paths = readdirSync(whole, { recursive: true }).map((name) => join(whole, String(name)));
  // The recursive listing names folders too, and reading one as a file would throw.
  const texts = paths.filter((path) => statSync(path).isFile()).map((path) => readFileSync(path, "utf8"));
  // By this one, copies of the program that share a database know that they share the files, too.
  return texts.filter((text) => text !== "velk");
}

it("leaves nothing of somebody who deletes their account, and everything of others", async () => {
  const others = await velk.signUp("bea@example.com");
  await upload(others.token, "what Bea has");
  const { id, token } = await velk.signUp("ada@example.com");
  // More files can be asked for through the environment, to try the deletion with a larger
  // account.
  const count = Number(process.env.VELK_TEST_FILES ?? 20);
  for (let i = 0; i < count; i++) await upload(token, `what Ada has, ${i}`);
  const query = { id: nanoid(), baseVersion: "0", sha256: "a", format: "3", name: "Film" };
  await velk.ask(`POST /v1/studio/save?${new URLSearchParams(query)}`, { token, bytes: "Ada's film" });
  await velk.ask(`PUT /v1/studio/thumb?id=${query.id}`, { token, bytes: "Ada's picture" });
  await velk.ask("POST /backend/photos", { token, bytes: webp(512, 512) });
  await velk.ask("POST /backend/rpc/save_account_public_details", { token, json: { p_company: "Nordlys" } });
  const change = { email: "ada@example.org", current_password: "long enough" };
  await velk.ask("POST /backend/auth/user", { token, json: change });
  // Both addresses are looked for, as the one asked for in the change may be kept beside the
  // first.
  const texts = [id, "ada@example.com", "ada@example.org"];
  // Shows that the search does find rows while the account exists; otherwise the empty list below
  // would prove nothing. With the usual 20 files it takes at least 21 rows.
  expect((await rowsNaming(...texts)).length).toBeGreaterThan(count);

  const leave = (password: string) =>
    velk.askJson("POST /backend/functions/v1/delete-account", { token, json: { password } });
  // The wrong password has to be tried first, while there is still an account that could refuse
  // it.
  expect(await leave("not hers")).toMatchObject({ status: 400, error: "wrong_password" });
  expect(await leave("long enough")).toEqual({ status: 200 });

  expect(await rowsNaming(...texts)).toEqual([]);
  // Files may go after the answer has come, so this waits up to a minute. Bea's file must be the
  // only one left, so no earlier test may leave files here.
  await expect.poll(() => textsIn("files"), { timeout: 60_000 }).toEqual(["what Bea has"]);
  expect(textsIn("outbox").filter((text) => text.includes("ada@"))).toEqual([]);
  // The token ends with the account. The address is free again, but whoever signs up with it gets
  // a new id.
  expect(await leave("long enough")).toMatchObject({ status: 401 });
  const again = await velk.signUp("ada@example.com");
  expect(again.id).not.toBe(id);
});

it("takes small pictures alone as profile photos, and keeps the newest", async () => {
  const { id, token } = await velk.signUp("photo@example.com");
  const send = (bytes: BodyInit) => velk.askJson("POST /backend/photos", { token, bytes });
  // Nothing at all, bytes that are no picture, a width one above the 512 that is taken below, and
  // a picture without any extent.
  for (const bytes of [
    "",
    "only a text named photo.png, long enough for a header",
    webp(513, 20),
    webp(0, 0),
  ]) {
    expect(await send(bytes)).toMatchObject({ status: 400, error: "no_photo" });
  }
  // One byte more than 1,048,576 is refused for its size, with another status than a file that is
  // no photo.
  expect(await send(new Uint8Array(2 ** 20 + 1))).toMatchObject({ status: 413 });
  const first = (await send(webp(200, 200))).user.user_metadata.avatar_url;
  const second = (await send(webp(512, 512))).user.user_metadata.avatar_url;
  expect(second).toMatch(RegExp(`^${id}/\\d+\\.webp$`));
  const status = async (path: string) => (await velk.ask(`GET /backend/photos/${path}`)).status;
  // The second photo takes the place of the first, whose path then leads nowhere. Both are asked
  // for without a token.
  expect([await status(first), await status(second)]).toEqual([404, 200]);
});

// Each row has what is typed and what is kept of it; null means that it is refused.
it.each([
  ["Example.com/", "https://example.com"],
  ["javascript:alert(1)", null],
  ["javascript://example.com/%0aalert(1)", null],
  ["me@example.com", null],
  ["localhost", null],
])("keeps public web pages alone: %s", async (typed, kept) => {
  const { id, token } = await velk.signUp(`${nanoid().toLowerCase()}@example.com`);
  const json = { p_company: " Nordlys ", p_website_url: typed };
  const saved = await velk.askJson("POST /backend/rpc/save_account_public_details", { token, json });
  expect(saved).toMatchObject(kept ? { status: 200 } : { status: 400, error: "details_invalid" });
  const query = { table: "account_public_details", action: "select", single: true };
  const columns = ["company", "website_url"];
  const filters = [{ column: "user_id", is: "equal", value: id }];
  const { data } = await velk.askJson("POST /backend/data", { token, json: { ...query, columns, filters } });
  // For a refused address this expects null, the answer when there is no row. So the company sent
  // along with it must not be saved either.
  expect(data).toEqual(kept && { company: "Nordlys", website_url: kept });
});

it("leaves what people show of themselves as it is where an older page doesn't know of it", async () => {
  const { token } = await velk.signUp("older@example.com");
  const save = (json: object) =>
    velk.askJson("POST /backend/rpc/save_account_public_details", { token, json });
  await save({ p_company: "Nordlys", p_role: "Baker", p_website_url: "nordlys.example" });
  // An empty text clears the role, while the company and page, which aren't sent at all, stay as
  // they were.
  expect(await save({ p_role: "" })).toMatchObject({ status: 200 });
  const columns = ["company", "role", "website_url"];
  const json = { table: "account_public_details", action: "select", single: true, columns };
  const { data } = await velk.askJson("POST /backend/data", { token, json });
  expect(data).toEqual({ company: "Nordlys", role: "", website_url: "https://nordlys.example" });
});

it("lists what somebody saved in the first generation for nobody else, the oldest first", async () => {
  const people = await Promise.all(
    ["first@example.com", "second@example.com"].map((email) => velk.signUp(email)),
  );
  const { db } = await velk.service.awake;
  // Each person's rows are made in the order 3, 1, 2, so that neither the order of insertion nor
  // its reverse passes for the right one.
  const ids = people.flatMap(({ id }) => [3, 1, 2].map((at) => ({ owner: id, at, id: randomUUID() })));
  for (const { id, owner, at } of ids) {
    await db.query(
      `insert into first_generation_templates (id, user_id, name, settings, created_at)
       values ($1, $2, 'Intro', '{"mode":"stack01"}', to_timestamp($3::int))`,
      [id, owner, at < 3 ? 1 : 2],
    );
  }
  const read = (token: string, more: object) =>
    velk.askJson("POST /backend/data", {
      token,
      json: { table: "first_generation_templates", action: "select", columns: ["id"], ...more },
    });
  for (const { id: person, token } of people) {
    const own = ids.filter(({ owner }) => owner === person);
    // The row made first is number 3, the latest in time. The other two are sorted by id and come
    // before it.
    const [late, ...early] = own.map(({ id }) => id);
    const { data } = await read(token, { oldest: ["created_at", "id"] });
    expect(data).toEqual([...early.sort(), late].map((id) => ({ id })));
    const other = ids.find(({ owner }) => owner !== person)!.id;
    const filters = [{ column: "id", is: "equal", value: other }];
    // Asking for another person's row by its id gives the same as a row that doesn't exist:
    // success with null.
    expect(await read(token, { filters, single: true })).toEqual({ status: 200, data: null });
  }
  // What is to be sorted by must be the name of a column; other text is refused.
  expect(await read(people[0]!.token, { oldest: ["id; drop table people"] })).toMatchObject({ status: 400 });
});
