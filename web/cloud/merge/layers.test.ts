import type { EntityRecord, EntityRecords } from "@document/store";
import { describe, expect, it } from "vitest";
import { mergeLayers } from "./layers";

type Properties = Record<string, unknown>;
const RECT = { Geometry: 0 };
const GROUP = { Group: {}, Position: { x: 100, y: 0 } };
const at = (x: number) => ({ Position: { x, y: 0 } });

/** A version, with what each entity lies in and holds. */
type Version = Record<string, [parent: string | null, properties: Properties]>;
const recordsOf = (version: Version): EntityRecords =>
  new Map(
    Object.entries(version).map(([id, [parentId, properties]]): [string, EntityRecord] => [
      id,
      { id, placement: { parentId, orderKey: id }, hasIndex: true, properties },
    ]),
  );
const versionOf = (records: EntityRecords): Version =>
  Object.fromEntries(
    [...records.values()].map(({ id, placement, properties }) => [id, [placement.parentId, properties]]),
  );

const text = (style: object): Version => ({ text: [null, { ...RECT, TextStyle: style }] });
const guides = (...sizes: number[]): Version => ({
  frame: [
    null,
    { ...RECT, LayoutGuides: { entries: sizes.map((size, at) => ({ id: `guide${at}`, size })) } },
  ],
});
const scene: Version = { scene: [null, { ...RECT, Scene: {} }] };
const group: Version = { ...scene, group: ["scene", GROUP] };
const grouped: Version = {
  ...group,
  a: ["group", { ...RECT, ...at(1) }],
  b: ["group", { ...RECT, ...at(2) }],
};
const ungrouped: Version = {
  ...scene,
  a: ["scene", { ...RECT, ...at(101) }],
  b: ["scene", { ...RECT, ...at(102) }],
};
const red = { Color: 0xff0000 };

interface Pair {
  name: string;
  base: Version;
  sides: [Version, Version];
  /** Left out where the later side decides. */
  stays: Version;
  returned?: string[];
}

const PAIRS: Pair[] = [
  {
    name: "another font size here, wider letters there",
    base: text({ fontSize: 20, letterSpacing: 0 }),
    sides: [text({ fontSize: 40, letterSpacing: 0 }), text({ fontSize: 20, letterSpacing: 1 })],
    stays: text({ fontSize: 40, letterSpacing: 1 }),
  },
  {
    name: "a new guide here, another size of an older one there",
    base: guides(60),
    sides: [guides(60, 20), guides(90)],
    stays: guides(90, 20),
  },
  {
    name: "first opacity here, first blend mode there",
    base: { a: [null, RECT] },
    sides: [
      { a: [null, { ...RECT, Appearance: { opacity: 0.5, blendMode: 0 } }] },
      { a: [null, { ...RECT, Appearance: { opacity: 1, blendMode: 3 } }] },
    ],
    stays: { a: [null, { ...RECT, Appearance: { opacity: 0.5, blendMode: 3 } }] },
  },
  {
    name: "a sequence moved here, and named there",
    base: { row: [null, { Group: {}, Sequential: {} }] },
    sides: [
      { row: [null, { Group: {}, Sequential: {}, ...at(40) }] },
      { row: [null, { Group: {}, Sequential: {}, Name: "Opening" }] },
    ],
    stays: { row: [null, { Group: {}, Sequential: {}, ...at(40), Name: "Opening" }] },
  },
  {
    name: "moved here, grouped there",
    base: { box: [null, { ...RECT, ...at(100) }] },
    sides: [
      { box: [null, { ...RECT, ...at(140), ...red }] },
      { group: [null, GROUP], box: ["group", { ...RECT, ...at(0) }] },
    ],
    stays: { group: [null, GROUP], box: ["group", { ...RECT, ...at(40), ...red }] },
  },
  {
    name: "worked on here, its scene deleted there",
    base: grouped,
    sides: [{ ...grouped, a: ["group", { ...RECT, ...at(1), ...red }] }, {}],
    stays: { ...grouped, a: ["group", { ...RECT, ...at(1), ...red }] },
    returned: ["scene"],
  },
  {
    name: "a layer deleted there that nobody touched here",
    base: grouped,
    sides: [
      { ...grouped, a: ["group", { ...RECT, ...at(5) }] },
      { ...group, a: grouped.a! },
    ],
    stays: { ...group, a: ["group", { ...RECT, ...at(5) }] },
  },
  {
    name: "put into a group here, which was ungrouped there",
    base: grouped,
    sides: [{ ...grouped, c: ["group", RECT] }, ungrouped],
    stays: { ...ungrouped, c: ["scene", RECT] },
  },
  {
    name: "recoloured in a group here, taken out of it there before that was deleted",
    base: { ...grouped, other: ["scene", GROUP] },
    sides: [
      { ...grouped, other: ["scene", GROUP], a: ["group", { ...RECT, ...at(1), ...red }] },
      { ...scene, other: ["scene", GROUP], a: ["other", { ...RECT, ...at(1) }] },
    ],
    stays: { ...scene, other: ["scene", GROUP], a: ["other", { ...RECT, ...at(1), ...red }] },
  },
  {
    name: "recoloured in a group here, which was ungrouped there",
    base: grouped,
    sides: [{ ...grouped, a: ["group", { ...RECT, ...at(1), ...red }] }, ungrouped],
    stays: { ...ungrouped, a: ["scene", { ...RECT, ...at(101), ...red }] },
  },
  {
    name: "a group renamed here and ungrouped there, where a layer of it moved on by 7",
    base: grouped,
    sides: [
      { ...grouped, group: ["scene", { ...GROUP, Name: "Title" }] },
      { ...ungrouped, a: ["scene", { ...RECT, ...at(108) }] },
    ],
    stays: {
      ...grouped,
      group: ["scene", { ...GROUP, Name: "Title" }],
      a: ["group", { ...RECT, ...at(8) }],
    },
    returned: ["group"],
  },
  {
    name: "animated here, deleted there",
    base: { a: [null, RECT] },
    sides: [
      {
        a: [null, RECT],
        t: ["a", { KeyframeTrack: { property: "opacity" } }],
        k: ["t", { Keyframe: { time: 0 } }],
      },
      {},
    ],
    stays: {
      a: [null, RECT],
      t: ["a", { KeyframeTrack: { property: "opacity" } }],
      k: ["t", { Keyframe: { time: 0 } }],
    },
    returned: ["a"],
  },
  {
    name: "a group put into another one here, that one into the first there",
    base: { a: [null, GROUP], b: [null, GROUP] },
    sides: [
      { a: ["b", GROUP], b: [null, GROUP] },
      { a: [null, GROUP], b: ["a", GROUP] },
    ],
    stays: {},
  },
];

