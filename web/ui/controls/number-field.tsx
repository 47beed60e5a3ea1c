/*
 * Joins a text input to a number kept by its owner. While someone types, a draft text covers the
 * formatted value; the draft is committed with each letter or, with limited events, on the change
 * event, and is then dropped so the formatted value shows again. Escape drops it without the final
 * commit. Typing and arrow keys write through one typing step, while dragging goes to the number's
 * own scrub.
 */
import { type ComponentProps, children, type JSX, Show, splitProps } from "solid-js";
import { cn } from "../icons/classes";
import { fieldGround } from "../kit/field-look";
import { useAltKeyHeld } from "./alt-key";
import { callHandler, isUndoKey, keepSelected, skipKeyOnTab } from "./events";
import { createNumberValue, type NumberValueProps } from "./number-value";
import { useTypingStep } from "./undo-step";

export type NumberFieldProps = Omit<ComponentProps<"input">, "value" | "min" | "max" | "step"> &
  NumberValueProps & {
    icon?: JSX.Element;
    /** The icon can be dragged sideways to change the value. */
    sliderEnabled?: boolean;
    /** Focusing selects the whole text. */
    autoSelect?: boolean;
    /** Commits on leaving only, not with every letter. */
    limitEvents?: boolean;
    /** The key beside the value. */
    keyframe?: JSX.Element;
    /** Receives the text behind a typed number when it is not the field's unit. */
    onUnitChange?: (unit: string) => void;
    inputClassName?: string;
  };

/**
 * Names handled here. All others, such as disabled and placeholder, are spread onto the input, so
 * a new prop of the field must be listed or it ends up there too.
 */
const OWN_PROPS = [
  "value",
  "onNumber",
  "step",
  "typedStep",
  "min",
  "max",
  "unit",
  "showSign",
  "icon",
  "sliderEnabled",
  "scrubStep",
  "autoSelect",
  "skipEmpty",
  "limitEvents",
  "keyframe",
  "onUnitChange",
  "inputClassName",
  "class",
  "onInput",
  "onChange",
  "onFocus",
  "onKeyDown",
  "onPointerDown",
] as const;

