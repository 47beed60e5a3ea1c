/*
 * Checks mergeLayers on small handwritten trees of entities, with no documents or local numbers
 * around them. A Version literal maps each id to its parent and properties; entitiesOf turns it
 * into the map that the merge takes, and versionOf turns the result back for comparison. The table
 * of pairs runs with the sides in both roles and with either one newer, and expects no overruled
 * change. The cases after it need other checks: a result that may be either of two, a change too
 * small to bring a layer back, and a conflict over one value.
 */
import type { SharedEntity } from "@document/store";
import { describe, expect, it } from "vitest";
import { type Entities, mergeLayers } from "./layers";

type Properties = Record<string, unknown>;
const RECT = { Geometry: 0 };
/**
 * Its x of 100 is the offset behind the sums below: a layer at 1 inside the group stands at 101
 * outside it.
 */
const GROUP = { Group: {}, Position: { x: 100, y: 0 } };
const at = (x: number) => ({ Position: { x, y: 0 } });

/** A version, with what each entity lies in and holds. */
type Version = Record<string, [parent: string | null, properties: Properties]>;
const entitiesOf = (version: Version): Entities =>
  new Map(
    Object.entries(version).map(([id, [parentId, properties]]): [string, SharedEntity] => [
      id,
      { parentId, properties },
    ]),
  );
/**
 * The inverse of entitiesOf. The order of entities is lost to the comparison, as toEqual ignores
 * the order of keys.
 */
const versionOf = (entities: Entities): Version =>
  Object.fromEntries(Array.from(entities, ([id, { parentId, properties }]) => [id, [parentId, properties]]));

const text = (style: object): Version => ({ text: [null, { ...RECT, TextStyle: style }] });
/**
 * Ids follow the position, so the first size in any two versions belongs to the same guide0. That
 * is how guides(60, 20) and guides(90) can merge into guides(90, 20).
 */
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
/**
 * What ungrouping makes of the version above: the group is gone, and a and b have its 100 added,
 * so they look the same as before.
 */
const ungrouped: Version = {
  ...scene,
  a: ["scene", { ...RECT, ...at(101) }],
  b: ["scene", { ...RECT, ...at(102) }],
};
const red = { Color: 0xff0000 };

interface Pair {
  name: string;
  base: Version;
  /**
   * Two independent edits of the base. In the names of the pairs, "here" is the first and "there"
   * the second.
   */
  sides: [Version, Version];
  /**
   * Expected when the first side is passed as ours, and in both roles where orElse is left out.
   */
  stays: Version;
  /** Where the second side comes on top, and that makes a difference. */
  orElse?: Version;
  /**
   * Ids expected to be reported as returned along with the result in stays; none when left out.
   */
  returned?: string[];
}

/**
 * Positions are relative to the parent, so a move has to survive a change of parent. The box moved
 * from 100 to 140 and grouped at 0 ends at 0 + 40. A layer without a position in the group that
 * was dissolved ends at 0 + 100. The layer that moved on to 108 outside goes back into the
 * returned group at 108 - 100 = 8. Of the two groups put into each other, one stays inside while
 * the other stands at 100 + 100 = 200.
 */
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
    stays: { ...ungrouped, c: ["scene", { ...RECT, ...at(100) }] },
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
    orElse: { ...ungrouped, a: ["scene", { ...RECT, ...at(108) }] },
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
    // Nothing lies in itself: what can't go there stands where it would be seen.
    stays: { a: [null, { ...GROUP, ...at(200) }], b: ["a", GROUP] },
    orElse: { a: ["b", GROUP], b: [null, { ...GROUP, ...at(200) }] },
  },
];

describe("what stays of two changes", () => {
  // The default makes orElse the very same object as stays, and the check of returned ids below
  // depends on that identity.
  it.each(PAIRS)("$name", ({ base, sides, stays, orElse = stays, returned = [] }) => {
    const before = entitiesOf(base);
    const [one, other] = sides.map(entitiesOf) as [Entities, Entities];
    // The four rounds cover each role with each age. As the expected result depends on the role
    // alone, these pairs also show that the age of a side doesn't matter where the edits can be
    // combined.
    for (const [theirs, ours, areTheirsNewer] of [
      [one, other, false],
      [one, other, true],
      [other, one, false],
      [other, one, true],
    ] as const) {
      const merged = mergeLayers(before, theirs, ours, areTheirsNewer);
      const isSecond = ours === other;
      expect(versionOf(merged.entities)).toEqual(isSecond ? orElse : stays);
      // Where orElse differs, the second side as ours gets its way and nothing comes back. For the
      // renamed group, that means it stays ungrouped and isn't reported, while in the other role
      // it returns.
      expect(merged.returned).toEqual(isSecond && orElse !== stays ? [] : returned);
      // Even edits of the same component, such as font size and letter spacing, don't count as
      // overruled while they touch different fields.
      expect(merged.overruled).toEqual([]);
    }
  });
});

it("leaves layers where they are that both have grouped, in one group", () => {
  const base = {
    ...scene,
    a: ["scene", { ...RECT, ...at(101) }],
    b: ["scene", { ...RECT, ...at(102) }],
  } as Version;
  // Both sides do the same under different names: a new group at 100 takes in a and b, whose x
  // drop from 101 and 102 to 1 and 2.
  const [one, two] = ["one", "two"].map(
    (name): Version => ({
      ...scene,
      [name]: ["scene", GROUP],
      a: [name, { ...RECT, ...at(1) }],
      b: [name, { ...RECT, ...at(2) }],
    }),
  );
  const merged = mergeLayers(entitiesOf(base), entitiesOf(one!), entitiesOf(two!), false);
  // Either group may win, but the match has to be exact: a and b lie together in one group, and
  // the other group isn't left behind empty.
  expect([one, two]).toContainEqual(versionOf(merged.entities));
});

it("leaves a layer deleted of which the other side changed only the place among its neighbours", () => {
  const { a, ...rest } = grouped;
  const [before, deleted] = [entitiesOf(grouped), entitiesOf(rest)];
  // Parent and position stay as they were; only ItemIndex is new. Unlike the recolouring in the
  // pairs above, that isn't enough to undo a deletion.
  const sorted = entitiesOf({ ...grouped, a: ["group", { ...a![1], ItemIndex: 7 }] });
  // Swapping the roles shows that the deletion holds on either side, and that the layer isn't
  // reported as returned.
  for (const [theirs, ours] of [
    [sorted, deleted],
    [deleted, sorted],
  ] as const) {
    const merged = mergeLayers(before, theirs, ours, false);
    expect([versionOf(merged.entities), merged.returned]).toEqual([rest, []]);
  }
});

it.each([false, true])(
  "lets the later change of the same value hold, and tells of the other (%s)",
  (areTheirsNewer) => {
    // Both sides change the same field from 20, so no merge can keep both values: 50 holds if
    // theirs is newer, otherwise 30.
    const [theirs, ours] = [text({ fontSize: 50 }), text({ fontSize: 30 })];
    const merged = mergeLayers(
      entitiesOf(text({ fontSize: 20 })),
      entitiesOf(theirs),
      entitiesOf(ours),
      areTheirsNewer,
    );
    // The layer's id is reported in both rounds, whichever side loses its value.
    expect([versionOf(merged.entities), merged.overruled]).toEqual([
      areTheirsNewer ? theirs : ours,
      ["text"],
    ]);
  },
);
