import { createHash } from "node:crypto";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

const auth = (path: string, json?: unknown, token?: string) =>
  velk.askJson(`POST /backend/auth/${path}`, { json, token });

it("signs people up, out and in again, and keeps their own words", async () => {
  const ada = await velk.signUp("Ada@Example.com");
  const data = { first_name: "Ada", velk_onboarding: { version: 2 } };
  await auth("user", { data }, ada.token);
  expect(await auth("user", { data: { first_name: "\0" } }, ada.token)).toMatchObject({ status: 400 });
  expect(await auth("sign-out", { scope: "local" }, ada.token)).toEqual({ status: 200 });
  expect(await velk.askJson("GET /backend/auth/user", { token: ada.token })).toMatchObject({ status: 401 });

  const wrong = await auth("sign-in", { email: "ada@example.com", password: "wrong one" });
  expect(wrong).toMatchObject({ status: 400, message: "Invalid login credentials" });
  expect(await auth("sign-in", { email: "nobody@example.com", password: "wrong one" })).toEqual(wrong);

  const { session } = await auth("sign-in", { email: "ada@example.com", password: "long enough" });
  expect(session.user).toMatchObject({ id: ada.id, email: "ada@example.com", user_metadata: data });
});

it("refreshes a sign-in in two tabs at once, and ends it when an old token comes back", async () => {
  const { session } = await velk.signUp("tabs@example.com");
  const refresh = (refresh_token: string) => auth("refresh", { refresh_token });
  const [one, two] = await Promise.all([refresh(session.refresh_token), refresh(session.refresh_token)]);
  expect([one.status, two.status]).toEqual([200, 200]);

  const { db } = await velk.service.awake;
  const later = () => db.query("update refresh_tokens set used_at = used_at - interval '1 minute'");
  await later();
  // Neither answer arrived: the page has the old token only, and it may happen again.
  const third = await refresh(session.refresh_token);
  await later();
  const fourth = await refresh(session.refresh_token);
  expect([third.status, fourth.status]).toEqual([200, 200]);
  expect(await refresh(fourth.session.refresh_token)).toMatchObject({ status: 200 });

  await later();
  expect(await refresh(session.refresh_token)).toMatchObject({ error: "refresh_token_already_used" });
  expect(await refresh(fourth.session.refresh_token)).toMatchObject({ error: "refresh_token_not_found" });
  expect(await velk.askJson("GET /backend/auth/user", { token: two.session.access_token })).toMatchObject({
    status: 401,
  });
});

it("gives a mailed code's session only to the device that asked for it", async () => {
  const email = "code@example.com";
  await velk.signUp(email);
  const verifier = "only I know this";
  const code_challenge = createHash("sha256").update(verifier).digest("base64url");
  const codes: (string | null)[] = [];
  for (const _ of [1, 2]) await auth("otp", { email, redirect_to: "/", code_challenge });
  for (const link of velk.mailedLinks(email)) codes.push(new URL(link).searchParams.get("code"));
  expect(await auth("exchange", { code: codes[0] })).toMatchObject({ status: 403 });
  expect(await auth("exchange", { code: codes[1], code_verifier: verifier })).toMatchObject({ status: 200 });
});

it("resets a password by a link that works once and leads only to Velk's pages", async () => {
  const email = "grace@example.com";
  await velk.signUp(email);
  expect(await auth("recover", { email: "nobody@example.com" })).toEqual({ status: 200 });
  expect(await auth("recover", { email, redirect_to: "https://evil.example/" })).toMatchObject({
    status: 400,
  });
  await auth("recover", { email, redirect_to: `${velk.origin}/reset-password/confirm` });

  const links = velk.mailedLinks(email);
  expect(links).toHaveLength(1);
  const { pathname, searchParams } = new URL(links[0]!);
  expect(pathname).toBe("/reset-password/confirm");
  const { session } = await auth("verify", Object.fromEntries(searchParams));
  expect(await auth("verify", Object.fromEntries(searchParams))).toMatchObject({ status: 403 });
  await auth("user", { password: "another one" }, session.access_token);
  expect(await auth("sign-in", { email, password: "another one" })).toMatchObject({ status: 200 });
  expect(await auth("sign-in", { email, password: "long enough" })).toMatchObject({ status: 400 });
});

it("signs in with a provider's stand-in, but never into an account that was there before", async () => {
  const verifier = "only I know this";
  const code_challenge = createHash("sha256").update(verifier).digest("base64url");
  const query = { provider: "google", redirect_to: `${velk.origin}/`, code_challenge };
  const { url } = await velk.askJson(`GET /backend/auth/authorize?${new URLSearchParams(query)}`);
  expect(await (await fetch(url)).text()).toContain("Sign in with Google");
  const answerAs = (email: string) =>
    velk.ask(`POST ${url}`, { bytes: new URLSearchParams({ ...query, email, name: "Joan" }) });

  const code = new URL((await answerAs("joan@example.com")).headers.get("Location")!).searchParams.get(
    "code",
  );
  const { session } = await auth("exchange", { code, code_verifier: verifier });
  expect(session.user).toMatchObject({
    email: "joan@example.com",
    email_confirmed_at: null,
    app_metadata: { provider: "google" },
    user_metadata: { full_name: "Joan" },
  });
  await velk.signUp("taken@example.com");
  expect(await (await answerAs("taken@example.com")).text()).toContain("This address has an account");
});

it("refuses guesses after ten, for this address only", async () => {
  await velk.signUp("target@example.com");
  const guess = { email: "target@example.com", password: "guess" };
  const answers = await Promise.all(Array.from({ length: 12 }, () => auth("sign-in", guess)));
  expect(answers.filter(({ status }) => status === 429)).toHaveLength(2);
  expect(await auth("sign-in", { ...guess, email: "other@example.com" })).toMatchObject({ status: 400 });
});

it("tells nobody who has an account, where others can reach it", async () => {
  const company = await startTestService({
    VELK_SERVICE_HOST: "0.0.0.0",
    VELK_ORIGIN: "http://velk.example",
  });
  const headers = { Host: "velk.example" };
  // `fetch` sets its own host.
  const { request } = await import("node:http");
  const ask = (path: string, json: unknown) =>
    new Promise<string>((done) => {
      const { port } = company.service;
      const sent = request(
        { port, method: "POST", path: `/backend/auth/${path}`, headers },
        async (answer) => {
          let text = "";
          for await (const piece of answer) text += piece;
          done(`${answer.statusCode} ${text}`);
        },
      );
      sent.end(JSON.stringify(json));
    });
  const email = "ada@example.com";
  const first = await ask("sign-up", { email, password: "somebody else's" });
  expect(first).toBe('200 {"session":null}');
  expect(await ask("sign-up", { email, password: "my own words" })).toBe(first);
  expect(await ask("sign-in", { email, password: "somebody else's" })).toMatch(/^400/);
  const hashes = company.mailedLinks(email).map((link) => new URL(link).searchParams.get("token_hash"));
  expect(hashes).toHaveLength(2);
  expect(await ask("verify", { token_hash: hashes[0], type: "recovery" })).toMatch(/^200/);
  expect(await ask("sign-up", { email, password: "a third one" })).toBe(first);
  await company.close();
});
