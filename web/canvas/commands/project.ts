/*
 * Holds the commands that concern the project as a whole: history, pasting, import, export and
 * saving. Some do their work here, others send a cancelable event to the window. Import and save
 * combine the two: a listener that cancels the event takes over, and otherwise the code here
 * carries on.
 */
import { draft } from "@document/commands/draft";
import { isMac } from "@document/commands/keys";
import type { Command } from "@document/commands/table";
import { afterTemplateClones } from "@document/commands/template-copies";
import type { EditorWorld } from "@document/world/core";
import { openFilePicker } from "@ground/desktop";
import { createFolderTree, importMediaFiles } from "@picture/media/import";
import { paste } from "./paste";

/** What the page lets people select, such as a message or a prompt, is copied by the browser. */
export function hasCopyableTextSelection(): boolean {
  const selection = getSelection();
  const anchor = selection?.anchorNode;
  // A selection of nothing but white space doesn't count, so Mod+C stays free for the other copy
  // commands.
  if (!selection || selection.isCollapsed || !selection.toString().trim() || !anchor) return false;
  // The anchor is often a text node, which has no closest, so its parent element is asked. Where
  // the selection began decides, not where it ends.
  const element = anchor instanceof Element ? anchor : anchor.parentElement;
  return element?.closest("[data-velk-text-copy], .select-text") != null;
}

/** Panels take part by listening on the window; the answer tells whether one took the matter over. */
const announce = (name: string): boolean =>
  !window.dispatchEvent(new CustomEvent(`engine:${name}`, { cancelable: true }));

async function importFiles(world: EditorWorld): Promise<void> {
  if (announce("import-assets")) return;
  const files = await openFilePicker();
  // The folder is looked up after the picker has closed, so the files go to the one that is
  // current then.
  await importMediaFiles(world, files, { folderId: createFolderTree(world).currentId() });
}

/** Whatever was changed reaches the disk now instead of soon. */
async function save(world: EditorWorld): Promise<void> {
  if (announce("save")) return;
  // Both flushes start together, and the promise resolves when the two are done.
  await Promise.all([world.store.queue.flush(), world.store.worldState.flush()]);
}

export const projectCommands: readonly Command[] = [
  {
    name: "undo",
    label: "Undo",
    keys: ["Mod+Z"],
    repeats: "in steps",
    // A text that is being edited ends first and is then taken back.
    enabled: (world) => draft.canUndo(world) || world.history.canUndo || world.history.isTransacting,
    perform(world) {
      // The draft goes first; the history is touched only when the draft had nothing to take back.
      if (!draft.undo(world)) afterTemplateClones(world.history.undo);
    },
  },
  {
    name: "redo",
    label: "Redo",
    keys: isMac() ? ["Shift+Mod+Z"] : ["Shift+Mod+Z", "Mod+Y"],
    repeats: "in steps",
    enabled: (world) => draft.canRedo(world) || world.history.canRedo,
    perform(world) {
      if (!draft.redo(world)) afterTemplateClones(world.history.redo);
    },
  },
  {
    name: "copy-page-text",
    label: "Copy text",
    keys: ["Mod+C", "Shift+Mod+C", "Alt+Mod+C"],
    first: true,
    enabled: hasCopyableTextSelection,
    // Does no copying of its own. The entry claims the keys while page text is selected and
    // answers false.
    perform: () => false,
  },
  { name: "paste", label: "Paste", keys: ["Mod+V"], perform: paste },
  { name: "copy-png", label: "Copy as PNG", keys: ["Shift+Mod+C"], perform: () => void announce("copy-png") },
  { name: "import", label: "Import…", keys: ["Mod+I"], perform: (world) => void importFiles(world) },
  {
    name: "new-folder",
    label: "New folder",
    keys: ["Shift+Mod+N"],
    // The answer of announce is dropped, here and for the exports: with no listener, nothing
    // happens.
    perform: () => void announce("create-folder"),
  },
  {
    name: "export-scene",
    label: "Export scene…",
    keys: ["Mod+E"],
    perform: () => void announce("export-scene"),
  },
  {
    name: "export-frame",
    label: "Export current frame",
    keys: ["Shift+Mod+E"],
    perform: () => void announce("export-frame"),
  },
  { name: "save", label: "Save", keys: ["Mod+S"], whileTyping: true, perform: (world) => void save(world) },
];
