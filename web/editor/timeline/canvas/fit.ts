import { timelineRows } from "@canvas/edit/rows";
import { TIMELINE_METRICS, timelineSceneEnd } from "@document/clips";
import type { EditorWorld } from "@document/world/core";
import { clamp } from "@ground/basics";

const { leftMargin, minResolution, maxResolution } = TIMELINE_METRICS;
/** A short scene does not fill the view when it is opened. */
const SHORTEST_FIT_SECONDS = 12;

interface Fit {
  end: number;
  width: number;
  resolution: number;
  isEmpty: boolean;
}

/** Remembers how each scene was fitted into the view. */
export function createSceneFits(world: EditorWorld) {
  const fits = new Map<number, Fit>();

  return {
    /**
     * All of a scene is in view when it is first shown with something in it. From then on the scale is the person's:
     * a cut never changes it, and in another width an untouched view shows the same stretch.
     */
    fitTimelineZoomOnce(width: number): void {
      const { scene } = world.selection;
      const sceneEnd = timelineSceneEnd(world);
      if (scene === null || sceneEnd === null || !(width > 0)) return;
      const { Timeline } = world.components;
      const known = fits.get(scene);
      const isEmpty = !timelineRows(world).list.length;
      if (known) {
        if (known.width === width && known.isEmpty === isEmpty) return;
        const isUntouched =
          Timeline.resolution[scene] === known.resolution &&
          Timeline.scrollX[scene] === -leftMargin / known.resolution;
        if (!isUntouched) return;
      }
      const end = known && (!known.isEmpty || isEmpty) ? known.end : sceneEnd;
      const widest = width / (SHORTEST_FIT_SECONDS * world.frameRate);
      // The end of the last clip is there to be taken hold of.
      const whole = (width - 2 * leftMargin) / end;
      const resolution = clamp(Math.min(widest, whole), minResolution, maxResolution);
      fits.set(scene, { end, width, resolution, isEmpty });
      Timeline.resolution[scene] = resolution;
      Timeline.scrollX[scene] = -leftMargin / resolution;
    },
    /** The scene on the timeline is fitted anew with the next frame. */
    forget(): void {
      const { scene } = world.selection;
      if (scene !== null) fits.delete(scene);
    },
  };
}
