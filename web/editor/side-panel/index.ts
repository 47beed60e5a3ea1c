export { openSidePanelTab, type SidePanelTab, SidePanelTabs } from "../side-panel-tabs";
export { SidePanel } from "./side-panel";