/** A text input for numbers and arithmetic. It can be stepped with the arrow keys and scrubbed by dragging. */
export function NumberField(props: NumberFieldProps) {
  const [own, rest] = splitProps(props, OWN_PROPS);
  const number = createNumberValue(own);
  const { typed, setTyped, shown, commit } = number;
  const altHeld = useAltKeyHeld();
  const typing = useTypingStep();
  const icon = children(() => own.icon);
  const keyframe = children(() => own.keyframe);
  // Set by Escape so that a change event fired by the following blur commits nothing; the next
  // input or focus clears it.
  let cancelled = false;
  let input!: HTMLInputElement;
  keepSelected(shown, () => own.autoSelect && typed() === null && input);

  const onInput: JSX.EventHandler<HTMLInputElement, InputEvent> = (event) => {
    // An undo of typing elsewhere reaches all fields of the page.
    if (event.inputType?.startsWith("history") && document.activeElement !== event.currentTarget) {
      // Puts the field's own text back, so an undo made elsewhere is neither taken for typing nor
      // committed.
      event.currentTarget.value = typed() ?? shown();
      return;
    }
    cancelled = false;
    number.settle();
    // No draft yet means this is the first letter, so an earlier step is ended before a new one is
    // written.
    if (typed() === null) typing.end();
    setTyped(event.currentTarget.value);
    callHandler(own.onInput as JSX.EventHandlerUnion<HTMLInputElement, InputEvent>, event);
    if (!own.limitEvents) typing.write(() => commit(event.currentTarget.value));
  };

  const onChange: JSX.EventHandler<HTMLInputElement, Event> = (event) => {
    if (cancelled) return;
    // Read before the caller's handler runs, so the commit uses the text as typed even if that
    // handler alters the input.
    const text = event.currentTarget.value;
    callHandler(own.onChange as JSX.EventHandlerUnion<HTMLInputElement, Event>, event);
    if (own.onUnitChange) {
      // Strips a leading sign and number: "12 px" leaves "px", and a plain "12" leaves an empty
      // text.
      const unit = text
        .trim()
        .replace(/^[+\-−]?[\d.,]*/, "")
        .trim();
      if (unit !== (own.unit ?? "").trim()) own.onUnitChange(unit);
    }
    typing.write(() => commit(text));
    typing.end();
    setTyped(null);
    // The value may read as before, and then nothing else puts it back in place of the typed text.
    event.currentTarget.value = shown();
  };

  const onKeyDown: JSX.EventHandler<HTMLInputElement, KeyboardEvent> = (event) => {
    callHandler(own.onKeyDown as JSX.EventHandlerUnion<HTMLInputElement, KeyboardEvent>, event);
    if (event.defaultPrevented || event.isComposing) return;
    const isUntouched = typed() === null;
    // Enter commits by leaving the field, which makes the browser report the change. An undo key
    // leaves only an untouched field; with a draft it stays with the text.
    if (event.key === "Enter" || (isUntouched && own.onNumber && isUndoKey(event)))
      event.currentTarget.blur();
    skipKeyOnTab(event);
    if (event.key === "Escape") {
      if (!isUntouched) {
        // With a draft, Escape ends the edit only and does not reach a surrounding dialog; without
        // one it travels on.
        event.stopPropagation();
        cancelled = true;
        setTyped(null);
        typing.cancel();
        event.currentTarget.value = shown();
      }
      event.currentTarget.blur();
    }
    if (!own.onNumber || (event.key !== "ArrowUp" && event.key !== "ArrowDown")) return;
    event.preventDefault();
    // Shift with arrow down gives -1 × 10, so ten steps down.
    const steps = (event.key === "ArrowUp" ? 1 : -1) * (event.shiftKey ? 10 : 1);
    const { value } = event.currentTarget;
    // Repeats of a held key stay in one step; a fresh press starts another.
    if (!event.repeat) typing.end();
    typing.write(() => number.stepFrom(value, steps));
  };

  const startScrub = (press: PointerEvent) => {
    // Shared by the icon and by an Alt press on the input: primary button only, and not in a
    // disabled or handlerless field.
    if (own.onNumber && press.button === 0 && !rest.disabled) number.scrub(press);
  };

  return (
    <div
      data-slot="text-field"
      class={cn(
        fieldGround,
        "relative flex h-7 min-w-0 flex-1 items-center overflow-hidden has-[input:disabled]:opacity-50 has-[input:focus-visible]:outline has-[input[aria-invalid=true]]:outline has-[input:focus-visible]:-outline-offset-1 has-[input[aria-invalid=true]]:-outline-offset-1 has-[input:focus-visible]:outline-ring has-[input[aria-invalid=true]]:outline-destructive-text",
        own.class,
      )}
    >
      <Show when={icon()}>
        <span
          class={cn(
            "absolute inset-y-0 left-0 z-10 grid w-6 touch-none place-items-center text-muted-foreground",
            own.sliderEnabled && own.onNumber ? "cursor-ew-resize" : "pointer-events-none",
          )}
          onPointerDown={(event) => own.sliderEnabled && startScrub(event)}
        >
          {icon()}
        </span>
      </Show>
      <input
        type="text"
        autocomplete="off"
        spellcheck={false}
        {...rest}
        ref={(element) => {
          input = element;
          // This ref replaces the one in the spread props, so the caller's has to be called by
          // hand.
          if (typeof rest.ref === "function") rest.ref(element);
        }}
        data-slot="text-field-input"
        data-typed={typed() === null ? undefined : ""}
        value={typed() ?? shown()}
        class={cn(
          "h-full w-full min-w-0 text-ellipsis bg-transparent px-2 font-figures text-xs outline-none placeholder:text-muted-foreground",
          icon() && "pl-6",
          // Up to the diamond, for places that are five figures away.
          keyframe() && "pr-4.5",
          own.onNumber && altHeld() && "cursor-ew-resize",
          own.inputClassName,
        )}
        onInput={onInput}
        onChange={onChange}
        onKeyDown={onKeyDown}
        onFocus={(event) => {
          cancelled = false;
          number.settle();
          callHandler(own.onFocus as JSX.EventHandlerUnion<HTMLInputElement, FocusEvent>, event);
          if (own.autoSelect) event.currentTarget.select();
        }}
        onPointerDown={(event) => {
          callHandler(own.onPointerDown as JSX.EventHandlerUnion<HTMLInputElement, PointerEvent>, event);
          if (event.altKey && !event.defaultPrevented) startScrub(event);
        }}
      />
      <Show when={keyframe()}>
        <span data-keyframe-slot="" class="absolute inset-y-0 right-0 grid h-7 w-6 place-items-center">
          {keyframe()}
        </span>
      </Show>
    </div>
  );
}
