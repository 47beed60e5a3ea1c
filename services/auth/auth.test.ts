/*
 * Runs the sign-in service mostly over HTTP: people sign up, in and out, refresh, follow mailed
 * links, change how they get in and connect other services, and the tests judge the answers, the
 * mails and a few database rows. One service is started for the file and shared, so people,
 * counted attempts and mails pile up from test to test, which is why the tests use different
 * addresses. The two tests about a service that others reach start their own with COMPANY and talk
 * to it through askThrough, which lets them choose the sender.
 */
import { createHash } from "node:crypto";
import { request } from "node:http";
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";
import { isCommonPassword } from "./common-passwords";

let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

/**
 * Status and fields of the answer come back as one flat object, so an answer without fields equals
 * { status: 200 } exactly. Leaving out the token asks as somebody who isn't signed in.
 */
const auth = (path: string, json?: unknown, token?: string) =>
  velk.askJson(`POST /backend/auth/${path}`, { json, token });

it("signs people up, out and in again, and keeps their own words", async () => {
  // The capitals matter: the later sign-in writes the address in small letters and must reach the
  // same id.
  const made = await auth("sign-up", { email: "Ada@Example.com", password: "long enough" });
  const ada = { id: made.session.user.id, token: made.session.access_token };
  const data = { first_name: "Ada", velk_onboarding: { version: 2 } };
  await auth("user", { data }, ada.token);
  // Postgres can't keep the character U+0000 in jsonb, so this has to be refused as bad input. The
  // end of the test shows that the refusal changed nothing: first_name is still "Ada".
  expect(await auth("user", { data: { first_name: "\0" } }, ada.token)).toMatchObject({ status: 400 });
  expect(await auth("sign-out", { scope: "local" }, ada.token)).toEqual({ status: 200 });
  // The access token stops together with its sign-in, not only when it would run out.
  expect(await velk.askJson("GET /backend/auth/user", { token: ada.token })).toMatchObject({ status: 401 });

  const wrong = await auth("sign-in", { email: "ada@example.com", password: "wrong one" });
  expect(wrong).toMatchObject({ status: 400, message: "Invalid login credentials" });
  // The whole answer is compared, not just its status: any difference between an unknown address
  // and a wrong password would tell who has an account.
  expect(await auth("sign-in", { email: "nobody@example.com", password: "wrong one" })).toEqual(wrong);

  const { session } = await auth("sign-in", { email: "ada@example.com", password: "long enough" });
  expect(session.user).toMatchObject({ id: ada.id, email: "ada@example.com", user_metadata: data });
});

it("refreshes a sign-in in two tabs at once, and ends it when an old token comes back", async () => {
  const { session } = await velk.signUp("tabs@example.com");
  const refresh = (refresh_token: string) => auth("refresh", { refresh_token });
  // Both calls carry the same token and neither has seen the other's answer. Each must get a
  // session, and both sessions belong to one chain: when it ends below, the second one's access
  // token stops too.
  const [one, two] = await Promise.all([refresh(session.refresh_token), refresh(session.refresh_token)]);
  expect([one.status, two.status]).toEqual([200, 200]);

  const { db } = await velk.service.awake;
  // Moves each use one minute into the past instead of waiting. A token that was never used has
  // null in used_at, and null minus an interval stays null, so it remains unused.
  const later = () => db.query("update refresh_tokens set used_at = used_at - interval '1 minute'");
  await later();
  // Neither answer arrived: the page has the old token only, and it may happen again.
  const third = await refresh(session.refresh_token);
  await later();
  const fourth = await refresh(session.refresh_token);
  expect([third.status, fourth.status]).toEqual([200, 200]);
  // This is the turning point. Until now no successor of the first token had been used, so the
  // first was still accepted. From here on somebody holds a later one, and the first coming back
  // means that there are two holders.
  expect(await refresh(fourth.session.refresh_token)).toMatchObject({ status: 200 });

  await later();
  expect(await refresh(session.refresh_token)).toMatchObject({ error: "refresh_token_already_used" });
  // The chain is gone as a whole, so this token isn't even known any more: the error is "not
  // found", although the token was used above.
  expect(await refresh(fourth.session.refresh_token)).toMatchObject({ error: "refresh_token_not_found" });
  expect(await velk.askJson("GET /backend/auth/user", { token: two.session.access_token })).toMatchObject({
    status: 401,
  });
});

