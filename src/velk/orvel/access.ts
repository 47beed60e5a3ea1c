import { createPublicKey, type JsonWebKey, verify } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import nacl from "tweetnacl";
import { readAtMost, within } from "../outgoing/outgoing";

/** Signs people in at the access gateway that stands in front of a private preview of Orvel. */

/** Origins. */
export interface OrvelGateway {
  /** What the gateway guards. */
  web: string;
  access: string;
  /** Where people prove who they are, and where that leads back to. */
  identityProvider?: string;
  callback?: string;
  /** Hands over the token once somebody has signed in. */
  transfer: string;
}

/** The gateway in front of an origin; null unless settings name one. */
export function orvelGateway(web: string, env: NodeJS.ProcessEnv = process.env): OrvelGateway | null {
  const originIn = (name: string) => {
    const address = env[name];
    return address && URL.canParse(address) ? new URL(address).origin : undefined;
  };
  const access = originIn("VELK_ACCESS_ORIGIN");
  const transfer = originIn("VELK_ACCESS_TRANSFER_ORIGIN");
  if (!access || !transfer) return null;
  return {
    web,
    access,
    identityProvider: originIn("VELK_ACCESS_IDP_ORIGIN"),
    callback: originIn("VELK_ACCESS_CALLBACK_ORIGIN"),
    transfer,
  };
}

const GATEWAY_PATH = "/cdn-cgi/access/";

/** Whether a page of the gateway stands at an address. */
export function isOrvelAccessDocument(address: string, gateway: OrvelGateway | null): boolean {
  if (!gateway || !URL.canParse(address)) return false;
  const { origin, pathname, username, password } = new URL(address);
  if (username || password) return false;
  if (origin === gateway.identityProvider) return true;
  if (origin === gateway.callback && pathname === `${GATEWAY_PATH}outbound-oauth-callback`) return true;
  return (origin === gateway.access || origin === gateway.web) && pathname.startsWith(GATEWAY_PATH);
}

const SIGN_IN_MS = 5 * 60_000;
const REQUEST_MS = 10_000;
const POLL_MS = 60_000;
const POLL_PAUSE_MS = 2000;
const MOST_POLLS = 150;
/** Answers of the transfer service while the person still signs in. */
const NOT_YET = [202, 204, 404];

const LONGEST_BODY = 262_144;
const LONGEST_TOKEN = 32_768;
const MOST_KEYS = 32;
/** Clocks may differ by so much. */
const AHEAD_S = 300;
const DAY_S = 86_400;

type Fields = Record<string, unknown>;

function check(holds: unknown): asserts holds {
  if (!holds) throw new Error("The gateway's answer is not as expected.");
}

function parseRecord(text: string): Fields {
  const value: unknown = JSON.parse(text);
  check(value && typeof value === "object" && !Array.isArray(value));
  return value as Fields;
}

const ALPHABETS = { base64: /^[A-Za-z\d+/]+={0,2}$/, base64url: /^[\w-]+={0,2}$/ };

function decode(text: string | null, kind: keyof typeof ALPHABETS): Buffer {
  check(text && text.length <= LONGEST_BODY && ALPHABETS[kind].test(text));
  return Buffer.from(text, kind);
}

const isText = (value: unknown) => typeof value === "string" && value !== "";
const nowS = () => Date.now() / 1000;
const isPast = (time: unknown) => typeof time === "number" && time <= nowS() + AHEAD_S;

/** The body as text. */
export async function boundedBody(response: Response, limit: number): Promise<string> {
  check(response.body);
  return new TextDecoder().decode(await readAtMost(limit, response));
}

/** What a signed token says. Throws unless exactly one of the keys may have signed it, and did. */
export function verifyJwt(token: unknown, keys: readonly Fields[]): Fields {
  check(typeof token === "string" && token.length <= LONGEST_TOKEN);
  check(/^[\w-]+\.[\w-]+\.[\w-]+$/.test(token));
  const [head, claims, signature] = token.split(".") as [string, string, string];
  const { alg, kid, crit } = parseRecord(decode(head, "base64url").toString());
  check(alg === "RS256" && typeof kid === "string" && crit === undefined);
  const [key, ...others] = keys.filter(
    (one) =>
      one.kid === kid &&
      one.kty === "RSA" &&
      (one.alg === undefined || one.alg === "RS256") &&
      (one.use === undefined || one.use === "sig"),
  );
  check(key && !others.length);
  const publicKey = createPublicKey({ key: key as JsonWebKey, format: "jwk" });
  const signed = Buffer.from(`${head}.${claims}`);
  check(verify("RSA-SHA256", signed, publicKey, decode(signature, "base64url")));
  return parseRecord(decode(claims, "base64url").toString());
}

