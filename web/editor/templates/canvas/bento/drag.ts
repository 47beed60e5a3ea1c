/*
 * Turns pointer gestures over a bento into moving, resizing and adding blocks. A press stores a
 * Drag with the bento as it was then; the first movement beyond the slop opens a history step, and
 * later movements only change a preview. The release writes the last accepted layout once and
 * commits the step, while Escape or a blurred window closes it without a change. A press that
 * takes hold of nothing goes on to the ordinary move gesture. The pressed zone and the hovered
 * bento are kept in module variables, so there is one drag at a time.
 */
import { beginGestureStep, handleMoveGesture } from "@canvas/gestures";
import { registerFrameRegion } from "@canvas/hud";
import { type GestureEvent, isBeyondSlop, registerPassThrough } from "@canvas/input";
import { pausePlaybackOf } from "@document/world/animation";
import { type EditorWorld, hasComponent } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { clamp } from "@ground/basics";
import { hitTestEntity } from "@picture/render/hit";
import type { BentoDragPreview } from "@templates/families/bento01/drag";
import {
  moveBentoBlock,
  replaceBentoLayout,
  resizeBentoBlock,
  resizeBentoPlace,
} from "@templates/families/bento01/edits";
import { type BentoLayout, bentoCellSize } from "@templates/families/bento01/state";
import { addBlock, editBento, pressBlock, setBentoDragState } from "../../bento/blocks";
import { clearSlotSelection } from "../../slots/picked-slots";
import { type BentoHitReport, bentoFrameState, isInBento, within } from "./seen";
import { type Zone, zoneAt } from "./zones";

/** The blocks of a selected bento are moved, made larger and added where they are seen. */

interface Drag {
  world: EditorWorld;
  /**
   * The report taken at the press. It is not renewed during the drag, so all steps are measured
   * against the same start.
   */
  bento: BentoHitReport;
  zone: Zone;
  /** From a block's corner to where it is held. */
  grab: Point;
  /** The cell in which it was pressed. */
  cell: { c: number; r: number };
  /**
   * Stays false until the pointer has left the slop and the history step is open; for a hole it
   * stays false to the end.
   */
  isActive: boolean;
  /** What the bento was asked for last: it is asked once for each cell. */
  asked: string;
  /**
   * The last layout that an edit accepted, and the one written on release.
   */
  layout: BentoLayout;
}
/**
 * Set from the press to the release, and null otherwise.
 */
let drag: Drag | null = null;
let hovered: number | null = null;

/** The bento whose blocks the pointer is over, while none is held. */
export const hoveredBento = (): number | null => (drag ? null : hovered);
/**
 * A block that is pressed but not yet moved does not count.
 */
export const isDraggingBlocks = (): boolean => drag?.isActive === true;

/**
 * Turns a point in the bento's pixels into fractional cells, where one step is a cell and its gap.
 * With a margin of 10, cells 90 wide and a gap of 10, x = 160 gives (160 - 10) / 100 = 1.5.
 * Nothing is clamped here: left of the margin the result is negative, and the callers round and
 * limit it.
 */
function cellAt(
  { state, layout }: BentoHitReport,
  frame: { width: number; height: number },
  { x, y }: Point,
) {
  const { cols, rows } = state.layouts[layout];
  const cell = bentoCellSize({ cols, rows }, frame, state);
  return {
    c: (x - state.margin) / (cell.width + state.gap),
    r: (y - state.margin) / (cell.height + state.gap),
    cols,
    rows,
  };
}

const frameOf = ({ components: { Computed } }: EditorWorld, { layer }: BentoHitReport) => ({
  width: Computed.width[layer] ?? 0,
  height: Computed.height[layer] ?? 0,
});

/**
 * Rounding down counts a gap to the cell before it, and clamping gives a point outside the grid
 * the nearest edge cell.
 */
function cellUnder(world: EditorWorld, bento: BentoHitReport, point: Point) {
  const { c, r, cols, rows } = cellAt(bento, frameOf(world, bento), within(world, bento, point));
  return { c: clamp(Math.floor(c), 0, cols - 1), r: clamp(Math.floor(r), 0, rows - 1) };
}

const pointOf = ({ clientX, clientY }: GestureEvent): Point => ({ x: clientX, y: clientY });

/**
 * Returns true only when a drag has been stored; after false the caller hands the event to the
 * move gesture.
 */
