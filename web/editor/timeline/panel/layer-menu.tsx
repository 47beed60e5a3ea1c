import {
  groupSelection,
  hasSelectedGroup,
  planUseAsMask,
  selectEntities,
  ungroupSelection,
  useSelectionAsMask,
} from "@engine/clips";
import { keysLabel } from "@engine/world/commands";
import {
  activateScene,
  ChildOf,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  entityExists,
  hasComponent,
  noneOf,
  notifySelectionChanged,
  queryEntities,
  reorderSelection,
} from "@engine/world/core";
import { ContextMenuItem, ContextMenuSeparator, ContextMenuShortcut } from "@ui/kit";
import { Show } from "solid-js";
import type { PlacedRow } from "../canvas/rows";
import { selectionTargetOf } from "../selection";
import { toggleSolo, toggleTag } from "./layer-row";
import { useWorld } from "./list-state";

/** What the menu acts on: the selection if the layer is part of it, else the layer alone. */
function selectFor(world: EditorWorld, eid: number): void {
  if (!hasComponent(world, eid, world.components.Selected)) selectEntities(world, [eid]);
}

function removeLayers(world: EditorWorld, eids: readonly number[]): void {
  const { Scene, Geometry, Deleted } = world.components;
  const { scene } = world.selection;
  if (scene !== null && eids.includes(scene)) {
    const others = queryEntities(world, [Scene, Geometry, noneOf(Deleted, ChildOf("*"))]);
    activateScene(world, others.find((eid) => eid !== scene) ?? null);
  }
  world.history.transaction(eids.length > 1 ? "Remove all zooms" : "Remove layer", () => {
    for (const eid of eids) if (entityExists(world, eid)) deleteEntity(world, eid);
  });
  notifySelectionChanged(world);
}

export function LayerMenu(props: { placed: PlacedRow }) {
  const world = useWorld();
  const { IsMask, Muted, Soloed, Hidden, Group, Selected } = world.components;
  const { eid, velkZoomClips } = props.placed.row;
  const target = selectionTargetOf(world, eid);
  const has = (tag: Parameters<typeof hasComponent>[2]) => hasComponent(world, target, tag);
  const canUngroup = () => has(Group) || (has(Selected) && hasSelectedGroup(world));
  const canMask = () => !has(IsMask) && has(Selected) && planUseAsMask(world) !== null;
  const toggle = (label: string, tag: typeof Muted) =>
    item(label, () => toggleTag(world, target, tag, label));
  const item = (label: string, action: () => void, keys?: string) => (
    <ContextMenuItem onSelect={action}>
      {label}
      <Show when={keys}>{(known) => <ContextMenuShortcut>{keysLabel(known())}</ContextMenuShortcut>}</Show>
    </ContextMenuItem>
  );
  const onSelection = (action: (current: EditorWorld) => unknown) => () => {
    selectFor(world, target);
    action(world);
  };
  return (
    <Show
      when={!velkZoomClips}
      fallback={item("Remove all zooms", () => removeLayers(world, velkZoomClips ?? []))}
    >
      {toggle(has(Muted) ? "Unmute" : "Mute", Muted)}
      {item(has(Soloed) ? "Unsolo" : "Solo", () => toggleSolo(world, target))}
      {toggle(has(Hidden) ? "Unhide" : "Hide", Hidden)}
      <ContextMenuSeparator />
      {item(
        "Bring to front",
        onSelection((current) => reorderSelection(current, "front")),
        "]",
      )}
      {item(
        "Send to back",
        onSelection((current) => reorderSelection(current, "back")),
        "[",
      )}
      <ContextMenuSeparator />
      {item(
        "Group",
        onSelection((current) => groupSelection(current)),
        "Mod+G",
      )}
      <Show when={canUngroup()}>{item("Ungroup", onSelection(ungroupSelection), "Shift+Mod+G")}</Show>
      <Show when={canMask()}>{item("Use as mask", onSelection(useSelectionAsMask), "Ctrl+Mod+M")}</Show>
      <Show when={has(IsMask)}>{item("Release mask", () => detachComponent(world, target, IsMask))}</Show>
      <ContextMenuSeparator />
      {item("Remove", () => removeLayers(world, [target]))}
    </Show>
  );
}
