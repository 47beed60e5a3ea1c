import { listeningService, sceneWithTalk } from "@engine/captions/speech/testing";
import { signInHere } from "@engine/cloud/testing";
import { flushLiveReaders } from "@engine/live";
import type { EditorEngine } from "@engine/run";
import { childrenInOrder, hasComponent, selectEntitiesOnly } from "@engine/world/core";
import { EngineContext } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { Suspense } from "solid-js";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { AiEditToolsPanel } from "./tools-panel";

afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

test("a selected scene gets captions of what is said in it, and undo takes them away", async () => {
  const { world, scene, group } = await sceneWithTalk();
  listeningService();
  const engine = { world, initialized: true } as unknown as EditorEngine;
  // The editor stands in a page that would vanish with it.
  const hide = vi.fn();
  show(() => (
    <EngineContext.Provider value={engine}>
      <Suspense fallback={hide()}>
        <AiEditToolsPanel />
      </Suspense>
    </EngineContext.Provider>
  ));
  const button = page.getByRole("button", { name: "Auto-Captions" });
  flushLiveReaders(world);
  expect(button.elements()).toEqual([]);
  selectEntitiesOnly(world, [scene]);
  flushLiveReaders(world);
  await button.click();
  expect(hide).not.toHaveBeenCalled();
  await expect.element(page.getByRole("dialog", { name: "Auto-Captions" })).toBeVisible();

  const layers = () => childrenInOrder(world, scene, [world.components.Geometry]);
  await vi.waitFor(() => expect(layers()).toHaveLength(1));
  const { Trim, Caption } = world.components;
  expect([layers()[0] === group, hasComponent(world, layers()[0]!, Caption)]).toEqual([false, true]);
  expect(Trim.start[layers()[0]!]! / world.frameRate).toBeCloseTo(8, 0);
  await vi.waitFor(() => expect(page.getByRole("dialog").elements()).toEqual([]));
  world.history.undo();
  expect(layers()).toHaveLength(0);
});
