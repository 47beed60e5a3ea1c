/*
 * Pins down which plans are refused, with their exact sentences, and what is left of a plan that
 * passes. The cases share one small library and go through the real validator, whose result then
 * feeds the preview and the search for lost saves. Ids in the expectations therefore depend on the
 * memberships set up in `library`.
 */
import { expect, it } from "vitest";
import { OrganisePlanError, validateOrganisePlan } from "./plan";
import { buildOrganisePlanPreview, findLostSaves, planChangesNothing } from "./preview";
import type { OrganiseLibrary } from "./record";

const board = (id: string, name: string, count = 2) => ({ id, name, count, private: false });
/**
 * s1 is on b1 alone, s2 on two boards and s3 on none, while s4 and s5 carry the marks that keep
 * them from counting as lost. The board counts are set apart from the items: b1 says 10 though
 * four items name it, and the preview reckons from the 10.
 */
const library: OrganiseLibrary = {
  boards: [board("b1", "Trips", 10), board("b2", "Food"), board("b3", "Chairs")],
  items: [
    { id: "s1", boards: ["b1"] },
    { id: "s2", boards: ["b1", "b2"] },
    { id: "s3", boards: [] },
    { id: "s4", boards: ["b1"], uploaded: true },
    { id: "s5", boards: ["b1"], inbox: true },
  ],
  truncated: false,
};
/**
 * Ids count from zero, so `many(3)` gives n0, n1 and n2.
 */
const many = (count: number, letter = "n") => Array.from({ length: count }, (_, at) => `${letter}${at}`);
/**
 * `plan` is spread last and may replace the summary. `more` replaces whole fields of the library,
 * so passing `boards` drops the three above.
 */
const check = (plan: object, more: Partial<OrganiseLibrary> = {}, known?: ReadonlySet<string>) =>
  validateOrganisePlan({ summary: "Sorts them.", ...plan }, { ...library, ...more }, known);
const nothing = "The plan changes nothing. Every save is already where it would go.";

// Rows reach the same sentence by different ways. Renaming b1 to "trips " ends as `nothing`
// because the name counts as unchanged; adding s1 and s2 to b1 does so because both are there
// already. In the `delete` row with b1 twice, "x" is reported at index 1, since repeats are
// dropped before positions are counted.
it.each<[plan: unknown, sentence: string]>([
  [[], "The plan must be an object."],
  [{ summary: "  " }, "Add a one-sentence summary for the member."],
  [{}, nothing],
  [{ rename: "b1" }, "rename must be a list."],
  [{ create: [null] }, "create[0] must be an object."],
  [
    { rename: [{ board: "b9", name: "A" }] },
    'rename[0].board: "b9" is not one of the member\'s boards. Use a board id from orvel_library, or create a new board.',
  ],
  [{ rename: [{ board: "b1", name: " \n " }] }, "rename[0].name must be 1 to 72 characters."],
  [{ rename: [{ board: "b1", name: "n".repeat(73) }] }, "rename[0].name must be 1 to 72 characters."],
  [{ rename: [{ board: "b1", name: " InBox" }] }, '"InBox" is reserved. Choose another board name.'],
  [
    {
      rename: [
        { board: "b1", name: "A" },
        { board: "b1", name: "B" },
      ],
    },
    'rename: board "b1" is renamed twice.',
  ],
  [{ rename: [{ board: "b1", name: "trips " }] }, nothing],
  [
    { rename: [{ board: "b1", name: "food" }] },
    "Two boards would end up with the same name. Board names must be different.",
  ],
  [{ delete: "b1" }, "delete must be a list of ids."],
  [{ delete: many(31) }, "delete is too long."],
  [
    { delete: ["b1", "b1", "x"] },
    'delete[1]: "x" is not one of the member\'s boards. Use a board id from orvel_library, or create a new board.',
  ],
  [
    { rename: [{ board: "b1", name: "TRIPS" }], delete: ["b1"] },
    'delete: board "b1" is both renamed and deleted.',
  ],
  [{ create: [{ items: [] }] }, "create[0].name must be 1 to 72 characters."],
  [{ create: [{ name: "All  saves" }] }, '"All saves" is reserved. Choose another board name.'],
  [
    { create: [{ name: "New" }, { name: "NEW" }] },
    'Two new boards are both called "NEW". Board names must be different.',
  ],
  [
    { create: [{ name: "food" }], delete: ["b2"] },
    '"food" is the name of a board this plan deletes, and new boards are made before deletes. Keep that board and add to it, or choose another name.',
  ],
  [
    { create: [{ name: "FOOD" }] },
    'The member already has a board called "FOOD" (id b2). Add to it with "add", or choose another name.',
  ],
  [{ create: many(31).map((name) => ({ name })) }, "Create at most 30 boards in one plan."],
  [{ create: [{ name: "A", items: [1] }] }, "create[0].items must be a list of ids."],
  [{ create: [{ name: "A", items: many(3001) }] }, "create[0].items is too long."],
  [
    { add: [{ board: "b1", items: ["s3", "s3", "x1"] }] },
    'add[0].items[1]: "x1" is not one of the member\'s saves or a search result you were given.',
  ],
  [{ add: [{ board: "b1", items: ["s1", "s2"] }] }, nothing],
  [{ remove: [{ board: "b2", items: ["s1", "f1"] }] }, nothing],
  [
    { remove: [{ board: "b1", items: ["s1"] }], delete: ["b1"] },
    'remove[0]: board "b1" is deleted by this plan. Leave it out of remove.',
  ],
  [
    { add: [{ board: "b1", items: ["s1"] }], remove: [{ board: "b1", items: ["s1"] }] },
    '"s1" is both added to and removed from board "b1".',
  ],
  [{ order: many(101) }, "order is too long."],
  [
    { order: ["b2", "Nowhere"] },
    'order[1]: "Nowhere" is neither a board id nor the name of a board this plan creates.',
  ],
  [{ order: ["b1", "b2"] }, nothing],
])("says what is wrong with a plan, %#", (plan, sentence) => {
  // An array is passed as it stands, because spreading it into an object would hide the very shape
  // that its row tests.
  const whole = Array.isArray(plan) ? plan : { summary: "Sorts them.", ...(plan as object) };
  // f1 is known but not a save, so it gets through the id check and a row can show that removing
  // it changes nothing.
  expect(() => validateOrganisePlan(whole, library, new Set(["f1"]))).toThrow(
    new OrganisePlanError(sentence),
  );
});

