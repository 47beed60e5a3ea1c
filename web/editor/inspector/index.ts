export { AudioMixerPanel } from "./audio/mixer";
export { InspectorPanel } from "./inspector-panel";
export { ScrollArea } from "./scroll-area";
export { provideInspectorSources } from "./sources";
