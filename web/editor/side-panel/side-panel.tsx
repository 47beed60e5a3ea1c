import { chatPlaces, isChatAvailable } from "@ai/assistant/chat";
import { getLiveEngine } from "@canvas/run/live-engine";
import { sceneOf } from "@document/world/core";
import { ProjectMediaPanel } from "@editor/media/panel";
import { revealMediaUse } from "@editor/media/reveal-use";
import { provide } from "@ground/basics";
import { RemoveFromProjectConfirmDialog } from "@library/assets/removal";
import { DocumentContext, onDemand, useEngine } from "@ui/controls";
import { PageSpinner } from "@ui/kit";
import { type Component, onCleanup, onMount, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { openSidePanelTab, type SidePanelTab, SidePanelTabs, sidePanelTab } from "../side-panel-tabs";
import { ChatDesktopOnlyPanel } from "./chat-desktop-only";

/** Without a connection a panel may not come, and the way back to the others has to stay. */
const OnlyTabs = () => (
  <>
    <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
      <SidePanelTabs />
    </header>
    <PageSpinner label="Loading the panel" class="pt-16" />
  </>
);
const TemplateInsertPanel = onDemand(
  async () => (await import("../templates/insert/panel")).TemplateInsertPanel,
  OnlyTabs,
);
const ChatPanel = onDemand(
  async () => (await import("@ai/assistant/chat/panel/chat-panel")).ChatPanel,
  OnlyTabs,
);
const ChatTab = () => (
  <Show when={isChatAvailable()} fallback={<ChatDesktopOnlyPanel />}>
    <ChatPanel tabs={<SidePanelTabs />} />
  </Show>
);
const PANELS: Record<SidePanelTab, Component> = {
  media: ProjectMediaPanel,
  templates: TemplateInsertPanel,
  chat: ChatTab,
};

provide(chatPlaces, {
  showChat: () => void openSidePanelTab("chat"),
  revealLayer: (world, layer) =>
    revealMediaUse(world, { layer, scene: sceneOf(world, layer) }, () =>
      getLiveEngine()?.camera.fitToSelection(),
    ),
});

/** The panel on the left, below the project's name. */
export function SidePanel() {
  const engine = useEngine();
  // Folders are made where they can be seen, and named.
  const openMedia = ({ type }: Event) => {
    if (sidePanelTab() === "media") return;
    openSidePanelTab("media");
    window.dispatchEvent(new CustomEvent(type, { cancelable: true }));
  };
  onMount(() => window.addEventListener("engine:create-folder", openMedia));
  onCleanup(() => window.removeEventListener("engine:create-folder", openMedia));
  return (
    // One that was open in the last project is loaded already, and would look into this one before it is there.
    <Show when={engine.initialized}>
      <DocumentContext.Provider value={() => engine.world}>
        <Dynamic component={PANELS[sidePanelTab()]} />
        {/* Files are also removed where a fill is chosen, whatever panel is open here. */}
        <RemoveFromProjectConfirmDialog />
      </DocumentContext.Provider>
    </Show>
  );
}