describe("what stays of two changes", () => {
  it.each(PAIRS)("$name", ({ base, sides, stays, returned = [] }) => {
    const before = recordsOf(base);
    for (const [preferred, other] of [sides, sides.toReversed()]) {
      const merged = mergeLayers(before, recordsOf(preferred!), recordsOf(other!));
      if (Object.keys(stays).length > 0) expect(versionOf(merged.records)).toEqual(stays);
      // The later move holds, and nothing lies in itself.
      else expect(versionOf(merged.records)).toEqual(preferred);
      expect(merged.returned).toEqual(returned);
      expect(merged.overruled).toEqual([]);
    }
  });
});

it("leaves layers where they are that both have grouped, the other's group empty", () => {
  const base = {
    ...scene,
    a: ["scene", { ...RECT, ...at(101) }],
    b: ["scene", { ...RECT, ...at(102) }],
  } as Version;
  const [one, two] = ["one", "two"].map(
    (name): Version => ({
      ...scene,
      [name]: ["scene", GROUP],
      a: [name, { ...RECT, ...at(1) }],
      b: [name, { ...RECT, ...at(2) }],
    }),
  );
  const merged = mergeLayers(recordsOf(base), recordsOf(one!), recordsOf(two!));
  expect(versionOf(merged.records)).toEqual({ ...one, two: ["scene", GROUP] });
});

it("leaves a layer deleted of which the other side changed only the place among its neighbours", () => {
  const { a, ...rest } = grouped;
  const [before, deleted, sorted] = [recordsOf(grouped), recordsOf(rest), new Map(recordsOf(grouped))];
  sorted.set("a", { ...sorted.get("a")!, placement: { parentId: "group", orderKey: "z" } });
  const merged = mergeLayers(before, sorted, deleted);
  expect([versionOf(merged.records), merged.returned]).toEqual([rest, []]);
});

it("lets the later change of the same value hold, and tells of the other", () => {
  const [first, second] = [text({ fontSize: 30 }), text({ fontSize: 50 })].map(recordsOf);
  const merged = mergeLayers(recordsOf(text({ fontSize: 20 })), first!, second!);
  expect([versionOf(merged.records), merged.overruled]).toEqual([text({ fontSize: 30 }), ["text"]]);
});
