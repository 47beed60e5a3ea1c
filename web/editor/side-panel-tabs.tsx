import { cn } from "@ui/kit";
import { createSignal, For } from "solid-js";

/** What the left panel can show, in the order of its tabs. */
const SIDE_PANEL_TABS = [
  { id: "media", label: "Media" },
  { id: "templates", label: "Templates" },
  { id: "chat", label: "Chat" },
] as const;
export type SidePanelTab = (typeof SIDE_PANEL_TABS)[number]["id"];

export const [sidePanelTab, openSidePanelTab] = createSignal<SidePanelTab>("media");

const HELD_MS = 500;
let held: { id: SidePanelTab; timer: ReturnType<typeof setTimeout> } | null = null;

/** Whoever drags something onto another tab, and stays there, wants to put it down in that panel. */
function holdOver(id: SidePanelTab): void {
  if (held?.id === id || id === sidePanelTab()) return;
  letGo();
  const open = () => {
    held = null;
    openSidePanelTab(id);
  };
  held = { id, timer: setTimeout(open, HELD_MS) };
}
function letGo(): void {
  clearTimeout(held?.timer);
  held = null;
}

/** Each panel shows the tabs in its own header. */
export function SidePanelTabs() {
  return (
    <div role="tablist" aria-label="Project" class="flex items-center gap-3">
      <For each={SIDE_PANEL_TABS}>
        {({ id, label }) => (
          <button
            type="button"
            role="tab"
            aria-selected={id === sidePanelTab()}
            class={cn(
              "h-7 rounded-sm text-sm",
              id === sidePanelTab() ? "font-medium" : "text-muted-foreground hover:text-foreground",
            )}
            onClick={() => openSidePanelTab(id)}
            onDragOver={() => holdOver(id)}
            onDragLeave={letGo}
            onDrop={letGo}
          >
            {label}
          </button>
        )}
      </For>
    </div>
  );
}
