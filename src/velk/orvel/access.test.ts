/*
 * Runs the whole sign-in against a small local HTTP server that plays the guarded site, the
 * gateway and the transfer service at one origin. The server signs its tokens with a key pair made
 * here and seals its replies as the real exchange requires. `openGateway` takes the deviations of
 * a single case, so each refusal differs from the successful run in one respect. Token checks and
 * the recognition of gateway pages are also tested directly, without a server.
 */
import { createSign, generateKeyPairSync } from "node:crypto";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import nacl from "tweetnacl";
import { expect, it, onTestFinished } from "vitest";
import { authorizeOrvelAccess, isOrvelAccessDocument, orvelGateway, verifyJwt } from "./access";

/**
 * Made once for the file, since generating RSA keys is slow.
 */
const { publicKey, privateKey } = generateKeyPairSync("rsa", { modulusLength: 2048 });
const KEY = { ...publicKey.export({ format: "jwk" }), kid: "one", alg: "RS256", use: "sig" };
/**
 * Has the 64 lowercase hexadecimal digits that discovery demands of an audience.
 */
const AUDIENCE = "0a".repeat(32);

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");

/**
 * `head` is spread last, so a case can replace `alg` or `kid` and still get a signature that fits
 * the changed text.
 */
function sign(claims: object, head: object = {}): string {
  const text = `${encode({ alg: "RS256", kid: "one", ...head })}.${encode(claims)}`;
  return `${text}.${createSign("RSA-SHA256").update(text).sign(privateKey, "base64url")}`;
}

/**
 * What one case does differently; an empty object gives a gateway whose sign-in succeeds.
 */
interface Wrong {
  metadata?: object;
  keys?: unknown[];
  app?: object;
  /** Changes the token after it was signed. */
  tamper?: (token: string) => string;
  /** What the transfer service answers before the token is there. */
  before?: number[];
  /**
   * Replaces the nonce and sealed message, before the base64 step.
   */
  reply?: Uint8Array;
}

/** A gateway that hands over a token once its login page was opened. */
async function openGateway({ metadata, keys = [KEY], app, tamper, before = [], reply }: Wrong = {}) {
  // Requests in order of arrival, for checking the sequence and for knowing how far a sign-in has
  // come.
  const asked: string[] = [];
  const now = Math.floor(Date.now() / 1000);
  // Reads `origin`, which is assigned further down. That works because no request arrives before
  // the server listens and its port is known.
  const answer: RequestListener = ({ method, url = "", headers }, response) => {
    asked.push(`${method} ${url}`);
    const path = new URL(url, origin).pathname;
    if (path === "/orvel/favicon.svg" && headers["cf-access-metadata-request"] === "true") {
      const host = new URL(origin).hostname;
      // Site and gateway share the host here, so one name serves both fields. It is a hostname
      // without a port, as the check compares it.
      const claims = { type: "match", hostname: host, auth_domain: host, aud: AUDIENCE, iat: now - 60 };
      response.setHeader("cf-access-metadata", sign({ ...claims, ...metadata }));
      // A guarded address leads away, which must not be followed.
      return response.writeHead(302, { Location: "/elsewhere" }).end();
    }
    if (path === "/cdn-cgi/access/certs") return response.end(JSON.stringify({ keys }));
    if (!path.startsWith("/transfer/")) return response.writeHead(500).end();
    // Takes one status per poll; once the list is empty, the token is handed over.
    const status = before.shift();
    if (status) return response.writeHead(status).end();
    const claims = {
      type: "app",
      iss: origin,
      aud: [AUDIENCE],
      exp: now + 600,
      iat: now,
      sub: "ada",
      email: "a@b.c",
    };
    const token = sign({ ...claims, ...app });
    // A fresh pair for each reply; the asker learns the public half from the response header.
    const service = nacl.box.keyPair();
    const nonce = nacl.randomBytes(nacl.box.nonceLength);
    // The asker's public key is the last part of the path, so the reply can be sealed for that
    // asker alone.
    const asker = Buffer.from(path.slice("/transfer/".length), "base64url");
    const message = Buffer.from(JSON.stringify({ app_token: tamper?.(token) ?? token }));
    // The nonce goes in front of the box, which is where the receiver cuts it off.
    const sealed = Buffer.concat([nonce, nacl.box(message, nonce, asker, service.secretKey)]);
    response.setHeader("service-public-key", Buffer.from(service.publicKey).toString("base64url"));
    response.end(Buffer.from(reply ?? sealed).toString("base64"));
  };
  const server = createServer(answer);
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
  // Closing alone would wait for connections that are kept alive, so they are ended as well.
  onTestFinished(() => void server.close().closeAllConnections());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The trailing slash is deliberate: settings are reduced to their origin, otherwise the transfer
  // path would begin with two slashes and be answered with 500.
  const settings = { VELK_ACCESS_ORIGIN: origin, VELK_ACCESS_TRANSFER_ORIGIN: `${origin}/` };
  const opened: string[] = [];
  // A pause of one millisecond keeps repeated polls from slowing the tests.
  const authorize = (signal = new AbortController().signal, pauseMs = 1) =>
    authorizeOrvelAccess((url) => opened.push(url), signal, orvelGateway(origin, settings)!, pauseMs);
  return { origin, asked, opened, authorize };
}

