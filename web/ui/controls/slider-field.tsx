import { children, createEffect, createSignal, For, type JSX, on, onCleanup, Show } from "solid-js";
import { cn } from "../kit/classes";
import { fieldGround } from "../kit/field-look";
import {
  clampTo,
  decimalPlaces,
  formatToStep,
  parseSliderText,
  roundToPlacesOf,
  roundToStep,
} from "./arithmetic";
import { createDoublePressTest, isUndoKey, skipKeyOnTab } from "./events";
import { usePointerFollower } from "./pointer-drag";
import { useSliderTransaction, useTypingStep } from "./undo-step";

const EDGE_PX = 8;
const DRAG_PX = 4;
/** A detent draws the pointer in from this share of the range. */
const DETENT_REACH = 0.03;
const PRESSABLE = "button, a, input, select, textarea, [role=button]";

export type SliderFieldProps = {
  value: number;
  onChange: (value: number) => void;
  /** The accessible name of the value. */
  label?: string;
  min?: number;
  max?: number;
  step?: number;
  format?: (value: number) => string;
  /** A double press sets this value. */
  resetTo?: number;
  /** Hears of a double press instead, and makes the undo step itself. */
  onReset?: () => void;
  /**
   * Callers that hear about drags make the undo step themselves. A press of an arrow key is a drag of its own, so
   * that nothing stays open while the person leaves the field standing; those of one visit become one step.
   */
  onDragStart?: (value: number) => void;
  onDragEnd?: (value: number) => void;
  disabled?: boolean;
  /** Values that draw the pointer in. */
  detents?: readonly number[];
  prefix?: JSX.Element;
  keyframe?: JSX.Element;
  class?: string;
};

