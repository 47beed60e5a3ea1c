/*
 * Packs three versions into shell installers once, then installs and starts them in a throwaway
 * home to see which version answers. Both tests share that home and run in order: the first ends
 * by removing the program, so that the second begins with a fresh installation. What the launcher
 * prints shows which version it chose.
 */
import { execFileSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { findInstallation } from "../src/ground/installation";
import { packRelease } from "./release.mjs";

const folder = mkdtempSync(join(tmpdir(), "velk-release-"));
/**
 * The apostrophe and the spaces make any script fail that leaves this path unquoted.
 */
const home = join(folder, "it's a home");
const place = join(home, ".local/share/velk");
const releaseOf = (version: string) => join(folder, `velk-${version}.sh`);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * A non-zero exit throws, and since stderr is piped, the error's message holds what the script
 * printed there; the toThrow checks rely on that.
 */
const run = (program: string, ...args: string[]) =>
  execFileSync(program, args, {
    env: { HOME: home, PATH: process.env.PATH },
    encoding: "utf8",
    stdio: "pipe",
  });
const install = (version: string) => run("sh", releaseOf(version));
/** What a started version says of itself. */
const start = (...args: string[]) => run(join(home, ".local/bin/velk"), ...args).trim();

/** As the process of that version sees it. */
const installationOf = (version: string) => {
  const name = readdirSync(join(place, "versions")).find((one) => one.startsWith(`${version}-`))!;
  return findInstallation(join(place, "versions", name, "dist"))!;
};

beforeAll(async () => {
  mkdirSync(home);
  // Read as text, 0.9.0 would sort after 0.10.0, so these numbers only work where versions are
  // compared part by part.
  for (const version of ["0.9.0", "0.10.0", "0.11.0"]) {
    const content = join(folder, version);
    mkdirSync(content);
    // Stands in for the program that each version brings.
    writeFileSync(join(content, "node"), `#!/bin/sh\nshift\necho ${version} "$@"\n`, { mode: 0o755 });
    writeFileSync(join(content, "icon.svg"), "");
    cpSync("scripts/release/velk.sh", join(content, "velk"));
    await packRelease(content, version, releaseOf(version));
  }
});

it("installs, tries a newer version once, keeps it only if it proves itself, and removes itself", () => {
  install("0.9.0");
  expect(start("a film.velk")).toBe("0.9.0 a film.velk");

  install("0.10.0");
  // A start with this argument leaves the trial of 0.10.0 unspent: the next plain start still gets
  // it.
  expect(start("--velk-mcp")).toBe("0.9.0 --velk-mcp");
  expect(start()).toBe("0.10.0");
  // It ended without having shown a window.
  expect(start()).toBe("0.9.0");
  expect(installationOf("0.9.0").givenUp).toBe("0.10.0");

  install("0.11.0");
  expect(start()).toBe("0.11.0");
  // Without this call, the next start would fall back, as it did from 0.10.0.
  installationOf("0.11.0").prove();
  expect(start()).toBe("0.11.0");
  expect(() => install("0.10.0")).toThrow("Velk 0.11.0 is installed, which is newer");

  expect(start("--remove")).toContain("What you made with it stays");
  // ENOENT comes from starting the launcher: its own file is gone, too.
  expect(() => start()).toThrow("ENOENT");
});

it("changes nothing when a file isn't whole", () => {
  install("0.9.0");
  truncateSync(releaseOf("0.11.0"), 1000);
  expect(() => install("0.11.0")).toThrow("nothing has changed");
  // Only the folder of 0.9.0 is there, so the broken file left no half-unpacked version behind.
  expect(readdirSync(join(place, "versions"))).toHaveLength(1);
  expect(start()).toBe("0.9.0");
});
