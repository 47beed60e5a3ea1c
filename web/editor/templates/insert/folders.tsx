/*
 * Arranges the catalogue into folders, holds which one is open, and draws a folder's row. Folders
 * are built once when the module loads, but their entries are functions that read the catalogue at
 * each call, so lists and counts follow what arrives. The open folder is kept as an id in a signal
 * of the module; openFolder and parentFolder look it up in FOLDERS, at most one level deep.
 */
import {
  type CatalogueEntry,
  COLLECTIONS,
  catalogueEntry,
  favouriteTemplates,
  isOffered,
  templateShelves,
} from "@templates/catalogue";
import { isNewTemplate } from "@templates/catalogue/listing";
import { requestStill } from "@templates/catalogue/previews";
import { useNearViewport } from "@ui/controls";
import { Icon } from "@ui/icons";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { Still } from "../tile/still";

/** A list of templates that can be opened. */
export interface TemplateFolder {
  /**
   * Has to be unique across folders and their parts, as findFolder takes the first match.
   */
  id: string;
  name: string;
  /**
   * Call it where Solid tracks reads, so that the view follows the catalogue.
   */
  entries: () => readonly CatalogueEntry[];
  /** Says why there are none. */
  empty: string;
  /**
   * Gives the entry whose still stands in the row. A folder without this function gets the heart
   * icon instead.
   */
  poster?: () => CatalogueEntry | undefined;
  /** It shows these in place of its templates. */
  folders?: readonly TemplateFolder[];
  /**
   * Id of the folder above. It also marks a part, which the panel leaves out while it is empty.
   */
  parent?: string;
}

const FAVOURITES: TemplateFolder = {
  id: "favourites",
  name: "Favourites",
  // Keeps the order of the favourites. A key the catalogue has no entry for is skipped here but
  // stays a favourite.
  entries: () =>
    favouriteTemplates()
      .flatMap((key) => catalogueEntry(key) ?? [])
      .filter(isOffered),
  empty: "No favourites yet — hover a template and tap the heart.",
};

/** `entries` are those that there are now: more may arrive while the list shows. */
function folderOf(
  { id, name, parent, poster = "" }: { id: string; name: string; parent?: string; poster?: string },
  entries: () => readonly CatalogueEntry[],
): TemplateFolder {
  return {
    ...{ id, name, parent, empty: "Nothing in this folder yet." },
    entries: () => entries().filter(isOffered),
    // The named poster goes first, then the first entry there is. With neither the row's picture
    // stays blank.
    poster: () => catalogueEntry(poster) ?? entries()[0],
  };
}

const COLLECTED = COLLECTIONS.map((collection): TemplateFolder => {
  const shelves = () => templateShelves().filter((shelf) => shelf.collection === collection);
  // The id joins both names: part “b” of collection “a” becomes “a/b” with parent “a”. Without
  // parts this is undefined, and the folder shows its templates directly.
  const folders = collection.parts?.map(({ name }) =>
    folderOf({ id: `${collection.id}/${name}`, name, parent: collection.id }, () =>
      shelves().flatMap((shelf) => (shelf.name === name ? shelf.templates : [])),
    ),
  );
  // Takes in every shelf of the collection, also one whose name matches no part.
  const all = () => shelves().flatMap(({ templates }) => templates);
  return { ...folderOf(collection, all), folders };
});

/**
 * The filter runs once, on what the catalogue holds at load. Favourites stand outside it and show
 * even when empty.
 */
export const FOLDERS: readonly TemplateFolder[] = [
  FAVOURITES,
  ...COLLECTED.filter((folder) => folder.entries().length),
];

/**
 * Lives outside the components, so the same folder is open when the panel is built again. Null
 * stands for the list of all folders.
 */
const [openFolderId, setOpenFolderId] = createSignal<string | null>(null);

export { setOpenFolderId };

/**
 * An id that is null, undefined or unknown gives null, which the panel shows as the top list.
 */
const findFolder = (id: string | null | undefined): TemplateFolder | null =>
  FOLDERS.flatMap((folder) => [folder, ...(folder.folders ?? [])]).find((folder) => folder.id === id) ?? null;

export const openFolder = () => findFolder(openFolderId());
/** The folder that an open one stands in. */
export const parentFolder = () => findFolder(openFolder()?.parent);

export function TemplateFolderRow(props: { folder: TemplateFolder; onOpen: () => void }) {
  const { ref, isNear } = useNearViewport();
  const [still, setStill] = createSignal<string>();
  /** Favourites are no place to look for them. */
  const fresh = () =>
    props.folder === FAVOURITES ? 0 : props.folder.entries().filter(({ key }) => isNewTemplate(key)).length;
  // Reading the poster here makes the effect run again if another entry takes its place, but a
  // still that has been received is kept.
  createEffect(() => {
    const poster = props.folder.poster?.();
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
          <Show when={still()}>{(url) => <Still url={url()} class="size-full" />}</Show>
        </Show>
      </span>
      <span class="min-w-0 flex-1 truncate">{props.folder.name}</span>
      <Show when={fresh()}>
        <span class="shrink-0 rounded-xs bg-secondary px-1.5 text-2xs text-secondary-foreground leading-4">
          {fresh()} New
        </span>
      </Show>
      <span class="font-figures text-muted-foreground">{props.folder.entries().length}</span>
      <Icon name="chevron-right" class="-mr-1 text-muted-foreground" />
    </button>
  );
}
