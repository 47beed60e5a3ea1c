import {
  type EditorWorld,
  hasComponent,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  rootOf,
} from "@document/world/core";
import { setClipEnd } from "./clip-edges";
import { isMainFilm } from "./close-up";
import { copyEntities, createCopier } from "./copies";
import { cutClipEnd, cutClipStart } from "./end-anchors";
import { carveSpanFromClip, shiftClip } from "./overlaps";
import { wrapPair } from "./split";

/** When a clip played before it was moved, in frames of its scene. */
interface Moved {
  clip: number;
  start: number;
  end: number;
}

/** Whether it is a talk, or a piece of one, that is the film of its scene. */
function isTalk(world: EditorWorld, clip: number): boolean {
  const { AssetId, Cache, Paint, Sequential } = world.components;
  const parent = parentOf(world, clip);
  const film = parent !== null && hasComponent(world, parent, Sequential) ? parent : clip;
  const isHeard = (Cache.fills[clip] ?? []).some(
    (fill) => Paint[fill] === PaintKind.VIDEO && world.assets.get(AssetId[fill] ?? "")?.channels,
  );
  return isHeard && isMainFilm(world, film);
}

/**
 * Lets the words of a talk go along with its pieces, which were moved by so many frames, and take the place of what was
 * said there. Captions that were moved, too, are where somebody wants them. Call it inside the step that moves them.
 */
export function carryCaptions(world: EditorWorld, moved: readonly Moved[], frames: number): void {
  const { Caption, Computed, Deleted, Selected } = world.components;
  const talk = moved.filter(({ clip }) => isTalk(world, clip));
  if (!talk.length) return;
  const scene = rootOf(world, talk[0]!.clip);
  const captions = () =>
    queryEntities(world, [Caption, noneOf(Deleted, Selected)]).filter((eid) => rootOf(world, eid) === scene);

  const carried = new Set<number>();
  const copier = createCopier(world);
  const pairs: [number, number][] = [];
  for (const { start, end } of talk) {
    for (const caption of captions()) {
      const [from, to] = [Computed.start[caption] ?? 0, Computed.end[caption] ?? 0];
      if (carried.has(caption) || to <= start || from >= end) continue;
      if (from >= start && to <= end) {
        carried.add(caption);
        continue;
      }
      const copies = copier.insert([copyEntities(world, caption)], () => parentOf(world, caption));
      const piece = copies.get(caption);
      if (piece === undefined) continue;
      if (from < start) cutClipStart(world, piece, start);
      if (to > end) cutClipEnd(world, piece, () => setClipEnd(world, piece, end));
      carried.add(piece);
      pairs.push([caption, piece]);
      carveSpanFromClip(world, caption, start, end, carried);
    }
  }
  for (const { start, end } of talk)
    for (const caption of captions())
      if (!carried.has(caption)) carveSpanFromClip(world, caption, start + frames, end + frames, carried);
  for (const caption of carried) shiftClip(world, caption, frames);
  for (const [caption, piece] of pairs) if (isLive(world, caption)) wrapPair(world, caption, piece);
  copier.settle();
}
