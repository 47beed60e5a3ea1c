import { isMac, keysLabel } from "@document/commands";
import { type AssetRecord, assetsRevision, formatMediaDuration } from "@document/sources";
import { searchForm } from "@ground/basics";
import { openFilePicker } from "@ground/desktop";
import { isFeatureOff } from "@ground/settings";
import { inLibraryOrder, renameProjectAsset } from "@library/assets";
import { removeMediaFromProject } from "@library/assets/removal";
import { openLibrary } from "@library/picker";
import {
  clickSelect,
  InlineRenameField,
  LassoOutline,
  MediaTile,
  NO_TILES,
  type TileSelection,
  useLassoSelection,
} from "@library/tiles";
import { importMediaFiles } from "@picture/media/import";
import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  SearchField,
  useWorld,
} from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuTrigger,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
  tellFailure,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, Show } from "solid-js";
import { openPromptInput } from "../../generation/prompt-input";
import { downloadMedia } from "../../media/zip-download";
import { CheckSlot } from "../fill/blend-mode-menu";

export type AssetKind = "ALL" | "VIDEO" | "IMAGE";
export interface AssetKindFilter {
  value: AssetKind;
  label: string;
  icon: IconName;
}

export const ASSET_KIND_FILTERS: readonly AssetKindFilter[] = [
  { value: "ALL", label: "All", icon: "all-media-types" },
  { value: "VIDEO", label: "Video", icon: "video" },
  { value: "IMAGE", label: "Image", icon: "media-image" },
];

const isVisualMedia = ({ type }: AssetRecord) => type === "IMAGE" || type === "VIDEO" || type === "SEQUENCE";
const TILE = { width: 116, height: 65 };

export interface ProjectAssetPickerProps {
  /** The chosen asset, when one is picked at a time. */
  selectedAssetId?: string;
  /** Several are picked and handed over with "Add". */
  multi?: boolean;
  onSelect?: (asset: AssetRecord) => void;
  onCommit?: (assets: AssetRecord[]) => void;
  onImported?: (assets: AssetRecord[]) => void;
  /** Which assets are offered; without it pictures, films and sequences. */
  acceptsAsset?: (asset: AssetRecord) => boolean;
  filterOptions?: readonly AssetKindFilter[];
  showActions?: boolean;
  /** What the media library says that a file is chosen for. */
  purpose?: string;
}

function useOfferedAssets(props: ProjectAssetPickerProps) {
  const world = useWorld();
  return createMemo(() => {
    assetsRevision(world);
    return inLibraryOrder(world.assets.values()).filter(props.acceptsAsset ?? isVisualMedia);
  });
}

/** Picks from the project's pictures and films. */
export function ProjectAssetPicker(props: ProjectAssetPickerProps) {
  const world = useWorld();
  const mac = isMac();
  const offered = useOfferedAssets(props);
  const [search, setSearch] = createSignal("");
  const [kind, setKind] = createSignal<AssetKind>("ALL");
  const [selection, setSelection] = createSignal<TileSelection>(NO_TILES);
  let grid: HTMLDivElement | undefined;

  const query = () => searchForm(search().trim());
  const shown = createMemo(() =>
    offered().filter(
      (asset) =>
        (kind() === "ALL" || asset.type === kind()) && (!query() || searchForm(asset.name).includes(query())),
    ),
  );
  const order = () => shown().map(({ id }) => id);
  const { lasso, handleLassoDown } = useLassoSelection({
    scrollEl: () => grid,
    tileSelector: "[data-asset-id]",
    idOf: (tile) => tile.dataset.assetId,
    armExclude: "[data-asset-id]",
    visibleOrder: order,
    selection,
    setSelection,
    darwin: mac,
  });

  const chosen = () => offered().filter(({ id }) => selection().ids.has(id));
  const commit = () => {
    const byId = new Map(offered().map((asset) => [asset.id, asset]));
    const assets = [...selection().ids].flatMap((id) => byId.get(id) ?? []);
    setSelection(NO_TILES);
    if (assets.length) props.onCommit?.(assets);
  };

  const takesFilms = () => (props.filterOptions ?? ASSET_KIND_FILTERS).some(({ value }) => value === "VIDEO");
  const importFiles = async () => {
    const imported = await importMediaFiles(world, await openFilePicker(), { isStill: !takesFilms() });
    const accepted = imported.filter(props.acceptsAsset ?? (() => true));
    if (accepted.length) props.onImported?.(accepted);
  };

  const chooseInLibrary = () => {
    openLibrary({
      target: props.multi
        ? { kind: "template-images", slots: null }
        : {
            kind: "param-media",
            label: props.purpose ?? "fill",
            media: takesFilms() ? "images-and-videos" : "images",
          },
      commit(_action, ids) {
        const assets = ids.flatMap((id) => world.assets.get(id) ?? []);
        if (isGone || assets.length === 0) return false;
        if (props.multi) props.onCommit?.(assets);
        else props.onSelect?.(assets[0]!);
        return true;
      },
    });
  };
  let isGone = false;
  onCleanup(() => (isGone = true));

  return (
    <div class="flex min-h-0 flex-col gap-2">
      <div class="flex shrink-0 items-center gap-1">
        <SearchField class="flex-1" value={search()} onValue={setSearch} placeholder="Search in assets" />
        <DropdownMenu placement="bottom-end">
          <DropdownMenuTrigger
            as={TooltipIconButton}
            icon="preferences-adjust"
            label="Filter assets"
            pressed={kind() !== "ALL"}
          />
          <DropdownMenuContent>
            <For each={props.filterOptions ?? ASSET_KIND_FILTERS}>
              {(filter) => (
                <DropdownMenuItem class="pl-0.5" onSelect={() => setKind(filter.value)}>
                  <CheckSlot checked={filter.value === kind()} />
                  <Icon name={filter.icon} />
                  {filter.label}
                </DropdownMenuItem>
              )}
            </For>
          </DropdownMenuContent>
        </DropdownMenu>
      </div>

      {/* biome-ignore lint/a11y/noStaticElementInteractions: the tiles inside answer the keyboard */}
      <div
        ref={grid}
        class="relative -m-0.5 grid max-h-96 min-h-0 grid-cols-2 content-start gap-x-2 gap-y-2 overflow-y-auto p-0.5"
        onMouseDown={(event) => props.multi && handleLassoDown(event)}
      >
        <For
          each={shown()}
          fallback={
            <p class="col-span-2 py-6 text-center text-muted-foreground">
              {query() ? "No matching assets" : "No assets in this project yet"}
            </p>
          }
        >
          {(asset) => (
            <AssetTile
              asset={asset}
              selected={props.multi ? selection().ids.has(asset.id) : asset.id === props.selectedAssetId}
              onSelect={(event) => {
                if (!props.multi) {
                  props.onSelect?.(asset);
                  return;
                }
                // Each press adds to the choice, or takes out of it again.
                const keys = { range: event.shiftKey, toggle: !event.shiftKey };
                setSelection((before) => clickSelect(before, order(), asset.id, keys));
              }}
            />
          )}
        </For>
        <Show when={lasso()}>{(box) => <LassoOutline box={box()} />}</Show>
      </div>

      <Show when={props.showActions ?? true}>
        <div class="-mx-1 flex shrink-0 flex-col gap-2 border-t px-1 pt-3">
          <Button variant={props.multi ? "secondary" : "default"} onClick={() => void importFiles()}>
            Import from computer
          </Button>
          <Button variant="secondary" onClick={chooseInLibrary}>
            Media library
          </Button>
          <Show when={!props.multi && !isFeatureOff("genai.fill-picker-generate")}>
            <Button variant="secondary" onClick={() => openPromptInput()}>
              Generate with AI
            </Button>
          </Show>
          <Show when={props.multi}>
            <Button disabled={!chosen().length} onClick={commit}>
              {chosen().length > 1 ? `Add ${chosen().length}` : "Add"}
            </Button>
          </Show>
        </div>
      </Show>
    </div>
  );
}

