/*
 * Tests undo and redo on worlds whose writes and deletions land in a map of rows, so that what is
 * stored can be compared with what is alive. The main test runs random lists of actions: `perform`
 * turns a small record into one kind of edit, transactions group the edits or fail on purpose, and
 * `pictureOf` gives the states to compare once everything is undone or redone. The other tests fix
 * single cases with known values, several of them mixing steps with changes made outside the
 * history, by passing `false` or through `untrack`.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { keyframesOf, replaceTrackKeyframes, toggleChannelKeyframe } from "../animation";
import { resizeEntity } from "../geometry/resize";
import { type EntityRow, instantiateEntityRows, serializeEntityRow } from "../rows";
import {
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  deleteEntity,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  HISTORY_LIMIT,
  hasComponent,
  isLayer,
  noneOf,
  type PaintKind,
  parentOf,
  queryEntities,
  removeChild,
  reorderSelection,
  selectEntitiesOnly,
  selectInStep,
  setComponent,
} from ".";
import { removeStoreEntity } from "./store";

/** A world whose store keeps rows as a project's database would. */
function storedWorld() {
  const rows = new Map<number, EntityRow>();
  const store = createInertStore();
  // The row is made at the moment a write is asked for. A change that forgets to ask leaves an old
  // row behind, which the comparison with the living entities then shows.
  store.queue.scheduleWrite = (world, eid) => void rows.set(eid, serializeEntityRow(world, eid));
  store.queue.scheduleDelete = (_world, eid) => void rows.delete(eid);
  const world = createEditorWorld("test", { currentTime: 0 } as AudioContext, store);
  return { world, rows };
}

const liveEntities = (world: EditorWorld) => queryEntities(world, [noneOf(world.components.Deleted)]);

/** All that undo has to bring back: what is stored, and the lists that drawing reads. */
function pictureOf(world: EditorWorld) {
  const { Cache, Computed, Group, Size } = world.components;
  // An empty list counts the same as a missing one, since undoing the first child of a parent may
  // leave either. Entities that are not layers get `false` in place of their times.
  return liveEntities(world).map((eid) => ({
    row: serializeEntityRow(world, eid),
    lists: Object.entries(Cache).map(([name, column]) => [name, column[eid]?.length ? column[eid] : []]),
    timing: isLayer(world, eid) && [Computed.delay[eid], Computed.start[eid], Computed.end[eid]],
    // A group is as large as its content, which the transforms work out.
    size: hasComponent(world, eid, Size) &&
      !hasComponent(world, eid, Group) && [Computed.width[eid], Computed.height[eid]],
  }));
}

/**
 * The ids are fixed because tests below name them: frame 1 holds layers 2 and 3 and group 4, layer
 * 5 is in the group, and paint 6 belongs to layer 2.
 */
function startWorld(world: EditorWorld): void {
  const shape = { Geometry: 0, Size: { width: 100, height: 50 } };
  instantiateEntityRows(world, [
    { id: "1", eid: 1, ...shape, Scene: {}, Name: "Frame", Position: { x: 0, y: 0 } },
    { id: "2", eid: 2, ...shape, ItemIndex: 0, ChildOf: 1, Constraint: { horizontal: 3, vertical: 4 } },
    { id: "3", eid: 3, ...shape, ItemIndex: 1, ChildOf: 1, Position: { x: 9, y: 9 } },
    { id: "4", eid: 4, Group: {}, ItemIndex: 2, ChildOf: 1 },
    { id: "5", eid: 5, ...shape, ItemIndex: 0, ChildOf: 4 },
    { id: "6", eid: 6, Paint: 0, Color: 0xff0000, ItemIndex: 0, ChildOf: 2 },
  ]);
}

interface Edit {
  kind: string;
  a: number;
  b: number;
  n: number;
}

const CHANNELS = ["position.x", "opacity", "color", "width"];

