import "./commands";
import { CommandItem } from "@editor/command-item";
import { editedTextAt, endTyping } from "@engine/canvas/tools/text";
import { useLiveValue } from "@engine/live";
import { isCommandEnabled } from "@engine/world/commands";
import type { EditorWorld } from "@engine/world/core";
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

/** What can be done with the selection and the open scene, in this order. Only what is possible is shown. */
const CANVAS_COMMANDS = [
  "block-1-1",
  "block-1-2",
  "block-2-1",
  "block-2-2",
  "delete-block",
  "group",
  "sequence",
  "ungroup",
  "create-scene",
  "reveal-in-media",
  "frame-ai",
  "bring-to-front",
  "send-to-back",
  "use-as-mask",
  "release-mask",
  "add-adjustment-layer",
  "fit-to-scene",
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
        <CanvasContextMenu />
        <CommandItem name="undo" />
        <CommandItem name="redo" />
        <ContextMenuSeparator />
        <CommandItem name="cut" />
        <CommandItem name="copy" />
        <CommandItem name="paste" />
        <LayerItems />
        <CommandItem name="select-all" />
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

function LayerItems() {
  const commands = useOffered(LAYER_COMMANDS);
  return <For each={commands()}>{(name) => <CommandItem name={name} />}</For>;
}

function CanvasContextMenu() {
  const copies = useOffered(COPY_AS);
  const commands = useOffered(CANVAS_COMMANDS);
  return (
    <>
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
      <For each={commands()}>{(name) => <CommandItem name={name} />}</For>
      <Show when={copies().length || commands().length}>
        <ContextMenuSeparator />
      </Show>
    </>
  );
}
