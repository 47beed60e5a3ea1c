export { timelineControllerOf, useTimeline } from "./controller-of";
export { clearSelection, selectionTargetOf, selectLayerRow } from "./selection";
export { openSubItem, registerShaderLabel, registerSubItemOpener, subItemLabel } from "./sub-items";
export { TimelineRoot } from "./timeline-root";