it("gives a mailed code's session only to the device that asked for it", async () => {
  const email = "code@example.com";
  await velk.signUp(email);
  const verifier = "only I know this";
  // The service sees only this hash at first. The verifier itself is sent with the code, and
  // hashing it again shows that both requests come from the same device.
  const code_challenge = createHash("sha256").update(verifier).digest("base64url");
  const codes: (string | null)[] = [];
  // Two codes are asked for, so that the refusal of the first can't influence the exchange of the
  // second.
  for (const _ of [1, 2]) await auth("otp", { email, redirect_to: "/", code_challenge });
  for (const link of await velk.mailedLinks(email)) codes.push(new URL(link).searchParams.get("code"));
  expect(await auth("exchange", { code: codes[0] })).toMatchObject({ status: 403 });
  expect(await auth("exchange", { code: codes[1], code_verifier: verifier })).toMatchObject({ status: 200 });
  // Nor does that device take a code that somebody else has asked for, and sent to it.
  await auth("otp", { email, redirect_to: "/" });
  // Mails from earlier in the test are listed as well, so the newest link is the last. Its code
  // was asked for without a challenge, and a verifier that nobody announced must not open it.
  const strangers = new URL((await velk.mailedLinks(email)).at(-1)!).searchParams.get("code");
  expect(await auth("exchange", { code: strangers, code_verifier: verifier })).toMatchObject({ status: 403 });
});

/**
 * Where no mail came the link is undefined and new URL throws, so the test stops here and not at
 * some later answer.
 */
const hashIn = (link: string | undefined) => new URL(link!).searchParams.get("token_hash");

it("resets a password by a link that works once, names its account and leads only to Velk's pages", async () => {
  const email = "grace@example.com";
  const before = await velk.signUp(email);
  expect(await auth("recover", { email: "nobody@example.com" })).toEqual({ status: 200 });
  // The second one begins like an address on this machine but is no URL at all, since "1.evil"
  // can't be a port. Neither may send a mail: the two links counted below belong to the two
  // requests after this loop.
  for (const redirect_to of ["https://evil.example/", "http://localhost:1.evil"]) {
    expect(await auth("recover", { email, redirect_to })).toMatchObject({ status: 400 });
  }
  await auth("recover", { email });
  await auth("recover", { email, redirect_to: `${velk.origin}/reset-password/confirm` });

  const links = await velk.mailedLinks(email);
  expect(links.map((link) => new URL(link).pathname)).toEqual(Array(2).fill("/reset-password/confirm"));
  const [older, token_hash] = links.map(hashIn);
  // Asking about a link doesn't use it up: the same token_hash still works for "verify" below.
  expect(await auth("link", { token_hash })).toEqual({ status: 200, email });
  // Ten characters are long enough, but without its ending "1!" this is "password". The refusal
  // leaves the link usable, as the next call shows.
  expect(await auth("verify", { token_hash, password: "Password1!" })).toMatchObject({
    error: "weak_password",
  });
  const password = "another one";
  expect((await auth("verify", { token_hash, password })).session.user.id).toBe(before.id);
  // All that the old password had opened is closed.
  for (const used of [token_hash, older]) {
    // One success ends the older link too, although nobody has opened that one.
    expect(await auth("verify", { token_hash: used, password })).toMatchObject({ status: 403 });
  }
  expect(await velk.askJson("GET /backend/auth/user", { token: before.token })).toMatchObject({
    status: 401,
  });
  expect(await auth("sign-in", { email, password })).toMatchObject({ status: 200 });
  expect(await auth("sign-in", { email, password: "long enough" })).toMatchObject({ status: 400 });
});

