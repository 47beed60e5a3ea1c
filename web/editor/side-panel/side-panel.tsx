import { ProjectMediaPanel } from "@editor/media/panel";
import { onDemand } from "@ui/controls";
import type { Component } from "solid-js";
import { Dynamic } from "solid-js/web";
import { type SidePanelTab, sidePanelTab } from "./tabs";

const TemplatesPanel = onDemand(async () => (await import("../templates/insert/panel")).TemplatesPanel);
const PANELS: Record<SidePanelTab, Component> = { media: ProjectMediaPanel, templates: TemplatesPanel };

/** The panel on the left, below the project's name. */
export const SidePanel = () => <Dynamic component={PANELS[sidePanelTab()]} />;
