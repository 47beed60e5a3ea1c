import type { EditorEngine } from "@canvas/run";
import { listeningService, sceneWithTalk } from "@canvas/speech/testing";
import { splitAtPlayhead } from "@document/clips";
import { flushLiveReaders } from "@document/live";
import {
  activateScene,
  attachComponent,
  CaptionType,
  childrenInOrder,
  hasComponent,
  selectEntitiesOnly,
  setComponent,
} from "@document/world/core";
import { setCaptionColor, setCaptionType } from "@picture/media/captions";
import { signInHere } from "@service/session/testing";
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
  const { world, scene, clip, group } = await sceneWithTalk();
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
  selectEntitiesOnly(world, [clip]);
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

  // Somebody colours them, then moves the talk: the same captions go with it, cut in two as they are.
  const [captions] = layers() as [number];
  const words = world.components.AssetId[captions];
  setCaptionType(world, captions, CaptionType.SPOTLIGHT);
  setCaptionColor(world, captions, 0, 0xff0000);
  world.components.Computed.localTime[scene] = 9 * world.frameRate;
  activateScene(world, scene);
  selectEntitiesOnly(world, [captions]);
  splitAtPlayhead(world);
  expect(layers()).not.toEqual([captions]);
  setComponent(world, group, world.components.Delay, 0);
  selectEntitiesOnly(world, [scene]);
  flushLiveReaders(world);
  await button.click();
  await vi.waitFor(() => expect(world.components.AssetId[captions]).not.toBe(words));
  expect(layers()).toEqual([captions]);
  expect(Caption.colors[captions]).toEqual([0xff0000]);
  expect(Trim.start[captions]! / world.frameRate).toBeCloseTo(5, 0);
  world.history.undo();
  expect(world.components.AssetId[captions]).toBe(words);

  // Those that somebody has hidden stay as they are, and new ones are seen.
  const before = layers();
  for (const layer of [captions, ...before]) attachComponent(world, layer, world.components.Hidden);
  await button.click();
  await vi.waitFor(() => expect(layers()).toHaveLength(before.length + 1));
  while (world.history.canUndo) world.history.undo();
  expect(layers()).toHaveLength(0);
});
