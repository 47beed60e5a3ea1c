export { SidePanel } from "./side-panel";
export { openSidePanelTab, type SidePanelTab, SidePanelTabs } from "./tabs";
