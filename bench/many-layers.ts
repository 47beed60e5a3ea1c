import { lendSlots } from "@engine/basics";
import { addShape } from "@engine/render/draw/stage";
import { markActivity } from "@engine/render/loop";
import { createEngine } from "@engine/run";
import {
  activateScene,
  appendChild,
  attachComponent,
  createInertStore,
  documentSlots,
  setComponent,
  suspend,
} from "@engine/world/core";
import { SCREEN, settle } from "./shapes";

const IN_VIEW = 200;

/** An editor on a scene with so many layers, of which 200 are in view. Its frames run when they are asked for. */
async function openEditor(layers: number) {
  lendSlots(documentSlots, { createProjectStore: createInertStore });
  const place = document.createElement("div");
  place.style.cssText = `width: ${SCREEN.width}px; height: ${SCREEN.height}px`;
  const canvas = place.appendChild(document.createElement("canvas"));
  document.body.append(place);
  const engine = createEngine(`many-${layers}`);
  const { world } = engine;
  const screens = Math.ceil(layers / IN_VIEW);
  const boxes: number[] = [];
  suspend(world, ["autoKeyframes", "layout"], () => {
    const { ClipsContent, ItemIndex, Scene } = world.components;
    const scene = addShape(world, { width: SCREEN.width * screens, height: SCREEN.height, fill: 0 });
    for (const tag of [Scene, ClipsContent]) attachComponent(world, scene, tag, false);
    for (let i = 0; i < layers; i++) {
      const x = Math.floor(i / IN_VIEW) * SCREEN.width + (i % 20) * 60 + 10;
      const y = Math.floor((i % IN_VIEW) / 20) * 60 + 30;
      const box = addShape(world, { x, y, width: 50, height: 50, fill: i * 7919 });
      setComponent(world, box, ItemIndex, i, false);
      appendChild(world, box, scene);
      boxes.push(box);
    }
    activateScene(world, scene);
  });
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
    boxes,
    /** Runs the frame of this moment, until it has reached the canvas. */
    frame(): void {
      onFrame(performance.now());
      settle(canvas);
    },
  };
}

type Editor = Awaited<ReturnType<typeof openEditor>>;
const editors = new Map<number, Promise<Editor>>();

export function editorWith(layers: number): Promise<Editor> {
  const known = editors.get(layers) ?? openEditor(layers);
  editors.set(layers, known);
  return known;
}
