/*
 * Registers on import a strip and a label for recordings and for screen content. Each space
 * function gives 0 without content, so no room is held.
 */
import { registerTimelineLabel, registerTimelineOverlay } from "../overlays";
import { contentOnTimeline } from "./film-on-screen";
import { recordingOnTimeline } from "./recording";
import { SCREEN_SPACE, ScreenLabel, ScreenStrip } from "./screen-strip";
import { RecordingLabel, RecordingStrip, STRIP_SPACE } from "./strip";

registerTimelineOverlay(RecordingStrip, (world) => (recordingOnTimeline(world) ? STRIP_SPACE : 0));
registerTimelineLabel(RecordingLabel);
registerTimelineOverlay(ScreenStrip, (world) => (contentOnTimeline(world) ? SCREEN_SPACE : 0));
registerTimelineLabel(ScreenLabel);
