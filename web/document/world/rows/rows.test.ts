/*
 * Checks that entity rows survive the way into a world and back, and that derived data is right
 * once they are in. Rows go in through `instantiateEntityRows`, or `applyComponentRecord` for an
 * entity that already exists, and results are read from the component arrays or by serializing
 * again. The eids in the rows are only labels: the entities get new ids, so tests look them up in
 * the returned map. Two tests compare the tables of stored fields with other parts of the world,
 * and the last ones cover template settings whose list entries lie apart.
 */
import { describe, expect, test } from "vitest";
import { keyframesOf, lengthProperties, propertyOf, recordAutoKeyframe } from "../animation";
import {
  attachComponent,
  type Component,
  createEntity,
  hasComponent,
  parentOf,
  queryEntities,
  setComponent,
} from "../core";
import { createTestWorld } from "../core/testing";
import {
  applyComponentRecord,
  type EntityRow,
  instantiateEntityRows,
  putEntriesTogether,
  serializeEntityRow,
  takeEntriesApart,
} from ".";
import { STORED_COMPONENTS, storedNames } from "./stored";

/**
 * A copy has its own ids and may have another parent, so these four fields are left out when two
 * rows are compared.
 */
const withoutIds = ({ id, eid, ChildOf, velkEntityId, ...fields }: EntityRow) => fields;

describe("entity rows", () => {
  test("find a hook for each component that holds something, or it would be dropped", () => {
    const { components, hooks } = createTestWorld();
    const deaf = STORED_COMPONENTS.filter(({ name }) => {
      // A tag is attached without a value, so it needs no set hook; every other stored component
      // does.
      const store = components[name] as Component;
      return !("tag" in store) && !hooks.set.has(store);
    });
    expect(deaf.map(({ name }) => name)).toEqual([]);
  });

  test("name as lengths what keyframes take for one", () => {
    const lengths = storedNames((stored) => stored.lengths) as string[];
    const components = lengthProperties("look").map((name) => propertyOf(name)!.from!.split(".")[0]!);
    // This looks one way only: a component stored with lengths that no keyframe property uses
    // passes too.
    expect(components.filter((name) => !lengths.includes(name))).toEqual([]);
  });

  test("come back as they were written", () => {
    const world = createTestWorld();
    const eid = createEntity(world);
    // One row with fields of many kinds, which no real entity need combine. Its letter spacing has
    // `letterSpacingUnit`, and 0.25 comes back as 0.25.
    const record: Record<string, unknown> = {
      Geometry: 3,
      LayoutGuides: { entries: [{ kind: "columns", count: 3 }] },
      Name: "Shape",
      ItemIndex: 4,
      Position: { x: 1.25, y: -2 },
      Size: { width: 120.5, height: 30 },
      Appearance: { opacity: 0.5, blendMode: 1 },
      VectorPath: { paths: [{ d: "M0 0 L10 0", rule: "evenodd" }], w: 10, h: 10, polygon: 5 },
      StrokeStyle: { width: 2, join: 1, cap: 0, miterLimit: 3, align: 2, dash: [4, 2], sides: [1, 2, 3, 4] },
      Hidden: true,
      Keyframe: { time: 3, value: 0, easing: "", path: "M0 0 L0.333333 0 L1 1 Z" },
      TextStyle: { fontSize: 32, letterSpacing: 0.25, letterSpacingUnit: 1, openType: '"liga" 0' },
      Delay: 12,
    };
    instantiateEntityRows(world, [{ id: "1", eid: 1, ...record }]);
    // Relies on ids being handed out in sequence: the row's entity is the next one after `eid`.
    const row = serializeEntityRow(world, eid + 1);
    expect(row).toMatchObject(record);
    // The trip through JSON shows that the row holds nothing that text can't carry. It also drops
    // undefined fields, so the copy below is put through it as well.
    const stored = JSON.parse(JSON.stringify(row)) as EntityRow;
    const copy = instantiateEntityRows(world, [stored]).get(eid + 1)!;
    expect(withoutIds(JSON.parse(JSON.stringify(serializeEntityRow(world, copy))))).toEqual(
      withoutIds(stored),
    );
    expect(serializeEntityRow(world, copy).velkEntityId).not.toBe(row.velkEntityId);
  });

  test("in any order keep keyframes and sizes, and meet their new parents", () => {
    const world = createTestWorld();
    // Entities 1 to 7 exist first, so the row eids 1 to 4 are also ids in the world. A parent or
    // target that was not mapped to its new entity would point at one of these.
    const outside = 7;
    for (let eid = 1; eid <= outside; eid++) createEntity(world);
    // Row 10 comes before its parent 3, and 3 before its parent 1. `parentsFirst` follows that
    // chain and applies 1, 3, 10, then 2 and 4.
    const created = instantiateEntityRows(world, [
      { id: "10", eid: 10, Keyframe: { time: 0, value: 5, easing: "linear" }, ChildOf: 3 },
      {
        id: "2",
        eid: 2,
        Geometry: 0,
        Size: { width: 400, height: 50 },
        Constraint: { horizontal: 3, vertical: 0 },
        ChildOf: 1,
      },
      { id: "3", eid: 3, KeyframeTrack: { property: "position.x" }, ChildOf: 1 },
      {
        id: "1",
        eid: 1,
        Geometry: 0,
        Scene: {},
        Position: { x: 5, y: 0 },
        Size: { width: 1920, height: 1080 },
      },
      { id: "4", eid: 4, AdjustTargets: { eids: [2, 99] }, ChildOf: outside },
    ]);
    const { Keyframe, Computed, Cache, AdjustTargets } = world.components;
    const at = (eid: number) => created.get(eid)!;
    expect(queryEntities(world, [Keyframe])).toEqual([at(10)]);
    // Row 2 has a constraint and a parent with a size, yet keeps its stored 400, because layout is
    // suspended while rows are applied.
    expect(Computed.width[at(2)]).toBe(400);
    expect(Cache.children[at(1)]).toEqual([at(2)]);
    expect(Cache.keyframeTracks[at(1)]).toEqual([at(3)]);
    // Target 2 becomes the new entity; 99 is neither among the rows nor accepted by
    // `isTargetHere`, which by default accepts none, so it is dropped.
    expect(AdjustTargets.eids[at(4)]).toEqual([at(2)]);
    expect(parentOf(world, at(4))).toBe(outside);
  });

  test("read letter spacing from before it was a share of the font size", () => {
    const world = createTestWorld();
    const [text, range] = [createEntity(world), createEntity(world)];
    applyComponentRecord(world, text, { Chars: "a", TextStyle: { fontSize: 32, letterSpacing: 8 } });
    // The range has no font size of its own: 8 / 32 of the text gives its 0.25. Fields are read
    // before the parent is set, so `read` is handed the whole record, `ChildOf` included.
    applyComponentRecord(world, range, { TextRange: {}, TextStyle: { letterSpacing: 8 }, ChildOf: text });
    expect(world.components.TextStyle.letterSpacing.slice(text, range + 1)).toEqual([0.25, 0.25]);
  });

  test("cost only themselves when one can't be read", () => {
    const world = createTestWorld();
    const errors: unknown[] = [];
    const { error } = console;
    console.error = (...parts) => errors.push(parts);
    // No row or entity has the id 77, so setting the parent throws after the name has been
    // applied. The half-filled entity is deleted, but stays in the map.
    const created = instantiateEntityRows(world, [
      { id: "1", eid: 1, Name: "lost", ChildOf: 77 },
      { id: "2", eid: 2, Name: "kept" },
    ]);
    console.error = error;
    expect(errors).toHaveLength(1);
    expect(hasComponent(world, created.get(1)!, world.components.Deleted)).toBe(true);
    expect(world.components.Name[created.get(2)!]).toBe("kept");
  });
});

