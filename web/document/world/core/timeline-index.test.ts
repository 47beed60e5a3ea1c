/*
 * Builds a small frame from rows and checks the order and nesting of its timeline, then that a
 * track added later appears at once and goes with undo. The index is made when it is read, so no
 * test step waits for the announcement to readers.
 */
import { expect, test } from "vitest";
import { ensureKeyframeTrack } from "../animation";
import { instantiateEntityRows } from "../rows";
import { activateScene } from ".";
import { createTestWorld } from "./testing";
import type { TimelineRow } from "./timeline-index";

test("lists the layers of the active frame from the front, with their animated parts", () => {
  const world = createTestWorld();
  expect(world.timelineIndex()).toEqual({ root: null, layers: [] });
  const track = { KeyframeTrack: { property: "color" } };
  instantiateEntityRows(world, [
    { id: "1", eid: 1, Geometry: 0, Scene: {} },
    { id: "2", eid: 2, Geometry: 0, ItemIndex: 0, ChildOf: 1 },
    { id: "3", eid: 3, Geometry: 0, ItemIndex: 1, ChildOf: 1 },
    { id: "4", eid: 4, Paint: 0, ItemIndex: 0, ChildOf: 2 },
    { id: "5", eid: 5, Paint: 0, ItemIndex: 1, ChildOf: 2 },
    { id: "6", eid: 6, ...track, ChildOf: 5 },
    { id: "7", eid: 7, KeyframeTrack: { property: "opacity" }, ChildOf: 2 },
  ]);
  activateScene(world, 1);
  const shape = (row: TimelineRow): unknown => [
    row.eid,
    ...row.children.map(shape),
    ...(row.velkMergedTracks ? [{ tracks: row.velkMergedTracks.map(shape) }] : []),
  ];
  // Layer 3 has the higher ItemIndex and comes first. In layer 2 the track precedes the paints;
  // paint 4 has nothing to expand and is dropped, and paint 5 carries track 6 on its own row.
  expect(world.timelineIndex().layers.map(shape)).toEqual([[3], [2, [7], [5, { tracks: [[6]] }]]]);

  world.history.clear();
  const added = ensureKeyframeTrack(world, 3, "opacity");
  expect(world.timelineIndex().layers.map(shape)[0]).toEqual([3, [added]]);
  while (world.history.canUndo) world.history.undo();
  expect(world.timelineIndex().layers.map(shape)[0]).toEqual([3]);
});
