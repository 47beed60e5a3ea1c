// Opens the desktop application for development: its pages answer the command line.
import { spawn } from "node:child_process";
import { buildForDevelopment, DEVELOPED_PAGES } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";
import { projectFolder } from "./run.mjs";

await preparePackages();
await buildForDevelopment();
const { preview } = await import("vite");
// Built, since a script would lose its page to each change of the sources.
const pages = await preview({
  configFile: `${projectFolder}vite.config.ts`,
  logLevel: "error",
  build: { outDir: projectFolder + DEVELOPED_PAGES },
});
const application = spawn(
  process.execPath,
  [`${projectFolder}dist/desktop/main.js`, ...process.argv.slice(3)],
  { stdio: "inherit", env: { ...process.env, VELK_DEV_URL: pages.resolvedUrls?.local[0] } },
);
// It says good-bye to its pages, and ends this process, too.
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"]))
  process.on(signal, () => application.kill(signal));
application.on("exit", async (code) => {
  await pages.close();
  process.exit(code ?? 1);
});
