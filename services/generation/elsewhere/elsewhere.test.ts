import { randomUUID } from "node:crypto";
import sharp from "sharp";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { startTestService, type TestService } from "../../testing";
import { type StandIn, startStandIn } from "./stand-in-maker.testing";

let maker: StandIn;
let velk: TestService;
let token: string;
beforeAll(async () => {
  maker = await startStandIn({ looks: 0 });
  const settings = ["VELK_PICTURE_MAKER", "VELK_FILM_MAKER", "VELK_SPEECH_MAKER", "VELK_LISTENER"];
  velk = await startTestService(Object.fromEntries(settings.map((setting) => [setting, maker.address])));
  ({ token } = await velk.signUp("ada@example.com"));
});
afterAll(async () => {
  await velk.close();
  await maker.close();
});

async function finish(id: string) {
  return vi.waitFor(
    async () => {
      const told = await velk.askJson(`GET /v1/generations/${id}`, { token });
      expect(told.status).not.toBe("pending");
      return told;
    },
    { timeout: 30_000, interval: 50 },
  );
}

async function make(json: object) {
  return finish((await velk.askJson("POST /v1/generate", { token, json })).generation_id);
}

async function upload(bytes: BodyInit, contentType: string) {
  const { uploadUrl, fileRef } = await velk.askJson("POST /v1/uploads", { token, json: { contentType } });
  await velk.ask(`PUT ${uploadUrl}`, { bytes });
  return fileRef as { object: string };
}

it("has makers make pictures, films and speech, and tells why one refuses", async () => {
  const pictures = await make({ model: "nano-banana-pro", prompt: "A fox", aspectRatio: "4:3", count: 2 });
  expect(pictures.made_by).toBe("nano-banana-pro");
  expect(pictures.outputs).toMatchObject([
    { width: 1152, height: 864 },
    { width: 1152, height: 864 },
  ]);
  expect(await make({ model: "kling-3-pro", prompt: "Pan" })).toMatchObject({ status: "completed" });
  expect(await make({ model: "elevenlabs-v3", prompt: "Hello" })).toMatchObject({ status: "completed" });
  const refused = await make({ model: "nano-banana-pro", prompt: "forbidden" });
  expect(refused).toMatchObject({ status: "failed", error: expect.stringContaining("against the rules") });
});

it("has the scene around a picture continued", async () => {
  const photo = { width: 300, height: 200, channels: 3, background: "#b03020" } as const;
  const { object } = await upload(await sharp({ create: photo }).png().toBuffer(), "image/png");
  const images = [`${velk.origin}/v1/file/${object}`];
  expect(await make({ model: "expand", prompt: "", aspectRatio: "1:1", images })).toMatchObject({
    status: "completed",
  });
  expect(maker.asked.at(-1)!.files.map(({ name }) => name)).toEqual(["image", "mask"]);
});

it("writes down speech, word by word", async () => {
  expect((await velk.askJson("GET /backend/status")).transcribes).toBe(true);
  const audio = await upload("a sound", "audio/ogg");
  const { results } = await velk.askJson("POST /v1/transcriptions", { token, json: { audio } });
  expect(results[0].words[3]).toEqual({ text: "test.", start: 1.5, end: 1.9 });
});

it("doesn't pay again for what was sent before the program ended", async () => {
  const { db } = await velk.service.awake;
  const id = randomUUID();
  await db.query(
    `insert into generations (id, person_id, mode, model, request, taken_until, tries, maker_note)
     select $1, id, 'image', 'flux-2-turbo', '{"prompt": "Left"}', now() - interval '1 second', 1, 'sent'
     from people where email = 'ada@example.com'`,
    [id],
  );
  expect(await finish(id)).toMatchObject({ status: "failed", error: expect.stringContaining("interrupted") });
  expect(maker.paid).not.toContain("Left");
});
