/*
 * Draws a row of links to the collections and the shelves of template tiles below it. A page-wide
 * limit is handed out to the shelves from the top down, so a lower one appears once those before
 * it have their first tiles; a button then lets one shelf grow past its share. Tab stops once per
 * shelf and once in the link row, while arrow keys move through a list of elements read from the
 * document. The tiles get their first Tab stop from their props, and after that it is moved
 * directly on the DOM.
 */
import { createGrowingLimit } from "@editor/templates/tile/growing-limit";
import { Button, cn } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, Index, Show } from "solid-js";
import { moveFocusByArrows } from "./arrow-keys";
import { prefersStillness } from "./scrolling";
import type { TemplateShelf } from "./shelves";
import { FeaturedTemplateTile } from "./template-tile";

export function CollectionLinks(props: {
  shelves: readonly TemplateShelf[];
  active: string | null;
  onChoose: (collection: string) => void;
}) {
  let row!: HTMLElement;
  createEffect(() => {
    // Links are matched by their data-name, so the name on the button and the value of `active`
    // must stay the same string.
    const link = [...row.children].find((child) => (child as HTMLElement).dataset.name === props.active);
    if (!link) return;
    const [{ left, right }, view] = [link.getBoundingClientRect(), row.getBoundingClientRect()];
    // Negative when the link sticks out on the left, positive when on the right, 0 when it is in
    // full view. With a row from 0 to 300 and a link from 280 to 340, the row moves by 40.
    const by = left < view.left ? left - view.left : Math.max(0, right - view.right);
    if (by) row.scrollBy({ left: by, behavior: prefersStillness() ? "instant" : "smooth" });
  });
  /** A mouse has one wheel: it moves the row as far as that goes, then the page. */
  const onWheel = (event: WheelEvent) => {
    // A sideways movement already scrolls the row, and with Ctrl the wheel zooms, so both are left
    // to the browser.
    if (event.deltaX !== 0 || event.ctrlKey) return;
    // The browser clamps scrollLeft at both ends. An unchanged value therefore means the row can
    // go no further, and the event must stay unprevented for the page to scroll.
    const before = row.scrollLeft;
    row.scrollLeft += event.deltaY;
    if (row.scrollLeft !== before) event.preventDefault();
  };
  // With no active collection the first link takes the Tab stop, so that the row can still be
  // reached by keyboard.
  const isStop = (collection: string, index: number) =>
    props.active === null ? index === 0 : collection === props.active;
  return (
    <nav
      ref={row}
      aria-label="Collections"
      on:wheel={onWheel}
      onKeyDown={(event) => moveFocusByArrows(event, [...row.children] as HTMLElement[])}
      class="relative flex h-11 items-center gap-5 scroll-row whitespace-nowrap text-sm"
    >
      <For each={props.shelves}>
        {({ collection }, index) => (
          <button
            type="button"
            data-name={collection}
            tabIndex={isStop(collection, index()) ? 0 : -1}
            aria-current={collection === props.active ? "location" : undefined}
            class="shrink-0 rounded-sm text-muted-foreground hover:text-foreground focus-visible:-outline-offset-1 phone:h-11 aria-[current]:font-medium aria-[current]:text-foreground"
            onClick={() => props.onChoose(collection)}
          >
            {collection}
          </button>
        )}
      </For>
    </nav>
  );
}

/**
 * Read anew at each key press and over the whole document, because shelves grow and the arrows are
 * not confined to one of them.
 */
const listTiles = () => [...document.querySelectorAll<HTMLElement>("[data-template]")];

/** The Tab key goes from shelf to shelf, and finds on each the tile that had the focus last. */
function keepStop(shelf: HTMLElement, focused: Element): void {
  const tile = focused.closest("[data-template]");
  for (const button of shelf.querySelectorAll("button")) {
    // Every button inside the focused tile becomes reachable, not just its picture; the buttons of
    // the other tiles on this shelf drop out of the Tab order.
    const tabIndex = tile?.contains(button) ? 0 : -1;
    if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex;
  }
}

/** So many of a shelf stand there at first: people want to come to the next one. */
const SHELF_TILES = 80;
/** Favourites are few, and all wanted. */
const firstOf = ({ collection, templates }: TemplateShelf) =>
  collection === "" ? templates.length : Math.min(SHELF_TILES, templates.length);

export function Shelves(props: {
  shelves: readonly TemplateShelf[];
  named: readonly TemplateShelf[];
  /** So many tiles stand there yet, over all shelves. */
  limit: number;
  columns: number;
  onOpen: (slug: string) => void;
}) {
  const shownOf = (place: number) => {
    // Counts the first tiles of the earlier shelves, not their full length, so opening one shelf
    // whole takes nothing from those below.
    const before = props.shelves.slice(0, place).reduce((sum, shelf) => sum + firstOf(shelf), 0);
    // With named shelves of 100 and 30 templates and a limit of 90, the first shows 80 and the
    // second 10. A third would get max(0, 90 - 110), so 0.
    return Math.min(firstOf(props.shelves[place]!), Math.max(0, props.limit - before));
  };
  // By their places: tiles that stay on their shelf keep the focus.
  return (
    <Index each={props.shelves}>
      {(shelf, place) => {
        // Compares by identity: `named` has to hold the very same shelf objects as `shelves`.
        const isNamed = () => props.named.includes(shelf());
        const [isWhole, setWhole] = createSignal(false);
        const others = createGrowingLimit(() => (isWhole() ? shelf().templates.length : 0));
        // The larger of the two counts wins, so pressing the button can't take away tiles that
        // already stand there.
        const templates = createMemo(() =>
          shelf().templates.slice(0, Math.max(shownOf(place), isWhole() ? others.limit() : 0)),
        );
        return (
          <Show when={templates().length}>
            <section
              aria-label={shelf().collection || "Templates"}
              data-collection={isNamed() ? shelf().collection : undefined}
              class="mt-2 mb-8"
            >
              <Show when={isNamed()}>
                <h3 class="mb-3 font-medium text-base">{shelf().collection}</h3>
              </Show>
              {/* biome-ignore lint/a11y/noStaticElementInteractions: the tiles in it take the keys */}
              <div
                onFocusIn={({ currentTarget, target }) => keepStop(currentTarget, target)}
                onKeyDown={(event) => moveFocusByArrows(event, listTiles())}
                class={cn(
                  "grid grid-cols-2 gap-x-4 gap-y-6 md:grid-cols-3",
                  props.columns === 5 ? "lg:grid-cols-5" : "lg:grid-cols-4",
                )}
              >
                <For each={templates()}>
                  {(template, index) => (
                    <FeaturedTemplateTile
                      template={template}
                      isStop={index() === 0}
                      onOpen={() => props.onOpen(template.key)}
                    />
                  )}
                </For>
              </div>
              <div ref={others.endRef} />
              <Show when={!isWhole() && shelf().templates.length > firstOf(shelf())}>
                <Button variant="secondary" class="mt-6" onClick={() => setWhole(true)}>
                  Show all {shelf().templates.length.toLocaleString()}
                </Button>
              </Show>
            </section>
          </Show>
        );
      }}
    </Index>
  );
}
