import { ProjectMediaPanel } from "@editor/media/panel";
import type { Component } from "solid-js";
import { Dynamic } from "solid-js/web";
import { TemplatesPanel } from "../templates/insert/panel";
import { type SidePanelTab, sidePanelTab } from "./tabs";

const PANELS: Record<SidePanelTab, Component> = { media: ProjectMediaPanel, templates: TemplatesPanel };

/** The panel on the left, below the project's name. */
export const SidePanel = () => <Dynamic component={PANELS[sidePanelTab()]} />;
