import { parseColorValue } from "@document/world/colour";
import { createSignal, For } from "solid-js";
import { cn } from "../icons/classes";
import { Input } from "../kit/text-field";
import { keepSelected } from "./events";

/**
 * Enter commits and leaves, Escape puts back and leaves. Leaving by other means does neither: a colour of three
 * numbers is typed one after the other. A value that stands alone gives no `commit` and is taken when it is left.
 */
export function commitKeys(commit: (() => void) | null, reset: () => void) {
  return (event: KeyboardEvent & { currentTarget: HTMLInputElement }) => {
    if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.stopPropagation();
    if (event.key === "Enter") commit?.();
    else reset();
    event.currentTarget.blur();
  };
}

/** Of inputs that stand in one row without a gap. */
export const joined = "rounded-none first:rounded-l-md last:rounded-r-md";

export function HexInput(props: { value: string; onCommit: (color: number) => void }) {
  /** What is being typed; null while the input shows the colour. In a playing film that goes on changing. */
  const [text, setText] = createSignal<string | null>(null);
  let input!: HTMLInputElement;
  keepSelected(
    () => props.value,
    () => text() === null && input,
  );
  return (
    <Input
      aria-label="Hex"
      spellcheck={false}
      class={joined}
      ref={input}
      value={text() ?? props.value}
      onFocus={(event) => event.currentTarget.select()}
      onInput={(event) => setText(event.currentTarget.value)}
      onKeyDown={commitKeys(null, () => setText(null))}
      onBlur={() => {
        const typed = parseColorValue(text() ?? "");
        setText(null);
        if (typed !== null) props.onCommit(typed);
      }}
    />
  );
}

function ColorChannelInput(props: {
  label: string;
  value: number;
  min: number;
  max: number;
  onInput: (value: number) => void;
  onCommit: () => void;
  onReset: () => void;
}) {
  return (
    <Input
      aria-label={props.label}
      inputMode="numeric"
      min={props.min}
      max={props.max}
      class={cn(joined, "px-1.5")}
      value={props.value}
      onFocus={(event) => event.currentTarget.select()}
      onInput={(event) => {
        const value = Number(event.currentTarget.value.trim() || Number.NaN);
        if (Number.isFinite(value)) props.onInput(value);
      }}
      onKeyDown={commitKeys(
        () => props.onCommit(),
        () => props.onReset(),
      )}
    />
  );
}

type ChannelsProps<T> = { value: T; onInput: (value: T) => void; onCommit: () => void; onReset: () => void };

function Channels<T extends Record<string, number>>(
  props: ChannelsProps<T> & { channels: readonly { key: keyof T & string; label: string; max: number }[] },
) {
  return (
    <For each={props.channels}>
      {(channel) => (
        <ColorChannelInput
          label={channel.label}
          value={props.value[channel.key]}
          min={0}
          max={channel.max}
          onInput={(value) => props.onInput({ ...props.value, [channel.key]: value })}
          onCommit={props.onCommit}
          onReset={props.onReset}
        />
      )}
    </For>
  );
}

export const HslInputs = (props: ChannelsProps<{ h: number; s: number; l: number }>) => (
  <Channels
    {...props}
    channels={[
      { key: "h", label: "Hue", max: 360 },
      { key: "s", label: "Saturation", max: 100 },
      { key: "l", label: "Lightness", max: 100 },
    ]}
  />
);

export const RgbInputs = (props: ChannelsProps<{ r: number; g: number; b: number }>) => (
  <Channels
    {...props}
    channels={[
      { key: "r", label: "Red", max: 255 },
      { key: "g", label: "Green", max: 255 },
      { key: "b", label: "Blue", max: 255 },
    ]}
  />
);
