import { playedFrames, workAreaOf } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";

/** That a film will be shorter than its scene: a work area is easily forgotten. Null without one. */
export function workAreaNote(world: EditorWorld, scene: number): string | null {
  const area = workAreaOf(world, scene);
  if (!area) return null;
  const seconds = ({ start, end }: typeof area) => Math.round(((end - start) / world.frameRate) * 10) / 10;
  const [some, all] = [seconds(area), seconds(playedFrames(world, scene))];
  return some < all ? `Only the work area is exported: ${some} of ${all} seconds.` : null;
}
