/*
 * Splits a changing list of entries into pages and shows one of them as a grid, with a preview
 * that can step through the whole list. `createMediaPages` holds the page state, and `MediaPages`
 * and its buttons read it. A turn first waits a limited time for picture shapes and only then
 * changes the page, so that tiles can take their shape at once. Going back to the first page, or
 * disposing of the owner, cancels a turn that is under way.
 */
import type { LibraryFileRow } from "@document/store";
import { limitSignal } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Button, Spinner } from "@ui/kit";
import { type Accessor, createSignal, For, onCleanup, Show } from "solid-js";
import type { LibraryEntry } from "../assets/entries";
import { MediaPreviewLightbox, type PreviewItem, type PreviewStep } from "../preview";
import { probeImageSizes } from "./image-sizes";
import { SavedMediaTile } from "./saved-media-tile";

export type SavedEntry = LibraryEntry & { row: LibraryFileRow };

const PAGE_SIZE = 20;
/** A page whose pictures take longer is shown without their shapes. */
const SHAPES_WITHIN_MS = 3000;

const previewOf = ({ id, kind, name, row }: SavedEntry): PreviewItem => ({ id, kind, name, row });

/** Goes through files page by page. */
export function createMediaPages(entries: Accessor<readonly SavedEntry[]>) {
  const [page, setPage] = createSignal(0);
  const [requested, setRequested] = createSignal<number | null>(null);
  // Belongs to the latest turn. One exists from the start, so `toFirst` and the cleanup can abort
  // without asking whether there was a turn.
  let turning = new AbortController();
  onCleanup(() => turning.abort());

  // An empty list still has one page, which keeps `shown` from falling to -1. With 45 files there
  // are 3 pages, the last one with 5.
  const count = () => Math.max(1, Math.ceil(entries().length / PAGE_SIZE));
  // `page` may point past the end once the list shrinks. On page 2 of 45 files, a search that
  // leaves 12 gives a count of 1, so page 0 is shown.
  const shown = () => Math.min(page(), count() - 1);
  const at = (number: number) => entries().slice(number * PAGE_SIZE, (number + 1) * PAGE_SIZE);
  return {
    entries,
    count,
    /** The number of the page that is shown. */
    shown,
    /** That of the one which is to come. */
    requested,
    at,
    toFirst() {
      turning.abort();
      setRequested(null);
      setPage(0);
    },
    async turnTo(number: number) {
      // One turn at a time. The range isn't checked here: `PageButton` disables itself for numbers
      // outside it.
      if (requested() !== null || number === shown()) return;
      turning = new AbortController();
      // Kept by this call, since `turning` may already belong to a later turn when the wait is
      // over.
      const { signal } = turning;
      setRequested(number);
      await probeImageSizes(at(number), limitSignal(signal, SHAPES_WITHIN_MS)).catch(() => {});
      // Looks at the turn's own signal, not the limited one: a page that ran out of time is still
      // shown, while a cancelled turn changes nothing.
      if (signal.aborted) return;
      setPage(number);
      setRequested(null);
    },
  };
}
type Pages = ReturnType<typeof createMediaPages>;

/** The files of a page, each of which can be looked at, with the way to the other pages. */
export function MediaPages(props: { pages: Pages }) {
  const { entries, count, shown, at } = props.pages;
  const [preview, setPreview] = createSignal<{ id: string; tile: HTMLElement } | null>(null);
  let grid!: HTMLUListElement;
  // Counts through all entries, not just this page. It is -1 when nothing is open or the open file
  // has left the list, and then the lightbox goes away.
  const previewIndex = () => entries().findIndex(({ id }) => id === preview()?.id);
  function step({ sign, vertical }: PreviewStep) {
    // The computed value lists one width per column. With five columns, a vertical step from index
    // 7 leads to 12 or 2.
    const across = getComputedStyle(grid).gridTemplateColumns.split(" ").length;
    const next = entries()[previewIndex() + sign * (vertical ? across : 1)];
    // Past either end there is no entry and the preview stays. The tile remains the one that was
    // clicked, even when the step leaves its page.
    if (next) setPreview((open) => open && { ...open, id: next.id });
  }
  function closePreview() {
    // Read before the preview is cleared, so that focus can go back to the tile if it is still in
    // the document.
    const tile = preview()?.tile;
    setPreview(null);
    if (tile?.isConnected) queueMicrotask(() => tile.focus({ preventScroll: true }));
  }
  return (
    <>
      <ul
        ref={grid}
        aria-label="Media files"
        class="grid grid-cols-2 gap-x-4 gap-y-6 md:grid-cols-3 lg:grid-cols-5"
      >
        <For each={at(shown())}>
          {(entry) => (
            <li class="flex">
              <SavedMediaTile entry={entry} onOpen={(tile) => setPreview({ id: entry.id, tile })} />
            </li>
          )}
        </For>
      </ul>
      <div class="mt-6 flex h-7 items-center gap-2 text-muted-foreground">
        <span class="flex-1">
          {shown() * PAGE_SIZE + 1}–{Math.min(entries().length, (shown() + 1) * PAGE_SIZE)} of{" "}
          {entries().length} {entries().length === 1 ? "file" : "files"}
        </span>
        <Show when={count() > 1}>
          <PageButton label="Previous media" icon="chevron-left" to={shown() - 1} pages={props.pages} />
          <PageButton label="Next media" icon="chevron-right" to={shown() + 1} pages={props.pages} />
        </Show>
      </div>
      <Show when={previewIndex() >= 0 && entries()[previewIndex()]}>
        {(entry) => (
          <MediaPreviewLightbox
            tile={previewOf(entry())}
            index={previewIndex() + 1}
            count={entries().length}
            neighbours={[1, -1, 2].flatMap((away) => {
              // The next, the previous and the one after next, in this order; those beyond the
              // ends are left out.
              const near = entries()[previewIndex() + away];
              return near ? [previewOf(near)] : [];
            })}
            onClose={closePreview}
            onStep={step}
            action={null}
          />
        )}
      </Show>
    </>
  );
}

/**
 * While a turn is waiting both buttons are disabled, and only the one that leads to the requested
 * page shows the spinner.
 */
function PageButton(props: {
  label: string;
  icon: "chevron-left" | "chevron-right";
  to: number;
  pages: Pages;
}) {
  const { count, requested, turnTo } = props.pages;
  return (
    <Button
      variant="secondary"
      size="icon-square"
      aria-label={props.label}
      aria-busy={requested() === props.to}
      disabled={props.to < 0 || props.to >= count() || requested() !== null}
      onClick={() => void turnTo(props.to)}
    >
      <Show when={requested() === props.to} fallback={<Icon name={props.icon} />}>
        <Spinner />
      </Show>
    </Button>
  );
}
