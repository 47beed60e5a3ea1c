import { ProjectMediaPanel } from "@editor/media/panel";
import { Dynamic } from "solid-js/web";
import { type SidePanelTab, sidePanelTab } from "./tabs";

const PANELS: Record<SidePanelTab, () => ReturnType<typeof ProjectMediaPanel>> = { media: ProjectMediaPanel };

/** The panel on the left, below the project's name. */
export const SidePanel = () => <Dynamic component={PANELS[sidePanelTab()]} />;
