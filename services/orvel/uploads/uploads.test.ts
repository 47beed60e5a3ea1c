/*
 * Runs uploads from the first promise to the finished picture or film against one test service
 * that all tests share. Ada mostly uploads and Bo looks, so that what a stranger sees is checked
 * through a second account. An upload takes two steps: an intent announces the file and answers
 * with an address, then the bytes go there. Films may need a copy made afterwards, which the tests
 * wait for by polling. The tests build on each other's state: the one about copies needs the film
 * that the one before it uploaded.
 */
import { createHash, randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it } from "vitest";
import { fixture } from "../../../e2e/fixtures.mjs";
import { startTestService, type TestService } from "../../testing";
import { enterOrvel, type OrvelPerson } from "../testing";
import { copyWaitingFilms } from "./copies";

let velk: TestService;
let ada: OrvelPerson;
let bo: OrvelPerson;
beforeAll(async () => {
  // Room for about 50 million bytes each: enough for the small files here, while the last test's
  // promise of 60 million goes beyond it.
  velk = await startTestService({ VELK_ROOM_GB: "0.05" });
  ada = await enterOrvel(velk, "ada@example.com");
  bo = await enterOrvel(velk, "bo@example.com");
});
afterAll(() => velk.close());

/**
 * Tests take different colours, since a file that the service already knows comes back as reused
 * under its old id.
 */
const picture = (background: string) =>
  sharp({ create: { width: 300, height: 200, channels: 3, background } });
const hashOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("hex");

/**
 * The size of 9 by 9 is wrong for the pictures here, so a test that reads 300 by 200 shows that
 * the service measures the file itself. What stands in "more" comes last and wins.
 */
const promise = (person: OrvelPerson, bytes: Uint8Array, more = {}) =>
  person.ask("POST uploads/intents", {
    ...{ fileName: "A red wall.png", mediaType: "image", contentType: "image/png", size: bytes.length },
    ...{ width: 9, height: 9, sourceFileHash: hashOf(bytes), ...more },
  });
async function send(person: OrvelPerson, { uploadUrl }: { uploadUrl: string }, bytes: Uint8Array) {
  const answer = await velk.ask(`PUT ${uploadUrl}`, { headers: person.headers, bytes: bytes as BodyInit });
  return { status: answer.status, ...(await answer.json()) };
}
/**
 * Without an upload address, as when the file is already there, the promise is the whole answer.
 * Otherwise the second answer is laid over the first: its status wins, and the id of the promise
 * stays unless the second names one.
 */
async function upload(person: OrvelPerson, bytes: Uint8Array, more = {}) {
  const promised = await promise(person, bytes, more);
  return promised.uploadUrl ? { ...promised, ...(await send(person, promised, bytes)) } : promised;
}
const makeBoard = async (person: OrvelPerson, visibility: string) =>
  (await person.ask("POST boards", { operationId: randomUUID(), name: randomUUID(), visibility })).board.id;
const statusFor = async (person: OrvelPerson, id: string) => (await person.ask(`GET media/${id}`)).status;

it("puts a picture on everybody's wall, and on the chosen board", async () => {
  const board = await makeBoard(ada, "public");
  const bytes = await picture("#c02010").png().toBuffer();
  const promised = await promise(ada, bytes, { boardId: board, attributionUrl: "example.org" });
  expect(await send(ada, promised, bytes)).toEqual({ status: 200 });
  // Its answer was lost.
  expect(await send(ada, promised, bytes)).toEqual({ status: 200 });
  const { media } = await bo.ask(`GET media/${promised.id}`);
  expect(media).toMatchObject({
    ...{ title: "A red wall", width: 300, height: 200, dominantColor: "#c02010", ownerId: ada.id },
    sourceUrl: "https://example.org/",
  });
  // Exactly one id, although the bytes were sent twice: repeating a send adds nothing to the
  // board.
  const shown = await bo.ask(`GET boards/${board}`);
  expect(shown.media.map(({ id }: { id: string }) => id)).toEqual([promised.id]);
  // The random id belongs to nothing. It is left out of the answer and doesn't make the whole
  // request fail.
  const { items } = await ada.ask(`GET uploads/status?ids=${promised.id},${randomUUID()}`);
  expect(items).toEqual([
    { id: promised.id, status: "ready", media: expect.objectContaining({ width: 300 }) },
  ]);
  for (const query of ["variant=feed&width=240", "variant=original"]) {
    const answer = await velk.ask(`GET ${media.src}?${query}`, { headers: bo.headers });
    const { width } = await sharp(await answer.arrayBuffer()).metadata();
    expect([answer.status, width]).toEqual([200, query.includes("feed") ? 240 : 300]);
  }
});

