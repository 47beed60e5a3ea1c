/*
 * Builds the context menu of one timeline row. A row of zoom clips offers nothing but their
 * removal; other rows get tag toggles, commands and deletion, aimed at what the row stands for.
 * Mute, hide and delete reach the whole selection when that layer is part of it, while solo
 * concerns the one layer.
 */
import type { PlacedRow } from "@canvas/edit/rows";
import { selectionTargetOf } from "@canvas/edit/selection";
import { hasSelectedGroup, planUseAsMask } from "@document/clips";
import { deleteLayers } from "@document/commands";
import { hasComponent } from "@document/world/core";
import { CommandItem } from "@editor/command-item";
import { ContextMenuItem, ContextMenuSeparator } from "@ui/kit";
import { Show } from "solid-js";
import { layersOfMenu, toggleSolo, toggleTag } from "./layer-row";
import { useWorld } from "./list-state";

export function LayerMenu(props: { placed: PlacedRow }) {
  const world = useWorld();
  const { IsMask, Muted, Soloed, Hidden, Group, Selected } = world.components;
  const { eid, velkZoomClips } = props.placed.row;
  const target = selectionTargetOf(world, eid);
  const has = (tag: Parameters<typeof hasComponent>[2]) => hasComponent(world, target, tag);
  // For a selected layer, a group anywhere in the selection is enough, even if the layer itself is
  // none.
  const canUngroup = () => has(Group) || (has(Selected) && hasSelectedGroup(world));
  // An unselected layer is planned for alone; for a selected one no list is passed. A null plan
  // hides the entry.
  const canMask = () => !has(IsMask) && planUseAsMask(world, has(Selected) ? undefined : [target]) !== null;
  const item = (label: string, action: () => void, danger = false) => (
    <ContextMenuItem danger={danger} onSelect={action}>
      {label}
    </ContextMenuItem>
  );
  // The label serves as the name of the undo step too. Which layers are affected is worked out on
  // choosing the entry, not when the menu is built.
  const toggle = (label: string, tag: typeof Muted) =>
    item(label, () => toggleTag(world, target, tag, label, layersOfMenu(world, target)));
  return (
    <Show
      when={!velkZoomClips}
      fallback={item(
        "Remove all zooms",
        () => deleteLayers(world, velkZoomClips ?? [], "Remove all zooms"),
        true,
      )}
    >
      {toggle(has(Muted) ? "Unmute" : "Mute", Muted)}
      {item(has(Soloed) ? "Unsolo" : "Solo", () => toggleSolo(world, target))}
      {toggle(has(Hidden) ? "Unhide" : "Hide", Hidden)}
      <ContextMenuSeparator />
      <CommandItem name="bring-to-front" layer={target} />
      <CommandItem name="send-to-back" layer={target} />
      <ContextMenuSeparator />
      <CommandItem name="group" layer={target} />
      <Show when={canUngroup()}>
        <CommandItem name="ungroup" layer={target} />
      </Show>
      <Show when={canMask()}>
        <CommandItem name="use-as-mask" layer={target} />
      </Show>
      <Show when={has(IsMask)}>
        <CommandItem name="release-mask" layer={target} />
      </Show>
      <ContextMenuSeparator />
      {item("Delete", () => deleteLayers(world, layersOfMenu(world, target), "Delete layer"))}
    </Show>
  );
}
