/*
 * Builds the program for separate work, together with the modules that call it, into a folder of
 * its own, and checks the built code with real processes. The first hook fills the variables that
 * the tests use, and the last one removes the folder. The tests share one set of kept processes,
 * so what one leaves idle the next may take. Counts of processes are therefore compared with those
 * from before.
 */
import { execFile, spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { GENERATION_MODELS } from "@contracts/generation";
import { build } from "vite";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { projectFolder } from "../../scripts/run.mjs";
import { roomAliases } from "../../vite.shared.mjs";

let folder: string;
let doAside: typeof import(".").doAside;
let doAsideUntil: typeof import(".").doAsideUntil;
let inNameOf: typeof import("../server").inNameOf;

/** Sources have no process of their own to start, so these tests build one. */
beforeAll(async () => {
  mkdirSync(`${projectFolder}out`, { recursive: true });
  // The build leaves packages as imports, which Node looks up from here upwards, so the folder
  // lies within the project. Its unique name lets `running` find the processes of this run alone.
  folder = mkdtempSync(`${projectFolder}out/aside-`);
  // These keys become the file names: the built index looks for `aside.js` beside itself or one
  // folder above.
  const input = {
    aside: "services/aside/program.ts",
    index: "services/aside/index.ts",
    server: "services/server/index.ts",
  };
  await build({
    configFile: false,
    logLevel: "warn",
    root: projectFolder,
    publicDir: false,
    resolve: { alias: roomAliases },
    build: { ssr: true, outDir: folder, rollupOptions: { input, output: { entryFileNames: "[name].js" } } },
  });
  ({ doAside, doAsideUntil } = await import(pathToFileURL(`${folder}/index.js`).href));
  const server = await import(pathToFileURL(`${folder}/server.js`).href);
  inNameOf = server.inNameOf;
  // Changed in this process only, but it reaches the other one, as each order carries its
  // `busySeconds`.
  server.LIMITS.aside.file.busySeconds = 2;
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The output ends with a line break, so the list has an empty last entry, and is `[""]` when
 * nothing runs. Its length is good for comparing only.
 */
const running = () => String(spawnSync("pgrep", ["-f", `${folder}/aside.js`]).stdout).split("\n");

const svg = (inside: string) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="3000">${inside}</svg>`);
/** Three kilobytes that take minutes to draw. */
const heavy = svg(
  `<filter id="a">${'<feTurbulence numOctaves="9" baseFrequency=".9"/><feGaussianBlur stdDeviation="99"/>'.repeat(40)}</filter>${'<rect width="3000" height="3000" filter="url(#a)"/>'.repeat(9)}`,
);
const logo = svg('<rect width="3000" height="3000" fill="#00aa44"/>');

it("ends what takes too long, while others get their turn", async () => {
  // One person gets at most one place fewer than the lane has, so five pieces of work still leave
  // one for somebody else.
  const attack = Array.from({ length: 5 }, () =>
    inNameOf("mallory", () => doAside("shrinkPicture", heavy, 2400)),
  );
  let isOver = false;
  const refused = Promise.allSettled(attack).finally(() => {
    isOver = true;
  });
  // Whatever a file brings along is asked for in its turn.
  const facts = await inNameOf("ada", () => doAside("describePicture", async () => logo));
  expect(facts.colors).toEqual(["#00aa44"]);
  expect(isOver).toBe(false);
  for (const outcome of await refused) {
    expect(outcome).toMatchObject({ status: "rejected", reason: { code: "too_heavy" } });
  }
});

it("ends at once what nobody wants any more, and what waits for its turn", async () => {
  const unwanted = new AbortController();
  const ask = () => inNameOf("ada", () => doAsideUntil(unwanted.signal, "shrinkPicture", heavy, 2400));
  const before = running();
  const outcomes = Promise.allSettled(Array.from({ length: 5 }, ask));
  await vi.waitFor(() => expect(running().length).toBeGreaterThan(before.length));
  // The processes killed by this exit later, which would mean `too_heavy`, but by then the
  // signal's reason has settled each promise.
  unwanted.abort();
  // What works on is refused for its length in the end.
  for (const outcome of await outcomes)
    expect(outcome).toEqual({ status: "rejected", reason: unwanted.signal.reason });
});

it("tells why a file is refused, in the words of the other process", async () => {
  const asked = doAside("describePicture", Buffer.from("<html></html>"));
  await expect(asked).rejects.toMatchObject({ status: 415, code: "unreadable_picture" });
  // The error crosses as the text of its stack, there and back, so the message only contains these
  // words.
  const failing = doAside("describePicture", () => Promise.reject(new Error("The disk is gone")));
  await expect(failing).rejects.toThrow("The disk is gone");
});

it("gives no work the file that another one has asked for", async () => {
  // It asks for its pictures one after the other, also for the second one when the first has made it fail.
  let bring = (_file: Buffer) => {};
  // Settled by hand, so that its answer is sent to the process during the work that follows.
  const late = new Promise<Buffer>((done) => {
    bring = done;
  });
  const film = GENERATION_MODELS.find(({ mode }) => mode === "video")!;
  const read = (name: string) => (name === "late" ? late : Promise.reject(new Error("gone")));
  const means = { seed: "a", encoder: "ffmpeg" };
  const failed = doAside("makeHere", film, { prompt: "", images: ["gone", "late"] }, means, read);
  await expect(failed).rejects.toThrow();
  // The process of the failed work was kept, and this work takes it over, whatever its lane.
  const facts = await doAside("describePicture", async () => {
    bring(svg('<rect width="3000" height="3000" fill="#aa0000"/>'));
    // Lets the late answer leave first. If it were taken for this one, the colour would be
    // #aa0000.
    await new Promise((sent) => setImmediate(sent));
    return logo;
  });
  expect(facts.colors).toEqual(["#00aa44"]);
});

it("ends with the program that started it, whatever it draws", async () => {
  // SIGKILL leaves no time to clean up, so the process that draws can only notice its closed
  // channel. The two seconds set above don't hold here, as this program loads the build anew.
  const draw = `import("${folder}/index.js").then(({ doAside }) => {
    void doAside("shrinkPicture", Buffer.from(process.argv[1]), 2400);
    setTimeout(() => process.kill(process.pid, "SIGKILL"), 1500);
  })`;
  // This one has some without work.
  const before = running();
  await promisify(execFile)(process.execPath, ["-e", draw, String(heavy)]).catch(() => {});
  // Compares ids, since kept processes may end meanwhile. The empty entry is in `before` too, and
  // drops out.
  const isOver = () => expect(running().filter((id) => !before.includes(id))).toEqual([]);
  await vi.waitFor(isOver, { timeout: 12_000 });
});
