/*
 * Offers the export commands and a submenu that exports one chosen scene. The two commands go
 * through the command table, while the submenu asks the export controller directly, with a
 * configuration made for that scene when it is chosen.
 */
import { useLiveQuery } from "@document/live";
import { ChildOf, noneOf } from "@document/world/core";
import { exportConfigFor, useExport } from "@export/controller";
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  MenuEmptyItem,
} from "@ui/kit";
import { For } from "solid-js";
import { CommandItem } from "./command-item";

export function StudioExportMenu() {
  return (
    <>
      <CommandItem name="export-scene" />
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>Export specific scene</DropdownMenuSubTrigger>
        <DropdownMenuSubContent class="min-w-43 max-w-80">
          <ExportSceneMenu />
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
      <CommandItem name="export-frame" />
    </>
  );
}

function ExportSceneMenu() {
  const { world, exportScene } = useExport();
  const { Deleted, Geometry, Name, Playback, Scene } = world.components;
  // Scenes that are deleted or lie inside a parent are left out. The query is live, so the list
  // follows the project.
  const scenes = useLiveQuery([Geometry, Playback, Scene, noneOf(Deleted, ChildOf("*"))]);
  // A scene without a name is called by its place in the list: the third is "Scene 3".
  return (
    <For each={scenes()} fallback={<MenuEmptyItem>No scenes available</MenuEmptyItem>}>
      {(scene, at) => (
        <DropdownMenuItem onSelect={() => exportScene(scene, exportConfigFor(world, scene))}>
          <span class="truncate">{Name[scene] || `Scene ${at() + 1}`}</span>
        </DropdownMenuItem>
      )}
    </For>
  );
}
