/*
 * Turns pointer and arrow-key input into colour changes, for a strip with one value and a square
 * with two. Both controls build the same pair of helpers from a begin, a change and an end, so
 * either kind of input is bracketed as one undo step. The strip reports a share from 0 to 1 and
 * leaves its meaning to the caller; the square writes saturation and brightness, from 0 to 100,
 * into the picked colour. Thumbs are drawn from the resulting values, not from the pointer.
 */
import { type JSX, onCleanup } from "solid-js";
import { clampTo } from "./arithmetic";
import type { PickedColor } from "./picked-color";
import { type DragPoint, usePointerDrag } from "./pointer-drag";

/**
 * The margin of -7px is half the thumb's 14px, so `left` and `top` name its centre.
 */
const Thumb = (props: { style: JSX.CSSProperties }) => (
  <span
    class="absolute -m-[7px] size-3.5 rounded-full border-2 border-white shadow-[0_0_0_1px_#0000004d,inset_0_0_0_1px_#0000004d]"
    style={props.style}
  />
);

/**
 * Up counts as positive here, against the screen's y, because up means more in both controls.
 */
const ARROWS: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowDown: [0, -1],
  ArrowUp: [0, 1],
};

/**
 * Arrow keys as a drag: it begins with the first press and ends when the key is let go, so that holding one down
 * is one undo step.
 */
function arrowDrag(begin: () => void, move: (x: number, y: number) => void, end: () => void) {
  // True between `begin` and `end`; it keeps the two paired however many key events arrive.
  let moving = false;
  const finish = () => {
    if (moving) end();
    moving = false;
  };
  // A control removed while a key is down gets no keyup, and its undo step would stay open without
  // this.
  onCleanup(finish);
  return {
    onKeyDown(event: KeyboardEvent) {
      const arrow = ARROWS[event.key];
      if (!arrow) return;
      event.preventDefault();
      event.stopPropagation();
      // A held key repeats keydown; only the first one begins.
      if (!moving) begin();
      moving = true;
      const pace = event.shiftKey ? 10 : 1;
      move(arrow[0] * pace, arrow[1] * pace);
    },
    onKeyUp: finish,
    onBlur: finish,
  };
}

/** The same by the pointer: `apply` gets each place, the last one with the release. */
const pointDrag = (begin: () => void, apply: (point: DragPoint) => void, end: () => void) =>
  usePointerDrag({
    onDragStart(point) {
      begin();
      // A press without any movement already sets the value, inside the step just begun.
      apply(point);
    },
    onDragMove: apply,
    onDragEnd(point, event) {
      // When the drag ends by another event than a release, its point is not applied and the last
      // moved value stays.
      if (event.type === "pointerup") apply(point);
      end();
    },
  });

/** Who makes the undo step of a drag. */
export interface ColorDragProps {
  /** A drag begins; the label names its undo step. */
  onBeginChange?: (label: string) => void;
  onEndChange?: () => void;
}

export function ColorStrip(
  props: ColorDragProps & {
    label: string;
    /**
     * A share from 0 to 1, like what `onChange` gives back; only the ARIA value is in percent.
     */
    value: number;
    valueText: string;
    background: JSX.CSSProperties;
    thumb: string;
    /** One press of an arrow key, as a share of the strip. */
    grain: number;
    undoLabel: string;
    onChange: (fraction: number) => void;
  },
) {
  let strip!: HTMLDivElement;
  const begin = () => props.onBeginChange?.(props.undoLabel);
  const end = () => props.onEndChange?.();
  const drag = pointDrag(
    begin,
    ({ x }) => {
      const box = strip.getBoundingClientRect();
      // A strip without width would divide by zero. At 50 px into 200 px the share is 0.25.
      if (box.width) props.onChange(clampTo((x - box.left) / box.width, 0, 1));
    },
    end,
  );
  // Right and up both raise the value, as x and y are added: from 0.5 with a grain of 0.01, Shift
  // and Right give 0.6.
  const keys = arrowDrag(
    begin,
    (x, y) => props.onChange(clampTo(props.value + (x + y) * props.grain, 0, 1)),
    end,
  );
  return (
    <div
      ref={strip}
      role="slider"
      tabIndex={0}
      aria-label={props.label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(props.value * 100)}
      aria-valuetext={props.valueText}
      class="relative h-3 min-w-0 flex-1 touch-none rounded-full"
      style={props.background}
      onPointerDown={drag.onPointerDown}
      onKeyDown={keys.onKeyDown}
      onKeyUp={keys.onKeyUp}
      onBlur={keys.onBlur}
    >
      <Thumb style={{ left: `${props.value * 100}%`, top: "50%", background: props.thumb }} />
    </div>
  );
}

/** The shades of one hue: saturation goes to the right, brightness up. */
export function ColorSquare(props: ColorDragProps & { picked: PickedColor }) {
  const { state, hold, choose } = props.picked;
  let square!: HTMLDivElement;
  const begin = () => {
    props.onBeginChange?.("Update saturation");
    hold(true);
  };
  const end = () => {
    hold(false);
    props.onEndChange?.();
  };
  const drag = pointDrag(
    begin,
    ({ x, y }) => {
      const box = square.getBoundingClientRect();
      if (!box.width || !box.height) return;
      // The hue is passed on unchanged. Brightness is turned round, since y grows downwards: a
      // quarter of the way down gives 75.
      choose(
        state().hsv.h,
        clampTo((x - box.left) / box.width, 0, 1) * 100,
        (1 - clampTo((y - box.top) / box.height, 0, 1)) * 100,
      );
    },
    end,
  );
  const keys = arrowDrag(
    begin,
    (x, y) => {
      // Read anew at each press, so that repeats of a held key add up; one press moves by one
      // point of 100, with Shift by ten.
      const { h, s, v } = state().hsv;
      choose(h, clampTo(s + x, 0, 100), clampTo(v + y, 0, 100));
    },
    end,
  );
  return (
    <div
      ref={square}
      role="slider"
      tabIndex={0}
      aria-label="Saturation and brightness"
      aria-valuenow={Math.round(state().hsv.s)}
      aria-valuetext={`Saturation ${Math.round(state().hsv.s)}%, brightness ${Math.round(state().hsv.v)}%`}
      class="relative h-38 touch-none rounded-md"
      style={{
        background: `linear-gradient(#0000, #000), linear-gradient(90deg, #fff, #fff0), hsl(${state().hsl.h}, 100%, 50%)`,
      }}
      onPointerDown={drag.onPointerDown}
      onKeyDown={keys.onKeyDown}
      onKeyUp={keys.onKeyUp}
      onBlur={keys.onBlur}
    >
      <Thumb
        style={{
          left: `${state().hsv.s}%`,
          top: `${100 - state().hsv.v}%`,
          background: `hsl(${state().hsl.h}, ${state().hsl.s}%, ${state().hsl.l}%)`,
        }}
      />
    </div>
  );
}
