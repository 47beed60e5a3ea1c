import { registerCanvasExclusion } from "@engine/canvas/snap";
import { isZoomClip } from "@engine/clips";

// They stand on the timeline alone; on the canvas they would lie over the whole recording.
registerCanvasExclusion(isZoomClip);
