/*
 * Drives a running service over HTTP through the ways a file can come in: whole, in numbered
 * parts, and piece after piece. A test first asks for a promise, sends bytes to the address or id
 * it got, and then reads the object back to compare bytes, status and headers. The service, the
 * person and the database are shared and not reset between tests, so the tidying test at the end
 * also meets what the earlier ones left behind.
 */
import { readdirSync } from "node:fs";
import { request } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";
import { objectsArea } from ".";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

const post = (path: string, json: unknown) => velk.askJson(`POST ${path}`, { token, json });
/**
 * The size is a promise that the tests then break or keep by what they send.
 */
const wish = (filename: string, contentType: string, size: number) => ({
  filename,
  contentType,
  size,
  assetType: "assets",
});
/**
 * Asks for a signed address first and fetches it without the token, so the signature alone has to
 * open the file.
 */
async function read(key: string, headers: Record<string, string> = {}) {
  const { urls } = await post("/__sign", { keys: [key] });
  return velk.ask(`GET ${urls[key]}`, { headers });
}

it("says so when a file that didn't tell its length is too large", async () => {
  const { putUrl } = await post("/v1/upload-presign", wish("film.mp4", "video/mp4", 10));
  const answered = new Promise((done, failed) => {
    // The answer's body is drained unread, since the status is all that counts here.
    const sent = request(putUrl, { method: "PUT" }, (answer) => done(answer.resume().statusCode));
    sent.on("error", failed);
    // Writing before `end` makes Node send the body in chunks without a Content-Length. The
    // service can't refuse by the headers and has to count: ten bytes fit the promise, the "+" is
    // the eleventh.
    sent.write("0123456789");
    sent.end("+");
  });
  expect(await answered).toBe(413);
});

it("takes a file once its promised bytes are there, and gives its parts by signed addresses", async () => {
  const { putUrl, key, publicUrl } = await post("/v1/upload-presign", wish("film.mp4", "video/mp4", 10));
  const row = { key, name: "Film", mime: "video/mp4" };
  // Six of ten bytes are stored, but the parts end at 6 and not at 10, so no object is made. The
  // upload stays open for another try.
  expect(await velk.askJson(`PUT ${putUrl}`, { bytes: "012345" })).toMatchObject({
    error: "upload_incomplete",
  });
  expect(await velk.askJson(`PUT ${putUrl}`, { bytes: "0123456789+" })).toMatchObject({ error: "too_large" });
  expect(await post("/v1/save-asset", row)).toMatchObject({ status: 400, error: "upload_not_found" });
  // Replaces the six bytes from before, as both bodies begin at 0.
  expect(await velk.askJson(`PUT ${putUrl}`, { bytes: "0123456789" })).toEqual({ status: 200 });
  // The upload is done by now, so this is answered like a repeated request and its body is
  // ignored. The read further down still finds the digits.
  expect(await velk.askJson(`PUT ${putUrl}`, { bytes: "overwritten" })).toEqual({ status: 200 });

  const first = await post("/v1/save-asset", row);
  expect(first.row).toMatchObject({ path: key, url: publicUrl, size_bytes: 10 });
  // Saving the same key again has to give the row that is there, not a second one.
  expect((await post("/v1/save-asset", row)).row.id).toBe(first.row.id);

  expect(await (await read(key)).text()).toBe("0123456789");
  // Both ends of a range count, so 2-4 are three bytes.
  const part = await read(key, { Range: "bytes=2-4" });
  expect([part.status, part.headers.get("Content-Range"), await part.text()]).toEqual([
    206,
    "bytes 2-4/10",
    "234",
  ]);
  // The last of ten bytes has the number 9, so a range from 10 on holds nothing.
  expect((await read(key, { Range: "bytes=10-" })).status).toBe(416);

  const { urls } = await post("/__sign", { keys: [key] });
  const address = new URL(urls[key]);
  // `exp` is in seconds, `Date.now()` in milliseconds.
  expect(Number(address.searchParams.get("exp")) - Date.now() / 1000).toBeGreaterThan(3600);
  expect((await velk.ask(`GET ${publicUrl}`)).status).toBe(403);
  // A later expiry written into a signed address must not be accepted.
  address.searchParams.set("exp", "9999999999");
  expect((await velk.ask(`GET ${address}`)).status).toBe(403);
});

