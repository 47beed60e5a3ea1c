/*
 * Sets up a world with a canvas and fills it with simple shapes, so that a test can check real
 * pixels. `createStage` comes first, `addShape` then adds entities to its world, and `draw` has to
 * run before `pixel` can show them. After a later change to the world, `draw` is needed again.
 */
import { runFrameSystem } from "@document/loop";
import {
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { loadEngineParts } from ".";

/** A world on a canvas of its own, for tests and measurements. */
export interface Stage {
  world: EditorWorld;
  canvas: HTMLCanvasElement;
  /** Places every layer and draws the frame. */
  draw(): void;
  /** Red, green, blue and opacity of one canvas pixel. */
  pixel(x: number, y: number): number[];
}

/** Reading pixels back is slow on the kind of canvas that the editor draws on, which measurements ask for. */
export async function createStage(
  width = 200,
  height = 200,
  context: CanvasRenderingContext2DSettings = { willReadFrequently: true },
): Promise<Stage> {
  await loadEngineParts();
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  // A stage has no sound: the null is merely cast, so code that uses the audio context can't run
  // on it.
  const world = createEditorWorld("stage", null as unknown as AudioContext, createInertStore());
  world.canvas = canvas;
  world.ctx = canvas.getContext("2d", context) as CanvasRenderingContext2D;
  world.resolution = 1;
  world.background = 0xffffff;
  return {
    world,
    canvas,
    draw() {
      // Emptied first, so that no regions of an earlier frame remain.
      world.hitRegions = [];
      // Placing goes before drawing, which needs the places. Playback, motion and text measuring
      // are not run.
      runFrameSystem(world, "transform");
      runFrameSystem(world, "render");
    },
    // Spread into a plain array of four numbers from 0 to 255. Outside the canvas all four are 0.
    pixel: (x, y) => [...world.ctx!.getImageData(x, y, 1, 1).data],
  };
}

export interface ShapeSketch {
  kind?: GeometryKind;
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  fill?: number;
  stroke?: { color?: number; width?: number; align?: number };
  parent?: number;
}

export function addShape(world: EditorWorld, sketch: ShapeSketch): number {
  const { Color, Geometry, Interactive, Paint, Position, Size, Stroke, StrokeStyle } = world.components;
  const shape = createEntity(world);
  setComponent(world, shape, Geometry, sketch.kind ?? GeometryKind.RECT);
  setComponent(world, shape, Position, { x: sketch.x ?? 0, y: sketch.y ?? 0 });
  setComponent(world, shape, Size, { width: sketch.width ?? 100, height: sketch.height ?? 100 });
  attachComponent(world, shape, Interactive, false);
  if (sketch.parent !== undefined) appendChild(world, shape, sketch.parent);
  const paint = (color: number) => {
    const eid = createEntity(world);
    setComponent(world, eid, Paint, PaintKind.SOLID);
    setComponent(world, eid, Color, color);
    return eid;
  };
  // Compared with undefined because 0 is a colour: black would be lost in a plain truth test.
  if (sketch.fill !== undefined) appendChild(world, paint(sketch.fill), shape);
  if (sketch.stroke) {
    // The colour goes to a paint entity of its own, the rest to the style of the shape.
    const { color = 0, ...style } = sketch.stroke;
    setComponent(world, shape, StrokeStyle, style as never);
    const stroke = paint(color);
    attachComponent(world, stroke, Stroke);
    appendChild(world, stroke, shape);
  }
  return shape;
}
