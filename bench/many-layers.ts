import { addShape } from "@canvas/run/stage.testing";
import { activateScene, appendChild, attachComponent, setComponent } from "@document/world/core";
import { openEditor } from "./editor";
import { SCREEN } from "./shapes";

const IN_VIEW = 200;

/** An editor on a scene with so many layers, of which 200 are in view. */
async function openScene(layers: number) {
  const screens = Math.ceil(layers / IN_VIEW);
  const boxes: number[] = [];
  const editor = await openEditor(`many-${layers}`, (world) => {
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
  return { ...editor, boxes };
}

type Editor = Awaited<ReturnType<typeof openScene>>;
const editors = new Map<number, Promise<Editor>>();

export function editorWith(layers: number): Promise<Editor> {
  const known = editors.get(layers) ?? openScene(layers);
  editors.set(layers, known);
  return known;
}