it("changes password and address only for whoever knows the password", async () => {
  const email = "emmy@example.com";
  const emmy = await velk.signUp(email);
  // velk.signUp gives its people the password "long enough", so this is a second sign-in of the
  // same person. The password change must end it, while emmy.token, which asks for the change,
  // goes on working.
  const other = await auth("sign-in", { email, password: "long enough" });
  const change = (json: object) => auth("user", json, emmy.token);
  const current_password = "long enough";
  for (const wish of [{ password: "a new one" }, { email: "new@example.com" }]) {
    expect(await change(wish)).toMatchObject({ error: "wrong_password" });
    expect(await change({ ...wish, current_password: "a guess" })).toMatchObject({ error: "wrong_password" });
  }
  // The address that is hers already only has to be confirmed.
  expect(await change({ email })).toMatchObject({ status: 200 });
  const ownLink = { token_hash: hashIn((await velk.mailedLinks(email))[0]) };
  expect((await auth("confirm-email", ownLink, emmy.token)).user.email_confirmed_at).toBeTruthy();
  expect(await change({ password: "a new one", current_password })).toMatchObject({ status: 200 });
  expect(await velk.askJson("GET /backend/auth/user", { token: other.session.access_token })).toMatchObject({
    status: 401,
  });

  await change({ email: "new@example.com", current_password: "a new one" });
  const token_hash = hashIn((await velk.mailedLinks("new@example.com"))[0]);
  const stranger = await velk.signUp("reader@example.com");
  // One link is tried by nobody, by somebody else and by its owner. The last try succeeds, so the
  // refusals before it didn't use the link up.
  expect(await auth("confirm-email", { token_hash })).toMatchObject({ status: 401 });
  expect(await auth("confirm-email", { token_hash }, stranger.token)).toMatchObject({ status: 403 });
  expect((await auth("confirm-email", { token_hash }, emmy.token)).user.email).toBe("new@example.com");
  const { db } = await velk.service.awake;
  // The table is read directly because subjects and their order matter here, not links. All three
  // mails went to the first address, even the last, which tells its reader that the account has
  // moved.
  const told = await db.query("select subject from mails where recipient = $1 order by created_at", [email]);
  expect(told).toEqual([
    { subject: "Confirm your address" },
    { subject: "Your Velk password was changed" },
    { subject: "Your Velk account has another address" },
  ]);
});

it.each(["tess.brown@example.com", "Tess.Brown"])(
  "refuses one's own address for a password: %s",
  async (password) => {
    // Both passwords have more than eight characters, so it isn't their length that is refused.
    // The second is only the part before the @, and its capitals must make no difference.
    expect(await auth("sign-up", { email: "tess.brown@example.com", password })).toMatchObject({
      status: 400,
    });
  },
);

it("mails no more links than somebody needs", async () => {
  const email = "many@example.com";
  await velk.signUp(email);
  // The answers aren't looked at; only the mails count, and eight requests may leave no more than
  // five.
  for (let index = 0; index < 8; index++) await auth("recover", { email });
  expect(await velk.mailedLinks(email)).toHaveLength(5);
});

// The rows reach different rules: a listed word; signs read as letters after the "!" is cut; eight
// digits; one repeated character; a keyboard zigzag; a word without its four final digits. Of the
// last two, one has nothing to cut, and "kx7vq2mt" without its beginning is "7vq2mt", which is no
// word or run either.
it.each([
  ["password", true],
  ["P@ssw0rd!", true],
  ["12345678", true],
  ["aaaaaaaa", true],
  ["1qaz2wsx", true],
  ["Sunshine2024", true],
  ["tulips in may", false],
  ["kx7vq2mt", false],
])("takes %j for common: %s", (password, expected) => {
  expect(isCommonPassword(password)).toBe(expected);
});

