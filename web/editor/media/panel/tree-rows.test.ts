import type { MediaFolder } from "@document/world/core";
import { describe, expect, test } from "vitest";
import {
  buildMediaTreeRows,
  type MediaTreeInput,
  type MediaTreeRow,
  planNewFolderWithSelection,
  reuseUnchangedTreeRows,
} from "./tree-rows";

const folder = (id: string, parentId: string | null = null, velkOrder?: number): MediaFolder => ({
  id,
  name: id,
  parentId,
  createdAt: "",
  ...(velkOrder === undefined ? {} : { velkOrder }),
});

/** "a 2 +" is an open folder with two files directly in it; the indentation is the depth, files begin with a dot. */
const asText = (rows: readonly MediaTreeRow[]) =>
  rows.map((row) => {
    const indent = "  ".repeat(row.depth);
    if (row.kind === "asset") return `${indent}.${row.id}`;
    const mark = row.empty ? "empty" : row.expanded ? "+" : "-";
    return `${indent}${row.id} ${row.items} ${mark}`;
  });
const build = (input: Partial<MediaTreeInput>) =>
  buildMediaTreeRows({ folders: [], tiles: [], expanded: new Set(), flat: false, prune: false, ...input });

describe("the list of media", () => {
  const folders = [
    folder("b"),
    folder("a"),
    folder("last", null, 2),
    folder("first", null, 1),
    folder("in-a", "a"),
  ];
  const tiles = [
    { id: "film", folderId: "in-a" },
    { id: "photo", folderId: null },
  ];

  test("puts files into their folders, ordered folders first", () => {
    const expanded = new Set(["a", "in-a"]);
    expect(asText(build({ folders, tiles, expanded }))).toEqual([
      "first 0 empty",
      "last 0 empty",
      "a 0 +",
      "  in-a 1 +",
      "    .film",
      "b 0 empty",
      ".photo",
    ]);
  });

  test("leaves out folders without any of the media when filtered, and all folders in a search", () => {
    expect(asText(build({ folders, tiles, prune: true }))).toEqual(["a 0 -", ".photo"]);
    expect(asText(build({ folders, tiles, flat: true }))).toEqual([".film", ".photo"]);
  });

  test("lists folders without a way to the top, each once", () => {
    const lost = [folder("x", "y"), folder("y", "x"), folder("orphan", "gone")];
    const expanded = new Set(["x", "y"]);
    const files = [{ id: "film", folderId: "y" }];
    expect(asText(build({ folders: lost, tiles: files, expanded }))).toEqual([
      "orphan 0 empty",
      "x 0 +",
      "  y 1 +",
      "    .film",
    ]);
  });

  test("stays the same object where nothing changed", () => {
    const before = build({ folders, tiles });
    expect(reuseUnchangedTreeRows(before, build({ folders, tiles }))).toBe(before);
    const after = reuseUnchangedTreeRows(before, build({ folders, tiles: tiles.slice(0, 1) }));
    expect(after[0]).toBe(before[0]);
    expect(after).not.toBe(before);
  });
});

describe("a new folder for the selection", () => {
  const folderParents = new Map([
    ["trip", null],
    ["day 1", "trip"],
    ["day 2", "trip"],
    ["other", null],
  ]);
  test.each([
    ["files of two folders", [], ["day 1", "day 2"], "trip"],
    ["files of the top and of a folder", [], [null, "day 1"], null],
    ["files of one folder", [], ["day 1", "day 1"], "day 1"],
    ["a folder and a file beside it", ["day 1"], ["trip"], "trip"],
  ])("of %s stands in the folder that holds all", (_, selectedFolderIds, folders, parentId) => {
    const selectedAssets = folders.map((folderId, i) => ({ id: `${i}`, folderId }));
    const plan = planNewFolderWithSelection({ folderParents, selectedFolderIds, selectedAssets });
    expect(plan).toEqual({
      parentId,
      folderIds: selectedFolderIds,
      assetIds: selectedAssets.map(({ id }) => id),
    });
  });

  test("leaves what lies in a selected folder where it is", () => {
    const selectedAssets = [{ id: "film", folderId: "day 1" }];
    const selectedFolderIds = ["trip", "day 1"];
    expect(planNewFolderWithSelection({ folderParents, selectedFolderIds, selectedAssets })).toEqual({
      parentId: null,
      folderIds: ["trip"],
      assetIds: [],
    });
    expect(
      planNewFolderWithSelection({ folderParents, selectedFolderIds: [], selectedAssets: [] }),
    ).toBeNull();
  });
});