it("counts all that a plan moves, and the boards it would put in order", () => {
  // n0 to n3000, one more than a plan may place.
  const known = new Set(many(3001));
  const create = [{ name: "A", items: many(3000) }];
  // Exactly 3000 is still accepted.
  expect(check({ create }, {}, known).create[0]!.items).toHaveLength(3000);
  // The 3001st save comes in through another list, which shows that the limit spans `create` and
  // `add` together.
  const add = [{ board: "b1", items: ["n3000"] }];
  expect(() => check({ create, add }, {}, known)).toThrow("The plan moves more than 3000 saves.");
  // 95 boards and 6 new ones make 101, or 102 with the inbox. That is fine without `order` and
  // refused with it.
  const boards = many(95, "b").map((id) => board(id, id));
  const made = { create: many(6).map((name) => ({ name })) };
  expect(check(made, { boards }).create).toHaveLength(6);
  expect(() => check({ ...made, order: ["n1"] }, { boards })).toThrow("more than 100 boards");
});

// Two boards swap names here, which is allowed because names are compared after all renames.
it("cuts a plan down to what changes, and shows the boards in their new order", () => {
  const plan = check(
    {
      create: [{ name: " New  one ", private: "yes", items: ["s3", "f1", "s3"] }],
      add: [
        { board: "b2", items: ["s1"] },
        { board: "b2", items: ["s2", "s3"] },
      ],
      remove: [{ board: "b1", items: ["s1", "s2"] }],
      rename: [
        { board: "b1", name: "Chairs" },
        { board: "b3", name: "Trips" },
      ],
      delete: [],
      order: ["b3", "NEW one"],
    },
    {},
    new Set(["f1"]),
  );
  // "yes" is not `true`, so the board is public. s2 is already on b2 and drops out of the merged
  // `add`, the empty `delete` leaves no key, and "NEW one" finds the new board despite its
  // capitals.
  expect(plan).toEqual({
    summary: "Sorts them.",
    create: [{ name: "New one", private: false, items: ["s3", "f1"] }],
    add: [{ board: "b2", items: ["s1", "s3"] }],
    remove: [{ board: "b1", items: ["s1", "s2"] }],
    rename: [
      { board: "b1", name: "Chairs" },
      { board: "b3", name: "Trips" },
    ],
    order: ["b3", "new:New one"],
  });
  // Six placements are two created, two added and two removed. Chairs, formerly Trips, goes from
  // 10 to 8 and Food from 2 to 4. Boards that `order` leaves out follow the named ones.
  const { boards, ...rest } = buildOrganisePlanPreview(plan, library);
  expect(rest).toEqual({ reordered: true, placements: 6 });
  expect(boards.map(({ name, was, count }) => [name, was, count])).toEqual([
    ["Trips", "Chairs", 2],
    ["New one", undefined, 2],
    ["Chairs", "Trips", 8],
    ["Food", undefined, 4],
  ]);
});

it("finds the saves that would leave the library", () => {
  // `truncated` is set for the search alone; the plan is checked against the complete library.
  const lost = (plan: object, truncated = false) => findLostSaves(check(plan), { ...library, truncated });
  expect(lost({ delete: ["b1"] }).items).toEqual(["s1"]);
  // s2 loses both of its boards, one by the delete and one by the removal.
  expect(lost({ delete: ["b1"], remove: [{ board: "b2", items: ["s2"] }] }).items).toEqual(["s1", "s2"]);
  expect(lost({ delete: ["b1"], add: [{ board: "b2", items: ["s1"] }] }).items).toEqual([]);
  // s2 still has b1, but b2 may hold saves that were not read, so the answer is uncertain.
  // Removing s1 by its id, below, leaves no such doubt.
  expect(lost({ delete: ["b2"] }, true)).toEqual({ items: [], uncertain: true });
  expect(lost({ remove: [{ board: "b1", items: ["s1"] }] }, true)).toEqual({
    items: ["s1"],
    uncertain: false,
  });
  // No listed item is on b3, yet deleting it counts as a change.
  expect(planChangesNothing(check({ delete: ["b3"] }), library)).toBe(false);
});
