/*
 * Shows the folders and files of the open place in one scrolling area and turns the mouse's input
 * there into selecting, opening, dragging and menus. The handlers sit on the scrolling element and
 * find the tile by its data attributes, then look up the entry in the library's contents. Clicks,
 * lasso and menu all write to the selection kept there, and a drag reads it to know what to carry.
 * Folders and files reach the wall as one list of ids, in which a prefix tells the folders apart.
 */
import { isMac } from "@document/commands";
import { ContextMenu, ContextMenuContent, ContextMenuTrigger, useMenuActionAfterClose } from "@ui/kit";
import { createEffect, createMemo, createSignal, Match, on, Show, Switch } from "solid-js";
import { offerLibraryFiles } from "../account";
import type { LibraryEntry } from "../assets/entries";
import { dragAssets, setMultiDragImage } from "../tiles/drag";
import { useLassoSelection } from "../tiles/lasso";
import { LassoOutline } from "../tiles/lasso-outline";
import { clickSelect, contextSelect, isToggleClick } from "../tiles/tile-selection";
import { NothingHere } from "./content-states";
import { useLibrary } from "./context";
import { LibraryFileMenu, LibraryFolderMenu } from "./menus";
import { FolderListRow, LibraryFileTile, LibraryFolderTile, LibraryListRow, ListHeader } from "./tiles";
import { LongWall } from "./wall";

/**
 * A lasso can't start on either sort of tile, yet it gathers only files, as its own selector
 * leaves folders out.
 */
const TILES = "[data-tile-id], [data-folder-id]";
/**
 * Put before a folder's id in the common list and cut off again before the id goes to a folder's
 * tile or row.
 */
const FOLDER = "folder:";

