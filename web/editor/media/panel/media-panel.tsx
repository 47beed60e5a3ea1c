import { commandKeys, keysLabel } from "@document/commands";
import { keyOf } from "@document/commands/keys";
import { arrival } from "@editor/arrival";
import { openFilePicker } from "@ground/desktop";
import { isTypingTarget } from "@ground/page";
import { isFeatureOff } from "@ground/settings";
import { LIBRARY_KIND_FILTERS } from "@library/assets";
import { RemoveFromProjectConfirmDialog } from "@library/assets/removal";
import { LassoOutline, useLassoSelection } from "@library/tiles";
import { importingCount } from "@picture/media/import";
import { SearchField, useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuTrigger,
  cn,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  EmptyState,
  isFocusHeld,
  MenuGroupLabel,
  Spinner,
  TooltipIconButton,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createEffect, createSignal, For, Match, on, onCleanup, onMount, Show, Switch } from "solid-js";
import { openPromptInput } from "../../generation/prompt-input";
import { SidePanelTabs } from "../../side-panel-tabs";
import { openMediaLibrary } from "../open-library";
import { MediaBreadcrumbs } from "./crumbs";
import { useFolderDrop } from "./folder-drop";
import { MediaItemMenu } from "./item-menu";
import { keyOfElement } from "./selection-keys";
import { MediaSpotlight } from "./spotlight";
import { createMediaPanelState, MediaPanelProvider, type MediaPanelState, useMediaPanel } from "./state";
import { MediaAssetTile, ProjectFolderTile } from "./tiles";
import { MediaTreeList } from "./tree-list";
import { MediaUsagePopover } from "./usage-popover";

/** The media files and folders of the open project. */
export function ProjectMediaPanel() {
  let root!: HTMLElement;
  let searchField: HTMLInputElement | undefined;
  const panel = createMediaPanelState(useEngine(), () => root);
  const hasContent = () => panel.items().length > 0 || panel.tree.all().length > 0;
  const isEmpty = () => panel.visibleOrder().length === 0;
  // What a search found lies in many folders: it is no place for media to go to.
  const { isOver, handlers } = useFolderDrop(panel, panel.tree.currentId, {
    media: () => !panel.searching(),
  });

  const chooseFiles = async () => panel.importFiles(await openFilePicker());
  onMount(() => {
    const listeners = new AbortController();
    const listen = (name: string, act: (event: Event) => void) =>
      window.addEventListener(name, act, { signal: listeners.signal });
    listen("engine:create-folder", panel.createFolder);
    listen("engine:import-assets", (event) => {
      // Whoever announces it then leaves the import to the panel, which knows the open folder.
      event.preventDefault();
      void chooseFiles();
    });
    listen("keydown", (event) => {
      const press = event as KeyboardEvent;
      const { metaKey, ctrlKey, shiftKey, altKey } = press;
      const isSearch = keyOf(press) === "k" && (panel.mac ? metaKey : ctrlKey) && !shiftKey && !altKey;
      if (!isSearch || !searchField?.isConnected || isFocusHeld()) return;
      event.preventDefault();
      searchField.select();
    });
    onCleanup(() => listeners.abort());
  });

  return (
    <MediaPanelProvider value={panel}>
      <section
        ref={root}
        aria-label="Project media"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys for all files and folders go through it
        tabIndex={0}
        class={cn(
          "-outline-offset-1 flex min-h-0 flex-1 flex-col",
          // What is selected shows already where the keyboard stands.
          panel.selection().ids.size > 0 && "outline-none",
        )}
        onKeyDown={(event) => handleMediaPanelKeys(panel, event)}
        {...handlers}
      >
        <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
          <div class="flex-1">
            <SidePanelTabs />
          </div>
          <Show when={hasContent()}>
            <ViewMenu />
          </Show>
          <AddMenu chooseFiles={() => void chooseFiles()} />
        </header>
        <Show when={hasContent()}>
          <div class="flex shrink-0 flex-col gap-1 px-3 pt-1 pb-2">
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the field in it takes the keys */}
            <div
              onKeyDown={(event) => {
                if (event.key !== "Escape") return;
                event.stopPropagation();
                panel.setQuery("");
                panel.focus();
              }}
            >
              <SearchField
                ref={(input) => (searchField = input)}
                value={panel.query()}
                onValue={panel.setQuery}
                placeholder="Search"
                label="Search media"
                shortcut={keysLabel("Mod+K")}
              />
            </div>
            <Show when={panel.filter() !== "ALL"}>
              <FilterChip />
            </Show>
            <Show
              when={panel.searching() || (panel.viewMode() === "grid" && panel.tree.currentId() !== null)}
            >
              <MediaBreadcrumbs />
            </Show>
          </div>
        </Show>
        <Content
          empty={isEmpty()}
          hasContent={hasContent()}
          dropsHere={isOver()}
          chooseFiles={() => void chooseFiles()}
        />
        {/* What another tab sends tells of itself. */}
        <Show when={!arrival() && importingCount()}>
          {(count) => (
            <p role="status" class="flex h-8 shrink-0 items-center gap-1 border-t px-2 text-muted-foreground">
              <Spinner /> {count() === 1 ? "Importing a file…" : `Importing ${count()} files…`}
            </p>
          )}
        </Show>
        <RemoveFromProjectConfirmDialog />
        <Show when={panel.spotlight()}>
          {(asset) => (
            <MediaSpotlight
              asset={asset()}
              index={panel.visibleOrder().indexOf(asset().id) + 1}
              count={panel.visibleOrder().length}
              onClose={panel.closeSpotlight}
              onStep={panel.stepSpotlight}
            />
          )}
        </Show>
        <Show when={panel.usesShown()} keyed>
          {(shown) => (
            <MediaUsagePopover
              anchor={
                root.querySelector<HTMLElement>(`[data-asset-id="${CSS.escape(shown.assetId)}"]`) ?? root
              }
              name={shown.name}
              uses={shown.uses}
              onReveal={(use) => {
                panel.setUsesShown(null);
                panel.revealUse(use);
              }}
              onClose={() => panel.setUsesShown(null)}
            />
          )}
        </Show>
      </section>
    </MediaPanelProvider>
  );
}

