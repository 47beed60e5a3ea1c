// Makes an empty database ahead of time: that takes seconds, which nobody should wait for at their first sign-up.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { projectFolder, run } from "./run.mjs";

/**
 * Fills a folder unless it is there. Whoever comes upon it finds everything in it, also when several programs begin at
 * once.
 * @param {string} folder
 * @param {(making: string) => Promise<void>} fill
 */
export async function fillOnce(folder, fill) {
  if (existsSync(folder)) return folder;
  mkdirSync(dirname(folder), { recursive: true });
  const making = mkdtempSync(`${dirname(folder)}/making-`);
  try {
    await fill(making);
    renameSync(making, folder);
  } catch (error) {
    rmSync(making, { recursive: true });
    // Else somebody was faster.
    if (!existsSync(folder)) throw error;
  }
  return folder;
}

/** @type {Promise<string> | undefined} */
let prepared;

/** Gives the folder of an empty database for the installed library; whoever wants to use one copies it. */
export const prepareDatabase = () => (prepared ??= prepare());

async function prepare() {
  const library = `${projectFolder}node_modules/@electric-sql/pglite/`;
  const { version } = JSON.parse(readFileSync(`${library}package.json`, "utf8"));
  return fillOnce(`${projectFolder}dist/database/${version}`, async (making) => {
    // In a process of its own: the memory that it takes is never given back.
    const program = `${projectFolder}scripts/database.mjs`;
    const { code, output } = await run(process.execPath, [program, making], { quiet: true });
    if (code !== 0) throw new Error(`The empty database could not be made:\n${output}`);
  });
}

const [, program, making] = process.argv;
if (program && making && import.meta.url === pathToFileURL(program).href) {
  const { PGlite } = await import("@electric-sql/pglite");
  await (await PGlite.create(making)).close();
}
