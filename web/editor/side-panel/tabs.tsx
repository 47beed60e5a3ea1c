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
          >
            {label}
          </button>
        )}
      </For>
    </div>
  );
}
