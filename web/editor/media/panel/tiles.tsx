import type { AssetRecord } from "@document/sources";
import { formatMediaDuration } from "@document/sources";
import { FileName, FolderPicture, InlineRenameField, MediaTile } from "@library/tiles";
import { useNearViewport } from "@ui/controls";
import { cn } from "@ui/kit";
import { createMemo, Show } from "solid-js";
import { startAssetDrag, startFolderDrag, useFolderDrop } from "./folder-drop";
import { folderSelectionKey } from "./selection-keys";
import { useMediaPanel } from "./state";

const TILE_WIDTH = 116;
const RATIOS = { narrowest: 0.4, widest: 2.5, unknown: 16 / 9 };

const tileRatio = ({ width, height }: AssetRecord): number =>
  width && height ? Math.min(RATIOS.widest, Math.max(RATIOS.narrowest, width / height)) : RATIOS.unknown;

/** The grid's rows are low, so that tiles of any height follow each other closely in their columns. */
const ROW_HEIGHT = 4;
const NAME_AND_GAPS = 32;
const rowsOf = (ratio: number): string =>
  `span ${Math.ceil((TILE_WIDTH / ratio + NAME_AND_GAPS) / ROW_HEIGHT)}`;

/** The preview of a file, made once it is in view or close to it. */
export function LazyMediaTile(props: { asset: AssetRecord; size: { width: number; height: number } }) {
  const { ref, isNear } = useNearViewport("100px");
  return (
    <div ref={ref} class="size-full">
      <Show when={isNear()}>
        <MediaTile asset={props.asset} size={props.size} />
      </Show>
    </div>
  );
}

const TILE = "group/tile flex min-w-0 flex-col gap-1";
const NAME = "flex h-5 w-full items-center";
const nameTone = (selected: boolean) =>
  cn("w-full truncate group-hover/tile:text-foreground", !selected && "text-muted-foreground");

/** A file of the project: its picture, its length and its name. */
export function MediaAssetTile(props: { id: string }) {
  const panel = useMediaPanel();
  const asset = createMemo(() => panel.assetOf(props.id));
  const selected = () => panel.isSelected(props.id);
  const isRenaming = () => panel.renaming() === props.id;
  return (
    <Show when={asset()}>
      {(shown) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: the panel around answers the keyboard
        // biome-ignore lint/a11y/useKeyWithClickEvents: the panel around answers the keyboard
        <div
          data-asset-id={props.id}
          data-selected={selected() ? "" : undefined}
          class={TILE}
          draggable={!isRenaming()}
          style={{ "grid-row": rowsOf(tileRatio(shown())) }}
          onClick={(event) => panel.pick(props.id, event)}
          onDblClick={() => !isRenaming() && panel.place(shown())}
          onDragStart={(event) => startAssetDrag(panel, event, props.id)}
        >
          <div
            class={cn(
              "relative w-full overflow-hidden rounded-lg bg-muted",
              selected() && "outline-2 outline-ring",
            )}
            style={{ "aspect-ratio": `${tileRatio(shown())}` }}
          >
            <LazyMediaTile
              asset={shown()}
              size={{ width: TILE_WIDTH, height: Math.round(TILE_WIDTH / tileRatio(shown())) }}
            />
            <Show when={formatMediaDuration(shown())}>
              {(duration) => (
                <span class="absolute top-1 left-1 rounded-sm bg-black/70 px-1 font-mono text-2xs text-white">
                  {duration()}
                </span>
              )}
            </Show>
          </div>
          <div class={NAME}>
            <Show
              when={isRenaming()}
              fallback={<FileName name={shown().name} class={nameTone(selected())} />}
            >
              <AssetRenameField asset={shown()} />
            </Show>
          </div>
        </div>
      )}
    </Show>
  );
}

export function AssetRenameField(props: { asset: AssetRecord }) {
  const panel = useMediaPanel();
  return (
    <InlineRenameField
      value={props.asset.name}
      label="File name"
      file
      onCommit={(name) => panel.renameAsset(props.asset, name)}
      onEnd={panel.endRenaming}
    />
  );
}

export function FolderRenameField(props: { id: string; name: string }) {
  const panel = useMediaPanel();
  return (
    <InlineRenameField
      value={props.name}
      label="Folder name"
      onCommit={(name) => panel.renameFolder(props.id, name)}
      onEnd={panel.endRenaming}
    />
  );
}

/** A folder among the tiles. Media and files can be dropped on it. */
export function ProjectFolderTile(props: { id: string }) {
  const panel = useMediaPanel();
  const key = folderSelectionKey(props.id);
  const { isOver, handlers } = useFolderDrop(panel, () => props.id);
  const folder = createMemo(() => panel.tree.get(props.id));
  const selected = () => panel.isSelected(key);
  const isRenaming = () => panel.renaming() === key;
  const count = createMemo(() => panel.countIn(props.id));
  return (
    <Show when={folder()}>
      {(shown) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: the panel around answers the keyboard
        // biome-ignore lint/a11y/useKeyWithClickEvents: the panel around answers the keyboard
        <div
          data-folder-id={props.id}
          data-selected={selected() ? "" : undefined}
          data-drop-target={isOver() ? "" : undefined}
          class={TILE}
          style={{ "grid-row": rowsOf(RATIOS.unknown) }}
          draggable={!isRenaming()}
          onClick={(event) => panel.pick(key, event)}
          onDblClick={() => panel.goTo(props.id)}
          onDragStart={(event) => startFolderDrag(panel, event, props.id)}
          {...handlers}
        >
          <FolderPicture count={count()} selected={selected()} isOver={isOver()} />
          <div class={NAME}>
            <Show
              when={isRenaming()}
              fallback={
                // biome-ignore lint/a11y/noStaticElementInteractions: renaming is in the folder's menu too
                <span
                  class={nameTone(selected())}
                  title={shown().name}
                  onDblClick={(event) => {
                    event.stopPropagation();
                    panel.setRenaming(key);
                  }}
                >
                  {shown().name}
                </span>
              }
            >
              <FolderRenameField id={props.id} name={shown().name} />
            </Show>
          </div>
        </div>
      )}
    </Show>
  );
}
