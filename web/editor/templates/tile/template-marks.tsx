import { cn } from "@ui/icons/classes";
import { For, Show } from "solid-js";

/** Words on a template's picture: white on black, which holds on every one. */
export function TemplateMarks(props: {
  isStill?: boolean;
  isNew?: boolean;
  isDraft?: boolean;
  class?: string;
}) {
  const words = () => [
    ...(props.isDraft ? ["Draft"] : []),
    ...(props.isNew ? ["New"] : []),
    ...(props.isStill ? ["Still"] : []),
  ];
  return (
    <Show when={words().length}>
      <span class={cn("absolute flex gap-1", props.class)}>
        <For each={words()}>
          {(word) => <span class="rounded-sm bg-[#000000a6] px-1.5 py-0.5 text-2xs text-white">{word}</span>}
        </For>
      </span>
    </Show>
  );
}
