import type { AssetRecord } from "@document/sources";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { surfaceSoundOf } from "./surface-sound";

export interface HeardClip {
  layer: number;
  asset: AssetRecord;
  /** The stretches of the file that a surface plays, in seconds of its layer. */
  parts?: readonly object[];
}

/** All that can be heard of a scene, unless it is muted or hidden: sounds, films, and surfaces that show films. */
export function* heardClips(world: EditorWorld, scene: number): Generator<HeardClip> {
  const { AssetId, Audio, Deleted, Hidden, Muted, Paint } = world.components;
  const pending = [scene];
  for (let eid = pending.pop(); eid !== undefined; eid = pending.pop()) {
    const asset = world.assets.get(AssetId[eid] ?? "");
    const isFilm = Paint[eid] === PaintKind.VIDEO && Boolean(asset?.channels);
    if (asset && hasComponent(world, eid, Audio)) yield { layer: eid, asset };
    else if (asset && isFilm) yield { layer: parentOf(world, eid) ?? eid, asset };
    const surface = surfaceSoundOf(world, eid);
    if (surface) yield { layer: eid, ...surface };
    pending.push(...queryEntities(world, [ChildOf(eid), noneOf(Deleted, Hidden, Muted)]));
  }
}

/** Whether anything that shows in the scene can be heard. */
export const sceneHasAudio = (world: EditorWorld, scene: number): boolean =>
  !heardClips(world, scene).next().done;