function handleMediaPanelKeys(panel: MediaPanelState, event: KeyboardEvent): void {
  // Keys from the panel's dialogs and menus arrive here as well.
  const isHere = (event.currentTarget as Element).contains(event.target as Element);
  if (!isHere || isTypingTarget(event) || event.defaultPrevented) return;
  const take = () => {
    event.preventDefault();
    event.stopPropagation();
  };
  const order = panel.visibleOrder();
  const selected = [...panel.selection().ids];
  switch (event.key) {
    case "a":
    case "A":
      if (!(panel.mac ? event.metaKey : event.ctrlKey)) return;
      take();
      panel.select({ ids: new Set(order), anchor: order[0] ?? null, focus: order.at(-1) ?? null });
      return;
    case "Escape":
      if (selected.length) take();
      panel.clearSelection();
      return;
    case "Enter":
      if (selected.length !== 1 || panel.selectedAssetIds().size > 0) return;
      take();
      panel.setRenaming(selected[0]!);
      return;
    case " ":
      if (panel.selectedAssetIds().size === 0) return;
      take();
      panel.openSpotlight();
      return;
    case "Backspace":
    case "Delete":
      // With nothing selected here the key still isn't the canvas's: the person looks at the panel.
      take();
      void panel.removeSelected();
      return;
    case "ArrowUp":
    case "ArrowDown":
    case "ArrowLeft":
    case "ArrowRight": {
      take();
      const isBack = event.key === "ArrowUp" || event.key === "ArrowLeft";
      const by = event.key === "ArrowUp" || event.key === "ArrowDown" ? "row" : "item";
      panel.step(by, isBack ? -1 : 1, event.shiftKey);
    }
  }
}

function ViewMenu() {
  const panel = useMediaPanel();
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon="preferences-adjust"
        label="View and filter"
        aria-label="Filter assets"
      />
      <DropdownMenuContent>
        <DropdownMenuGroup>
          <MenuGroupLabel>View</MenuGroupLabel>
          <For each={VIEW_MODES}>
            {({ value, label, icon }) => (
              <DropdownMenuCheckboxItem
                closeOnSelect
                checked={panel.viewMode() === value}
                onChange={() => panel.setViewMode(value)}
              >
                <Icon name={icon} />
                {label}
              </DropdownMenuCheckboxItem>
            )}
          </For>
        </DropdownMenuGroup>
        <Show when={panel.items().length}>
          <DropdownMenuSeparator />
          <DropdownMenuGroup>
            <MenuGroupLabel>Show</MenuGroupLabel>
            <For each={LIBRARY_KIND_FILTERS}>
              {({ value, label, icon }) => (
                <DropdownMenuCheckboxItem
                  closeOnSelect
                  checked={panel.filter() === value}
                  onChange={() => panel.setFilter(value)}
                >
                  <Icon name={icon} />
                  {label}
                </DropdownMenuCheckboxItem>
              )}
            </For>
          </DropdownMenuGroup>
        </Show>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

const VIEW_MODES = [
  { value: "grid", label: "Grid view", icon: "view.grid" },
  { value: "list", label: "List view", icon: "view.list" },
] as const;

function AddMenu(props: { chooseFiles: () => void }) {
  const panel = useMediaPanel();
  const later = useMenuActionAfterClose(panel.focus);
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger as={TooltipIconButton} icon="plus-add" label="Add" aria-label="Add media" />
      <DropdownMenuContent onCloseAutoFocus={later.onCloseAutoFocus}>
        <DropdownMenuItem onSelect={props.chooseFiles}>
          Import media<DropdownMenuShortcut>{commandKeys("import")}</DropdownMenuShortcut>
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => later.arm(openMediaLibrary)}>Media library</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => later.arm(panel.createFolder)}>
          Create folder<DropdownMenuShortcut>{commandKeys("new-folder")}</DropdownMenuShortcut>
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function FilterChip() {
  const panel = useMediaPanel();
  const label = () => LIBRARY_KIND_FILTERS.find(({ value }) => value === panel.filter())?.label;
  return (
    <span class="flex h-6 items-center self-start rounded-md bg-secondary pl-2 text-secondary-foreground">
      {label()}
      <button
        type="button"
        aria-label="Show all media"
        class="grid size-6 place-items-center text-muted-foreground hover:text-foreground"
        onClick={() => panel.setFilter("ALL")}
      >
        <Icon name="close-remove-small" />
      </button>
    </span>
  );
}

