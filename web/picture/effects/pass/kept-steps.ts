import { type EditorWorld, onComponent, perWorld } from "@document/world/core";
import { hasGraphicsCard } from "@ground/page";
import type { ScratchContext } from "@ground/page/scratch";
import type { EffectImage } from "../registry/cpu-renderer";
import { type EffectStep, getEffectRenderer } from "../webgl/renderer";
import type { RenderSize } from "../webgl/sizes";

/** What effects have made of one layer's picture. */
interface KeptResult {
  layer: number;
  /** The first of the effects. */
  effect: number;
  /** All that the result depends on: the effects with their values, and the picture before them. */
  look: string;
  /** Empty while the effects themselves change: then nothing has to be compared. */
  before: Uint32Array;
  /** Null as long as there is nothing to compare. */
  after: Uint8ClampedArray<ArrayBuffer> | null;
  changedAt: number;
}

/** What has changed soon does so again, as in a film that plays: comparing each frame would only take time. */
const RESTLESS_MS = 300;

/** Film frames in 4K: what the results of one project may take together. */
const MOST_KEPT_PIXELS = 2 * 3840 * 2160;
/** The last used one last. */
const keptResults = perWorld((): KeptResult[] => []);

/** `every` takes several times longer. */
function isSame(before: Uint32Array, now: Uint32Array): boolean {
  for (let at = 0; at < now.length; at++) if (before[at] !== now[at]) return false;
  return true;
}

/**
 * Sends the picture of a layer through effects. Where a processor imitates the graphics card, that takes many times
 * longer than comparing the picture with the last one, so the result is kept. Films need each one only once.
 */
export function renderStepsOnce(
  world: EditorWorld,
  layer: number,
  effect: number,
  source: ScratchContext,
  size: RenderSize,
  steps: readonly EffectStep[],
): EffectImage | null {
  const renderer = getEffectRenderer()!;
  const render = () => renderer.renderSteps(source.canvas, size, steps);
  if (hasGraphicsCard() || world.mode !== "realtime") return render();
  const { now } = world.timestamp;
  const results = keptResults(world);
  const known = results.findIndex((result) => result.layer === layer && result.effect === effect);
  const last = results[known];
  if (last && now - last.changedAt < RESTLESS_MS) return render();

  const { w, h, renderScale } = size;
  const values = steps.map(({ definition, seconds, ...step }) => [
    definition.key,
    renderer.readsTime(definition) && seconds,
    step,
  ]);
  const look = JSON.stringify([w, h, renderScale, values]);
  const before = new Uint32Array(
    last?.look === look ? source.getImageData(0, 0, w, h).data.buffer : new ArrayBuffer(),
  );
  const isKnown = before.length > 0 && isSame(last!.before, before);
  const kept = isKnown ? last.after : null;
  const drawn = kept ? renderer.showPixels(kept, size) : render();
  const after = kept ?? (before.length && drawn ? renderer.keepPixels(size) : null);
  if (last) results.splice(known, 1);
  const hasChanged = !isKnown && (!before.length || last!.before.length > 0);
  results.push({ layer, effect, look, before, after, changedAt: hasChanged ? now : last!.changedAt });
  const pixels = () => results.reduce((sum, { before }) => sum + before.length, 0);
  while (pixels() > MOST_KEPT_PIXELS) results.shift();
  return drawn;
}

/** What was deleted or hidden, or lies out of view, needs no picture. */
export function dropUnusedResults(world: EditorWorld): void {
  const { Culled, Deleted, Hidden } = world.components;
  const drop = (eid: number) => {
    const results = keptResults(world);
    const left = results.filter(({ layer, effect }) => layer !== eid && effect !== eid);
    if (left.length < results.length) results.splice(0, results.length, ...left);
  };
  for (const component of [Culled, Deleted, Hidden]) onComponent(world, "add", component, drop);
}
