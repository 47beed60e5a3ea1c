import { randomUUID } from "node:crypto";
import { chmod, rm, writeFile } from "node:fs/promises";
import { commitPartial, partialPathFor } from "../file-writes/atomic-write";

const OWNER_ONLY = 0o600;

/** Nobody finds half a file, and nobody else can read the text unless `mode` says so. */
export async function replaceFile(path: string, text: string, mode = OWNER_ONLY): Promise<void> {
  const partial = partialPathFor(path, randomUUID());
  try {
    await writeFile(partial, text, { mode: OWNER_ONLY });
    if (mode !== OWNER_ONLY) await chmod(partial, mode);
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {});
    throw error;
  }
  await commitPartial(partial, path, true);
}