/** The files and folders of the chosen place, to select, to drag and to open. */
export function Files(props: {
  wallRef: (wall: { reveal: (id: string) => void }) => void;
  onActivate: (entry: LibraryEntry) => void;
  onDragActive: (isActive: boolean) => void;
}) {
  const library = useLibrary();
  const { contents, places, mode, focus } = library;
  const mac = isMac();
  // Set by the trigger's `ref` while rendering. Until then it is undefined, which is why the lasso
  // and the wall get a function instead of the element.
  let scroll!: HTMLElement;
  const [menuTarget, setMenuTarget] = createSignal<{ entry?: LibraryEntry; folderId?: string }>({});
  const later = useMenuActionAfterClose(focus);
  const { lasso, handleLassoDown } = useLassoSelection({
    scrollEl: () => scroll,
    tileSelector: "[data-tile-id]",
    idOf: (tile) => tile.dataset.tileId,
    armExclude: `${TILES}, input, button`,
    visibleOrder: contents.order,
    selection: contents.selection,
    setSelection: contents.setSelection,
    darwin: mac,
    onDone: focus,
  });
  // Null when the event began beside the files, for instance on a folder or on empty ground.
  const tileAt = (event: Event) => (event.target as Element).closest<HTMLElement>("[data-tile-id]");
  const entryAt = (event: Event) => contents.entryOf(tileAt(event)?.dataset.tileId ?? "");

  // Decides what the menu is about before it opens: the file under the pointer, the folder there,
  // or, by key, the file reached last.
  const chooseMenu = (event: MouseEvent) => {
    const folderId = (event.target as Element).closest<HTMLElement>("[data-folder-id]")?.dataset.folderId;
    const { focus: reached } = contents.selection();
    // The menu's key stands for the file that the keyboard has reached.
    const isByKey = event.button !== 2 && !folderId;
    const entry = entryAt(event) ?? (isByKey && reached !== null ? contents.entryOf(reached) : undefined);
    const hasMenu = entry || (folderId && library.folders.hasMenu(places.home()!));
    // This listener runs in the capture phase, so stopping the event here keeps it from the
    // elements inside and from listeners that wait for it to bubble.
    if (!hasMenu) return event.stopPropagation();
    // The selection is settled before the target is set, so the menu is drawn with the selection
    // it belongs to.
    if (entry) contents.setSelection(contextSelect(contents.selection(), entry.id));
    setMenuTarget({ entry, folderId });
  };
  const startDrag = (event: DragEvent) => {
    const entry = entryAt(event);
    // Only the dialog lets files be dragged out; a page and a file pick ignore the gesture.
    if (!entry || mode !== "modal") return;
    // With three files selected, dragging one of them carries all three; dragging a fourth carries
    // just that one and leaves the selection as it is.
    const carried = contents.actedOn(entry);
    // Rows are offered under the entry's id. An entry without an asset is dragged under that same
    // id, so the two can be matched.
    offerLibraryFiles(carried.flatMap(({ id, row }) => (row ? [[id, row] as const] : [])));
    dragAssets(
      event,
      carried.map(({ assetId, id }) => assetId ?? id),
    );
    // The tile exists, since the entry was found through it.
    setMultiDragImage(event, carried.length, tileAt(event)!);
    props.onDragActive(true);
  };

  // Another list begins at its top.
  createEffect(on(contents.listKey, () => scroll.scrollTo(0, 0), { defer: true }));

  const columns = () => (contents.viewMode() === "list" ? 1 : mode === "page" ? 7 : 5);
  // Folders are all in the page at once, and only files come in steps: 10 folders and 200 files
  // begin as 70 ids, 10 and the first 60.
  const ids = createMemo(() => [
    ...contents.folders().map(({ id }) => FOLDER + id),
    ...contents.mountedOrder(),
  ]);
  // Counts what is left after searching and filtering, so a search without results counts as
  // empty, too.
  const isEmpty = () => contents.folders().length + contents.files().length === 0;
  // The branches below rely on their order: both folder cases come before the file cases, and the
  // last one takes whatever remains.
  const isFolder = (id: string) => id.startsWith(FOLDER);

  return (
    <ContextMenu>
      <ContextMenuTrigger
        ref={(element: HTMLElement) => {
          // The listener is added by hand because it has to run in the capture phase, ahead of
          // listeners that open something as the event bubbles.
          scroll = element;
          element.addEventListener("contextmenu", chooseMenu, { capture: true });
        }}
        class="relative min-h-0 flex-1 overflow-y-auto overflow-x-hidden border-transparent border-t px-4 pt-1"
        onMouseDown={handleLassoDown}
        onClick={(event: MouseEvent) => {
          // A click beside the files changes nothing here. After one on a file, the focus returns
          // to the section, so that the keyboard goes on from there.
          const entry = entryAt(event);
          if (!entry) return;
          const keys = { range: event.shiftKey, toggle: isToggleClick(event, mac) };
          contents.setSelection(clickSelect(contents.selection(), contents.order(), entry.id, keys));
          focus();
        }}
        onDblClick={(event: MouseEvent) => {
          // The browser sends two clicks before this event, so the selection has already been
          // through `clickSelect` twice.
          const entry = entryAt(event);
          if (entry) props.onActivate(entry);
        }}
        onDragStart={startDrag}
        onDragEnd={() => props.onDragActive(false)}
      >
        <Show when={contents.viewMode() === "list" && !isEmpty()}>
          <ListHeader last="Added" />
        </Show>
        <Show when={!isEmpty()} fallback={<NothingHere />}>
          <LongWall
            ids={ids()}
            columns={columns()}
            scroll={() => scroll}
            hasMore={contents.hasMore()}
            mountMore={contents.mountMore}
            ref={props.wallRef}
          >
            {(id) => (
              <Switch>
                <Match when={isFolder(id) && contents.viewMode() === "list"}>
                  <FolderListRow id={id.slice(FOLDER.length)} />
                </Match>
                <Match when={isFolder(id)}>
                  <LibraryFolderTile id={id.slice(FOLDER.length)} />
                </Match>
                <Match when={contents.viewMode() === "list"}>
                  <LibraryListRow id={id} />
                </Match>
                <Match when={true}>
                  <LibraryFileTile id={id} />
                </Match>
              </Switch>
            )}
          </LongWall>
        </Show>
        <Show when={lasso()}>{(box) => <LassoOutline box={box()} />}</Show>
      </ContextMenuTrigger>
      <ContextMenuContent class="min-w-50 max-w-70" onCloseAutoFocus={later.onCloseAutoFocus}>
        <Show when={menuTarget().entry} keyed>
          {(entry) => <LibraryFileMenu entry={entry} later={later.arm} />}
        </Show>
        <Show when={menuTarget().folderId} keyed>
          {(id) => <LibraryFolderMenu id={id} home={places.home()!} where="view" later={later.arm} />}
        </Show>
      </ContextMenuContent>
    </ContextMenu>
  );
}
