/*
 * Runs `servePages` on a free port over a small temporary folder and checks its statuses, bodies
 * and headers: routes, byte ranges, paths that lead out of the folder, foreign hosts, caching and
 * isolation. The tests share one server and only read from it, so their order doesn't matter.
 * Requests go through `ask`, which leaves the path untouched.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type PageServer, servePages } from "./serve";

const top = mkdtempSync(join(tmpdir(), "velk-serve-"));
let pages: PageServer;

beforeAll(async () => {
  mkdirSync(join(top, "web/assets"), { recursive: true });
  writeFileSync(join(top, "web/index.html"), "<title>Velk</title>");
  writeFileSync(join(top, "web/assets/film.mp4"), "0123456789");
  // Lies beside the served folder, so that `/../secret.txt` would reach a real file if the path
  // were followed.
  writeFileSync(join(top, "secret.txt"), "secret");
  pages = await servePages(join(top, "web"), 0);
});
afterAll(async () => {
  await pages.close();
  rmSync(top, { recursive: true });
});

/** Sends the path exactly as it stands; `fetch` would tidy it first. */
const ask = (path: string, headers: Record<string, string> = {}) =>
  new Promise<{ status: number; body: string; headers: Record<string, unknown> }>((done, failed) => {
    const { port } = new URL(pages.origin);
    request(
      { host: "127.0.0.1", port, path, headers: { Host: `localhost:${port}`, ...headers } },
      (answer) => {
        let body = "";
        answer.on("data", (piece) => (body += piece));
        answer.on("end", () => done({ status: answer.statusCode!, body, headers: answer.headers }));
      },
    )
      .on("error", failed)
      .end();
  });

const page = { Accept: "text/html" };
// The film has ten bytes, 0 to 9. Ranges include both ends, so `2-4` gives "234"; `-3` means the
// last three; `10-` begins just past the end and gets 416. `/studio` has no extension and asks for
// HTML, so it gets the index page, while `/assets/gone.js` has one and stays a 404.
it.each([
  ["/", {}, 200, "<title>Velk</title>"],
  ["/studio?project=a", page, 200, "<title>Velk</title>"],
  ["/assets/gone.js", page, 404, ""],
  ["/assets/film.mp4", { Range: "bytes=2-4" }, 206, "234"],
  ["/assets/film.mp4", { Range: "bytes=-3" }, 206, "789"],
  ["/assets/film.mp4", { Range: "bytes=10-" }, 416, ""],
  ["/../secret.txt", {}, 400, ""],
  ["/%2e%2e/secret.txt", {}, 400, ""],
  ["/%", {}, 400, ""],
  ["/", { Host: "evil.example" }, 403, ""],
])("answers %s %o with %i", async (path, headers, status, body) => {
  expect(await ask(path, headers as Record<string, string>)).toMatchObject({ status, body });
});

it("lets browsers keep only what is named by its content", async () => {
  // Asks for HTML, so that `/assets/none` falls back to the index page and shows that the caching
  // goes by the file sent, not by the address.
  const kept = async (path: string) => (await ask(path, page)).headers["cache-control"];
  expect(await kept("/assets/film.mp4")).toContain("immutable");
  // The application's page, at whichever address.
  expect([await kept("/"), await kept("/assets/none")]).toEqual(["no-cache", "no-cache"]);
});

it("serves isolated pages with their types, and in no other page's frame", async () => {
  expect((await ask("/assets/film.mp4")).headers["content-type"]).toBe("video/mp4");
  expect((await ask("/")).headers).toMatchObject({
    "content-type": "text/html; charset=utf-8",
    "cross-origin-opener-policy": "same-origin",
    "cross-origin-embedder-policy": "credentialless",
    "content-security-policy": "frame-ancestors 'none'",
  });
});