/** Asks without cookies; a redirect is an answer like any other. */
function ask<T>(
  address: URL | string,
  signal: AbortSignal,
  read: (response: Response) => Promise<T>,
  { limitMs = REQUEST_MS, ...init }: RequestInit & { limitMs?: number } = {},
): Promise<T> {
  return within(limitMs, signal, async (signal) => {
    const response = await fetch(address, {
      ...init,
      credentials: "omit",
      cache: "no-store",
      redirect: "manual",
      signal,
    });
    try {
      return await read(response);
    } finally {
      if (!response.bodyUsed) await response.body?.cancel();
    }
  });
}

/** Whom the gateway's tokens are for, and the keys that sign them. */
export async function discoverAccess(
  signal: AbortSignal,
  { web, access }: OrvelGateway,
): Promise<{ audience: string; keys: Fields[] }> {
  const told = await ask(
    `${web}/orvel/favicon.svg`,
    signal,
    async ({ headers }) => headers.get("cf-access-metadata"),
    { method: "HEAD", headers: { "cf-access-metadata-request": "true" } },
  );
  check(told);
  const { keys } = await ask(`${access}${GATEWAY_PATH}certs`, signal, async (response) => {
    check(response.status === 200);
    return parseRecord(await boundedBody(response, LONGEST_BODY));
  });
  check(Array.isArray(keys) && keys.length >= 1 && keys.length <= MOST_KEYS);
  check(keys.every((key) => key && typeof key === "object"));
  const { type, hostname, auth_domain, aud, iat } = verifyJwt(told, keys);
  check(type === "match" && hostname === new URL(web).hostname && auth_domain === new URL(access).hostname);
  check(typeof aud === "string" && /^[\da-f]{64}$/.test(aud));
  check(isPast(iat) && (iat as number) >= nowS() - DAY_S);
  return { audience: aud, keys };
}

/** Waits until the person has signed in, and answers what the gateway then hands over, still sealed. */
async function awaitTransfer(address: string, signal: AbortSignal, pauseMs: number) {
  for (let poll = 0; poll < MOST_POLLS; poll++) {
    const sealed = await ask(
      address,
      signal,
      async (response) => {
        if (NOT_YET.includes(response.status)) return null;
        check(response.status === 200);
        return {
          sender: decode(response.headers.get("service-public-key"), "base64url"),
          reply: decode(await boundedBody(response, LONGEST_BODY), "base64"),
        };
      },
      { limitMs: POLL_MS },
    );
    if (sealed) return sealed;
    await pause(pauseMs, undefined, { signal });
  }
  throw new Error("Nobody signed in.");
}

function openReply(sender: Uint8Array, reply: Uint8Array, secretKey: Uint8Array): Fields {
  const { nonceLength, overheadLength, publicKeyLength } = nacl.box;
  check(sender.length === publicKeyLength && reply.length >= nonceLength + overheadLength);
  const opened = nacl.box.open(
    reply.subarray(nonceLength),
    reply.subarray(0, nonceLength),
    sender,
    secretKey,
  );
  check(opened);
  try {
    return parseRecord(new TextDecoder().decode(opened));
  } finally {
    opened.fill(0);
  }
}

export interface OrvelAccess {
  /** The value of the gateway's cookie. */
  token: string;
  /** In seconds since 1970. */
  expires: number;
}

/** Has the person sign in at the gateway in their browser. */
export async function authorizeOrvelAccess(
  openBrowser: (address: string) => unknown,
  signal: AbortSignal,
  gateway: OrvelGateway,
  pauseMs = POLL_PAUSE_MS,
): Promise<OrvelAccess> {
  const { publicKey, secretKey } = nacl.box.keyPair();
  try {
    return await within(SIGN_IN_MS, signal, async (signal) => {
      const { audience, keys } = await discoverAccess(signal, gateway);
      const asker = Buffer.from(publicKey).toString("base64").replaceAll("+", "-").replaceAll("/", "_");
      const back = new URL(gateway.web);
      const login = new URL(`${GATEWAY_PATH}cli`, gateway.web);
      for (const { searchParams } of [back, login]) {
        searchParams.set("token", asker);
        searchParams.set("aud", audience);
      }
      login.searchParams.set("redirect_url", back.href);
      for (const name of ["send_org_token", "edge_token_transfer", "close_interstitial"]) {
        login.searchParams.set(name, "true");
      }
      signal.throwIfAborted();
      await openBrowser(login.href);
      const { sender, reply } = await awaitTransfer(`${gateway.transfer}/transfer/${asker}`, signal, pauseMs);
      const { app_token: token } = openReply(sender, reply, secretKey);
      const { type, iss, aud, exp, iat, nbf, sub, email } = verifyJwt(token, keys);
      check(type === "app" && iss === gateway.access && Array.isArray(aud) && aud.includes(audience));
      check(Number.isSafeInteger(exp) && (exp as number) > nowS());
      check(isPast(iat) && (nbf === undefined || isPast(nbf)) && isText(sub) && isText(email));
      signal.throwIfAborted();
      return { token: token as string, expires: exp as number };
    });
  } catch {
    // What went wrong may quote from the token.
    throw new Error("Private-preview sign-in could not be completed. Try again.");
  } finally {
    secretKey.fill(0);
  }
}
