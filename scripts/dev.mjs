/*
 * Installs the locked packages if needed, then runs Vite with the given arguments and passes on
 * its exit code.
 */
import { preparePackages } from "./prepare.mjs";
import { packageProgram, run } from "./run.mjs";

await preparePackages();
process.exitCode = (await run(packageProgram("vite"), process.argv.slice(2))).code;
