/*
 * Shows the empty state of a board and, to a viewer who can manage it, a section of recommended
 * pictures below. The board's name becomes one search, whose result lands in a signal. From there
 * memos derive the items, their layout and a lookup by id, so a new width or a changed wall
 * redraws the tiles without another search.
 */
import { normalizeSearchQuery } from "@contracts/orvel";
import { EmptyState } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, Show } from "solid-js";
import { type BoardRecord, canManageBoard } from "../boards/record";
import type { MediaItem } from "../client";
import { useOrvel } from "../root/context";
import { NO_FILTERS } from "../search/filters";
import { OrvelMediaTile } from "../tiles/media-tile";
import { followTiles } from "../wall/tiles";

/**
 * Both the size asked of the search and the number taken from the wall in its place.
 */
const SHOWN = 24;
/** With fewer the name says too little. */
const ENOUGH = 6;

/** A board without pictures: whoever can add some finds what its name asks for, else what is on the wall. */
export function EmptyBoard(props: { board: BoardRecord | undefined; width: number }) {
  const { client, collection, geometry, viewer } = useOrvel();
  // Null means the search is still out, and nothing is recommended yet. An empty list means it
  // gave nothing or failed, and the wall stands in.
  const [found, setFound] = createSignal<readonly MediaItem[] | null>(null);
  const isOpen = () => canManageBoard(props.board, viewer().id);
  // Read once at setup: a later change of the name starts no new search.
  const query = normalizeSearchQuery(props.board?.name ?? "");
  const abort = new AbortController();
  onCleanup(() => abort.abort());
  if (isOpen() && query.length > 1) {
    client
      .search({ query, color: null, filters: NO_FILTERS }, abort.signal, undefined, SHOWN)
      .then(({ items }) => setFound(items))
      .catch(() => setFound([]));
  } else setFound([]);
  const items = createMemo(() => {
    const named = found();
    if (!named || !isOpen()) return [];
    // With 5 hits the wall's first 24 are shown instead, with 6 the hits themselves.
    return collection.reconcile(named.length >= ENOUGH ? named : collection.items().slice(0, SHOWN));
  });
  const layout = createMemo(() => geometry.feed(items(), props.width, 0, Number.MAX_SAFE_INTEGER));
  const tiles = followTiles(() => layout().positions);
  // The layout knows tiles by key alone. A position whose item has just gone finds nothing here
  // and draws nothing.
  const byId = createMemo(() => new Map(items().map((item) => [item.id, item])));
  return (
    <>
      <EmptyState page class={isOpen() ? "pt-14 pb-10" : "pt-28"} title="No saves in this board yet." />
      <Show when={items().length > 0 && props.width > 0}>
        <section aria-label="Recommended pictures" class="pb-4">
          <h2 class="mx-auto pb-2 text-muted-foreground text-sm" style={{ width: `${layout().width}px` }}>
            Recommended
          </h2>
          <div
            class="relative mx-auto"
            style={{ width: `${layout().width}px`, height: `${layout().height}px` }}
          >
            <For each={tiles()}>
              {(position) => (
                <Show when={byId().get(position.key)}>
                  {(item) => <OrvelMediaTile item={item()} position={position} among={items} />}
                </Show>
              )}
            </For>
          </div>
        </section>
      </Show>
    </>
  );
}