test("a keyframe is written for an edit, not for its undo", () => {
  const world = createTestWorld();
  const { Computed, Geometry, Keyframe, KeyframeTrack, Position } = world.components;
  const created = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Position: { x: 10, y: 0 } },
    { id: "2", eid: 2, KeyframeTrack: { property: "position.x" }, ChildOf: 1 },
    { id: "3", eid: 3, Keyframe: { time: 0, value: 10, easing: "linear" }, ChildOf: 2 },
  ]);
  const [layer, track] = [created.get(1)!, created.get(2)!];
  const keys = () => keyframesOf(world, track).map((key) => [Keyframe.time[key], Keyframe.value[key]]);
  expect([hasComponent(world, layer, Geometry), hasComponent(world, track, KeyframeTrack)]).toEqual([
    true,
    true,
  ]);
  // Leaves the edit below as the one step that `undo` can take back.
  world.history.clear();
  setComponent(world, layer, Position, { x: 50 });
  expect(keys()).toEqual([[0, 50]]);
  // At another time, a keyframe written by the undo would show up as a second one at 12 instead of
  // hiding in the first.
  Computed.localTime[layer] = 12;
  world.history.undo();
  expect(keys()).toEqual([[0, 10]]);
  expect(Position.x[layer]).toBe(10);
  // Asked for directly, a keyframe at 12 does appear, so its absence above is due to the undo.
  recordAutoKeyframe(world, layer, "position.x");
  expect(keys()).toEqual([
    [0, 10],
    [12, 10],
  ]);
});

test("the waveform that a selected sound shows is no part of what is stored", () => {
  const world = createTestWorld();
  const created = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Audio: {} },
    { id: "2", eid: 2, Paint: 6, Hidden: true, ChildOf: 1 },
  ]);
  const [clip, waveform] = [created.get(1)!, created.get(2)!];
  attachComponent(world, clip, world.components.Selected, false);
  // Selecting the sound takes `Hidden` off its waveform in the world, while the row must still say
  // true.
  expect(hasComponent(world, waveform, world.components.Hidden)).toBe(false);
  expect(serializeEntityRow(world, waveform).Hidden).toBe(true);
});

test("a template of an older project has the same photos, each with its settings", () => {
  const world = createTestWorld();
  // Two equal pins must stay two entries with different ids, and the empty `waves` must stay a
  // list. Photo "a" also occurs twice, and the tint belongs to the empty place between.
  const params = {
    gap: 8,
    __velkSlotTints: [null, { color: "#ff0000" }],
    pins: [{ c: 1 }, { c: 1 }],
    waves: [],
  };
  const stored = { family: "carousel", params, images: ["a", "", "a"] };
  const [eid] = instantiateEntityRows(world, [{ id: "1", eid: 1, Template: stored }]).values();
  const { images, ...now } = putEntriesTogether(world.components.Template.params[eid!]!);
  expect([now, images]).toEqual([params, stored.images]);
});

test("of a photo that one person removed and another one moved nothing is left, and empty places stay", () => {
  // The tints reach further than the images, which makes five photos. The fourth has nothing set
  // and is kept as `hidden: false`; without any value it would be dropped and the tint would move
  // up one place.
  const settings = {
    images: ["a", "", "b"],
    __velkSlotTints: [null, null, null, null, { color: "#ff0000" }],
  };
  const apart = takeEntriesApart(settings);
  // The photos have places 1 to 5, so 1.5 would fall between the first two. With a place but no
  // values it is left out; otherwise `images` would gain an empty item there.
  expect(putEntriesTogether({ ...apart, "photos/gone": 1.5 })).toEqual(settings);
});
