import { type ChildProcess, spawn } from "node:child_process";
import { openOutputFile } from "./output-file";

/** Between the request to end and the end of whoever didn't follow it. */
const GRACE_MS = 700;
/** A program's own children may keep its output open after its end; so long it is still read. */
const LAST_WORDS_MS = 500;

/** Elsewhere than on Windows, a program that leads a group can be ended with all that it has started. */
const hasGroups = process.platform !== "win32";

export interface ProgramEnd {
  code: number | null;
  signal: NodeJS.Signals | null;
}

export interface ProgramOptions {
  env: NodeJS.ProcessEnv;
  cwd?: string;
  /** Pieces of its output, never cut within a character. */
  hear?(text: string): void;
  hearError?(text: string): void;
  /** It goes on when the application ends. All that it prints is heard by `hear`. */
  outlivesUs?: boolean;
}

export interface Program {
  /** Rejects when it couldn't be started. */
  readonly ended: Promise<ProgramEnd>;
  readonly isRunning: boolean;
  /** Writes to its standard input, and closes that unless more will come. */
  tell(text: string, isMore?: boolean): void;
  /** Ends it with everything that it has started, within a second. */
  stop(): void;
}

const dependent = new Set<ChildProcess>();
let isWatching = false;

function signalGroup(child: ChildProcess, signal: NodeJS.Signals) {
  if (!child.pid) return;
  try {
    process.kill(hasGroups ? -child.pid : child.pid, signal);
  } catch {
    child.kill(signal);
  }
}

/** However this process ends by itself, no agent works on behind its back. */
function endWithUs(child: ChildProcess) {
  dependent.add(child);
  child.once("exit", () => dependent.delete(child));
  if (isWatching) return;
  isWatching = true;
  process.on("exit", () => {
    for (const one of dependent) signalGroup(one, "SIGKILL");
  });
}

/** Starts a program without a shell, in a group of its own. */
export function startProgram(path: string, args: readonly string[], options: ProgramOptions): Program {
  const { env, cwd, hear, hearError, outlivesUs } = options;
  const output = outlivesUs && hear ? openOutputFile(hear) : null;
  const child = spawn(path, args, {
    env,
    cwd,
    stdio: output
      ? ["pipe", output.file, output.file]
      : ["pipe", hear ? "pipe" : "ignore", hearError ? "pipe" : "ignore"],
    detached: hasGroups,
    windowsHide: true,
  });
  output?.started();
  if (!outlivesUs) endWithUs(child);
  // One that ends before it has read everything is no fault of ours.
  child.stdin!.on("error", () => {});
  child.stdout?.setEncoding("utf8").on("data", (text: string) => hear!(text));
  child.stderr?.setEncoding("utf8").on("data", (text: string) => hearError!(text));

  let isStopped = false;
  let isRunning = true;
  let deadline: NodeJS.Timeout | undefined;
  const ended = new Promise<ProgramEnd>((done, failed) => {
    child.on("error", (error) => {
      if (child.pid) return;
      isRunning = false;
      output?.ended();
      failed(error);
    });
    child.on("exit", (code, signal) => {
      isRunning = false;
      clearTimeout(deadline);
      if (isStopped) signalGroup(child, "SIGKILL");
      output?.ended();
      const late = setTimeout(() => {
        // Read on without listening: a browser that it has opened, for example, must find no broken pipe.
        for (const stream of [child.stdout, child.stderr]) stream?.removeAllListeners("data").resume();
        done({ code, signal });
      }, LAST_WORDS_MS);
      child.on("close", () => {
        clearTimeout(late);
        done({ code, signal });
      });
    });
  });
  ended.catch(() => {});

  return {
    ended,
    get isRunning() {
      return isRunning;
    },
    tell(text, isMore = false) {
      if (isMore) child.stdin!.write(text);
      else child.stdin!.end(text);
    },
    stop() {
      if (!isRunning || isStopped) return;
      isStopped = true;
      signalGroup(child, "SIGTERM");
      // Interactive shells, for example, don't mind being asked.
      deadline = setTimeout(() => signalGroup(child, "SIGKILL"), GRACE_MS);
    },
  };
}
