import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { type AddressInfo, Server } from "node:net";
import { setTimeout as wait } from "node:timers/promises";
import { isServicePath, type ServiceStatus } from "@contracts/service";
import { core } from "zod";
import { Allowances } from "./allowance";
import { LIMITS } from "./limits";
import { sendPage } from "./pages";
import { type Area, type Gate, type Person, Refusal, type Route, refuse, type Service } from "./route";
import { senderOf } from "./sender";
import { isLocal, isLoopback, type Settings } from "./settings";
import { createSocketDoors } from "./sockets";
import { inNameOf, Turns } from "./turns";
import { Weight } from "./weight";

/** The longest that a large file may take to arrive. */
const REQUEST_TIMEOUT_MS = 3 * 60 * 60 * 1000;
/** A sender or reader that says nothing for so long is gone. */
const SILENCE_TIMEOUT_MS = 2 * 60 * 1000;
/** Longer than any proxy keeps its side, or one would send a request into a closing connection. */
const IDLE_TIMEOUT_MS = 75 * 1000;
/** Whoever is refused while still sending has so long to read why. */
const LAST_WORD_MS = 3 * 1000;
/** Whoever ends the program waits so long for requests that are being answered. */
const LAST_ANSWERS_MS = 60 * 1000;
/** Whoever has just connected sends a request within this time. */
const LAST_REQUESTS_MS = 250;

const ALLOWED_HEADERS =
  "Authorization, Content-Type, Content-Range, x-goog-resumable, X-Velk-Collaboration-Protocol";
const READABLE_HEADERS =
  "X-Velk-Doc-Version, ETag, Location, Content-Range, Content-Length, Content-Disposition, x-orvel-viewer";

export interface Listener {
  readonly port: number;
  /** Takes no more requests, and ends once the present ones are answered. */
  close(): Promise<void>;
}

export interface ServerParts {
  settings: Settings;
  /** Opens the database, once. Requests wait for it; pages come at once. */
  wake(): Promise<Service>;
  areas: readonly Area[];
  personOf(service: Service, token: string): Promise<Person | null>;
}

/** Finds the route of a request, and what stands in the named places of its path. */
function routeTable(areas: readonly Area[]) {
  const fixed = new Map<string, Route>();
  const open: { route: Route; pattern: RegExp }[] = [];
  for (const route of areas.flatMap((area) => area.routes)) {
    if (!/[:*]/.test(route.name)) fixed.set(route.name, route);
    else {
      const pattern = route.name.replace(/:(\w+)/g, "(?<$1>[^/]+)").replace(/\*(\w+)/, "(?<$1>.+)");
      open.push({ route, pattern: new RegExp(`^${pattern}$`) });
    }
  }
  return (name: string): { route: Route; path: Record<string, string> } | null => {
    const route = fixed.get(name);
    if (route) return { route, path: {} };
    for (const { route, pattern } of open) {
      const match = pattern.exec(name);
      if (!match) continue;
      const places = Object.entries(match.groups ?? {}).map(([name, text]) => [
        name,
        decodeURIComponent(text),
      ]);
      return { route, path: Object.fromEntries(places) };
    }
    return null;
  };
}

const isForm = (request: IncomingMessage) =>
  /^application\/x-www-form-urlencoded/.test(request.headers["content-type"] ?? "");

/** What has come, and what it would cost to read it. What nobody should wait for is refused before all of it is there. */
async function receiveText(request: IncomingMessage, maxBytes: number) {
  const most = isForm(request) ? Math.min(maxBytes, LIMITS.openJsonBytes) : maxBytes;
  const pieces: Buffer[] = [];
  const weight = new Weight();
  for await (const piece of request) {
    weight.add(piece);
    if (weight.bytes > most) refuse(413, "too_large", { maxBytes: most });
    if (!weight.isHarmless(LIMITS.jsonParts)) {
      refuse(413, "too_large", { message: "There is too much in this request." });
    }
    pieces.push(piece);
  }
  return { text: Buffer.concat(pieces).toString(), parts: weight.parts };
}

