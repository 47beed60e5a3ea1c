import { deletedSpans } from "@document/commands/delete";
import {
  type EditorWorld,
  hasComponent,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  rootOf,
  type StepUpkeep,
  stackingOrderOf,
} from "@document/world/core";
import { carveSpanFromClip, shiftClip } from "./overlaps";
import { wrapPair } from "./split";

interface Span {
  start: number;
  end: number;
}

/**
 * Whether a sequence or a clip is what its scene tells, as a talk that was cut into pieces. What lies over other films
 * goes by their time, and pieces of music by that of the pictures.
 */
export function isMainFilm(world: EditorWorld, sequence: number): boolean {
  const { Audio, Cache, MountPath, Paint, Scene, Sequential } = world.components;
  const scene = parentOf(world, sequence);
  if (scene === null || !hasComponent(world, scene, Scene) || hasComponent(world, sequence, MountPath))
    return false;
  const playsFilm = (eid: number) =>
    hasComponent(world, eid, Sequential) ||
    (Cache.fills[eid] ?? []).some((fill) => Paint[fill] === PaintKind.VIDEO);
  const isOnlyHeard = (eid: number) => hasComponent(world, eid, Audio) && !playsFilm(eid);
  const layers = stackingOrderOf(world, scene);
  const behind = layers.slice(0, layers.indexOf(sequence));
  const isSequence = hasComponent(world, sequence, Sequential);
  const clips = isSequence ? stackingOrderOf(world, sequence) : [sequence];
  return !behind.some(playsFilm) && !clips.every(isOnlyHeard);
}

/** Cuts a span out of the captions of a film, whose words would come too late. */
function cutCaptions(world: EditorWorld, scene: number, { start, end }: Span): void {
  const { Caption, Computed, Deleted } = world.components;
  const captions = () =>
    queryEntities(world, [Caption, noneOf(Deleted)]).filter((eid) => rootOf(world, eid) === scene);
  for (const caption of captions()) {
    const before = new Set(captions());
    carveSpanFromClip(world, caption, start, end, new Set());
    for (const rest of captions()) if (!before.has(rest)) wrapPair(world, caption, rest);
  }
  for (const caption of captions())
    if (Computed.start[caption] >= end) shiftClip(world, caption, start - end);
}

/** Moves all that comes after a span of a film there, such as titles and phones, as far as the film itself moves. */
function moveLater(world: EditorWorld, scene: number, sequence: number, { start, end }: Span): void {
  const { Caption, Computed } = world.components;
  const isCaption = (eid: number): boolean =>
    hasComponent(world, eid, Caption) || stackingOrderOf(world, eid).some(isCaption);
  for (const layer of stackingOrderOf(world, scene))
    if (layer !== sequence && Computed.start[layer] >= end && !isCaption(layer))
      shiftClip(world, layer, start - end);
}

/** Closes up the film of a scene where somebody deletes clips out of it. */
export const closeUpkeep: StepUpkeep = {
  follow(world) {
    const { Computed } = world.components;
    // From the end on: what comes earlier stays at its time.
    const spans = deletedSpans(world).sort((one, other) => other.start - one.start);
    for (const { sequence, start, end, isHeard } of spans) {
      if (!isLive(world, sequence) || !isMainFilm(world, sequence)) continue;
      for (const clip of stackingOrderOf(world, sequence))
        if (Computed.start[clip] >= end) shiftClip(world, clip, start - end);
      const scene = rootOf(world, sequence);
      moveLater(world, scene, sequence, { start, end });
      // Over silent pictures somebody else is speaking.
      if (isHeard) cutCaptions(world, scene, { start, end });
    }
    deletedSpans(world).length = 0;
  },
  accept(world) {
    deletedSpans(world).length = 0;
  },
};
