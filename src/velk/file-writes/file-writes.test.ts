/*
 * Runs grants, writes, commits and clean-up against real files in a temporary folder, with fake
 * pages as owners. Most cases follow one path: grant, open, write, close, then compare the
 * folder's whole listing, so that a forgotten partial file fails the test too. The last cases call
 * the commit and naming functions directly.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { type ProcessGone, signalSource } from "../../ground";
import { until } from "../../ground/testing";
import { commitPartial } from "./atomic-write";
import { freeNameIn } from "./export-save";
import { FileWrites } from "./file-writes";
import { UnfinishedFiles } from "./unfinished-files";
import { fileWriteGranted, grantFileWrite } from "./write-grants";

let folder: string;
let path: string;
/**
 * Never reset: writes are matched to their page by id, so two pages must not share one.
 */
let lastId = 0;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "velk-writes-"));
  path = join(folder, "clip.mp4");
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Only `reload` can be fired from a test; it signals a new document while `gone` stays false.
 */
function page() {
  const newDocument = signalSource();
  const gone = signalSource();
  return {
    id: ++lastId,
    gone: false,
    onGone: gone.on,
    onNewDocument: newDocument.on,
    onMoved: signalSource<string>().on,
    onProcessGone: signalSource<ProcessGone>().on,
    reload: newDocument.tell,
  };
}
const bytes = (text: string) => new TextEncoder().encode(text);
const read = () => readFileSync(path, "utf8");

it("replaces only what the person chose, once, and only when the new file is whole", async () => {
  const writes = new FileWrites();
  const [tab, other] = [page(), page()];
  writeFileSync(path, "old");
  const refused = `Refusing to overwrite ${path}: replacing an existing file needs a native save dialog.`;
  await expect(writes.open(tab, path, { atomic: true })).rejects.toThrow(refused);
  await expect(writes.open(tab, path)).rejects.toThrow(refused);
  grantFileWrite(tab, path, "create");
  // An exclusive open passes on the file system's own error, whereas the atomic one below is
  // refused by a check made before its partial file is created.
  await expect(writes.open(tab, path, { exclusive: true })).rejects.toThrow("EEXIST");
  await expect(writes.open(tab, path, { atomic: true })).rejects.toThrow(refused);
  grantFileWrite(tab, path, "replace");
  await expect(writes.open(other, path, { atomic: true })).rejects.toThrow(refused);
  const { id } = await writes.open(tab, path, { atomic: true });
  await writes.write(tab, id, bytes("new"), 0);
  await expect(writes.write(other, id, bytes("bad"), 0)).rejects.toThrow(`No open file for write id ${id}`);
  // The new bytes are still in the partial file; the old film stays readable until close renames
  // over it.
  expect(read()).toBe("old");
  expect(await writes.close(tab, id)).toEqual({ size: 3 });
  // The first close forgets the id, so a second one finds nothing and doesn't fail.
  expect(await writes.close(tab, id)).toBeUndefined();
  expect([read(), readdirSync(folder)]).toEqual(["new", ["clip.mp4"]]);
  // Opening for replacement lowered the grant to "create", which doesn't cover the file that is
  // now there.
  await expect(writes.open(tab, path, { atomic: true })).rejects.toThrow(refused);
});

it("makes new files only where the person allowed it, one export at a time", async () => {
  const writes = new FileWrites();
  const [tab, other] = [page(), page()];
  await expect(writes.open(tab, path)).rejects.toThrow(`Refusing to create ${path}`);
  await expect(writes.open(tab, path, { atomic: true, exclusive: true })).rejects.toThrow(
    "Refusing to create",
  );
  for (const view of [tab, other]) grantFileWrite(view, path, "create");
  const { id } = await writes.open(tab, path, { atomic: true });
  // Both tabs hold a grant; it is the path, still busy with the first write, that stops the
  // second.
  await expect(writes.open(other, path, { atomic: true })).rejects.toThrow("Another export is writing");
  await writes.abort(tab, id);
  await writes.close(other, (await writes.open(other, path, { atomic: true })).id);
  expect(readdirSync(folder)).toEqual(["clip.mp4"]);
});

it("writes files with the longest names that disks take", async () => {
  const writes = new FileWrites();
  const tab = page();
  // 125 letters of two bytes, plus "x.mp4", make exactly 255 bytes. The partial name adds 23 bytes
  // of its own, so the stem must be cut to 232 bytes, by whole characters.
  const name = `${"é".repeat(125)}x.mp4`;
  grantFileWrite(tab, join(folder, name), "create");
  const { id } = await writes.open(tab, join(folder, name), { atomic: true });
  await writes.close(tab, id);
  expect(readdirSync(folder)).toEqual([name]);
});

