import { access, link, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";

export const PARTIAL_SUFFIX = ".velk-partial";

/** What file systems answer that have no hard links. */
const NO_HARD_LINKS = new Set(["EPERM", "ENOTSUP", "EOPNOTSUPP", "ENOSYS", "EXDEV", "EMLINK"]);

/** Most file systems take no longer names, in bytes. */
const LONGEST_NAME = 255;

/** A hidden name beside the final one, so that both lie on one volume. */
export function partialPathFor(path: string, id: string): string {
  const ending = `.${id.slice(0, 8)}${PARTIAL_SUFFIX}`;
  const letters = [...basename(path)];
  while (Buffer.byteLength(letters.join("")) + 1 + ending.length > LONGEST_NAME) letters.pop();
  return join(dirname(path), `.${letters.join("")}${ending}`);
}

export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

const alreadyExists = () => Object.assign(new Error("EEXIST: file already exists"), { code: "EEXIST" });

async function putInPlace(partial: string, path: string, replace: boolean, linkFile: typeof link) {
  if (replace) return rename(partial, path);
  try {
    // Unlike a rename, a link never replaces a file that appeared meanwhile.
    await linkFile(partial, path);
  } catch (error) {
    if (!NO_HARD_LINKS.has((error as NodeJS.ErrnoException).code ?? "")) throw error;
    if (await exists(path)) throw alreadyExists();
    return rename(partial, path);
  }
  await rm(partial, { force: true }).catch(() => {});
}

/** Gives a finished partial file its final name; answers its size in bytes. A failure removes the partial. */
export async function commitPartial(
  partial: string,
  path: string,
  replace: boolean,
  linkFile: typeof link = link,
): Promise<number> {
  try {
    await putInPlace(partial, path, replace, linkFile);
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {});
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    throw new Error(
      `Refusing to overwrite ${path}: a file with that name appeared while exporting. Export to a new name or remove the file first.`,
    );
  }
  return (await stat(path)).size;
}
