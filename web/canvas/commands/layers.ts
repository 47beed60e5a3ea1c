/*
 * Acts on the selected layers: clipboard, deletion, visibility, grouping, masks, stacking order,
 * nudging and opacity. The table hands the work to functions of the document, while the helpers
 * above it add what depends on the focus view and the timeline. Nudging first narrows the
 * selection to the layers that may move, and its command is enabled by that same narrowed list.
 * Copying ends in a slot whose writer can be exchanged; markSystemClipboard is the default.
 */
import { isFocusedScene } from "@canvas/scene-focus";
import {
  canGroupSelection,
  copySelection,
  duplicateSelection,
  groupSelection,
  hasSelectedGroup,
  hasSelectedSequence,
  planUseAsMask,
  splitAtPlayhead,
  stepSelectionOrder,
  ungroupSelection,
  unwrapSequence,
  useSelectionAsMask,
} from "@document/clips";
import { markSystemClipboard } from "@document/commands/clipboard";
import { deleteSelection, selectedForEdit } from "@document/commands/delete";
import { isMac } from "@document/commands/keys";
import type { Command } from "@document/commands/table";
import { afterTemplateClones } from "@document/commands/template-copies";
import { holdGroups, moveAtPlayhead, withoutTheirAdjustments } from "@document/transforms";
import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  hasComponent,
  noneOf,
  outermost,
  queryEntities,
  reorderSelection,
} from "@document/world/core";
import { createSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { isOverTimeline } from "./hold-space";
import { typeOpacity } from "./opacity";

const hasSelection = (world: EditorWorld): boolean => selectedForEdit(world).length > 0;

/** Hides the selected layers, or shows them when all are hidden. */
function toggleHidden(world: EditorWorld): void {
  // One visible layer is enough to hide: with one of three layers hidden, the first press hides
  // all three and the next one shows them. An empty selection counts as "Show" and changes
  // nothing.
  const { Hidden } = world.components;
  const layers = selectedForEdit(world);
  const hide = layers.some((eid) => !hasComponent(world, eid, Hidden));
  world.history.transaction(hide ? "Hide" : "Show", () => {
    for (const eid of layers) (hide ? attachComponent : detachComponent)(world, eid, Hidden);
  });
}

/**
 * Serves both as the list of keys for the nudge command and as the lookup in nudge, so the names
 * must stay in lower case. Up is negative because y grows downwards.
 */
const DIRECTIONS: Record<string, [x: number, y: number]> = {
  arrowleft: [-1, 0],
  arrowright: [1, 0],
  arrowup: [0, -1],
  arrowdown: [0, 1],
};

/** A click on the timeline's ground leaves its scene selected. Who then steps through the film doesn't mean to move that. */
const staysInPlace = (world: EditorWorld, eid: number): boolean =>
  // The open scene of the focus view can't be seen to move.
  isFocusedScene(world, eid) || (hasComponent(world, eid, world.components.Scene) && isOverTimeline());

/** What lies in a selected layer goes along with it. Without any the keys are free for the playhead. */
const nudgedLayers = (world: EditorWorld): number[] => {
  // Scenes that stay in place must go before outermost is asked. The other way round, a focused
  // scene selected along with a layer inside it would swallow that layer and then be dropped
  // itself, and nothing would be left to nudge.
  const layers = selectedForEdit(world).filter((eid) => !staysInPlace(world, eid));
  return withoutTheirAdjustments(world, outermost(world, layers));
};

function nudge(world: EditorWorld, keys: string): void {
  // The part after the last "+" names the arrow: "shift+arrowup" gives [0, -1] and a step of 10,
  // so each layer moves by x 0 and y -10. A key that is not in DIRECTIONS would throw here.
  const [x, y] = DIRECTIONS[keys.split("+").at(-1)!];
  const step = keys.startsWith("shift") ? 10 : 1;
  const layers = nudgedLayers(world);
  // The groups are held before the first layer moves and settled after the last one, still within
  // the transaction, so that their adjustment belongs to the same history step as the move.
  const settleGroups = holdGroups(world, layers);
  world.history.transaction("Nudge", () => {
    for (const eid of layers) moveAtPlayhead(world, eid, { x: x * step, y: y * step });
    settleGroups();
  });
}

/** Who works in one scene alone deletes what is in it, and not the scene with all of that. Whether anything is meant. */
function isInSight(world: EditorWorld): boolean {
  const { Deleted, Keyframe, Selected } = world.components;
  const isAboutKeyframes = queryEntities(world, [Selected, Keyframe, noneOf(Deleted)]).length > 0;
  // Selected keyframes are let through even in the focus view, since the scene is then not what is
  // meant. Otherwise a focused scene anywhere in the selection stops the whole deletion, also for
  // other layers selected with it.
  if (isAboutKeyframes || !selectedForEdit(world).some((eid) => isFocusedScene(world, eid))) return true;
  notices.info("Leave the focus view to delete the scene");
  return false;
}

function copy(world: EditorWorld): void {
  // The system clipboard is written only after copySelection has reported success, and nobody
  // waits for it: the command returns while the writing may still be going on.
  if (copySelection(world)) void clipboardWriter.writeCopies(world);
}

/** Lets projects in other windows paste what was copied; the marker alone keeps it to this page. */
export const clipboardWriter = createSlots<{ writeCopies: (world: EditorWorld) => Promise<void> }>(
  "clipboard",
  { writeCopies: markSystemClipboard },
);
/**
 * Mod+C and Mod+X are bound in the keyframe commands as well. Those carry `first` and are enabled
 * only with keyframes selected; the entries here don't carry it.
 */
export const layerCommands: readonly Command[] = [
  {
    name: "cut",
    label: "Cut",
    keys: ["Mod+X"],
    enabled: hasSelection,
    perform(world) {
      // Asked before copying, so that a refused cut also leaves the clipboard as it was.
      if (!isInSight(world)) return;
      copy(world);
      deleteSelection(world);
    },
  },
  { name: "copy", label: "Copy", keys: ["Mod+C"], enabled: hasSelection, perform: copy },
  {
    name: "duplicate",
    label: "Duplicate",
    keys: ["Mod+D"],
    enabled: hasSelection,
    perform: (world) => afterTemplateClones(() => duplicateSelection(world)),
  },
  {
    name: "delete",
    label: "Delete",
    keys: ["Backspace", "Delete"],
    // The void drops the false that isInSight gives on a refusal, so the command answers undefined
    // either way.
    perform: (world) => void (isInSight(world) && deleteSelection(world)),
  },
  {
    name: "split",
    label: "Split at playhead",
    keys: ["Mod+B"],
    perform: splitAtPlayhead,
  },
  {
    name: "hide",
    label: "Hide",
    keys: ["Shift+Mod+H"],
    enabled: hasSelection,
    perform: toggleHidden,
  },
  {
    name: "group",
    label: "Group",
    keys: ["Mod+G"],
    enabled: canGroupSelection,
    // The wrapper matters: perform gets the keys as its second argument, and groupSelection takes
    // its sequence switch there. Passed directly, a key string would count as true and make a
    // sequence of the group.
    perform: (world) => groupSelection(world),
  },
  {
    name: "ungroup",
    label: "Ungroup",
    keys: ["Shift+Mod+G"],
    enabled: hasSelectedGroup,
    perform: ungroupSelection,
  },
  {
    name: "sequence",
    label: "Group as sequence",
    keys: ["Mod+Enter"],
    enabled: canGroupSelection,
    perform: (world) => groupSelection(world, true),
  },
  {
    name: "unwrap-sequence",
    label: "Unwrap sequence",
    keys: ["Shift+Mod+Enter"],
    enabled: hasSelectedSequence,
    perform: unwrapSequence,
  },
  {
    name: "use-as-mask",
    label: "Use as mask",
    keys: isMac() ? ["Ctrl+Mod+M"] : ["Alt+Mod+M"],
    enabled: (world) => planUseAsMask(world) !== null,
    perform: useSelectionAsMask,
  },
  {
    name: "bring-to-front",
    label: "Bring to front",
    keys: ["]"],
    enabled: hasSelection,
    perform: (world) => reorderSelection(world, "front"),
  },
  {
    name: "send-to-back",
    label: "Send to back",
    keys: ["["],
    enabled: hasSelection,
    perform: (world) => reorderSelection(world, "back"),
  },
  {
    name: "bring-forward",
    label: "Bring forward",
    keys: ["Mod+]"],
    repeats: "as one step",
    enabled: hasSelection,
    perform: (world) => stepSelectionOrder(world, "forward"),
  },
  {
    name: "send-backward",
    label: "Send backward",
    keys: ["Mod+["],
    repeats: "as one step",
    enabled: hasSelection,
    perform: (world) => stepSelectionOrder(world, "backward"),
  },
  {
    name: "nudge",
    label: "Nudge",
    keys: Object.keys(DIRECTIONS).flatMap((arrow) => [arrow, `Shift+${arrow}`]),
    repeats: "as one step",
    // Goes by what nudge would really move, not by the bare selection, so a lone focused scene
    // leaves the command disabled.
    enabled: (world) => nudgedLayers(world).length > 0,
    // Run without a key, it moves the layers one step to the right.
    perform: (world, keys = "arrowright") => nudge(world, keys),
  },
  {
    name: "opacity",
    label: "Opacity",
    keys: [..."0123456789"],
    enabled: hasSelection,
    // Each key is a single digit, so Number gives 0 to 9. Run without a key it acts like "0",
    // which typeOpacity takes as 100 %, unless it completes a pair.
    perform: (world, keys = "0") => typeOpacity(world, Number(keys)),
  },
];
