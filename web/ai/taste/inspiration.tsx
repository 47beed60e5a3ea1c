/*
 * Shows the references that weren't rejected as a wall to browse, with tags, search and a large
 * view. The list narrows in steps: all items, those that fit tag and words, and the selected ones
 * among them. The selection is shared state from the items module, while tag, words and the item
 * shown large belong to this tab. Opening or stepping in the large view also moves the selection,
 * so the wall stands at the last picture seen when the view closes.
 */
import type { TasteFacet, TasteItem } from "@contracts/taste";
import { keysLabel } from "@document/commands";
import { keyOf } from "@document/commands/keys";
import { SearchField } from "@ui/controls";
import {
  Button,
  Dialog,
  DialogContent,
  DialogTitle,
  EmptyState,
  focusPanel,
  Shortcut,
  TooltipIconButton,
} from "@ui/kit";
import { createMemo, createSignal, For, Show } from "solid-js";
import { labelOfSlug, matchesWords, slugsOf } from "./facets";
import { copyWithToast, downloadReferences, preloadReference, referenceFileName } from "./files";
import { countReferences, hasTag, selectReferences, tasteItems, tasteSelection } from "./items";
import { Chip, factsOf } from "./references";
import { arrowSteps, ReferenceWall } from "./wall";

/**
 * The wall and the arithmetic of the arrow keys must use the same shape, or the keys in the large
 * view would lead to other pictures than on the wall.
 */
const SHAPE = { columnWidth: 240, gap: 8 };

/** Everything that wasn't rejected, to look at. */
export function InspirationTab() {
  // One tag at a time; null stands for everything.
  const [tag, setTag] = createSignal<{ facet: TasteFacet; slug: string } | null>(null);
  const [query, setQuery] = createSignal("");
  /** The one that is shown large. */
  const [looked, setLooked] = createSignal<string | null>(null);
  // Its width is measured at the moment of a step, so the arrows fit the wall after the window was
  // resized.
  let place!: HTMLDivElement;
  const all = createMemo(() => tasteItems().filter(({ status }) => status !== "rejected"));
  // Tag and words must both fit. An empty query lets everything through, because every text
  // includes the empty word.
  const shown = createMemo(() => {
    const wanted = tag();
    return all().filter(
      (item) => (!wanted || hasTag(item, wanted.facet, wanted.slug)) && matchesWords(item, query().trim()),
    );
  });
  // Selected items that the filter hides don't count here, so the bar neither copies nor downloads
  // what can't be seen.
  const selected = () => shown().filter(({ id }) => tasteSelection().ids.has(id));
  const chips = () =>
    (["discipline", "attribute"] as const).flatMap((facet) =>
      slugsOf(facet)
        .filter((slug) => all().some((item) => hasTag(item, facet, slug)))
        .map((slug) => ({ facet, slug })),
    );

  // Shows an item large, makes it the only selected one and preloads those around it. Opening and
  // stepping both come through here, so the three stay together. Without an id nothing happens,
  // which covers an empty list.
  function look(id: string | undefined): void {
    if (!id) return;
    setLooked(id);
    selectReferences({ ids: new Set([id]), anchor: id, focus: id });
    const at = shown().findIndex((item) => item.id === id);
    // How far the right arrow moves within the list, used below to reach the neighbours at the
    // sides.
    const column = arrowSteps(shown().length, place.clientWidth, SHAPE).ArrowRight!;
    // Loads the nearest first: next and previous, then two away, then those at the sides. Places
    // outside the list give undefined and are passed over.
    for (const step of [1, -1, 2, -2, column, -column]) {
      const near = shown()[at + step];
      if (near) preloadReference(near);
    }
  }
  // A set keeps the order in which its ids were added, so this takes the last one added, or the
  // first picture shown when nothing is selected.
  const openLook = () => look([...tasteSelection().ids].at(-1) ?? shown()[0]?.id);
  const step = (by: number) => {
    const at = shown().findIndex(({ id }) => id === looked());
    // Stops at the ends instead of going round: with 5 pictures, a step of 1 from index 4 stays at
    // 4, and a step of -3 from index 1 goes to 0.
    look(shown()[Math.min(shown().length - 1, Math.max(0, at + by))]?.id);
  };

  return (
    <div ref={place} class="relative flex h-full flex-col">
      <div class="flex items-start gap-4 px-4 pt-3">
        <div class="flex flex-1 flex-wrap gap-1">
          <Chip label="Everything" pressed={!tag()} onClick={() => setTag(null)} />
          <For each={chips()}>
            {({ facet, slug }) => (
              <Chip
                label={labelOfSlug(slug)}
                pressed={tag()?.facet === facet && tag()?.slug === slug}
                onClick={() => setTag({ facet, slug })}
              />
            )}
          </For>
        </div>
        <SearchField class="w-52" value={query()} onValue={setQuery} placeholder="Search inspiration" />
      </div>
      <Show
        when={shown().length}
        fallback={
          <EmptyState page class="flex-1" icon="image" title="Nothing matches.">
            {all().length ? "Try other words, or Everything." : "Add references on the References tab."}
          </EmptyState>
        }
      >
        <ReferenceWall
          items={shown()}
          shape={SHAPE}
          covered={looked() !== null}
          onOpen={openLook}
          onKey={(key) => {
            // The answer tells the wall whether the key was used. Copying without a selection
            // counts as unused.
            if (key === " ") openLook();
            else if (key === "Mod+c" && selected()[0]) void copyWithToast(selected()[0]!);
            else return false;
            return true;
          }}
        />
      </Show>
      <Show when={selected().length > 0 && !looked()}>
        <SelectionBar items={selected()} onLook={openLook} />
      </Show>
      <Show when={shown().find(({ id }) => id === looked())}>
        {(item) => (
          <QuickLook
            item={item()}
            onKey={(key) => {
              // Keys that aren't in the table give undefined and are left to the dialog.
              const by = arrowSteps(shown().length, place.clientWidth, SHAPE)[key];
              if (by !== undefined) step(by);
              return by !== undefined;
            }}
            onStep={step}
            onClose={() => setLooked(null)}
          />
        )}
      </Show>
    </div>
  );
}

