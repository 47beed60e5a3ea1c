/*
 * Offers the inspector's parts, with the mixer behind a dynamic import.
 */
import { onDemand } from "@ui/controls";

export { InspectorPanel } from "./inspector-panel";
export { ScrollArea } from "./scroll-area";

export const AudioMixerPanel = onDemand(async () => (await import("./audio/mixer")).AudioMixerPanel);
