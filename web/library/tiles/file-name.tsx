import { cn } from "@ui/kit";
import { Show } from "solid-js";

/** Camera names differ at their ends. */
const KEPT_END = 9;
/** Fits everywhere, and is better left in one piece. */
const SHORT = 16;

/** A file's name on one line. Where it is too long, its middle is left out. */
export const FileName = (props: { name: string; class?: string }) => (
  // In a name, 9x16 is spelt with the letter x: contextual alternates are off.
  <span title={props.name} class={cn("flex min-w-0 [font-variant-ligatures:no-contextual]", props.class)}>
    <Show when={props.name.length > SHORT} fallback={<span class="truncate">{props.name}</span>}>
      <span class="overflow-hidden text-ellipsis whitespace-pre">{props.name.slice(0, -KEPT_END)}</span>
      <span class="whitespace-pre">{props.name.slice(-KEPT_END)}</span>
    </Show>
  </span>
);
