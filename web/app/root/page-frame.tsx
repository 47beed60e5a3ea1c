import { useLocation } from "@solidjs/router";
import { cn } from "@ui/kit";
import { createEffect, on, type ParentProps } from "solid-js";

/** Where the route's page stands. It scrolls by itself, and each page begins at its top. */
export function PageFrame(props: ParentProps<{ class?: string }>) {
  const location = useLocation();
  let area!: HTMLDivElement;
  createEffect(
    on(
      () => location.pathname,
      () => area.scrollTo(0, 0),
      { defer: true },
    ),
  );
  return (
    <div ref={area} class={cn("relative overflow-y-auto", props.class)}>
      {props.children}
    </div>
  );
}
