import { keepSavedInAccount } from "@cloud/sync";
import { keepProgramsSwept } from "@cloud/upkeep";
import { importingCount } from "@engine/media/import";
import { EditorTool } from "@engine/world/core";
import { useExport } from "@export/controller";
import { useEngine } from "@ui/controls";
import { Show } from "solid-js";

/** Where the person types or chooses something that a fresh start would close. */
const OPEN_THINGS = "input:focus, textarea:focus, [contenteditable]:focus, [role$=dialog], [role=menu]";

/** Keeps the open project in the account of whoever is signed in. */
export function AccountSaver(props: { onNewer: () => void }) {
  const engine = useEngine();
  return (
    <Show when={engine.initialized}>
      <Saver onNewer={props.onNewer} />
    </Show>
  );
}

function Saver(props: { onNewer: () => void }) {
  const { world } = useEngine();
  const { exporting } = useExport();
  keepProgramsSwept(world);
  keepSavedInAccount(world, {
    isBusy: () =>
      exporting() ||
      importingCount() > 0 ||
      world.pointer.state === "pressed" ||
      world.selection.tool === EditorTool.TEXT_EDIT ||
      world.components.Playback.playing[world.selection.scene ?? 0] === 1 ||
      document.querySelector(OPEN_THINGS) !== null,
    reopen: () => props.onNewer(),
  });
  return null;
}
