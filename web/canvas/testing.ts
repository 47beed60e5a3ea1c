/*
 * Builds an editor world on a canvas in the page and drives it with synthetic events and hand-run
 * frames, so tests don't depend on the browser's animation timing. Points are given relative to
 * the canvas and turned into client coordinates when an event is sent. The click and drag helpers
 * run a frame after each event, while `pointer` and `key` leave that to the caller. `dispose` has
 * to be called at the end, as the canvas stays in the document until then.
 */
import { loadEngineParts } from "@canvas/run";
import { type CameraController, createCameraController } from "@document/camera";
import { runFrameSystem } from "@document/loop";
import { FRAME_SYSTEM_NAMES } from "@document/loop/registry";
import {
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  refreshInteractive,
  setComponent,
} from "@document/world/core";
import { releaseCanvasInput } from "./input";

/** A world on a real canvas for page tests; frames run when the test says so. */
export interface CanvasTest {
  world: EditorWorld;
  canvas: HTMLCanvasElement;
  camera: CameraController;
  frame(): void;
  /** Sends a pointer event at a CSS-pixel point of the canvas; `buttons` are those held after it. */
  pointer(
    type: "pointerdown" | "pointermove" | "pointerup",
    x: number,
    y: number,
    init?: PointerEventInit,
  ): void;
  /** A whole drag, one frame for each event. */
  drag(from: [x: number, y: number], to: [x: number, y: number], init?: PointerEventInit): void;
  click(x: number, y: number, init?: PointerEventInit): void;
  doubleClick(x: number, y: number): void;
  key(type: "keydown" | "keyup", key: string): void;
  dispose(): void;
}

/**
 * The canvas has as many pixels as CSS pixels and a resolution of 1, so sizes need no conversion.
 * It lies 20 px from the left and 10 px from the top, so a mix-up of client and canvas coordinates
 * shows up in a test.
 */
export async function createCanvasTest(width = 800, height = 600): Promise<CanvasTest> {
  await loadEngineParts();
  const container = document.createElement("div");
  const canvas = document.createElement("canvas");
  canvas.id = "engine-canvas";
  Object.assign(container.style, { position: "fixed", left: "20px", top: "10px" });
  canvas.width = width;
  canvas.height = height;
  Object.assign(canvas.style, { width: `${width}px`, height: `${height}px`, display: "block" });
  container.append(canvas);
  document.body.append(container);
  const world = createEditorWorld("canvas-test", { currentTime: 0 } as AudioContext, createInertStore());
  world.canvas = canvas;
  world.ctx = canvas.getContext("2d");
  world.resolution = 1;
  const camera = createCameraController(world);
  camera.init(canvas);

  // Time moves by a fixed 16 for each call, whatever the real clock says, and the systems run in
  // the order of their registry.
  const frame = () => {
    world.timestamp.delta = 16;
    world.timestamp.now += 16;
    for (const name of FRAME_SYSTEM_NAMES) runFrameSystem(world, name);
  };
  // Measured anew for each event: with the canvas at (20, 10), point (5, 5) is sent as (25, 15).
  const at = (x: number, y: number) => {
    const box = canvas.getBoundingClientRect();
    return { clientX: box.left + x, clientY: box.top + y };
  };
  const pointer: CanvasTest["pointer"] = (type, x, y, init = {}) => {
    // A move counts as made with the main button held; for a mere hover, pass `buttons: 0` in
    // `init`, which is spread last and wins.
    const buttons = type === "pointerup" ? 0 : 1;
    const options = { bubbles: true, pointerId: 1, buttons, ...at(x, y), ...init };
    canvas.dispatchEvent(new PointerEvent(type, options));
  };
  const mouse = (type: "click" | "dblclick", x: number, y: number, init: PointerEventInit = {}) => {
    canvas.dispatchEvent(new MouseEvent(type, { bubbles: true, ...at(x, y), ...init }));
    frame();
  };
  // Browsers don't derive a click from dispatched pointer events, so it is sent by hand after the
  // release. That makes three frames in all.
  const click: CanvasTest["click"] = (x, y, init) => {
    for (const type of ["pointerdown", "pointerup"] as const) {
      pointer(type, x, y, init);
      frame();
    }
    mouse("click", x, y, init);
  };
  // One frame before the test begins, so that its first event meets a world whose systems have
  // already run.
  frame();
  return {
    world,
    canvas,
    camera,
    frame,
    pointer,
    // Passes through the midpoint, so a drag from (0, 0) to (100, 40) also moves over (50, 20). No
    // click event follows the release.
    drag(from, to, init) {
      const steps: ["pointerdown" | "pointermove" | "pointerup", number, number][] = [
        ["pointerdown", ...from],
        ["pointermove", (from[0] + to[0]) / 2, (from[1] + to[1]) / 2],
        ["pointermove", ...to],
        ["pointerup", ...to],
      ];
      for (const [type, x, y] of steps) {
        pointer(type, x, y, init);
        frame();
      }
    },
    click,
    // Keeps the browser's order, two whole clicks and then `dblclick`, over seven frames.
    doubleClick(x, y) {
      click(x, y);
      click(x, y);
      mouse("dblclick", x, y);
    },
    key(type, key) {
      window.dispatchEvent(new KeyboardEvent(type, { key }));
    },
    dispose() {
      releaseCanvasInput(world);
      camera.dispose();
      container.remove();
    },
  };
}

export interface BoxOptions {
  parent?: number;
  fill?: number;
  scene?: boolean;
}

/** Adds a filled rectangle, outside the undo history. */
export function addBox(
  world: EditorWorld,
  [x, y, width, height]: [x: number, y: number, width: number, height: number],
  { parent, fill = 0xff0000, scene = false }: BoxOptions = {},
): number {
  const { Geometry, Position, Size, Paint, Color, ItemIndex, Scene, ClipsContent } = world.components;
  let eid = 0;
  // The callback has to run at once, since `eid` is refreshed and returned right after it.
  world.history.untrack(() => {
    eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.RECT);
    if (scene) for (const tag of [Scene, ClipsContent]) attachComponent(world, eid, tag);
    setComponent(world, eid, Position, { x, y });
    setComponent(world, eid, Size, { width, height });
    const paint = createEntity(world);
    setComponent(world, paint, Paint, PaintKind.SOLID);
    setComponent(world, paint, Color, fill);
    appendChild(world, paint, eid);
    // Compared with undefined, not tested for truth, so that entity 0 could be a parent too.
    if (parent !== undefined) appendChild(world, eid, parent);
    // The entity's own number gives living boxes distinct indexes without counting siblings, and
    // comes last so that it stands after the appending.
    setComponent(world, eid, ItemIndex, eid);
  });
  refreshInteractive(world);
  return eid;
}
