/*
 * Presses Delete on a selected box twice, once inside the lent restoreWorld while init is still
 * pending and once after it, and expects only the second press to remove the box.
 */
import { addBox } from "@canvas/testing";
import { engineServices } from "@document/loop/registry";
import { createInertStore, documentSlots, isLive, selectEntitiesOnly } from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { afterEach, expect, test } from "vitest";
import { createEngine } from ".";

const ends: (() => void)[] = [];
afterEach(() => {
  // Newest first: the engine is disposed before its canvas is removed, and what lendSlots returned
  // runs last.
  for (const end of ends.splice(0).reverse()) end();
});

test("keys pressed while a project opens change nothing in it", async () => {
  ends.push(lendSlots(documentSlots, { createProjectStore: createInertStore }));
  const press = () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "Delete" }));
  let layer = 0;
  const restoreWorld: typeof engineServices.restoreWorld = async (world) => {
    layer = addBox(world, [0, 0, 50, 50]);
    selectEntitiesOnly(world, [layer]);
    press();
  };
  ends.push(lendSlots(engineServices, { restoreWorld }));
  const canvas = document.createElement("canvas");
  document.body.append(canvas);
  const engine = createEngine("keys-test");
  ends.push(() => canvas.remove(), engine.dispose);
  await engine.init(canvas);
  expect(isLive(engine.world, layer)).toBe(true);
  // Without this second press, the test would also pass if Delete never had any effect.
  press();
  expect(isLive(engine.world, layer)).toBe(false);
});
