// Measures where the texts of the type reels stand. Run it when words, fonts or sizes of a reel have changed.
import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { createServer } from "vite";
import { browserArguments, findChromium } from "./chromium.mjs";
import { projectFolder } from "./run.mjs";

const REELS = join(projectFolder, "web/templates/reels");

/**
 * Port 0 takes any free port, so the address is known only after listening and is read from
 * `resolvedUrls`.
 */
const server = await createServer({
  configFile: join(projectFolder, "vite.config.ts"),
  server: { port: 0, host: "127.0.0.1", hmr: false, watch: null },
  logLevel: "error",
});
await server.listen();
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
try {
  const page = await browser.newPage();
  await page.goto(server.resolvedUrls?.local[0] ?? "");
  const places = await page.evaluate(async (module) => {
    const { measurePlaces } = await import(/* @vite-ignore */ `/@fs${module}`);
    return measurePlaces();
  }, `${REELS}/measure-places.testing.ts`);
  const file = join(REELS, "places.json");
  writeFileSync(file, JSON.stringify(places));
  // `JSON.stringify` writes a single line, which Biome lays out in place; a failing Biome throws
  // here, after the file was written.
  execFileSync(join(projectFolder, "node_modules/.bin/biome"), ["format", "--write", file]);
} finally {
  // Runs after a failed measurement, too: an open browser or server would keep this process from
  // ending.
  await browser.close();
  await server.close();
}
