import { clamp } from "@ground/basics";
import { insertionIndex } from "@templates/slots/slots";
import { usePointerFollower } from "@ui/controls";
import { createSignal, type JSX, onCleanup } from "solid-js";

const DRAG_PX = 4;
const SETTLE_MS = 180;
const GLIDE = "200ms cubic-bezier(0.2, 0, 0, 1)";
const RAISED_SCALE = 1.015;
/** Near an edge of the list a dragged row scrolls it, by so many pixels a frame. */
const EDGE_PX = 24;
const SCROLL_PX = 6;

interface Drag {
  /** The rows that move, ascending. */
  moved: readonly number[];
  /** Distance from one row to the next. */
  pitch: number;
  /** How far the pointer went, counting what the list scrolled. */
  travel: number;
  /** The boundary between rows at which they would come down. */
  boundary: number;
  isSettling: boolean;
}

/** Rows of a list that are dragged up and down. `onMove` hears of it once they have glided into place. */
export function useSlotReorder(options: {
  list: () => HTMLElement;
  /** The rows that move when this one is dragged. */
  rowsWith: (index: number) => readonly number[];
  onMove: (moved: readonly number[], boundary: number) => void;
}) {
  const [drag, setDrag] = createSignal<Drag | null>(null);
  const pointer = usePointerFollower();
  let settling: { timer: ReturnType<typeof setTimeout>; finish: () => void } | undefined;
  onCleanup(() => settling?.finish());

  const rows = () => [...options.list().querySelectorAll<HTMLElement>("[data-slot-row]")];

  function settle({ moved, boundary }: Drag): void {
    const finish = () => {
      clearTimeout(settling?.timer);
      settling = undefined;
      setDrag(null);
      options.onMove(moved, boundary);
    };
    settling = { finish, timer: setTimeout(finish, SETTLE_MS) };
  }

  function press(index: number, event: PointerEvent): void {
    if (event.button !== 0 || settling || pointer.isFollowing()) return;
    const list = options.list();
    const boxes = rows().map((row) => row.getBoundingClientRect());
    const centres = boxes.map(({ top, height }) => top + height / 2);
    const pitch = centres.length > 1 ? centres[1] - centres[0] : (boxes[0]?.height ?? 0);
    const scrolledAt = list.scrollTop;
    let y = event.clientY;
    let frame = 0;

    const follow = () => {
      const scrolled = list.scrollTop - scrolledAt;
      const { top, bottom } = list.getBoundingClientRect();
      if (!drag() && Math.abs(y - event.clientY) < DRAG_PX) return;
      // Just below the middle of the last row in view is as far as it goes, so that it comes down in sight.
      const at = clamp(y, top, bottom - pitch / 2 + 1) + scrolled;
      const boundary = centres.filter((centre) => centre < at).length;
      // Beside the list the row would be out of sight.
      const grabbed = boxes[index];
      const travel = clamp(y - event.clientY, top - grabbed.top, bottom - grabbed.bottom) + scrolled;
      const before = drag() ?? { moved: options.rowsWith(index), pitch, isSettling: false };
      setDrag({ ...before, travel, boundary });
    };
    const scroll = () => {
      const { top, bottom } = list.getBoundingClientRect();
      if (drag()) list.scrollTop += y < top + EDGE_PX ? -SCROLL_PX : y > bottom - EDGE_PX ? SCROLL_PX : 0;
      follow();
      frame = requestAnimationFrame(scroll);
    };
    frame = requestAnimationFrame(scroll);
    pointer.follow(event, {
      // With the pointer captured the press would no longer be a click on the row.
      capture: null,
      onMove: (move) => {
        y = move.clientY;
        follow();
      },
      onEnd: (release) => {
        cancelAnimationFrame(frame);
        const done = drag();
        if (!done) return;
        // Without a release the list is gone.
        if (!release) setDrag(null);
        else {
          setDrag({ ...done, isSettling: true });
          settle(done);
        }
      },
    });
  }

  /** Where each row stands while others are dragged. */
  function styleOf(index: number): JSX.CSSProperties {
    const now = drag();
    if (!now) return {};
    const { moved, boundary, pitch, travel, isSettling } = now;
    const into = insertionIndex(moved, boundary);
    const place = moved.indexOf(index);
    if (place >= 0) {
      const shift = isSettling ? (into + place - index) * pitch : travel;
      return {
        transform: `translateY(${shift}px) scale(${isSettling ? 1 : RAISED_SCALE})`,
        transition: isSettling ? `transform ${SETTLE_MS}ms cubic-bezier(0.2, 0, 0, 1)` : "none",
        "z-index": 1,
      };
    }
    const among = index - moved.filter((other) => other < index).length;
    const final = among >= into ? among + moved.length : among;
    return { transform: `translateY(${(final - index) * pitch}px)`, transition: `transform ${GLIDE}` };
  }

  return {
    press,
    styleOf,
    isMoved: (index: number) => drag()?.moved.includes(index) === true,
    /** A click that comes now only ends a drag. */
    isBusy: () => drag() !== null,
  };
}
