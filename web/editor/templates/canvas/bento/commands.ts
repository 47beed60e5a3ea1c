/*
 * Registers the keyboard and menu commands that move, size, step through and delete the blocks of
 * the one selected bento. Both the enabled checks and the actions read the bento anew through
 * selectedBento, so they go by the frame shown at that moment. Layout changes run through arrange,
 * which hands the picked block's place to an edit and passes on a new state only if a different
 * layout comes back. Stepping changes just the pick, and deleting works on the blocks themselves
 * rather than on one layout. Importing the module is enough to register everything.
 */
import { registerCommands } from "@document/commands";
import { type EditorWorld, noneOf, queryEntities, selectedLayers } from "@document/world/core";
import { clamp, positiveModulo } from "@ground/basics";
import {
  moveBentoBlock,
  removeBentoBlocks,
  replaceBentoLayout,
  resizeBentoBlock,
} from "@templates/families/bento01/edits";
import type { BentoLayout, BentoParams, BentoPlace } from "@templates/families/bento01/state";
import { editBento, pickBlock } from "../../bento/blocks";
import { clearSlotSelection } from "../../slots/picked-slots";
import { type BentoHitReport, bentoFrameState } from "./seen";
import { pickedBlock, picksIn } from "./zones";

/** What keys and the menu do to the picked blocks of the selected bento. */

function selectedBento(world: EditorWorld): BentoHitReport | null {
  // Exactly one layer must be selected: with none or with two the result is null, which turns the
  // enabled checks below false.
  const [host, ...others] = selectedLayers(world);
  const { Selected, Keyframe, Deleted } = world.components;
  if (host === undefined || others.length) return null;
  // Keys are for selected keyframes first.
  return queryEntities(world, [Selected, Keyframe, noneOf(Deleted)]).length
    ? null
    : bentoFrameState(world, host);
}

/**
 * One pick or several will do, as deletion takes them all at once.
 */
const hasSelectedBentoBlocks = (world: EditorWorld): boolean => {
  const bento = selectedBento(world);
  return bento !== null && picksIn(world, bento).length > 0;
};

/**
 * Stricter than the check above: pickedBlock finds nothing when two blocks are picked, or when the
 * pick has no block in the layout shown now.
 */
const hasVisibleSelectedBentoBlock = (world: EditorWorld): boolean => {
  const bento = selectedBento(world);
  return bento !== null && pickedBlock(world, bento) !== undefined;
};

/**
 * An edit returns null, or the very layout it was given, to say that nothing changes.
 */
type Arrange = (layout: BentoLayout, place: BentoPlace, state: BentoParams, id: string) => BentoLayout | null;

/** Arranges the layout anew around the picked block. */
function arrange(world: EditorWorld, edit: Arrange): void {
  const bento = selectedBento(world);
  const id = bento && pickedBlock(world, bento)?.id;
  if (!bento || !id) return;
  editBento(world, bento.host, (state) => {
    // The layout is read from the state that editBento hands in, and just its index comes from the
    // report.
    const layout = state.layouts[bento.layout];
    const next = edit(layout, layout.places[id]!, state, id);
    // Layouts are compared by identity, so an edit must return a new object for its change to be
    // kept.
    return next && next !== layout ? replaceBentoLayout(state, bento.layout, next) : null;
  });
}

/**
 * Steps in cells as column and row, with rows counted downwards. The names are in lower case
 * because perform looks them up that way, and they also supply the command's key list.
 */
const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  arrowleft: [-1, 0],
  arrowright: [1, 0],
  arrowup: [0, -1],
  arrowdown: [0, 1],
};

/** Moves the picked block by so many cells, or makes it larger by them. */
function nudgeSelectedBentoBlock(world: EditorWorld, dx: number, dy: number, resize: boolean): void {
  // A move is passed on unclamped, so a target beyond the grid is for moveBentoBlock to judge.
  arrange(world, (layout, place, { blocks }, id) => {
    const { c, r, w, h } = place;
    if (!resize) return moveBentoBlock(layout, blocks, id, c + dx, r + dy);
    // The corner stays and the size is held between one cell and the grid's edge. With 4 columns,
    // c = 2 and w = 2, a step right gives clamp(3, 1, 2) = 2, so the width stays.
    const [width, height] = [clamp(w + dx, 1, layout.cols - c), clamp(h + dy, 1, layout.rows - r)];
    return resizeBentoBlock(layout, blocks, id, { c, r, w: width, h: height });
  });
}

