import { selectEntitiesOnly } from "@document/clips";
import { commandKeys, getCommand, isCommandEnabled, keysNow, runCommand } from "@document/commands";
import { useLiveValue } from "@document/live";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { useEngine } from "@ui/controls";
import { ContextMenuItem, ContextMenuShortcut } from "@ui/kit";

/** A command in a context menu. It acts on the selection, or on a layer beside it when one is given. */
export function CommandItem(props: { name: string; label?: string; layer?: number }) {
  const { world } = useEngine();
  const isBeside = (live: EditorWorld) =>
    props.layer !== undefined && !hasComponent(live, props.layer, live.components.Selected);
  const canRun = (live: EditorWorld) => isBeside(live) || isCommandEnabled(live, props.name);
  // The press that opened the menu selects a layer one frame later, so this goes on looking.
  const isEnabled = useLiveValue(canRun, canRun(world));
  const keys = useLiveValue((live) => keysNow(live, props.name), keysNow(world, props.name));
  const run = () => {
    if (isBeside(world)) selectEntitiesOnly(world, [props.layer!]);
    runCommand(world, props.name);
  };
  return (
    <ContextMenuItem disabled={!isEnabled()} onSelect={run}>
      {props.label ?? getCommand(props.name).label}
      <ContextMenuShortcut>{isBeside(world) ? commandKeys(props.name) : keys()}</ContextMenuShortcut>
    </ContextMenuItem>
  );
}
