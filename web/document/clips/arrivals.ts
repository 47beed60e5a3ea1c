import { arrivals, followsContainer } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLive,
  parentOf,
  type StepUpkeep,
  stackingOrderOf,
} from "@document/world/core";
import { setClipEnd } from "./clip-edges";
import { cutClipStart } from "./end-anchors";
import { shiftClip } from "./overlaps";

/**
 * What is put into a clip of a sequence, however it comes there, plays within the time that this has and the free room
 * behind it: nobody has made the clip longer, for which the whole film would have to make room.
 */

interface Span {
  start: number;
  end: number;
}

/** The clip of a sequence that lasts as long as a container; null where that has a length of its own, or lies in none. */
function clipAround(world: EditorWorld, container: number): number | null {
  const { Group, Scene, Sequential, Trim } = world.components;
  for (const at of [container, ...ancestorsOf(world, container)]) {
    const grows =
      [Group, Scene].some((kind) => hasComponent(world, at, kind)) && !hasComponent(world, at, Trim);
    const parent = parentOf(world, at);
    if (!grows || parent === null) return null;
    if (hasComponent(world, parent, Sequential)) return at;
  }
  return null;
}

/** When a container would play without some layers; null where nothing else is in it. */
function spanWithout(world: EditorWorld, container: number, left: ReadonlySet<number>): Span | null {
  const { Computed, Trim } = world.components;
  const spans = stackingOrderOf(world, container).flatMap((eid) => {
    if (left.has(eid) || followsContainer(world, eid)) return [];
    const grows = stackingOrderOf(world, eid).length > 0 && !hasComponent(world, eid, Trim);
    const span = grows
      ? spanWithout(world, eid, left)
      : { start: Computed.start[eid], end: Computed.end[eid] };
    return span ?? [];
  });
  if (!spans.length) return null;
  return {
    start: Math.min(...spans.map(({ start }) => start)),
    end: Math.max(...spans.map(({ end }) => end)),
  };
}

function fitIn(world: EditorWorld, layer: number, room: Span): void {
  const { Computed } = world.components;
  const [start, end] = [Computed.start[layer] ?? 0, Computed.end[layer] ?? 0];
  if (start >= room.end || end <= room.start) shiftClip(world, layer, room.start - start);
  else if (start < room.start) cutClipStart(world, layer, room.start);
  else {
    // At the very end one would hardly see it.
    const latest = Math.max(room.start, room.end - Math.min(end - start, world.frameRate));
    if (start > latest) shiftClip(world, layer, latest - start);
  }
  if (Computed.end[layer] > room.end) setClipEnd(world, layer, room.end);
}

export const arrivalUpkeep: StepUpkeep = {
  follow(world) {
    const came = arrivals(world);
    if (!came.size) return;
    const { MountPath, Sequential } = world.components;
    const found = new Map<number, number[]>();
    for (const [layer, from] of came) {
      // What a program makes has the times that it gives.
      const isMeant = isLive(world, layer) && !hasComponent(world, layer, MountPath);
      const parent = isMeant ? parentOf(world, layer) : null;
      if (parent === null || hasComponent(world, parent, Sequential)) continue;
      const clip = clipAround(world, parent);
      const wasInside = (before: number | null | undefined) =>
        before != null && [before, ...ancestorsOf(world, before)].includes(clip!);
      // Within the clip it had its place in time before, and so had what is in a new group.
      const isOld = (eid: number) => wasInside(came.get(eid));
      if (clip === null || wasInside(from) || entitySubtree(world, layer).some(isOld)) continue;
      found.set(clip, [...(found.get(clip) ?? []), layer]);
    }
    came.clear();
    for (const [clip, layers] of found) {
      const room = spanWithout(world, clip, new Set(layers));
      if (!room) continue;
      const { start } = world.components.Computed;
      const later = stackingOrderOf(world, parentOf(world, clip)!)
        .filter((other) => other !== clip && start[other] > room.start)
        .map((other) => start[other]);
      const next = Math.max(room.end, Math.min(Infinity, ...later));
      for (const layer of layers) fitIn(world, layer, { start: room.start, end: next });
    }
  },
  accept: (world) => arrivals(world).clear(),
};
