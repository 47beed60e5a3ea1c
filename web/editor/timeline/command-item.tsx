import { selectEntities } from "@engine/clips";
import { commandKeys, getCommand, isCommandEnabled, runCommand } from "@engine/world/commands";
import { hasComponent } from "@engine/world/core";
import { ContextMenuItem, ContextMenuShortcut } from "@ui/kit";
import { useWorld } from "./panel/list-state";

/** A command for the selection; for a layer beside it, when one is given. */
export function CommandItem(props: { name: string; layer?: number }) {
  const world = useWorld();
  const isBeside = () =>
    props.layer !== undefined && !hasComponent(world, props.layer, world.components.Selected);
  const run = () => {
    if (isBeside()) selectEntities(world, [props.layer!]);
    runCommand(world, props.name);
  };
  return (
    <ContextMenuItem disabled={!isBeside() && !isCommandEnabled(world, props.name)} onSelect={run}>
      {getCommand(props.name).label}
      <ContextMenuShortcut>{commandKeys(props.name)}</ContextMenuShortcut>
    </ContextMenuItem>
  );
}
