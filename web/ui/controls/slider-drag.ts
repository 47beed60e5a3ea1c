import { clampTo } from "./arithmetic";
import { createDoublePressTest } from "./events";
import { usePointerFollower } from "./pointer-drag";
import type { SliderValue, SliderValueProps } from "./slider-value";
import { useSliderTransaction } from "./undo-step";

/** No value lies in these first pixels of the track. */
export const EDGE_PX = 8;
const DRAG_PX = 4;
/** A detent draws the pointer in from this share of the range. */
const DETENT_REACH = 0.03;
const PRESSABLE = "button, a, input, select, textarea, [role=button]";

export interface SliderDragProps extends SliderValueProps {
  /** A double press sets this value. */
  resetTo?: number;
  /** Hears of a double press instead, and makes the undo step itself. */
  onReset?: () => void;
  disabled?: boolean;
  /** Values that draw the pointer in. */
  detents?: readonly number[];
}

/** Drags along a slider's track. A press that moves nowhere is one on what it met. */
export function useSliderDrag(props: SliderDragProps, slider: SliderValue) {
  const { shown, set, min, range, within, snapped } = slider;
  const undoStep = useSliderTransaction();
  const presses = createDoublePressTest();
  const pointer = usePointerFollower();

  const valueAt = (x: number, box: DOMRect) => {
    const usable = box.width - EDGE_PX;
    if (usable <= 0) return min();
    const value = min() + clampTo((x - box.left - EDGE_PX) / usable, 0, 1) * range();
    const detent = props.detents?.find((mark) => Math.abs(mark - value) <= DETENT_REACH * range());
    return detent === undefined ? snapped(value) : within(detent);
  };

  function follow(press: PointerEvent, field: HTMLElement, input: HTMLInputElement) {
    const box = field.getBoundingClientRect();
    let dragging = false;
    let lastX = press.clientX;
    /** The unsnapped value that Shift and Alt move from; null while the value stands under the pointer. */
    let anchor: number | null = null;

    const begin = (x: number, isRelative: boolean) => {
      dragging = true;
      if (document.activeElement === input) input.blur();
      if (isRelative) anchor = shown();
      const value = anchor ?? valueAt(x, box);
      props.onDragStart?.(value);
      if (!isRelative) set(value);
    };
    const move = (event: PointerEvent) => {
      const isRelative = event.shiftKey || event.altKey;
      const { clientX: x, clientY: y } = event;
      if (!dragging) {
        if (Math.hypot(x - press.clientX, y - press.clientY) < DRAG_PX) return;
        begin(x, isRelative);
      } else if (isRelative) {
        const pace = event.shiftKey ? 10 : 0.1;
        const share = (x - lastX) / Math.max(1, box.width - EDGE_PX);
        anchor = within((anchor ?? shown()) + share * range() * pace);
        set(snapped(anchor));
      } else {
        anchor = null;
        set(valueAt(x, box));
      }
      lastX = x;
    };
    const release = (event?: PointerEvent) => {
      const isRelease = event?.type === "pointerup";
      if (dragging) {
        const value = isRelease && anchor === null ? valueAt(event.clientX, box) : shown();
        if (value !== shown()) set(value);
        props.onDragEnd?.(value);
      } else if (isRelease) passOn(press.target as Element, event);
      undoStep.end();
    };
    /** Holding on to the pointer has taken the press from what lies in the field. */
    const passOn = (target: Element, { clientX, clientY }: PointerEvent) => {
      const pressed = target.closest<HTMLElement>(PRESSABLE);
      // The number is as wide as its digits: whoever presses beside them wants to type, too.
      if (target === input || !pressed || !field.contains(pressed)) return input.focus();
      pressed.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, clientX, clientY }));
    };
    pointer.follow(press, { capture: field, onMove: move, onEnd: release });
  }

  return {
    isDragging: pointer.isFollowing,
    start(press: PointerEvent, field: HTMLElement, input: HTMLInputElement) {
      if (props.disabled || press.button !== 0 || pointer.isFollowing()) return;
      // A key beside the value is a button of its own.
      if ((press.target as Element).closest("[data-keyframe-slot]")) return;
      press.preventDefault();
      const isDouble = presses.test(press);
      if (isDouble) presses.forget();
      const isReset = isDouble && press.target !== input;
      if (isReset && props.onReset) return props.onReset();
      if (!props.onDragStart) undoStep.begin();
      if (!isReset || props.resetTo === undefined) return follow(press, field, input);
      slider.setAtOnce(within(props.resetTo), props.resetTo);
      undoStep.end();
    },
  };
}
