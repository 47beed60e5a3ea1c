// Everything that must hold, side by side where it can, with one last line that counts it.
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { build } from "./build.mjs";
import { prepareDatabase } from "./database.mjs";
import { preparePackages, prepareTestPrograms } from "./prepare.mjs";
import { packageProgram, projectFolder, run } from "./run.mjs";

const results = `${projectFolder}out/test-results`;
const total = { passed: 0, failed: 0 };
const startedAt = Date.now();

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
 * @param {string} project
 * @param {string[]} options
 */
async function vitest(project, options) {
  const file = `${results}/${project}.json`;
  rmSync(file, { force: true });
  const { code, output } = await run(
    packageProgram("vitest"),
    [
      "run",
      "--project",
      project,
      "--reporter=default",
      "--reporter=json",
      `--outputFile.json=${file}`,
      ...options,
    ],
    { quiet: true, env: { VELK_CACHE: `${projectFolder}node_modules/.cache/${project}` } },
  );
  /** @type {{ numPassedTests: number, numFailedTests: number, testResults: { name: string, status: string }[] } | null} */
  let report = null;
  try {
    report = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    // No report was written: the run itself broke, which the exit code tells.
  }
  return {
    output: output.trim(),
    passed: report?.numPassedTests ?? 0,
    failed: Math.max(report?.numFailedTests ?? 0, code === 0 ? 0 : 1),
    failedFiles: report?.testResults.flatMap(({ name, status }) => (status === "failed" ? name : [])) ?? [],
  };
}

/** More files than these don't fail by chance. */
const MAX_REPEATED = 3;

/** @param {string} project @param {string[]} [options] */
async function runTests(project, options = []) {
  const first = await vitest(project, options);
  let { passed, failed } = first;
  if (failed > 0) console.log(first.output);
  // What drives a browser can miss a moment on a machine that does too much at once: alone it must hold. The
  // failure stands above all the same, for somebody to find its cause.
  const files = first.failedFiles;
  if (project !== "unit" && files.length > 0 && files.length <= MAX_REPEATED) {
    const second = await vitest(project, ["--no-file-parallelism", ...files]);
    console.log(
      second.failed > 0 ? second.output : `! held when run again alone, find out why: ${files.join(", ")}`,
    );
    passed += Math.max(0, failed - second.failed);
    failed = second.failed;
  }
  total.passed += passed;
  total.failed += failed;
  console.log(`${failed === 0 ? "✓" : "✗"} ${project} tests: ${passed} passed, ${failed} failed`);
}

try {
  await preparePackages();
  await prepareTestPrograms();
  // Made once, or each suite of the service would make its own beside all that runs.
  await prepareDatabase();
  rmSync(results, { recursive: true, force: true });
  mkdirSync(results, { recursive: true });
  const [isBuilt] = await Promise.all([
    check("the application builds", () =>
      build().then(
        () => ({ code: 0, output: "" }),
        (/** @type {Error} */ error) => ({ code: 1, output: error.message }),
      ),
    ),
    check("types", () => run(packageProgram("tsc"), ["--noEmit"], { quiet: true })),
    check("style", () => run(packageProgram("biome"), ["check", "--reporter=summary"], { quiet: true })),
    check("rooms", () => run(process.execPath, ["scripts/rooms.mjs"], { quiet: true })),
    runTests("unit"),
  ]);
  // Pages draw without a graphics card here: more of them at once would only wait for each other.
  await runTests("page", ["--maxWorkers=4"]);
  if (isBuilt) await runTests("e2e", ["--maxWorkers=2"]);
} catch (error) {
  total.failed++;
  console.log(error instanceof Error ? error.message : error);
}
console.log(`Took ${Math.round((Date.now() - startedAt) / 1000)} s.`);
console.log(`${total.passed} passed, ${total.failed} failed`);
process.exitCode = total.failed === 0 && total.passed > 0 ? 0 : 1;
