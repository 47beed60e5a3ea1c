import { type ChildProcess, fork, type Serializable, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { setPriority } from "node:os";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { LIMITS, Refusal, Turns } from "../server";
import { type Answer, answerOf, readAnswer } from "./answers";
import { type Lane, type Works, works } from "./works";

type Work<Name extends keyof Works> = Awaited<ReturnType<Works[Name]["load"]>>;

/** What a process of its own is told, and what it tells. Functions stay here, and are asked from there. */
export type Order =
  | { work: keyof Works; given: unknown[]; functions: number[]; busySeconds: number }
  | { ask: number; answer: Answer };
export type Told = { ask: number; function: number; given: unknown[] } | { answer: Answer; isBack: boolean };

/** Somebody may still have more to do, and starting a process takes a while. */
const KEPT_MS = 20_000;

/** Built beside this program, or above the folder of what several share. Tests run from sources and have none. */
const program = ["./aside.js", "../aside.js"]
  .map((path) => fileURLToPath(new URL(path, import.meta.url)))
  .find((path) => existsSync(path));

let isAside = false;
/** For the process that does the work: whatever else its work needs done, it does by itself. */
export function beAside(): void {
  isAside = true;
}

const turnsOf = (lane: Lane) => {
  const { atOnce } = LIMITS.aside[lane];
  return new Turns({ atOnce, forOne: atOnce - 1, waiting: LIMITS.asideWaiting });
};
const lanes: Record<Lane, Turns> = {
  file: turnsOf("file"),
  making: turnsOf("making"),
  copying: turnsOf("copying"),
};

/**
 * Does work in a process of its own, which ends after a while and has only so much memory. This one goes on answering,
 * and lives on when the other one doesn't. Functions among what is given are asked once it is the work's turn: let them
 * bring large files.
 */
export async function doAside<Name extends keyof Works>(
  name: Name,
  ...given: Parameters<Work<Name>>
): Promise<Awaited<ReturnType<Work<Name>>>> {
  return doAsideUntil(new AbortController().signal, name, ...given);
}

/** The same for as long as somebody wants it. With the signal it ends at once, whether it works or waits. */
export async function doAsideUntil<Name extends keyof Works>(
  unwanted: AbortSignal,
  name: Name,
  ...given: Parameters<Work<Name>>
): Promise<Awaited<ReturnType<Work<Name>>>> {
  const { lane, load } = works[name];
  const doHere = async () => ((await load()) as (...all: unknown[]) => unknown)(...given);
  const result = isAside
    ? doHere()
    : lanes[lane].take(async () => {
        unwanted.throwIfAborted();
        return program ? doIn(program, lane, name, given, unwanted) : doHere();
      });
  const end = new Promise<never>((_, fail) => {
    unwanted.addEventListener("abort", () => fail(unwanted.reason), { once: true });
  });
  return (await Promise.race([result, end])) as Awaited<ReturnType<Work<Name>>>;
}

/** Processes without work, and what ends each of them. */
const idle = new Map<ChildProcess, NodeJS.Timeout>();

/** Secrets stay here: files of strangers are read there. */
const openSettings = () =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith("VELK_")));

/**
 * People who only want to look at a page come first. Linux shares processors out among sessions, of which each such
 * process is one, and looks at priorities only within them: so the session has to come later, too.
 */
export async function stepBack(pid: number, niceness: number): Promise<void> {
  if (process.platform !== "linux") return;
  const change = () =>
    writeFile(`/proc/${pid}/autogroup`, `${niceness}`).catch(({ code }: NodeJS.ErrnoException) => code);
  // Only so many sessions can be changed in a second. Where none can, nothing is shared out among them.
  while ((await change()) === "EAGAIN") await wait(100 + 100 * Math.random(), undefined, { ref: false });
}

function start(program: string): ChildProcess {
  const options = { env: openSettings(), serialization: "advanced", detached: true } as const;
  const limited = `ulimit -d ${LIMITS.asideMegabytes * 1024}; exec "$0" "$1"`;
  const child =
    process.platform === "linux"
      ? spawn("/bin/sh", ["-c", limited, process.execPath, program], {
          ...options,
          stdio: ["ignore", "inherit", "inherit", "ipc"],
        })
      : fork(program, { ...options, execArgv: [] });
  if (child.pid) {
    setPriority(child.pid, 10);
    void stepBack(child.pid, LIMITS.asideNiceness.first);
  }
  return child;
}

/** Ends such a process with all that it has started. */
export const endWithAll = (pid: number) => process.kill(process.platform === "win32" ? pid : -pid, "SIGKILL");

function end({ pid, exitCode, signalCode }: ChildProcess): void {
  if (pid && exitCode === null && signalCode === null) endWithAll(pid);
}

/** Nobody has to wait for a process without work before this program can end. */
function keep(child: ChildProcess): void {
  idle.set(child, setTimeout(() => idle.delete(child) && end(child), KEPT_MS).unref());
  child.unref();
  child.channel?.unref();
}

function takeKept(): ChildProcess | null {
  for (const [child, timer] of idle) {
    clearTimeout(timer);
    idle.delete(child);
    if (!child.connected) continue;
    child.ref();
    child.channel?.ref();
    return child;
  }
  return null;
}

function doIn(
  program: string,
  lane: Lane,
  work: keyof Works,
  given: readonly unknown[],
  unwanted: AbortSignal,
): Promise<unknown> {
  const child = takeKept() ?? start(program);
  const tell = (order: Order) => child.send(order as Serializable, () => {});
  return new Promise((done, failed) => {
    const { seconds, busySeconds } = LIMITS.aside[lane];
    const endIt = () => end(child);
    const timer = setTimeout(endIt, seconds * 1000);
    unwanted.addEventListener("abort", endIt, { once: true });
    const stopListening = () => {
      clearTimeout(timer);
      unwanted.removeEventListener("abort", endIt);
      child.off("message", hear).off("error", fail).off("exit", tellEnd);
    };
    const fail = (error: Error) => {
      stopListening();
      failed(error);
    };
    const tellEnd = () =>
      fail(new Refusal(422, "too_heavy", { message: "This takes too much time or memory to read." }));
    const hear = async (told: Told) => {
      if ("function" in told) {
        const ask = given[told.function] as (...given: unknown[]) => unknown;
        return tell({ ask: told.ask, answer: await answerOf(() => ask(...told.given)) });
      }
      stopListening();
      // One that has stepped back far has no priority for the next work.
      if (told.isBack) end(child);
      else keep(child);
      try {
        done(readAnswer(told.answer));
      } catch (error) {
        failed(error);
      }
    };
    child.on("message", hear).once("error", fail).once("exit", tellEnd);
    const functions = given.flatMap((one, at) => (typeof one === "function" ? [at] : []));
    tell({
      work,
      given: given.map((one, at) => (functions.includes(at) ? null : one)),
      functions,
      busySeconds,
    });
  });
}