/**
 * The top left cell is kept. Unlike the nudge above, the size goes to resizeBentoBlock without
 * being clamped to the grid.
 */
const setSelectedBentoBlockSize = (world: EditorWorld, w: number, h: number): void =>
  arrange(world, (layout, { c, r }, { blocks }, id) => resizeBentoBlock(layout, blocks, id, { c, r, w, h }));

/** Anywhere else the key leads from one control to the next. */
const isOnCanvas = ({ canvas }: EditorWorld) =>
  [document.body, canvas].includes(document.activeElement as HTMLCanvasElement);

/** Picks the next block in reading order, or the one before. */
function cycleSelectedBentoBlock(world: EditorWorld, backwards: boolean): void {
  const bento = selectedBento(world);
  if (!bento) return;
  const { blocks, host } = bento;
  // This is -1 when no block or more than one is picked; the step then starts from the first
  // block, or from the last when going backwards.
  const at = blocks.findIndex(({ id }) => id === pickedBlock(world, bento)?.id);
  // The index wraps at both ends: of 3 blocks, 2 + 1 leads to 0, and 0 - 1 leads to 2.
  const next =
    at < 0 ? (backwards ? blocks.length - 1 : 0) : positiveModulo(at + (backwards ? -1 : 1), blocks.length);
  // Needs at least one block, which the command's enabled check makes sure of.
  pickBlock(world, host, blocks[next].id);
}

/** Deletes the picked blocks of the selected bento; false where that is none. */
export function deletePickedBlocks(world: EditorWorld): boolean {
  const bento = selectedBento(world);
  if (!bento) return false;
  // The picks are read before the selection is cleared, or there would be no ids left to remove.
  const ids = picksIn(world, bento);
  clearSlotSelection(world.components.Key[bento.host] ?? "");
  editBento(world, bento.host, (state) => removeBentoBlocks(state, ids));
  return true;
}

registerCommands([
  {
    name: "nudge-block",
    label: "Move block",
    keys: Object.keys(ARROWS).flatMap((arrow) => [arrow, `Shift+${arrow}`]),
    first: true,
    repeats: "as one step",
    enabled: hasVisibleSelectedBentoBlock,
    // With "shift+arrowleft" the last part gives [-1, 0] and the start asks for resizing, so the
    // block gets one cell narrower. Run without keys, the command moves the block one cell right.
    perform: (world, keys = "arrowright") => {
      const [dx, dy] = ARROWS[keys.split("+").at(-1)!];
      nudgeSelectedBentoBlock(world, dx, dy, keys.startsWith("shift"));
    },
  },
  {
    name: "next-block",
    label: "Next block",
    keys: ["Tab", "Shift+Tab"],
    first: true,
    repeats: "in steps",
    // Without a single selected bento the count falls back to 0, and Tab is left alone.
    enabled: (world) => isOnCanvas(world) && (selectedBento(world)?.blocks.length ?? 0) > 0,
    perform: (world, keys = "tab") => cycleSelectedBentoBlock(world, keys.startsWith("shift")),
  },
  {
    name: "delete-block",
    label: "Delete block",
    keys: ["Backspace", "Delete"],
    first: true,
    enabled: hasSelectedBentoBlocks,
    perform: (world) => void deletePickedBlocks(world),
  },
  ...[
    [1, 1],
    [1, 2],
    [2, 1],
    [2, 2],
  ].map(([w, h]) => ({
    name: `block-${w}-${h}`,
    label: `Size ${w}×${h}`,
    enabled: hasVisibleSelectedBentoBlock,
    perform: (world: EditorWorld) => setSelectedBentoBlockSize(world, w, h),
  })),
]);