/** One action of a person. `a` and `b` pick entities, `n` is whatever the action needs a number for. */
function perform(world: EditorWorld, { kind, a, b, n }: Edit): void {
  const c = world.components;
  const live = liveEntities(world);
  // Without a layer the picks below would be taken modulo 0 and come out undefined.
  if (!live.some((eid) => isLayer(world, eid))) return;
  const layers = live.filter((eid) => isLayer(world, eid));
  // The numbers wrap around the lists: with 6 living entities, 7 picks the one at index 1. Both
  // picks may be the same entity, which the edits have to bear.
  const [first, second] = [live[a % live.length], live[b % live.length]];
  const [layer, other] = [layers[a % layers.length], layers[b % layers.length]];
  const edits: Record<string, () => void> = {
    create() {
      const eid = createEntity(world);
      setComponent(world, eid, c.Geometry, 0);
      setComponent(world, eid, c.Position, { x: n });
      if (b % 2) appendChild(world, eid, layer);
      // Only odd numbers get here, so the index is 1 or 3; otherwise the entity is left without
      // one.
      if (n % 2) setComponent(world, eid, c.ItemIndex, n % 4);
    },
    move: () => setComponent(world, first, c.Position, { [n % 2 ? "x" : "y"]: n }),
    name: () => setComponent(world, first, c.Name, `${n}`),
    stroke: () =>
      setComponent(world, first, c.StrokeStyle, n % 2 ? { dash: [n % 5, 2] } : { dashGap: n % 3 }),
    style: () =>
      setComponent(
        world,
        first,
        c.TextStyle,
        n % 2 ? { fontSize: n } : { openType: n % 3 ? `liga ${n % 3}` : "" },
      ),
    delay: () => setComponent(world, first, c.Delay, n),
    trim: () => setComponent(world, first, c.Trim, { start: n }),
    paint: () => setComponent(world, first, c.Paint, (n % 3) as PaintKind),
    index: () => setComponent(world, first, c.ItemIndex, n % 5),
    mask: () => (n % 2 ? attachComponent : detachComponent)(world, layer, c.IsMask),
    hide: () => (n % 2 ? attachComponent : detachComponent)(world, first, c.Hidden),
    group: () => attachComponent(world, layer, c.Group),
    sequence: () => (n % 3 ? attachComponent : detachComponent)(world, layer, c.Sequential),
    strip: () => detachComponent(world, first, [c.Position, c.Size, c.Trim, c.StrokeStyle, c.Delay][n % 5]),
    parent() {
      const parent = parentOf(world, first);
      // A move takes two calls. Inside a transaction a refused new parent undoes the removal too;
      // in a bare action the removal stands as a step of its own.
      if (parent !== null) removeChild(world, first, parent);
      appendChild(world, first, other);
    },
    unparent() {
      const parent = parentOf(world, first);
      if (parent !== null) removeChild(world, first, parent);
    },
    reorder() {
      // The selection is set up without steps, so that only the reordering itself has to be
      // undone.
      detachEverywhere(world, c.Selected, false);
      attachComponent(world, layer, c.Selected, false);
      attachComponent(world, other, c.Selected, false);
      // Multiples of 3 go to the front and those with remainder 1 to the back. The rest give a
      // number from 0 to 3: 8 gives 0, 5 gives 1.
      reorderSelection(world, n % 3 === 0 ? "front" : n % 3 === 1 ? "back" : n % 4);
    },
    resize: () => resizeEntity(world, first, n % 2 ? { width: n } : { height: n }),
    key() {
      // Written straight into the column, which records no step, so that keys are toggled at
      // differing local times.
      c.Computed.localTime[first] = b % 30;
      toggleChannelKeyframe(world, first, CHANNELS[n % CHANNELS.length]);
    },
    animate() {
      const animator = createEntity(world);
      setComponent(world, animator, c.TextAnimator, { motion: 20 });
      appendChild(world, animator, layer);
      replaceTrackKeyframes(world, animator, "textAnimator.progress", [{ time: n, value: 1 }]);
    },
    retime() {
      // Takes the track with the lowest id, as queries answer in ascending order. Without a track
      // or a key the edit does nothing.
      const track = queryEntities(world, [c.KeyframeTrack, noneOf(c.Deleted)])[0];
      const key = track === undefined ? undefined : keyframesOf(world, track)[0];
      if (key !== undefined) setComponent(world, key, c.Keyframe, { time: n });
    },
    delete: () => deleteEntity(world, first),
    copy: () =>
      void instantiateEntityRows(
        world,
        [first, second]
          .filter((eid, at) => !at || eid !== first)
          .map((eid) => serializeEntityRow(world, eid)),
      ),
  };
  edits[kind]();
}

/**
 * Each name has to be a key of the table in `perform`. A wrong one throws a TypeError, which
 * `attempt` passes on, so the test fails instead of skipping the edit.
 */