it.each([
  ["#000000", "#ffffff"],
  ["#ffffff", "#1c1c1c"],
])("shows a logo of %s on a ground of %s", async (ink, ground) => {
  // The circle covers about 1257 of 5400 units, less than a quarter, and the rest is clear. So the
  // ground that the service chooses covers most and comes first among the colours, the ink second.
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 60"><circle cx="45" cy="30" r="20" fill="${ink}"/></svg>`;
  const { id } = await upload(ada, Buffer.from(logo));
  const { media } = await bo.ask(`GET media/${id}`);
  expect([media.dominantColor, media.palette[1]]).toEqual([ground, ink]);
});

it("keeps the same file once, and tells strangers nothing of private ones", async () => {
  const bytes = await picture("#107040").png().toBuffer();
  const hidden = await upload(ada, bytes, { boardId: await makeBoard(ada, "private") });
  expect(await statusFor(ada, hidden.id)).toBe(200);
  expect(await statusFor(bo, hidden.id)).toBe(404);
  // A list leaves the hidden picture out, where asking for it alone gives 404.
  expect(await bo.ask(`GET uploads/status?ids=${hidden.id}`)).toMatchObject({ items: [] });
  const own = await makeBoard(bo, "public");
  const taken = await bo.ask("POST saves", { mediaId: hidden.id, boardId: own, action: "save" });
  expect(taken).toMatchObject({ persisted: false });
  // No board this time, so the same bytes come out under the old id, but now for everybody.
  const again = await upload(ada, bytes);
  expect(again).toMatchObject({
    ...{ id: hidden.id, reused: true, duplicateScope: "library", everybodySees: true },
  });

  // Without a word about its hash before, and twice at once.
  const blue = await picture("#1030d0").png().toBuffer();
  // Both promises are made before any bytes go out, and neither names a hash. The service can find
  // the double only once the bytes arrive, and of two sends at once just one may count as new.
  const promised = await Promise.all(
    [1, 2].map(() => promise(ada, blue, { sourceFileHash: undefined, title: "Blue" })),
  );
  const sent = await Promise.all(promised.map((one) => send(ada, one, blue)));
  expect(sent.filter(({ reused }) => reused)).toHaveLength(1);
});

