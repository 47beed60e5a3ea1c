// Everything that must hold, side by side where it can, with one last line that counts it.
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { availableParallelism } from "node:os";
import { build } from "./build.mjs";
import { prepareDatabase } from "./database.mjs";
import { preparePackages, prepareTestPrograms } from "./prepare.mjs";
import { packageProgram, projectFolder, run } from "./run.mjs";

const results = `${projectFolder}out/test-results`;
const total = { passed: 0, failed: 0 };
const startedAt = Date.now();

const cores = availableParallelism();
/**
 * How many files run at once. Those with pages often wait, and run beside others: on eight cores with four of each a
 * fifth of the processor rested. Many more would wait for each other, since pages draw without a graphics card here.
 */
const withPages = Math.max(1, Math.floor(cores * 0.65));
const atOnce = { node: Math.max(1, cores - 2), page: withPages, e2e: withPages };

/** @type {Promise<unknown>} */
let last = Promise.resolve();
/**
 * Few cores do one thing after the other: side by side all would take longer, and tests miss moments.
 * @template T @param {() => Promise<T>} work @returns {Promise<T>}
 */
function inTurn(work) {
  const done = cores < 6 ? last.then(work) : work();
  last = done;
  return done;
}

/** @typedef {{ name: string, status: string, assertionResults: { status: string }[] }} Told */
/** @typedef {{ name: string, projects: string[], atOnce: number, hasBrowser?: boolean }} Kind */

/** @param {string} name @param {() => Promise<{ code: number, output: string }>} check */
async function check(name, check) {
  const from = Date.now();
  const { code, output } = await check();
  if (code === 0) total.passed++;
  else total.failed++;
  const seconds = ((Date.now() - from) / 1000).toFixed(1);
  console.log(code === 0 ? `✓ ${name} (${seconds} s)` : `✗ ${name}\n${output.trim()}`);
  return code === 0;
}

/**
 * @param {Kind} kind
 * @param {string[]} options
 */
async function vitest({ name, projects, atOnce }, options) {
  const file = `${results}/${name}.json`;
  rmSync(file, { force: true });
  const { code, output } = await run(
    packageProgram("vitest"),
    [
      "run",
      ...projects.flatMap((project) => ["--project", project]),
      "--reporter=default",
      "--reporter=json",
      `--outputFile.json=${file}`,
      ...options,
    ],
    {
      quiet: true,
      env: {
        VELK_CACHE: `${projectFolder}node_modules/.cache/${name}`,
        VELK_PAGE_TESTS: "bundled",
        // The only way to tell those who open pages, too.
        VITEST_MAX_WORKERS: `${atOnce}`,
      },
    },
  );
  /** @type {{ numPassedTests: number, numFailedTests: number, testResults: Told[] } | null} */
  let report = null;
  try {
    report = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    // No report was written: the run itself broke, which the exit code tells.
  }
  const failedFiles =
    report?.testResults.flatMap(({ name, status }) => (status === "failed" ? name : [])) ?? [];
  const lost = output.match(/Worker exited unexpectedly/g)?.length ?? 0;
  const isCutOff = lost > 0 && output.includes(`caught ${lost} unhandled error`) && failedFiles.length === 0;
  const untoldFiles = isCutOff && report ? await findUntold(projects, report.testResults) : [];
  // Whole files run again, with what had passed in them.
  const counted = report?.testResults.filter(({ name }) => !untoldFiles.includes(name)) ?? [];
  return {
    output: output.trim(),
    passed: counted
      .flatMap(({ assertionResults }) => assertionResults)
      .filter(({ status }) => status === "passed").length,
    failed: Math.max(report?.numFailedTests ?? 0, code === 0 ? 0 : 1),
    failedFiles,
    untoldFiles,
  };
}

/**
 * Those whose tests didn't all tell how they went: the process that had them, or would have had them, ended by itself.
 * @param {string[]} projects @param {Told[]} told @returns {Promise<string[]>}
 */
