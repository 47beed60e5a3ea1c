import { Button } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, type JSX, onCleanup, onMount, Show } from "solid-js";
import type { FeedEntry } from "./format";
import type { Nearness } from "./nearness";
import type { FeedPageRecord } from "./pages";

const FOCUSABLE = [
  "a[href]",
  ...["button", "input", "select", "textarea"].map((name) => `${name}:not(:disabled)`),
  "[tabindex]",
]
  .map((selector) => `${selector}:not([tabindex="-1"])`)
  .join();

interface PageLayout {
  width: number;
  height: number;
  /** Laid out as on a phone. */
  narrow: boolean;
}
/** How pages stood last. */
const layouts = new WeakMap<FeedPageRecord, PageLayout>();

/** How a card differs on a phone: the picture reaches to its sides, and what stands around it is less high. */
export interface CardShape {
  /** Both sides together, in px. */
  sides: number;
  /** By the kind of the target, "media" or "board". */
  lower: Readonly<Record<string, number>>;
}

/** How high a page's cards would stand now. */
function estimateHeight(
  page: FeedPageRecord,
  { width, narrow }: Omit<PageLayout, "height">,
  { sides, lower }: CardShape,
): number {
  const { slots } = page;
  const known = layouts.get(page) ?? { width, height: 0, narrow };
  const turned = Number(narrow) - Number(known.narrow);
  const heights = slots.reduce((sum, { ratio }) => sum + 1 / ratio, 0);
  const less = slots.reduce((sum, { id }) => sum + lower[id.split(":")[0]!]!, 0);
  return Math.max(1, known.height + (width - known.width + sides * turned) * heights - turned * less);
}

/**
 * The cards of one page, or a box of their height while they aren't in memory. The keyboard finds a button there: it
 * brings the cards back and leads on to the one that would have come next.
 */
export function FeedPageBlock(props: {
  page: FeedPageRecord;
  entries: readonly FeedEntry[] | undefined;
  /** Why the cards can't be had. */
  error: string;
  retryLabel?: string;
  isNarrow: boolean;
  shape: CardShape;
  nearness: Nearness;
  /** Something that belongs to one of the cards is open elsewhere on the page. */
  isHeld: boolean;
  onNear(isNear: boolean): void;
  onFocused(isFocused: boolean): void;
  onRetry(): void;
  children(entry: () => FeedEntry, at: () => number): JSX.Element;
}) {
  const { page } = props;
  const isThere = createMemo(() => props.entries !== undefined);
  const [width, setWidth] = createSignal(0);
  const [hasFocus, setFocus] = createSignal(false);
  /** Where the keyboard goes on when the cards are back. */
  let edge: "first" | "last" | null = null;
  let block!: HTMLElement;

  const measure = () => {
    const { width, height } = block.getBoundingClientRect();
    // Nothing is laid out while another view covers the feed.
    if (width === 0) return;
    setWidth(width);
    if (isThere()) layouts.set(page, { width, height, narrow: props.isNarrow });
  };
  const look = () => queueMicrotask(() => setFocus(block.contains(document.activeElement)));
  onMount(() => {
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(block);
    props.nearness.watch(block, props.onNear);
    onCleanup(() => {
      sizes.disconnect();
      props.onNear(false);
      props.onFocused(false);
    });
  });
  createEffect(() => props.onFocused(hasFocus() || props.isHeld));
  createEffect(() => {
    if (!isThere()) return;
    const from = edge;
    edge = null;
    const { activeElement } = document;
    if (!from || (activeElement !== document.body && !block.contains(activeElement))) return;
    const all = [...block.querySelectorAll<HTMLElement>(FOCUSABLE)];
    (from === "last" ? all.at(-1) : all[0])?.focus();
  });

  const onButtonFocus = ({ relatedTarget }: FocusEvent) => {
    const isFromBelow =
      relatedTarget instanceof Node &&
      !!(block.compareDocumentPosition(relatedTarget) & Node.DOCUMENT_POSITION_FOLLOWING);
    edge = isFromBelow ? "last" : "first";
    props.onNear(true);
  };
  /** Whoever is faster than the cards would miss them all. */
  const wait = (event: KeyboardEvent) => {
    const isOnward = event.key === "Tab" && event.shiftKey === (edge === "last");
    if (isOnward && !props.error) event.preventDefault();
  };

  return (
    <section ref={block} data-feed-page={page.index} onFocusIn={look} onFocusOut={look}>
      <Show
        when={isThere()}
        fallback={
          <div
            style={{
              height: `${estimateHeight(page, { width: width(), narrow: props.isNarrow }, props.shape)}px`,
            }}
          >
            <div class="sticky top-1/2 grid justify-center gap-2 text-center text-muted-foreground">
              <Show when={props.error}>
                <p role="alert">{props.error}</p>
              </Show>
              <Button
                variant="ghost"
                aria-label="Load more feed items"
                onFocus={onButtonFocus}
                onBlur={({ relatedTarget }) => {
                  if (relatedTarget) edge = null;
                }}
                onKeyDown={wait}
                onClick={props.onRetry}
              >
                {props.error ? (props.retryLabel ?? "Try again") : "Loading"}
              </Button>
            </div>
          </div>
        }
      >
        <For each={page.slots}>
          {(_, at) => {
            // The page may have gone before its cards have.
            const entry = createMemo<FeedEntry>((before) => props.entries?.[at()] ?? before!);
            return props.children(entry, at);
          }}
        </For>
      </Show>
    </section>
  );
}