it("keeps nothing of what a camera writes beside the picture, and shows it upright", async () => {
  const photo = await picture("#d0a010")
    .withExif({ IFD3: { GPSLatitude: "51/1 30/1 0/1" } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  // Some of it looks like the packets of a film.
  const notes = [Buffer.from([0xff, 0xfe, 0x47, 0]), Buffer.alloc(0x4700 - 2, "G")];
  // The comment segment goes in right after the two bytes that start a JPEG. Its length, 0x4700,
  // counts its own two bytes, hence two fewer letters. "G" is 0x47, the byte that begins each
  // packet of an MPEG transport stream.
  const { id } = await upload(ada, Buffer.concat([photo.subarray(0, 2), ...notes, photo.subarray(2)]));
  const answer = await velk.ask(`GET /orvel/api/media/${id}/object?variant=original`, {
    headers: bo.headers,
  });
  const { exif, autoOrient, format } = await sharp(await answer.arrayBuffer()).metadata();
  // Exif with a single tag fills 32 bytes: 6 for its name, 8 for the TIFF header, 2 for the count,
  // 12 for the tag and 4 for the end. Anything but zeros after them would be more than the
  // orientation. Without Exif this is undefined, which fails, too.
  const more = exif?.subarray(32).some(Boolean);
  expect([more, autoOrient, format]).toEqual([false, { width: 200, height: 300 }, "jpeg"]);
});

it("reads a film's size and looks, and lets players seek in it", async () => {
  const film = await readFile(await fixture("clip.mp4"));
  const { id } = await upload(ada, film, { mediaType: "video", fileName: "clip.mp4" });
  const { media } = await bo.ask(`GET media/${id}`);
  expect(media).toMatchObject({ mediaType: "video", posterUrl: `/orvel/api/media/${id}/poster` });
  expect(media.videoColorScript.length).toBeGreaterThan(0);
  const poster = await velk.ask(`GET ${media.posterUrl}?width=320`, { headers: bo.headers });
  expect((await sharp(await poster.arrayBuffer()).metadata()).width).toBe(320);
  // Both ends of a range count, so these are four bytes. In an MP4 file the first four hold the
  // size of the first box and the next four its name.
  const part = await velk.ask(`GET ${media.src}`, { headers: { ...bo.headers, range: "bytes=4-7" } });
  expect([part.status, await part.text()]).toEqual([206, "ftyp"]);
});

it("gives everybody a copy of a film that browsers can't play, without the place where it was taken", async () => {
  const film = await readFile(await fixture("camera.mov"));
  // Makes sure that the place is in the file to begin with; otherwise its absence from the copy
  // would prove nothing.
  expect(film.includes("+51.5")).toBe(true);
  const boardId = await makeBoard(ada, "public");
  const { id } = await upload(ada, film, { mediaType: "video", fileName: "camera.mov", boardId });
  const statusOf = async (person: OrvelPerson) =>
    (await person.ask(`GET uploads/status?ids=${id}`)).items[0]?.status;
  const seenBy = async (person: OrvelPerson) => [
    await statusFor(person, id),
    (await person.ask(`GET boards/${boardId}`)).board.count,
  ];
  await expect.poll(() => statusOf(ada), { timeout: 60_000 }).toBe("ready");
  expect(await seenBy(bo)).toEqual([200, 1]);
  const { media } = await bo.ask(`GET media/${id}`);
  const { db } = await velk.service.awake;
  // Sets the state by hand, since the real one may pass before a test can look. Meanwhile the
  // owner still reaches the entry, but the board counts it for nobody.
  await db.query("update orvel_media set status = 'processing' where id = $1", [id]);
  expect([await seenBy(bo), await seenBy(ada)]).toEqual([
    [404, 0],
    [200, 0],
  ]);
  expect((await velk.ask(`GET ${media.src}`, { headers: ada.headers })).status).toBe(409);
  // Nor does anybody miss a film meanwhile that had come before anybody looked.
  const service = await velk.service.awake;
  // "clip" is the title that the film of the test before got from its file name.
  await db.query("insert into orvel_film_copies (media_id) select id from orvel_media where title = 'clip'");
  copyWaitingFilms(service);
  // Selects no columns: each waiting film gives an empty row, so an empty list means that all are
  // done.
  const waiting = () => db.query("select from orvel_film_copies");
  await expect.poll(waiting, { timeout: 60_000 }).toEqual([]);
  expect(await db.query("select status from orvel_media where title = 'clip'")).toEqual([
    { status: "ready" },
  ]);
  // The copy was made before, so the status alone opens the file again.
  await db.query("update orvel_media set status = 'ready' where id = $1", [id]);
  const copy = await velk.ask(`GET ${media.src}`, { headers: bo.headers });
  const bytes = Buffer.from(await copy.arrayBuffer());
  // "avc1" marks H.264 video in an MP4 file.
  expect([copy.headers.get("content-type"), bytes.includes("avc1"), bytes.includes("+51.5")]).toEqual([
    "video/mp4",
    true,
    false,
  ]);
  // One that ends the program each time is given up.
  await db.query("update orvel_media set status = 'processing' where id = $1", [id]);
  // Ten tries are already on record, so the next run gives up.
  await db.query("insert into orvel_film_copies (media_id, tries) values ($1, 10)", [id]);
  copyWaitingFilms(service);
  await expect.poll(() => statusOf(ada), { timeout: 60_000 }).toBe("failed");
});

it("refuses in a sentence what isn't a picture or film, is too large, or has no room", async () => {
  const wide = await picture("#fff").jpeg().toBuffer();
  // The marker 0xffc0 starts the JPEG frame header. After its two bytes come two of length and one
  // of precision, so the height begins at 5 and the width follows. One 32-bit number sets both to
  // 30,000, which claims 900 million pixels in a tiny file.
  const size = wide.indexOf(Buffer.from([0xff, 0xc0])) + 5;
  wide.writeUInt32BE(30_000 * 2 ** 16 + 30_000, size);
  const refused: [Uint8Array, RegExp][] = [
    [Buffer.from("<!doctype html><script>alert(1)</script>"), /picture can't be read/],
    [Buffer.from("RIFF\0\0\0\0AVI LIST"), /Save it as MP4/],
    [wide, /at most 120 million pixels/],
    [await readFile(await fixture("tone.webm")), /no pictures/],
    [await readFile(await fixture("cut.mp4")), /film can't be read/],
    [await readFile(await fixture("photo.heic")), /Save it as JPEG/],
    [Buffer.alloc(0), /empty/],
  ];
  const { db } = await velk.service.awake;
  const used = () => db.query("select used from rooms where person_id = $1", [ada.id]);
  const before = await used();
  for (const [bytes, told] of refused) {
    // All go out as "image/png", films too, so the message has to come from the bytes.
    const { status, message, id } = await upload(ada, bytes);
    expect([status >= 400, message]).toEqual([true, expect.stringMatching(told)]);
    expect(await statusFor(ada, id)).toBe(404);
  }
  // A refused file takes up no room.
  expect(await used()).toEqual(before);
  const full = await ada.ask("POST uploads/intents", { fileName: "a", mediaType: "video", size: 60e6 });
  expect(full).toMatchObject({
    status: 413,
    quota: true,
    message: expect.stringContaining("storage is full"),
  });
});
