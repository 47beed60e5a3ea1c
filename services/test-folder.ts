// Apart from the rest, since roads only need this: they would each load the whole service for it.
import { cpSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { prepareDatabase } from "../scripts/database.mjs";

export const newFolder = () => mkdtempSync(join(tmpdir(), "velk-service-"));

/** A folder that holds an empty database already, since making one takes seconds. */
export async function makeDataFolder(): Promise<string> {
  const folder = newFolder();
  cpSync(await prepareDatabase(), join(folder, "database"), { recursive: true });
  return folder;
}
