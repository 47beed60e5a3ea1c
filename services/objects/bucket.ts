import { createWriteStream, openAsBlob } from "node:fs";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { AwsClient } from "aws4fetch";
import type { Store } from "./store";

/** Followed by the number of the program that sends from such a folder. */
const SENDING = "velk-upload-";

function isRunning(program: number): boolean {
  try {
    process.kill(program, 0);
    return program !== process.pid;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

/** Removes what programs have left that ended while they sent a file. */
export async function removeLeftFolders(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    const program = name.startsWith(SENDING) && /^\d+(?=-)/.exec(name.slice(SENDING.length))?.[0];
    if (program && !isRunning(Number(program)))
      await rm(join(tmpdir(), name), { recursive: true, force: true });
  }
}

/**
 * A bucket of any S3-compatible store: "https://<access key>:<secret>@<host>/<bucket>?region=<region>", the parts
 * written as in any address.
 */
export function openBucket(address: string): Store {
  const url = new URL(address);
  const client = new AwsClient({
    accessKeyId: decodeURIComponent(url.username),
    secretAccessKey: decodeURIComponent(url.password),
    region: url.searchParams.get("region") ?? "us-east-1",
    service: "s3",
  });
  const base = `${url.origin}${url.pathname.replace(/\/$/, "")}`;
  const ask = async (name: string, init: RequestInit) => {
    const answer = await client.fetch(`${base}/${name}`, init);
    if (answer.ok || (init.method === "DELETE" && answer.status === 404)) return answer;
    throw new Error(
      `The bucket answered ${init.method ?? "GET"} with ${answer.status}: ${await answer.text()}`,
    );
  };
  return {
    async write(name, bytes, signal) {
      // A store wants the size before the first byte, and the same bytes again when it was busy.
      const folder = await mkdtemp(join(tmpdir(), `${SENDING}${process.pid}-`));
      try {
        const path = join(folder, "bytes");
        await pipeline(bytes, createWriteStream(path), { signal });
        await ask(name, { method: "PUT", body: await openAsBlob(path) });
      } finally {
        await rm(folder, { recursive: true, force: true });
      }
    },
    async read(name, part) {
      const answer = await ask(name, { headers: part ? { Range: `bytes=${part.start}-${part.end}` } : {} });
      return Readable.fromWeb(answer.body as ReadableStream);
    },
    remove: async (name) => void (await ask(name, { method: "DELETE" })),
  };
}
