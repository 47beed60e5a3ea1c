import { cn } from "@ui/kit";
import { Show } from "solid-js";

/** A folder as tall as the files beside it, with the number of what lies in it. */
export const FolderPicture = (props: { count: number; selected?: boolean; isOver?: boolean }) => (
  <div
    class={cn(
      "relative aspect-video w-full text-muted-foreground [--back:var(--color-input-fill)]",
      props.isOver && "text-tertiary-foreground [--back:var(--color-tertiary-hover)]",
    )}
  >
    <i class="absolute top-0 right-3/5 bottom-1/2 left-0 rounded-lg bg-(--back)" />
    <i
      class={cn(
        "absolute inset-x-0 top-3.5 bottom-0 rounded-lg bg-secondary shadow-[0_-7px_0_var(--back)] group-hover/tile:bg-secondary-hover",
        props.isOver && "bg-tertiary group-hover/tile:bg-tertiary",
        (props.isOver || props.selected) && "outline-2 outline-ring",
      )}
    />
    <Show when={props.count}>
      <span class="absolute right-2 bottom-1.5 text-2xs">{props.count}</span>
    </Show>
  </div>
);
