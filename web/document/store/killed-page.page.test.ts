/*
 * Makes random edits to one project while a second loop keeps restoring the same project id into
 * fresh worlds, as another page would. The loops share `states`, the content after each finished
 * step, and `isEditing`, which ends the second loop. A restored world must match one of those
 * states, so half a step on disk fails the test.
 */
import { seededRandom } from "@ground/basics";
import "@canvas/run/parts";
import {
  appendChild,
  createEditorWorld,
  createEntity,
  deleteEntity,
  type EditorWorld,
  GeometryKind,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { expect, test } from "vitest";
import { deleteProject, newProjectId, restoreWorld } from ".";

const EDITS = 40;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Entity ids and the query order are part of the text, so a restored world matches only with the
 * same entities under the same ids.
 */
function contentOf(world: EditorWorld): string {
  const { Deleted, Geometry, Paint, Position } = world.components;
  const layers = queryEntities(world, [Geometry, noneOf(Deleted)]).map((eid) => [eid, Position.x[eid]]);
  const fills = queryEntities(world, [Paint, noneOf(Deleted)]).map((eid) => [eid, parentOf(world, eid)]);
  return JSON.stringify([layers, fills]);
}

test.each([1, 2, 3])("whenever the page dies, whole steps are on disk (seed %i)", async (seed) => {
  const random = seededRandom(seed);
  const projectId = newProjectId();
  const openWorld = () => createEditorWorld(projectId, null as unknown as AudioContext);
  const world = openWorld();
  const { Geometry, Paint, Position } = world.components;
  const layers = () => queryEntities(world, [Geometry, noneOf(world.components.Deleted)]);

  function addLayer() {
    const layer = createEntity(world);
    setComponent(world, layer, Geometry, GeometryKind.RECT);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    appendChild(world, fill, layer);
  }
  const steps: (() => unknown)[] = [
    () => world.history.transaction("Add", addLayer),
    () => world.history.transaction("Add two", () => [addLayer(), addLayer()]),
    async () => {
      // The pauses below leave this transaction open while the watcher restores. Half-moved layers
      // never enter `states`, so finding them on disk fails.
      world.history.startTransaction("Drag");
      if (layers().length > 3) deleteEntity(world, layers()[0]!);
      for (const layer of layers()) {
        setComponent(world, layer, Position, { x: Math.round(random() * 1000) });
        await pause(random() * 10);
      }
      if (random() < 0.3) world.history.rollbackTransaction();
      else world.history.commitTransaction();
    },
    () => world.history.undo(),
    () => world.history.redo(),
  ];

  // The empty world is a valid find until the first step is stored.
  const states = [contentOf(world)];
  let isEditing = true;
  /** What another page would find if this one died now. */
  const watching = (async () => {
    while (isEditing) {
      const found = openWorld();
      await restoreWorld(found);
      const content = contentOf(found);
      // The step that has just been made counts as soon as it is on disk.
      await pause(0);
      expect(states).toContain(content);
    }
  })();
  for (let edit = 0; edit < EDITS; edit++) {
    await steps[Math.floor(random() * steps.length)]!();
    states.push(contentOf(world));
    await pause(random() * 10);
  }
  // The flag goes first so that the watcher can end; awaiting it raises its failed expectations,
  // and the project is deleted only after its last read.
  isEditing = false;
  await watching;
  await deleteProject(projectId);
});
