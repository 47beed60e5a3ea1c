/*
 * Pairs each mask action with a check on the world that tells whether it applies. The clip path
 * commands depend on the picking state, the release on the selection.
 */
import type { Command } from "@document/commands";
import { EditorTool, type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import { addClipPath, clipPathTarget, finishClipPathPicking, releaseMask } from "./clip-path";

/**
 * Answers for a lone selected mask that is not deleted; with nothing selected, or two masks at
 * once, it is null.
 */
function selectedMask(world: EditorWorld): number | null {
  const { Selected, IsMask, Deleted } = world.components;
  const selected = queryEntities(world, [Selected, noneOf(Deleted)]);
  return selected.length === 1 && hasComponent(world, selected[0], IsMask) ? selected[0] : null;
}

export const maskCommands: readonly Command[] = [
  {
    name: "add-clip-path",
    label: "Add clip path",
    keys: ["Mod+Enter"],
    first: true,
    // Also while nothing suitable is picked: the keys would do something else to what is selected.
    enabled: (world) => clipPathTarget(world) !== null,
    perform: addClipPath,
  },
  {
    name: "cancel-clip-path",
    label: "Stop picking clip paths",
    keys: ["Escape"],
    first: true,
    enabled: (world) => world.selection.tool === EditorTool.CLIP_PATH,
    perform: finishClipPathPicking,
  },
  {
    name: "release-mask",
    label: "Release mask",
    enabled: (world) => selectedMask(world) !== null,
    perform(world) {
      // Looked up again because `enabled` hands nothing over; without a lone mask nothing happens.
      const mask = selectedMask(world);
      if (mask !== null) releaseMask(world, mask);
    },
  },
];