function SelectionBar(props: { items: readonly TasteItem[]; onLook: () => void }) {
  // The clipboard takes a single reference, so copying is off for several, while downloading takes
  // them all.
  const isMany = () => props.items.length > 1;
  return (
    <div
      role="toolbar"
      aria-label="Selection"
      class="absolute bottom-4 left-1/2 z-10 flex -translate-x-1/2 items-center gap-1 rounded-xl border border-border bg-background p-1.5 pl-3 shadow-panel"
    >
      <span class="pr-2">{props.items.length} selected</span>
      <Button variant="ghost" class="gap-2" onClick={() => props.onLook()}>
        Quick Look <Shortcut>Space</Shortcut>
      </Button>
      <Button
        variant="ghost"
        class="gap-2"
        disabled={isMany()}
        title={isMany() ? "Copy one at a time" : undefined}
        onClick={() => void copyWithToast(props.items[0]!)}
      >
        Copy <Shortcut>{keysLabel("mod+c")}</Shortcut>
      </Button>
      <Button
        variant="ghost"
        aria-label={`Download ${countReferences(props.items.length)}`}
        onClick={() => void downloadReferences(props.items)}
      >
        Download
      </Button>
      <TooltipIconButton
        icon="close-remove"
        label="Clear selection"
        onClick={() => selectReferences({ ids: new Set(), anchor: null, focus: null })}
      />
    </div>
  );
}

/** One reference, large. */
function QuickLook(props: {
  item: TasteItem;
  /**
   * True when the key was used.
   */
  onKey: (key: string) => boolean;
  onStep: (by: 1 | -1) => void;
  onClose: () => void;
}) {
  // Space closes the view just as it opened it. Copying is handled here because the wall's keys
  // concern the selection, and this view its own item. The rest is offered to the tab, and what
  // that doesn't use passes on untouched.
  const press = (event: KeyboardEvent) => {
    if (event.key === " ") props.onClose();
    else if ((event.metaKey || event.ctrlKey) && keyOf(event) === "c") void copyWithToast(props.item);
    else if (!props.onKey(event.key)) return;
    // Reached only by keys that were used: the browser does nothing more with them, and handlers
    // further out don't see them.
    event.preventDefault();
    event.stopPropagation();
  };
  // Open for as long as it exists. Closing it only tells the tab, which then takes the whole view
  // away.
  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        showCloseButton={false}
        class="h-[min(90vh,900px)] w-[min(94vw,1200px)] max-w-none gap-0 overflow-hidden p-0"
        // On a button its tooltip would take the first Escape.
        onOpenAutoFocus={focusPanel}
        onKeyDown={press}
      >
        <div class="flex min-h-0 flex-1 items-center justify-center bg-canvas p-4">
          <Show
            when={props.item.kind === "video"}
            fallback={<img src={props.item.url} alt={props.item.why} class="size-full object-contain" />}
          >
            <video
              src={props.item.url}
              poster={props.item.thumb_url}
              autoplay
              muted
              loop
              playsinline
              class="size-full"
            />
          </Show>
        </div>
        <footer class="flex h-12 shrink-0 items-center gap-1 border-t pr-2 pl-4">
          <DialogTitle class="truncate">{referenceFileName(props.item)}</DialogTitle>
          <span class="flex-1 truncate pl-2 text-muted-foreground">{factsOf(props.item)}</span>
          <TooltipIconButton icon="chevron-left" label="Previous" onClick={() => props.onStep(-1)} />
          <TooltipIconButton icon="chevron-right" label="Next" onClick={() => props.onStep(1)} />
          <TooltipIconButton icon="copy" label="Copy" onClick={() => void copyWithToast(props.item)} />
          <TooltipIconButton
            icon="download"
            label="Download"
            onClick={() => void downloadReferences([props.item])}
          />
          <TooltipIconButton icon="close-remove" label="Close" onClick={() => props.onClose()} />
        </footer>
      </DialogContent>
    </Dialog>
  );
}
