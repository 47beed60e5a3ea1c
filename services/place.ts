import { createHash } from "node:crypto";
import { mkdirSync, realpathSync, rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Another program that serves this data folder. */
export interface Other {
  port: number;
  gone: Promise<void>;
}

/** The system frees these names itself when a program ends, however it ends; only some leave a file. */
function nameOf(dataFolder: string): { name: string; isFile: boolean } {
  const hash = createHash("sha256").update(realpathSync(dataFolder)).digest("hex").slice(0, 24);
  if (process.platform === "linux") return { name: `\0velk-service-${hash}`, isFile: false };
  if (process.platform === "win32") return { name: `\\\\.\\pipe\\velk-service-${hash}`, isFile: false };
  return { name: join(tmpdir(), `velk-service-${hash}.sock`), isFile: true };
}

const askOther = (name: string) =>
  new Promise<Other | null>((told) => {
    const socket = connect(name);
    const gone = new Promise<void>((ended) => socket.on("close", () => ended()));
    socket.on("data", (text) => told({ port: Number(text), gone }));
    socket.on("error", () => told(null));
    gone.then(() => told(null));
  });

/**
 * Claims a data folder, whose embedded database only one program may open. Gives the program that has it already;
 * null: it is ours, and others are told the port.
 */
export async function claimFolder(dataFolder: string, port: Promise<number>): Promise<Other | null> {
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const { name, isFile } = nameOf(dataFolder);
  for (;;) {
    const server: Server = createServer((socket) => {
      socket.on("error", () => {});
      port.then(
        (port) => socket.write(String(port)),
        () => socket.destroy(),
      );
    });
    const isOurs = await new Promise<boolean>((done, failed) => {
      server.on("error", (error: NodeJS.ErrnoException) =>
        error.code === "EADDRINUSE" ? done(false) : failed(error),
      );
      server.listen(name, () => done(true));
    });
    if (isOurs) return null;
    const other = await askOther(name);
    if (other) return other;
    // It ended just now, or was killed and left its file behind.
    if (isFile) rmSync(name, { force: true });
  }
}
