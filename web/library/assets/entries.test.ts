/*
 * Tests how library rows and project assets are joined into one list, then filtered, sorted and
 * compared with an earlier list. The fixtures build rows and assets that differ only in the fields
 * a test names, so each expected order follows from those few values.
 */
import type { LibraryFileRow } from "@document/store";
import { expect, test } from "vitest";
import {
  type AssetSummary,
  buildLibraryEntries,
  filterLibraryEntries,
  reuseUnchangedLibraryEntries,
  sortLibraryEntries,
} from "./entries";

const day = (n: number) => new Date(Date.UTC(2026, 0, n)).toISOString();
const asset = (id: string, fields: Partial<AssetSummary> = {}): AssetSummary => ({
  id,
  hash: id,
  type: "IMAGE",
  name: `${id}.png`,
  createdAt: day(1),
  folderId: null,
  ...fields,
});
const row = (id: string, fields: Partial<LibraryFileRow> = {}): LibraryFileRow => ({
  id,
  name: `${id}.mp4`,
  mime: "video/mp4",
  path: `files/${id}`,
  url: "",
  thumb_url: null,
  size_bytes: 10,
  folder_id: null,
  created_at: day(2),
  ...fields,
});

test("a file of the library and of the project is listed once, under its name in the project", () => {
  // Each asset takes another path: "uploaded" is joined by its upload key, "imported" by a hash
  // equal to name, size and date of its row, "program" is left out as a script, and "undated" gets
  // sort key 0 and so comes last.
  const assets = [
    asset("uploaded", { name: "Lake", folderId: "stills" }),
    asset("imported", { hash: `same.mp4-10-${Date.parse(day(2))}`, name: "Sea" }),
    asset("program", { type: "SCRIPT" }),
    asset("undated", { createdAt: "", type: "TRANSCRIPT" }),
    asset("local"),
  ];
  const rows = [row("r1"), row("same", { created_at: day(2) }), row("other", { created_at: day(3) })];
  // An upload whose asset is gone must not hide its row: "other" stays listed with no asset.
  const entries = buildLibraryEntries({ rows }, assets, [
    { assetId: "uploaded", key: "files/r1" },
    { assetId: "gone", key: "files/other" },
  ]);
  // Lake and Sea share day 2, so their project names decide. Lake is a VIDEO although its asset
  // says IMAGE, because a row's mime type wins.
  expect(entries.map(({ id, assetId, name, kind }) => [id, assetId, name, kind])).toEqual([
    ["lib:other", null, "other.mp4", "VIDEO"],
    ["lib:r1", "uploaded", "Lake", "VIDEO"],
    ["lib:same", "imported", "Sea", "VIDEO"],
    ["loc:local", "local", "local.png", "IMAGE"],
    ["loc:undated", "undated", "undated.png", "OTHER"],
  ]);
  expect(entries[1]).toMatchObject({ row: rows[0], projFolderId: "stills" });
  const found = filterLibraryEntries(entries, { filter: "VIDEO", query: "  LA " });
  expect(found.map(({ name }) => name)).toEqual(["Lake"]);
});

test("a recording is one file with the film of its camera, as long as the screen's is there", () => {
  const screen = asset("take", { velkRecording: { id: "a", part: "screen", take: "t" } });
  const camera = asset("take-camera", { velkRecording: { id: "a", part: "camera", take: "t" } });
  const rows = [row("r1")];
  const remotes = [{ assetId: camera.id, key: "files/r1" }];
  const listed = (assets: AssetSummary[]) =>
    buildLibraryEntries({ rows }, assets, remotes).map(({ id }) => id);
  // The row matches the camera's asset, which is hidden beside its screen, so neither is listed.
  expect(listed([screen, camera])).toEqual(["loc:take"]);
  expect(listed([camera])).toEqual(["lib:r1"]);
});

test("a list that was built anew keeps what has not changed", () => {
  // Every build makes new row objects, so reuse has to come from comparing values.
  const build = (name: string) =>
    buildLibraryEntries({ rows: [row("r1"), row("r2", { name, created_at: day(1) })] }, [asset("local")]);
  const before = build("a");
  expect(reuseUnchangedLibraryEntries(before, build("a"))).toBe(before);
  const after = reuseUnchangedLibraryEntries(before, build("b"));
  // Only r2 was renamed; "a" and "b" both sort before "local.png", so the positions stay.
  expect(after.map((entry) => before.includes(entry))).toEqual([true, false, true]);
});

test("sizes that nobody knows come last, and numbers in names count as numbers", () => {
  const rows = [
    row("a", { name: "take 10.mp4", size_bytes: null }),
    row("b", { name: "take 2.mp4", size_bytes: 0 }),
    row("c", { name: "Take 1.mp4" }),
  ];
  const entries = buildLibraryEntries({ rows }, []);
  const names = (choice: "name" | "size") => sortLibraryEntries(entries, choice).map(({ name }) => name);
  expect(names("name")).toEqual(["Take 1.mp4", "take 2.mp4", "take 10.mp4"]);
  // Size 0 is known and ranks above null, which counts as -1: 10, 0, -1.
  expect(names("size")).toEqual(["Take 1.mp4", "take 2.mp4", "take 10.mp4"]);
});
