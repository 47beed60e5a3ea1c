/*
 * Checks how resizing a layer carries over to its children, in worlds built from plain rows. Most
 * tests resize a 200 pixel wide frame and read the stored position or size of its one child, whose
 * constraint mode decides what happens. Since each layout is measured against the sizes before it,
 * several tests resize more than once to show that nothing is lost on the way.
 */
import { expect, test } from "vitest";
import { appendChild, ConstraintMode, hasComponent } from "../core";
import { createTestWorld } from "../core/testing";
import { instantiateEntityRows, serializeEntityRow } from "../rows";
import { resizeEntity } from "./resize";

/** A 200 × 100 frame with one child that is pinned as told. */
function frameWith(horizontal: ConstraintMode, x: number, width: number, more: Record<string, unknown> = {}) {
  const world = createTestWorld();
  // The extra components are spread last, so a test can replace the defaults above them, as the
  // group test does with Geometry and Size.
  const created = instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Size: { width: 200, height: 100 } },
    {
      id: "2",
      eid: 2,
      Geometry: 0,
      Position: { x, y: 10 },
      Size: { width, height: 20 },
      Constraint: { horizontal, vertical: ConstraintMode.MIN },
      ChildOf: 1,
      ...more,
    },
  ]);
  // Drops the steps of the setup, so that the undo list holds the resize alone.
  world.history.clear();
  return { world, frame: created.get(1)!, child: created.get(2)! };
}

// The frame grows by 100, from 200 to 300. The right edge moves the child by all of it, 150 to
// 250, the centre by half, 100 to 150. Both edges add it to the width, 50 to 150, and proportions
// multiply by 1.5.
test.each([
  ["the left edge", ConstraintMode.MIN, 20, 40, [20, 40]],
  ["the right edge", ConstraintMode.MAX, 150, 40, [250, 40]],
  ["the centre", ConstraintMode.CENTER, 100, 40, [150, 40]],
  ["both edges", ConstraintMode.STRETCH, 20, 50, [20, 150]],
  ["the proportions", ConstraintMode.SCALE, 20, 40, [30, 60]],
])("a child keeps to %s of its frame, and undo brings it back", (_name, mode, x, width, expected) => {
  const { world, frame, child } = frameWith(mode, x, width);
  const { Computed, Position, Size } = world.components;
  const shown = () => [Position.x[child], Size.width[child]];
  resizeEntity(world, frame, { width: 300 });
  expect(shown()).toEqual(expected);
  expect(world.history.undoLabels).toEqual(["Resize"]);
  // One undo has to bring back frame and child together, computed sizes included.
  world.history.undo();
  expect(shown()).toEqual([x, width]);
  expect([Computed.width[frame], Computed.width[child]]).toEqual([200, width]);
});

test("a child that is stretched stays a pixel wide in a frame too small for it, and is back in a larger one", () => {
  const { world, frame, child } = frameWith(ConstraintMode.STRETCH, 20, 100);
  const { width } = world.components.Size;
  // The child is 100 narrower than its frame. At 80 it would be -20 wide, so it is held at 1 and
  // the constraint notes 101, the frame width at which it is 1 wide by rights. Growth counts from
  // there: at 150 it is 1 + 49 = 50.
  const widths = [80, 60, 150, 200].map((side) => {
    resizeEntity(world, frame, { width: side });
    return width[child];
  });
  expect(widths).toEqual([1, 1, 50, 100]);
});

test("what keeps its proportions in a group follows at each size, however large the group has become", () => {
  const Constraint = { horizontal: ConstraintMode.SCALE, vertical: ConstraintMode.MIN };
  const {
    world,
    frame,
    child: group,
  } = frameWith(ConstraintMode.SCALE, 20, 0, { Geometry: undefined, Size: undefined, Group: {} });
  const { Computed, Size } = world.components;
  const row = { id: "3", eid: 3, Geometry: 0, Size: { width: 40, height: 20 }, Constraint };
  const layer = instantiateEntityRows(world, [row]).get(3)!;
  appendChild(world, layer, group);
  const widths = [
    [300, 40],
    [600, 500],
  ].map(([width, content]) => {
    // Set by hand to show that the group's own width does not matter, only the ratio of the frame:
    // 200 to 300 turns 40 into 60, and 300 to 600 turns 60 into 120.
    Computed.width[group] = content!;
    resizeEntity(world, frame, { width });
    return Size.width[layer];
  });
  expect(widths).toEqual([60, 120]);
  expect(hasComponent(world, group, Size)).toBe(false);
});

test("a child that is stretched gets its size back also in a page that opens the small frame", () => {
  const { world, frame, child } = frameWith(ConstraintMode.STRETCH, 20, 100);
  resizeEntity(world, frame, { width: 60 });
  // The trip through JSON leaves only stored data, so the noted frame width must travel in the
  // rows for the child to find its 100 again.
  const rows = JSON.parse(JSON.stringify([frame, child].map((eid) => serializeEntityRow(world, eid))));
  const other = createTestWorld();
  const opened = instantiateEntityRows(other, rows);
  resizeEntity(other, opened.get(frame)!, { width: 200 });
  expect(other.components.Size.width[opened.get(child)!]).toBe(100);
});

test("keeps proportions in whole pixels, and gives a group no size", () => {
  const { world, frame, child } = frameWith(ConstraintMode.MIN, 0, 40, {
    KeepAspectRatio: { width: 2, height: 1 },
  });
  // The width wins over the height given with it: 301 / 2 = 150.5, rounded to 151, and the 7 is
  // dropped.
  resizeEntity(world, child, { width: 301, height: 7 });
  const { Group, Size } = world.components;
  expect([Size.width[child], Size.height[child]]).toEqual([301, 151]);
  const group = instantiateEntityRows(world, [{ id: "1", eid: 1, Group: {} }]).get(1)!;
  resizeEntity(world, group, { width: 10 });
  expect([hasComponent(world, group, Group), hasComponent(world, group, Size)]).toEqual([true, false]);
  expect(frame).toBeGreaterThan(0);
});

test("a side that was never set stays as long as it is", () => {
  const world = createTestWorld();
  const { Computed, Size } = world.components;
  const layer = instantiateEntityRows(world, [{ id: "1", eid: 1, Geometry: 0 }]).get(1)!;
  // Only the computed size is known here, so the height that was not asked for must come from it.
  Computed.width[layer] = 99;
  Computed.height[layer] = 15;
  resizeEntity(world, layer, { width: 60 });
  expect([Size.width[layer], Size.height[layer]]).toEqual([60, 15]);
});
