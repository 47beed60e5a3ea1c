import { Collaboration } from "@cloud/live";
import { SyncController, saveNow, syncStatus } from "@cloud/sync";
import { keepProgramsSwept } from "@cloud/upkeep";
import { EditorTool } from "@document/world/core";
import { useExport } from "@export/controller";
import { pause } from "@ground/basics";
import { addCloseHandler, tabLeaving } from "@ground/page";
import { importingCount } from "@picture/media/import";
import { useEngine } from "@ui/controls";
import { onCleanup, Show } from "solid-js";

/** Where the person types or chooses something that a fresh start would close. */
const OPEN_THINGS = "input:focus, textarea:focus, [contenteditable]:focus, [role$=dialog], [role=menu]";

/** Keeps the open project in the account of whoever is signed in. */
export function ProjectSyncServices(props: { onNewer: () => void }) {
  const engine = useEngine();
  return (
    <Show when={engine.initialized}>
      <Saver onNewer={props.onNewer} />
    </Show>
  );
}

/** The longest that a closing tab waits for the account. What doesn't arrive is saved when the application starts again. */
const SYNC_FLUSH_DEADLINE_MS = 8000;

/** Whoever goes on at another device finds what was done last. */
async function saveBeforeClosing() {
  // Files take long: they go on when the application starts again.
  if (["saved", "saving", "uploading", "loading"].includes(syncStatus().kind)) {
    await Promise.race([saveNow(), pause(SYNC_FLUSH_DEADLINE_MS)]);
  }
  return { ok: true } as const;
}

function Saver(props: { onNewer: () => void }) {
  const { world } = useEngine();
  const { exporting } = useExport();
  keepProgramsSwept(world);
  onCleanup(addCloseHandler(saveBeforeClosing));
  SyncController(world, {
    isBusy: () =>
      tabLeaving() ||
      exporting() ||
      importingCount() > 0 ||
      world.pointer.state === "pressed" ||
      world.selection.tool === EditorTool.TEXT_EDIT ||
      world.components.Playback.playing[world.selection.scene ?? 0] === 1 ||
      document.querySelector(OPEN_THINGS) !== null,
    reopen: () => props.onNewer(),
  });
  return <Collaboration world={world} />;
}
