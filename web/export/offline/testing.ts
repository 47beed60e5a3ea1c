import { addShape, createStage, type ShapeSketch, type Stage } from "@engine/render/draw/stage";
import { ensureKeyframeTrack } from "@engine/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  setComponent,
} from "@engine/world/core";

export interface SceneSketch {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  fill?: number;
  /** Frames. */
  length?: number;
}

/** A scene for tests of exports: a frame on the canvas, as long as it is told. */
export function addScene(world: EditorWorld, sketch: SceneSketch = {}): number {
  const { ClipsContent, Playback, Scene, Trim } = world.components;
  const scene = addShape(world, { width: 640, height: 360, ...sketch });
  attachComponent(world, scene, Scene);
  attachComponent(world, scene, ClipsContent);
  setComponent(world, scene, Playback, { playing: 0, loop: 1, speed: 1 });
  if (sketch.length) setComponent(world, scene, Trim, { start: 0, end: sketch.length });
  return scene;
}

/** A layer that shows from one frame of its scene to another. */
export function addClip(world: EditorWorld, scene: number, sketch: ShapeSketch, from: number, to: number) {
  const { Delay, Trim } = world.components;
  const clip = addShape(world, { ...sketch, parent: scene });
  setComponent(world, clip, Delay, from);
  setComponent(world, clip, Trim, { start: 0, end: to - from });
  return clip;
}

/** Keyframes of one channel, by frame. */
export function animate(world: EditorWorld, eid: number, channel: string, values: Record<number, number>) {
  const { Keyframe } = world.components;
  const track = ensureKeyframeTrack(world, eid, channel);
  for (const [time, value] of Object.entries(values)) {
    const keyframe = createEntity(world);
    setComponent(world, keyframe, Keyframe, { time: Number(time), value, easing: "linear" });
    appendChild(world, keyframe, track);
  }
}

export { createStage, type Stage };