function readText(request: IncomingMessage, text: string): unknown {
  if (isForm(request)) return Object.fromEntries(new URLSearchParams(text));
  try {
    return JSON.parse(text || "{}");
  } catch {
    return refuse(400, "invalid_request", { message: "The body is no JSON." });
  }
}

/** The origin by which a request reached us, or null when the name isn't ours: some web page's trick. */
function ownOrigin(settings: Settings, request: IncomingMessage): string | null {
  const host = request.headers.host ?? "";
  const known = settings.origins.find((origin) => new URL(origin).host === host);
  if (known) return known;
  const address = `http://${host}`;
  return isLocal(settings) && URL.canParse(address) && isLoopback(new URL(address).hostname) ? address : null;
}

/**
 * Whether a page may ask: ours, or one from the person's own machine, such as those of the desktop application. Every
 * right hangs on a token or a signature that the page must have, never on the browser.
 */
const isOwnPage = (settings: Settings, origin: string, own: string): boolean =>
  origin === own ||
  settings.origins.includes(origin) ||
  (URL.canParse(origin) && isLoopback(new URL(origin).hostname));

function tokenOf(request: IncomingMessage): string {
  return /^Bearer ([\x21-\x7e]{1,16384})$/i.exec(request.headers.authorization ?? "")?.[1] ?? "";
}

/** Whether a database refused a value that no check had found, such as a text with a null character. */
const isUnstorable = (error: unknown) => /^22/.test(String((error as { code?: unknown } | null)?.code));

function sendText(response: ServerResponse, status: number, text: string) {
  response.writeHead(status, { "Content-Type": "application/json", "Cache-Control": "no-store" });
  response.end(text);
}
const sendJson = (response: ServerResponse, status: number, value: object) =>
  sendText(response, status, JSON.stringify(value));

