/*
 * Drives a test world through its public calls and checks what the registered hooks make of them:
 * which entities are written and drawn again, which values a column ends up with, and how the
 * tree, the selection, queries and entity ids come through undo and redo. Each test builds its own
 * world, so columns, ids and history start fresh, while the slots of documentSlots and templates
 * are shared and have to be put back. A change made outside a transaction is a step of its own,
 * which the counted undo calls rely on.
 */
import { lendSlots } from "@ground/basics";
import { afterEach, expect, onTestFinished, test } from "vitest";
import { instantiateEntityRows } from "../rows";
import { storedNames } from "../rows/stored";
import { templates } from "../templates";
import {
  activateScene,
  appendChild,
  attachComponent,
  ChildOf,
  type Component,
  type ComponentStores,
  createEntity,
  deleteEntity,
  detachComponent,
  documentSlots,
  hasComponent,
  noneOf,
  parentOf,
  pictureChanges,
  queryEntities,
  refreshInteractive,
  removeChild,
  reorderSelection,
  selectOnly,
  setComponent,
  type Tag,
  watchKey,
} from ".";
import { createTestWorld } from "./testing";

/**
 * Read while the module loads, before a test has run. The slots outlive a single world, so a
 * replacement left in place would reach the tests that follow.
 */
const { layoutText } = documentSlots;
afterEach(() => lendSlots(documentSlots, { layoutText }));

test.each(storedNames(() => true))("a layer that gets or loses %s is stored and drawn again", (name) => {
  const world = createTestWorld();
  const eid = createEntity(world);
  const component = world.components[name] as Component;
  const isTag = (component as Tag).tag === true;
  const stored: number[] = [];
  // A recorder takes the place of the queue's write call, so stored lists the entities that would
  // have been written.
  world.store.queue.scheduleWrite = (_world, entity) => void stored.push(entity);
  // A change may show in either counter, so a rise of their sum is enough to count as drawn again.
  const drawn = () => pictureChanges() + world.ownChanges.count;
  // Within one step: some don't outlast it on a layer that lacks what they are about.
  world.history.transaction("Change", () => {
    const before = drawn();
    // A tag has no value and is attached. Data components get undefined, which leaves it to their
    // hooks to come up with a value.
    if (isTag) attachComponent(world, eid, component);
    else setComponent(world, eid, component, undefined as never);
    // splice(0) returns what was recorded and empties the list in one go, so the check after the
    // removal cannot pass on a write left over from the addition.
    expect([stored.splice(0).includes(eid), drawn() > before]).toEqual([true, true]);
    const between = drawn();
    detachComponent(world, eid, component);
    expect([stored.includes(eid), drawn() > between]).toEqual([true, true]);
  });
});

/** What one column holds after a component is set several times. */
test.each<[string, keyof ComponentStores, unknown[], unknown]>([
  ["a rounded corner stays within its share", "CornerSmoothing", [2], 1],
  ["a frame rate must be one", "SceneFps", [24, 0, -3, "x"], 24],
  [
    "a place must be one",
    "Position",
    [
      { x: 5, y: 6 },
      { x: Number.NaN, y: 1 / 0 },
    ],
    { x: 5, y: 6 },
  ],
  ["a font size must be one", "TextStyle", [{ fontSize: Number.NaN }], { fontSize: 16 }],
  ["an amount must be one", "TextAnimator", [{ amount: 3 }, { amount: Number.NaN }], { amount: 3 }],
  ["a distance must be one", "EndAnchor", [3, Number.NaN], 3],
  ["a crop must be one", "ImageCrop", [[1, 2], ["a"]], [1, 2]],
  [
    "a negative dash is none",
    "StrokeStyle",
    [{ dash: [4, -2] }],
    { dash: [4, 0], dashLength: 4, dashGap: 0 },
  ],
  ["a dash without length is none", "StrokeStyle", [{ dash: [4] }, { dash: [0, 0] }], { dash: undefined }],
  ["a dash follows its parts", "StrokeStyle", [{ dashLength: 3 }], { dash: [3, 0], dashGap: 0 }],
  [
    "a trim is a share, in a known mode",
    "PathTrim",
    [{ mode: 1 }, { start: 1.5, mode: 7 }],
    { start: 1, end: 1, mode: 1 },
  ],
  [
    "an area ends after it starts",
    "Workarea",
    [{ start: 0, end: 40 }, { start: 50 }],
    { start: 39, end: 40 },
  ],
  ["an area set backwards is turned round", "Workarea", [{ start: 100, end: 40 }], { start: 40, end: 100 }],
])("%s", (_name, component, values, expected) => {
  const world = createTestWorld();
  const eid = createEntity(world);
  const store = world.components[component];
  // The values go in one after another on the same entity, so a refused one shows by what the
  // earlier one left: 24 followed by 0, -3 and "x" must still read 24.
  for (const value of values) setComponent(world, eid, store as never, value as never);
  // A component is either one array indexed by entity or an object of such arrays. Of the latter
  // just the fields named in the expectation are compared.
  if (Array.isArray(store)) expect(store[eid]).toEqual(expected);
  else {
    for (const [field, value] of Object.entries(expected as object)) {
      expect((store as Record<string, unknown[]>)[field][eid], field).toEqual(value);
    }
  }
});

