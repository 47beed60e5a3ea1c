import { registerPaster } from "@canvas/commands";
import { selectedKeyframes } from "@canvas/edit/selection";
import { registerCommands } from "@document/commands";
import { copyEasingOf, hasEasingCurve, pasteEasing } from "@document/keyframes";
import { getActiveSegment, isSegmentSelected, isSelectedAsSegmentOnly } from "@document/live";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { untrack } from "solid-js";

/** The stretch whose easing copying and pasting is about; null while keyframes or layers themselves are meant. */
function easeTarget(world: EditorWorld): number | null {
  const active = untrack(getActiveSegment);
  const { Deleted, Selected } = world.components;
  // A click on the canvas takes the selection elsewhere; what was cut stays selected.
  if (active === null || !hasComponent(world, active, Selected) || hasComponent(world, active, Deleted)) {
    return null;
  }
  if (!hasEasingCurve(world, active)) return null;
  if (!isSegmentSelected(active)) return active;
  return selectedKeyframes(world).every(isSelectedAsSegmentOnly) ? active : null;
}

const pasteEase = (world: EditorWorld): boolean => {
  const target = easeTarget(world);
  return pasteEasing(world, [...(target === null ? [] : [target]), ...selectedKeyframes(world)]);
};

registerPaster("ease", pasteEase);
registerCommands([
  {
    name: "copy-ease",
    label: "Copy ease",
    keys: ["Mod+C"],
    first: true,
    enabled: (world) => easeTarget(world) !== null,
    perform(world) {
      const target = easeTarget(world);
      if (target !== null) copyEasingOf(world, target);
    },
  },
  {
    name: "paste-ease",
    label: "Paste ease",
    keys: ["Mod+V"],
    first: true,
    enabled: (world) => easeTarget(world) !== null,
    perform: pasteEase,
  },
]);
