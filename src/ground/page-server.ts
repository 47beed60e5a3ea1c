import { randomUUID } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { sep } from "node:path";
import type { Duplex } from "node:stream";
import { fileURLToPath } from "node:url";
import { keeping, sendFile } from "./files";

/**
 * Packaged pages keep their file addresses in this process and have one web origin in the browser, because file
 * pages get no shared memory, module workers or private files:
 * `file:///opt/velk/web/index.html#/a` is `http://disk.velk.localhost/opt/velk/web/index.html#/a`.
 * The browser finds that name on this server's port, so the origin and its storage outlive a change of port.
 */
export const DISK_HOST = "disk.velk.localhost";
const DISK_ORIGIN = `http://${DISK_HOST}`;
/** Below it each guest has a host, and so an origin of its own. */
const GUESTS_HOST = "orvel.velk.localhost";
/** Hosts below one registrable name share a process unless they are named to the engine. */
export const GUESTS_APART = `--isolate-origins=http://[*.]${GUESTS_HOST}`;
/** Documents that the application writes itself have an origin without storage of the pages. */
const DOCUMENT_HOST = "document.velk.localhost";

export const toBrowserAddress = (address: string): string =>
  address.startsWith("file:///") ? DISK_ORIGIN + address.slice("file://".length) : address;

export const toFileAddress = (address: string): string =>
  address === DISK_ORIGIN || address.startsWith(`${DISK_ORIGIN}/`)
    ? `file://${address.slice(DISK_ORIGIN.length)}`
    : address;

const HEADERS = {
  "Cross-Origin-Opener-Policy": "same-origin",
  "Cross-Origin-Embedder-Policy": "credentialless",
  "Cross-Origin-Resource-Policy": "same-origin",
};

export const guestOrigin = (name: string): string => `http://${name}.${GUESTS_HOST}`;
export const isGuest = (address: string): boolean => new URL(address).hostname.endsWith(`.${GUESTS_HOST}`);

/** An isolated page frames only documents that have the first two. */
const guestHeaders = (framedBy: string) => ({
  "Cross-Origin-Embedder-Policy": "credentialless",
  "Cross-Origin-Resource-Policy": "same-site",
  "Content-Security-Policy": [
    // Else its requests would reach the hosts of the tabs and of other guests.
    "connect-src 'self'",
    "img-src 'self' blob: data: https:",
    "media-src 'self' blob:",
    "frame-src 'self'",
    "form-action 'self'",
    "worker-src 'self' blob:",
    `frame-ancestors 'self' ${framedBy}`,
  ].join("; "),
  "Referrer-Policy": "same-origin",
  "X-Content-Type-Options": "nosniff",
});

/** Null for what is no address, such as "//". */
export function urlOfRequest({ url }: IncomingMessage): URL | null {
  try {
    return new URL(`${DISK_ORIGIN}${url}`);
  } catch {
    return null;
  }
}

/** Who answers requests whose path means no file. Each function tells whether it does. */
export interface BeyondFiles {
  answer(path: string, request: IncomingMessage, response: ServerResponse): boolean;
  connect(path: string, request: IncomingMessage, stream: Duplex, head: Buffer): boolean;
}

/** Answers a guest's requests; the headers that its documents need are set. */
export type GuestPages = (request: IncomingMessage, response: ServerResponse) => void;

export interface PageServer {
  readonly port: number;
  /** Leads the browser from the pages' name to this server. */
  readonly resolverRule: string;
  /** Folders and single files that pages may load; all else does not exist for them. */
  readonly open: Set<string>;
  /** Serves a document from memory until the answered function is called. */
  publish(document: string): { address: string; withdraw(): void };
  /** Has something sent to each page that asks at an address which nobody can guess. */
  publishStream(send: (to: ServerResponse) => void): { address: string; withdraw(): void };
  /** Another file address that stands for the requested one. */
  redirect: ((address: string) => string | null) | null;
  beyond: BeyondFiles | null;
  /** Has a guest's pages stand at its origin, for pages of another one to frame, until the answered function is called. */
  openGuest(name: string, pages: GuestPages, framedBy: string): () => void;
  /** Requests to the loopback address itself. */
  onOwnRequest: ((request: IncomingMessage, response: ServerResponse) => void) | null;
  onUpgrade: ((request: IncomingMessage, stream: Duplex) => void) | null;
  close(): void;
}

