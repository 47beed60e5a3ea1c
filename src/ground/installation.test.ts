import { execFileSync, spawn } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { packRelease, tellOfRelease } from "../../scripts/release.mjs";
import type { Facts } from "./facts";
import { findInstallation } from "./installation";
import { Life } from "./life";
import { type UpdateNews, Updates } from "./updates";

const folder = mkdtempSync(join(tmpdir(), "velk-releases-"));
const home = join(folder, "it's a home");
const place = join(home, ".local/share/velk");
const fileOf = (version: string) => join(folder, `velk-${version}.sh`);
const ours = generateKeyPairSync("ed25519");
const stranger = generateKeyPairSync("ed25519");

let server: Server;
/** Ends an answer so many bytes before its end. */
let missing = 0;

const run = (program: string, ...args: string[]) =>
  execFileSync(program, args, {
    env: { HOME: home, PATH: process.env.PATH },
    encoding: "utf8",
    stdio: "pipe",
  });
const install = (version: string) => run("sh", fileOf(version));
/** What a started version says of itself. */
const start = (...args: string[]) => run(join(home, ".local/bin/velk"), ...args).trim();

/** As the process of that version sees it. */
const installationOf = (version: string) => {
  const name = readdirSync(join(place, "versions")).find((one) => one.startsWith(`${version}-`))!;
  return findInstallation(join(place, "versions", name, "dist"))!;
};

/** All that the installed 0.9.0 hears of one check. */
async function check(again = false): Promise<UpdateNews[]> {
  const { platform, arch } = process;
  const facts = { name: "Velk", version: "0.9.0", platform, arch } as Facts;
  const updates = new Updates(installationOf("0.9.0"), facts, { restart() {} });
  const key = ours.publicKey.export({ type: "spki", format: "der" }).toString("base64");
  updates.begin(`http://127.0.0.1:${(server.address() as AddressInfo).port}/RELEASES.json`, key);
  const heard: UpdateNews[] = [];
  await new Promise<void>((done) => {
    updates.onNews((news) => {
      heard.push(news);
      if (!["checking", "found"].includes(news.kind)) done();
    });
    updates.check(again);
  });
  return heard;
}

