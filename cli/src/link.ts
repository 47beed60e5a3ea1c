import { randomBytes } from "node:crypto";
import { lstatSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import {
  type CliHandshake,
  type CliHandshakeReply,
  type CliReply,
  type CliRequest,
  cliSocketPath,
} from "@contracts/cli";
import { type WebSocket, WebSocketServer } from "ws";

export const SOCKET_PATH = cliSocketPath(process.platform, tmpdir());

const NOT_RUNNING =
  "No Velk runs for development. Start one with: node cli/velk.mjs start (the released application doesn’t listen).";

/** Somebody else on this machine may have put theirs in the place. */
function assertOwnSocket(): void {
  if (process.platform === "win32") return;
  let owner: number;
  try {
    owner = lstatSync(SOCKET_PATH).uid;
  } catch {
    throw new Error(NOT_RUNNING);
  }
  if (owner !== process.getuid?.()) throw new Error(`${SOCKET_PATH} belongs to somebody else.`);
}

const shakeHands = (handshake: CliHandshake): Promise<CliHandshakeReply> =>
  new Promise((told, failed) => {
    const socket = connect({ path: SOCKET_PATH, allowHalfOpen: true });
    let text = "";
    socket.setEncoding("utf8");
    socket.on("error", () => failed(new Error(NOT_RUNNING)));
    socket.on("data", (piece) => {
      text += piece;
    });
    socket.on("end", () => {
      socket.end();
      try {
        told(JSON.parse(text));
      } catch {
        failed(new Error("Velk has gone before it answered."));
      }
    });
    socket.end(JSON.stringify(handshake));
  });

/** Files that the command names to be written. They are the only ones that the page may create. */
function writesOf({ input }: CliRequest): Pick<CliHandshake, "creates" | "folder"> {
  const { output, isDir } = (input ?? {}) as { output?: unknown; isDir?: unknown };
  if (typeof output !== "string") return {};
  return isDir === true ? { folder: output } : { creates: [output] };
}

/** A page that loads anew just then misses the handshake. */
const CONNECT_MS = 5000;
const LONGEST_WAIT_MS = 300_000;
const MOST_TRIES = 10;
/** What the desktop process answers when it has waited for a page long enough. */
const STILL_LOADING = "App did not become ready in time";

/** The connection of the page that the desktop process hands over to. */
async function connectPage(server: WebSocketServer, handshake: CliHandshake): Promise<WebSocket> {
  const connected = new Promise<WebSocket>((found) => server.once("connection", found));
  for (const end = Date.now() + LONGEST_WAIT_MS; Date.now() < end; ) {
    const shaken = await shakeHands(handshake);
    if (!shaken.ok && shaken.error === STILL_LOADING) continue;
    if (!shaken.ok) throw new Error(shaken.error);
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<null>((give) => {
      timer = setTimeout(give, CONNECT_MS, null);
    });
    const page = await Promise.race([connected, late]);
    clearTimeout(timer);
    if (page) return page;
  }
  throw new Error("Velk’s page doesn’t answer.");
}

const askOnce = (page: WebSocket, request: CliRequest): Promise<CliReply> =>
  new Promise((answered, failed) => {
    page.once("message", (data) => answered(JSON.parse(String(data))));
    page.once("close", () => failed(new Error("The page has gone before it answered.")));
    page.send(JSON.stringify(request));
  });

const tryPage = (page: WebSocket): Promise<boolean> =>
  askOnce(page, { path: "ping" }).then(
    () => true,
    () => false,
  );

/** Has the page of the active tab answer one request. It connects to a server that only it can know. */
export async function askPage(request: CliRequest): Promise<unknown> {
  assertOwnSocket();
  const token = randomBytes(24).toString("base64url");
  const server = new WebSocketServer({
    host: "127.0.0.1",
    port: 0,
    maxPayload: 1024 ** 3,
    verifyClient: ({ req }: { req: { url?: string } }) => req.url === `/?token=${token}`,
  });
  await new Promise((listening, failed) => {
    server.once("listening", listening);
    server.once("error", failed);
  });
  try {
    const { port } = server.address() as AddressInfo;
    const handshake = { port, token, ...writesOf(request) };
    let page = await connectPage(server, handshake);
    // A page that loads its parts for the first time may begin anew: nothing is asked for until it answers.
    for (let tries = 1; !(await tryPage(page)); tries++) {
      if (tries === MOST_TRIES) throw new Error("Velk’s page goes whenever it is asked.");
      page = await connectPage(server, handshake);
    }
    const reply = await askOnce(page, request);
    if (!reply.ok) throw new Error(reply.error);
    return reply.data;
  } finally {
    for (const client of server.clients) client.terminate();
    server.close();
  }
}
