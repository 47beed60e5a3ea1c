/*
 * Checks the three media chores against a real test world and a real folder in the browser's own
 * file system. Only the folder picker and the toasts are replaced, so file names, file contents
 * and the order of messages can be compared exactly. Each test fills the world with small assets,
 * runs the chores one after another and then looks at what is left.
 */
import type { AssetRecord } from "@document/sources";
import { createEntity, type EditorWorld, setComponent } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { toast } from "@ui/kit";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { downloadProjectMedia, removeDuplicateMedia, removeUnusedMedia } from "./media-maintenance";

let world: EditorWorld;
/**
 * Titles of all toasts in the order they came; descriptions aren't kept.
 */
const told: string[] = [];

/**
 * The id serves as file content and as age, so a saved file tells which asset it came from and "1"
 * is older than "2". It is the hash as well unless one is given, so assets aren't copies of each
 * other by accident.
 */
function addAsset(id: string, name: string, hash = id) {
  const file = new File([id], name);
  const handle = { kind: "file", name, getFile: async () => file };
  const record = { id, name, hash, mimeType: "image/png", type: "IMAGE", createdAt: id, handle };
  world.assets.set(id, record as unknown as AssetRecord);
}

/** A layer that shows the asset. */
function use(id: string) {
  const { AssetId, Geometry } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, 0 as never);
  setComponent(world, layer, AssetId, id as never);
}

beforeEach(() => {
  world = createTestWorld();
  told.length = 0;
  for (const kind of ["success", "info", "warning", "error"] as const) {
    vi.spyOn(toast, kind).mockImplementation((title) => told.push(String(title)));
  }
});
afterEach(() => void vi.restoreAllMocks());

test("media is saved beside what the folder holds, whatever its names", async () => {
  const root = await navigator.storage.getDirectory();
  // A fresh name for each run, so files of an earlier run can't shift the numbering.
  const folder = await root.getDirectoryHandle(crypto.randomUUID(), { create: true });
  const old = await (await folder.getFileHandle("a.png", { create: true })).createWritable();
  await old.write("old");
  await old.close();
  vi.stubGlobal("showDirectoryPicker", async () => folder);
  for (const [id, name] of [
    ["1", "a.png"],
    ["2", "A.png"],
    ["3", "a.png"],
    ["4", "day/night"],
  ] as const) {
    addAsset(id, name);
  }
  await downloadProjectMedia(world);
  // The program of a template is nobody's file, and one whose download broke off has nothing to give.
  addAsset("5", "program.js");
  world.assets.get("5")!.type = "SCRIPT";
  addAsset("", "broken.png");
  // Leaves "4" to be saved a second time, which gives "day-night (1).png".
  for (const id of ["1", "2", "3"]) world.assets.delete(id);
  await downloadProjectMedia(world);
  vi.unstubAllGlobals();
  const texts: Record<string, string> = {};
  for await (const [name, handle] of folder.entries()) {
    texts[name] = await (await (handle as FileSystemFileHandle).getFile()).text();
  }
  // Names are compared without regard to case: "A.png" finds "a.png" taken and becomes "A
  // (2).png".
  expect(texts).toEqual({
    "a.png": "old",
    "a (1).png": "1",
    "A (2).png": "2",
    "a (3).png": "3",
    "day-night.png": "4",
    "day-night (1).png": "4",
  });
  expect(told).toEqual(["Downloaded 4 assets", "Downloaded 1 of 2 assets"]);
});

test("only copies that nothing shows are duplicates, and the oldest stays", async () => {
  addAsset("1", "clip", "same");
  addAsset("2", "clip", "same");
  addAsset("3", "clip", "same");
  addAsset("4", "other");
  // "2" is a copy but shown, so of the three equal files only "3" may go.
  use("2");
  await removeDuplicateMedia(world);
  expect([...world.assets.keys()]).toEqual(["1", "2", "4"]);
  // "2" still equals "1" but is in use, so this pass finds nothing. The next one removes "1" and
  // "4", which no layer shows.
  await removeDuplicateMedia(world);
  await removeUnusedMedia(world);
  expect([...world.assets.keys()]).toEqual(["2"]);
  expect(told).toEqual(["Removed 1 duplicate", "No duplicates found", "Removed 2 unused files"]);
  expect(world.history.canUndo).toBe(false);
});
