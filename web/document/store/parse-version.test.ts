/*
 * Holds `parseVersion` to what `JSON.parse` gives for versions that each differ from a first one
 * in some way, and checks that unchanged layers come back as the same objects. `write` builds a
 * version's text from its layers. The first version has to be parsed right before the second,
 * because a text is compared with the one read last.
 */
import { expect, it } from "vitest";
import { parseVersion } from "./parse-version";

type Row = { id: string; eid: number; [name: string]: unknown };
const layer = (eid: number, fields: object = {}): Row => ({
  id: String(eid),
  eid,
  Name: `Shape ${eid}`,
  ...fields,
});
const write = (entities: object[], camera = 1): string => {
  const bindings = entities.map((row) => ({ localEid: (row as Row).eid, entityId: "_".repeat(21) }));
  const entityIdentity = { version: 1, bindings };
  return JSON.stringify({ format: 1, projectId: "p", entities, entityIdentity, world: { camera } });
};

const layers = [1, 2, 3, 4, 5, 6].map((eid) => layer(eid));
const before = write(layers);
const without = (eid: number) => layers.filter((row) => row.eid !== eid);
/** What stands between two layers, in words. */
const MARK = '"},{"id":"3","eid":3,"Name":"';

it.each([
  ["the view", write(layers, 2)],
  ["one layer", write([...without(3), layer(3, { Name: MARK })].sort((a, b) => a.eid - b.eid))],
  ["one more", write([...layers, layer(7)])],
  ["one less", write(without(2))],
  ["their order", write(layers.toReversed())],
  [
    "entries with ids of their own",
    write([layer(1), layer(2, { Guides: [layer(3), layer(4)] }), ...layers.slice(2)]),
  ],
  [
    "a layer that doesn't say its id first",
    write([...layers.slice(0, 3), { Name: "x", eid: 4, id: "4" }, layer(5)]),
  ],
  ["another project", before.replace('"p"', '"q"')],
  ["a broken word", before.replace("Shape 4", 'Shape "4')],
  ["a lost brace", before.replace('4"},{', '4",{')],
  ["a lost end", before.slice(0, -9)],
])("reads a version as it is when it differs in %s", (_what, json) => {
  // Errors become text, so a damaged version must fail with the same message as `JSON.parse`
  // gives.
  const read = (parse: (text: string) => unknown) => {
    try {
      return JSON.stringify(parse(json));
    } catch (error) {
      return String(error);
    }
  };
  const first = parseVersion(before);
  expect(read(parseVersion)).toBe(read(JSON.parse));
  // The second version may hold records of the first, which must not have changed by that.
  expect(JSON.stringify(first)).toBe(before);
});

it("has the same records for what is the same in two versions", () => {
  const [old, now] = [before, write([...without(3), layer(7)])].map(
    (json) => (parseVersion(json) as { entities: Row[] }).entities,
  );
  const isKept = now!.map((row) => old!.includes(row));
  // The rows are layers 1, 2, 4, 5, 6 and 7. The first and last of a version are read with the
  // text around them, so 1 is new, and so is 6, which was last before.
  expect(isKept).toEqual([false, true, true, true, false, false]);
});