function beginBentoGesture(world: EditorWorld, host: number, event: GestureEvent): boolean {
  const bento = bentoFrameState(world, host);
  const point = pointOf(event);
  const zone = bento && zoneAt(world, bento, point);
  // Leaves before the selection is touched, so a press with Alt keeps the picks and goes on to the
  // move gesture.
  if (!bento || event.altKey) return false;
  // A press between the blocks means none of them.
  if (!zone) clearSlotSelection(world.components.Key[host] ?? "");
  if (!zone) return false;
  // Stands before the button check, so that a press with another button reaches pressBlock too,
  // though it starts no drag.
  if (zone.kind === "block") pressBlock(world, host, zone.id, event);
  if (event.button !== 0) return false;
  const at = within(world, bento, point);
  // A hole has no block, so it gets no rectangle and its grab stays at zero.
  const rect = bento.blocks.find(({ id }) => zone.kind !== "hole" && id === zone.id)?.rect;
  const layout = bento.state.layouts[bento.layout];
  let cell = cellUnder(world, bento, point);
  // A handle reaches beyond its block, so the pointer may be over a neighbouring cell. Resizing
  // therefore counts from the block's own outermost cell: with c = 1 and w = 2, an east corner
  // starts at 1 + 2 - 1 = 2.
  if (zone.kind === "corner") {
    const { c, r, w, h } = layout.places[zone.id]!;
    cell = { c: zone.corner.endsWith("e") ? c + w - 1 : c, r: zone.corner.startsWith("s") ? r + h - 1 : r };
  }
  const grab = rect ? { x: at.x - rect.x, y: at.y - rect.y } : { x: 0, y: 0 };
  drag = { world, bento, zone, grab, cell, isActive: false, asked: "", layout };
  return true;
}

/**
 * The hole is ruled out first, so that no history step is opened for it. False means the drag has
 * not started, and the next movement tries again.
 */
function begin(current: Drag): boolean {
  const { world, zone, bento } = current;
  if (zone.kind === "hole" || !beginGestureStep(world, "Edit bento")) return false;
  // A block let go just before may still be resting. Its timer has to end now, as it would
  // otherwise clear the preview of this new drag.
  endRest?.();
  current.isActive = true;
  pausePlaybackOf(world, bento.host);
  world.hudMode = "moving";
  // Capturing lets Escape be caught here before it gets down to the focused element. The listener
  // must be removed with the same capture setting.
  window.addEventListener("keydown", cancelOnEscape, { capture: true });
  window.addEventListener("blur", cancel);
  return true;
}

const REST_MS = 250;
/**
 * Set while a released layout is still shown as a preview; calling it ends that early.
 */
let endRest: (() => void) | null = null;

/** What is let go glides to its place before the template goes on. */
function comeToRest(world: EditorWorld, host: number, tried: BentoDragPreview): void {
  // The preview is kept for REST_MS after the release and then set to null.
  setBentoDragState(world, host, tried);
  const timer = setTimeout(() => endRest?.(), REST_MS);
  // Clears itself first, so the rest is ended once, whether by the timer or by the next drag.
  endRest = () => {
    endRest = null;
    clearTimeout(timer);
    setBentoDragState(world, host, null);
  };
}

/** Closes the drag's step with what it came to; without a layout all is as before. */
function endBentoGesture({ world, bento }: Drag, layout: BentoLayout | null): void {
  const { host, layout: index, state } = bento;
  // Cleared before anything else, so that a late blur or Escape finds no drag to end a second
  // time.
  drag = null;
  window.removeEventListener("keydown", cancelOnEscape, { capture: true });
  window.removeEventListener("blur", cancel);
  // After a cancel the preview shows the starting layout, so the blocks go back from where they
  // were held.
  const last = layout ?? state.layouts[index];
  comeToRest(world, host, { layout: index, places: last.places, lift: null });
  world.hudMode = "idle";
  world.cursor.update("default");
  // The step is committed even if the edit throws; otherwise it would stay open and later changes
  // would fall into it.
  try {
    // A drop outside the bento leaves the very layout of the start, so this comparison skips the
    // edit, just as a cancel does.
    if (layout && layout !== state.layouts[index])
      editBento(world, host, (now) => replaceBentoLayout(now, index, layout));
  } finally {
    world.history.commitTransaction();
  }
}

function cancel(): void {
  if (drag?.isActive) endBentoGesture(drag, null);
}

function cancelOnEscape(event: KeyboardEvent): void {
  if (event.key !== "Escape") return;
  event.preventDefault();
  // Keeps the same key press from reaching other listeners, so that Escape ends the drag and
  // nothing more.
  event.stopImmediatePropagation();
  cancel();
}

