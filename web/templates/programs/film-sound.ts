import { arrangeLayers } from "@document/clips";
import { createGroup } from "@document/clips/grouping";
import {
  appendChild,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { createAssetLayer } from "@picture/media/import/insert";
import type { TemplateFamily } from "../registry/family";
import type { TemplateSettings } from "./text";

/** The sequence that plays the sound of the film in a template. */
const KEY = "velk-film-sound";

/** It is heard and not seen, so it has no place among the others. */
export const isFilmSound = (world: EditorWorld, layer: number): boolean =>
  world.components.Key[layer] === KEY;

type Shown = Pick<TemplateSettings, "params" | "images">;

/**
 * Brings the sound of a template's film to where its picture is, inside the caller's step. It is layers like any other,
 * so that it can be made louder, muted or removed; whoever removed it doesn't get it back with the next cut. `before` is
 * null for a template that has just taken its place.
 */
export function followSound(
  world: EditorWorld,
  host: number,
  { soundOf }: TemplateFamily,
  after: Shown,
  before: Shown | null,
): void {
  const isOther = !before || after.images[0] !== before.images[0];
  const parts = soundOf?.(after.params) ?? [];
  if (!isOther && JSON.stringify(parts) === JSON.stringify(soundOf?.(before.params) ?? [])) return;
  const { Delay, Key, Name, PlaybackRate, Trim } = world.components;
  let sequence = stackingOrderOf(world, host).find((layer) => isFilmSound(world, layer)) ?? null;
  if (isOther && sequence !== null) deleteEntity(world, sequence);
  if (!soundOf) return;
  const asset = world.assets.get(after.images[0] ?? "");
  if ((!isOther && sequence === null) || asset?.type !== "VIDEO" || !asset.channels) return;
  if (isOther || sequence === null) {
    const others = stackingOrderOf(world, host);
    sequence = createGroup(world, true, { x: 0, y: 0 });
    setComponent(world, sequence, Key, KEY);
    setComponent(world, sequence, Name, `${asset.name} sound`);
    arrangeLayers(world, host, [sequence, ...others]);
  }
  const clips = stackingOrderOf(world, sequence);
  for (const extra of clips.slice(parts.length)) deleteEntity(world, extra);
  for (const [index, { at, in: from, out: to, rate = 1 }] of parts.entries()) {
    let clip = clips[index];
    if (clip === undefined) {
      clip = createAssetLayer(world, { ...asset, type: "AUDIO" }, null);
      appendChild(world, clip, sequence);
    }
    const toFrames = (seconds: number) => Math.round(seconds * world.frameRate);
    if (rate !== 1) setComponent(world, clip, PlaybackRate, rate);
    else if (hasComponent(world, clip, PlaybackRate)) detachComponent(world, clip, PlaybackRate);
    setComponent(world, clip, Delay, toFrames(at - from / rate));
    setComponent(world, clip, Trim, { start: toFrames(from), end: toFrames(to) });
  }
}
