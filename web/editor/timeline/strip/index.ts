import { registerTimelineLabel, registerTimelineOverlay } from "../overlays";
import { recordingOnTimeline } from "./recording";
import { RecordingLabel, RecordingStrip, STRIP_SPACE } from "./strip";

registerTimelineOverlay(RecordingStrip, (world) => (recordingOnTimeline(world) ? STRIP_SPACE : 0));
registerTimelineLabel(RecordingLabel);
