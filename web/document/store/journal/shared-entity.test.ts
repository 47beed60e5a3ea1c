/*
 * Pins the exact text of shared entities and checks that reading it gives the stored row again.
 */
import { expect, test } from "vitest";
import { localEntityRow, shareEntityRow } from ".";

/**
 * The index is the entity id, so the same list serves for lookups both ways.
 */
const IDS = ["", "scene", "layer", "below"];

// Pages of other versions and what lies on people's disks know just this form.
test.each([
  {
    name: "a layer, without how its own timeline looks",
    row: { Name: "Box", ItemIndex: 1.5, Position: { y: 2, x: 1 }, Geometry: 0, ChildOf: 1 },
    view: { ClipHeight: 3, Expanded: {} },
    text: '{"parentId":"scene","properties":{"Geometry":0,"ItemIndex":1.5,"Name":"Box","Position":{"x":1,"y":2}}}',
  },
  {
    name: "a template, each setting by itself",
    row: { Template: { family: "flicker", params: { "line-gap 2": 8, "zooms/a": 3 } } },
    text: '{"parentId":null,"properties":{"Template":{"family":"flicker","params":{}},"Template0line0002dgap000202":8,"Template0zooms0002fa":3}}',
  },
  {
    name: "an adjustment, with what it aims at",
    row: { AdjustmentLayer: 1, AdjustTargets: { eids: [3] }, ChildOf: 1 },
    text: '{"parentId":"scene","properties":{"AdjustTargets":{"ids":["below"]},"AdjustmentLayer":1}}',
  },
])("$name", ({ row, view, text }) => {
  // What `view` adds goes into sharing but not into the expected row, so it must be missing from
  // the text. Comparing strings also pins the order of keys, as with `x` before `y`.
  const stored = { id: "2", eid: 2, velkEntityId: "layer", ...row };
  const shared = shareEntityRow({ ...stored, ...view }, (eid) => IDS[eid]);
  expect(JSON.stringify(shared)).toBe(text);
  expect(localEntityRow("layer", JSON.parse(text), (id) => IDS.indexOf(id))).toEqual(stored);
});
