import { registerCanvasExclusion } from "@canvas/snap";
import { isZoomClip } from "@document/clips";

// They stand on the timeline alone; on the canvas they would lie over the whole recording.
registerCanvasExclusion(isZoomClip);
