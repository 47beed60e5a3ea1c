/*
 * Moves the timeline's playhead by frames, to the selected clips, or to an edge of what is played.
 */
import { setTimelinePlayhead, timelinePlayhead, timelineSceneEnd } from "@document/clips";
import { selectedForEdit } from "@document/commands/delete";
import { workAreaOf } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";

export const movePlayheadBy = (world: EditorWorld, frames: number): void =>
  setTimelinePlayhead(world, timelinePlayhead(world) + frames);

/**
 * Rounds to whole frames and stops at 0: 12.6 becomes 13, -3 becomes 0.
 */
const movePlayheadTo = (world: EditorWorld, frame: number): void =>
  setTimelinePlayhead(world, Math.max(0, Math.round(frame)));

/** To where the selected clips begin or end. */
export function movePlayheadToSelection(world: EditorWorld, edge: "start" | "end"): void {
  const { Computed } = world.components;
  // The open scene is left out, as its own ends would outweigh those of its clips. If nothing
  // remains, the playhead stays.
  const frames = selectedForEdit(world)
    .filter((eid) => eid !== world.selection.scene)
    .map((eid) => Computed[edge][eid] ?? 0);
  if (frames.length) movePlayheadTo(world, edge === "start" ? Math.min(...frames) : Math.max(...frames));
}

/** To an end of the work area, or of the scene. */
export function movePlayheadToEdge(world: EditorWorld, edge: "start" | "end"): void {
  const { scene } = world.selection;
  if (scene === null) return;
  // Without a work area the range runs from 0 to the scene's end, or to 0 if that is unknown.
  const played = workAreaOf(world, scene) ?? { start: 0, end: timelineSceneEnd(world) ?? 0 };
  movePlayheadTo(world, played[edge]);
}
