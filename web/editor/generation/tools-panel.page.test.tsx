/*
 * Runs the AI tools panel in a real browser, on a stage with photos in it. Both tests show the
 * panel under an engine object that has just a world and a flag, then select layers and flush the
 * live readers, so that the panel has caught up with the selection before its buttons are looked
 * for.
 */
import "@ui/theme/theme.css";
import { addPhoto } from "@ai/assistant/tools/testing";
import { addScene, createStage } from "@canvas/offline/testing";
import type { EditorEngine } from "@canvas/run";
import { flushLiveReaders } from "@document/live";
import { appendChild, selectEntitiesOnly } from "@document/world/core";
import { createAssetLayer } from "@picture/media/import/insert";
import { EngineContext } from "@ui/controls";
import { mouse, show } from "@ui/kit/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { setPromptInputOpen } from "./prompt-input";
import { AiEditToolsPanel } from "./tools-panel";

test("photos that are larger than their scene can be fitted at once", async () => {
  const { world, draw } = await createStage();
  const { Size } = world.components;
  const scene = addScene(world, { width: 50, height: 50 });
  const asset = world.assets.get(await addPhoto(world, "red"))!;
  // Two layers of one asset, made without a parent and put into the scene afterwards.
  const layers = [1, 2].map(() =>
    world.history.transaction("add", () => createAssetLayer(world, asset, null)),
  );
  for (const layer of layers) appendChild(world, layer, scene);
  draw();
  const shown = show(() => (
    <EngineContext.Provider value={{ world, initialized: true } as unknown as EditorEngine}>
      <AiEditToolsPanel />
    </EngineContext.Provider>
  ));
  onTestFinished(() => shown.dispose());
  selectEntitiesOnly(world, layers);
  flushLiveReaders(world);
  const fit = page.getByRole("button", { name: "Fit to scene" });
  await fit.click();
  draw();
  // The new sizes have to reach the panel's readers before the button can be gone.
  flushLiveReaders(world);
  expect(fit.elements()).toHaveLength(0);
  // Both take the full width of 50 and come out 25 high: the photo is not stretched to fill the
  // square scene.
  expect(layers.map((layer) => [Size.width[layer], Size.height[layer]])).toEqual([
    [50, 25],
    [50, 25],
  ]);
});

test("the tools that come with a press on a picture let a second press through", async () => {
  const { world } = await createStage();
  const asset = world.assets.get(await addPhoto(world, "red"))!;
  const layer = world.history.transaction("add", () => createAssetLayer(world, asset, null));
  // Sits on the element around the panel, which pointer events bubble up to, so the event's target
  // tells whether the toolbar or the ground behind it was hit.
  const press = vi.fn();
  const shown = show(() => (
    <EngineContext.Provider value={{ world, initialized: true } as unknown as EditorEngine}>
      <div class="fixed inset-0" onPointerDown={press}>
        <AiEditToolsPanel />
      </div>
    </EngineContext.Provider>
  ));
  // Edit with prompt opens the prompt input, whose state lives outside the shown tree and would
  // outlast its disposal.
  onTestFinished(() => {
    shown.dispose();
    setPromptInputOpen(false);
  });
  selectEntitiesOnly(world, [layer]);
  flushLiveReaders(world);
  const tools = page.getByRole("toolbar", { name: "AI tools" }).element();
  const [arrival] = tools.getAnimations();
  // Held still, so that the first click falls within the arrival however slow the run is.
  arrival!.pause();
  const edit = [...tools.querySelectorAll("button")].find((one) => one.textContent === "Edit with prompt")!;
  await mouse.click(edit);
  expect(press.mock.calls.map(([event]) => tools.contains(event.target))).toEqual([false]);
  // Once the animation is over the same click lands on the button, which adds true to the list.
  arrival!.finish();
  await mouse.click(edit);
  expect(press.mock.calls.map(([event]) => tools.contains(event.target))).toEqual([false, true]);
});