const FAILED = "Private-preview sign-in could not be completed. Try again.";

it("answers the token that the gateway hands over once the person has signed in", async () => {
  // Both statuses mean "not yet", so the token comes with the third poll; hence three transfer
  // requests below.
  const gateway = await openGateway({ before: [404, 202] });
  const { token, expires } = await gateway.authorize();
  expect(verifyJwt(token, [KEY])).toMatchObject({ sub: "ada", exp: expires });

  const [login] = gateway.opened.map((address) => new URL(address));
  const { token: asker, aud, redirect_url, ...rest } = Object.fromEntries(login!.searchParams);
  expect(login!.pathname).toBe("/cdn-cgi/access/cli");
  expect(rest).toEqual({ send_org_token: "true", edge_token_transfer: "true", close_interstitial: "true" });
  // The address to return to carries the same key and audience as the login page itself.
  expect(Object.fromEntries(new URL(redirect_url!).searchParams)).toEqual({ token: asker, aud: AUDIENCE });
  expect(gateway.asked).toEqual([
    "HEAD /orvel/favicon.svg",
    "GET /cdn-cgi/access/certs",
    ...Array(3).fill(`GET /transfer/${asker}`),
  ]);
});

const now = Date.now() / 1000;

// Some cases sit right at a limit. A signature of 256 bytes fills 342 characters and the last
// holds spare bits, so an earlier one is changed. The metadata is 60 seconds older than a day, and
// 33 keys exceed the 32 allowed. A sealed reply needs 24 bytes of nonce and 16 of overhead, so 39
// are too few, while 80 pass the length check and fail on opening.
it.each<[string, Wrong]>([
  [
    "a changed signature",
    { tamper: (token) => token.slice(0, -9) + (token.at(-9) === "A" ? "B" : "A") + token.slice(-8) },
  ],
  ["an expired token", { app: { exp: Math.floor(now) - 1 } }],
  ["a token for somebody else", { app: { aud: ["0b".repeat(32)] } }],
  ["an audience that isn't a list", { app: { aud: AUDIENCE } }],
  ["a token of another gateway", { app: { iss: "https://access.example" } }],
  ["a token that holds only later", { app: { nbf: now + 3600 } }],
  ["another host's metadata", { metadata: { hostname: "velk.example" } }],
  ["yesterday's metadata", { metadata: { iat: now - 86_460 } }],
  ["two keys of one name", { keys: [KEY, KEY] }],
  [
    "too many keys",
    { keys: Array.from({ length: 33 }, (_, kid) => (kid ? { ...KEY, kid: `${kid}` } : KEY)) },
  ],
  ["a key set without an end", { keys: [KEY, { kid: "x".repeat(262_144) }] }],
  ["a transfer that fails", { before: [500] }],
  ["a reply that is too short to be sealed", { reply: new Uint8Array(39) }],
  ["a reply that somebody else sealed", { reply: new Uint8Array(80) }],
])("refuses %s", async (_, wrong) => {
  // Every failure ends in the same message, so this doesn't show which check refused.
  await expect((await openGateway(wrong)).authorize()).rejects.toThrow(FAILED);
});

it("ends at once when it is cancelled while the person signs in", async () => {
  const gateway = await openGateway({ before: Array(9).fill(404) });
  const cancel = new AbortController();
  const signIn = gateway.authorize(cancel.signal, 60_000);
  // The third request is the first poll, so by then the login page has been opened.
  await expect.poll(() => gateway.asked.length).toBe(3);
  // The pause between polls is a minute here, so the test ends in time only if cancelling also
  // interrupts the wait.
  cancel.abort();
  await expect(signIn).rejects.toThrow(FAILED);
});

// The signature is genuine in each case; the head alone must lead to the refusal.
it.each([
  ["a method of its own choice", { alg: "HS256" }],
  ["demands that nobody here knows", { crit: ["b64"] }],
  ["an unknown key", { kid: "two" }],
])("trusts no token with %s", (_, head) => expect(() => verifyJwt(sign({}, head), [KEY])).toThrow());

it("tells the gateway's pages from others", () => {
  const gateway = orvelGateway("https://velk.example", {
    VELK_ACCESS_ORIGIN: "https://access.example",
    VELK_ACCESS_TRANSFER_ORIGIN: "https://transfer.example",
    VELK_ACCESS_IDP_ORIGIN: "https://people.example",
  });
  const isOwn = (address: string) => isOrvelAccessDocument(address, gateway);
  expect(
    [
      "https://people.example/x",
      "https://access.example/cdn-cgi/access/login",
      "https://velk.example/cdn-cgi/access/cli",
    ].map(isOwn),
  ).toEqual([true, true, true]);
  // In turn: a user name in the address, a gateway origin outside the gateway's path, a page of
  // the guarded site itself, and an address without a web origin.
  expect(
    [
      "https://me@people.example/x",
      "https://access.example/",
      "https://velk.example/orvel",
      "about:blank",
    ].map(isOwn),
  ).toEqual([false, false, false, false]);
  expect(orvelGateway("https://velk.example", {})).toBeNull();
});
