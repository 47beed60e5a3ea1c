import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { createSignal, type JSX, Show } from "solid-js";
import { cn } from "../icons/classes";
import { fieldGround } from "../kit/field-look";
import { clampTo, withPoints } from "./arithmetic";
import { ColorSwatch } from "./color-swatch";
import { isUndoKey, keepSelected, skipKeyOnTab } from "./events";
import { usePointerFollower } from "./pointer-drag";

const SCRUB_PX = 3;

export type PaintFieldProps = {
  /** 0xRRGGBB */
  color: number;
  /** Absent when the paint has none. */
  opacity?: number;
  label?: string;
  keyframe?: JSX.Element;
  onChangeColor: (color: number) => void;
  onChangeOpacity?: (opacity: number) => void;
  /** These two always come in pairs, so they may open and commit a transaction. */
  onStartTransaction?: () => void;
  onEndTransaction?: () => void;
  /** A press on the swatch. */
  onClick?: (event: MouseEvent) => void;
  /** Stands in place of the swatch's colour, such as a gradient's picture. */
  swatch?: JSX.Element;
  /** Stands in place of the hex text: what a paint without a colour of its own is called. */
  name?: string;
  class?: string;
};

/** A colour in one line: swatch, hex text, and an opacity that can be scrubbed anywhere on the field. */
export function PaintField(props: PaintFieldProps) {
  const hex = () => colorIntToHex(props.color).slice(1);
  const hasOpacity = () => props.opacity !== undefined && props.opacity !== null;
  const percent = () => Math.round((props.opacity ?? 1) * 100);
  const [scrubbing, setScrubbing] = createSignal(false);
  let field!: HTMLDivElement;
  const pointer = usePointerFollower();

  const onPointerDown = (press: PointerEvent) => {
    const target = press.target as HTMLElement;
    if (press.button !== 0 || pointer.isFollowing() || target.closest("button, [data-keyframe-slot]")) return;
    const input = target instanceof HTMLInputElement ? target : null;
    // A press into a text that is being edited places the caret.
    if (input && input === document.activeElement) return;
    press.preventDefault();
    const isName = target.closest('[data-slot="paint-name"]') !== null;
    const activate = (release: MouseEvent) => (isName ? props.onClick?.(release) : focusWhole(input));
    if (!hasOpacity()) {
      activate(press);
      return;
    }
    pointer.follow(press, {
      capture: field,
      onMove(event) {
        if (!scrubbing()) {
          if (Math.abs(event.clientX - press.clientX) < SCRUB_PX) return;
          setScrubbing(true);
          props.onStartTransaction?.();
        }
        const box = field.getBoundingClientRect();
        if (box.width) props.onChangeOpacity?.(clampTo((event.clientX - box.left) / box.width, 0, 1));
      },
      onEnd(release) {
        if (!scrubbing()) {
          if (release?.type === "pointerup") activate(release);
          return;
        }
        setScrubbing(false);
        props.onEndTransaction?.();
      },
    });
  };

  return (
    <div
      ref={field}
      data-slot="paint-field"
      class={cn(
        fieldGround,
        "relative isolate flex h-7 min-w-0 flex-1 touch-none items-center overflow-hidden has-[input:focus]:outline has-[input:focus]:-outline-offset-1 has-[input:focus]:outline-ring",
        props.class,
      )}
      onPointerDown={onPointerDown}
    >
      <Show when={hasOpacity()}>
        <div
          class="absolute inset-y-0 left-0 -z-10 rounded-r-xs bg-input-fill"
          style={{ width: `${percent()}%` }}
        >
          <i
            class={cn(
              "absolute top-2 right-0 h-3 w-0.5 rounded-full bg-foreground/70",
              !scrubbing() && "hidden",
            )}
          />
        </div>
      </Show>
      <button
        type="button"
        aria-label={`Edit ${props.label ?? "color"}`}
        class="mx-1.5 rounded-xs"
        onClick={(event) => props.onClick?.(event)}
      >
        {props.swatch ?? <ColorSwatch color={props.color} opacity={props.opacity ?? 1} />}
      </button>
      <Show
        when={props.name === undefined}
        fallback={
          <span data-slot="paint-name" class="min-w-0 flex-1 truncate">
            {props.name}
          </span>
        }
      >
        <CommittedText
          label={props.label ?? "Color"}
          text={hex()}
          class="flex-1"
          onCommit={(text) => {
            const color = parseColorValue(text);
            if (color !== null && color !== props.color) props.onChangeColor(color);
          }}
        />
      </Show>
      <Show when={hasOpacity()}>
        <CommittedText
          label="Opacity"
          text={`${percent()}%`}
          class={cn("w-10 text-right", !props.keyframe && "mr-2")}
          onCommit={(text) => {
            const value = Number(withPoints(text).replace("%", "").trim() || Number.NaN);
            // The one that is shown, too: other layers that it is written for may have another.
            if (Number.isFinite(value)) props.onChangeOpacity?.(clampTo(Math.round(value), 0, 100) / 100);
          }}
        />
        <Show when={props.keyframe}>
          <span data-keyframe-slot="" class="grid h-7 w-6 place-items-center">
            {props.keyframe}
          </span>
        </Show>
      </Show>
    </div>
  );
}

function focusWhole(input: HTMLInputElement | null) {
  input?.focus();
  input?.select();
}

/** A bare text that commits when it is left, except by Escape, and then shows the value that came of it. */
export function CommittedText(props: {
  label: string;
  text: string;
  class?: string;
  /** The press that begins the edit selects the whole text. */
  selectsOnPress?: boolean;
  onCommit: (text: string) => void;
}) {
  const [typed, setTyped] = createSignal<string | null>(null);
  let cancelled = false;
  let input!: HTMLInputElement;
  keepSelected(
    () => props.text,
    () => typed() === null && input,
  );
  return (
    <input
      ref={input}
      type="text"
      autocomplete="off"
      spellcheck={false}
      aria-label={props.label}
      value={typed() ?? props.text}
      class={cn("h-full min-w-0 bg-transparent outline-none", props.class)}
      onPointerDown={(event) => {
        if (!props.selectsOnPress || event.currentTarget === document.activeElement) return;
        event.preventDefault();
        focusWhole(event.currentTarget);
      }}
      onInput={(event) => setTyped(event.currentTarget.value)}
      onKeyDown={(event) => {
        skipKeyOnTab(event);
        if (typed() === null && isUndoKey(event)) event.currentTarget.blur();
        if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
        cancelled = event.key === "Escape";
        event.stopPropagation();
        event.currentTarget.blur();
      }}
      onFocus={() => {
        cancelled = false;
      }}
      onBlur={() => {
        const text = typed();
        if (!cancelled && text !== null) props.onCommit(text);
        setTyped(null);
      }}
    />
  );
}
