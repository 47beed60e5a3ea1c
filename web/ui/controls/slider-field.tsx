/*
 * Shows a number as a filled track with a text input on it, and lets it be changed by dragging,
 * typing and the arrow keys. The three share one slider value, while text being typed is held
 * apart from it. Enter merely leaves the field, and leaving is what stores the text; Escape drops
 * the text first. Once the field is left, it waits two frames and then lets the slider follow its
 * source again.
 */
import { children, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import { cn } from "../icons/classes";
import { fieldGround } from "../kit/field-look";
import { decimalPlaces, roundToPlacesOf } from "./arithmetic";
import { isUndoKey, keepSelected, skipKeyOnTab } from "./events";
import { EDGE_PX, type SliderDragProps, useSliderDrag } from "./slider-drag";
import { createSliderValue } from "./slider-value";
import { useTypingStep } from "./undo-step";

export type SliderFieldProps = SliderDragProps & {
  /** The accessible name of the value. */
  label?: string;
  prefix?: JSX.Element;
  keyframe?: JSX.Element;
  class?: string;
};

/** A filled track whose value can be dragged, typed and stepped. */
export function SliderField(props: SliderFieldProps) {
  // One object for the field and the drag, so that both read and set the same shown value.
  const slider = createSliderValue(props);
  const { shown, format, step } = slider;
  const drag = useSliderDrag(props, slider);
  const typing = useTypingStep();
  // The prefix and the key are read twice below, by `Show` and inside it; `children` keeps them
  // from being built twice.
  const prefix = children(() => props.prefix);
  const keyframe = children(() => props.keyframe);
  const [isEditing, setEditing] = createSignal(false);
  /** What is being typed; null while the field shows its value, which moves on in a playing film. */
  const [typed, setTyped] = createSignal<string | null>(null);
  // An emptied field still counts as typed, since only null falls back to the value.
  const text = () => typed() ?? format(shown());
  let field!: HTMLDivElement;
  let input!: HTMLInputElement;
  keepSelected(text, () => typed() === null && input);

  // The frame being waited for, be it the first or the second, so that one cancel stops the wait
  // at either stage.
  let settling = 0;
  onCleanup(() => cancelAnimationFrame(settling));
  /** A typed value may have been rounded to the one that stood there, and then no change tells of it. */
  const settle = () => {
    cancelAnimationFrame(settling);
    settling = requestAnimationFrame(() => {
      settling = requestAnimationFrame(() => {
        // Typing or a drag may have begun during the wait, and the value is theirs then.
        if (!isEditing() && !drag.isDragging()) slider.follow();
      });
    });
  };

  const onKeyDown = (event: KeyboardEvent & { currentTarget: HTMLElement }) => {
    // While an input method composes text, Enter and the arrows belong to it.
    if (event.isComposing) return;
    skipKeyOnTab(event);
    // With changed text the undo key stays with the input and takes back typing. With nothing
    // changed it leaves the field.
    if (event.key === "Enter" || (isUndoKey(event) && text() === format(shown()))) input.blur();
    if (event.key === "Escape") {
      event.stopPropagation();
      // Before the blur, so that `onBlur` finds the text equal to the value and stores nothing.
      setTyped(null);
      input.blur();
    }
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    event.preventDefault();
    const factor = event.shiftKey ? 10 : event.altKey ? 0.1 : 1;
    // Alt moves by a tenth of a step and needs a grid as fine; Shift keeps that of the step. At a
    // step of 0.1, Alt gives 0.1 * 0.1 = 0.010000000000000002, which is rounded to 0.01.
    const grain = roundToPlacesOf(step() * Math.min(1, factor), 10 ** -(decimalPlaces(step()) + 1));
    // Counts from text not stored yet: 40 typed at a step of 1 goes to 41, or to 50 with Shift, if
    // the range allows. Unreadable text counts from the shown value.
    const start = slider.readText(text()) ?? shown();
    const moved = start + (event.key === "ArrowUp" ? 1 : -1) * step() * factor;
    // A new press starts a new undo step, while the repeats of a held key stay in one.
    if (!event.repeat && !props.onDragStart) typing.end();
    typing.write(() => slider.setAtOnce(start, slider.snapped(moved, grain)));
    setTyped(null);
    input.select();
  };

  const onBlur = () => {
    setEditing(false);
    // Text that was only looked at is no edit: it may be rounded, and would change the value.
    const value = text() === format(shown()) ? null : slider.readText(text());
    // Only after the text was read, since `text()` gives the shown value from here on.
    setTyped(null);
    if (value !== null) slider.setAtOnce(shown(), value);
    typing.end();
    settle();
  };

  // The inverse of how the drag reads a press. On a track 208px wide, half the range lies at 8 +
  // 200 * 0.5 = 108px, and a press there reads as (108 - 8) / 200 = 0.5.
  const placeOf = (value: number) => `calc(${EDGE_PX}px + (100% - ${EDGE_PX}px) * ${slider.fraction(value)})`;
  return (
    <div
      ref={field}
      data-slot="slider-field"
      class={cn(
        fieldGround,
        "group/slider relative isolate flex h-7 min-w-0 flex-1 touch-none items-center overflow-hidden",
        isEditing() && "outline outline-ring -outline-offset-1",
        props.disabled && "cursor-not-allowed opacity-50",
        props.class,
      )}
      onPointerDown={(press) => drag.start(press, field, input)}
    >
      <div
        class="absolute inset-y-0 left-0 -z-10"
        classList={{
          // The share before the first value would look like a little of something.
          "bg-input-fill": slider.fraction(shown()) > 0,
          "rounded-r-xs": slider.fraction(shown()) < 1,
          "rounded-r-md": slider.fraction(shown()) === 1,
        }}
        style={{ width: placeOf(shown()) }}
      >
        <Show when={!props.disabled}>
          <i class="absolute top-2 right-0 h-3 w-0.5 rounded-full bg-foreground opacity-0 group-focus-within/slider:opacity-70 group-hover/slider:opacity-70" />
        </Show>
      </div>
      <For each={props.detents}>
        {(mark) => (
          <i
            class="absolute bottom-0 -z-10 h-1.5 w-px -translate-x-1/2 bg-border-input"
            style={{ left: placeOf(mark) }}
          />
        )}
      </For>
      <Show when={prefix()}>
        <span class="pl-2 text-muted-foreground">{prefix()}</span>
      </Show>
      <span class="relative ml-2 inline-grid font-figures max-w-full items-center overflow-hidden">
        <span class="invisible col-start-1 row-start-1 whitespace-pre" aria-hidden="true">
          {text() || "0"}
        </span>
        <input
          ref={input}
          type="text"
          size={1}
          autocomplete="off"
          spellcheck={false}
          aria-label={props.label}
          disabled={props.disabled}
          value={text()}
          class="col-start-1 row-start-1 w-full min-w-0 bg-transparent outline-none"
          onFocus={() => {
            // A press that moved nowhere can arrive here too, as the drag then focuses the input.
            setEditing(true);
            input.select();
          }}
          onInput={(event) => setTyped(event.currentTarget.value)}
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
