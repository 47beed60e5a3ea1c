/*
 * Builds small worlds for export tests: a scene, clips inside it, keyframes on a channel, and
 * media to play. The entity id from addScene is the parent that addClip needs, and animate takes
 * the id of the entity whose channel should move. A file from toneFile enters a world through
 * addAsset. Scenes, clips and keyframes are timed in frames, but toneFile counts in seconds.
 */
import { addShape, createStage, type ShapeSketch, type Stage } from "@canvas/run/stage.testing";
import type { AssetRecord } from "@document/sources";
import { ensureKeyframeTrack } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  setComponent,
} from "@document/world/core";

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
  // A length of 0 counts as none, so the scene then gets no Trim here.
  if (sketch.length) setComponent(world, scene, Trim, { start: 0, end: sketch.length });
  return scene;
}

/** A layer that shows from one frame of its scene to another. */
export function addClip(world: EditorWorld, scene: number, sketch: ShapeSketch, from: number, to: number) {
  const { Delay, Trim } = world.components;
  const clip = addShape(world, { ...sketch, parent: scene });
  setComponent(world, clip, Delay, from);
  // Trim counts from the clip's own beginning and Delay moves it into the scene: from 30 to 90
  // gives a delay of 30 and an end of 60.
  setComponent(world, clip, Trim, { start: 0, end: to - from });
  return clip;
}

/** Keyframes of one channel, by frame. */
export function animate(world: EditorWorld, eid: number, channel: string, values: Record<number, number>) {
  const { Keyframe } = world.components;
  const track = ensureKeyframeTrack(world, eid, channel);
  // Object keys arrive as strings, hence Number below; whole frame numbers come in ascending order
  // however they were written.
  for (const [time, value] of Object.entries(values)) {
    const keyframe = createEntity(world);
    setComponent(world, keyframe, Keyframe, { time: Number(time), value, easing: "linear" });
    appendChild(world, keyframe, track);
  }
}

export { createStage, type Stage };

/** A sound file of tones, each from one second to another. */
export function toneFile(seconds: number, tones: [from: number, to: number][], rate = 48_000): File {
  const frames = seconds * rate;
  // The header takes 44 bytes, then each mono sample takes two. One second at 48,000 needs 96,044
  // bytes.
  const view = new DataView(new ArrayBuffer(44 + 2 * frames));
  const text = (at: number, letters: string) =>
    [...letters].forEach((letter, i) => void view.setUint8(at + i, letter.charCodeAt(0)));
  text(0, "RIFF");
  // RIFF sizes leave out the eight bytes of tag and size before them, so this is the file's length
  // less 8. Numbers are little-endian, hence the true.
  view.setUint32(4, 36 + 2 * frames, true);
  text(8, "WAVEfmt ");
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, rate, true);
  view.setUint32(28, 2 * rate, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  text(36, "data");
  view.setUint32(40, 2 * frames, true);
  for (const [from, to] of tones) {
    // Samples outside the tones stay zero, which is silence. The end is exclusive, so tones that
    // touch don't overlap.
    for (let i = from * rate; i < to * rate; i++) {
      view.setInt16(44 + 2 * i, 12_000 * Math.sin((i * 2 * Math.PI * 440) / rate), true);
    }
  }
  return new File([view.buffer], "tone.wav", { type: "audio/wav" });
}

let assetCount = 0;

/** Puts a file among the world's media; answers its id, which no other world of the page has. */
export function addAsset(world: EditorWorld, file: File, fields: Partial<AssetRecord>): string {
  // The counter belongs to the module, so it keeps rising from one world to the next.
  const id = `offline-asset-${++assetCount}`;
  const asset: AssetRecord = {
    id,
    hash: id,
    createdAt: "2026-01-01T00:00:00.000Z",
    lastModified: file.lastModified,
    name: file.name,
    mimeType: file.type,
    size: file.size,
    handle: { kind: "file", name: file.name, getFile: async () => file },
    generationId: null,
    generationKey: null,
    folderId: null,
    type: "IMAGE",
    ...fields,
  };
  world.assets.set(id, asset);
  return id;
}
