// Fetches what a checkout lacks. Imports no package, since none may be there yet.
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { projectFolder, run } from "./run.mjs";

const PACKAGES_STAMP = join(projectFolder, "node_modules", ".velk-lock");

/** Installs the packages of the lock file unless just these are installed. */
export async function preparePackages() {
  const wanted = createHash("sha256")
    .update(readFileSync(join(projectFolder, "package-lock.json")))
    .digest("hex");
  if (existsSync(PACKAGES_STAMP) && readFileSync(PACKAGES_STAMP, "utf8") === wanted) return;
  console.log("Fetching the packages …");
  const { code, output } = await run("npm", ["ci", "--no-audit", "--no-fund"], { quiet: true });
  if (code !== 0) {
    throw new Error(`The packages could not be fetched: ${output.trim().split("\n").slice(-5).join("\n")}`);
  }
  writeFileSync(PACKAGES_STAMP, wanted);
}

const DEBIAN_PACKAGES = [
  "chromium",
  "ffmpeg",
  "libheif-examples",
  // Somebody who speaks, and somebody who listens.
  "espeak-ng",
  "pocketsphinx",
  "xvfb",
  "fonts-noto-core",
  "fonts-noto-cjk",
  "fonts-noto-color-emoji",
];

/** Programs that the tests need besides Node: installed on Debian as root, else named in one sentence. */
export async function prepareTestPrograms() {
  const missing = [];
  if (!findChromium()) missing.push("Chromium");
  for (const program of ["ffmpeg", "heif-enc", "espeak-ng", "pocketsphinx_continuous"]) {
    if ((await run(program, ["-version"], { quiet: true })).code === 127) missing.push(program);
  }
  if (missing.length === 0) return;
  if (process.getuid?.() === 0 && existsSync("/etc/debian_version")) {
    console.log(`Installing ${DEBIAN_PACKAGES.join(" ")} …`);
    const env = { DEBIAN_FRONTEND: "noninteractive" };
    await run("apt-get", ["update", "-qq"], { quiet: true, env });
    const { code, output } = await run("apt-get", ["install", "-y", "-qq", ...DEBIAN_PACKAGES], {
      quiet: true,
      env,
    });
    if (code === 0) return;
    throw new Error(output.trim().split("\n").slice(-5).join("\n"));
  }
  throw new Error(
    `The tests need ${missing.join(", ")}: install them with your system's package manager` +
      " (on Debian: apt install chromium ffmpeg libheif-examples espeak-ng pocketsphinx), or name a Chromium in VELK_CHROMIUM.",
  );
}
