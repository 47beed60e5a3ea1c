/*
 * Mounts the button on a test canvas with content far to the right, and tells from the camera's
 * offsets whether the view went there. Both cases run the same steps and differ only in whether
 * the scene is drawn before mounting or after the first check.
 */
import type { EditorEngine } from "@canvas/run";
import { createCanvasTest } from "@canvas/testing";
import { createScene } from "@canvas/tools";
import { EngineContext } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { expect, onTestFinished, test, vi } from "vitest";
import { BackToContentButton } from "./back-to-content";

test.each([
  ["opens where its content is", true],
  ["stays where it is when others draw into it while it is empty", false],
])("a project %s", async (_, isThere) => {
  // Only intervals are faked, so each advance of 500 ms fires one check of the button.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const stage = await createCanvasTest();
  const { world, camera } = stage;
  const place = { x: 20_000, y: 0, width: 400, height: 300 };
  const draw = () => {
    world.history.transaction("Draw", () => createScene(world, place));
    stage.frame();
    stage.frame();
  };
  if (isThere) draw();
  const engine = { world, camera, initialized: true } as unknown as EditorEngine;
  const shown = show(() => (
    <EngineContext.Provider value={engine}>
      <BackToContentButton />
    </EngineContext.Provider>
  ));
  onTestFinished(() => {
    shown.dispose();
    stage.dispose();
    vi.useRealTimers();
  });
  const { e, f } = world.camera;
  vi.advanceTimersByTime(500);
  if (!isThere) draw();
  vi.advanceTimersByTime(500);
  stage.frame();
  expect(world.camera.e !== e || world.camera.f !== f).toBe(isThere);
});
