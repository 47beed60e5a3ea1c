import { commandKeys, keysLabel } from "@document/commands";
import { type AssetRecord, setInspectedAsset } from "@document/sources";
import { replaceMediaFile } from "@picture/media/import";
import { ContextMenuItem, ContextMenuSeparator, ContextMenuShortcut } from "@ui/kit";
import { Match, Show, Switch } from "solid-js";
import { openMediaLibrary } from "../open-library";
import { placeActionLabel } from "../place";
import { downloadMedia } from "../zip-download";
import { folderSelectionKey } from "./selection-keys";
import { useMediaPanel } from "./state";

/**
 * The menu of whatever was clicked. `later` runs an action once the menu has closed and given the focus back: a field
 * that opens before would lose it again.
 */
export function MediaItemMenu(props: {
  target: { assetId?: string; folderId?: string };
  chooseFiles: () => void;
  later: (action: () => void) => void;
}) {
  const panel = useMediaPanel();
  const asset = () => panel.assetOf(props.target.assetId ?? "");
  const folder = () => panel.tree.get(props.target.folderId ?? "");
  return (
    <Switch
      fallback={
        <>
          <ContextMenuItem onSelect={props.chooseFiles}>
            Import media<ContextMenuShortcut>{commandKeys("import")}</ContextMenuShortcut>
          </ContextMenuItem>
          <ContextMenuItem onSelect={() => props.later(openMediaLibrary)}>Media library</ContextMenuItem>
          <ContextMenuItem onSelect={() => props.later(panel.createFolder)}>
            Create folder<ContextMenuShortcut>{commandKeys("new-folder")}</ContextMenuShortcut>
          </ContextMenuItem>
        </>
      }
    >
      <Match when={asset()}>{(shown) => <MediaAssetMenuItems asset={shown()} later={props.later} />}</Match>
      <Match when={folder()}>{(shown) => <FolderItems id={shown().id} later={props.later} />}</Match>
    </Switch>
  );
}

function MediaAssetMenuItems(props: { asset: AssetRecord; later: (action: () => void) => void }) {
  const panel = useMediaPanel();
  const id = () => props.asset.id;
  const count = () => panel.actionIds(id()).length;
  const many = () => count() > 1;
  const download = () => downloadMedia(panel.actionIds(id()).flatMap((other) => panel.assetOf(other) ?? []));
  return (
    <>
      <ContextMenuItem disabled={many()} onSelect={() => props.later(() => panel.place(props.asset))}>
        {placeActionLabel(panel.world)}
      </ContextMenuItem>
      <ContextMenuItem onSelect={() => props.later(panel.openSpotlight)}>
        Spotlight<ContextMenuShortcut>Space</ContextMenuShortcut>
      </ContextMenuItem>
      <ContextMenuItem disabled={many()} onSelect={() => setInspectedAsset(id())}>
        View info
      </ContextMenuItem>
      <ContextMenuItem
        disabled={many() || panel.isUnused(id())}
        onSelect={() => props.later(() => panel.revealAssetUse(id()))}
      >
        Reveal in scene
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem disabled={many()} onSelect={() => props.later(() => panel.setRenaming(id()))}>
        Rename
      </ContextMenuItem>
      <ContextMenuItem disabled={many()} onSelect={() => void replaceMediaFile(panel.world, props.asset)}>
        Replace
      </ContextMenuItem>
      <ContextMenuItem onSelect={download}>
        {many() ? `Download ${count()} files as zip` : "Download"}
      </ContextMenuItem>
      <ContextMenuItem onSelect={() => props.later(panel.createFolderFromSelection)}>
        New folder with selection
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem danger onSelect={() => props.later(() => panel.removeAssets(panel.actionIds(id())))}>
        {many() ? `Remove ${count()} from project` : "Remove from project"}
        <ContextMenuShortcut>{keysLabel("Backspace")}</ContextMenuShortcut>
      </ContextMenuItem>
    </>
  );
}

function FolderItems(props: { id: string; later: (action: () => void) => void }) {
  const panel = useMediaPanel();
  const row = () => panel.rows().find(({ kind, id }) => kind === "folder" && id === props.id);
  const isExpanded = () => {
    const shown = row();
    return shown?.kind === "folder" && shown.expanded;
  };
  return (
    <>
      <Show
        when={panel.viewMode() === "list"}
        fallback={
          <ContextMenuItem onSelect={() => props.later(() => panel.goTo(props.id))}>Open</ContextMenuItem>
        }
      >
        <ContextMenuItem onSelect={() => props.later(() => panel.toggleFolder(props.id))}>
          {isExpanded() ? "Collapse" : "Expand"}
        </ContextMenuItem>
      </Show>
      <ContextMenuSeparator />
      <ContextMenuItem onSelect={() => props.later(() => panel.setRenaming(folderSelectionKey(props.id)))}>
        Rename
      </ContextMenuItem>
      <ContextMenuItem onSelect={() => props.later(panel.createFolderFromSelection)}>
        New folder with selection
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem danger onSelect={() => props.later(() => panel.deleteFolder(props.id))}>
        Delete
      </ContextMenuItem>
    </>
  );
}
