import { rmSync } from "node:fs";
import { connect, createServer, type Server, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { isAbsolute } from "node:path";
import { CLI_WIRE } from "@contracts/channels";
import { type CliHandshake, type CliHandshakeReply, cliSocketPath } from "@contracts/cli";
import { hasDisplay, type PageView } from "../ground";
import { rememberFolder } from "../velk/file-writes/export-save";
import { grantFileWrite } from "../velk/file-writes/write-grants";

export const SOCKET_PATH = cliSocketPath(process.platform, tmpdir());
const SILENCE_MS = 60_000;
const READY_MS = 30_000;

type CliPage = PageView;

let server: Server | null = null;
let pageOf: () => CliPage | undefined = () => undefined;
let tellHeadless: () => void = () => {};
let headless = false;

/** Whether a command-line client has taken the application over: its pages then ask nobody to sign in. */
export const isHeadless = (): boolean => headless;

function enableHeadless(): void {
  if (headless) return;
  headless = true;
  tellHeadless();
}

/** Resolves once the page has loaded. */
export function waitForRendererReady(page: CliPage | undefined, timeoutMs = READY_MS): Promise<void> {
  if (!page || page.gone) return Promise.reject(new Error("No window"));
  if (page.crashed) return Promise.reject(new Error("Renderer crashed"));
  if (!page.loading) return Promise.resolve();
  return new Promise((ready, failed) => {
    const fail = (message: string) => end(() => failed(new Error(message)));
    const stops = [
      page.onLoaded(() => end(ready)),
      page.onLoadFailed(() => fail("Renderer failed to load")),
      page.onGone(() => fail("Renderer failed to load")),
    ];
    const timer = setTimeout(() => {
      console.warn(`[cli-server] renderer not ready after ${timeoutMs}ms`);
      fail("App did not become ready in time");
    }, timeoutMs);
    function end(settle: () => void) {
      clearTimeout(timer);
      for (const stop of stops) stop();
      settle();
    }
  });
}

/** Only the socket's owner can have sent it, and so allows what they ask for. */
function allowWrites(page: CliPage, { creates, folder }: CliHandshake): void {
  for (const path of creates ?? []) if (isAbsolute(path)) grantFileWrite(page, path, "create");
  if (folder && isAbsolute(folder)) rememberFolder(page, folder);
}

async function deliverHandshake(handshake: CliHandshake): Promise<CliHandshakeReply> {
  try {
    const page = pageOf();
    await waitForRendererReady(page);
    if (!page || page.gone) throw new Error("No window");
    // Unseen, the engine draws only the page in front as often as page content in a film needs it.
    if (!hasDisplay()) await page.bringToFront();
    allowWrites(page, handshake);
    page.tell(CLI_WIRE.CONNECT, handshake);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}

function readHandshake(text: string): CliHandshake | null {
  try {
    const { port, token, creates, folder } = JSON.parse(text);
    if (typeof port !== "number" || typeof token !== "string") return null;
    const paths = Array.isArray(creates) ? creates.filter((path) => typeof path === "string") : [];
    return { port, token, creates: paths, ...(typeof folder === "string" && { folder }) };
  } catch {
    return null;
  }
}

function answerClient(socket: Socket): void {
  enableHeadless();
  let text = "";
  socket.setEncoding("utf8");
  socket.on("error", () => {});
  socket.setTimeout(SILENCE_MS, () => socket.destroy());
  socket.on("data", (piece) => {
    text += piece;
  });
  socket.on("end", async () => {
    socket.setTimeout(0);
    const handshake = readHandshake(text);
    const reply: CliHandshakeReply = handshake
      ? await deliverHandshake(handshake)
      : { ok: false, error: "Invalid handshake" };
    if (!socket.destroyed) socket.end(JSON.stringify(reply));
  });
}

/** Whether somebody listens there. */
const isTaken = (path: string): Promise<boolean> =>
  new Promise((told) => {
    const socket = connect(path);
    socket.on("connect", () => {
      socket.destroy();
      told(true);
    });
    socket.on("error", () => told(false));
  });

/** Removes what an application that ended badly has left. */
const cleanupStaleSocket = (path: string): void => {
  if (process.platform !== "win32") rmSync(path, { force: true });
};

/**
 * Lets a command-line client on this machine reach the page of the active tab. Only for development: whoever may
 * connect can do there what the person can.
 */
export async function startCliServer(
  getPage: () => CliPage | undefined,
  announceHeadless: () => void,
  path = SOCKET_PATH,
): Promise<void> {
  pageOf = getPage;
  tellHeadless = announceHeadless;
  if (await isTaken(path)) {
    console.warn("[cli-server] another application answers the command line already");
    return;
  }
  try {
    cleanupStaleSocket(path);
  } catch (error) {
    console.error("CLI server error:", error);
    return;
  }
  const own = createServer({ allowHalfOpen: true }, answerClient);
  server = own;
  own.on("error", (error) => console.error("CLI server error:", error));
  const settled = new Promise<void>((done) => {
    own.once("listening", done);
    own.once("error", () => done());
  });
  // Nobody else may connect, from the very first moment.
  const mask = process.umask(0o177);
  own.listen(path);
  process.umask(mask);
  await settled;
}

/** Closing it removes its socket. */
export function stopCliServer(): void {
  server?.close();
  server = null;
}