test("what is removed or undone leaves nothing behind that a later value would be added to", () => {
  const world = createTestWorld();
  const { Computed, Pivot, StrokeStyle } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Pivot, { x: 30, y: 50 });
  detachComponent(world, eid, Pivot);
  expect([Pivot.x[eid], Pivot.y[eid]]).toEqual([undefined, undefined]);
  // x is not given and must start from 0. Were the removed 30 still in the column, the pivot would
  // read 30 and 7.
  setComponent(world, eid, Pivot, { y: 7 });
  expect([Pivot.x[eid], Pivot.y[eid]]).toEqual([0, 7]);
  // The first undo takes back the new pivot, the second the removal, so both old numbers return.
  world.history.undo();
  world.history.undo();
  expect([Pivot.x[eid], Pivot.y[eid]]).toEqual([30, 50]);

  // The derived width has to follow as well: without a stroke style it is 1 again, though 20 was
  // set a moment ago.
  setComponent(world, eid, StrokeStyle, { width: 20 });
  world.history.undo();
  expect([StrokeStyle.width[eid], Computed.strokeWidth[eid]]).toEqual([undefined, 1]);
});

test("undoing the deletion of a frame shows and selects it; undoing its creation shows another", () => {
  const world = createTestWorld();
  const { Selected } = world.components;
  const frame = (eid: number) => ({ id: `${eid}`, eid, Geometry: 0, Scene: {} });
  const [first, second] = instantiateEntityRows(world, [frame(1), frame(2)]).values();
  // With an empty history the first undo below is sure to meet the deletion and not the setup.
  world.history.clear();
  deleteEntity(world, second);
  activateScene(world, first);
  world.history.undo();
  expect(world.selection.scene).toBe(second);
  expect(queryEntities(world, [Selected])).toEqual([second]);
  // Redo deletes the second frame again while it is the open one, so the first has to take over.
  world.history.redo();
  expect(world.selection.scene).toBe(first);
  // Whoever has selected something in another frame goes on there.
  selectOnly(world, first);
  world.history.undo();
  expect(world.selection.scene).toBe(first);
});

test("undoing within a scene that lies in another one stays there, until the outer one is gone", () => {
  const world = createTestWorld();
  const scene = { Geometry: 0, Scene: {} };
  const [outer, inner, other] = instantiateEntityRows(world, [
    { id: "1", eid: 1, ...scene },
    { id: "2", eid: 2, ...scene, ChildOf: 1 },
    { id: "3", eid: 3, ...scene },
  ]).values();
  world.history.clear();
  world.history.transaction("Move", () => setComponent(world, inner, world.components.Position, { x: 9 }));
  activateScene(world, inner);
  world.history.undo();
  expect(world.selection.scene).toBe(inner);
  // The inner scene goes with the outer one. Undo brings both back, so the inner one can be opened
  // again, and the redo then has to leave it for the one scene that remains.
  deleteEntity(world, outer);
  world.history.undo();
  activateScene(world, inner);
  world.history.redo();
  expect(world.selection.scene).toBe(other);
});

test("entities find their place in the tree, and may not stand in their own", () => {
  const world = createTestWorld();
  const { Group, ItemIndex, Selected, Cache, Interactive } = world.components;
  const [a, b, c, d] = Array.from({ length: 4 }, () => createEntity(world));
  for (const eid of [a, b, c, d]) attachComponent(world, eid, Group);
  appendChild(world, b, a);
  appendChild(world, c, b);
  // Three refusals: a under c would close a ring, c already stands under b, and a is not the
  // direct parent of c. The list checked below shows that they changed nothing: a holds just b and
  // d.
  expect(() => appendChild(world, a, c)).toThrow("Cannot parent entity into its own subtree");
  expect(() => appendChild(world, c, a)).toThrow("Entity already has a parent");
  expect(() => removeChild(world, c, a)).toThrow("Entity is not a child of the specified parent");
  appendChild(world, d, a);
  expect(Cache.children[a]).toEqual([b, d]);
  // A paste with an index that is taken: the newer one lands in front, and undo takes the renumbering back.
  setComponent(world, d, ItemIndex, 0);
  const pasted = createEntity(world);
  attachComponent(world, pasted, Group);
  setComponent(world, pasted, ItemIndex, 0);
  // By now b and d both stand at 0 and the pasted entity brings a third 0, so appending has to
  // renumber the siblings.
  world.history.transaction("Paste", () => appendChild(world, pasted, a));
  expect(Cache.children[a].map((eid) => ItemIndex[eid])).toEqual([0, 1, 2]);
  expect(Cache.children[a].at(-1)).toBe(pasted);
  world.history.undo();
  expect([ItemIndex[b], ItemIndex[d]]).toEqual([0, 0]);

  // The last argument keeps the selection off the history.
  attachComponent(world, b, Selected, false);
  reorderSelection(world, "front");
  expect(Cache.children[a]).toEqual([d, b]);
  // b is in front already, and an order that stays as it is must not leave an empty step to undo.
  const { undoCount } = world.history;
  reorderSelection(world, "front");
  expect(world.history.undoCount).toBe(undoCount);

  refreshInteractive(world);
  // After the undo the pasted group has no parent again, so it counts beside a. The groups b, c
  // and d lie inside another one and are left out.
  expect(queryEntities(world, [Interactive])).toEqual([a, pasted]);
});

