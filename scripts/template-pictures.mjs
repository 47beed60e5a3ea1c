// Draws the pictures by which people choose a template, with photos in its slots. Run it when templates were added, with
// the keys of those that look different now, or with --all.
import { mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { createServer } from "vite";
import { browserArguments, findChromium } from "./chromium.mjs";
import { projectFolder } from "./run.mjs";

const PICTURES = join(projectFolder, "web/app/public/velk/templates");
const LIST = join(projectFolder, "web/templates/catalogue/pictures.json");
const DRAWING = join(projectFolder, "web/editor/templates/insert/previews.ts");

/** @param {string} key */
const fileOf = (key) => `${key.replace("/", "-")}.webp`;

mkdirSync(PICTURES, { recursive: true });
const asked = process.argv.slice(2);
const server = await createServer({
  configFile: join(projectFolder, "vite.config.ts"),
  // Whoever edits files meanwhile must not reload the page.
  server: { port: 0, host: "127.0.0.1", hmr: false, watch: null },
  logLevel: "error",
});
await server.listen();
const address = server.resolvedUrls?.local[0] ?? "";
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
try {
  const open = async () => {
    const page = await browser.newPage();
    await page.goto(address);
    return page;
  };
  let page = await open();
  /** @type {string[]} */
  const keys = await page.evaluate(async (drawing) => {
    const { CATALOGUE } = await import(/* @vite-ignore */ `/@fs${drawing}`);
    return CATALOGUE.map((/** @type {{ key: string }} */ { key }) => key);
  }, DRAWING);
  const known = new Set(readdirSync(PICTURES));
  for (const name of known) if (!keys.some((key) => fileOf(key) === name)) rmSync(join(PICTURES, name));
  const wanted = keys.filter(
    (key) => asked.includes("--all") || asked.includes(key) || !known.has(fileOf(key)),
  );
  const list = () => {
    const drawn = new Set(readdirSync(PICTURES));
    writeFileSync(
      LIST,
      `${JSON.stringify(
        keys.filter((key) => drawn.has(fileOf(key))),
        null,
        2,
      )}\n`,
    );
  };
  list();
  for (const [at, key] of wanted.entries()) {
    const draw = page.evaluate(
      async ([drawing, key]) => {
        const { catalogueEntry, drawStill } = await import(/* @vite-ignore */ `/@fs${drawing}`);
        const blob = await drawStill(catalogueEntry(key));
        return [...new Uint8Array(await blob.arrayBuffer())];
      },
      [DRAWING, key],
    );
    try {
      writeFileSync(join(PICTURES, fileOf(key)), Uint8Array.from(await draw));
      list();
      console.log(`${at + 1} of ${wanted.length}: ${key}`);
    } catch (error) {
      console.error(`${key}: ${error}`);
      await page.close();
      page = await open();
    }
  }
} finally {
  await browser.close();
  await server.close();
}