const KINDS = [
  "create",
  "move",
  "name",
  "stroke",
  "style",
  "delay",
  "trim",
  "paint",
  "index",
  "mask",
  "hide",
  "group",
  "sequence",
  "strip",
  "parent",
  "unparent",
  "reorder",
  "resize",
  "key",
  "animate",
  "retime",
  "delete",
  "copy",
];

/**
 * `a` and `b` may exceed the number of entities, as `perform` wraps them. `n` starts at 1, so a
 * resize is not asked for a side of 0.
 */
const edit = fc.record({
  kind: fc.constantFrom(...KINDS),
  a: fc.nat(50),
  b: fc.nat(50),
  n: fc.integer({ min: 1, max: 60 }),
});
/**
 * Edits of one action. With `fails` the last of them throws; with `inner` they are a part that fails alone; with
 * `bare` each is a step, or several, of its own.
 */
const action = fc.record({
  edits: fc.array(edit, { minLength: 1, maxLength: 3 }),
  fails: fc.boolean(),
  inner: fc.boolean(),
  bare: fc.boolean(),
  undo: fc.nat(9),
});

// More runs, as once in a while by hand: RUNS=500 EDITS=100 npx vitest run --project unit undo.test
const numRuns = Number(process.env.RUNS ?? 25);
/**
 * Counts actions, not edits: 25 actions of up to 3 edits make at most 75.
 */
const maxLength = Number(process.env.EDITS ?? 25);

test("a redo gives a side that was never set the length it had the first time", () => {
  const { world } = storedWorld();
  const { Computed, Size } = world.components;
  const text = createEntity(world);
  // Put into the column by hand, as if the text had been measured. Setting only a width takes the
  // height from here, so the redo must give 40 again and not the 90 found by then.
  Computed.height[text] = 40;
  setComponent(world, text, Size, { width: 200 });
  world.history.undo();
  Computed.height[text] = 90;
  world.history.redo();
  expect([Size.width[text], Size.height[text]]).toEqual([200, 40]);
});

test("a redone frame still has what was set on it without a step", () => {
  const { world, rows } = storedWorld();
  const { LayoutGuides, Scene } = world.components;
  const frame = world.history.transaction("Add scene", () => {
    const eid = createEntity(world);
    attachComponent(world, eid, Scene);
    return eid;
  });
  // This belongs to no step, so the step that made the frame knows nothing of it. Its redo has to
  // bring it back all the same, and into the stored row.
  setComponent(world, frame, LayoutGuides, { entries: [{ id: "a" }] }, false);
  world.history.undo();
  expect(rows.has(frame)).toBe(false);
  world.history.redo();
  expect(rows.get(frame)?.LayoutGuides).toEqual({ entries: [{ id: "a" }] });
});