export async function listen({ settings, wake, areas, personOf }: ServerParts): Promise<Listener> {
  const find = routeTable(areas);
  const tokenGate: Gate = { keyOf: tokenOf, personOf };

  const ofPerson = new Allowances(LIMITS.requests.ofPerson);
  /** Programs go on asking when they are refused: by their keys that takes no look into the database. */
  const ofKey = new Allowances(LIMITS.requests.ofPerson);
  const ofSender = new Allowances(LIMITS.requests.ofSender);
  const ofPages = new Allowances(LIMITS.requests.ofPages);
  /** Whoever asks for too much waits, so that nobody else does. On one's own machine there is nobody else. */
  async function slowDown(allowances: Allowances, asker: string, amount = 1): Promise<void> {
    if (isLocal(settings)) return;
    const waitMs = allowances.take(asker, amount);
    if (waitMs > LIMITS.requests.longestWaitMs) {
      allowances.take(asker, -amount);
      refuse(429, "too_many_requests", { message: "That was too much at once. Try again in a moment." });
    }
    if (waitMs > 0) await wait(waitMs);
  }

  const arriving = new Turns({ atOnce: Number.POSITIVE_INFINITY, forOne: LIMITS.jsonArriving });
  /** Reads a request's JSON once what that costs is allowed. */
  async function readJson(request: IncomingMessage, route: Route, asker: string): Promise<unknown> {
    const { maxBytes = route.isOpen ? LIMITS.openJsonBytes : LIMITS.jsonBytes } = route.wanted;
    const receive = async () => {
      const { text, parts } = await receiveText(request, maxBytes);
      await slowDown(route.isOpen ? ofSender : ofPerson, asker, parts / LIMITS.requests.jsonParts);
      return readText(request, text);
    };
    // Whoever isn't signed in shares an address with others, and sends no more than a connection takes anyway.
    return route.isOpen ? receive() : arriving.take(receive, asker);
  }

  /** Of answers that somebody has asked for and not read, in bytes. */
  const unread = new Map<string, number>();
  function sendAnswer(response: ServerResponse, asker: string, isOpen: boolean, value: object) {
    const text = JSON.stringify(value);
    // How long it is nobody knew before. What they ask for next waits for it, if not for minutes.
    const { jsonBytes, answer: most } = LIMITS.requests;
    (isOpen ? ofSender : ofPerson).take(asker, Math.min(most, text.length / jsonBytes));
    const before = unread.get(asker) ?? 0;
    if (before + text.length > LIMITS.unreadBytes) {
      refuse(429, "too_many_at_once", { message: "That was too much at once. Try again in a moment." });
    }
    sendText(response, response.statusCode, text);
    const left = response.writableLength;
    if (left === 0) return;
    unread.set(asker, before + left);
    response.once("close", () => {
      const now = unread.get(asker)! - left;
      if (now > 0) unread.set(asker, now);
      else unread.delete(asker);
    });
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const own = ownOrigin(settings, request);
    if (!own) return refuse(403, "foreign_host");
    if (!URL.canParse(`http://velk${request.url}`)) return refuse(400, "invalid_request");
    const sender = senderOf(settings, request);
    const url = new URL(`http://velk${request.url}`);
    response.setHeader("X-Content-Type-Options", "nosniff");
    // Whoever types the address without it would first go there in the clear.
    if (own.startsWith("https:")) response.setHeader("Strict-Transport-Security", "max-age=31536000");
    const method = request.method === "HEAD" ? "GET" : request.method;
    if (!isServicePath(url.pathname)) {
      if (method !== "GET") return refuse(405, "method_not_allowed");
      await slowDown(ofPages, sender);
      return sendPage(settings.pagesFolder, url.pathname, request, response);
    }
    const { origin } = request.headers;
    response.setHeader("Vary", "Origin");
    // Photos and small pictures stand in pages of the desktop application, too.
    response.setHeader("Cross-Origin-Resource-Policy", "cross-origin");
    if (origin !== undefined) {
      if (!isOwnPage(settings, origin, own)) return refuse(403, "foreign_origin");
      response.setHeader("Access-Control-Allow-Origin", origin);
      response.setHeader("Access-Control-Expose-Headers", READABLE_HEADERS);
    }
    await slowDown(ofSender, sender);
    if (origin !== undefined && method === "OPTIONS") {
      response.writeHead(204, {
        "Access-Control-Allow-Methods": "GET, POST, PUT, PATCH, DELETE",
        "Access-Control-Allow-Headers": ALLOWED_HEADERS,
        "Access-Control-Max-Age": 7200,
      });
      response.end();
      return;
    }
    if (url.pathname === "/backend/status") {
      // Elsewhere than on one's own machine nobody stands in for them.
      const providers = isLocal(settings) ? ["google", "apple"] : [];
      const status: Partial<ServiceStatus> = { configured: true, providers, mails: !!settings.mailServer };
      return sendJson(response, 200, Object.assign(status, ...areas.map((area) => area.tell?.(settings))));
    }
    const found = find(`${method} ${url.pathname}`);
    if (!found) return refuse(404, "not_found");
    const { route, path } = found;
    const gate = route.gate ?? tokenGate;
    const key = route.isOpen ? "" : gate.keyOf(request, own);
    if (!route.isOpen && !key) return refuse(401, "unauthenticated");
    const { wanted } = route;
    const bytes = wanted.body ? Number(request.headers["content-length"] ?? LIMITS.jsonBytes) : 0;
    const amount = 1 + bytes / LIMITS.requests.jsonBytes;
    if (route.isOpen) await slowDown(ofSender, sender, amount - 1);
    if (key) await slowDown(ofKey, key, amount);
    const service = route.isPlain ? { settings, wake } : await wake();
    const person = "wake" in service || route.isOpen ? null : await gate.personOf(service, key);
    if (!route.isOpen && !person) return refuse(401, "unauthenticated");
    if (person) await slowDown(ofPerson, person.id, amount);
    const query = wanted.query?.parse(Object.fromEntries(url.searchParams));
    const asker = person?.id ?? sender;
    const body = wanted.body?.parse(await readJson(request, route, asker));
    const call = { ...service, request, response, origin: own, person, query, body, path };
    const result = await (person ? inNameOf(person.id, () => route.answer(call)) : route.answer(call));
    if (!response.headersSent) sendAnswer(response, asker, route.isOpen, result ?? {});
  }

  function answerFailure(error: unknown, request: IncomingMessage, response: ServerResponse) {
    // Whoever asked has left, or gets the end of a broken answer.
    if (response.headersSent || response.destroyed) return response.destroy();
    let status = 500;
    let told: object = { error: "internal" };
    if (error instanceof Refusal) {
      status = error.status;
      told = { error: error.code, ...error.details };
    } else if (error instanceof URIError) {
      status = 400;
      told = { error: "invalid_request", message: "The address is malformed." };
    } else if (error instanceof core.$ZodError) {
      const [issue] = error.issues;
      status = 400;
      told = { error: "invalid_request", message: `${issue?.path.join(".")}: ${issue?.message}` };
    } else if (isUnstorable(error)) {
      status = 400;
      told = { error: "invalid_request", message: "This holds characters or numbers that can't be stored." };
    } else {
      // Not the error's own fields: a database's names the values, secrets among them. Some paths hold one, too.
      const cause = error instanceof Error ? error.stack : error;
      const path = request.url?.split("?")[0]?.replace(/[\w-]{43}/g, "…");
      console.error(`${request.method} ${path} failed:`, cause);
    }
    if (request.complete || !request.readableDidRead) return sendJson(response, status, told);
    // The rest of the body stays on the line, so no request can follow. An end while more arrives would take the answer
    // away from its reader.
    const text = JSON.stringify(told);
    const length = Buffer.byteLength(text);
    response
      .writeHead(status, {
        "Content-Type": "application/json",
        "Content-Length": length,
        Connection: "close",
      })
      .write(text);
    const ending = setTimeout(() => response.end(), LAST_WORD_MS);
    response.once("close", () => clearTimeout(ending));
  }

  const server = createServer((request, response) => {
    inNameOf(senderOf(settings, request), () => answer(request, response)).catch((error) =>
      answerFailure(error, request, response),
    );
  });
  const doors = createSocketDoors(areas, wake);
  server.on("upgrade", (request, stream, head) => {
    const own = ownOrigin(settings, request);
    const { origin } = request.headers;
    // Programs other than browsers name no origin, and have no cookies of anybody's.
    if (!own || !(origin === undefined || isOwnPage(settings, origin, own))) return stream.destroy();
    stream.on("error", () => {});
    slowDown(ofSender, senderOf(settings, request)).then(
      () => doors.open(request, stream, head),
      () => stream.destroy(),
    );
  });
  server.requestTimeout = REQUEST_TIMEOUT_MS;
  server.timeout = SILENCE_TIMEOUT_MS;
  server.keepAliveTimeout = IDLE_TIMEOUT_MS;
  await new Promise<void>((listening, failed) => {
    server.once("error", failed);
    server.listen(settings.port, settings.host, listening);
  });
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      doors.close();
      // The server's own way would close connections whose first request is still on its way.
      const closed = new Promise<void>((done) => Server.prototype.close.call(server, () => done()));
      const hurry = setInterval(() => server.closeIdleConnections(), LAST_REQUESTS_MS);
      const deadline = setTimeout(() => server.closeAllConnections(), LAST_ANSWERS_MS);
      await closed;
      clearInterval(hurry);
      clearTimeout(deadline);
    },
  };
}