it("signs in with a provider's stand-in, but never into an account that was there before", async () => {
  const verifier = "only I know this";
  const code_challenge = createHash("sha256").update(verifier).digest("base64url");
  const query = { provider: "google", redirect_to: `${velk.origin}/`, code_challenge };
  const { url } = await velk.askJson(`GET /backend/auth/authorize?${new URLSearchParams(query)}`);
  expect(await (await fetch(url)).text()).toContain("Sign in with Google");
  // Fills in the form on the page that plays the provider. The answer is either a redirect with a
  // code in Location or a page of text that stops the person.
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
  // This address belongs to an account with a password. Naming it at the provider must not open
  // that account, so there is a page and no code.
  await velk.signUp("taken@example.com");
  expect(await (await answerAs("taken@example.com")).text()).toContain("This address has an account");

  // Another user of this computer has neither her browser nor her mails.
  expect(await (await answerAs("joan@example.com")).text()).toContain("Is this you?");
  // A return without a cookie mails a link with a proof. Posting that proof earns the redirect and
  // a cookie for the next time.
  const [mailed] = await velk.mailedLinks("joan@example.com");
  const proven = { ...query, email: "joan@example.com", proof: new URL(mailed!).searchParams.get("proof")! };
  const back = await velk.ask(`POST ${url}`, { bytes: new URLSearchParams(proven) });
  expect(back.status).toBe(303);
  // Set-Cookie has attributes after the first semicolon, while a Cookie header takes just the
  // name=value before it. With that, the same address gets through without another proof.
  const headers = { cookie: back.headers.get("Set-Cookie")!.split(";")[0]! };
  const again = { bytes: new URLSearchParams({ ...query, email: "joan@example.com" }), headers };
  expect((await velk.ask(`POST ${url}`, again)).status).toBe(303);
});

it("lets another service open an account, once its owner has said so with their password", async () => {
  const lin = await velk.signUp("lin@example.com");
  const connect = (current_password: string) =>
    auth("identities", { provider: "apple", redirect_to: "/", current_password }, lin.token);
  expect(await connect("not hers")).toMatchObject({ error: "wrong_password" });
  const { url } = await connect("long enough");
  expect(await (await fetch(url)).text()).toContain("account of lin@example.com");
  const answerAs = (address: string, email: string, cookie = "") => {
    const query = Object.fromEntries(new URL(address).searchParams);
    return velk.ask(`POST ${address}`, {
      bytes: new URLSearchParams({ ...query, email }),
      headers: { cookie },
    });
  };
  // The address given to Apple differs from her Velk address, so what joins the two is her own
  // request with the password, not a matching address.
  const connected = await answerAs(url, "lin@apple.example");
  expect(connected.status).toBe(303);
  const { url: second } = await connect("long enough");
  expect(await (await answerAs(second, "lin@apple.example")).text()).toContain("another Velk account");

  const query = new URLSearchParams({ provider: "apple", redirect_to: "/", code_challenge: "" });
  const start = await velk.askJson(`GET /backend/auth/authorize?${query}`);
  // The test above shows that a returning person without a cookie gets a page instead of a
  // redirect, and then there would be no Location to read.
  const cookie = connected.headers.get("Set-Cookie")!.split(";")[0]!;
  const back = (await answerAs(start.url, "lin@apple.example", cookie)).headers.get("Location")!;
  const { session } = await auth("exchange", { code: new URL(back).searchParams.get("code") });
  expect(session.user.id).toBe(lin.id);

  const { db } = await velk.service.awake;
  const disconnect = () => auth("disconnect", { provider: "apple" }, lin.token);
  // Without a password hash, Apple is her last way in, and disconnecting it would lock her out.
  // The 'any' further down is no real hash; this rule only asks whether there is one.
  await db.query("update people set password_hash = null where id = $1", [lin.id]);
  expect(await disconnect()).toMatchObject({ status: 409, error: "last_identity" });
  await db.query("update people set password_hash = 'any' where id = $1", [lin.id]);
  expect((await disconnect()).user.identities).toEqual([{ provider: "email" }]);
});

/** Asks as the server in front of a service that others reach: `fetch` sets its own host. */
function askThrough(
  { service }: TestService,
  path: string,
  json: unknown,
  { from = "203.0.113.7", token = "" } = {},
): Promise<{ status: number; [field: string]: unknown }> {
  const headers = { Host: "velk.example", "X-Forwarded-For": from, Authorization: `Bearer ${token}` };
  return new Promise((done) => {
    const { port } = service;
    request({ port, method: "POST", path: `/backend/auth/${path}`, headers }, async (answer) => {
      let text = "";
      for await (const piece of answer) text += piece;
      // The body has to be JSON. Its fields are spread after status, so a field of that name would
      // replace the real status.
      done({ status: answer.statusCode!, ...JSON.parse(text) });
    }).end(JSON.stringify(json));
  });
}
/**
 * The tests connect from the loopback address; naming it as a proxy makes the sender in
 * X-Forwarded-For count. With this origin a sign-up gets no session, only a mail.
 */