function dragBentoGesture(current: Drag, event: GestureEvent): void {
  const { world, bento, zone, grab, cell } = current;
  const { state } = bento;
  if (zone.kind === "hole") return;
  // Each try starts from the layout at the press and not from the last try, so changes from cells
  // passed on the way do not add up.
  const base = state.layouts[bento.layout];
  const place = base.places[zone.id]!;
  const point = pointOf(event);
  const at = within(world, bento, point);
  const corner = { x: at.x - grab.x, y: at.y - grab.y };
  // Runs the edit only when the target cell has changed. A refused edit returns null and keeps the
  // last accepted layout, and that cell is not asked again until the pointer has been elsewhere.
  const ask = (target: { c: number; r: number }, edit: () => BentoLayout | null) => {
    const asked = `${target.c},${target.r}`;
    if (asked === current.asked) return;
    current.asked = asked;
    current.layout = edit() ?? current.layout;
  };

  let lift: BentoDragPreview["lift"] = null;
  if (zone.kind === "block") {
    // The held block follows the pointer by pixels, while the layout around it changes by whole
    // cells.
    lift = { id: zone.id, ...corner };
    if (isInBento(world, bento, point)) {
      const { c, r, cols, rows } = cellAt(bento, frameOf(world, bento), corner);
      // The nearest cell is taken, then limited so that the whole block fits. With 4 columns and w
      // = 2, a corner at 2.6 rounds to 3 and is clamped to 2.
      const target = {
        c: clamp(Math.round(c), 0, cols - place.w),
        r: clamp(Math.round(r), 0, rows - place.h),
      };
      ask(target, () => moveBentoBlock(base, state.blocks, zone.id, target.c, target.r));
    } else {
      // Let go out there, it goes back to where it was.
      Object.assign(current, { asked: "", layout: base });
    }
  } else {
    // A corner can be pulled past the bento's edge: the cell is clamped, so the size stops at the
    // outermost cell.
    const target = cellUnder(world, bento, point);
    ask(target, () => {
      const resized = resizeBentoPlace(place, zone.corner, target.c - cell.c, target.r - cell.r);
      return resizeBentoBlock(base, state.blocks, zone.id, resized);
    });
  }
  const tried: BentoDragPreview = { layout: bento.layout, places: current.layout.places, lift };
  setBentoDragState(world, bento.host, tried);
}

const dragBlocks =
  (host: number) =>
  (world: EditorWorld, event: GestureEvent): void => {
    if (event.type === "pointerenter") hovered = host;
    else if (event.type === "pointerleave") {
      hovered = null;
      world.cursor.update("default");
    }
    if (event.type === "dragstart") {
      drag = null;
      // From here on the events belong to the bento. If no drag was stored, this event and those
      // that follow go to handleMoveGesture.
      if (beginBentoGesture(world, host, event)) return;
    }
    const current = drag;
    if (!current) return void handleMoveGesture(world, event);
    if (event.type === "drag") {
      // The movement that leaves the slop opens the step and already moves the block.
      if (!current.isActive && !(isBeyondSlop(world, event) && begin(current))) return;
      dragBentoGesture(current, event);
    } else if (event.type === "dragend") {
      if (current.isActive) {
        endBentoGesture(current, current.layout);
        return;
      }
      // The press never became a drag. A block was dealt with at the press, so just a hole is left
      // to act on, and only if the pointer stayed within the slop.
      drag = null;
      const { zone, bento } = current;
      if (zone.kind === "hole" && !isBeyondSlop(world, event))
        addBlock(world, host, bento.layout, zone.place);
    }
  };

/**
 * Shared by the ids given out below and by the pass-through, which cuts it off again to get the
 * host: "bento:12" gives 12.
 */
const REGION = "bento:";
registerFrameRegion((world, eid) =>
  bentoFrameState(world, eid) ? { id: `${REGION}${eid}`, callback: dragBlocks(eid) } : null,
);

// What lies in front of a bento is taken hold of as before.
registerPassThrough((world, { target }, index, point) => {
  if (target.kind !== "hud" || !target.id.startsWith(REGION)) return false;
  const host = Number(target.id.slice(REGION.length));
  const { Deleted } = world.components;
  // Goes down from the region next below this one. The first live entity under the point decides:
  // the press passes through unless that entity is the bento's host or its drawing layer.
  for (let at = index - 1; at >= 0; at--) {
    const below = world.hitRegions[at].target;
    if (below.kind !== "entity" || hasComponent(world, below.id, Deleted)) continue;
    if (hitTestEntity(world, below.id, point))
      return below.id !== host && below.id !== bentoFrameState(world, host)?.layer;
  }
  return false;
});
