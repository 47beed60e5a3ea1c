import { request } from "node:http";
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
