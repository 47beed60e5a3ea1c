import { ancestorsOf, type EditorWorld, type FrameSpan } from "@document/world/core";

/** The root's frames in which a clip plays: its own, as far as all that it lies in plays as well. */
export function playedSpan(world: EditorWorld, root: number, clip: number): FrameSpan {
  const { Computed } = world.components;
  let [start, end] = [Computed.start[clip] ?? 0, Computed.end[clip] ?? 0];
  for (const around of ancestorsOf(world, clip)) {
    if (around === root) break;
    start = Math.max(start, Computed.start[around] ?? 0);
    end = Math.min(end, Computed.end[around] ?? 0);
  }
  return { start, end };
}
