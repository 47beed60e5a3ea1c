import { createEditorWorld, createEntity, createInertStore, setComponent } from "@document/world/core";
import * as Y from "yjs";
import type { Comparison } from "./comparison";

const ENTITIES = 1000;
const STEPS = 100;
const SETS = 100;

const each = (work: (entity: number, value: number) => void, step: number) => {
  for (let at = 0; at < SETS; at++) work((step * 7 + at * 13) % ENTITIES, step + at);
};

/** Moves shapes in 100 steps of 100 moves, then undoes and redoes them all. */
export default {
  peerName: "Yjs",
  atMost: 1,
  where: "node",
  ours() {
    const world = createEditorWorld("bench", { currentTime: 0 } as AudioContext, createInertStore());
    const { history } = world;
    const { Position } = world.components;
    const shapes = Array.from({ length: ENTITIES }, () => createEntity(world));
    for (const shape of shapes) setComponent(world, shape, Position, { x: 0, y: 0 });
    history.clear();
    const from = performance.now();
    for (let step = 0; step < STEPS; step++) {
      history.transaction("Move", () =>
        each((entity, x) => setComponent(world, shapes[entity], Position, { x }), step),
      );
    }
    while (history.canUndo) history.undo();
    while (history.canRedo) history.redo();
    return performance.now() - from;
  },
  peer() {
    const doc = new Y.Doc();
    const shapes = doc.getMap<Y.Map<number>>("shapes");
    doc.transact(() => {
      for (let entity = 0; entity < ENTITIES; entity++) {
        shapes.set(
          String(entity),
          new Y.Map<number>([
            ["x", 0],
            ["y", 0],
          ]),
        );
      }
    });
    const maps = Array.from({ length: ENTITIES }, (_, entity) => shapes.get(String(entity))!);
    const history = new Y.UndoManager(shapes, { captureTimeout: 0 });
    const from = performance.now();
    for (let step = 0; step < STEPS; step++) {
      doc.transact(() => each((entity, x) => void maps[entity].set("x", x), step));
    }
    while (history.canUndo()) history.undo();
    while (history.canRedo()) history.redo();
    return performance.now() - from;
  },
} satisfies Comparison;
