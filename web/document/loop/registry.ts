import type { CameraController } from "@document/camera";
import type { EditorWorld } from "@document/world/core";
import { createSlots, NEEDED } from "@ground/basics";

/** The frame's systems, in the order in which they run. The names are also the profiler's. */
export const FRAME_SYSTEM_NAMES = [
  "input",
  "playback",
  "velkEndAnchor",
  "motion",
  "velkTextMeasure",
  "transform",
  "render",
  "hud",
  "syncDom",
] as const;
export type FrameSystemName = (typeof FRAME_SYSTEM_NAMES)[number];
export type FrameSystem = (world: EditorWorld) => void;

const nothing = () => {};

export const frameSystems = createSlots<Record<FrameSystemName, FrameSystem>>("frame", {
  input: NEEDED,
  playback: NEEDED,
  velkEndAnchor: NEEDED,
  motion: NEEDED,
  // Documents are changed where nothing is drawn, too.
  velkTextMeasure: nothing,
  transform: NEEDED,
  render: NEEDED,
  hud: NEEDED,
  syncDom: NEEDED,
});

/** Runs one system by hand, as offline rendering does. */
export const runFrameSystem = (world: EditorWorld, name: FrameSystemName): void => frameSystems[name](world);

export interface PerformancePanel {
  begin(): void;
  end(): void;
}

/** What an engine needs of rooms that know more than it does. Each is left out while nobody offers it. */
export interface EngineServices {
  /** Reads the project into the empty world. */
  restoreWorld(world: EditorWorld): Promise<void>;
  /** The keyboard. */
  createCommandLayer(world: EditorWorld, camera: CameraController): { init(): void; dispose(): void };
  mountPerformanceOverlay(container: Element, onPanel: (panel: PerformancePanel | null) => void): () => void;
  /** Runs and times one step of opening a project. */
  timeOpenStep<T>(name: string, step: () => Promise<T>): Promise<T>;
}

export const engineServices = createSlots<EngineServices>("engine", {
  restoreWorld: async () => {},
  createCommandLayer: NEEDED,
  mountPerformanceOverlay: () => nothing,
  timeOpenStep: (_name, step) => step(),
});
