import { ProjectMediaPanel } from "@editor/media/panel";
import { DocumentContext, onDemand, useEngine } from "@ui/controls";
import { type Component, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { type SidePanelTab, SidePanelTabs, sidePanelTab } from "./tabs";

const TemplateInsertPanel = onDemand(
  async () => (await import("../templates/insert/panel")).TemplateInsertPanel,
  // Without a connection it may not come, and the way back to the other panel has to stay.
  () => (
    <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
      <SidePanelTabs />
    </header>
  ),
);
const PANELS: Record<SidePanelTab, Component> = { media: ProjectMediaPanel, templates: TemplateInsertPanel };

/** The panel on the left, below the project's name. */
export function SidePanel() {
  const engine = useEngine();
  return (
    // One that was open in the last project is loaded already, and would look into this one before it is there.
    <Show when={engine.initialized}>
      <DocumentContext.Provider value={() => engine.world}>
        <Dynamic component={PANELS[sidePanelTab()]} />
      </DocumentContext.Provider>
    </Show>
  );
}
