/*
 * Draws the panel for searching by a picture, and the button beside an open picture that looks for
 * similar ones. The state lives in the ImageSearch object: the components read its accessors and
 * call its methods, and a changed session redraws the panel. Found cards carry the id of their
 * entry, and useImageSearch replays an entry when the place's state names one after a change of
 * address. The mode of comparison is read from the address whenever a search starts.
 */
import { IMAGE_SEARCH_ENTRY_ENABLED } from "@ground/settings/build";
import { Icon } from "@ui/icons";
import { Button, cn, Skeleton, Spinner } from "@ui/kit";
import { createEffect, createSignal, For, type JSX, on, Show } from "solid-js";
import type { MediaItem, SimilarMode } from "../client";
import { sharedInOrvel, useOrvel } from "../root/context";
import { headingClass } from "./filter-panel";
import { createImageSearch, IMAGE_SEARCH_TYPES, type ImageSearch } from "./image-search";
import { SearchMediaCard } from "./panel";

/**
 * Width divided by height of each placeholder: 0.74 stands upright, 1.35 lies flat. The mix gives
 * the columns uneven edges, as real pictures do.
 */
const SKELETONS = [0.82, 1, 0.74, 1.28, 0.88, 1.12, 0.78, 1.35];

/**
 * The viewer's id goes in as a function, so the search can read the current one each time.
 */
export const useImageSearch = sharedInOrvel(({ client, viewer, place }) => {
  const search = createImageSearch(client, () => viewer().id);
  // Whoever comes back from a picture that a search has found sees the others again.
  createEffect(
    on(place.url, () => {
      // Only place.url is followed, as on() runs its body untracked; a change of the state alone
      // replays nothing. A string is taken for the id of an entry, and replay does nothing when
      // the history no longer has it.
      const { uploadPanel } = place.state();
      // Another address closes all panels first.
      if (typeof uploadPanel === "string") queueMicrotask(() => search.replay(uploadPanel));
    }),
  );
  return search;
});

/** How the page's address wants pictures to be compared. */
function similarModeOf(url: URL): SimilarMode | undefined {
  // Other values, and an address without the parameter, give undefined, so that no mode is asked
  // for.
  const mode = url.searchParams.get("similar");
  return mode === "image" || mode === "text" || mode === "blend" ? mode : undefined;
}

/** Takes a picture of the person's own. */
function DropZone(props: { isSmall: boolean; search: ImageSearch }) {
  const { place } = useOrvel();
  const [isOver, setOver] = createSignal(false);
  let input!: HTMLInputElement;
  // Used to pick among dropped files. The accept attribute only guides the file dialog, so run
  // checks the type again.
  const isWanted = ({ type }: File) => (IMAGE_SEARCH_TYPES as readonly string[]).includes(type);
  // The address is read at the moment of the call, so the latest mode counts. An undefined file,
  // as from a drop without pictures, is ignored by search.run.
  const run = (file: File | undefined) => void props.search.run(file, similarModeOf(place.url()));
  const over = (event: DragEvent) => {
    // An element takes drops only if dragover is cancelled; otherwise the browser would handle the
    // file itself, for instance by opening it.
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer!.dropEffect = "copy";
    setOver(true);
  };
  return (
    <>
      <input
        ref={input}
        type="file"
        hidden
        accept={IMAGE_SEARCH_TYPES.join()}
        onChange={() => {
          // The File is taken out before the field is emptied, and stays usable afterwards.
          run(input.files?.[0]);
          // The same file can be chosen again.
          input.value = "";
        }}
      />
      <button
        type="button"
        disabled={props.search.pending()}
        class={cn(
          "flex w-full items-center gap-2 rounded-lg border border-border-input border-dashed text-left text-sm hover:bg-accent",
          props.isSmall ? "p-2" : "flex-col p-8 text-center",
          isOver() && "bg-accent",
        )}
        onDragEnter={over}
        onDragOver={over}
        onDragLeave={(event) => {
          event.preventDefault();
          // The event also fires when the pointer moves onto the icon or the text inside the
          // button. Only leaving the button ends the highlight; outside the window relatedTarget
          // is null, which counts as leaving.
          if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
        }}
        onDrop={(event) => {
          // Without this the browser would open the dropped file in place of the page.
          event.preventDefault();
          event.stopPropagation();
          setOver(false);
          // The first file of a known type is used and the others are passed over. A PDF and a PNG
          // together search by the PNG; a PDF alone does nothing and shows no message. The list is
          // spread because a FileList has no find.
          run([...(event.dataTransfer?.files ?? [])].find(isWanted));
        }}
        onClick={() => input.click()}
      >
        <Show when={props.search.pending()} fallback={<Icon name="image" />}>
          <Spinner />
        </Show>
        <span>
          <b class="block font-medium">
            {props.search.pending()
              ? props.isSmall
                ? "Searching"
                : "Searching image"
              : props.isSmall
                ? "Replace image"
                : "Drop image"}
          </b>
          <span class="text-muted-foreground text-xs">
            {props.isSmall ? "Drop or choose" : "JPG, PNG, WebP, AVIF, or GIF"}
          </span>
        </span>
      </button>
    </>
  );
}

