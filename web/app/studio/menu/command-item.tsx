import { commandKeys, getCommand, isCommandEnabled, runCommand } from "@document/commands";
import { useEngine } from "@ui/controls";
import { DropdownMenuItem, DropdownMenuShortcut } from "@ui/kit";

/** A menu entry for a command of the table: its keys, and whether there is anything to do. */
export function CommandItem(props: { name: string; label?: string; disabled?: boolean }) {
  const { world } = useEngine();
  return (
    <DropdownMenuItem
      disabled={props.disabled || !isCommandEnabled(world, props.name)}
      onSelect={() => runCommand(world, props.name)}
    >
      {props.label ?? getCommand(props.name).label}
      <DropdownMenuShortcut>{commandKeys(props.name)}</DropdownMenuShortcut>
    </DropdownMenuItem>
  );
}