const COMPANY = { VELK_ORIGIN: "https://velk.example", VELK_PROXIES: "127.0.0.1" };

it("refuses guesses after ten, for this address only", async () => {
  await velk.signUp("target@example.com");
  const guess = { email: "target@example.com", password: "guess" };
  // All twelve are on their way at once, so a guess has to be counted before its password is
  // checked. Ten are judged, and 12 - 10 = 2 get 429.
  const answers = await Promise.all(Array.from({ length: 12 }, () => auth("sign-in", guess)));
  expect(answers.filter(({ status }) => status === 429)).toHaveLength(2);
  expect(await auth("sign-in", { ...guess, email: "other@example.com" })).toMatchObject({ status: 400 });
});

it("lets many senders together guess only so often, and keeps nobody out where they were in before", async () => {
  const company = await startTestService(COMPANY);
  const email = "ada@example.com";
  const guess = (from: string, password = "guess") =>
    askThrough(company, "sign-in", { email, password }, { from });
  await askThrough(company, "sign-up", { email, password: "my own words" });
  const token_hash = hashIn((await company.mailedLinks(email))[0]);
  // Opening the link makes this sender known to the account, which is why the same sender is still
  // let in at the end while another with the right password is not.
  await askThrough(company, "verify", { token_hash, password: "my own words" }, { from: "198.51.100.1" });

  // Creates the row in attempts that the update below needs. This sender has guessed only once, so
  // the refusal comes from the count of 100 for the address, which all senders share.
  await guess("203.0.113.99");
  const { db } = await company.service.awake;
  await db.query("update attempts set count = 100 where key = $1", [`sign-in ${email}`]);
  expect(await guess("203.0.113.99", "my own words")).toMatchObject({ error: "too_many_guesses" });
  expect(await guess("198.51.100.1", "my own words")).toMatchObject({ status: 200 });

  // The desktop application's pages lie on the person's own machine.
  const askFrom = (origin: string) =>
    new Promise((done) => {
      const headers = { Host: "velk.example", Origin: origin };
      request({ port: company.service.port, path: "/backend/status", headers }, (answer) => {
        // Only the status is wanted, but an answer that nobody reads would hold its connection.
        answer.resume();
        done(answer.statusCode);
      }).end();
    });
  expect(await askFrom("http://disk.velk.localhost")).toBe(200);
  expect(await askFrom("https://elsewhere.example")).toBe(403);
  await company.close();
});

it("tells nobody who has an account where others reach it, and gives it to whoever reads its mails", async () => {
  const company = await startTestService(COMPANY);
  const ask = (path: string, json: unknown) => askThrough(company, path, json);
  const email = "ada@example.com";
  const first = await ask("sign-up", { email, password: "somebody else's" });
  expect(first).toEqual({ status: 200, session: null });
  expect(await ask("sign-up", { email, password: "my own words" })).toEqual(first);
  const [strangers] = (await company.mailedLinks(email)).map(hashIn);
  expect(await ask("verify", { token_hash: strangers, password: "my own words" })).toMatchObject({
    status: 200,
  });
  // The password from the first sign-up was never stored, so whoever chose it gets nothing from
  // the owner opening the link.
  expect(await ask("sign-in", { email, password: "somebody else's" })).toMatchObject({ status: 400 });
  // The account has a password by now and signUp takes another branch, yet the answer must stay
  // the same.
  expect(await ask("sign-up", { email, password: "a third one" })).toEqual(first);
  // Nobody stands in for other services there, although the program itself listens at this machine only.
  const { status } = await ask("provider", { provider: "google", code_challenge: "a", email });
  expect(status).toBe(404);
  await company.close();
});
