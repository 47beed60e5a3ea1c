import { copySubtree, liveSubtree, type SubtreeCopy } from "@canvas/offline";
import { findEntityByKey, templateImageKeys } from "@document/commands";
import { type EditorWorld, hasComponent, watchKey } from "@document/world/core";
import { currentTemplate } from "./settings";

/** Slots of templates can show other frames of the project, and these templates that show others again. */

type FrameCopies = ReadonlyMap<string, SubtreeCopy>;

/** For worlds that are copies themselves: the frames that their templates show. */
const taken = new WeakMap<EditorWorld, FrameCopies>();

/** The frames that the templates among some entities show, with those that these show in turn. */
function framesUsedByMounts(world: EditorWorld, entities: readonly number[]): FrameCopies {
  const frames = new Map<string, SubtreeCopy>();
  const { MountScript } = world.components;
  const pending = [...entities];
  // It grows on the way.
  for (const eid of pending) {
    const template = hasComponent(world, eid, MountScript) ? currentTemplate(world, eid) : null;
    for (const key of template ? templateImageKeys(template) : []) {
      const frame = frames.has(key) ? null : findEntityByKey(world, key);
      if (frame === null) continue;
      frames.set(key, copySubtree(world, frame));
      pending.push(...liveSubtree(world, frame));
    }
  }
  return frames;
}

/** Takes the frames that templates show along into a copy of a world, which goes on showing them as they are now. */
export function shareFrames(source: EditorWorld, copy: EditorWorld, entities: readonly number[]): void {
  taken.set(copy, taken.get(source) ?? framesUsedByMounts(source, entities));
}

export interface FrameSource {
  entity: number | SubtreeCopy;
  /** Differs whenever the frame looks different. */
  content: string;
  /** Of the frame and of those that it shows. */
  keys: readonly string[];
}

/** A frame as it is now; null when there is none with the key. */
export function readFrame(world: EditorWorld, key: string): FrameSource | null {
  const copies = taken.get(world);
  if (copies) {
    const entity = copies.get(key);
    return entity ? { entity, content: "", keys: [] } : null;
  }
  const entity = findEntityByKey(world, key);
  if (entity === null) return null;
  const shown = framesUsedByMounts(world, liveSubtree(world, entity));
  const [root, ...rows] = copySubtree(world, entity).rows;
  const withFiles = (_key: string, value: unknown) => {
    const asset = typeof value === "string" ? world.assets.get(value) : undefined;
    return asset ? [asset.hash, asset.lastModified, asset.velkGap].join() : value;
  };
  // It stays the same wherever it is moved on the canvas.
  const { ItemIndex: _place, Position: _position, ...look } = root;
  return {
    entity,
    content: JSON.stringify([look, rows, [...shown]], withFiles),
    keys: [key, ...shown.keys()],
  };
}

const watchers = new Map<string, Set<() => void>>();

/** Something within a frame that is watched was changed. */
export const noteFrameChange = (_world: EditorWorld, key: string): void => {
  for (const heard of watchers.get(key) ?? []) heard();
};

/** Hears of changes within frames; returns what ends it. */
export function watchFrames(world: EditorWorld, keys: readonly string[], heard: () => void): () => void {
  const stops = keys.map((key) => {
    const all = watchers.get(key) ?? new Set();
    watchers.set(key, all.add(heard));
    const unwatch = watchKey(world, key);
    return () => {
      unwatch();
      all.delete(heard);
    };
  });
  return () => {
    for (const stop of stops) stop();
  };
}
