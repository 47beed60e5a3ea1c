/*
 * Prepares and builds the desktop application, runs it with this command's arguments and takes
 * over its exit code, or gives 1 when a step throws.
 */
import { build } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";
import { projectFolder, run } from "./run.mjs";

try {
  await preparePackages();
  await build();
  const { code } = await run(process.execPath, [
    `${projectFolder}dist/desktop/main.js`,
    ...process.argv.slice(2),
  ]);
  process.exitCode = code;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