test("undoing everything gives the world from before, redoing everything the one from after", () => {
  fc.assert(
    fc.property(fc.array(action, { maxLength, size: "max" }), (actions) => {
      const { world, rows } = storedWorld();
      const { history } = world;
      startWorld(world);
      // Loading the first rows must not count as a step, or undoing everything would go back
      // beyond `before`.
      history.clear();
      const before = pictureOf(world);
      /** Old steps were dropped, so the start can't be reached. */
      let full = false;

      // Swallows only planned failures and refusals, known by how their message begins. Anything
      // else is thrown on and fails the run.
      const attempt = (work: () => void) => {
        try {
          work();
        } catch (error) {
          // Refused parents are part of the game.
          if (!/^(planned|Cannot parent|Entity)/.test((error as Error).message)) throw error;
        }
      };
      // The map keeps the order of insertion, while living entities are listed by ascending id.
      const sorted = () => [...rows.values()].sort((a, b) => a.eid - b.eid);
      const live = () => liveEntities(world).map((eid) => serializeEntityRow(world, eid));
      for (const { edits, fails, inner, bare, undo } of actions) {
        // Stays true once set: a later undo lowers the count but doesn't bring a dropped step
        // back.
        full ||= history.undoCount === HISTORY_LIMIT;
        const run = () => {
          for (const each of edits) perform(world, each);
          if (fails) throw new Error("planned");
        };
        // Here `fails`, `inner` and `undo` are ignored. The rows aren't compared either; the next
        // action with a transaction, or the end of the run, does that.
        if (bare) {
          for (const each of edits) attempt(() => perform(world, each));
          continue;
        }
        // Only a failure of the outer transaction must leave the world as it was. With `inner` the
        // outer one goes through and keeps the name it has set.
        const untouched = fails && !inner ? pictureOf(world) : null;
        attempt(() =>
          history.transaction("Action", () => {
            if (!inner) return run();
            // Gives the outer transaction a change of its own before the part fails. The error is
            // caught inside it, so only the part is taken back.
            setComponent(world, 1, world.components.Name, `${undo}`);
            attempt(() => history.transaction("Part", run));
          }),
        );
        if (untouched) expect(pictureOf(world)).toEqual(untouched);
        // 0 leaves the action undone, 1 undoes and redoes it, and 2 to 9 leave it alone. If the
        // action made no step, an earlier one is undone instead.
        if (undo === 0) history.undo();
        if (undo === 1) {
          history.undo();
          history.redo();
        }
        expect(sorted()).toEqual(live());
      }

      full ||= history.undoCount === HISTORY_LIMIT;
      const after = pictureOf(world);
      while (history.canUndo) history.undo();
      if (!full) expect(pictureOf(world)).toEqual(before);
      expect(sorted()).toEqual(live());
      while (history.canRedo) history.redo();
      expect(sorted()).toEqual(live());
      // An action left undone at the end would be redone as well, which leads beyond `after`. Runs
      // with any such action are left out of this comparison.
      if (!actions.some(({ undo }) => undo === 0)) expect(pictureOf(world)).toEqual(after);
      // `pictureOf` reads the computed columns by id, which doesn't tell whether the component is
      // still attached.
      expect(hasComponent(world, 1, world.components.Computed)).toBe(true);
    }),
    { numRuns, seed: Number(process.env.SEED ?? 7) },
  );
}, 600_000);

test("a step is undone also where something that was selected before it is gone for good", () => {
  const { world } = storedWorld();
  startWorld(world);
  const { Position, Selected } = world.components;
  const gone = createEntity(world);
  selectEntitiesOnly(world, [2, gone]);
  world.history.transaction("Move", () => {
    setComponent(world, 3, Position, { x: 50 });
    selectInStep(world, [3]);
  });
  // This removal runs no hooks and records no step, so the selection from before the move still
  // names an id that no longer exists.
  removeStoreEntity(world.entities, gone);
  world.history.undo();
  expect(Position.x[3]).toBe(9);
  expect([...queryEntities(world, [Selected])]).toEqual([2]);
});

test("undo takes back the fields that its step changed, not what somebody else set in the same component", () => {
  const { world } = storedWorld();
  const { TextStyle, Position } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, TextStyle, { fontSize: 20, fontFamily: "Inter" });
  setComponent(world, eid, Position, { x: 1, y: 1 });
  world.history.transaction("Mine", () => {
    setComponent(world, eid, TextStyle, { fontSize: 40 });
    // `y` is given but stays 1, so it isn't part of what the step changed. That is why the 7 set
    // later outlives the undo.
    setComponent(world, eid, Position, { x: 5, y: 1 });
  });
  setComponent(world, eid, TextStyle, { fontFamily: "Lora" }, false);
  setComponent(world, eid, Position, { y: 7 }, false);
  world.history.undo();
  expect([TextStyle.fontSize[eid], TextStyle.fontFamily[eid]]).toEqual([20, "Lora"]);
  expect([Position.x[eid], Position.y[eid]]).toEqual([1, 7]);
  world.history.redo();
  expect([TextStyle.fontSize[eid], TextStyle.fontFamily[eid]]).toEqual([40, "Lora"]);
});

test("a redo sets only what its step changed, not what somebody else has set meanwhile", () => {
  const { world } = storedWorld();
  const { Position } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Position, { x: 0, y: 20 });
  // Only `x` changes here. Undo and redo therefore move it between 0 and 10 and leave the 70
  // alone.
  setComponent(world, eid, Position, { x: 10, y: 20 });
  world.history.undo();
  setComponent(world, eid, Position, { y: 70 }, false);
  world.history.redo();
  expect([Position.x[eid], Position.y[eid]]).toEqual([10, 70]);
  world.history.undo();
  expect([Position.x[eid], Position.y[eid]]).toEqual([0, 70]);
});

