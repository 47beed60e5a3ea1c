// Checks that imports point down the order of the rooms.
import { readdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { parseSync } from "vite";
import { roomAliases } from "../vite.shared.mjs";
import { projectFolder } from "./run.mjs";

const CAPABILITIES = ["web/export", "web/recorder", "web/ai", "web/cloud"];
const BELOW_CAPABILITIES = [
  "packages/integration/src/contracts",
  "web/engine",
  "web/templates",
  "web/mockups",
  "web/ui",
];

/** Each room with the rooms it may import, besides itself. @type {Record<string, string[]>} */
export const ROOMS = {
  "packages/integration/src/contracts": [],
  "web/engine": ["packages/integration/src/contracts"],
  "web/templates": ["packages/integration/src/contracts", "web/engine"],
  "web/mockups": ["packages/integration/src/contracts", "web/engine"],
  "web/ui": ["packages/integration/src/contracts", "web/engine"],
  "web/export": BELOW_CAPABILITIES,
  "web/recorder": BELOW_CAPABILITIES,
  "web/ai": BELOW_CAPABILITIES,
  "web/cloud": BELOW_CAPABILITIES,
  "web/editor": [...BELOW_CAPABILITIES, ...CAPABILITIES],
  "web/app": [...BELOW_CAPABILITIES, ...CAPABILITIES, "web/editor"],
  "web/orvel": ["packages/integration/src/contracts", "web/engine", "web/ui"],
  "src/ground": [],
  src: ["packages/integration/src/contracts", "src/ground"],
  services: ["packages/integration/src/contracts"],
  "cli/src": ["packages/integration/src/contracts"],
};

/** @param {string} file */
const roomOf = (file) => Object.keys(ROOMS).find((room) => file.startsWith(`${room}/`));

/** The project's file that an import names, or null for a package. @param {string} file @param {string} name */
function importedFile(file, name) {
  if (name.startsWith(".")) return relative(projectFolder, resolve(projectFolder, dirname(file), name));
  const [alias, ...rest] = name.split("/");
  const folder = /** @type {Record<string, string>} */ (roomAliases)[alias];
  return folder ? relative(projectFolder, join(folder, ...rest)) : null;
}

/**
 * One sentence for each import that points up or sideways.
 * @param {string} file path from the project's folder
 * @param {string} text
 * @returns {string[]}
 */
export function findWrongImports(file, text) {
  const room = roomOf(file);
  if (!room) return [];
  const { module } = parseSync(file, text);
  const names = module.staticImports.map((entry) => entry.moduleRequest.value);
  for (const entry of module.staticExports) {
    for (const part of entry.entries) if (part.moduleRequest) names.push(part.moduleRequest.value);
  }
  for (const { moduleRequest } of module.dynamicImports) {
    names.push(text.slice(moduleRequest.start, moduleRequest.end).replace(/^["'`]|["'`]$/g, ""));
  }
  const wrong = [];
  for (const name of new Set(names)) {
    const target = importedFile(file, name.split("?")[0]);
    const targetRoom = target && roomOf(`${target}/`);
    if (target && targetRoom && targetRoom !== room && !ROOMS[room].includes(targetRoom)) {
      wrong.push(`${file} imports ${target}, but ${room} may not use ${targetRoom}.`);
    }
  }
  return wrong;
}

/** @returns {Generator<string>} */
function* sourceFiles(folder = "") {
  for (const name of readdirSync(join(projectFolder, folder))) {
    const path = folder ? `${folder}/${name}` : name;
    if (/^(node_modules|dist|out|\..*)$/.test(name)) continue;
    if (statSync(join(projectFolder, path)).isDirectory()) yield* sourceFiles(path);
    else if (/\.(ts|tsx)$/.test(name) && !/\.test\.tsx?$/.test(name)) yield path;
  }
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const wrong = [...sourceFiles()].flatMap((file) =>
    findWrongImports(file, readFileSync(join(projectFolder, file), "utf8")),
  );
  for (const sentence of wrong) console.log(sentence);
  process.exitCode = wrong.length === 0 ? 0 : 1;
}
