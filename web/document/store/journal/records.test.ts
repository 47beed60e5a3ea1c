/*
 * Sends rows through records and back, and checks which sibling numbers survive when one row is
 * new or moved.
 */
import type { EntityRow } from "@document/world/rows";
import { expect, test } from "vitest";
import { materializeEntityRecords, projectEntityRows } from "./records";

const row = (eid: number, ItemIndex: number, kind = "Geometry"): EntityRow => ({
  ...{ id: `${eid}`, eid, velkEntityId: `${eid}`.padStart(21, "0") },
  ...{ [kind]: 0, ItemIndex },
});
const LOCAL = [row(1, 0), row(2, 0), row(3, 3), row(4, 1, "Paint")];

// Between 0 and 3 the new row gets 1.5. Moving row 3 below makes the known numbers run 3, 0, 0, so
// its kind is counted anew from 0, while the Paint row keeps its 1.
test.each([
  { name: "one is new on top", changed: row(5, 9), places: [0, 0, 3, 1, 4] },
  { name: "one is new in between", changed: row(5, 2), places: [0, 0, 3, 1, 1.5] },
  { name: "one is new below", changed: row(5, -1), places: [0, 0, 3, 1, -1] },
  { name: "one has another place", changed: row(3, -1), places: [1, 2, 0, 1] },
])("siblings keep the numbers that others know where they can: $name", ({ changed, places }) => {
  const now = [...LOCAL.filter(({ eid }) => eid !== changed.eid), changed];
  const rows = materializeEntityRecords(projectEntityRows(now), LOCAL);
  expect(rows.map(({ ItemIndex }) => ItemIndex)).toEqual(places);
});
