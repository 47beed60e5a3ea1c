import { useIsRouting, useLocation } from "@solidjs/router";
import { cn } from "@ui/kit";
import { nanoid } from "nanoid";
import { createEffect, on, onCleanup, type ParentProps } from "solid-js";

/** A list comes by and by; who comes back to a place far down in it waits this long for it at most. */
const LONGEST_RETURN_MS = 3000;

/** Names an entry of the browser's history. The browser itself counts no more than 50 of them. */
const PAGE = "velkPage";
const pageHere = (): string | undefined => window.history.state?.[PAGE];
function namePage(): string {
  const page = nanoid(8);
  window.history.replaceState({ ...window.history.state, [PAGE]: page }, "");
  return page;
}

/** Where the route's page stands. It scrolls by itself: a new page begins at its top, one come back to where it was left. */
export function PageFrame(props: ParentProps<{ class?: string }>) {
  const location = useLocation();
  const places = new Map<string, number>();
  let area!: HTMLDivElement;
  let page = pageHere() ?? namePage();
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
        const known = pageHere();
        page = known ?? namePage();
        if (path === location.pathname) {
          if (!known) places.set(page, area.scrollTop);
          return;
        }
        path = location.pathname;
        cancelAnimationFrame(frame);
        area.scrollTo(0, 0);
        scrollBack(places.get(page) ?? 0);
      },
      { defer: true },
    ),
  );
  onCleanup(() => cancelAnimationFrame(frame));

  return (
    <div
      ref={area}
      class={cn("relative overflow-y-auto", props.class)}
      onScroll={() => places.set(page, area.scrollTop)}
    >
      {props.children}
    </div>
  );
}
