/*
 * Checks the search path, the lookup of commands and the running and ending of programs with real
 * shell scripts in a temporary home. `command` writes those scripts. Before each test HOME is
 * stubbed and the cached environment dropped, since `agentEnv` would otherwise hand back the one
 * built for an earlier test.
 */
import { spawnSync } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { agentEnv, parseVersion, resetAgentEnv, resolveBinary, runOnce } from "./environment";
import { startProgram } from "./program";

let home: string;
function command(folder: string, script: string, name = "claude") {
  const path = join(home, folder, name);
  mkdirSync(join(path, ".."), { recursive: true });
  writeFileSync(path, `#!/bin/sh\n${script}\n`);
  chmodSync(path, 0o755);
  return path;
}

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "velk-env-"));
  vi.stubEnv("HOME", home);
  resetAgentEnv();
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

it("finds agents where the person's terminal would, and a chosen folder first", async () => {
  // The script is called with `-ilc` and then the command to run, which is therefore `$2`. The
  // greeting and "Bye" fall outside the printed markers and must not end up in the path.
  const shell = command("", 'echo "Good morning"; PATH=/from/profile:/usr/bin; eval "$2"; echo Bye', "shell");
  vi.stubEnv("SHELL", shell);
  // The empty entry between the colons must vanish, and `/usr/bin`, which the shell names too,
  // must appear once.
  vi.stubEnv("PATH", "/usr/bin::/own");
  vi.stubEnv("NODE_OPTIONS", "--max-old-space-size=1");
  const { env } = await agentEnv();
  expect(env.PATH!.split(":").slice(0, 4)).toEqual([
    "/from/profile",
    "/usr/bin",
    "/own",
    join(home, ".local/bin"),
  ]);
  expect(env.NODE_OPTIONS).toBeUndefined();

  // A folder can pass the check for execute permission, so one named `claude` must be skipped for
  // not being a file.
  mkdirSync(join(home, "a/claude"), { recursive: true });
  const [elsewhere, own] = [command("b", ""), command(".local/bin", "")];
  const found = (path: string) => resolveBinary("claude", { env: { HOME: home, PATH: path } });
  const path = `${home}/a:${home}/b`;
  expect(found(path)).toBe(own);
  // With this set, `resolveBinary` no longer puts the home's `.local/bin` first, so the script in
  // `b` wins.
  vi.stubEnv("VELK_AGENT_PATH_PREFIX", join(home, "chosen"));
  expect(found(path)).toBe(elsewhere);
  expect(found(`${home}/a`)).toBeUndefined();
  resetAgentEnv();
  expect((await agentEnv()).env.PATH).toMatch(join(home, "chosen:/from/profile"));
});

it("runs a command for what it prints, and ends one that doesn't end with all that it started", async () => {
  const env = { env: { PATH: "/usr/bin:/bin" } };
  const run = (script: string, limitMs?: number) => runOnce(command("c", script), [], env, limitMs);
  expect(await run("echo bad >&2; echo good; exit 3")).toEqual({ code: 3, out: "good\nbad\n" });
  expect(await runOnce(join(home, "none"), [], env)).toBeUndefined();
  const started = Date.now();
  // Both the shell and its `sleep` ignore TERM, so only the KILL sent to the whole group after the
  // grace period ends them. The printed number is the id of the background `sleep`.
  const { out } = (await run("trap '' TERM; sleep 30 & echo $!; wait; sleep 30", 200))!;
  expect(Date.now() - started).toBeLessThan(10_000);
  // One that has ended stays listed as a zombie where nobody takes it over.
  const [id] = /^\d+/.exec(out)!;
  const isOver = () => /^Z|^$/.test(String(spawnSync("ps", ["-o", "stat=", "-p", id]).stdout));
  await vi.waitUntil(isOver, 10_000);
  expect(parseVersion("v10.20.300-beta")).toBe("10.20.300");
});

it("hears a program whose output doesn't end with the application", async () => {
  // The first test prints only if the output is a pipe, so its absence from `heard` shows that a
  // file is used. `read` holds the script until `tell` sends the word.
  const script =
    "[ -p /dev/stdout ] && echo 'into a pipe'; echo Größe; read word; echo bad $word >&2; exit 3";
  let heard = "";
  const program = startProgram(command("c", script), [], {
    env: { PATH: "/usr/bin:/bin" },
    hear: (text) => (heard += text),
    outlivesUs: true,
  });
  await vi.waitUntil(() => heard === "Größe\n", 10_000);
  program.tell("luck\n");
  expect(await program.ended).toEqual({ code: 3, signal: null });
  expect(heard).toBe("Größe\nbad luck\n");
});
