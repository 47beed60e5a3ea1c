/*
 * Turns a press on a block or one of its corners into a pick or a drag. The press measures the
 * grid once, then each pointer move becomes a cell and, through `ask`, a layout computed from the
 * one at the press. That layout goes to the local preview for the grid and to the live template
 * parameters for the canvas, while the stored bento stays untouched. It is edited once at most,
 * when the pointer is released.
 */
import { pausePlaybackOf } from "@document/world/animation";
import { clamp } from "@ground/basics";
import {
  type Corner,
  moveBentoBlock,
  replaceBentoLayout,
  resizeBentoBlock,
  resizeBentoPlace,
} from "@templates/families/bento01/edits";
import type { BentoLayout, BentoParams } from "@templates/families/bento01/state";
import { usePointerFollower, useWorld } from "@ui/controls";
import { createSignal } from "solid-js";
import { editBento, pressBlock, setBentoDragState } from "./blocks";

/** Room around the cells of the edited grid, and between them. */
export const SPACE = { inset: 6, gap: 4 };
/**
 * Pixels the pointer must travel from the press before it counts as a drag; a shorter one picks
 * the block on release.
 */
const DRAG_PX = 4;

/** A block under the pointer, in pixels of the grid. */
interface Lift {
  id: string;
  /**
   * Measured from the edge of the grid's box, so the inset is included.
   */
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Moves blocks of a layout, and resizes them by their corners. Others make room meanwhile. */
export function useGridDrag(
  edited: { host: number; state: BentoParams; layout: number; onDrag: (isDragging: boolean) => void },
  box: () => HTMLElement,
) {
  const world = useWorld();
  const [preview, setPreview] = createSignal<BentoLayout | null>(null);
  const [lift, setLift] = createSignal<Lift | null>(null);
  const [isDragging, setDragging] = createSignal(false);
  const pointer = usePointerFollower();

  /** Follows a press on a block, or on one of its corners. */
  function press(id: string, corner: Corner | null, event: PointerEvent): void {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    // Read once, so the whole gesture works from the layout as it was at the press.
    const { host, layout: index, state } = edited;
    const base = state.layouts[index];
    const place = base?.places[id];
    if (!place) return;
    const frame = box().getBoundingClientRect();
    // The side of one cell: 320 px with 3 columns gives (320 - 12 - 8) / 3 = 100, so cells start
    // 104 px apart.
    const sideOf = (length: number, tracks: number) =>
      (length - 2 * SPACE.inset - (tracks - 1) * SPACE.gap) / tracks;
    const pitchX = sideOf(frame.width, base.cols) + SPACE.gap;
    const pitchY = sideOf(frame.height, base.rows) + SPACE.gap;
    // Where inside the block it was taken hold of; without it the block's top left corner would
    // jump to the pointer.
    const grab = {
      x: event.clientX - frame.left - SPACE.inset - place.c * pitchX,
      y: event.clientY - frame.top - SPACE.inset - place.r * pitchY,
    };
    let asked = "";
    let result = base;

    // Does work only when the target cell changes. Each edit starts from `base`, so blocks pushed
    // aside earlier don't stay displaced, and a null keeps the last layout that worked.
    const ask = (c: number, r: number, edit: () => BentoLayout | null) => {
      if (asked === `${c},${r}`) return;
      asked = `${c},${r}`;
      result = edit() ?? result;
      setPreview(result);
      setBentoDragState(world, host, { layout: index, places: result.places, lift: null });
    };
    // The corner's own cell is subtracted from the pointer's: a block at column 1, 2 wide, has its
    // east side in column 2, so a pointer in column 3 widens it by 1.
    const resizeTo = (x: number, y: number, by: Corner) => {
      const c = clamp(Math.floor(x / pitchX), 0, base.cols - 1);
      const r = clamp(Math.floor(y / pitchY), 0, base.rows - 1);
      const from = {
        c: by.endsWith("e") ? place.c + place.w - 1 : place.c,
        r: by.startsWith("s") ? place.r + place.h - 1 : place.r,
      };
      const resized = resizeBentoPlace(place, by, c - from.c, r - from.r);
      ask(c, r, () => resizeBentoBlock(base, state.blocks, id, resized));
    };
    // Snaps to the nearest cell that keeps the block inside, while the lift follows the pointer by
    // the pixel.
    const moveTo = (left: number, top: number) => {
      const c = clamp(Math.round(left / pitchX), 0, base.cols - place.w);
      const r = clamp(Math.round(top / pitchY), 0, base.rows - place.h);
      ask(c, r, () => moveBentoBlock(base, state.blocks, id, c, r));
      setLift({
        id,
        x: left + SPACE.inset,
        y: top + SPACE.inset,
        width: place.w * pitchX - SPACE.gap,
        height: place.h * pitchY - SPACE.gap,
      });
    };
    pointer.follow(event, {
      capture: box(),
      onMove({ clientX, clientY }) {
        if (!isDragging()) {
          if (Math.hypot(clientX - event.clientX, clientY - event.clientY) < DRAG_PX) return;
          setDragging(true);
          edited.onDrag(true);
          pausePlaybackOf(world, host);
        }
        const [x, y] = [clientX - frame.left - SPACE.inset, clientY - frame.top - SPACE.inset];
        if (corner) resizeTo(x, y, corner);
        else moveTo(x - grab.x, y - grab.y);
      },
      onEnd(release) {
        const wasDragging = isDragging();
        setDragging(false);
        setPreview(null);
        setLift(null);
        // The press event is passed on, so its button and modifier keys decide the pick.
        if (!wasDragging) {
          if (release?.type === "pointerup") pressBlock(world, host, id, event);
          return;
        }
        // Ends the live state however the drag ended; only a `pointerup` stores the result.
        setBentoDragState(world, host, null);
        if (release?.type === "pointerup" && result !== base)
          editBento(world, host, (now) => replaceBentoLayout(now, index, result));
        edited.onDrag(false);
      },
    });
  }

  return { preview, lift, isDragging, press };
}
