import { createEngine } from "@canvas/run";
import { addShape } from "@canvas/run/stage.testing";
import { engineServices } from "@document/loop";
import {
  closeProjectDatabase,
  newProjectId,
  openProjectDatabase,
  restoreWorld,
  saveProjectNow,
} from "@document/store";
import { createEditorWorld, GeometryKind, setComponent, suspend } from "@document/world/core";
import { lendSlots } from "@ground/basics";
import type { Comparison } from "./comparison";
import { SCREEN, seededRandom } from "./shapes";

const ENTITIES = 10_000;

async function storeProject(): Promise<string> {
  const projectId = newProjectId();
  const world = createEditorWorld(projectId, null as unknown as AudioContext);
  const random = seededRandom(11);
  // A shape with its fill is two entities.
  suspend(world, ["autoKeyframes", "layout"], () => {
    for (let at = 0; at < ENTITIES / 2; at++) {
      const shape = addShape(world, {
        kind: at % 2 ? GeometryKind.ELLIPSE : GeometryKind.RECT,
        x: random() * SCREEN.width * 2,
        y: random() * SCREEN.height * 2,
        width: 20 + random() * 80,
        height: 20 + random() * 60,
        fill: Math.floor(random() * 0x1000000),
      });
      setComponent(world, shape, world.components.Name, `Shape ${at}`);
      setComponent(world, shape, world.components.ItemIndex, at);
    }
  });
  await saveProjectNow(world);
  return projectId;
}

let stored: Promise<string> | undefined;
const closedProject = async () => {
  stored ??= storeProject();
  await closeProjectDatabase(await stored);
  return stored;
};

/** Opens a project of 10,000 entities, up to its first whole frame. */
export default {
  peerName: "a bare read of the rows",
  atMost: 4,
  where: "page",
  async ours() {
    const projectId = await closedProject();
    lendSlots(engineServices, { restoreWorld });
    const place = document.createElement("div");
    place.style.cssText = `width: ${SCREEN.width}px; height: ${SCREEN.height}px`;
    const canvas = place.appendChild(document.createElement("canvas"));
    document.body.append(place);
    const from = performance.now();
    const engine = createEngine(projectId);
    await engine.init(canvas);
    // The engine asked for this frame first.
    await new Promise(requestAnimationFrame);
    const taken = performance.now() - from;
    engine.dispose();
    place.remove();
    return taken;
  },
  async peer() {
    const projectId = await closedProject();
    const from = performance.now();
    const rows = await (await openProjectDatabase(projectId)).getAll("entities");
    if (rows.length !== ENTITIES) throw new Error(`${rows.length} rows were read`);
    return performance.now() - from;
  },
} satisfies Comparison;