export async function startPageServer(): Promise<PageServer> {
  const open = new Set<string>();
  const documents = new Map<string, string>();
  const streams = new Map<string, (to: ServerResponse) => void>();
  const guests = new Map<string, { pages: GuestPages; framedBy: string }[]>();
  const isOpen = (file: string) =>
    [...open].some((entry) => file === entry || file.startsWith(entry.endsWith(sep) ? entry : entry + sep));

  const server: Server = createServer(async (request, response) => {
    const refuse = (status: number) => response.writeHead(status, HEADERS).end();
    if (request.headers.host === `127.0.0.1:${pages.port}` && pages.onOwnRequest) {
      return pages.onOwnRequest(request, response);
    }
    if (request.headers.host === DOCUMENT_HOST) {
      const document = documents.get(request.url ?? "");
      if (document === undefined) return refuse(404);
      const type = "text/html; charset=utf-8";
      return response
        .writeHead(200, { ...HEADERS, "Content-Type": type, "Cache-Control": "no-store" })
        .end(document);
    }
    const guest = guests.get(`http://${request.headers.host}`)?.at(-1);
    if (guest) {
      // A service worker would read all that the page sends, and outlive it.
      if (request.headers["service-worker"]) return refuse(403);
      for (const [name, value] of Object.entries(guestHeaders(guest.framedBy)))
        response.setHeader(name, value);
      return guest.pages(request, response);
    }
    // Another name that leads to this port is some web page's trick.
    if (request.headers.host !== DISK_HOST) return refuse(403);
    const url = urlOfRequest(request);
    if (!url) return refuse(400);
    const send = streams.get(url.pathname);
    if (send) {
      const type = "application/octet-stream";
      response.writeHead(200, { ...HEADERS, "Content-Type": type, "Cache-Control": "no-store" });
      return send(response);
    }
    if (pages.beyond?.answer(url.pathname, request, response)) return;
    if (request.method !== "GET" && request.method !== "HEAD") return refuse(405);
    let file: string;
    try {
      const address = `file://${url.pathname}`;
      file = fileURLToPath(pages.redirect?.(address) ?? address);
    } catch {
      return refuse(400);
    }
    if (!isOpen(file) || !(await sendFile(request, response, file, { ...HEADERS, ...keeping(file) })))
      refuse(404);
  });
  server.on("upgrade", (request, stream, head) => {
    const path = request.headers.host === DISK_HOST ? urlOfRequest(request)?.pathname : undefined;
    if (path && pages.beyond?.connect(path, request, stream, head)) return;
    if (pages.onUpgrade) pages.onUpgrade(request, stream);
    else stream.destroy();
  });
  await new Promise<void>((listening, failed) => {
    server.once("error", failed);
    server.listen(0, "127.0.0.1", listening);
  });
  const { port } = server.address() as AddressInfo;
  const pages: PageServer = {
    port,
    resolverRule: [DISK_HOST, DOCUMENT_HOST, `*.${GUESTS_HOST}`]
      .map((host) => `MAP ${host}:80 127.0.0.1:${port}`)
      .join(","),
    open,
    publish(document) {
      const path = `/${randomUUID()}`;
      documents.set(path, document);
      return { address: `http://${DOCUMENT_HOST}${path}`, withdraw: () => documents.delete(path) };
    },
    publishStream(send) {
      const path = `/${randomUUID()}`;
      streams.set(path, send);
      return { address: DISK_ORIGIN + path, withdraw: () => streams.delete(path) };
    },
    openGuest(name, answer, framedBy) {
      const origin = guestOrigin(name);
      const opened = { pages: answer, framedBy };
      guests.set(origin, [...(guests.get(origin) ?? []), opened]);
      return () => {
        const rest = guests.get(origin)!.filter((other) => other !== opened);
        guests.set(origin, rest);
      };
    },
    redirect: null,
    beyond: null,
    onOwnRequest: null,
    onUpgrade: null,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
  return pages;
}