test("a sequence gives up its own place, and undo returns it", () => {
  const world = createTestWorld();
  const { Group, Position, Sequential } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Position, { x: 5 });
  // One call adds the tag and the group and drops the position. All of it shares a step, so a
  // single undo has to reverse it together, with the old x.
  attachComponent(world, eid, Sequential);
  expect([hasComponent(world, eid, Group), hasComponent(world, eid, Position)]).toEqual([true, false]);
  world.history.undo();
  expect([hasComponent(world, eid, Group), hasComponent(world, eid, Position)]).toEqual([false, true]);
  expect(Position.x[eid]).toBe(5);
});

test("queries answer for any number of parents without remembering one", () => {
  const world = createTestWorld();
  const { Name, Deleted, Hidden } = world.components;
  // The parent differs from query to query while the other terms stay the same, which is what
  // could fill the memory of queries.
  const ask = (parent: number) => queryEntities(world, [Name, noneOf(Deleted), ChildOf(parent)]);
  const parents = Array.from({ length: 50 }, () => createEntity(world));
  for (const parent of parents) {
    const child = createEntity(world);
    setComponent(world, child, Name, "");
    appendChild(world, child, parent);
    expect(ask(parent)).toEqual([child]);
  }
  // One remembered list of terms, whoever was asked about.
  expect(world.entities.queries.next.get(Name)?.next.size).toBe(1);
  // The result is a list of its own and no live view: hiding its entities while walking through it
  // does not shorten it.
  const listed = queryEntities(world, [Name, noneOf(Hidden)]);
  for (const eid of listed) attachComponent(world, eid, Hidden);
  expect(listed).toHaveLength(50);
  expect(queryEntities(world, [Name, noneOf(Hidden)])).toEqual([]);
  // The star stands for any parent, so its negation finds the entities without one.
  expect(queryEntities(world, [noneOf(ChildOf("*"))])).toEqual(parents);
});

test("an unrecorded creation leaves the ids alone that a redo will want", () => {
  const world = createTestWorld();
  const { Name } = world.components;
  world.history.transaction("Add", () => setComponent(world, createEntity(world), Name, "mine"));
  world.history.undo();
  let other = 0;
  // Untracked work leaves the undone step ready for redo, and that step still wants id 1. Had this
  // entity been given the free id, the redo would write "mine" over the other name.
  world.history.untrack(() => {
    other = createEntity(world);
    setComponent(world, other, Name, "a teammate's");
  });
  world.history.redo();
  expect([Name[1], Name[other]]).toEqual(["mine", "a teammate's"]);
  world.history.undo();
  // This creation is recorded, so the undone step is given up and id 1 can be handed out again.
  // Its name column must be empty by then, or the new entity would start out as "mine".
  const reused = createEntity(world);
  expect([reused, Name[reused]]).toEqual([1, undefined]);
});

test("the owner of a watched key hears of changes inside", () => {
  const world = createTestWorld();
  const { Culled, Key, Name } = world.components;
  const heard: string[] = [];
  // lendSlots returns the function that puts the slot back; onTestFinished runs it even if an
  // expectation fails.
  onTestFinished(lendSlots(templates, { keyChanged: (_world, key) => void heard.push(key) }));
  const [host, child] = [createEntity(world), createEntity(world)];
  setComponent(world, host, Key, "velk:one");
  // The key sits on the host while the changes below happen to the child, so the report has to
  // find its way up the tree.
  appendChild(world, child, host);
  const unwatch = watchKey(world, "velk:one");
  setComponent(world, child, Name, "x");
  attachComponent(world, child, Culled, false);
  detachComponent(world, child, Culled, false);
  unwatch();
  setComponent(world, child, Name, "y");
  expect(new Set(heard)).toEqual(new Set(["velk:one"]));
  // Counted after the last rename, so a report that still came through after unwatch would be one
  // too many.
  expect(heard).toHaveLength(2);
  expect(parentOf(world, child)).toBe(host);
});
