import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { prepareDatabase } from "./database.mjs";
import { prepareAssets } from "./made-assets.mjs";
import { preparePackages } from "./prepare.mjs";
import { packageProgram, projectFolder, run } from "./run.mjs";

const SOURCES = [
  "web",
  "packages",
  "src",
  "cli",
  "services",
  "mcp",
  "tools",
  "package.json",
  "package-lock.json",
  "vite.config.ts",
  "vite.desktop.config.ts",
  "vite.shared.mjs",
];
const STAMP = join(projectFolder, "dist", ".sources");

/** One text that changes when any source file does; tests don't end up in the build and don't count. */
function describeSources() {
  const hash = createHash("sha256");
  /** @param {string} path */
  const add = (path) => {
    const full = join(projectFolder, path);
    if (!existsSync(full)) return;
    const stats = statSync(full);
    if (stats.isDirectory()) {
      for (const name of readdirSync(full).sort()) add(`${path}/${name}`);
    } else if (!/\.test\.tsx?$/.test(path)) {
      hash.update(`${path} ${stats.size} ${stats.mtimeMs}\n`);
    }
  };
  for (const source of SOURCES) add(source);
  // The pages hold these settings.
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith("VITE_"));
  hash.update(JSON.stringify(settings.sort()));
  return hash.digest("hex");
}

/** @param {string} sources */
const isBuilt = (sources) => existsSync(STAMP) && readFileSync(STAMP, "utf8") === sources;

const PAGES = ["build", "--logLevel", "warn"];
const DESKTOP = [...PAGES, "--config", "vite.desktop.config.ts"];

/** Pages that the command line can drive, from the project's folder. */
export const DEVELOPED_PAGES = "dist/develop";

/** Builds both for development, unless the last such build is of these very sources. */
export async function buildForDevelopment() {
  const sources = describeSources();
  const stamp = join(projectFolder, DEVELOPED_PAGES, ".sources");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === sources) return;
  console.log("Building …");
  await Promise.all([prepareDatabase(), prepareAssets()]);
  const mode = ["--mode", "development", "--outDir", join(projectFolder, DEVELOPED_PAGES)];
  const results = await Promise.all([
    run(packageProgram("vite"), [...PAGES, ...mode], { quiet: true, env: { NODE_ENV: "development" } }),
    ...(isBuilt(sources)
      ? []
      : [run(packageProgram("vite"), DESKTOP, { quiet: true, env: { NODE_ENV: "production" } })]),
  ]);
  for (const { code, output } of results) if (code !== 0) throw new Error(`The build failed:\n${output}`);
  writeFileSync(stamp, sources);
}

/** Builds the pages and the desktop process unless the last build is of these very sources. */
export async function build() {
  const sources = describeSources();
  if (isBuilt(sources)) return;
  console.log("Building …");
  const { code, output } = await run("git", ["show", "--no-patch", "--format=%H %cI", "HEAD"], {
    quiet: true,
  });
  // The commit's own time: files are named by their content, and every machine has to name them alike.
  const [sha, time] = code === 0 ? output.trim().split(" ") : ["unknown", new Date().toISOString()];
  const env = { NODE_ENV: "production", VITE_BUILD_COMMIT: sha, VITE_BUILD_TIME: time };
  const [, , ...results] = await Promise.all([
    prepareDatabase(),
    prepareAssets(),
    ...[PAGES, DESKTOP].map((args) => run(packageProgram("vite"), args, { quiet: true, env })),
  ]);
  for (const { code, output } of results) {
    if (code !== 0) throw new Error(`The build failed:\n${output}`);
  }
  const web = join(projectFolder, "dist", "web");
  // Pages that are open ask for this file to learn of a newer build.
  writeFileSync(join(web, "version.json"), JSON.stringify({ sha, time }));
  // What they may still load, to be fetched while there is a connection: programs first.
  /** @param {string} folder */
  const filesIn = (folder) => readdirSync(join(web, folder)).map((name) => `/${folder}/${name}`);
  const programs = filesIn("assets").filter((name) => name.endsWith(".js"));
  const later = [...programs, ...filesIn("devices-lab"), ...filesIn("velk/templates")];
  writeFileSync(join(web, "later.json"), JSON.stringify(later));
  writeFileSync(STAMP, sources);
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  await preparePackages();
  await build();
}
