/*
 * Tests generation through the HTTP interface of a running service, from the request to the
 * finished file. Most tests start a generation, ask for it until it is no longer pending, and then
 * look at the bytes behind its address as well as at what the service tells of them. They share
 * one service and one person, so work left over from one test can hold up the next or appear in
 * its lists.
 */
import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { promisify } from "node:util";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { LIMITS } from "../server";
import { type Asked, startTestService, type TestService } from "../testing";

let velk: TestService;
let token: string;

beforeAll(async () => {
  velk = await startTestService();
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(() => velk.close());

const start = (json: object) => velk.askJson("POST /v1/generate", { token, json });

/** Waits until it is made, and answers what the service says of it. */
async function finish(id: string) {
  // The callback is repeated for as long as it throws, so the expectation inside is what keeps the
  // wait going. A failed generation ends it too, and callers have to look at the status.
  const finished = await vi.waitFor(
    async () => {
      const told = await velk.askJson(`GET /v1/generations/${id}`, { token });
      expect(told.status).not.toBe("pending");
      return told;
    },
    { timeout: 150_000, interval: 100 },
  );
  return finished as {
    status: string;
    error: string | null;
    outputs: { url: string; index: number; width: number; height: number }[];
    r2_keys: string[];
  };
}

async function make(json: object) {
  const { generation_id } = await start(json);
  return { id: generation_id as string, ...(await finish(generation_id)) };
}

/**
 * An upload takes two steps: the service gives an address for the bytes, and a reference from
 * which the lasting address is built. The type is only what the caller claims, which lets tests
 * send text as a picture.
 */
async function upload(bytes: Asked["bytes"], contentType = "image/png"): Promise<string> {
  const { uploadUrl, fileRef } = await velk.askJson("POST /v1/uploads", { token, json: { contentType } });
  await velk.ask(`PUT ${uploadUrl}`, { bytes });
  return `${velk.origin}/v1/file/${fileRef.object}`;
}

/**
 * The red square lies in the middle: in a picture of 300 by 200 it covers 120 to 180 across and 70
 * to 130 down. The test of the tools relies on this.
 */
const photo = (width = 300, height = 200) =>
  sharp({ create: { width, height, channels: 3, background: "#e8e4da" } })
    .composite([{ input: { create: { width: 60, height: 60, channels: 3, background: "#b03020" } } }])
    .png()
    .toBuffer();

const readBytes = async (url: string) => Buffer.from(await (await fetch(url)).arrayBuffer());

it("makes as many different pictures as asked, of the size it tells, and lists them", async () => {
  const references = [await upload(await photo())];
  const asked = { mode: "image", model: "nano-banana-pro", prompt: "A fox", aspectRatio: "4:3", count: 2 };
  const { id, status, outputs } = await make({
    ...asked,
    clientRequestId: "fox",
    images: references,
    styleImage: references[0],
  });
  expect(status).toBe("completed");
  const pictures = await Promise.all(outputs.map(({ url }) => readBytes(url)));
  // Two pictures of one request must not be copies of each other.
  expect(pictures[0]!.equals(pictures[1]!)).toBe(false);
  expect(await sharp(pictures[0]).metadata()).toMatchObject({ format: "png", width: 1152, height: 864 });
  expect(outputs[1]).toMatchObject({ index: 1, width: 1152, height: 864 });

  const { items } = await velk.askJson("GET /v1/generations?mode=image", { token });
  // The newest comes first. The same file serves as reference and as style, and is counted once as
  // each.
  expect(items[0]).toMatchObject({
    id,
    clientRequestId: "fox",
    status: "completed",
    outputs,
    request: { prompt: "A fox", aspectRatio: "4:3", count: 2, referenceCount: 1, styleReferenceCount: 1 },
    references: { images: references, style: references[0] },
  });
});

it("makes one generation of a request that comes many times, also at once and after its deletion", async () => {
  const request = { model: "flux-2-turbo", prompt: "One", clientRequestId: randomUUID() };
  // Five requests at the same moment: one may begin the work, and the other four must be told that
  // they are repeats.
  const answers = await Promise.all(Array.from({ length: 5 }, () => start(request)));
  const ids = new Set(answers.map(({ generation_id }) => generation_id));
  expect(ids.size).toBe(1);
  expect(answers.filter(({ replayed }) => !replayed)).toHaveLength(1);
  const [id] = ids;
  const { outputs } = await finish(id);
  expect((await velk.askJson(`DELETE /v1/generations/${id}`, { token })).status).toBe(200);
  expect((await velk.ask(`GET ${outputs[0]!.url}`)).status).toBe(404);
  // The request is still remembered after the deletion, so a late repeat gets the old id and makes
  // nothing new, while the generation itself stays gone.
  expect(await start(request)).toMatchObject({ status: 202, generation_id: id, replayed: true });
  expect((await velk.askJson(`GET /v1/generations/${id}`, { token })).status).toBe(404);
});

it.each([
  ["goes on with what another program has left", 1, "completed"],
  ["gives up what has ended the program again and again", 3, "failed"],
])("%s", async (_, tries, status) => {
  const { db } = await velk.service.awake;
  const id = randomUUID();
  // The row looks like work whose holder went away: its claim ran out a second ago. In the select,
  // $1 is the generation and the bare id is that of the person, so that the token used by finish
  // may read it.
  await db.query(
    `insert into generations (id, person_id, mode, model, request, taken_until, tries)
     select $1, id, 'image', 'flux-2-turbo', '{"prompt": "Left"}', now() - interval '1 second', $2
     from people where email = 'ada@example.com'`,
    [id, tries],
  );
  expect(await finish(id)).toMatchObject({ status });
});

it("lets people take turns, however much one of them has asked for", async () => {
  const ben = await velk.signUp("ben@example.com");
  const json = { model: "flux-2-turbo", prompt: "Many" };
  // Twelve requests of four pictures are 48 pictures, all asked for before Ben's single one.
  const many = await Promise.all(Array.from({ length: 12 }, () => start({ ...json, count: 4 })));
  const one = await velk.askJson("POST /v1/generate", { token: ben.token, json });
  await vi.waitFor(
    async () => {
      const told = await velk.askJson(`GET /v1/generations/${one.generation_id}`, { token: ben.token });
      expect(told.status).toBe("completed");
    },
    { timeout: 60_000, interval: 50 },
  );
  const { db } = await velk.service.awake;
  // Only the number of rows matters, so no columns are selected. Ben's is done by now, and more
  // than half of the twelve must still wait; if work went by order of arrival, his would have come
  // last.
  const waiting = await db.query("select from generations where status = 'pending'");
  expect(waiting.length).toBeGreaterThan(6);
  // Deleted, so that the tests that follow don't wait behind them.
  for (const { generation_id } of many) await velk.ask(`DELETE /v1/generations/${generation_id}`, { token });
});

// The references are functions because this table is read before beforeAll has run, when there is
// no service yet to upload to.
it.each([
  ["a text that is called a picture", () => upload("no picture"), /can't be read/],
  ["a picture larger than any camera's", () => upload(hugePicture()), /120 million pixels/],
  ["a film", () => upload(Buffer.alloc(LIMITS.referenceBytes + 1), "video/mp4"), /larger than any picture/],
  ["an address elsewhere", async () => "https://elsewhere.example/a.png", /lies elsewhere/],
  ["a file that is gone", async () => `${velk.origin}/v1/file/uploads/${"0".repeat(64)}`, /no longer there/],
])("fails with a reason for %s", async (_, reference, reason) => {
  const images = [await reference()];
  // These requests are accepted at first: the reason appears on the generation once its pictures
  // are read.
  const made = await make({ model: "nano-banana-pro", prompt: "A fox", images });
  expect(made.status).toBe("failed");
  expect(made.error).toMatch(reason);
});

/** Says that it has 20,000 by 20,000 pixels. */
function hugePicture(): string {
  // That makes 400 million pixels, far above the 120 million allowed, in less than a hundred bytes
  // of text.
  return '<svg xmlns="http://www.w3.org/2000/svg" width="20000" height="20000"></svg>';
}

it("refuses what a model can't do", async () => {
  const image = await upload(await photo());
  // Unlike unreadable references, these are refused in the answer to the request itself, so there
  // is nothing to wait for.
  const refusals = await Promise.all([
    start({ model: "none", prompt: "A" }),
    start({ model: "ideogram-v4", prompt: "A", images: [image] }),
    start({ model: "nano-banana-pro", prompt: "A", startFrame: image }),
  ]);
  expect(refusals.map(({ error }) => error)).toEqual([
    "unknown_model",
    "images_unsupported",
    "frames_unsupported",
  ]);
});

it("changes a picture with each tool", async () => {
  const images = [await upload(await photo())];
  const size = async (json: object) => {
    const { outputs } = await make({ prompt: "", images, ...json });
    const bytes = await readBytes(outputs[0]!.url);
    const { width, height } = await sharp(bytes).metadata();
    // The size that the service tells must be that of the file.
    expect(outputs[0]).toMatchObject({ width, height });
    return { size: [width, height], bytes };
  };
  expect((await size({ model: "topaz-upscale", upscaleFactor: 4 })).size).toEqual([1200, 800]);
  // The width stays and the height grows: 300 × 16 / 9 is 533.3, rounded to 533.
  expect((await size({ model: "expand", aspectRatio: "9:16" })).size).toEqual([300, 533]);
  expect((await size({ model: "relight", prompt: "Evening", lightDirection: "left" })).size).toEqual([
    300, 200,
  ]);
  const cut = await size({ model: "rembg" });
  const { data } = await sharp(cut.bytes).raw().toBuffer({ resolveWithObject: true });
  // Four bytes a pixel, the fourth being its opacity. The first point lies in the red square and
  // must stay, the second in the background and must be clear.
  const alphaAt = (x: number, y: number) => data[(y * 300 + x) * 4 + 3];
  expect([alphaAt(150, 100), alphaAt(290, 190)]).toEqual([255, 0]);
});

it("makes a film that begins with its start frame, as long as asked and with sound", async () => {
  // Upright, against the 16:9 asked for below: the film is expected at 720 by 1280, so the frame
  // decides the shape.
  const startFrame = await upload(await photo(900, 1600));
  const request = {
    model: "kling-3-pro",
    prompt: "Pan",
    aspectRatio: "16:9",
    duration: 3,
    generateAudio: true,
  };
  const { status, outputs } = await make({ ...request, startFrame });
  expect(status).toBe("completed");
  const { stdout } = await promisify(execFile)("ffprobe", [
    ...["-v", "error", "-show_entries", "stream=codec_name,width,height:format=duration", "-of", "json"],
    outputs[0]!.url,
  ]);
  const { streams, format } = JSON.parse(stdout);
  expect(streams).toMatchObject([{ codec_name: "h264", width: 720, height: 1280 }, { codec_name: "aac" }]);
  // Within a twentieth of a second.
  expect(Number(format.duration)).toBeCloseTo(3, 1);
});

it("lets each voice be heard, which is spoken once", async () => {
  const hear = async (voice: string) => {
    const answer = await velk.ask(`GET /v1/voices/${voice}/sample`, { token });
    return { status: answer.status, sound: Buffer.from(await answer.arrayBuffer()) };
  };
  // Otto is asked for twice at once, and both answers must be the same to the byte.
  const [first, same, other] = await Promise.all(["Otto", "Otto", "Pilar"].map(hear));
  expect(first!.sound.toString("latin1", 0, 4)).toBe("RIFF");
  expect(first!.sound.length).toBeGreaterThan(40_000);
  expect(same!.sound.equals(first!.sound)).toBe(true);
  expect(other!.sound.equals(first!.sound)).toBe(false);
  // Every plain object inherits this name, so a careless lookup among the voices would find
  // something.
  expect((await hear("constructor")).status).toBe(404);
});

it("says why there are no films without an encoder", async () => {
  // A service of its own, since the encoder is set at the start. The helpers above speak to the
  // shared one, so asking and waiting are written out here.
  const poor = await startTestService({ VELK_ENCODER: "/no/such/program" });
  try {
    const { token } = await poor.signUp("ada@example.com");
    const json = { model: "kling-3-pro", prompt: "Pan" };
    const { generation_id } = await poor.askJson("POST /v1/generate", { token, json });
    await vi.waitFor(
      async () => {
        const told = await poor.askJson(`GET /v1/generations/${generation_id}`, { token });
        expect(told).toMatchObject({ status: "failed", error: expect.stringContaining("ffmpeg") });
      },
      { timeout: 30_000 },
    );
  } finally {
    // Closed also when an expectation fails, or it would go on running beside the other.
    await poor.close();
  }
});
