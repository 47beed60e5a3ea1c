// Opens the desktop application for development: its pages show each change at once, and the command line drives it.
import { buildDesktop } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";
import { projectFolder, run } from "./run.mjs";

await preparePackages();
await buildDesktop();
const { createServer } = await import("vite");
const pages = await createServer({ configFile: `${projectFolder}vite.config.ts`, logLevel: "warn" });
await pages.listen();
const address = pages.resolvedUrls?.local[0] ?? "";
const { code } = await run(
  process.execPath,
  [`${projectFolder}dist/desktop/main.js`, ...process.argv.slice(3)],
  {
    env: { VELK_DEV_URL: address },
  },
);
await pages.close();
process.exit(code);