/** In the panel below the field: a picture to search by, and what looks like it. */
export function ImageSearchMode(props: { search: ImageSearch; onClose(): void }) {
  const { place } = useOrvel();
  // Taking it out of the props once is enough while the same object is passed: what changes are
  // the values behind its accessors.
  const { search } = props;
  // The children are read from the section object where they are placed, because Solid hands them
  // over as getters.
  const Section = (section: { title: string; children: JSX.Element }) => (
    <section>
      <h2 class={headingClass}>{section.title}</h2>
      {section.children}
    </section>
  );
  // Stands alone before there is a session and in the left column afterwards. It is built anew on
  // each such change, so nothing that must last may be kept in it or in its drop zone. An error of
  // the search goes before one of the storage, and the button to try again shows only while a file
  // is still held.
  const Rest = () => (
    <>
      <DropZone isSmall={!!search.session()} search={search} />
      <Show when={search.error() || search.storageError()}>
        {(text) => (
          <p role="alert" class="flex items-center justify-between gap-2 text-sm">
            {text()}
            <Show when={search.canRetry()}>
              <Button variant="secondary" onClick={() => search.retry(similarModeOf(place.url()))}>
                Try again
              </Button>
            </Show>
          </p>
        )}
      </Show>
      <Show when={search.history().length > 0}>
        <Section title="Used images">
          <div class="grid grid-cols-4 gap-1">
            <For each={search.history()}>
              {(entry) => (
                <div class="group relative">
                  <button
                    type="button"
                    title={entry.name}
                    class="block w-full"
                    onClick={() => search.replay(entry.id)}
                  >
                    <img
                      src={entry.previewUrl}
                      alt={entry.name}
                      class="aspect-square w-full rounded-md object-cover"
                    />
                  </button>
                  <button
                    type="button"
                    aria-label="Remove image search"
                    class="absolute top-0.5 right-0.5 rounded-sm bg-black/70 text-white opacity-0 focus-visible:opacity-100 group-hover:opacity-100 [@media(hover:none)]:opacity-100"
                    onClick={() => search.remove(entry.id)}
                  >
                    <Icon name="close-remove-small" />
                  </button>
                </div>
              )}
            </For>
          </div>
        </Section>
      </Show>
    </>
  );
  // Show gives its child an accessor and keeps the elements as long as there is a session, so an
  // entry that goes from pending to found is updated in place. With no items there are two cases:
  // skeletons while the search is pending, and the hint about a clearer crop once it is over.
  return (
    <section aria-busy={search.pending()} class={cn("grid gap-4", search.session() && "grid-cols-[1fr_2fr]")}>
      <Show when={search.session()} fallback={<Rest />}>
        {(entry) => (
          <>
            <div class="grid min-w-0 content-start gap-4">
              <Section title="Image">
                <img src={entry().previewUrl} alt="" class="mb-1 w-full rounded-md" />
                <p class="truncate font-medium text-sm">{entry().name}</p>
                <p class="text-muted-foreground text-xs">
                  {search.pending() ? "Finding similar images" : `${entry().resultCount} matches`}
                </p>
              </Section>
              <Rest />
            </div>
            <Section title="Similar images">
              <Show
                when={entry().items.length > 0 || search.pending()}
                fallback={<p class="text-muted-foreground text-sm">Try a clearer crop or another image.</p>}
              >
                <div class="columns-3 gap-1">
                  <For
                    each={entry().items}
                    fallback={
                      <For each={SKELETONS}>
                        {(shape) => <Skeleton class="mb-1" style={{ "aspect-ratio": shape }} />}
                      </For>
                    }
                  >
                    {(item) => (
                      <SearchMediaCard
                        item={item}
                        foundBy={entry().id}
                        class="mb-1 block"
                        onOpen={props.onClose}
                      />
                    )}
                  </For>
                </div>
              </Show>
            </Section>
          </>
        )}
      </Show>
    </section>
  );
}

/** Beside an open picture. The panel that it opens hangs from the top bar, which a phone doesn't have. */
export function SimilarImagesButton(props: { item: MediaItem }) {
  const { geometry, place } = useOrvel();
  const search = useImageSearch();
  // Both the build's switch and an image are needed; similar would turn a video away without a
  // word. What layerSource gives becomes the preview of the new entry, so the panel can show the
  // picture before anything is found.
  return (
    <Show when={IMAGE_SEARCH_ENTRY_ENABLED && props.item.mediaType === "image"}>
      <Button
        variant="ghost"
        class="text-sm max-[821px]:hidden"
        onClick={() =>
          void search.similar(props.item, geometry.layerSource(props.item), similarModeOf(place.url()))
        }
      >
        Search similar images
      </Button>
    </Show>
  );
}
