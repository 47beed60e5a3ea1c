/*
 * Runs a real child process through `keepService` and reaches it by way of `servePages`, as a
 * browser would. The tests cover requests, upgraded sockets, the new start after a crash, and the
 * answer once the service is closed. Each test gets its own folder, service and page server; the
 * child is spawned only when a request first needs it.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Duplex } from "node:stream";
import { afterEach, beforeEach, expect, it } from "vitest";
import { type PageServer, servePages } from "./serve";
import { type KeptService, keepService } from "./service";

/** Answers with its own id and what it was sent; ends when asked for "/v1/end". */
const PROGRAM = `
  const server = require("node:http").createServer((request, response) => {
    if (request.url === "/v1/end") process.exit(1);
    let body = "";
    request.on("data", (piece) => (body += piece));
    request.on("end", () => response.end(JSON.stringify({ id: process.pid, host: request.headers.host, body })));
  });
  server.on("upgrade", (request, stream) => {
    stream.write("HTTP/1.1 101 Switching Protocols\\r\\nConnection: Upgrade\\r\\nUpgrade: echo\\r\\n\\r\\n");
    stream.pipe(stream);
  });
  server.listen(0, "127.0.0.1", () => process.send({ port: server.address().port }));
  process.on("disconnect", () => process.exit());
`;

let folder: string;
let service: KeptService;
let pages: PageServer;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "velk-kept-"));
  writeFileSync(join(folder, "index.html"), "a page");
  writeFileSync(join(folder, "service.cjs"), PROGRAM);
  // The `.cjs` ending lets the program use `require` whatever the packages around it say.
  service = keepService({ program: join(folder, "service.cjs"), dataFolder: () => folder, origins: [] });
  pages = await servePages(folder, 0, service);
});
afterEach(async () => {
  // Closing comes first, so that the child's end isn't followed by a new start in a folder that is
  // about to be removed. A second call after a test's own does no harm.
  service.close();
  await pages.close();
  rmSync(folder, { recursive: true });
});

const post = async (path: string) => {
  const answer = await fetch(pages.origin + path, { method: "POST", body: "words" });
  return { status: answer.status, ...(await answer.json()) };
};

it("has the service answer at the pages' address, and starts it anew when it ends", async () => {
  const first = await post("/v1/any");
  expect(first).toMatchObject({ status: 200, body: "words", host: new URL(pages.origin).host });
  // The child exits without answering, which breaks the connection, and `passOn` turns that error
  // into a 503. Pages come from files and go on working meanwhile.
  expect(await post("/v1/end")).toEqual({ status: 503, error: "service_down" });
  expect(await (await fetch(pages.origin)).text()).toBe("a page");
  // This request waits inside `findPort` until the new child reports its port. The old one lived
  // less than a minute, so the pause doubles from 500 to 1000 ms first. A different process id
  // proves the new start.
  const second = await post("/v1/any");
  expect(second.status).toBe(200);
  expect(second.id).not.toBe(first.id);
});

it("opens sockets of the service at the pages' address, and no others", async () => {
  // Gives null when the server destroys the stream instead of upgrading, which the client sees as
  // an error.
  const open = (path: string) =>
    new Promise<Duplex | null>((opened) => {
      const headers = { Connection: "Upgrade", Upgrade: "echo" };
      request(pages.origin + path, { headers })
        .on("upgrade", (_answer, stream) => opened(stream))
        .on("error", () => opened(null))
        .end();
    });
  const stream = await open("/api/any");
  stream!.write("hello");
  expect(String((await once(stream!, "data"))[0])).toBe("hello");
  stream!.destroy();
  expect(await open("/any")).toBeNull();
});

it("says that the service is gone once it is closed", async () => {
  // No request has woken the service yet. Once closed, `findPort` neither starts it nor waits out
  // the minute, so the 503 comes at once.
  service.close();
  expect(await post("/v1/any")).toEqual({ status: 503, error: "service_down" });
});
