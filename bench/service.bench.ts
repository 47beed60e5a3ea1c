import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { gzipSync } from "node:zlib";
import { startTestService } from "../services/testing";
import type { Comparison } from "./comparison";
import { seededRandom } from "./shapes";

/** About what a page sends for 10,000 shapes with a fill each. */
function makeDocument(): Uint8Array<ArrayBuffer> {
  const random = seededRandom(5);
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

const bytes = makeDocument();
const ends: (() => unknown)[] = [];

async function exchange(send: () => Promise<Response>, read: () => Promise<Response>) {
  const sent = await send();
  if (!sent.ok) throw new Error(`Saving got ${sent.status}`);
  await sent.arrayBuffer();
  const { byteLength } = await (await read()).arrayBuffer();
  if (byteLength !== bytes.length) throw new Error(`${byteLength} bytes came back`);
}

async function startOurs() {
  const velk = await startTestService();
  ends.push(velk.close);
  const { token } = await velk.signUp("ada@example.com");
  const id = randomUUID().slice(0, 21);
  let version = 0;
  return () => {
    const query = new URLSearchParams({
      id,
      baseVersion: `${version++}`,
      sha256: "a",
      format: "3",
      name: "Film",
    });
    return exchange(
      () => velk.ask(`POST /v1/studio/save?${query}`, { token, bytes }),
      () => velk.ask(`GET /v1/studio/version?id=${id}&version=${version}`, { token }),
    );
  };
}

async function startBare() {
  const folder = mkdtempSync(join(tmpdir(), "velk-bare-"));
  const server = createServer(async (request, response) => {
    const file = join(folder, request.url!.slice(1));
    if (request.method === "GET") return pipeline(createReadStream(file), response);
    await pipeline(request, createWriteStream(file, { flush: true }));
    response.end("{}");
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  ends.push(() => {
    server.close();
    server.closeAllConnections();
    rmSync(folder, { recursive: true });
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  let file = 0;
  return () => {
    const address = `${origin}/${file++}`;
    return exchange(
      () => fetch(address, { method: "POST", body: bytes }),
      () => fetch(address),
    );
  };
}

const sides = { ours: startOurs, peer: startBare };
const started: Partial<Record<keyof typeof sides, Promise<() => Promise<void>>>> = {};
const REPEATS = 20;

async function timeSide(side: keyof typeof sides): Promise<number> {
  const work = await (started[side] ??= sides[side]());
  const from = performance.now();
  for (let at = 0; at < REPEATS; at++) await work();
  return performance.now() - from;
}

/** Saves and loads a project of 10,000 layers, from the request to the end of the answer. */
export default {
  peerName: "the same bytes through a bare HTTP server to disk",
  atMost: 1.5,
  where: "node",
  ours: () => timeSide("ours"),
  peer: () => timeSide("peer"),
  end: () => Promise.all(ends.map((end) => end())),
} satisfies Comparison;