beforeAll(async () => {
  for (const version of ["0.9.0", "0.10.0", "0.11.0"]) {
    const content = join(folder, version);
    mkdirSync(content);
    // Stands in for the program that each version brings.
    writeFileSync(join(content, "node"), `#!/bin/sh\nshift\necho ${version} "$@"\n`, { mode: 0o755 });
    writeFileSync(join(content, "icon.svg"), "");
    cpSync("scripts/release/velk.sh", join(content, "velk"));
    await packRelease(content, version, fileOf(version));
  }
  mkdirSync(home);
  install("0.9.0");
  renameSync(home, fresh);
  server = createServer((request, response) => {
    const bytes = readFileSync(join(folder, request.url!));
    // The programs that run here meanwhile keep this process from answering.
    response.setHeader("Connection", "close");
    if (!missing || request.url!.endsWith(".json")) return response.end(bytes);
    response.writeHead(200, { "Content-Length": bytes.length });
    response.write(bytes.subarray(0, bytes.length - missing), () => response.destroy());
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
});
/** The person's folder once 0.9.0 is installed. */
const fresh = join(folder, "fresh");
beforeEach(() => {
  rmSync(home, { recursive: true, force: true });
  cpSync(fresh, home, { recursive: true, verbatimSymlinks: true });
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

it("tries a newer version twice, keeps it only if it proves itself, and removes itself", async () => {
  expect(start("a film.velk")).toBe("0.9.0 a film.velk");
  install("0.10.0");
  expect(start("--velk-mcp")).toBe("0.9.0 --velk-mcp");
  // On a full disk it can't be tried, which says nothing against it.
  const withoutRoom = `trap "" XFSZ; ulimit -f 0; exec "$0"`;
  expect(run("sh", "-c", withoutRoom, join(home, ".local/bin/velk")).trim()).toBe("0.9.0");
  expect(start()).toBe("0.10.0");
  // The power went before the mark of that try was written.
  truncateSync(join(place, "next/tried"));
  expect(start()).toBe("0.10.0");
  // It ended again without having shown a window.
  expect(start()).toBe("0.9.0");
  expect(installationOf("0.9.0").givenUp).toBe("0.10.0");

  install("0.11.0");
  expect(start()).toBe("0.11.0");
  installationOf("0.11.0").prove();
  expect(start()).toBe("0.11.0");
  expect(() => install("0.10.0")).toThrow("Velk 0.11.0 is installed, which is newer");
  // Some time later nobody needs the others.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 4_000_000 });
  installationOf("0.11.0").tidy();
  expect(readdirSync(join(place, "versions"))).toEqual([expect.stringMatching(/^0\.11\.0-/)]);
  vi.useRealTimers();

  // Somebody still works in it.
  const program = join(place, "current/left-open");
  cpSync("/bin/sleep", program);
  const open = spawn(program, ["60"]);
  expect(() => start("--remove")).toThrow("Close it with");
  open.kill();
  await new Promise((ended) => open.on("exit", ended));
  expect(start("--remove")).toContain("stays");
  expect(() => start()).toThrow("ENOENT");
});

it("brings a newer version, but again one that was given up only when asked", async () => {
  tellOfRelease(fileOf("0.10.0"), "0.10.0", ours.privateKey);
  const found = [{ kind: "checking" }, { kind: "found" }, { kind: "ready", name: "Velk 0.10.0" }];
  expect(await check()).toEqual(found);
  // It lies there already.
  expect(await check()).toEqual([{ kind: "checking" }, { kind: "ready", name: "0.10.0" }]);
  expect([start(), start(), start()]).toEqual(["0.10.0", "0.10.0", "0.9.0"]);
  expect(await check()).toEqual([{ kind: "checking" }, { kind: "none" }]);
  expect(await check(true)).toEqual(found);
  expect(start()).toBe("0.10.0");
});

it("goes on as another program once everything has ended", async () => {
  const mark = join(home, "started");
  const ended: number[] = [];
  const life = new Life(
    () => home,
    async () => {},
    (status) => ended.push(status),
  );
  life.restart(["touch", mark]);
  await vi.waitFor(() => expect(existsSync(mark)).toBe(true), 30_000);
  expect(ended).toEqual([0]);
});

const feed = join(folder, "RELEASES.json");
const release = (version: string, key = ours.privateKey, called = version) =>
  tellOfRelease(fileOf(version), called, key);
const change = (fields: object) =>
  writeFileSync(feed, JSON.stringify({ ...JSON.parse(readFileSync(feed, "utf8")), ...fields }));

it.each<[string, () => void, string]>([
  ["a foreign signature", () => release("0.10.0", stranger.privateKey), "isn't signed"],
  [
    "a changed byte",
    () => {
      release("0.11.0");
      const bytes = readFileSync(fileOf("0.11.0"));
      bytes[bytes.length - 100]! ^= 1;
      writeFileSync(join(folder, "changed.sh"), bytes);
      change({ url: "changed.sh" });
    },
    "isn't signed",
  ],
  ["an old version under a new name", () => release("0.9.0", ours.privateKey, "0.12.0"), "isn't Velk 0.12.0"],
  [
    "a download that breaks off",
    () => {
      release("0.10.0");
      missing = 10;
    },
    "didn't arrive whole",
  ],
  [
    "a longer file than it said",
    () => [release("0.10.0"), change({ size: 10 })],
    "more than the expected 10",
  ],
  ["a feed that is a page", () => writeFileSync(feed, "<html>"), "holds no release"],
  ["a feed with a path for a version", () => [release("0.10.0"), change({ version: "../1" })], "no release"],
])("stays as it is with %s, and says why", async (_, prepare, reason) => {
  missing = 0;
  prepare();
  expect((await check()).at(-1)).toEqual({ kind: "failed", message: expect.stringContaining(reason) });
  expect(start()).toBe("0.9.0");
  expect(readdirSync(join(place, "versions"))).toHaveLength(1);
});

it("changes nothing when an installer isn't whole", () => {
  truncateSync(fileOf("0.11.0"), statSync(fileOf("0.11.0")).size - 50);
  expect(() => install("0.11.0")).toThrow("nothing has changed");
  expect(readdirSync(join(place, "versions"))).toHaveLength(1);
});
