import "./commands";
import { editedTextAt, endTyping } from "@canvas/tools/text";
import { isCommandEnabled } from "@document/commands";
import { useLiveValue } from "@document/live";
import type { EditorWorld } from "@document/world/core";
import { CommandItem } from "@editor/command-item";
import { useEngine } from "@ui/controls";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuSeparator,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
  openTextMenu,
} from "@ui/kit";
import { createMemo, createSignal, For, type ParentProps, Show } from "solid-js";

const COPY_AS = ["copy-png", "copy-properties", "paste-properties", "copy-animation", "paste-animation"];

/** What can be done with the selected layers. Only what is possible is shown, here and in the next list. */
const ORDER_COMMANDS = [
  "bring-to-front",
  "send-to-back",
  "group",
  "sequence",
  "ungroup",
  "use-as-mask",
  "release-mask",
  "fit-to-scene",
  "reveal-in-media",
];

/** What can be done with the open scene. */
const SCENE_COMMANDS = [
  "block-1-1",
  "block-1-2",
  "block-2-1",
  "block-2-2",
  "delete-block",
  "create-scene",
  "frame-ai",
  "add-adjustment-layer",
  "export-frame",
  "set-thumbnail",
  "copy-layout-guides",
  "paste-layout-guides",
  "play-all-scenes",
  "pause-all-scenes",
];

/** What is done with layers, in the same order in each menu that is about them. */
const LAYER_COMMANDS = ["duplicate", "split", "delete"];

/** These would do nothing without a scene or a selection, though their keys always belong to them. */
const NEEDS_SCENE = ["export-frame", "copy-png"];

const isOffered = (world: EditorWorld, name: string): boolean =>
  isCommandEnabled(world, name) &&
  (isCommandEnabled(world, "copy") ||
    (!LAYER_COMMANDS.includes(name) && (!NEEDS_SCENE.includes(name) || world.selection.scene !== null)));

const isInDialog = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && target.closest("[role=dialog]") !== null;

/** The menu of the editor's page, for wherever no other one opens. */
export function EditMenu(props: ParentProps) {
  const { world } = useEngine();
  const [isForDialog, setForDialog] = createSignal(false);

  function chooseMenu(event: MouseEvent) {
    setForDialog(isInDialog(event.target));
    const text = editedTextAt(world, event);
    if (!text) return;
    openTextMenu(text, event, (write) => {
      endTyping();
      write();
      endTyping();
    });
  }
  return (
    <ContextMenu>
      <ContextMenuTrigger
        data-slot="edit-menu-trigger"
        class="contents"
        disabled={isForDialog()}
        ref={(element: HTMLElement) => element.addEventListener("contextmenu", chooseMenu, { capture: true })}
      >
        {props.children}
      </ContextMenuTrigger>
      <ContextMenuContent class="min-w-[200px]">
        <CommandItem name="cut" />
        <CommandItem name="copy" />
        <CommandItem name="paste" />
        <CommandItems names={LAYER_COMMANDS} />
        <CopyAsMenu />
        <CommandItem name="select-all" />
        <CommandItems names={ORDER_COMMANDS} isApart />
        <CommandItems names={SCENE_COMMANDS} isApart />
      </ContextMenuContent>
    </ContextMenu>
  );
}

/** The press that opened the menu selects a layer one frame later, so this goes on looking. */
function useOffered(names: readonly string[]) {
  const { world } = useEngine();
  const offered = (live: EditorWorld) => names.filter((name) => isOffered(live, name)).join();
  const found = useLiveValue(offered, offered(world));
  return createMemo(() => found().split(",").filter(Boolean));
}

/** Those that are possible now, if wanted with a seam before the first. */
function CommandItems(props: { names: readonly string[]; isApart?: boolean }) {
  const commands = useOffered(props.names);
  return (
    <>
      <Show when={props.isApart && commands().length}>
        <ContextMenuSeparator />
      </Show>
      <For each={commands()}>{(name) => <CommandItem name={name} />}</For>
    </>
  );
}

function CopyAsMenu() {
  const copies = useOffered(COPY_AS);
  return (
    <Show when={copies().length}>
      <ContextMenuSub>
        <ContextMenuSubTrigger>Copy/Paste as</ContextMenuSubTrigger>
        <ContextMenuSubContent class="min-w-[200px]">
          <For each={copies()}>
            {(name, at) => (
              <>
                <CommandItem name={name} />
                <Show when={name === "copy-png" && at() < copies().length - 1}>
                  <ContextMenuSeparator />
                </Show>
              </>
            )}
          </For>
        </ContextMenuSubContent>
      </ContextMenuSub>
    </Show>
  );
}