/** A filled track whose value can be dragged, typed and stepped. */
export function SliderField(props: SliderFieldProps) {
  const min = () => props.min ?? 0;
  const max = () => props.max ?? 100;
  const range = () => max() - min();
  const step = () => (Number.isFinite(props.step) && props.step! > 0 ? props.step! : 1);
  const within = (value: number) => clampTo(value, min(), max());
  const snapped = (value: number, grain = step()) => within(roundToStep(value, grain));
  const format = (value: number) => props.format?.(value) ?? formatToStep(value, step());
  /** Shares can be shown as percent, and seconds as frames: how many of the shown units the value's own unit is. */
  const shownUnits = () => {
    const ratioAt = (value: number) => (parseSliderText(format(value)) ?? Number.NaN) / value;
    const [half, whole] = [ratioAt(max() / 2), ratioAt(max())];
    const isSteady = whole > 0 && Math.abs(half / whole - 1) < 0.05;
    return isSteady && Math.abs(whole - 1) > 0.05 ? whole : 1;
  };
  const readText = (text: string) => {
    const shown = parseSliderText(text);
    return shown === null ? null : shown / shownUnits();
  };
  const fraction = (value: number) => (within(value) - min()) / (range() || 1);

  const [displayed, setDisplayed] = createSignal(props.value);
  const [label, setLabel] = createSignal(format(props.value));
  const [editing, setEditing] = createSignal(false);
  const prefix = children(() => props.prefix);
  const keyframe = children(() => props.keyframe);
  const undoStep = useSliderTransaction();
  const typing = useTypingStep();
  const presses = createDoublePressTest();
  let field!: HTMLDivElement;
  let input!: HTMLInputElement;
  let lastSet = props.value;
  let cancelled = false;
  const pointer = usePointerFollower();

  const follow = () => {
    lastSet = props.value;
    setDisplayed(props.value);
    if (!editing()) setLabel(format(props.value));
  };
  createEffect(on(() => [props.value, format(props.value)], follow, { defer: true }));
  let settling = 0;
  onCleanup(() => cancelAnimationFrame(settling));
  /** A typed value may have been rounded to the one that stood there, and then no change tells of it. */
  const settle = () => {
    cancelAnimationFrame(settling);
    settling = requestAnimationFrame(() => {
      settling = requestAnimationFrame(() => !editing() && !pointer.isFollowing() && follow());
    });
  };

  const set = (value: number) => {
    const next = within(value);
    lastSet = next;
    setDisplayed(next);
    props.onChange(next);
    if (!editing()) setLabel(format(next));
  };

  const valueAt = (x: number, box: DOMRect) => {
    const usable = box.width - EDGE_PX;
    if (usable <= 0) return min();
    const value = min() + clampTo((x - box.left - EDGE_PX) / usable, 0, 1) * range();
    const detent = props.detents?.find((mark) => Math.abs(mark - value) <= DETENT_REACH * range());
    return detent === undefined ? snapped(value) : within(detent);
  };

  const onPointerDown = (press: PointerEvent) => {
    if (props.disabled || press.button !== 0 || pointer.isFollowing()) return;
    const target = press.target as Element;
    // A key beside the value is a button of its own.
    if (target.closest("[data-keyframe-slot]")) return;
    const ownStep = !props.onDragStart;
    if (presses.test(press)) {
      presses.forget();
      if (props.onReset && target !== input) {
        press.preventDefault();
        props.onReset();
        return;
      }
      if (props.resetTo !== undefined && target !== input) {
        press.preventDefault();
        if (ownStep) undoStep.begin();
        const value = within(props.resetTo);
        props.onDragStart?.(value);
        set(value);
        props.onDragEnd?.(value);
        undoStep.end();
        return;
      }
    }

    press.preventDefault();
    if (ownStep) undoStep.begin();
    const box = field.getBoundingClientRect();
    let dragging = false;
    let lastX = press.clientX;
    /** The unsnapped value that Shift and Alt move from; null while the value stands under the pointer. */
    let anchor: number | null = null;

    const finish = (value: number) => {
      if (value !== lastSet) set(value);
      props.onDragEnd?.(value);
    };
    const move = (event: PointerEvent) => {
      const relative = event.shiftKey || event.altKey;
      if (!dragging) {
        if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) < DRAG_PX) return;
        dragging = true;
        if (document.activeElement === input) input.blur();
        lastX = event.clientX;
        if (relative) {
          anchor = displayed();
          props.onDragStart?.(anchor);
        } else {
          const value = valueAt(event.clientX, box);
          props.onDragStart?.(value);
          set(value);
        }
        return;
      }
      if (relative) {
        const usable = Math.max(1, box.width - EDGE_PX);
        const pace = event.shiftKey ? 10 : 0.1;
        anchor = within((anchor ?? displayed()) + ((event.clientX - lastX) / usable) * range() * pace);
        set(snapped(anchor));
      } else {
        anchor = null;
        set(valueAt(event.clientX, box));
      }
      lastX = event.clientX;
    };
    const release = (event?: PointerEvent) => {
      if (dragging) {
        finish(anchor === null && event?.type === "pointerup" ? valueAt(event.clientX, box) : lastSet);
      } else if (event?.type === "pointerup") {
        if (target === input) input.focus();
        else {
          const pressed = target.closest<HTMLElement>(PRESSABLE);
          if (pressed && field.contains(pressed)) {
            pressed.dispatchEvent(
              new MouseEvent("click", {
                bubbles: true,
                cancelable: true,
                clientX: event.clientX,
                clientY: event.clientY,
              }),
            );
          }
        }
      }
      undoStep.end();
    };
    pointer.follow(press, { capture: field, onMove: move, onEnd: release });
  };

  /** Sets a value as a drag that ends at once. */
  const setAtOnce = (start: number, value: number) => {
    props.onDragStart?.(start);
    set(value);
    props.onDragEnd?.(lastSet);
  };

  const onKeyDown = (event: KeyboardEvent & { currentTarget: HTMLElement }) => {
    if (event.isComposing) return;
    skipKeyOnTab(event);
    if (event.key === "Enter") input.blur();
    const isUndo = isUndoKey(event) && label() === format(lastSet);
    if (event.key === "Escape" || isUndo) {
      if (!isUndo) event.stopPropagation();
      cancelled = true;
      input.blur();
    }
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    event.preventDefault();
    const factor = event.shiftKey ? 10 : event.altKey ? 0.1 : 1;
    const grain = roundToPlacesOf(step() * Math.min(1, factor), 10 ** -(decimalPlaces(step()) + 1));
    const start = readText(label()) ?? displayed();
    const moved = start + (event.key === "ArrowUp" ? 1 : -1) * step() * factor;
    if (!event.repeat && !props.onDragStart) typing.end();
    typing.write(() => setAtOnce(start, snapped(moved, grain)));
    setLabel(format(lastSet));
    input.select();
  };

  const onBlur = () => {
    setEditing(false);
    if (!cancelled) {
      // Text that was only looked at is no edit: it may be rounded, and would change the value.
      const typed = label() === format(lastSet) ? null : readText(label());
      if (typed !== null) setAtOnce(lastSet, typed);
    }
    typing.end();
    cancelled = false;
    setDisplayed(lastSet);
    setLabel(format(lastSet));
    settle();
  };

  return (
    <div
      ref={field}
      data-slot="slider-field"
      class={cn(
        fieldGround,
        "group/slider relative isolate flex h-7 min-w-0 flex-1 touch-none items-center overflow-hidden",
        editing() && "outline outline-ring -outline-offset-1",
        props.disabled && "cursor-not-allowed opacity-50",
        props.class,
      )}
      onPointerDown={onPointerDown}
    >
      <div
        class="absolute inset-y-0 left-0 -z-10"
        classList={{
          // The share before the first value would look like a little of something.
          "bg-input-fill": fraction(displayed()) > 0,
          "rounded-r-xs": fraction(displayed()) < 1,
          "rounded-r-md": fraction(displayed()) === 1,
        }}
        style={{ width: `calc(${EDGE_PX}px + (100% - ${EDGE_PX}px) * ${fraction(displayed())})` }}
      >
        <Show when={!props.disabled}>
          <i class="absolute top-2 right-0 h-3 w-0.5 rounded-full bg-foreground opacity-0 group-focus-within/slider:opacity-70 group-hover/slider:opacity-70" />
        </Show>
      </div>
      <For each={props.detents}>
        {(mark) => (
          <i
            class="absolute bottom-0 -z-10 h-1.5 w-px -translate-x-1/2 bg-border-input"
            style={{ left: `calc(${EDGE_PX}px + (100% - ${EDGE_PX}px) * ${fraction(mark)})` }}
          />
        )}
      </For>
      <Show when={prefix()}>
        <span class="pl-2 text-muted-foreground">{prefix()}</span>
      </Show>
      <span class="relative ml-2 inline-grid font-figures max-w-full items-center overflow-hidden">
        <span class="invisible col-start-1 row-start-1 whitespace-pre" aria-hidden="true">
          {label() || "0"}
        </span>
        <input
          ref={input}
          type="text"
          size={1}
          autocomplete="off"
          spellcheck={false}
          aria-label={props.label}
          disabled={props.disabled}
          value={label()}
          class="col-start-1 row-start-1 w-full min-w-0 bg-transparent outline-none"
          onFocus={() => {
            cancelled = false;
            setEditing(true);
            input.select();
          }}
          onInput={(event) => setLabel(event.currentTarget.value)}
          onKeyDown={onKeyDown}
          onBlur={onBlur}
        />
      </span>
      <Show when={keyframe()}>
        <span data-keyframe-slot="" class="ml-auto grid h-7 w-6 place-items-center">
          {keyframe()}
        </span>
      </Show>
    </div>
  );
}