it("puts parts together that come in any order and again, and reads across them", async () => {
  const partSize = 16 * 2 ** 20;
  // 33554437 bytes make two full parts and one of five bytes. The pattern repeats after 251 bytes,
  // which doesn't divide the part size: the second part begins with 125 and the third with 250, so
  // swapped parts would show.
  const bytes = new Uint8Array(2 * partSize + 5).map((_, index) => index % 251);
  const { key, uploadId, ...init } = await post(
    "/v1/upload-multipart-init",
    wish("a.mov", "video/quicktime", bytes.length),
  );
  expect(init.partSize).toBe(partSize);
  const send = (part: number, content = bytes.slice((part - 1) * partSize, part * partSize)) =>
    velk.askJson(
      `POST /v1/upload-multipart-part?${new URLSearchParams({ key, uploadId, part: `${part}` })}`,
      {
        token,
        bytes: content,
      },
    );
  // The last part comes first, and part 1 comes with zeros. Sending part 1 again below replaces
  // those, which leaves the etag in `wrong` out of date.
  const [three, wrong] = [await send(3), await send(1, new Uint8Array(partSize))];
  const [one, two] = await Promise.all([send(1), send(2)]);
  const complete = (parts: unknown[]) => post("/v1/upload-multipart-complete", { key, uploadId, parts });
  expect(await complete([wrong, two, three])).toMatchObject({ status: 400 });
  expect(await complete([one, two, three])).toMatchObject({ status: 200, key });
  // Completing twice gives the same answer, for a client that lost the first one.
  expect(await complete([one, two, three])).toMatchObject({ status: 200, key });

  const whole = new Uint8Array(await (await read(key)).arrayBuffer());
  expect(Buffer.compare(whole, bytes)).toBe(0);
  // From the last two bytes of part 1, through all of part 2, to the first two of part 3.
  const [start, end] = [partSize - 2, 2 * partSize + 1];
  const across = await read(key, { Range: `bytes=${start}-${end}` });
  expect(Buffer.compare(new Uint8Array(await across.arrayBuffer()), bytes.slice(start, end + 1))).toBe(0);
});

it("takes a reference piece by piece", async () => {
  const { uploadUrl, fileRef } = await post("/v1/uploads", { id: "a", contentType: "audio/ogg" });
  const started = await velk.ask(`POST ${uploadUrl}`, { headers: { "x-goog-resumable": "start" } });
  const send = async (range: string, bytes = "") =>
    (await velk.ask(`PUT ${started.headers.get("Location")}`, { bytes, headers: { "Content-Range": range } }))
      .status;
  expect(await send("bytes 0-3/*", "0123")).toBe(308);
  // These four bytes are there already, so the piece is skipped and the answer is the same.
  expect(await send("bytes 0-3/*", "0123")).toBe(308);
  // Byte 4 is next, and a piece that begins at 9 would leave a gap.
  expect(await send("bytes 9-9/*", "9")).toBe(400);
  expect(await send("bytes 4-5/*", "45")).toBe(308);
  expect((await velk.ask(`GET /v1/file/${fileRef.object}`)).status).toBe(404);
  // Brings no bytes, but tells the total. It equals the six that have arrived, so the object is
  // made now.
  expect(await send("bytes */6")).toBe(200);
  expect(await (await velk.ask(`GET /v1/file/${fileRef.object}`)).text()).toBe("012345");
});

it.each([
  ["text/html", "application/octet-stream", "attachment"],
  ["image/svg+xml", "image/svg+xml", "attachment"],
  ["text/javascript", "application/octet-stream", "attachment"],
  ["text/xsl", "text/xsl", "attachment"],
  ["image/png", "image/png", null],
])("never lets a stored %s run as a page", async (type, sent, disposition) => {
  const { putUrl, key } = await post("/v1/upload-presign", wish("a", type, 1));
  await velk.ask(`PUT ${putUrl}`, { bytes: "x" });
  const { headers } = await read(key);
  expect(headers.get("Content-Type")).toBe(sent);
  expect(headers.get("Content-Disposition")).toBe(disposition);
  expect(headers.get("Content-Security-Policy")).toMatch(/^sandbox; default-src 'none'/);
  expect(headers.get("X-Content-Type-Options")).toBe("nosniff");
});

it("removes what was left behind, and nothing else", async () => {
  const service = await velk.service.awake;
  const { db, settings } = service;
  // One finished upload, which must survive, and below it one whose part arrived but was never
  // completed.
  const kept = await post("/v1/upload-presign", wish("a.png", "image/png", 1));
  await velk.ask(`PUT ${kept.putUrl}`, { bytes: "x" });
  const left = await post("/v1/upload-multipart-init", wish("b.png", "image/png", 2));
  const query = new URLSearchParams({ key: left.key, uploadId: left.uploadId, part: "1" });
  await velk.ask(`POST /v1/upload-multipart-part?${query}`, { token, bytes: "xy" });

  // Counts what is really on the disk; the folders between are left out.
  const countFiles = () =>
    readdirSync(join(settings.dataFolder, "files"), { recursive: true, withFileTypes: true }).filter((file) =>
      file.isFile(),
    ).length;
  const before = countFiles();
  // This ends the finished upload, too, whose object has to outlive it.
  await db.query("update uploads set expires_at = now() - interval '1 second'");
  await objectsArea.tidyForAll!(service);
  // The kept picture's row gets just as old, so age alone must not be a reason to remove a file.
  await db.query("update stored_files set changed_at = now() - interval '2 days'");
  await objectsArea.tidyForAll!(service);
  // A wrong first part of an earlier test goes, too.
  expect(countFiles()).toBeLessThan(before);
  expect(await (await read(kept.key)).text()).toBe("x");
  // In the end there is one row for every file on the disk, and no file without one.
  const [rows] = await db.query<{ count: number }>("select count(*) from stored_files");
  expect(countFiles()).toBe(rows!.count);
});
