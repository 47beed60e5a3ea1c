/*
 * Provides two sides that save and load the same gzipped project: the service as started for
 * tests, and a bare HTTP server that writes into a folder. Each start function gives a `Side` with
 * one `Saver` per person and an `end` that shuts it down. A saver keeps its own version counter,
 * which `save` advances and `load` reads, so a load belongs after a finished save. `startOnce`
 * delays the start until it is needed and shares its promise.
 */
import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { gzipSync } from "node:zlib";
import { startTestService } from "../services/testing";
import { seededRandom } from "./shapes";

/** About what a page sends for 10,000 shapes with a fill each. */
function makeDocument(): Uint8Array<ArrayBuffer> {
  // The fixed seed repeats the geometry and colors in each run. The UUIDs differ, so the
  // compressed size can vary a little between runs.
  const random = seededRandom(5);
  // Shapes get odd ids and their fills the even ones that follow: index 3 gives shape 7 and fill
  // 8, whose `ChildOf` is 7.
  const layers = Array.from({ length: 10_000 }, (_, index) => [
    {
      id: String(2 * index + 1),
      velkEntityId: randomUUID(),
      Name: `Shape ${index}`,
      Geometry: { type: index % 2 },
      Position: { x: random() * 2560, y: random() * 1440 },
      Size: { width: 20 + random() * 80, height: 20 + random() * 60 },
      ItemIndex: index,
    },
    {
      id: String(2 * index + 2),
      velkEntityId: randomUUID(),
      ChildOf: 2 * index + 1,
      Color: random() * 0x1000000,
    },
  ]);
  return new Uint8Array(gzipSync(JSON.stringify(layers)));
}

/**
 * Made once while the module loads, so both sides send identical bytes and neither is charged for
 * generating or compressing them.
 */
const bytes = makeDocument();

async function check(answer: Response) {
  if (!answer.ok) throw new Error(`Saving got ${answer.status}`);
  await answer.arrayBuffer();
}

async function checkBytes(answer: Response) {
  const { byteLength } = await answer.arrayBuffer();
  // Only the length is compared, not the content.
  if (byteLength !== bytes.length) throw new Error(`${byteLength} bytes came back`);
}

/** Who saves a project and reads it back. */
export interface Saver {
  save(): Promise<void>;
  load(): Promise<void>;
}

export interface Side {
  savers: Saver[];
  end(): unknown;
}

/** The service, with a project for each person. */
export async function startService(people: number): Promise<Side> {
  const velk = await startTestService();
  const savers: Saver[] = [];
  while (savers.length < people) {
    const { token } = await velk.signUp(`${randomUUID()}@example.com`);
    const id = randomUUID().slice(0, 21);
    let version = 0;
    savers.push({
      save() {
        // The counter moves as the request is built, not when it succeeds: the first save sends
        // base version 0 and leaves 1, which `load` then asks for.
        const fields = {
          id,
          baseVersion: `${version++}`,
          sha256: "a",
          format: "3",
          name: "Film",
          device: "a",
        };
        return velk.ask(`POST /v1/studio/save?${new URLSearchParams(fields)}`, { token, bytes }).then(check);
      },
      load: () => velk.ask(`GET /v1/studio/version?id=${id}&version=${version}`, { token }).then(checkBytes),
    });
  }
  return { savers, end: velk.close };
}

/** The same bytes through a bare server to disk. */
export async function startBare(people: number): Promise<Side> {
  const folder = mkdtempSync(join(tmpdir(), "velk-bare-"));
  const server = createServer(async (request, response) => {
    const file = join(folder, request.url!.slice(1));
    if (request.method === "GET") return pipeline(createReadStream(file), response);
    // The answer waits for the whole pipeline, and `flush` has the file synced to disk before it
    // closes.
    await pipeline(request, createWriteStream(file, { flush: true }));
    response.end("{}");
  });
  // Port 0 lets the system pick a free port, so the address can be read only after listening has
  // begun.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const savers = Array.from({ length: people }, (_, person): Saver => {
    let version = 0;
    return {
      save: () => fetch(`${origin}/${person}-${++version}`, { method: "POST", body: bytes }).then(check),
      load: () => fetch(`${origin}/${person}-${version}`).then(checkBytes),
    };
  });
  return {
    savers,
    end() {
      server.close();
      // Connections that `fetch` keeps alive would otherwise hold the server open after `close`.
      server.closeAllConnections();
      rmSync(folder, { recursive: true });
    },
  };
}

/** Starts a side when it is first measured. */
export function startOnce(start: () => Promise<Side>) {
  let started: Promise<Side> | undefined;
  // Ending a side that was never started does nothing; one that is still starting is awaited
  // first.
  return { get: () => (started ??= start()), end: async () => (await started)?.end() };
}
