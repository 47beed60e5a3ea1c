import {
  type CatalogueEntry,
  COLLECTIONS,
  catalogueEntry,
  entriesOf,
  favouriteTemplates,
} from "@templates/catalogue";
import { useNearViewport } from "@ui/controls";
import { Icon } from "@ui/icons";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { requestStill } from "./previews";

/** A list of templates that can be opened. */
export interface TemplateFolder {
  id: string;
  name: string;
  entries: () => readonly CatalogueEntry[];
  /** Says why there are none. */
  empty: string;
  poster?: CatalogueEntry;
}

const FAVOURITES: TemplateFolder = {
  id: "favourites",
  name: "Favourites",
  entries: () => favouriteTemplates().flatMap((key) => catalogueEntry(key) ?? []),
  empty: "No favourites yet — hover a template and tap the heart.",
};

export const FOLDERS: readonly TemplateFolder[] = [
  FAVOURITES,
  ...COLLECTIONS.map((collection) => {
    const entries = entriesOf(collection);
    return {
      id: collection.id,
      name: collection.name,
      entries: () => entries,
      empty: "Nothing in this folder yet.",
      poster: catalogueEntry(collection.poster) ?? entries[0],
    };
  }).filter(({ poster }) => poster),
];

export const [openFolderId, setOpenFolderId] = createSignal<string | null>(null);
export const openFolder = () => FOLDERS.find(({ id }) => id === openFolderId()) ?? null;

export function FolderRow(props: { folder: TemplateFolder; onOpen: () => void }) {
  const { ref, isNear } = useNearViewport();
  const [still, setStill] = createSignal<string>();
  createEffect(() => {
    const { poster } = props.folder;
    if (poster && isNear() && !still()) onCleanup(requestStill(poster, setStill));
  });
  return (
    <button
      ref={ref}
      type="button"
      class="flex h-14 items-center gap-3 rounded-md px-3 text-left hover:bg-accent focus-visible:-outline-offset-1"
      onClick={() => props.onOpen()}
    >
      <span class="grid h-12 w-9 shrink-0 place-items-center overflow-hidden rounded-sm bg-canvas text-muted-foreground">
        <Show when={props.folder.poster} fallback={<Icon name="favorite" />}>
          <Show when={still()}>{(url) => <img src={url()} alt="" class="size-full" />}</Show>
        </Show>
      </span>
      <span class="min-w-0 flex-1 truncate">{props.folder.name}</span>
      <span class="font-figures text-muted-foreground">{props.folder.entries().length}</span>
      <Icon name="chevron-right" class="-mr-1 text-muted-foreground" />
    </button>
  );
}
