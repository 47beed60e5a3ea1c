// Makes one file that installs Velk for whoever runs it, and the feed that tells installed ones of it: `npm run release`.

import { spawn } from "node:child_process";
import { createPrivateKey, createPublicKey, sign } from "node:crypto";
import { once } from "node:events";
import {
  chmodSync,
  copyFileSync,
  cpSync,
  createWriteStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { pathToFileURL } from "node:url";
import { build } from "./build.mjs";
import { preparePackages } from "./prepare.mjs";
import { projectFolder } from "./run.mjs";

/** @param {string} path @returns {any} */
const readJson = (path) => JSON.parse(readFileSync(join(projectFolder, path), "utf8"));

/** @param {string} folder @returns {string[]} */
const filesIn = (folder) =>
  readdirSync(join(projectFolder, folder), { withFileTypes: true }).flatMap((entry) =>
    entry.isDirectory() ? filesIn(`${folder}/${entry.name}`) : `${folder}/${entry.name}`,
  );

/** The packages that the built programs name, and all that these need. */
function neededPackages() {
  const programs = filesIn("dist/desktop").map((file) => readFileSync(join(projectFolder, file), "utf8"));
  /** @type {Set<string>} */
  const needed = new Set();
  /** @param {string} name */
  const add = (name) => {
    // Some bring a part for each system, of which only this one's is here.
    if (needed.has(name) || !existsSync(join(projectFolder, "node_modules", name))) return;
    needed.add(name);
    const { dependencies, optionalDependencies } = readJson(`node_modules/${name}/package.json`);
    for (const other of Object.keys({ ...dependencies, ...optionalDependencies })) add(other);
  };
  for (const name of Object.keys(readJson("package.json").dependencies)) {
    const named = new RegExp(`["'\`]${name}["'\`/]`);
    if (programs.some((text) => named.test(text))) add(name);
  }
  return [...needed];
}

/** Nobody runs these in an installed Velk. */
const SPARE = new RegExp(
  [
    "^node_modules/.*\\.(map|[cm]?ts|md)$",
    "^tools/(stand-in-agents|.*\\.m?js$)",
    // Networks come with programs for other systems, with siblings, and with pages that show them.
    `^node_modules/onnxruntime-node/(bin/napi-v\\d+/(?!${process.platform}(/${process.arch}(/|$)|$))|script/)`,
    "^node_modules/@upscalerjs/esrgan-thick/models/(?!x4(/|$))",
    "^node_modules/@mediapipe/selfie_segmentation/(?!selfie_segmentation\\.tflite$|package\\.json$)",
  ].join("|"),
);

/** Lays everything that runs without the sources into an empty folder. @param {string} folder */
function gather(folder) {
  const parts = [
    "dist/desktop",
    "dist/web",
    "dist/database",
    // The service's own pictures.
    "tools",
    ...neededPackages().map((name) => `node_modules/${name}`),
  ];
  for (const part of parts) {
    cpSync(join(projectFolder, part), join(folder, part), {
      recursive: true,
      dereference: true,
      filter: (source) => !SPARE.test(source.slice(projectFolder.length)),
    });
  }
  const { version } = readJson("package.json");
  writeFileSync(join(folder, "package.json"), JSON.stringify({ name: "velk", version, type: "module" }));
  copyFileSync(process.execPath, join(folder, "node"));
  copyFileSync(join(projectFolder, "web/app/icon.svg"), join(folder, "icon.svg"));
  copyFileSync(join(projectFolder, "scripts/release/velk.sh"), join(folder, "velk"));
  for (const program of ["node", "velk"]) chmodSync(join(folder, program), 0o755);
}

const isStaging = process.env.VITE_DESKTOP_CHANNEL === "staging";
const NAME = isStaging ? "Velk Staging" : "Velk";
const ID = isStaging ? "velk-staging" : "velk";
const FEED = isStaging ? "desktop-staging" : "desktop";

/**
 * The script that installs what follows it from the line on, or the folder in which it lies.
 * @param {string} version @param {number | ""} line
 */
const installer = (version, line) =>
  [
    "#!/bin/sh",
    // Signed with all the rest, this line tells what the file is.
    `# ${NAME} ${version} for ${process.platform}-${process.arch}`,
    `name='${NAME}' id=${ID} version=${version} lines=${line}`,
    readFileSync(join(projectFolder, "scripts/release/install.sh"), "utf8"),
  ].join("\n");

/**
 * Packs a gathered folder behind the script that installs it.
 * @param {string} folder @param {string} version @param {string} file
 */
export async function packRelease(folder, version, file) {
  writeFileSync(join(folder, "install"), installer(version, ""));
  const making = `${file}.making`;
  writeFileSync(making, installer(version, installer(version, 0).split("\n").length));
  const tar = spawn("tar", ["-C", folder, "-cz", "."], { stdio: ["ignore", "pipe", "inherit"] });
  const ended = once(tar, "close");
  await pipeline(tar.stdout, createWriteStream(making, { flags: "a" }));
  if ((await ended)[0] !== 0) throw new Error("tar could not pack the release.");
  renameSync(making, file);
}

/**
 * Writes the feed that lies beside a release.
 * @param {string} file @param {string} version @param {import("node:crypto").KeyObject} key
 */
export function tellOfRelease(file, version, key) {
  const bytes = readFileSync(file);
  const feed = {
    version,
    name: `${NAME} ${version}`,
    url: basename(file),
    size: bytes.length,
    signature: sign(null, bytes, key).toString("base64"),
  };
  // Readers find the old feed or the new one.
  const path = join(file, "..", "RELEASES.json");
  writeFileSync(`${path}.making`, JSON.stringify(feed));
  renameSync(`${path}.making`, path);
}

/** The key that signs releases, whose public half goes into the build. */
function readKey() {
  const { VELK_RELEASE_KEY: file, VITE_RELEASES_URL: address } = process.env;
  if (!file && !address) return null;
  if (!file || !address) {
    throw new Error("For updates, VELK_RELEASE_KEY and VITE_RELEASES_URL have to be set together.");
  }
  const key = createPrivateKey(readFileSync(file));
  const publicHalf = createPublicKey(key).export({ type: "spki", format: "der" });
  process.env.VITE_RELEASE_KEY = publicHalf.toString("base64");
  return key;
}

/** Whether this Node runs without libraries that others may not have, as those of some systems don't. */
const isNodeWhole = () =>
  Object.entries(process.config.variables).every(
    ([name, value]) => !name.startsWith("node_shared") || String(value) !== "true",
  );

async function release() {
  if (process.platform !== "linux") throw new Error("Releases are made on Linux, for Linux.");
  if (!isNodeWhole()) throw new Error("A release takes its Node along: use one from nodejs.org.");
  const { version } = readJson("package.json");
  if (!/^\d+\.\d+\.\d+$/.test(version)) throw new Error(`"${version}" in package.json isn't like 1.2.3.`);
  const key = readKey();
  await preparePackages();
  await build();
  console.log("Packing …");
  const releases = join(projectFolder, "dist/releases", FEED, process.platform, process.arch);
  mkdirSync(releases, { recursive: true });
  const folder = mkdtempSync(join(projectFolder, "dist/releases/gathering-"));
  const file = join(releases, `${ID}-${version}-${process.platform}-${process.arch}.sh`);
  try {
    gather(folder);
    await packRelease(folder, version, file);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
  if (key) tellOfRelease(file, version, key);
  console.log(`${file} (${Math.round(statSync(file).size / 1e6)} MB) installs ${NAME} ${version}.`);
  console.log(
    key
      ? `Once dist/releases stands at ${process.env.VITE_RELEASES_URL}, installed ones learn of it.`
      : "It doesn't update itself: see the README.",
  );
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  try {
    await release();
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
}
