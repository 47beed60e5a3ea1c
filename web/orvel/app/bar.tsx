/*
 * Lays out a sticky bar in three columns: links on the left, fields in the middle, actions on the
 * right. The link back to the grid is fixed, while the rest comes from the lists in `./parts`, so
 * a new entry there appears without a change here.
 */
import { For, type JSX } from "solid-js";
import { ViewLink } from "../root/view-link";
import { BAR_ACTIONS, BAR_FIELDS, VIEWS_IN_BARS } from "./parts";

/**
 * Only the `aria-current=page` variants set the current view apart; a link without that attribute
 * stays muted.
 */
const linkClass =
  "rounded-md px-2 py-1.5 text-muted-foreground hover:text-foreground aria-[current=page]:font-medium aria-[current=page]:text-foreground";

/** The views by their names, and what can be done anywhere in Orvel. */
export function OrvelBar(props: { menu: JSX.Element }) {
  return (
    <header class="sticky top-0 z-20 grid h-(--app-header-height) grid-cols-[1fr_minmax(0,520px)_1fr] items-center border-seam border-b bg-background px-4 text-sm max-[821px]:hidden">
      <nav aria-label="Orvel" class="-ml-2 flex items-center gap-1">
        {props.menu}
        <ViewLink view={null} class={linkClass}>
          Grid
        </ViewLink>
        <For each={VIEWS_IN_BARS}>
          {({ view, label }) => (
            <ViewLink view={view} class={linkClass}>
              {label}
            </ViewLink>
          )}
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
