/*
 * Copies, cuts and nudges the selected keyframes. The entries share one condition: a keyframe that
 * is selected and not deleted. Without one they are disabled, which leaves Mod+C, Mod+X and the
 * arrows to the layer commands bound to the same keys.
 */
import { copyKeyframes } from "@canvas/edit/keyframe-clipboard";
import { deleteSelection } from "@document/commands/delete";
import type { Command } from "@document/commands/table";
import { nudgeKeyframes } from "@document/keyframes";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";

function hasSelectedKeyframes(world: EditorWorld): boolean {
  const { Selected, Keyframe, Deleted } = world.components;
  return queryEntities(world, [Selected, Keyframe, noneOf(Deleted)]).length > 0;
}

export const keyframeCommands: readonly Command[] = [
  {
    name: "copy-keyframes",
    label: "Copy keyframes",
    keys: ["Mod+C"],
    first: true,
    enabled: hasSelectedKeyframes,
    perform: copyKeyframes,
  },
  {
    name: "cut-keyframes",
    label: "Cut keyframes",
    keys: ["Mod+X"],
    first: true,
    enabled: hasSelectedKeyframes,
    perform(world) {
      // Deletion hangs on the answer of copyKeyframes: if that is false, the keyframes stay where
      // they are.
      if (copyKeyframes(world)) deleteSelection(world);
    },
  },
  {
    name: "nudge-keyframes",
    label: "Nudge keyframes",
    // Up and down have no meaning in time, but must not move the layers behind the keyframes either.
    keys: ["Left", "Right", "Up", "Down"].flatMap((side) => [`Arrow${side}`, `Shift+Arrow${side}`]),
    first: true,
    repeats: "as one step",
    enabled: hasSelectedKeyframes,
    perform(world, keys = "") {
      // The comparisons count on keys in lower case, unlike the names listed above.
      // "shift+arrowleft" gives -1 times 10, so -10, while "arrowup" gives 0 and nothing is moved.
      const direction = keys.endsWith("left") ? -1 : keys.endsWith("right") ? 1 : 0;
      if (direction) nudgeKeyframes(world, direction * (keys.startsWith("shift") ? 10 : 1));
    },
  },
];
