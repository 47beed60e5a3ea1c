/*
 * Works out timing from sound: a clip is placed so that its audio matches that of another element,
 * or a scene is captioned from what is heard in it. Both ways return a trim in frames, next to a
 * delay or an asset id. Bounds that the props set themselves take precedence over the derived
 * ones.
 */
import { generateSceneCaptions } from "@canvas/speech";
import type { AssetRecord } from "@document/sources";
import { clipRate, getClipMediaDurationFrames } from "@document/world/animation";
import {
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  sceneOf,
} from "@document/world/core";
import { alignAudioClips } from "@picture/media/analysis";
import { mediaSourceOf } from "@picture/media/import";
import { sceneHasAudio } from "@picture/media/shown";
import type { Props } from "./timing";

interface Span {
  start: number;
  end: number;
}

/** Where a clip lies when it sounds at the same time as the one with the key. */
export async function alignWith(
  world: EditorWorld,
  eid: number,
  key: string,
  props: Props,
): Promise<{ delay: number; trim: Span }> {
  const { Computed, Deleted, Key, Trim } = world.components;
  // The element itself is passed over, so a clip with the same key isn't aligned with itself.
  const target = queryEntities(world, [Key, noneOf(Deleted)]).find((one) => one !== eid && Key[one] === key);
  if (target === undefined) throw new Error(`syncTo: no other element carries key "${key}"`);
  const heard = (asset: AssetRecord | null) =>
    asset?.type === "AUDIO" || asset?.type === "VIDEO" ? asset : null;
  const [own, other] = [heard(mediaSourceOf(world, eid)), heard(mediaSourceOf(world, target))];
  if (!own) throw new Error(`syncTo: node ${eid} has no audio or video source to align`);
  if (!other) throw new Error(`syncTo: target "${key}" has no audio or video source to align against`);
  const { offsetSeconds } = await alignAudioClips(own, other);
  const parent = parentOf(world, eid);
  // The delay returned counts from the parent, so the parent's own delay is taken off below.
  const origin = parent === null ? 0 : (Computed.delay[parent] ?? 0);
  // Both sound together only at one speed; then the frames of each count as many of the timeline.
  const rate = clipRate(world, eid);
  if (rate !== clipRate(world, target))
    throw new Error(`syncTo: node ${eid} and the element with key "${key}" play at different speeds`);
  // Media seconds become timeline frames: 2 s at 30 frames per second and rate 2 are 30 frames.
  const offset = Math.round((offsetSeconds * world.frameRate) / rate);
  const delay = (Computed.delay[target] ?? 0) + offset - origin;
  const length = getClipMediaDurationFrames(world, eid) ?? Number.POSITIVE_INFINITY;
  // The target's window in frames of this clip's media: start 100, origin 40, delay 30 and rate 2
  // give (100 - 40 - 30) * 2 = 60.
  const from = ((Computed.start[target] ?? 0) - origin - delay) * rate;
  const to = ((Computed.end[target] ?? 0) - origin - delay) * rate;
  const trimmed = hasComponent(world, eid, Trim);
  // Without a sourceIn of its own the clip can't begin before its media does, even where the
  // target starts earlier.
  const start = props.sourceIn !== undefined && trimmed ? (Trim.start[eid] ?? 0) : Math.max(0, from);
  const end = props.sourceOut !== undefined && trimmed ? (Trim.end[eid] ?? to) : Math.min(length, to);
  if (end <= start) throw new Error(`syncTo: the aligned clip does not overlap the window of "${key}"`);
  return { delay, trim: { start, end } };
}

/** What a captions layer shows of the words in its scene, and when; null where it has words already, or hears none. */
export async function writeCaptions(
  world: EditorWorld,
  eid: number,
  props: Props,
): Promise<{ assetId: string; trim: Partial<Span> } | null> {
  const { AssetId } = world.components;
  const isNamed = hasComponent(world, eid, AssetId) && AssetId[eid];
  // A layer that already has an asset gets new captions only with a seed and without a src.
  if (isNamed && (props.seed === undefined || props.src !== undefined)) return null;
  const scene = sceneOf(world, eid);
  if (scene === null || !sceneHasAudio(world, scene)) return null;
  const seed = props.seed === undefined ? undefined : String(props.seed);
  const { asset, span } = await generateSceneCaptions(world, scene, undefined, seed);
  const [start, end] = [span.start, span.end].map((seconds) => Math.round(seconds * world.frameRate));
  // A bound that the props decide is left out altogether; an `end` replaces only the derived end.
  const trim = {
    ...(props.sourceIn === undefined && { start }),
    ...(props.sourceOut === undefined && props.end === undefined && { end }),
  };
  return { assetId: asset.id, trim };
}
