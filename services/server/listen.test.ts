import { type ClientRequest, request } from "node:http";
import { nanoid } from "nanoid";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
let token: string;
beforeAll(async () => {
  velk = await startTestService();
  token = (await velk.signUp("ada@example.com")).token;
});
afterAll(() => velk.close());

const newFilm = () =>
  `/v1/studio/save?${new URLSearchParams({ id: nanoid(), baseVersion: "0", sha256: "a", format: "3", name: "Film" })}`;

it("saves while many passwords wait to be tried", async () => {
  let tried = 0;
  const signIns = Array.from({ length: 12 }, async (_, index) => {
    const json = { email: `guest${index}@example.com`, password: "a guess" };
    await velk.ask("POST /backend/auth/sign-in", { json });
    tried++;
  });
  await velk.ask("POST /backend/auth/refresh", { json: { refresh_token: "none" } });
  expect((await velk.ask(`POST ${newFilm()}`, { token, bytes: "film" })).status).toBe(200);
  expect(tried).toBeLessThan(8);
  await Promise.all(signIns);
});

it("lets others in whose requests come from the same address as those of somebody who asks for too much", async () => {
  const school = await startTestService({ VELK_ORIGIN: "https://velk.example" });
  const { port } = school.service;
  const asked: ClientRequest[] = [];
  const ask = (method: string, path: string, bearer: string, bytes?: number) => {
    const headers = { Host: "velk.example", Authorization: `Bearer ${bearer}` };
    const length = bytes !== undefined && { "Content-Length": bytes };
    const sent = request({ port, method, path, agent: false, headers: { ...headers, ...length } });
    const status = new Promise<number>((done) => {
      sent.on("error", () => done(0));
      sent.on("response", (answer) => done(answer.resume().statusCode!));
    });
    sent.flushHeaders();
    asked.push(sent);
    return { sent, status };
  };
  try {
    const [mallory, ada] = [
      await school.signUp("mallory@example.com"),
      await school.signUp("ada@example.com"),
    ];
    let refused = 0;
    const many = Array.from({ length: 800 }, () => ask("POST", "/v1/generate", mallory.token, 2 ** 20));
    for (const { status } of many) void status.then((code) => code === 429 && refused++);
    await expect.poll(() => refused, { timeout: 20_000 }).toBeGreaterThan(650);
    const from = performance.now();
    const { sent, status } = ask("GET", "/v1/studio/projects", ada.token);
    sent.end();
    expect(await status).toBe(200);
    // Whoever has asked for too much waits for twice as long.
    expect(performance.now() - from).toBeLessThan(10_000);
  } finally {
    for (const sent of asked) sent.destroy();
    await school.close();
  }
});

it("tells somebody who sends too much so, and ends a connection whose next request would never be heard", async () => {
  const path = "/backend/auth/sign-in";
  const sent = request({ port: velk.service.port, method: "POST", path, headers: { Host: "localhost" } });
  const ended = new Promise((done) => sent.on("socket", (socket) => socket.on("close", done)));
  const told = new Promise<string>((done, failed) => {
    sent.on("error", failed);
    sent.on("response", (answer) => answer.setEncoding("utf8").on("data", done));
  });
  sent.write(Buffer.alloc(2 ** 21));
  expect(JSON.parse(await told)).toEqual({ error: "too_large", maxBytes: 2 ** 14 });
  await ended;
});

it.each([
  ["is nested beyond all sense", `{"a":${"[".repeat(3000)}${"]".repeat(3000)}}`],
  ["ends before its lists do", `{"a":${"[".repeat(3000)}`],
  ["holds too many values", `{"a":[${"{},".repeat(60_000)}1]}`],
])("reads no text that %s", async (_, bytes) => {
  expect(await velk.askJson("PUT /v1/studio/prefs", { token, bytes })).toMatchObject({ status: 413 });
});

it("takes brackets within words for words", async () => {
  const a = '["\\'.repeat(100_000);
  expect(await velk.askJson("PUT /v1/studio/prefs", { token, json: { a } })).toMatchObject({ status: 200 });
  expect((await velk.askJson("GET /v1/studio/prefs", { token })).prefs).toEqual({ a });
});

it("answers a request that was under way when it was told to end", async () => {
  const { port } = velk.service;
  const answered = new Promise<number>((done, failed) => {
    const headers = { Authorization: `Bearer ${token}`, Host: `localhost:${port}` };
    const save = request({ port, method: "POST", path: newFilm(), headers }, (answer) => {
      answer.resume();
      done(answer.statusCode!);
    });
    save.on("error", failed);
    save.write("first half, ");
    setTimeout(() => velk.service.close(), 300);
    setTimeout(() => save.end("second half"), 1200);
  });
  expect(await answered).toBe(200);
  await expect(velk.ask("GET /backend/status")).rejects.toThrow();
});
