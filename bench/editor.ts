import { createEngine } from "@canvas/run";
import { markActivity } from "@document/loop";
import { createInertStore, documentSlots, type EditorWorld, suspend } from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { SCREEN, settle } from "./shapes";

/** An editor with what `fill` adds. Its frames run when they are asked for. */
export async function openEditor(name: string, fill: (world: EditorWorld) => void) {
  lendSlots(documentSlots, { createProjectStore: createInertStore });
  const place = document.createElement("div");
  place.style.cssText = `width: ${SCREEN.width}px; height: ${SCREEN.height}px`;
  const canvas = place.appendChild(document.createElement("canvas"));
  document.body.append(place);
  const engine = createEngine(name);
  const { world } = engine;
  suspend(world, ["autoKeyframes", "layout"], () => fill(world));
  let ask: FrameRequestCallback = () => {};
  // It isn't the screen that asks for frames here, but the measurement.
  window.requestAnimationFrame = (callback) => {
    ask = callback;
    return 0;
  };
  markActivity();
  await engine.init(canvas);
  const onFrame = ask;
  return {
    world,
    /** Runs the frame of this moment, or of a later one, until it has reached the canvas. */
    frame(inMs = 0): void {
      onFrame(performance.now() + inMs);
      settle(canvas);
    },
  };
}
