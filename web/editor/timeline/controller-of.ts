import type { EditorEngine } from "@canvas/run";
import { useEngine } from "@ui/controls";
import { createTimelineController, type TimelineController } from "./canvas/controller";

const controllers = new WeakMap<EditorEngine, TimelineController>();

/** The timeline of a project: its layer list and its canvas share one controller. */
export function timelineControllerOf(engine: EditorEngine): TimelineController {
  let controller = controllers.get(engine);
  if (!controller) {
    controller = createTimelineController({ world: engine.world, isRunning: () => engine.running });
    controllers.set(engine, controller);
  }
  return controller;
}

export const useTimeline = (): TimelineController => timelineControllerOf(useEngine());
