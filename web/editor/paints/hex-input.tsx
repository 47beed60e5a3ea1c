import { colorIntToHex, parseColorValue } from "@engine/world/colour";
import { cn } from "@ui/kit";
import { createEffect, createSignal } from "solid-js";

/** A colour as hex text. It counts when it is left, except by Escape, and only when it is another colour. */
export function HexInput(props: {
  label: string;
  color: number;
  onChange: (color: number) => void;
  class?: string;
}) {
  const [typed, setTyped] = createSignal<string | null>(null);
  let isCancelled = false;
  createEffect(() => {
    void props.color;
    setTyped(null);
  });
  return (
    <input
      type="text"
      autocomplete="off"
      spellcheck={false}
      aria-label={props.label}
      value={typed() ?? colorIntToHex(props.color).slice(1)}
      class={cn("h-full w-0 min-w-0 bg-transparent outline-none", props.class)}
      onPointerDown={(event) => {
        if (event.currentTarget === document.activeElement) return;
        event.preventDefault();
        event.currentTarget.focus();
        event.currentTarget.select();
      }}
      onFocus={() => {
        isCancelled = false;
      }}
      onInput={(event) => setTyped(event.currentTarget.value)}
      onKeyDown={(event) => {
        if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
        isCancelled = event.key === "Escape";
        event.stopPropagation();
        event.currentTarget.blur();
      }}
      onBlur={() => {
        const color = isCancelled || typed() === null ? null : parseColorValue(typed()!);
        if (color !== null && color !== props.color) props.onChange(color);
        setTyped(null);
      }}
    />
  );
}
