import { createHash, createHmac, randomBytes } from "node:crypto";
import {
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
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
  /** Where others can stand there, too: what only those know who can read the folder. */
  secret: string | null;
}

/** Made by whoever comes first. */
function readSecret(dataFolder: string): string {
  const file = join(dataFolder, "service.key");
  tryOr(() => writeFileSync(file, randomBytes(32).toString("hex"), { flag: "wx", mode: 0o600 }), null);
  return readFileSync(file, "utf8");
}

function placeOf(dataFolder: string): Place {
  const id = `velk-service-${createHash("sha256").update(realpathSync(dataFolder)).digest("hex").slice(0, 24)}`;
  if (process.platform !== "linux") {
    const isFile = process.platform !== "win32";
    const name = isFile ? join(tmpdir(), `${id}.sock`) : `\\\\.\\pipe\\${id}`;
    return { name, isFile, lock: null, secret: readSecret(dataFolder) };
  }
  // Names of sockets are short, those of folders need not be. Any user can take the lock's name, so it only keeps order.
  const name = `/proc/self/fd/${openSync(dataFolder, "r")}/service.sock`;
  return { name, isFile: true, lock: `\0${id}`, secret: null };
}

/** The port, and the proof that whoever tells it knows the secret. */
const answerTo = (question: string, port: number, secret: string): string =>
  `${port} ${createHmac("sha256", secret).update(`${question} ${port}`).digest("hex")}`;

const askOther = ({ name, secret }: Place) =>
  new Promise<Other | null>((told, failed) => {
    const socket = connect(name);
    const gone = new Promise<void>((ended) => socket.on("close", () => ended()));
    const question = randomBytes(16).toString("hex");
    if (secret) socket.write(question);
    socket.on("data", (text) => {
      const port = Number.parseInt(String(text), 10);
      if (!secret || String(text) === answerTo(question, port, secret)) return told({ port, gone });
      socket.destroy();
      failed(new Error("Another program answers for this data folder. End other copies of Velk first."));
    });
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
  const place = placeOf(dataFolder);
  const { name, isFile, lock, secret } = place;
  for (;;) {
    const locked = createServer();
    const hasLock = !lock || (await listen(locked, lock));
    const other = await askOther(place);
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
    const server = createServer(async (socket) => {
      socket.on("error", () => {});
      const question =
        secret && new Promise<string>((asked) => socket.once("data", (text) => asked(String(text))));
      try {
        const told = await port;
        socket.write(question ? answerTo(await question, told, secret) : String(told));
      } catch {
        socket.destroy();
      }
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
