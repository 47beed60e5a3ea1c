import { getLiveEngine } from "@canvas/run/live-engine";
import { registerCommands } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import { timelineControllerOf } from "./controller-of";

const zoomBy = (factor: number) => (world: EditorWorld) => {
  const engine = getLiveEngine();
  if (engine?.world === world) timelineControllerOf(engine).zoomBy(factor);
};

const hasScene = (world: EditorWorld): boolean => world.selection.scene !== null;

// With Control or Command the same keys zoom the canvas.
registerCommands([
  {
    name: "zoom-timeline-in",
    label: "Zoom in on the timeline",
    keys: ["=", "+"],
    repeats: "in steps",
    enabled: hasScene,
    perform: zoomBy(1.25),
  },
  {
    name: "zoom-timeline-out",
    label: "Zoom out of the timeline",
    keys: ["-"],
    repeats: "in steps",
    enabled: hasScene,
    perform: zoomBy(0.8),
  },
]);
