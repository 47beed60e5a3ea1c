import { FileName } from "@library/tiles";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { type ComponentProps, createMemo, For, type JSX, Show, splitProps } from "solid-js";
import { startAssetDrag, startFolderDrag, useFolderDrop } from "./folder-drop";
import { folderSelectionKey } from "./selection-keys";
import { useMediaPanel } from "./state";
import { AssetRenameField, FolderRenameField, LazyMediaTile } from "./tiles";
import type { MediaTreeRow } from "./tree-rows";

const INDENT = 16;
const THUMBNAIL = { width: 20, height: 20 };
type FolderRow = Extract<MediaTreeRow, { kind: "folder" }>;

/** The project's media as an indented list. */
export function MediaTreeList() {
  const panel = useMediaPanel();
  return (
    <div class="-mx-1 flex flex-col pb-2">
      <For each={panel.mountedRows()}>
        {(row, at) =>
          row.kind === "folder" ? (
            <MediaTreeFolderRow row={row} at={at()} />
          ) : (
            <MediaTreeAssetRow row={row} at={at()} />
          )
        }
      </For>
    </div>
  );
}

/** What all rows have. Selected rows that touch read as one block. */
function MediaTreeRowShell(
  props: ComponentProps<"div"> & {
    at: number;
    depth: number;
    /** Undefined for what can't be opened. */
    expanded?: boolean;
    onToggle?: () => void;
    icon: JSX.Element;
    trailing?: JSX.Element;
    marked?: boolean;
  },
) {
  const panel = useMediaPanel();
  const [own, rest] = splitProps(props, [
    "at",
    "depth",
    "expanded",
    "onToggle",
    "icon",
    "trailing",
    "marked",
    "children",
  ]);
  const isSelected = (at: number) => panel.isSelected(panel.visibleOrder()[at] ?? "");
  return (
    <div
      {...rest}
      data-selected={isSelected(own.at) ? "" : undefined}
      class={cn(
        "flex h-7 items-center gap-1 rounded-md pr-2",
        isSelected(own.at) ? "bg-accent" : "text-muted-foreground hover:text-foreground",
        isSelected(own.at) && isSelected(own.at - 1) && "rounded-t-none",
        isSelected(own.at) && isSelected(own.at + 1) && "rounded-b-none",
        own.marked && "outline-2 outline-ring -outline-offset-2",
      )}
      style={{ "padding-left": `${own.depth * INDENT}px` }}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={own.expanded ? "Collapse" : "Expand"}
        aria-hidden={own.expanded === undefined}
        disabled={own.expanded === undefined}
        class="-mr-1 grid h-6 w-5 shrink-0 place-items-center text-muted-foreground hover:text-foreground disabled:invisible"
        onClick={(event) => {
          event.stopPropagation();
          own.onToggle?.();
        }}
        onDblClick={(event) => event.stopPropagation()}
      >
        <Icon name={own.expanded ? "chevron-down" : "chevron-right"} />
      </button>
      {own.icon}
      <span class="min-w-0 flex-1 truncate">{own.children}</span>
      {own.trailing}
    </div>
  );
}

function MediaTreeFolderRow(props: { row: FolderRow; at: number }) {
  const panel = useMediaPanel();
  const { id } = props.row;
  const key = folderSelectionKey(id);
  const { isOver, handlers } = useFolderDrop(panel, () => id);
  const isRenaming = () => panel.renaming() === key;
  const isOpen = () => props.row.expanded && !props.row.empty;
  return (
    <MediaTreeRowShell
      at={props.at}
      data-folder-id={id}
      depth={props.row.depth}
      expanded={props.row.empty ? undefined : props.row.expanded}
      onToggle={() => panel.toggleFolder(id)}
      icon={<Icon name={isOpen() ? "navigation.folder-open" : "navigation.folder"} />}
      trailing={
        <Show when={props.row.items > 0 && !isRenaming()}>
          <span class="text-2xs text-muted-foreground">{props.row.items}</span>
        </Show>
      }
      marked={isOver()}
      draggable={!isRenaming()}
      onClick={(event) => panel.pick(key, event)}
      onDblClick={() => !props.row.empty && panel.toggleFolder(id)}
      onDragStart={(event) => startFolderDrag(panel, event, id)}
      {...handlers}
    >
      <Show
        when={isRenaming()}
        fallback={
          // biome-ignore lint/a11y/noStaticElementInteractions: renaming is in the folder's menu too
          <span
            title={props.row.name}
            onDblClick={(event) => {
              event.stopPropagation();
              panel.setRenaming(key);
            }}
          >
            {props.row.name}
          </span>
        }
      >
        <FolderRenameField id={id} name={props.row.name} />
      </Show>
    </MediaTreeRowShell>
  );
}

function MediaTreeAssetRow(props: { row: MediaTreeRow; at: number }) {
  const panel = useMediaPanel();
  const { id } = props.row;
  const asset = createMemo(() => panel.assetOf(id));
  const isRenaming = () => panel.renaming() === id;
  return (
    <Show when={asset()}>
      {(shown) => (
        <MediaTreeRowShell
          at={props.at}
          data-asset-id={id}
          depth={props.row.depth}
          icon={
            <Show when={shown().type !== "AUDIO"} fallback={<Icon name="media-audio" />}>
              <div class="mx-0.5 size-5 shrink-0 overflow-hidden rounded-sm bg-muted">
                <LazyMediaTile asset={shown()} size={THUMBNAIL} />
              </div>
            </Show>
          }
          draggable={!isRenaming()}
          onClick={(event) => panel.pick(id, event)}
          onDblClick={() => panel.setRenaming(id)}
          onDragStart={(event) => startAssetDrag(panel, event, id)}
        >
          <Show when={isRenaming()} fallback={<FileName name={shown().name} />}>
            <AssetRenameField asset={shown()} />
          </Show>
        </MediaTreeRowShell>
      )}
    </Show>
  );
}
