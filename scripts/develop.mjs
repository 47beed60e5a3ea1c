// Opens the desktop application for development: its pages show each change at once, and the command line drives it.
import { spawn } from "node:child_process";
import { buildDesktop } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";
import { projectFolder } from "./run.mjs";

await preparePackages();
await buildDesktop();
const { createServer } = await import("vite");
const pages = await createServer({ configFile: `${projectFolder}vite.config.ts`, logLevel: "warn" });
await pages.listen();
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