/** One file of the project, with what can be done about it at the right mouse button. */
export function AssetTile(props: {
  asset: AssetRecord;
  selected: boolean;
  onSelect: (event: MouseEvent) => void;
}) {
  const world = useWorld();
  const duration = () => formatMediaDuration(props.asset);

  const [isRenaming, setRenaming] = createSignal(false);
  const later = useMenuActionAfterClose();
  let tile!: HTMLButtonElement;

  const rename = async (name: string) => {
    try {
      await renameProjectAsset(world, props.asset, name);
    } catch (error) {
      tellFailure("Couldn’t rename")(error);
    }
  };
  return (
    <ContextMenu modal={false}>
      <ContextMenuTrigger as="div" class="flex min-w-0 flex-col gap-1">
        <button
          ref={tile}
          type="button"
          aria-pressed={props.selected}
          data-asset-id={props.asset.id}
          class="group/tile flex min-w-0 flex-col gap-1 rounded-lg text-left"
          onClick={(event) => props.onSelect(event)}
        >
          <span
            class={cn(
              "relative block aspect-video w-full overflow-hidden rounded-lg bg-muted",
              props.selected && "outline-2 outline-ring",
            )}
          >
            <MediaTile asset={props.asset} size={TILE} class="group-hover/tile:brightness-70" />
            <Show when={duration()}>
              {(text) => (
                <span class="absolute top-1 left-1 rounded-sm bg-black/70 px-1 font-mono text-2xs text-white">
                  {text()}
                </span>
              )}
            </Show>
          </span>
          <Show when={!isRenaming()}>
            <span class={cn("h-5 w-full truncate leading-5", !props.selected && "text-muted-foreground")}>
              {props.asset.name}
            </span>
          </Show>
        </button>
        <Show when={isRenaming()}>
          <InlineRenameField
            value={props.asset.name}
            label="Rename asset"
            file
            onCommit={(name) => void rename(name)}
            onEnd={(byKey) => {
              setRenaming(false);
              if (byKey) tile.focus();
            }}
          />
        </Show>
      </ContextMenuTrigger>
      <ContextMenuContent class="w-45 min-w-0" onCloseAutoFocus={later.onCloseAutoFocus}>
        <ContextMenuItem onSelect={() => later.arm(() => setRenaming(true))}>
          Rename<ContextMenuShortcut>{keysLabel("Mod+R")}</ContextMenuShortcut>
        </ContextMenuItem>
        <ContextMenuItem onSelect={() => void downloadMedia([props.asset])}>Download</ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={() => later.arm(() => void removeMediaFromProject(world, [props.asset]))}>
          Delete<ContextMenuShortcut>{keysLabel("Backspace")}</ContextMenuShortcut>
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}

/** The same list in a panel of its own. */
export function ProjectAssetPickerPanel(
  props: ProjectAssetPickerProps & {
    anchorRef: HTMLElement | undefined | (() => HTMLElement | undefined);
    open: boolean;
    onClose: () => void;
    title?: string;
  },
) {
  const offered = useOfferedAssets(props);
  return (
    <FloatingPanel open={props.open} anchorRef={props.anchorRef}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>{props.title ?? `Project assets (${offered().length})`}</FloatingPanelTitle>
        <FloatingPanelClose label="Close asset picker" onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <FloatingPanelContent>
        <ProjectAssetPicker {...props} />
      </FloatingPanelContent>
    </FloatingPanel>
  );
}
