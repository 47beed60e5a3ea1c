/*
 * Shows one picture over the stock page, with menus to add, save and download it and a grid of
 * similar ones below. The component can be given another picture while it is open, so an effect
 * and not the mounting resets its state. That effect drops what belonged to the last picture, asks
 * for the larger copy and the similar pictures, and ignores answers that come too late. On
 * closing, the focus goes back to where it was before.
 */
import { formatDimensions } from "@ground/basics";
import { apiStockSource, type StockImage } from "@library/stock";
import { TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, on, onCleanup, onMount, Show } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { type StockImageActions, StockImageGrid, StockThumb } from "./grid";
import { StockAddToProjectMenu, StockDownloadMenu, StockSaveMenu } from "./menus";

const SIMILAR_IMAGES = 12;

/** One picture over the page, with what can be done with it and others that are like it. */
export function StockImageDetail(
  props: StockImageActions & {
    image: StockImage;
    loadSimilar(id: string): Promise<StockImage[]>;
    onIntent(image: StockImage): void;
    onSelect(image: StockImage): void;
    onClose(): void;
  },
) {
  const [medium, setMedium] = createSignal<string | null>(null);
  // Null while the answer is awaited, when twelve placeholders stand in the grid. An empty list,
  // also set after a failure, hides the whole section.
  const [similar, setSimilar] = createSignal<StockImage[] | null>(null);
  let content!: HTMLElement;
  let back!: HTMLButtonElement;

  createEffect(
    on(
      () => props.image.id,
      (id) => {
        setMedium(null);
        setSimilar(null);
        // The section would otherwise keep its scroll position, and a similar picture chosen far
        // below would open out of sight.
        content.scrollTo(0, 0);
        let isShown = true;
        // Runs before the effect's next run and when the picture closes. If picture 1 answers
        // after 2 was chosen, its own flag is already false and the answer goes nowhere.
        onCleanup(() => {
          isShown = false;
        });
        void apiStockSource.getMediumUrl(id).then((address) => isShown && setMedium(address));
        props.loadSimilar(id).then(
          (found) => isShown && setSimilar(found),
          () => isShown && setSimilar([]),
        );
      },
    ),
  );

  onMount(() => {
    // Read before the focus moves to the back button, as this is where it returns.
    const before = document.activeElement;
    back.focus({ preventScroll: true });
    const leave = (event: KeyboardEvent) => {
      // Whatever has used the key and marked it as prevented keeps the picture open.
      if (event.key === "Escape" && !event.defaultPrevented) props.onClose();
    };
    addEventListener("keydown", leave);
    onCleanup(() => {
      removeEventListener("keydown", leave);
      // Whoever closed it from beside it, by another filter for example, goes on there.
      const isHere = document.activeElement === document.body || content.contains(document.activeElement);
      // The body counts as here because it becomes the active element when the focused one is
      // removed. Focus that has moved to something beside the picture stays there.
      if (isHere && before instanceof HTMLElement) before.focus({ preventScroll: true });
    });
  });

  return (
    <section
      ref={content}
      aria-label={props.image.title}
      class="absolute inset-0 z-10 overflow-y-auto bg-background"
    >
      <header class="sticky top-0 z-10 flex h-12 items-center gap-1 bg-background px-2">
        <TooltipIconButton ref={back} icon="chevron-left" label="Back" onClick={() => props.onClose()} />
        <span class="flex-1" />
        <Show when={!isPhoneBrowser()}>
          <StockAddToProjectMenu image={props.image} />
        </Show>
        <StockSaveMenu
          ghost
          image={props.image}
          saved={props.savedIds.has(props.image.id)}
          onChanged={props.onSaveChanged}
          onOpenChanged={props.onMenuOpenChanged}
        />
        <StockDownloadMenu ghost image={props.image} onOpenChanged={props.onMenuOpenChanged} />
      </header>
      <div class="px-4 pb-8">
        <div
          class="relative mx-auto max-h-[min(80vh,760px)] max-w-full overflow-hidden rounded-lg bg-muted max-md:max-h-none"
          style={{
            "aspect-ratio": `${props.image.width} / ${props.image.height}`,
            "background-color": props.image.dominantColors[0],
          }}
        >
          <StockThumb image={props.image} priority class="object-contain" />
          <Show when={medium()} keyed>
            {(address) => <StockMediumImage address={address} />}
          </Show>
        </div>
        <h2 class="mt-3 text-center text-muted-foreground text-sm">
          {props.image.title}
          <span class="ml-3 tabular-nums">{formatDimensions(props.image.width, props.image.height)}</span>
        </h2>
        <Show when={similar()?.length !== 0}>
          <h2 class="mt-8 mb-3 font-medium text-base">Similar images</h2>
          <StockImageGrid
            images={similar() ?? []}
            placeholders={similar() ? 0 : SIMILAR_IMAGES}
            savedIds={props.savedIds}
            onOpen={props.onSelect}
            onIntent={props.onIntent}
            onSaveChanged={props.onSaveChanged}
            onMenuOpenChanged={props.onMenuOpenChanged}
          />
        </Show>
      </div>
    </section>
  );
}

/** Lies over the small copy once it is there. */
function StockMediumImage(props: { address: string }) {
  // Starts false for each address, because the keyed Show above makes a new image for each one.
  // Until it turns true the small copy underneath stays visible.
  const [isLoaded, setLoaded] = createSignal(false);
  return (
    <img
      src={props.address}
      alt=""
      draggable={false}
      class="absolute inset-0 size-full object-contain transition-opacity duration-300 motion-reduce:transition-none"
      classList={{ "opacity-0": !isLoaded() }}
      onLoad={() => setLoaded(true)}
    />
  );
}
