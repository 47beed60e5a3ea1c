import { type ChildProcess, spawn } from "node:child_process";
import { type IncomingMessage, type RequestOptions, request, type ServerResponse } from "node:http";
import { request as requestSecurely } from "node:https";
import { connect } from "node:net";
import { type Duplex, pipeline } from "node:stream";
import { pathToFileURL } from "node:url";
import { isServicePath } from "@contracts/service";
import type { BeyondFiles } from "../ground";

/** Whoever asks for the service waits so long for it. */
const WAKE_TIMEOUT_MS = 60_000;
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 30_000;
/** A service that lived so long didn't fail at its start. */
const STEADY_MS = 60_000;

export interface ServiceOptions {
  /** The built service program. */
  program: string;
  dataFolder: () => string;
  /** Where people open pages beside the one that asks; links in mails may lead there. */
  origins: readonly string[];
  /** The program that encodes films, where there is one. */
  encoder?: string;
  /** Told once where the person reads the mails: a path at any origin of the pages. */
  onOutbox?: (path: string) => void;
  /** It doesn't start before. */
  mayStart?: Promise<void>;
}

/** The service program, which starts when it is first needed and again whenever it ends. */
export interface KeptService {
  /** Has it answer a request. */
  pass(request: IncomingMessage, response: ServerResponse): void;
  /** Has it open a socket. */
  connect(request: IncomingMessage, stream: Duplex, head: Buffer): void;
  /** Where this process reaches it, once it runs. */
  origin(): Promise<string>;
  wake(): void;
  close(): void;
}

function refuse(response: ServerResponse) {
  // An answer that breaks off takes the response with it.
  if (response.headersSent) return;
  response.writeHead(503, { "Content-Type": "application/json" });
  response.end(JSON.stringify({ error: "service_down" }));
}

function passOn(
  asked: IncomingMessage,
  response: ServerResponse,
  ask: typeof request,
  where: RequestOptions,
): void {
  const { method, url: path } = asked;
  const passed = ask({ ...where, method, path }, (answer) => {
    response.writeHead(answer.statusCode ?? 502, answer.headers);
    pipeline(answer, response, () => {});
  });
  passed.on("error", () => refuse(response));
  response.on("close", () => passed.destroy());
  asked.pipe(passed);
}

/** Has a service elsewhere answer as if its own pages asked, so only what comes from ours may get here. */
export function askElsewhere(address: string): KeptService["pass"] {
  const { protocol, hostname, port, host, origin } = new URL(address);
  return (asked, response) => {
    const { referer: _, ...headers } = asked.headers;
    const own = { ...headers, host, ...(headers.origin && { origin }) };
    const ask = protocol === "https:" ? requestSecurely : request;
    passOn(asked, response, ask, { hostname, port, headers: own });
  };
}

/**
 * The database inside the service is compiled quickly, and not a second time for speed: that takes 60 MB, and is no gain
 * before many people work at once. The engine takes this only at a process's start. `--liftoff-only` would end the process
 * on processors for which the quick compiler lacks something.
 */
const SMALL_DATABASE = "--wasm-tier-up-filter=1";

export function keepService({
  program,
  dataFolder,
  origins,
  encoder,
  onOutbox,
  mayStart = Promise.resolve(),
}: ServiceOptions): KeptService {
  let child: ChildProcess | null = null;
  let port: number | null = null;
  let isClosed = false;
  let pauseMs = FIRST_PAUSE_MS;
  let restart: NodeJS.Timeout | undefined;
  let waiting: (() => void)[] = [];

  function start() {
    const startedAt = Date.now();
    const env = {
      VELK_SERVICE_DATA: dataFolder(),
      VELK_ORIGIN: origins.join(),
      ...(encoder && { VELK_ENCODER: encoder }),
      ...process.env,
    };
    const started = spawn(process.execPath, [SMALL_DATABASE, program], {
      env,
      stdio: ["ignore", "inherit", "inherit", "ipc"],
    });
    child = started;
    started.on("message", (news: { port?: number; outbox?: string }) => {
      if (news.port) {
        port = news.port;
        for (const go of waiting) go();
        waiting = [];
      }
      if (news.outbox) {
        onOutbox?.(news.outbox);
        onOutbox = undefined;
      }
    });
    started.on("error", (error) => console.error(`The service did not start: ${error.message}`));
    started.on("close", () => {
      if (child !== started) return;
      port = null;
      if (isClosed) return;
      pauseMs = Date.now() - startedAt > STEADY_MS ? FIRST_PAUSE_MS : Math.min(pauseMs * 2, LONGEST_PAUSE_MS);
      restart = setTimeout(start, pauseMs);
      restart.unref();
    });
  }
  const wake = async () => {
    await mayStart;
    if (!child && !isClosed) start();
  };

  /** The port, or null when the service doesn't come. */
  async function findPort(): Promise<number | null> {
    void wake();
    if (port === null && !isClosed) {
      await new Promise<void>((go) => {
        waiting.push(go);
        setTimeout(go, WAKE_TIMEOUT_MS).unref();
      });
    }
    return port;
  }

  return {
    wake,
    async pass(asked, response) {
      const port = await findPort();
      if (port === null) return refuse(response);
      passOn(asked, response, request, { host: "127.0.0.1", port, headers: asked.headers });
    },
    async connect(request, stream, head) {
      stream.on("error", () => stream.destroy());
      const port = await findPort();
      if (port === null) return stream.destroy();
      const { method, url, rawHeaders } = request;
      const lines = [`${method} ${url} HTTP/1.1`];
      for (let at = 0; at < rawHeaders.length; at += 2)
        lines.push(`${rawHeaders[at]}: ${rawHeaders[at + 1]}`);
      const passed = connect({ host: "127.0.0.1", port, noDelay: true });
      passed.write(`${lines.join("\r\n")}\r\n\r\n`, "latin1");
      passed.write(head);
      // Either side's end is that of the other one.
      pipeline(stream, passed, stream, () => {});
    },
    async origin() {
      const port = await findPort();
      if (port === null) throw new Error("The service doesn’t run.");
      return `http://127.0.0.1:${port}`;
    },
    close() {
      isClosed = true;
      clearTimeout(restart);
      for (const go of waiting) go();
      child?.kill();
    },
  };
}

/**
 * For pages that stand at the addresses of their files: has the service answer what names none of them. To be given to
 * the ground's disk.
 */
export function answerBeyondFiles(service: KeptService, webFolder: string): BeyondFiles {
  const ownFiles = pathToFileURL(webFolder).pathname;
  const isBeyond = (path: string) => !path.startsWith(ownFiles) && isServicePath(path);
  return {
    answer(path, request, response) {
      if (!isBeyond(path)) return false;
      service.pass(request, response);
      return true;
    },
    connect(path, request, stream, head) {
      if (!isBeyond(path)) return false;
      service.connect(request, stream, head);
      return true;
    },
  };
}
