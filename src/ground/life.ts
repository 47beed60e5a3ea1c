import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Hold, passes } from "./pane";
import { signalSource } from "./signal";

/** The longest path that every system takes for a socket. */
const MAX_SOCKET_PATH = 100;

/** Where the one running application of a data folder listens for later launches. */
function placeOf(dataFolder: string): string {
  const name = createHash("sha256").update(dataFolder).digest("hex").slice(0, 16);
  if (process.platform === "win32") return `\\\\.\\pipe\\velk-${name}`;
  // In the person's own folder nobody else can listen in on sign-in links.
  const place = join(dataFolder, "running.sock");
  return place.length <= MAX_SOCKET_PATH ? place : join(tmpdir(), `velk-${name}.sock`);
}

/** Start, second launches and the end of the application. */
export class Life {
  private readonly sources = {
    otherLaunch: signalSource<readonly string[]>(),
    askedToQuit: signalSource<Hold>(),
    ending: signalSource(),
    noPanes: signalSource(),
  };
  /** The arguments of a second launch, which has ended. */
  readonly onOtherLaunch = this.sources.otherLaunch.on;
  /** Every listener runs each time, also when one has held the quit back. */
  readonly onAskedToQuit = this.sources.askedToQuit.on;
  readonly onEnding = this.sources.ending.on;
  readonly onNoPanes = this.sources.noPanes.on;

  private place: Server | null = null;
  private ending = false;
  private successor: readonly string[] | null = null;

  constructor(
    private readonly dataFolder: () => string,
    private readonly end: () => Promise<void>,
    private readonly exit: (status: number) => void,
  ) {}

  /**
   * Only one application may use a data folder. False: another one runs and has been given these arguments; this
   * process must quit.
   */
  async claimPlace(args: readonly string[]): Promise<boolean> {
    mkdirSync(this.dataFolder(), { recursive: true, mode: 0o700 });
    const path = placeOf(this.dataFolder());
    if (await this.listen(path)) return true;
    if (await tellRunning(path, args)) return false;
    // It was killed and left its socket behind.
    rmSync(path, { force: true });
    return this.listen(path);
  }

  askToQuit(): void {
    if (this.ending || !passes(this.sources.askedToQuit.tell)) return;
    this.ending = true;
    this.sources.ending.tell();
    this.place?.close();
    this.end().then(
      () => this.endNow(0),
      () => this.endNow(1),
    );
  }

  /** Quits, and has that command take this one's place. */
  restart(successor: readonly string[]): void {
    this.followWith(successor);
    this.askToQuit();
  }

  /** Has that command take this one's place whenever this one has ended. */
  followWith(successor: readonly string[]): void {
    this.successor = successor;
  }

  /** Without asking anybody. The browsers end with this process. */
  endNow(status: number): void {
    const [program, ...args] = this.successor ?? [];
    this.successor = null;
    if (program) spawn(program, args, { detached: true, stdio: "ignore" }).unref();
    this.exit(status);
  }

  noPanesLeft(): void {
    if (!this.ending) this.sources.noPanes.tell();
  }

  private listen(path: string): Promise<boolean> {
    return new Promise((done, failed) => {
      const server = createServer((caller) => {
        let text = "";
        caller.setEncoding("utf8");
        caller.on("error", () => {});
        caller.on("data", (piece) => {
          text += piece;
          if (text.length > 4_000_000) caller.destroy();
        });
        caller.on("end", () => {
          caller.end();
          try {
            const args: unknown = JSON.parse(text);
            const isLaunch = Array.isArray(args) && args.every((one) => typeof one === "string");
            if (isLaunch) this.sources.otherLaunch.tell(args);
          } catch {
            // Not a launch of ours.
          }
        });
      });
      server.once("error", (error: NodeJS.ErrnoException) =>
        error.code === "EADDRINUSE" ? done(false) : failed(error),
      );
      server.listen(path, () => {
        server.unref();
        this.place = server;
        done(true);
      });
    });
  }
}

const tellRunning = (path: string, args: readonly string[]): Promise<boolean> =>
  new Promise((done) => {
    const caller = connect(path, () => caller.end(JSON.stringify(args)));
    caller.on("end", () => done(true));
    caller.on("error", () => done(false));
    caller.resume();
  });
