/*
 * Shows a notice instead of the chat, with the tabs above it and buttons for the desktop
 * application below. It holds no state and starts nothing.
 */
import { APP_IDENTITY } from "@ground/settings";
import { OpenDesktopAppButtons } from "@ui/controls";
import { SidePanelTabs } from "../side-panel-tabs";

const { name } = APP_IDENTITY;

/** Stands in the chat's place where no agent can run. */
export function ChatDesktopOnlyPanel() {
  // The tabs have to be here because each panel brings its own; without them there would be no way
  // to another panel. The row of buttons is hidden when it has no content, so it leaves no gap.
  return (
    <section data-velk-chat-desktop-only aria-label="Chat" class="flex min-h-0 flex-1 flex-col">
      <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
        <SidePanelTabs />
      </header>
      <div class="mt-2 flex flex-col gap-2 p-3 text-sm leading-[18px]">
        <h2 class="font-medium text-base leading-5">Chat with your own AI in the desktop application</h2>
        <p class="text-muted-foreground">
          There this tab is a chat, in which Claude or ChatGPT edits this project for you: “make the title
          rise in”, “add a story version of this scene”. Every change can be undone.
        </p>
        <p class="text-muted-foreground">
          It uses your own Claude or ChatGPT plan, through Claude Code or Codex. {name} for the desktop runs
          on Linux; sign in with the same account and your projects are there.
        </p>
        <div class="flex flex-wrap gap-2 empty:hidden">
          <OpenDesktopAppButtons />
        </div>
      </div>
    </section>
  );
}
