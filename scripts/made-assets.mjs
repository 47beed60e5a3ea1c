import { createHash } from "node:crypto";
import { cpSync, createReadStream, existsSync, readdirSync, readFileSync, renameSync, rmSync } from "node:fs";
import { join, normalize } from "node:path";
import { projectFolder, run } from "./run.mjs";

const SCRIPTS = join(projectFolder, "tools", "assets");
const CACHE = join(projectFolder, "node_modules", ".cache", "assets");

/** @type {Promise<string> | undefined} */
let made;

/** The folder with all that scripts make for the pages: device models, their surroundings and pictures. */
export const prepareAssets = () => (made ??= makeAssets());

async function makeAssets() {
  const hash = createHash("sha256");
  for (const name of readdirSync(SCRIPTS).sort()) hash.update(name).update(readFileSync(join(SCRIPTS, name)));
  const folder = join(CACHE, hash.digest("hex").slice(0, 16));
  if (existsSync(folder)) return folder;
  // Others may make them at the same time: whoever ends first keeps them.
  const own = `${folder}.${process.pid}`;
  const { code, output } = await run(process.execPath, [join(SCRIPTS, "make.mjs"), own], { quiet: true });
  if (code !== 0) throw new Error(`The device models could not be made:\n${output}`);
  if (existsSync(folder)) rmSync(own, { recursive: true });
  else renameSync(own, folder);
  return folder;
}

const PATH = "/devices-lab/";

/**
 * Puts them beside the pages.
 * @returns {import("vite").Plugin}
 */
export const madeAssets = () => ({
  name: "velk-made-assets",
  configureServer(server) {
    server.middlewares.use((request, response, next) => {
      const { pathname } = new URL(request.url ?? "/", "http://localhost");
      if (!pathname.startsWith(PATH)) return next();
      prepareAssets().then((folder) => {
        const file = join(folder, normalize(pathname));
        if (existsSync(file)) createReadStream(file).pipe(response);
        else response.writeHead(404).end();
      }, next);
    });
  },
  async writeBundle({ dir }) {
    cpSync(await prepareAssets(), /** @type {string} */ (dir), { recursive: true });
  },
});
