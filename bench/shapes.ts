/*
 * Builds one list of 5,000 pseudo-random shapes and shows it in two ways: as entities of the
 * editor's world and as Konva nodes. `listShapes` starts from the same seed at each call, so both
 * sides get equal shapes. `ourShapes` and `peerShapes` build their stage at the first call and
 * then hand out the same promise, so callers share the stage and whatever state they leave on it.
 */
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { type EditorWorld, GeometryKind, setComponent, suspend } from "@document/world/core";
import type { Layer } from "konva/lib/Layer";

/** The same 5,000 mixed shapes for both sides, spread over four screens. */

export const SCREEN = { width: 1280, height: 720 };
const COUNT = 5000;

interface Shape {
  kind: "rectangle" | "ellipse" | "rounded";
  x: number;
  y: number;
  width: number;
  height: number;
  rotation: number;
  color: number;
}

export function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    // The mask keeps 31 bits, and dividing by the largest such number scales the state to the
    // range 0 to 1. Seed 5 gives the state 1222621274 and so about 0.569.
    state = (state * 1103515245 + 12345) & 0x7fffffff;
    return state / 0x7fffffff;
  };
}

function listShapes(): Shape[] {
  const random = seededRandom(7);
  const kinds = ["rectangle", "ellipse", "rounded"] as const;
  // The fields draw from one random sequence in the order written here, so adding or moving one
  // changes nearly all the shapes.
  return Array.from({ length: COUNT }, (_, i) => ({
    kind: kinds[i % 3],
    x: random() * SCREEN.width * 2,
    y: random() * SCREEN.height * 2,
    width: 20 + random() * 80,
    height: 20 + random() * 60,
    rotation: random() * 40 - 20,
    color: Math.floor(random() * 0x1000000),
  }));
}

export function addShapes(world: EditorWorld): void {
  const { CornerRadius, ItemIndex, Rotation } = world.components;
  listShapes().forEach(({ kind, color, rotation, ...box }, i) => {
    const shape = addShape(world, {
      ...box,
      kind: kind === "ellipse" ? GeometryKind.ELLIPSE : GeometryKind.RECT,
      fill: color,
      stroke: kind === "rounded" ? { color: 0x222222, width: 2 } : undefined,
    });
    setComponent(world, shape, Rotation, rotation);
    setComponent(world, shape, ItemIndex, i);
    // This radius and the stroke of 2 above are repeated for the Konva rectangles, and have to
    // change together with them.
    if (kind === "rounded") setComponent(world, shape, CornerRadius, 8);
  });
}

let stage: Promise<Stage> | undefined;

export function ourShapes(): Promise<Stage> {
  // The promise is stored at once, so a second caller during the setup waits for the same stage
  // instead of making another.
  stage ??= createStage(SCREEN.width, SCREEN.height).then((made) => {
    document.body.append(made.canvas);
    suspend(made.world, ["autoKeyframes", "layout"], () => addShapes(made.world));
    made.draw();
    return made;
  });
  return stage;
}

let layer: Promise<Layer> | undefined;

export function peerShapes(): Promise<Layer> {
  layer ??= makePeerShapes();
  return layer;
}

async function makePeerShapes(): Promise<Layer> {
  const { default: Konva } = await import("konva");
  // Both sides draw on the same kind of canvas: a machine without a graphics card emulates one for the kind that
  // the peer would choose, which costs it seconds. The first context that is asked for decides.
  const { createCanvasElement } = Konva.Util;
  // Must be replaced before the stage and layer below exist, as they create their canvases while
  // being constructed. It stays in force for later Konva canvases too.
  Konva.Util.createCanvasElement = () => {
    const canvas = createCanvasElement();
    canvas.getContext("2d", { willReadFrequently: true });
    return canvas;
  };
  const container = document.createElement("div");
  document.body.append(container);
  const board = new Konva.Stage({ container, ...SCREEN });
  const shapes = new Konva.Layer();
  board.add(shapes);
  // With a ratio of 1 the canvas has as many pixels as `SCREEN` says, whatever the density of the
  // display.
  shapes.getCanvas().setPixelRatio(1);
  shapes.hitCanvas.setPixelRatio(1);
  for (const { kind, x, y, width, height, rotation, color } of listShapes()) {
    // Konva rotates around a node's position, so that becomes the center. A rectangle at x 100
    // with width 40 gets x 120 and offset 20, which leaves its unrotated edge at 100. An ellipse
    // is centered already. The color is padded because 0x00ff00 would otherwise become "#ff00".
    const place = {
      x: x + width / 2,
      y: y + height / 2,
      rotation,
      fill: `#${color.toString(16).padStart(6, "0")}`,
    };
    shapes.add(
      kind === "ellipse"
        ? new Konva.Ellipse({ ...place, radiusX: width / 2, radiusY: height / 2 })
        : new Konva.Rect({
            ...place,
            width,
            height,
            offsetX: width / 2,
            offsetY: height / 2,
            ...(kind === "rounded" ? { cornerRadius: 8, stroke: "#222222", strokeWidth: 2 } : {}),
          }),
    );
  }
  shapes.draw();
  return shapes;
}

/** Waits until what was drawn has reached the canvas. */
export const settle = (canvas: HTMLCanvasElement) => void canvas.getContext("2d")!.getImageData(0, 0, 1, 1);
