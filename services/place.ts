import { createHash } from "node:crypto";
import {
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  statSync,
} from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** Another program that serves this data folder. */
export interface Other {
  port: number;
  gone: Promise<void>;
}

interface Place {
  /** Where the program that serves the folder tells its port. Nobody else may stand there: it is sent passwords. */
  name: string;
  isFile: boolean;
  /** What only one program has at a time, and the system frees however that one ends. */
  lock: string | null;
}

function placeOf(dataFolder: string): Place {
  const id = `velk-service-${createHash("sha256").update(realpathSync(dataFolder)).digest("hex").slice(0, 24)}`;
  if (process.platform === "win32") return { name: `\\\\.\\pipe\\${id}`, isFile: false, lock: null };
  // The temporary folder is this person's own there.
  if (process.platform === "darwin") return { name: join(tmpdir(), `${id}.sock`), isFile: true, lock: null };
  // Names of sockets are short, those of folders need not be. Any user can take the lock's name, so it only keeps order.
  return { name: `/proc/self/fd/${openSync(dataFolder, "r")}/service.sock`, isFile: true, lock: `\0${id}` };
}

const askOther = (name: string) =>
  new Promise<Other | null>((told) => {
    const socket = connect(name);
    const gone = new Promise<void>((ended) => socket.on("close", () => ended()));
    socket.on("data", (text) => told({ port: Number(text), gone }));
    socket.on("error", () => told(null));
    gone.then(() => told(null));
  });

/** Whether we have the name now. */
const listen = (server: Server, name: string) =>
  new Promise<boolean>((done, failed) => {
    server.once("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? done(false) : failed(error),
    );
    server.listen(name, () => done(true));
  });

function tryOr<T>(read: () => T, other: T): T {
  try {
    return read();
  } catch {
    return other;
  }
}

/** Whether another user's program has the lock, as it may to keep ours from starting. */
function isStrangers(lock: string): boolean {
  const sockets = readFileSync("/proc/net/unix", "utf8")
    .split("\n")
    .filter((line) => line.includes(` @${lock.slice(1)}`))
    .map((line) => `socket:[${line.split(/\s+/)[6]}]`);
  const isOurs = (id: string) =>
    tryOr(() => statSync(`/proc/${id}`).uid, null) === process.getuid!() &&
    tryOr(() => readdirSync(`/proc/${id}/fd`), []).some((file) =>
      sockets.includes(tryOr(() => readlinkSync(`/proc/${id}/fd/${file}`), "")),
    );
  return sockets.length > 0 && !readdirSync("/proc").some((name) => /^\d+$/.test(name) && isOurs(name));
}

/**
 * Claims a data folder, whose embedded database only one program may open. Gives the program that has it already;
 * null: it is ours, and others are told the port.
 */
export async function claimFolder(dataFolder: string, port: Promise<number>): Promise<Other | null> {
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const { name, isFile, lock } = placeOf(dataFolder);
  for (;;) {
    const locked = createServer();
    const hasLock = !lock || (await listen(locked, lock));
    const other = await askOther(name);
    if (other) {
      locked.close();
      return other;
    }
    if (lock && !hasLock && !isStrangers(lock)) {
      // It starts or ends just now.
      await wait(50);
      continue;
    }
    // Left behind by a program that was killed.
    if (isFile) rmSync(name, { force: true });
    const server = createServer((socket) => {
      socket.on("error", () => {});
      port.then(
        (port) => socket.write(String(port)),
        () => socket.destroy(),
      );
    });
    try {
      if (await listen(server, name)) {
        process.once("exit", () => isFile && rmSync(name, { force: true }));
        return null;
      }
    } catch (error) {
      // Some disks hold no sockets. The lock still keeps others out, who then can't learn the port.
      if (lock && hasLock) return null;
      throw error;
    }
    locked.close();
  }
}
