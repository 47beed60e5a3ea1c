// Makes an empty database ahead of time: that takes seconds, which nobody should wait for at their first sign-up.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { projectFolder, run } from "./run.mjs";

/** Gives the folder of an empty database for the installed library; whoever wants to use one copies it. */
export async function prepareDatabase() {
  const library = `${projectFolder}node_modules/@electric-sql/pglite/`;
  const { version } = JSON.parse(readFileSync(`${library}package.json`, "utf8"));
  const folder = `${projectFolder}dist/database/${version}`;
  if (existsSync(folder)) return folder;
  mkdirSync(`${projectFolder}dist/database`, { recursive: true });
  const making = mkdtempSync(`${projectFolder}dist/database/making-`);
  // In a process of its own: the memory that it takes is never given back.
  const { code, output } = await run(process.execPath, [`${projectFolder}scripts/database.mjs`, making], {
    quiet: true,
  });
  if (code !== 0) throw new Error(`The empty database could not be made:\n${output}`);
  try {
    renameSync(making, folder);
  } catch {
    // Somebody else was faster.
    rmSync(making, { recursive: true });
  }
  return folder;
}

const [, program, making] = process.argv;
if (program && making && import.meta.url === pathToFileURL(program).href) {
  const { PGlite } = await import("@electric-sql/pglite");
  await (await PGlite.create(making)).close();
}