test("a redo brings a drag to its end, also when something else was set meanwhile", () => {
  const { world } = storedWorld();
  const { Position } = world.components;
  const [eid, other] = [createEntity(world), createEntity(world)];
  for (const each of [eid, other]) setComponent(world, each, Position, { x: 0, y: 0 });
  world.history.transaction("Drag", () => {
    // The three calls follow a drag: the first move, a move without a step, and a last call with
    // values that are already there. The redo must end at 30 and 40, not at the 1 and 2 of the
    // first move.
    setComponent(world, eid, Position, { x: 1, y: 2 }, "onwards");
    setComponent(world, eid, Position, { x: 30, y: 40 }, false);
    setComponent(world, eid, Position, { x: 30, y: 40 });
  });
  world.history.undo();
  expect([Position.x[eid], Position.y[eid]]).toEqual([0, 0]);
  setComponent(world, other, Position, { x: 5 }, false);
  world.history.redo();
  expect([Position.x[eid], Position.y[eid]]).toEqual([30, 40]);
});

test("an undo after a redo takes back no more than the first one", () => {
  const { world } = storedWorld();
  const { Template } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Template, { family: "carousel", params: { count: 2 }, program: "one" });
  setComponent(world, eid, Template, { params: { count: 1 } });
  setComponent(world, eid, Template, { program: "two" }, false);
  // The second undo must restore only `params`, as the first did. Had the redo noted the whole
  // component as changed, `program` could be put back too.
  for (const step of ["undo", "redo", "undo"] as const) world.history[step]();
  expect([Template.params[eid], Template.program[eid]]).toEqual([{ count: 2 }, "two"]);
});

test("an undo brings nothing back that an earlier step has lost when it was redone", () => {
  const { world } = storedWorld();
  const { Template } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Template, { family: "carousel", program: "one" });
  setComponent(world, eid, Template, { program: "two" }, false);
  setComponent(world, eid, Template, { params: { count: 1 } });
  for (const step of ["undo", "undo", "redo", "redo"] as const) world.history[step]();
  // Which program the two redos leave is not fixed here. What counts is that undoing the change of
  // `params` doesn't touch it.
  const program = Template.program[eid];
  world.history.undo();
  expect(Template.program[eid]).toBe(program);
});

test("undoing a layer leaves no trace of it where somebody else has put it meanwhile", () => {
  const { world } = storedWorld();
  startWorld(world);
  const [frame, group] = [1, 4];
  const made = world.history.transaction("Draw", () => {
    const eid = createEntity(world);
    setComponent(world, eid, world.components.Geometry, 0);
    appendChild(world, eid, frame);
    return eid;
  });
  // The step knows only the frame as parent, as this move is not recorded. Undoing it must clear
  // the layer from the group's list too.
  world.history.untrack(() => {
    removeChild(world, made, frame);
    appendChild(world, made, group);
  });
  world.history.undo();
  expect([frame, group].map((eid) => world.components.Cache.children[eid]!.includes(made))).toEqual([
    false,
    false,
  ]);
});

test("an adjustment is stored without a target that is deleted, whose number another layer may get", () => {
  const { world, rows } = storedWorld();
  startWorld(world);
  const { AdjustmentLayer, AdjustTargets } = world.components;
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  setComponent(world, adjustment, AdjustTargets, { eids: [2, 3] });
  const stored = () => (rows.get(adjustment)!.AdjustTargets as { eids: number[] }).eids;
  // The adjustment itself isn't edited, yet its row has to be written anew, because the map keeps
  // what was serialized last.
  deleteEntity(world, 2);
  expect(stored()).toEqual([3]);
  world.history.undo();
  expect(stored()).toEqual([2, 3]);
});

test("a step in which everything stays as it was is none, and what was undone can still be redone", () => {
  const { world } = storedWorld();
  const { Position, Rotation } = world.components;
  startWorld(world);
  world.history.clear();
  const change = (x: number) =>
    world.history.transaction("Move", () => {
      setComponent(world, 2, Position, { x });
      setComponent(world, 2, Rotation, x);
    });
  change(30);
  change(50);
  world.history.undo();
  // The values are 30 already after the undo, so nothing changes. One step remains to be undone,
  // and the step to 50 can still be redone; the single call below must not disturb that either.
  change(30);
  setComponent(world, 2, Rotation, 30);
  expect([world.history.undoCount, world.history.canRedo]).toEqual([1, true]);
  world.history.redo();
  expect(Position.x[2]).toBe(50);
});