/** The tiles or rows, with the menu of what is under the pointer. */
function Content(props: {
  empty: boolean;
  hasContent: boolean;
  dropsHere: boolean;
  chooseFiles: () => void;
}) {
  const panel = useMediaPanel();
  const generates = !isFeatureOff("genai.media-empty-generate");
  const later = useMenuActionAfterClose(panel.focus);
  const [menuTarget, setMenuTarget] = createSignal<{ assetId?: string; folderId?: string }>({});
  let scroll!: HTMLElement;
  const { lasso, handleLassoDown } = useLassoSelection({
    scrollEl: () => scroll,
    tileSelector: TILES,
    idOf: keyOfElement,
    armExclude: '[draggable="true"], input, button',
    visibleOrder: panel.visibleOrder,
    selection: panel.selection,
    setSelection: panel.select,
    clearSelection: panel.clearSelection,
    darwin: panel.mac,
    onDone: panel.focus,
  });
  const chooseMenu = ({ target }: MouseEvent) => {
    const tile = (target as Element).closest<HTMLElement>(TILES);
    setMenuTarget({ assetId: tile?.dataset.assetId, folderId: tile?.dataset.folderId });
    const key = tile && keyOfElement(tile);
    if (key) panel.pickForMenu(key);
    if (tile?.dataset.assetId) panel.readUses();
  };

  return (
    <ContextMenu modal={false}>
      <ContextMenuTrigger
        ref={(element: HTMLElement) => {
          scroll = element;
          element.addEventListener("contextmenu", chooseMenu, { capture: true });
        }}
        class={cn(
          "relative flex min-h-0 flex-1 flex-col overflow-y-auto overflow-x-hidden px-3 pt-0.5",
          props.dropsHere && !props.empty && "outline-2 outline-ring -outline-offset-2",
        )}
        onMouseDown={handleLassoDown}
      >
        <Switch
          fallback={
            <div data-media-grid class="grid auto-rows-[4px] grid-cols-2 items-start gap-x-2 pb-3">
              <For each={panel.gridFolders()}>{(id) => <ProjectFolderTile id={id} />}</For>
              <For each={panel.mountedAssets()}>{(id) => <MediaAssetTile id={id} />}</For>
            </div>
          }
        >
          <Match when={props.empty && props.dropsHere}>
            <EmptyState
              icon="plus-add"
              title="Drop media here"
              class="mb-3 flex-1 rounded-lg border border-ring border-dashed"
            />
          </Match>
          <Match when={props.empty && (panel.searching() || panel.filter() !== "ALL")}>
            <EmptyState title="No matching assets" class="m-auto" />
          </Match>
          <Match when={props.empty}>
            <EmptyState
              icon="navigation.folder"
              title="Add media"
              class="m-auto"
              action={
                <div class="flex gap-1.5">
                  <Show when={generates}>
                    <Button variant="secondary" onClick={() => openPromptInput()}>
                      Generate with AI
                    </Button>
                  </Show>
                  <Button variant="secondary" onClick={props.chooseFiles}>
                    Import media
                  </Button>
                </div>
              }
            >
              {generates
                ? "Drag here, import from your computer, or generate something new with AI."
                : "Drag here, or import from your computer."}
            </EmptyState>
          </Match>
          <Match when={panel.viewMode() === "list"}>
            <MediaTreeList />
          </Match>
        </Switch>
        <Show when={panel.hasMore()}>
          <MoreToCome scroll={scroll} />
        </Show>
        <Show when={lasso()}>{(box) => <LassoOutline box={box()} />}</Show>
      </ContextMenuTrigger>
      <ContextMenuContent class="min-w-50" onCloseAutoFocus={later.onCloseAutoFocus}>
        <MediaItemMenu target={menuTarget()} chooseFiles={props.chooseFiles} later={later.arm} />
      </ContextMenuContent>
    </ContextMenu>
  );
}

/** Stands at the end of what is in the page, and brings more once the person comes close. */
function MoreToCome(props: { scroll: HTMLElement }) {
  const panel = useMediaPanel();
  let end!: HTMLElement;
  onMount(() => {
    const observer = new IntersectionObserver(
      (entries) => entries.at(-1)!.isIntersecting && panel.mountMore(),
      { root: props.scroll, rootMargin: "800px" },
    );
    // Observing anew tells again where it is, also when it has stayed in view.
    createEffect(
      on(panel.mounted, () => {
        observer.unobserve(end);
        observer.observe(end);
      }),
    );
    onCleanup(() => observer.disconnect());
  });
  return <i ref={end} class="h-px shrink-0" />;
}

const TILES = "[data-asset-id], [data-folder-id]";
