/*
 * Tests filtering, sorting, grouping by day and the days left against one fixed moment, so the
 * results don't depend on when the tests run.
 */
import { expect, test } from "vitest";
import type { BinRow } from "../../account";
import { daysLeftOf, filterBinRows, groupBinRows } from "./bin-rows";

/**
 * Months count from 0, so this is 20 June 2026, 14:00 local time.
 */
const now = new Date(2026, 5, 20, 14, 0);
const row = (name: string, deleted: Date | string, size_bytes: number | null = 1): BinRow => ({
  id: name,
  name,
  mime: "image/png",
  path: name,
  url: "",
  thumb_url: null,
  size_bytes,
  folder_id: null,
  created_at: "",
  deleted_at: typeof deleted === "string" ? deleted : deleted.toISOString(),
});
/**
 * Deliberately out of order, with one date that can't be parsed and one unknown size.
 */
const rows = [
  row("unreadable", "?", null),
  row("eight days ago", new Date(2026, 5, 12)),
  row("six days ago", new Date(2026, 5, 14, 12), 3),
  row("last night", new Date(2026, 5, 19, 23, 50)),
  row("this morning", new Date(2026, 5, 20, 0, 30), 2),
];
const names = (list: readonly BinRow[]) => list.map(({ name }) => name);

test("deleted files stand under the day on which they were deleted, the latest first", () => {
  // The week group starts at midnight on 14 June, so noon that day is still in it and 12 June is
  // not. The unreadable date counts as time 0 and ends up last.
  const groups = groupBinRows(filterBinRows(rows, "", "ALL", "recent"), "recent", now.getTime());
  expect(groups.map(({ label, rows }) => [label, names(rows)])).toEqual([
    ["Today", ["this morning"]],
    ["Yesterday", ["last night"]],
    ["Last 7 days", ["six days ago"]],
    ["Older", ["eight days ago", "unreadable"]],
  ]);
  // Sizes run 3, 2, 1, 1, unknown; the two equal ones are ordered by name.
  const bySize = filterBinRows(rows, "", "ALL", "size");
  expect(names(bySize)).toEqual([
    "six days ago",
    "this morning",
    "eight days ago",
    "last night",
    "unreadable",
  ]);
  expect(groupBinRows(bySize, "size")).toMatchObject([{ key: "all", label: "" }]);
  expect(names(filterBinRows(rows, " AGO ", "IMAGE", "name"))).toEqual(["eight days ago", "six days ago"]);
});

test("the last day counts as none", () => {
  const left = (hoursAgo: number) =>
    daysLeftOf(row("a", new Date(now.getTime() - hoursAgo * 3_600_000)), 30, now.getTime());
  // 13 hours ago is 01:00 today, 15 hours ago is 23:00 yesterday: hence 30 and 29. After 29.7
  // days, 7.2 hours remain, which end at 21:12 today, so 0.
  expect([left(0), left(13), left(15), left(29.7 * 24), left(31 * 24)]).toEqual([30, 30, 29, 0, null]);
  expect(daysLeftOf(rows[0]!, 30, now.getTime())).toBe(null);
});
