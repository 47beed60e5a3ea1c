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

/** @param {string} project @param {string[]} [options] */
async function runTests(project, options = []) {
  const file = `${results}/${project}.json`;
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
  /** @type {{ numPassedTests: number, numFailedTests: number, numFailedTestSuites: number } | null} */
  let counts = null;
  try {
    counts = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    // No report was written: the run itself broke, which the exit code tells.
  }
  const passed = counts?.numPassedTests ?? 0;
  const failed = Math.max(counts?.numFailedTests ?? 0, code === 0 ? 0 : 1);
  total.passed += passed;
  total.failed += failed;
  console.log(`${failed === 0 ? "✓" : "✗"} ${project} tests: ${passed} passed, ${failed} failed`);
  if (failed > 0) console.log(output.trim());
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
