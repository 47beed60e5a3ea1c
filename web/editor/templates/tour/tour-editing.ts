/*
 * Turns presses, drags and typed times on a board of pins into new pin lists and writes them to
 * the template's params. The params hold the path: pins() reads it from them, the functions of
 * pins.ts compute a new list, and write() puts that back. Selection, pending cell and a running
 * drag are local signals, and a drag reaches the params only when the pin is let go. Cells count
 * from 0 to 6, and a whole number is the middle of a cell.
 */
import { clamp } from "@ground/basics";
import { readWaypoints } from "@templates/draw/waypoints";
import { useDeletionKeys, useOpenEditor, usePointerFollower } from "@ui/controls";
import { createMemo, createSignal } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import {
  addTourPin,
  CELLS,
  isRemovable,
  moveTourPin,
  removeTourPin,
  resetTourPins,
  setTourLegDuration,
  type TourPin,
  tourLegSeconds,
} from "./pins";

export interface Cell {
  c: number;
  r: number;
}
export const isSameCell = (a: Cell | null, b: Cell | null) =>
  a !== null && b !== null && a.c === b.c && a.r === b.r;
export const cellOf = ({ c, r }: Cell): Cell => ({ c: Math.round(c), r: Math.round(r) });

const DRAG_PX = 4;
/** A pin that is let go a little beside the board lands on its edge. */
const REACH = 0.08;

export type TourEditing = ReturnType<typeof createTourEditing>;

/** The pins of a camera path, stored under `key`, and what a person does to them on their board. */
export function createTourEditing(edited: EditedTemplate, key: string, board: () => HTMLElement) {
  // A missing or unreadable number becomes 0, which pins.ts takes as 17.6 seconds for a duration
  // and as no rest for a delay.
  const numberOf = (name: string) => Number(edited.params()[name]) || 0;
  const timing = () => ({ duration: numberOf("duration"), delay: numberOf("delay") });
  const seed = createMemo(() => resetTourPins(readWaypoints(edited.base(), [])));
  const pins = createMemo((): TourPin[] => {
    const stored = edited.params()[key];
    return Array.isArray(stored) && readWaypoints(edited.params(), []).length ? stored : seed();
  });
  /** All but the one that closes the path. */
  const stops = () => pins().slice(0, -1);
  const stopsOn = (cell: Cell) => stops().flatMap((pin, at) => (isSameCell(cellOf(pin), cell) ? [at] : []));
  // Pins and duration go in one call, since a pin's time is a share of the travel and means other
  // seconds under another duration. Without a duration the stored one stays.
  const write = (next: readonly TourPin[], duration?: number) =>
    edited.applyTemplateParams({ [key]: next, ...(duration === undefined ? {} : { duration }) });

  // An undo may take out the pin that is selected.
  const [selected, setSelected] = useOpenEditor((pin) => pin < stops().length);
  /** An empty cell that was pressed: the next pin comes there. */
  const [pending, setPending] = createSignal<Cell | null>(null);
  const [drag, setDrag] = createSignal<{ pin: number; at: Cell; cell: Cell | null } | null>(null);
  const letGo = () => {
    setSelected(null);
    setPending(null);
  };

  // Without a cell the pin goes to the pending one, else onto the cell of the selected pin, else
  // onto that of the first.
  const add = (cell: Cell | null = pending()) => {
    const from = selected() ?? 0;
    const added = addTourPin(pins(), cell ?? cellOf(pins()[from]), timing());
    write(added.pins, added.duration);
    setPending(null);
    // Comes after the write: with three pins the new index is 2, which is a stop only once the
    // fourth pin is stored.
    setSelected(added.index);
  };
  const remove = (index: number) => {
    const tour = removeTourPin(pins(), index, timing());
    if (tour) write(tour.pins, tour.duration);
    setSelected(null);
    keepKeys();
  };
  const keepKeys = useDeletionKeys(
    () => selected() !== null,
    () => isRemovable(pins(), selected()!) && remove(selected()!),
  );
  const pressCell = (cell: Cell) => {
    const here = stopsOn(cell);
    if (!here.length) {
      setSelected(null);
      setPending((before) => (isSameCell(before, cell) ? null : cell));
      return;
    }
    setPending(null);
    // Presses on a stack go round it: with pins 1 and 3 here and none selected, they give 1, then
    // 3, then 1 again.
    setSelected(here[(here.indexOf(selected() ?? -1) + 1) % here.length]);
  };

  const pointer = usePointerFollower();
  const dragPin = (pin: number, press: PointerEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    press.stopPropagation();
    const follow = ({ clientX, clientY }: PointerEvent) => {
      const distance = Math.abs(clientX - press.clientX) + Math.abs(clientY - press.clientY);
      // Once begun, a drag goes on even if the pointer comes back to where it started.
      if (!drag() && distance <= DRAG_PX) return;
      const { left, top, width, height } = board().getBoundingClientRect();
      const [x, y] = [(clientX - left) / width, (clientY - top) / height];
      const isNear = [x, y].every((part) => part >= -REACH && part <= 1 + REACH);
      const cellAt = (part: number) => clamp(Math.floor(part * CELLS), 0, CELLS - 1);
      // Whole numbers are middles, so half a cell comes off: x = 0.5 gives c = 3. Beside the
      // board, x = 1.05 still lands in cell 6, while 1.1 has no cell, and letting go there changes
      // nothing.
      const at = { c: clamp(x, 0, 1) * CELLS - 0.5, r: clamp(y, 0, 1) * CELLS - 0.5 };
      setDrag({ pin, at, cell: isNear ? { c: cellAt(x), r: cellAt(y) } : null });
    };
    pointer.follow(press, {
      onMove: follow,
      onEnd(release) {
        const moved = drag();
        setDrag(null);
        if (release?.type !== "pointerup") return;
        // The pin lies over its cell, so a press without a drag is passed on as a press of that
        // cell.
        if (!moved) return pressCell(cellOf(pins()[pin]));
        if (!moved.cell) return;
        write(moveTourPin(pins(), pin, moved.cell.c, moved.cell.r));
        setPending(null);
        setSelected(pin);
      },
    });
  };

  return {
    timing,
    pins,
    stops,
    stopsOn,
    selected,
    select: setSelected,
    pending,
    letGo,
    drag,
    /** Where a pin shows: the one that is dragged follows the pointer, and the path's end goes with its start. */
    shownAt(index: number): Cell {
      const moved = drag();
      const isMoved = moved?.pin === index || (moved?.pin === 0 && index === pins().length - 1);
      return isMoved ? moved!.at : pins()[index];
    },
    add,
    remove,
    pressCell,
    dragPin,
    legSeconds: (index: number) => tourLegSeconds(pins(), index, timing()),
    setLegSeconds(index: number, seconds: number) {
      const tour = setTourLegDuration(pins(), index, Math.max(0, seconds), timing());
      if (tour) write(tour.pins, tour.duration);
    },
    // The marks of times that were set are left out of the comparison, but the times themselves
    // count.
    isAsSeeded: () => JSON.stringify(resetTourPins(pins())) === JSON.stringify(seed()),
    reset() {
      write(seed());
      letGo();
    },
  };
}
