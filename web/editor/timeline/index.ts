import "./ease-commands";
import "./strip";
import "./zoom-commands";

export { timelineControllerOf, useTimeline } from "./controller-of";
export { getLayerIcon } from "./panel/layer-icon";
export { showsAudioMixer, TimelinePanel, toggleAudioMixer } from "./panel/timeline-panel";
export { openSubItem, registerSubItemOpener, shaderNames, subItemLabel } from "./sub-items";
export { TimeSection } from "./time-section";
export { TimelineRoot } from "./timeline-root";
