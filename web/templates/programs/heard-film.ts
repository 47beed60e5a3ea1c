/*
 * Works out the sound of the film in a template's first media slot, for the family's own rule on
 * which parts are heard. The returned function is meant to be called repeatedly: it reads the
 * template, asset and length afresh, and computes the parts again only when one of them differs.
 */
import { clipRate } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import type { SurfaceSound } from "@picture/media/shown";
import type { FamilyContents } from "../registry/family";
import type { createTemplateMedia } from "./template-media";
import type { TemplateSettings } from "./text";

/** How long a layer is seen, on its own clock. */
function secondsToEnd(world: EditorWorld, layer: number): number {
  const { end, delay } = world.components.Computed;
  // Frames become seconds, then time on the layer's own clock: end 150 and delay 30 at 30 frames
  // per second with rate 2 give 8.
  const seconds = ((end[layer] ?? 0) - (delay[layer] ?? 0)) / world.frameRate;
  return Math.round(seconds * clipRate(world, layer) * 1000) / 1000;
}

/** Tells what is heard of the film in a placed template; null for nothing. */
export function createHeardFilm(
  world: EditorWorld,
  layer: number,
  media: ReturnType<typeof createTemplateMedia>,
  family: FamilyContents,
): () => SurfaceSound | null {
  let heard: { template: TemplateSettings; total: number; sound: SurfaceSound } | null = null;
  return () => {
    const template = family.heardFilm && media.shown();
    const asset = world.assets.get(media.slots[0]?.image ?? "");
    if (!template || asset?.type !== "VIDEO" || !asset.channels || !asset.duration) return null;
    const total = secondsToEnd(world, layer);
    // Template and asset are compared by identity, so unchanged input returns the very same sound
    // object.
    if (heard?.template !== template || heard.total !== total || heard.sound.asset !== asset) {
      const parts = family.heardFilm!(template.params, { seconds: asset.duration, total });
      heard = { template, total, sound: { asset, parts } };
    }
    return heard.sound.parts.length ? heard.sound : null;
  };
}