it("gives way to a file that appeared during a write", async () => {
  const writes = new FileWrites();
  const tab = page();
  grantFileWrite(tab, path, "create");
  const { id } = await writes.open(tab, path, { atomic: true });
  // Appears after open has checked the path, so only the commit's hard link can notice it.
  writeFileSync(path, "theirs");
  await expect(writes.close(tab, id)).rejects.toThrow("a file with that name appeared while exporting");
  expect([read(), readdirSync(folder)]).toEqual(["theirs", ["clip.mp4"]]);
});

it("drops grants and writes of a page that starts another document", async () => {
  const writes = new FileWrites();
  const tab = page();
  for (const name of ["one", "two", "three"]) grantFileWrite(tab, join(folder, `${name}.mp4`), "create");
  grantFileWrite(tab, path, "replace");
  const { id } = await writes.open(tab, join(folder, "one.mp4"), { atomic: true });
  await writes.open(tab, join(folder, "two.mp4"));
  // Not awaited: open notes the document and the grant at once, then the reload comes while it
  // waits for the disk.
  const late = writes.open(tab, join(folder, "three.mp4"), { atomic: true });
  tab.reload();
  await expect(late).rejects.toThrow("The page that asked for the file has gone.");
  // The reload starts the removals without waiting for them, so the folder empties a little later.
  await until(() => readdirSync(folder).length === 0);
  expect(fileWriteGranted(tab, path)).toBeNull();
  await expect(writes.write(tab, id, bytes("x"), 0)).rejects.toThrow("No open file");
});

it("removes at the next launch what a killed one left half written", async () => {
  const list = join(folder, "unfinished.json");
  const writes = new FileWrites(new UnfinishedFiles(list));
  const tab = page();
  for (const file of [path, join(folder, "lost.mp4")]) grantFileWrite(tab, file, "create");
  const { id } = await writes.open(tab, path, { atomic: true });
  // Left open on purpose, as a killed application would leave it.
  await writes.open(tab, join(folder, "lost.mp4"), { atomic: true });
  await writes.write(tab, id, bytes("film"), 0);
  await writes.close(tab, id);
  // The finished clip, the partial of the lost one and the list itself.
  expect(readdirSync(folder)).toHaveLength(3);
  // Making the list object is the clean-up: it removes the listed partial and then the list. The
  // finished clip left the list on close, so it stays.
  new UnfinishedFiles(list);
  expect([read(), readdirSync(folder)]).toEqual(["film", ["clip.mp4"]]);
});

it.each(["EXDEV", "ENOTSUP"])("commits where links fail with %s, but over no file", async (code) => {
  // Fails as a disk without hard links would, which forces the fallback to a rename.
  const linkFile = () => Promise.reject(Object.assign(new Error(code), { code }));
  const partial = join(folder, ".partial");
  writeFileSync(partial, "film");
  expect(await commitPartial(partial, path, false, linkFile)).toBe(4);
  // The first commit moved the partial away, so a second one is needed. Its target now exists, and
  // a bare rename would overwrite it.
  writeFileSync(partial, "other");
  await expect(commitPartial(partial, path, false, linkFile)).rejects.toThrow("appeared while exporting");
  expect([read(), existsSync(partial)]).toEqual(["film", false]);
});

it("finds a free name", () => {
  const taken =
    (...names: string[]) =>
    (file: string) =>
      names.some((name) => file === join("/x", name));
  expect(freeNameIn("/x", "clip", "mp4", taken())).toBe("clip.mp4");
  // Numbering starts at 2, since the plain name counts as the first.
  expect(freeNameIn("/x", "clip", "mp4", taken("clip.mp4", "clip-2.mp4"))).toBe("clip-3.mp4");
  expect(freeNameIn("/x", "clip", "mp4", taken("clip.mp4"), "paren")).toBe("clip (2).mp4");
  // The copy style counts one lower, so the second try gets 1.
  expect(freeNameIn("/x", "clip", "mp4", taken("clip.mp4"), "copy")).toBe("clip (1).mp4");
  // With all 999 tries taken, the time in milliseconds, 13 digits long, serves as the number and
  // isn't checked.
  expect(freeNameIn("/x", "clip", "mp4", () => true)).toMatch(/^clip-\d{13}\.mp4$/);
});