async function findUntold(projects, told) {
  const names = projects.flatMap((project) => ["--project", project]);
  const { output } = await run(packageProgram("vitest"), ["list", "--filesOnly", "--json", ...names], {
    quiet: true,
    env: { VELK_PAGE_TESTS: "bundled" },
  });
  /** @type {{ file: string }[]} */
  const all = JSON.parse(output.slice(output.indexOf("[")));
  /** @param {Told} file */
  const isTold = ({ assertionResults: tests }) =>
    tests.length > 0 && tests.every(({ status }) => status !== "pending");
  const known = new Set(told.filter(isTold).map(({ name }) => name));
  return all.map(({ file }) => file).filter((file) => !known.has(file));
}

/** More files than these don't fail by chance. */
const MAX_REPEATED = 3;
/** @type {(() => Promise<void>)[]} */
const again = [];

/** @param {Kind} kind */
async function runTests(kind) {
  const from = Date.now();
  const { output, passed, failed, failedFiles, untoldFiles } = await vitest(kind, []);
  if (failed > 0) console.log(output);
  total.passed += passed;
  total.failed += failed;
  const seconds = ((Date.now() - from) / 1000).toFixed(1);
  console.log(
    `${failed === 0 ? "✓" : "✗"} ${kind.name} tests: ${passed} passed, ${failed} failed (${seconds} s)`,
  );
  if (untoldFiles.length > 0)
    again.push(async () => {
      const second = await vitest(kind, untoldFiles);
      const names = untoldFiles.join(", ");
      console.log(
        second.failed > 0 ? second.output : `! held after their process had ended, find out why: ${names}`,
      );
      total.passed += second.passed;
      total.failed += second.failed - failed;
    });
  if (!kind.hasBrowser || failedFiles.length === 0 || failedFiles.length > MAX_REPEATED) return;
  // What drives a browser can miss a moment on a machine that does too much at once: alone, after all others, it must
  // hold. The failure stands above all the same, for somebody to find its cause.
  again.push(async () => {
    const second = await vitest({ ...kind, atOnce: 1 }, failedFiles);
    const names = failedFiles.join(", ");
    console.log(second.failed > 0 ? second.output : `! held when run again alone, find out why: ${names}`);
    total.passed += Math.max(0, failed - second.failed);
    total.failed += second.failed - failed;
  });
}

try {
  await preparePackages();
  await prepareTestPrograms();
  rmSync(results, { recursive: true, force: true });
  mkdirSync(results, { recursive: true });
  const isBuilt = inTurn(() =>
    check("the application builds", () =>
      build().then(
        () => ({ code: 0, output: "" }),
        (/** @type {Error} */ error) => ({ code: 1, output: error.message }),
      ),
    ),
  );
  /**
   * Roads take longest, and wait for nothing but the application: until it is built, the rest can wait, too.
   * @param {string} name @param {string} program @param {string[]} args
   */
  const checkWith = (name, program, ...args) =>
    inTurn(async () => {
      await isBuilt;
      return check(name, () => run(program, args, { quiet: true }));
    });
  const isBundled = checkWith("the page tests are bundled", process.execPath, "scripts/page-tests.mjs");
  const checks = [
    checkWith("types", packageProgram("tsc"), "--noEmit"),
    checkWith("style", packageProgram("biome"), "check", "--max-diagnostics=10"),
    checkWith("rooms", process.execPath, "scripts/rooms.mjs"),
  ];
  const inNode = inTurn(async () => {
    // Made once, or each suite of the service would make its own beside all that runs.
    await prepareDatabase();
    await runTests({ name: "unit", projects: ["unit", "together", "service"], atOnce: atOnce.node });
  });
  const inPages = inTurn(async () => {
    await Promise.all([inNode, isBuilt]);
    if (await isBundled)
      await runTests({ name: "page", projects: ["page"], atOnce: atOnce.page, hasBrowser: true });
  });
  // Roads often wait, for a save or for somebody else: other tests use that time.
  const onRoads = inTurn(async () => {
    if (await isBuilt)
      await runTests({ name: "e2e", projects: ["e2e"], atOnce: atOnce.e2e, hasBrowser: true });
  });
  await Promise.all([...checks, inPages, onRoads]);
  for (const runAgain of again) await runAgain();
} catch (error) {
  total.failed++;
  console.log(error instanceof Error ? error.message : error);
}
console.log(`Took ${Math.round((Date.now() - startedAt) / 1000)} s.`);
console.log(`${total.passed} passed, ${total.failed} failed`);
process.exitCode = total.failed === 0 && total.passed > 0 ? 0 : 1;
