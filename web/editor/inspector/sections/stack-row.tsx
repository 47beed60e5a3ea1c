/*
 * Draws the row shared by lists of stacked things: a press opens the entry, a button removes it,
 * and a context menu moves, hides or deletes it. Hiding is done here, directly on the entity,
 * while opening, moving and removing are left to the caller's callbacks.
 */
import { attachComponent, detachComponent, hasComponent } from "@document/world/core";
import { PickerRow, useDocumentValue, useWorld } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { type JSX, Show } from "solid-js";

/** One of several things that lie over each other on a layer, such as its shadows or effects. */
export function StackRow(props: {
  /**
   * The entity of the entry itself, not of the layer it lies on, since this is what gets hidden.
   */
  eid: number;
  label: string;
  icon: IconName;
  value: string;
  removeLabel: string;
  onOpen: () => void;
  /** 1 is towards the front. */
  onMove: (by: 1 | -1) => void;
  /**
   * Called by both the remove button and the Delete entry of the menu, so any tidying up that goes
   * with removal belongs in this callback.
   */
  onRemove: () => void;
  /** Entries at the head of the row's menu. */
  menu?: JSX.Element;
}) {
  const world = useWorld();
  const { Hidden } = world.components;
  // Being hidden is the presence of the Hidden component, so the fading of the row and the wording
  // of the menu entry follow the document.
  const isHidden = useDocumentValue(() => hasComponent(world, props.eid, Hidden));
  // Picks the function by the state at the moment of the press: a hidden entry loses the
  // component, a visible one gains it.
  const toggleHidden = () => (isHidden() ? detachComponent : attachComponent)(world, props.eid, Hidden);
  return (
    <ContextMenu>
      <ContextMenuTrigger
        as={PickerRow}
        label={props.label}
        icon={<Icon name={props.icon} />}
        value={props.value}
        class={isHidden() ? "opacity-50" : undefined}
        onClick={() => props.onOpen()}
      >
        <TooltipIconButton
          icon="close-remove-small"
          label={props.removeLabel}
          onClick={() => props.onRemove()}
        />
      </ContextMenuTrigger>
      <ContextMenuContent>
        <Show when={props.menu}>
          {(entries) => (
            <>
              {entries()}
              <ContextMenuSeparator />
            </>
          )}
        </Show>
        <ContextMenuItem onSelect={() => props.onMove(1)}>Move up</ContextMenuItem>
        <ContextMenuItem onSelect={() => props.onMove(-1)}>Move down</ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={toggleHidden}>{isHidden() ? "Unhide" : "Hide"}</ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={() => props.onRemove()}>Delete</ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}
