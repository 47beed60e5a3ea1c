import { ProjectMediaPanel } from "@editor/media/panel";
import { DocumentContext, onDemand, useEngine } from "@ui/controls";
import { type Component, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { type SidePanelTab, sidePanelTab } from "./tabs";

const TemplatesPanel = onDemand(async () => (await import("../templates/insert/panel")).TemplatesPanel);
const PANELS: Record<SidePanelTab, Component> = { media: ProjectMediaPanel, templates: TemplatesPanel };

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
