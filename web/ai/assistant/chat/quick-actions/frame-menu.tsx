/*
 * Shows the menu of AI actions beside whichever frame button was pressed, and opens the chat with
 * the chosen one. The buttons exist only while Menu is mounted, as it makes the offer that they
 * wait for. A choice is only noted at first and runs after the menu has closed.
 */
import { isLive, selectOnly } from "@document/world/core";
import { useEngine } from "@ui/controls";
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuSeparator } from "@ui/kit";
import { createEffect, createSignal, For, on, onCleanup, onMount, Show } from "solid-js";
import { isAssistantReady, isChatAvailable, probeAssistantReadiness } from "../host/chat-host";
import { openChatForFrame } from "../panel/conversation";
import { chatPlaces } from "../places";
import { FRAME_QUICK_ACTIONS, type FrameQuickAction } from "./actions";
import { closeFrameMenu, offerFrameMenus, openMenu } from "./frame-button";

/** What the button on each frame's label opens. Only where there is a chat, whose answers end with the project. */
export function FrameAiMenu() {
  return (
    <Show when={isChatAvailable()}>
      <Menu />
    </Show>
  );
}

function Menu() {
  const { world } = useEngine();
  // Only a clear no disables the actions; while the answer is unknown they stay open to use.
  const isReady = () => isAssistantReady() !== false;
  /** It may be that nobody answers yet: then everything is offered. */
  const probe = (force: boolean) => void probeAssistantReadiness(force).catch(() => {});
  onMount(() => probe(false));
  // The offer starts right here; what is registered for cleanup is the function that withdraws it.
  onCleanup(offerFrameMenus());
  createEffect(
    on(openMenu, (menu) => {
      // Asked again at each opening until the assistant is ready, and forced only after a no, so
      // that a connection made meanwhile is noticed.
      if (menu && !isAssistantReady()) probe(isAssistantReady() === false);
    }),
  );

  /** Runs once the menu has closed, which would take the focus from what it opens. */
  let chosen: (() => void) | null = null;
  /** The menu fades where it was. */
  const [box, setBox] = createSignal({ x: 0, y: 0, width: 0, height: 0 });
  // Closing sets openMenu to null, which leaves the last box in place.
  createEffect(() => openMenu() && setBox(openMenu()!.box));

  const choose = (action?: FrameQuickAction) => {
    // Read now, because openMenu is already null when the noted choice runs. The frame may be
    // deleted by then, hence the check inside.
    const frame = openMenu()?.frame;
    chosen = () => {
      if (frame === undefined || !isLive(world, frame)) return;
      // Quoted as JSON further down, a name with quotation marks can't blur where it ends: the
      // agent reads "Opening" (id 12).
      const name = world.components.Name[frame] || "Scene";
      selectOnly(world, frame);
      openChatForFrame({
        frame: { id: frame, name },
        fresh: action !== undefined,
        ...action?.request(`${JSON.stringify(name)} (id ${frame})`),
      });
    };
  };
  return (
    <DropdownMenu
      open={openMenu() !== null}
      onOpenChange={(open) => !open && closeFrameMenu()}
      getAnchorRect={box}
      placement="right-start"
      gutter={8}
      modal={false}
    >
      <DropdownMenuContent
        aria-label="AI actions"
        class="w-50"
        onCloseAutoFocus={(event) => {
          // Otherwise the closing menu would move the focus itself.
          event.preventDefault();
          const run = chosen;
          // Emptied before it runs, so that a later menu closed without a choice doesn't repeat
          // it.
          chosen = null;
          if (run) setTimeout(run);
        }}
      >
        <Show when={!isReady()}>
          <DropdownMenuItem onSelect={() => (chosen = chatPlaces.showChat)}>Connect AI</DropdownMenuItem>
          <DropdownMenuSeparator />
        </Show>
        <For each={FRAME_QUICK_ACTIONS}>
          {(action) => (
            <DropdownMenuItem disabled={!isReady()} onSelect={() => choose(action)}>
              {action.label}
            </DropdownMenuItem>
          )}
        </For>
        <DropdownMenuSeparator />
        <DropdownMenuItem disabled={!isReady()} onSelect={() => choose()}>
          Open chat
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
