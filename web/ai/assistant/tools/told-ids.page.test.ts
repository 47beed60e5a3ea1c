/*
 * Checks that entity numbers aren't given out twice, so that an assistant holding an old number
 * can't hit a newer layer. It tries this after an undo and after a deletion followed by a save and
 * a restore.
 */
import "@canvas/run/parts";
import { createProject, deleteProject, restoreWorld, saveProjectNow } from "@document/store";
import {
  createEditorWorld,
  createEntity,
  deleteEntity,
  type EditorWorld,
  isLive,
} from "@document/world/core";
import { expect, onTestFinished, test } from "vitest";
import { call } from "./testing";

const draw = (world: EditorWorld) => world.history.transaction("Draw", () => createEntity(world));

test("a number that an assistant was told never names another layer, after a restart either", async () => {
  const { id } = await createProject("Film");
  onTestFinished(() => deleteProject(id));
  const world = createEditorWorld(id, null as never);
  await restoreWorld(world);
  const frame = { width: 100, height: 100 };
  const { frame_id: told } = await call(world, "create_frame", frame);
  world.history.undo();
  // Drawn right after the undo, when the number of the frame would be free to take again.
  const own = draw(world);
  expect(own).not.toBe(told);
  await expect(call(world, "delete_layer", { layer_id: told })).rejects.toThrow(`No entity ${told}`);
  expect(isLive(world, own)).toBe(true);

  const { frame_id: last } = await call(world, "create_frame", frame);
  world.history.transaction("Delete", () => deleteEntity(world, last));
  await saveProjectNow(world);
  // A second world restored from the saved project plays the restart. The deleted frame's number
  // must still count as taken.
  const again = createEditorWorld(id, null as never);
  await restoreWorld(again);
  expect(draw(again)).toBeGreaterThan(last);
});
