import type { AssetRecord } from "@document/sources";
import { shownRootFrame } from "@document/world/animation";
import {
  anyOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  queryEntities,
  rootOf,
  sceneOf,
} from "@document/world/core";

export interface ExportMember {
  eid: number;
  kind: "scene" | "video" | "audio" | "image" | "other";
  /** Its content is still being made. */
  generating: boolean;
  hasAsset: boolean;
}

/** The file behind a layer: its own, else that of its first fill that shows one. */
export function assetBehind(world: EditorWorld, eid: number): AssetRecord | null {
  const { AssetId, Cache } = world.components;
  for (const holder of [eid, ...(Cache.fills[eid] ?? [])]) {
    const asset = hasComponent(world, holder, AssetId) && world.assets.get(AssetId[holder]!);
    if (asset) return asset;
  }
  return null;
}

export const isScene = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.Scene);

const KIND_OF: Partial<Record<AssetRecord["type"], ExportMember["kind"]>> = {
  VIDEO: "video",
  AUDIO: "audio",
  IMAGE: "image",
};

/**
 * What the selection offers for an export. Keyframes and adjustment layers have no picture of their own: selected
 * without any other layer, they stand for their scene.
 */
export function velkExportMembersOf(world: EditorWorld): ExportMember[] {
  const { AdjustmentLayer, Deleted, Generating, Geometry, Group, Keyframe, Selected } = world.components;
  const selected = queryEntities(world, [
    Selected,
    anyOf(Geometry, Group, AdjustmentLayer, Keyframe),
    noneOf(Deleted),
  ]);
  const layers = selected.filter(
    (eid) => ![Keyframe, AdjustmentLayer].some((kind) => hasComponent(world, eid, kind)),
  );
  const scenes = selected.map((eid) => sceneOf(world, eid)).filter((scene) => scene !== null);
  return [...new Set(layers.length ? layers : scenes)].map((eid) => {
    const asset = isScene(world, eid) ? null : assetBehind(world, eid);
    return {
      eid,
      kind: isScene(world, eid) ? "scene" : ((asset && KIND_OF[asset.type]) ?? "other"),
      generating: hasComponent(world, eid, Generating),
      hasAsset: asset !== null,
    };
  });
}

/**
 * The frame of an entity that the canvas shows now, as stills are counted: a scene's from its first frame, a
 * layer's from where it begins. It stays inside the scene or layer.
 */
export function velkStillFrameOf(world: EditorWorld, eid: number): number {
  const { Computed } = world.components;
  // One playhead goes through a scene and all those within it.
  const root = rootOf(world, eid);
  if (!isScene(world, root)) return 0;
  const start = (isScene(world, eid) ? Computed.delay[eid] : Computed.start[eid]) ?? 0;
  const last = Math.round((Computed.end[eid] ?? 1) - start) - 1;
  const frame = Math.min(Math.round(shownRootFrame(world, eid)) - Math.round(start), last);
  return Number.isFinite(frame) ? Math.max(0, frame) : 0;
}
