/*
 * Tests how copies of shared projects are given up, and how files of a replaced copy are removed.
 * `viewWith` builds such a copy with real files, and `filesOf` reads back which of them are left,
 * by asset letter. Freeing a view only drops its database, so the first test needs a sweep
 * afterwards before files disappear.
 */
import { createProject, deleteProject, isProjectOnDevice, openProjectDatabase } from "@document/store";
import { storeAssetFile } from "@picture/media/import/files";
import { expect, it } from "vitest";
import { noteSharedView, noteSharedViewEnded } from "../share/visits";
import { freeOldViews, removeReplacedFiles } from "./shared-views";
import { sweepLocalMedia } from "./sweep";

const DAY_MS = 24 * 60 * 60_000;

/** The copy of a shared project: no list has it. */
async function viewWith(letter: string, ...assetIds: string[]) {
  // Gives an id of 21 characters, the length of a project id. With the hyphen after it, the
  // one-letter asset id lies at index 22 of a file name, where `filesOf` cuts it out.
  const id = letter.repeat(21);
  const database = await openProjectDatabase(id);
  const handles: FileSystemFileHandle[] = [];
  for (const assetId of assetIds) {
    const { handle } = await storeAssetFile(id, assetId, "image/png", new Blob([assetId]));
    await database.put("assets", { id: assetId, name: assetId, handle } as never);
    handles.push(handle);
  }
  return { id, database, handles };
}

async function filesOf(id: string) {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle("assets");
  const names: string[] = [];
  for await (const name of folder.keys()) if (name.startsWith(id)) names.push(name.slice(22, 23));
  return names.sort();
}

it("gives up shared projects that nobody looks at, but for files that another project uses", async () => {
  const [old, ended, recent] = [
    await viewWith("o", "a", "b"),
    await viewWith("e", "a"),
    await viewWith("r", "a"),
  ];
  // This project names the second file of the old view, "b", which therefore has to outlive the
  // view.
  const other = (await createProject()).id;
  await (await openProjectDatabase(other)).put("assets", {
    id: "b",
    name: "b",
    handle: old.handles[1],
  } as never);
  // The limit is 30 days: 31 is past it and 29 is not. The ended view was visited just now, so
  // only its noted end can free it.
  noteSharedView(old.id, Date.now() - 31 * DAY_MS);
  noteSharedView(recent.id, Date.now() - 29 * DAY_MS);
  noteSharedView(ended.id);
  noteSharedViewEnded(ended.id);

  const freed = await freeOldViews();
  expect(freed.sort()).toEqual([ended.id, old.id]);
  expect(await Promise.all([old, ended, recent].map(({ id }) => isProjectOnDevice(id)))).toEqual([
    false,
    false,
    true,
  ]);
  // Passing the freed ids as deleted spares their files the grace period; these were written
  // moments ago and would otherwise wait.
  await sweepLocalMedia(new Set(freed));
  expect([await filesOf(old.id), await filesOf(ended.id), await filesOf(recent.id)]).toEqual([
    ["b"],
    [],
    ["a"],
  ]);
  await deleteProject(other);
  await deleteProject(recent.id);
});

it("removes what the earlier copy of a shared project had, and nothing that came since", async () => {
  const { id, database, handles } = await viewWith("n", "a", "b", "c");
  await database.delete("assets", "a");
  await database.delete("assets", "c");
  // The third file, "c", was stored last, so its time serves as the upper bound for all three.
  const [, , { lastModified }] = await Promise.all(handles.map((handle) => handle.getFile()));
  const kept = new Set([handles[1]!.name]);
  // No file is older than time 0, so even the unnamed "a" and "c" stay.
  await removeReplacedFiles(id, kept, 0);
  expect(await filesOf(id)).toEqual(["a", "b", "c"]);
  // One millisecond past the newest file makes all three old enough, and only "b" is still in use.
  await removeReplacedFiles(id, kept, lastModified! + 1);
  expect(await filesOf(id)).toEqual(["b"]);
  await deleteProject(id);
});
