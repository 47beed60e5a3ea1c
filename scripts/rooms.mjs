// Checks that imports point down the order of the rooms, and that every file has its place in the program.
import { readdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { parseSync } from "vite";
import { roomAliases } from "../vite.shared.mjs";
import { projectFolder } from "./run.mjs";

const CONTRACTS = "packages/integration/src/contracts";
/** The engine, from the bottom up. */
const ENGINE = [CONTRACTS, "web/ground", "web/document", "web/picture", "web/service", "web/canvas"];
const GROUND_FLOOR = [...ENGINE, "web/templates", "web/ui"];
const CAPABILITIES = ["web/export", "web/recorder", "web/cloud", "web/library"];
const EDITOR = [...GROUND_FLOOR, ...CAPABILITIES, "web/ai"];

/** Each room with the rooms it may import, besides itself. @type {Record<string, string[]>} */
export const ROOMS = {
  ...Object.fromEntries(ENGINE.map((room, at) => [room, ENGINE.slice(0, at)])),
  "web/templates": ENGINE,
  "web/ui": ENGINE,
  ...Object.fromEntries(CAPABILITIES.map((room) => [room, GROUND_FLOOR])),
  "web/ai": [...GROUND_FLOOR, ...CAPABILITIES],
  "web/editor": EDITOR,
  "web/orvel": [...ENGINE, "web/ui", "web/cloud", "web/library", "web/ai"],
  "web/app": [...EDITOR, "web/editor", "web/orvel"],
  "src/ground": [],
  src: [CONTRACTS, "src/ground"],
  services: [CONTRACTS],
  "cli/src": [CONTRACTS],
  mcp: [],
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

/** Everything that a file imports, types and lazy imports included. @param {string} file @param {string} text */
function importedNames(file, text) {
  const { module } = parseSync(file, text);
  const names = module.staticImports.map((entry) => entry.moduleRequest.value);
  for (const entry of module.staticExports) {
    for (const part of entry.entries) if (part.moduleRequest) names.push(part.moduleRequest.value);
  }
  for (const { moduleRequest } of module.dynamicImports) {
    names.push(text.slice(moduleRequest.start, moduleRequest.end).replace(/^["'`]|["'`]$/g, ""));
  }
  return new Set(names);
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
  const wrong = [];
  for (const name of importedNames(file, text)) {
    const target = importedFile(file, name.split("?")[0]);
    const targetRoom = target && roomOf(`${target}/`);
    if (target && targetRoom && targetRoom !== room && !ROOMS[room].includes(targetRoom)) {
      wrong.push(`${file} imports ${target}, but ${room} may not use ${targetRoom}.`);
    }
  }
  return wrong;
}

/**
 * The files that a module loads when it is loaded itself; types and lazy imports don't count.
 * @param {string} file @param {string} text
 */
function loadedFiles(file, text) {
  const { module } = parseSync(file, text);
  const names = module.staticImports
    .filter(({ entries }) => entries.length === 0 || entries.some((entry) => !entry.isType))
    .map((entry) => entry.moduleRequest.value);
  for (const { entries } of module.staticExports) {
    for (const part of entries) if (part.moduleRequest && !part.isType) names.push(part.moduleRequest.value);
  }
  return names.flatMap((name) => importedFile(file, name.split("?")[0]) ?? []);
}

/** The file that an import means; none for a picture or a text. @param {string} target @param {Record<string, string>} sources */
const sourceOf = (target, sources) =>
  ["", ".ts", ".tsx", "/index.ts", "/index.tsx"].map((end) => target + end).find((path) => path in sources) ??
  [];

/** Where the programs begin. */
const PROGRAMS = [
  "web/app/main.tsx",
  "web/app/orvel/desktop-page.tsx",
  "src/main/main.ts",
  "src/main/serve.ts",
  "services/main.ts",
  "services/aside/program.ts",
  "cli/src/main.ts",
  "mcp/velk-mcp.ts",
];

/** What serves tests and measurements says so in its name. */
const STANDS_ALONE = /[/.]test(ing)?\b|\.d\.ts$/;

/**
 * One sentence for each file that no program reaches: mostly, its line in a table was forgotten.
 * @param {Record<string, string>} sources texts by path from the project's folder
 * @returns {string[]}
 */
export function findUnlisted(sources, programs = PROGRAMS) {
  const reached = new Set(programs);
  for (const file of reached) {
    const text = sources[file];
    const workers = [...text.matchAll(/new URL\(\s*"([^"]+)",\s*import\.meta\.url/g)].map(([, name]) => name);
    const targets = [...importedNames(file, text), ...workers].map((name) =>
      importedFile(file, name.split("?")[0]),
    );
    for (const source of targets.flatMap((target) => (target ? sourceOf(target, sources) : []))) {
      reached.add(source);
    }
  }
  return Object.keys(sources)
    .filter((file) => roomOf(file) && !reached.has(file) && !STANDS_ALONE.test(file))
    .map((file) => `${file} is part of no program. Is its line in a table missing? README.md names them.`);
}

/**
 * Each set of files of which every one loads every other, by whatever way.
 * @param {Map<string, string[]>} loads
 */
function findKnots(loads) {
  /** @type {string[][]} */
  const knots = [];
  /** For a visited file that may still be in a knot, the first one that is known to load it. @type {Map<string, number>} */
  const reaches = new Map();
  /** @type {Set<string>} */
  const visited = new Set();
  /** @type {string[]} */
  const open = [];
  /** @param {string} file */
  const visit = (file) => {
    const number = visited.size;
    visited.add(file);
    open.push(file);
    reaches.set(file, number);
    for (const target of loads.get(file) ?? []) {
      if (!visited.has(target)) visit(target);
      reaches.set(file, Math.min(reaches.get(file) ?? number, reaches.get(target) ?? number));
    }
    if (reaches.get(file) !== number) return;
    const knot = open.splice(open.indexOf(file));
    for (const member of knot) reaches.delete(member);
    if (knot.length > 1) knots.push(knot);
  };
  for (const file of loads.keys()) if (!visited.has(file)) visit(file);
  return knots;
}

/** So many files of one folder may load each other, where one thing has several sides. */
const MOST_IN_CIRCLE = 3;

/**
 * One sentence for each circle in which files of different folders, or many of one, load each other.
 * @param {Record<string, string>} sources texts by path from the project's folder
 * @returns {string[]}
 */
export function findCircles(sources) {
  /** @type {Map<string, string[]>} */
  const loads = new Map();
  for (const [file, text] of Object.entries(sources)) {
    const targets = loadedFiles(file, text).flatMap((target) => sourceOf(target, sources));
    loads.set(file, targets);
  }
  /** The shortest way from one file to another, both included. @param {string} from @param {string} to */
  const wayBetween = (from, to) => {
    /** @type {Map<string, string | null>} */
    const cameFrom = new Map([[from, null]]);
    for (const file of cameFrom.keys()) {
      if (file === to) break;
      for (const next of loads.get(file) ?? []) if (!cameFrom.has(next)) cameFrom.set(next, file);
    }
    const way = [];
    for (let at = /** @type {string | null} */ (to); at; at = cameFrom.get(at) ?? null) way.unshift(at);
    return way;
  };
  return findKnots(loads).flatMap((knot) => {
    for (const file of knot) {
      const abroad = loads.get(file)?.find((to) => dirname(to) !== dirname(file) && knot.includes(to));
      if (abroad) {
        const circle = [file, ...wayBetween(abroad, file)].join(" loads ");
        return `${circle}: files of different folders load each other in a circle.`;
      }
    }
    if (knot.length <= MOST_IN_CIRCLE) return [];
    return `${knot.join(", ")}: more than ${MOST_IN_CIRCLE} files load each other in a circle.`;
  });
}

/** Folders of one room that need each other, and why none of them can stand below. @type {Record<string, string>} */
const NEIGHBOURS = {
  "services/aside and services/generation": "`aside/works.ts` lists the work that others hand over to it",
  "services/aside and services/orvel": "as above",
  "services/aside and services/pictures": "as above",
  "services/aside and services/projects": "as above",
  "services/auth and services/projects": "an account that is closed takes its projects along",
  "services/auth and services/shares": "and what it has shared",
  "services/db and services/server":
    "a route carries the database, and whoever asks that waits in the server's turns",
  "src/cli-server and src/velk": "`velk/areas.ts` lists all that pages can ask for",
  "src/main and src/velk": "the start opens the first window, and areas answer over its bridge",
  "src/preload and src/velk": "the recorder's windows draw the icons and sizes that its process counts with",
  "web/ai/assistant and web/ai/check":
    "the check is one of the assistant's tools, and tries each mend with the others",
  "web/app/studio and web/app/templates":
    "a project opens with the template that was chosen, and is saved before it becomes one",
  "web/cloud/live and web/cloud/sync":
    "what others change is saved, and what was saved elsewhere is told to others",
  "web/cloud/live and web/cloud/team": "whoever may not edit hears nothing but what others do",
  "web/editor/canvas and web/editor/templates":
    "`features.ts` lists what the canvas shows, templates among it, whose panels draw scenes as it does",
  "web/editor/inspector and web/editor/templates":
    "`sections.tsx` lists the sections; those of templates are made of the others",
  "web/library/account and web/library/assets":
    "a file's actions reach its row in the account, and files come from there",
  "web/orvel/organise and web/orvel/profile": "boards are put in order on the profile that shows them",
  "web/templates/chrome and web/templates/families": "phone screens are set by what their mockup stores",
  "web/templates/chrome and web/templates/scenes":
    "a status bar takes the finish of its device, which shows it",
  "web/templates/draw and web/templates/registry":
    "what draws a family reads its settings, some of which are paths",
  "web/templates/families and web/templates/scenes": "devices are set by what their mockup stores",
};

/** The folder of its room in which a file lies; null for those at the room's top. @param {string} file */
function folderOf(file) {
  const room = roomOf(file);
  const [folder, ...rest] = room ? file.slice(room.length + 1).split("/") : [];
  return room && rest.length > 0 ? `${room}/${folder}` : null;
}

/**
 * One sentence for each pair of folders that import each other, types included, without a reason above, and for each
 * reason that nobody needs any more.
 * @param {Record<string, string>} sources texts by path from the project's folder
 * @returns {string[]}
 */
export function findEntangled(sources, reasons = NEIGHBOURS) {
  /** One import for each way from one folder to another. @type {Map<string, string>} */
  const ways = new Map();
  for (const [file, text] of Object.entries(sources)) {
    const from = folderOf(file);
    if (!from || STANDS_ALONE.test(file)) continue;
    for (const name of importedNames(file, text)) {
      const target = importedFile(file, name.split("?")[0]);
      const [source = ""] = target ? [sourceOf(target, sources)].flat() : [];
      const to = folderOf(source);
      if (to && to !== from && roomOf(source) === roomOf(file))
        ways.set(`${from} ${to}`, `${file} imports ${source}`);
    }
  }
  const pairs = [...ways.keys()]
    .map((way) => way.split(" "))
    .filter(([from, to]) => from < to && ways.has(`${to} ${from}`));
  const names = pairs.map(([one, other]) => `${one} and ${other}`);
  return [
    ...pairs
      .filter((_, at) => !(names[at] in reasons))
      .map(
        ([one, other]) =>
          `${ways.get(`${one} ${other}`)}, and ${ways.get(`${other} ${one}`)}: these folders need each other.`,
      ),
    ...Object.keys(reasons)
      .filter((name) => !names.includes(name))
      .map((name) => `${name} no longer need each other: take their line out of scripts/rooms.mjs.`),
  ];
}

/** @returns {Generator<string>} */
function* sourceFiles(folder = "") {
  for (const name of readdirSync(join(projectFolder, folder))) {
    const path = folder ? `${folder}/${name}` : name;
    if (/^(node_modules|dist|out|\..*)$/.test(name)) continue;
    if (statSync(join(projectFolder, path)).isDirectory()) yield* sourceFiles(path);
    else if (/\.(ts|tsx|sql)$/.test(name) && !/\.test\.tsx?$/.test(name)) yield path;
  }
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const sources = Object.fromEntries(
    // Tables are imported, and import nothing.
    [...sourceFiles()].map((file) => [
      file,
      file.endsWith(".sql") ? "" : readFileSync(join(projectFolder, file), "utf8"),
    ]),
  );
  const wrong = Object.entries(sources).flatMap(([file, text]) => findWrongImports(file, text));
  for (const sentence of [
    ...wrong,
    ...findUnlisted(sources),
    ...findCircles(sources),
    ...findEntangled(sources),
  ]) {
    console.log(sentence);
    process.exitCode = 1;
  }
}
