import { cn } from "@ui/kit";
import { For, type JSX } from "solid-js";
import { isPlainClick, useOrvel } from "./context";
import { BAR_ACTIONS, BAR_FIELDS, ORVEL_VIEWS } from "./parts";
import type { ViewAddress } from "./place";

/** The views by their names, and what can be done anywhere in Orvel. */
export function OrvelBar(props: { menu: JSX.Element }) {
  return (
    <header class="sticky top-0 z-20 grid h-(--app-header-height) grid-cols-[1fr_minmax(0,520px)_1fr] items-center border-seam border-b bg-background px-4 text-sm max-[820px]:hidden">
      <nav aria-label="Orvel" class="-ml-2 flex items-center gap-1">
        {props.menu}
        <ViewLink view={null}>Grid</ViewLink>
        <For each={ORVEL_VIEWS.filter(({ label }) => label)}>
          {(view) => <ViewLink view={view}>{view.label}</ViewLink>}
        </For>
      </nav>
      <div>
        <For each={BAR_FIELDS}>{(Field) => <Field />}</For>
      </div>
      <div class="flex items-center justify-end gap-1">
        <For each={BAR_ACTIONS}>{(Action) => <Action />}</For>
      </div>
    </header>
  );
}

function ViewLink(props: { view: ViewAddress | null; children: JSX.Element }) {
  const { routes, place, openView } = useOrvel();
  const path = () => props.view?.path(routes) ?? routes.home();
  const isCurrent = () => {
    const { pathname } = place.url();
    return props.view ? props.view.shows(pathname, routes) : pathname.replace(/\/+$/, "") === routes.home();
  };
  return (
    <a
      href={path()}
      aria-current={isCurrent() ? "page" : undefined}
      class={cn(
        "rounded-md px-2 py-1.5 text-muted-foreground hover:text-foreground",
        isCurrent() && "font-medium text-foreground",
      )}
      onClick={(event) => {
        if (!isPlainClick(event)) return;
        event.preventDefault();
        openView(props.view);
      }}
    >
      {props.children}
    </a>
  );
}
