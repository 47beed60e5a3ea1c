/*
 * Gives selected keyframes their own copy, cut, paste and nudge commands, all registered on
 * loading. Copy, cut and nudge are enabled only while a keyframe that is not deleted is selected,
 * and paste depends on the clipboard instead. Deleting and pasting in general learn about
 * keyframes through the two registrations before the commands.
 */
import { copyKeyframes, pasteKeyframes } from "@engine/edit/keyframe-clipboard";
import { nudgeKeyframes } from "@engine/edit/keyframes";
import { isSelectedAsSegmentOnly } from "@engine/live";
import { type EditorWorld, noneOf, queryEntities } from "@engine/world/core";
import { hasKeyframesOnClipboard } from "../clipboard";
import { deleteSelection, registerMarkedKeyframes } from "../delete";
import { registerCommands } from "../table";
import { registerPaster } from "./paste";

function hasSelectedKeyframes(world: EditorWorld): boolean {
  const { Selected, Keyframe, Deleted } = world.components;
  return queryEntities(world, [Selected, Keyframe, noneOf(Deleted)]).length > 0;
}

// Whoever selects the easing between two keyframes does not mean the keyframe at which it starts.
registerMarkedKeyframes(isSelectedAsSegmentOnly);
// The general paste comes through here without `explicit`; the named command below sets it.
registerPaster("keyframes", (world) => pasteKeyframes(world));

registerCommands([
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
      // Deletes only after a copy that succeeded, so a failed copy loses nothing.
      if (copyKeyframes(world)) deleteSelection(world);
    },
  },
  {
    name: "paste-keyframes",
    label: "Paste keyframes",
    enabled: hasKeyframesOnClipboard,
    perform: (world) => pasteKeyframes(world, { explicit: true }),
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
      // The keys are compared in lower case: "shift+arrowleft" gives -1 times 10, so -10, and
      // "arrowright" gives 1. Up, down and a call without keys give 0, and nothing moves.
      const direction = keys.endsWith("left") ? -1 : keys.endsWith("right") ? 1 : 0;
      if (direction) nudgeKeyframes(world, direction * (keys.startsWith("shift") ? 10 : 1));
    },
  },
]);
