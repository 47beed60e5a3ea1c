import { selectedForEdit, setCopiedEntities } from "@document/commands";
import {
  activateScene,
  attachComponent,
  detachEverywhere,
  type EditorWorld,
  hasComponent,
  isLive,
  isPlaceholder,
  isSelectionLeftOut,
  notifySelectionChanged,
  outermost,
  parentOf,
  queryEntities,
  selectInStep,
  stackingOrderOf,
} from "@document/world/core";
import { copyWithShown, createCopier, stackAboveOriginals } from "./copies";
import { placeCopiesBeside } from "./free-space";
import { shiftClip } from "./overlaps";
import { liftOutOfSequences } from "./reparent";
import { sortByStacking } from "./stacking";

/** Lets undo bring back what was selected, and the frame that was open, before the open step. */
export function pushSelectionRestore(world: EditorWorld): void {
  if (isSelectionLeftOut(world)) return;
  const { Selected, Scene } = world.components;
  const selected = queryEntities(world, [Selected]);
  const { scene } = world.selection;
  let done = false;
  world.history.push({
    label: "Return to the original",
    execute() {
      if (done) detachEverywhere(world, Selected, false);
      done = true;
    },
    reverse() {
      detachEverywhere(world, Selected, false);
      for (const eid of selected) if (isLive(world, eid)) attachComponent(world, eid, Selected, false);
      if (scene !== null && isLive(world, scene) && hasComponent(world, scene, Scene)) {
        activateScene(world, scene);
      }
      notifySelectionChanged(world);
    },
  });
}

/** Selects what was copied. Of copied frames the timeline opens the first, as if it had been clicked. */
export function selectCopies(world: EditorWorld, copies: readonly number[]): void {
  selectInStep(world, copies);
  const frame = copies.find(
    (copy) => hasComponent(world, copy, world.components.Scene) && parentOf(world, copy) === null,
  );
  if (frame !== undefined) activateScene(world, frame);
}

/** On a sequence copies play right after their originals; what came next makes room. */
function queueCopies(world: EditorWorld, copies: ReadonlyMap<number, number>): void {
  const { Computed, Sequential } = world.components;
  for (const [clip, copy] of copies) {
    const parent = parentOf(world, clip);
    if (parent === null || !hasComponent(world, parent, Sequential)) continue;
    const end = Computed.end[clip] ?? 0;
    const length = end - (Computed.start[clip] ?? 0);
    const later = stackingOrderOf(world, parent).filter(
      (other) => other !== copy && Computed.start[other] >= end,
    );
    const room = Math.min(...later.map((other) => Computed.start[other])) - end;
    shiftClip(world, copy, length);
    if (room < length) for (const other of later) shiftClip(world, other, length - room);
  }
}

const selectedToCopy = (world: EditorWorld) =>
  sortByStacking(
    world,
    outermost(world, selectedForEdit(world)).filter((eid) => !isPlaceholder(world, eid)),
  );

/**
 * Copies the selected layers and frames. On the canvas itself copies stand beside, elsewhere on their originals.
 * Without an offset they also play with them.
 */
export function duplicateSelection(world: EditorWorld, { offset = true } = {}): void {
  const roots = selectedToCopy(world);
  if (!roots.length) return;
  const originals = copyWithShown(world, roots).filter(({ shown }) => shown !== "elsewhere");
  const copier = createCopier(world);
  world.history.transaction("Duplicate", () => {
    pushSelectionRestore(world);
    const made = copier.insert(originals, ({ root }) => parentOf(world, root));
    const copiesOf = (eids: readonly number[]) =>
      new Map(eids.flatMap((eid) => (made.has(eid) ? [[eid, made.get(eid)!]] : [])));
    const copies = copiesOf(roots);
    const shown = copiesOf(originals.flatMap((entry) => (entry.shown ? entry.root : [])));
    stackAboveOriginals(world, new Map([...copies, ...shown]));
    const onCanvas = [...copies].filter(([, copy]) => parentOf(world, copy) === null);
    if (shown.size || offset) placeCopiesBeside(world, new Map([...(offset ? onCanvas : []), ...shown]));
    if (offset) queueCopies(world, copies);
    else liftOutOfSequences(world, copies.values());
    selectCopies(world, [...copies.values()]);
  });
  copier.settle();
}

/** Puts the selected layers on the page's clipboard. Whether there were any. */
export function copySelection(world: EditorWorld): boolean {
  const roots = selectedToCopy(world);
  if (!roots.length) return false;
  setCopiedEntities(copyWithShown(world, roots));
  return true;
}
