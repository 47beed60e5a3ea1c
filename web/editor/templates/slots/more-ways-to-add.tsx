/*
 * Offers three further sources for a template's slots: the media library, a project folder, and
 * another scene or loose layer. The library and scenes add to the list, while a folder goes
 * through fill. Scenes are stored as references to a frame, in the same list as the ids of files.
 * The folder choice is left out for templates with a single slot.
 */
import { ensureEntityKey, entityDisplayName, frameReference, importFolderMedia } from "@document/commands";
import { type EditorWorld, hasComponent, stackingOrderOf } from "@document/world/core";
import { inLibraryOrder } from "@library/assets";
import { openLibrary } from "@library/picker";
import { type AssetRecord, createFolderTree, folderWithDescendants } from "@picture/media/import";
import { canConnectScene, shownTemplate } from "@templates/programs";
import { useWorld } from "@ui/controls";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  MenuEmptyItem,
  TooltipIconButton,
  toast,
  userFacingErrorMessage,
} from "@ui/kit";
import { For, Show } from "solid-js";
import type { SlotList } from "./slot-list";

/** What a template can show. */
export const isPictureOrFilm = ({ type }: AssetRecord): boolean => type === "IMAGE" || type === "VIDEO";

/** Fills a template with a folder of the project, or lets it show another scene. */
export function MoreWaysToAdd(props: { host: number; list: SlotList }) {
  const world = useWorld();
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger as={TooltipIconButton} icon="more-three-dots" label="More ways to add" />
      <DropdownMenuContent>
        <DropdownMenuItem onSelect={() => addFromLibrary(world, props.host, props.list)}>
          Media library
        </DropdownMenuItem>
        <Show when={!props.list.isSingle()}>
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>Project folder</DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <FolderItems list={props.list} />
            </DropdownMenuSubContent>
          </DropdownMenuSub>
        </Show>
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>Use a scene</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <SceneItems host={props.host} list={props.list} />
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** What is chosen there comes into the slots, unless these were changed meanwhile. */
function addFromLibrary(world: EditorWorld, host: number, list: SlotList): void {
  // The joined image ids serve as a fingerprint of the slots. If they read "a,b" on opening and
  // "a,b,c" on choosing, the choice is turned down.
  const shown = () => shownTemplate(world, host)?.images.join();
  const before = shown();
  openLibrary({
    target: list.isSingle()
      ? { kind: "template-slot", index: 0 }
      : { kind: "template-images", slots: list.room() ?? null },
    commit(_action, ids) {
      // Returning false tells the library that nothing was taken; the slots stay as they were
      // changed meanwhile.
      if (shown() !== before) return false;
      list.add(ids);
      return true;
    },
  });
}

function FolderItems(props: { list: SlotList }) {
  const world = useWorld();
  const tree = createFolderTree(world);
  // Climbs to the topmost folder and joins the names on the way back, as in "Trips / Summer /
  // Beach". An unknown id gives an empty path, so a folder whose parent is not found shows just
  // its own name.
  const pathOf = (id: string): string => {
    const folder = tree.get(id);
    const parent = folder?.parentId ? pathOf(folder.parentId) : "";
    return parent ? `${parent} / ${folder!.name}` : (folder?.name ?? "");
  };
  const folders = () =>
    tree
      .all()
      .map(({ id, name }) => ({ id, name, path: pathOf(id) }))
      .sort((a, b) => a.path.localeCompare(b.path));
  const applyFolderToTemplate = async (id: string, name: string) => {
    // Folders below the chosen one are included. Media that lie in no folder are left out.
    const folders = folderWithDescendants(world, id);
    const media = inLibraryOrder(world.assets.values()).filter(
      (asset) => isPictureOrFilm(asset) && asset.folderId && folders.has(asset.folderId),
    );
    try {
      // These media already belong to the project, so the callback just returns their ids. If this
      // step throws, fill is not reached and the slots stay as they are.
      props.list.fill(await importFolderMedia(media, async (asset) => asset.id));
    } catch (error) {
      toast.error(userFacingErrorMessage(error), { description: name });
    }
  };
  return (
    <For each={folders()} fallback={<MenuEmptyItem>No folders in this project</MenuEmptyItem>}>
      {({ id, name, path }) => (
        <DropdownMenuItem onSelect={() => void applyFolderToTemplate(id, name)}>{path}</DropdownMenuItem>
      )}
    </For>
  );
}

/** What a template can show beside files: the scenes of the project, and then what stands on the canvas by itself. */
export function otherScenes(world: EditorWorld, host: number): number[] {
  // Gives 0 for a scene and 1 for anything else. Sorting is stable, so each group keeps its
  // stacking order: loose 7, scene 3, loose 5, scene 9 becomes 3, 9, 7, 5.
  const isLoose = (eid: number) => Number(!hasComponent(world, eid, world.components.Scene));
  return stackingOrderOf(world, null)
    .filter((eid) => canConnectScene(world, host, eid))
    .sort((a, b) => isLoose(a) - isLoose(b));
}

function SceneItems(props: { host: number; list: SlotList }) {
  // Obtaining the key of the chosen entity and adding the reference share one transaction, so both
  // belong to the same step of the history.
  const world = useWorld();
  return (
    <For
      each={otherScenes(world, props.host)}
      fallback={<MenuEmptyItem>No other scenes or loose layers in this project</MenuEmptyItem>}
    >
      {(eid) => (
        <DropdownMenuItem
          onSelect={() =>
            world.history.transaction("Change template images", () =>
              props.list.add([frameReference(ensureEntityKey(world, eid))]),
            )
          }
        >
          {entityDisplayName(world, eid)}
        </DropdownMenuItem>
      )}
    </For>
  );
}
