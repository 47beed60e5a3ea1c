// Draws the pictures by which people choose a template, with photos in its slots. Run it when templates were added, with
// the keys of those that look different now, or with --all.
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { createServer } from "vite";
import { browserArguments, findChromium } from "./chromium.mjs";
import { packageProgram, projectFolder, run } from "./run.mjs";

const PICTURES = join(projectFolder, "web/app/public/velk/templates");
const LISTING = join(projectFolder, "web/templates/catalogue/listing.json");
const DRAWING = join(projectFolder, "web/templates/catalogue/previews.ts");

/** @typedef {{ templates: { key: string, edition?: number }[] }} Shelf */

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
// Port 0 lets the system choose a free port, so the address is known only after this.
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
  /** @type {{ shelves: Shelf[], edition: number }} */
  const { shelves, edition } = await page.evaluate(async (drawing) => {
    const { describeShelves, EDITION } = await import(/* @vite-ignore */ `/@fs${drawing}`);
    return { shelves: describeShelves(), edition: EDITION };
  }, DRAWING);
  const keys = shelves.flatMap(({ templates }) => templates.map(({ key }) => key));
  const known = new Set(readdirSync(PICTURES));
  // Pictures of templates that no longer exist go first, so that the folder holds only names that
  // a present key gives.
  for (const name of known) if (!keys.some((key) => fileOf(key) === name)) rmSync(join(PICTURES, name));
  // Drawn are all with --all, otherwise those asked for and those without a picture. A key that no
  // shelf has is passed over silently.
  const wanted = keys.filter(
    (key) => asked.includes("--all") || asked.includes(key) || !known.has(fileOf(key)),
  );
  /** @type {Shelf[]} */
  const before = JSON.parse(readFileSync(LISTING, "utf8"));
  // Read before list first overwrites the listing; a line without an edition counts as edition 1.
  const editions = new Map(
    before.flatMap(({ templates }) => templates.map(({ key, edition = 1 }) => [key, edition])),
  );
  // Lists only templates whose picture lies in the folder. Called after each drawing, it keeps the
  // listing in step with the pictures even when a run is broken off.
  const list = () => {
    const drawn = new Set(readdirSync(PICTURES));
    const listed = shelves.map(({ templates, ...shelf }) => {
      const pictured = templates.filter(({ key }) => drawn.has(fileOf(key)));
      const lines = pictured.map((template) => {
        // A listed template keeps its edition, and a new one gets the current one. With edition at
        // 3, a new key is written with 3, while an old line without a number stays without.
        const came = editions.get(template.key) ?? edition;
        return `      ${JSON.stringify({ ...template, ...(came > 1 && { edition: came }) })}`;
      });
      return `  {
${Object.entries(shelf)
  .map(([name, value]) => `    "${name}": ${JSON.stringify(value)},\n`)
  .join("")}    "templates": [\n${lines.join(",\n")}\n    ]\n  }`;
    });
    writeFileSync(LISTING, `[\n${listed.join(",\n")}\n]\n`);
  };
  list();
  for (const [at, key] of wanted.entries()) {
    const draw = page.evaluate(
      async ([drawing, key]) => {
        const { catalogueEntry, drawStill } = await import(/* @vite-ignore */ `/@fs${drawing}`);
        const blob = await drawStill(catalogueEntry(key));
        // Results leave the page serialised, which a Blob doesn't survive: its bytes travel as
        // plain numbers and become a Uint8Array again outside.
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
      // One failure doesn't end the run: the next key gets a fresh page, whatever state this one
      // was left in.
      await page.close();
      page = await open();
    }
  }
} finally {
  await browser.close();
  await server.close();
}
await run(packageProgram("biome"), ["format", "--write", LISTING], { quiet: true });
