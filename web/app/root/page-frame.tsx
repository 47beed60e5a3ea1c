import { useIsRouting, useLocation } from "@solidjs/router";
import { cn } from "@ui/kit";
import { createEffect, on, onCleanup, type ParentProps } from "solid-js";

/** A list comes by and by; who comes back to a place far down in it waits this long for it at most. */
const LONGEST_RETURN_MS = 3000;

/** The router numbers the entries of the browser's history. */
const historyEntry = (): number => window.history.state?._depth ?? 0;

/** Where the route's page stands. It scrolls by itself: a new page begins at its top, one come back to where it was left. */
export function PageFrame(props: ParentProps<{ class?: string }>) {
  const location = useLocation();
  const places = new Map<number, number>();
  let area!: HTMLDivElement;
  let entry = historyEntry();
  let path = location.pathname;
  let frame = 0;

  function scrollBack(top: number) {
    const end = performance.now() + LONGEST_RETURN_MS;
    let reached = 0;
    const step = () => {
      // The person has scrolled up meanwhile.
      if (area.scrollTop < reached) return;
      area.scrollTo(0, top);
      reached = area.scrollTop;
      if (reached < top - 1 && performance.now() < end) frame = requestAnimationFrame(step);
    };
    step();
  }

  createEffect(
    on(
      useIsRouting(),
      (isRouting) => {
        if (isRouting) return;
        const left = entry;
        entry = historyEntry();
        if (path === location.pathname) return;
        path = location.pathname;
        cancelAnimationFrame(frame);
        area.scrollTo(0, 0);
        if (entry < left) scrollBack(places.get(entry) ?? 0);
        else places.delete(entry);
      },
      { defer: true },
    ),
  );
  onCleanup(() => cancelAnimationFrame(frame));

  return (
    <div
      ref={area}
      class={cn("relative overflow-y-auto", props.class)}
      onScroll={() => places.set(entry, area.scrollTop)}
    >
      {props.children}
    </div>
  );
}
