import { createSlots } from "@engine/basics";
import type { CameraController } from "@engine/canvas/camera";
import type { EditorWorld } from "@engine/world/core";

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
  input: nothing,
  playback: nothing,
  velkEndAnchor: nothing,
  motion: nothing,
  velkTextMeasure: nothing,
  transform: nothing,
  render: nothing,
  hud: nothing,
  syncDom: nothing,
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
  createCommandLayer: () => ({ init: nothing, dispose: nothing }),
  mountPerformanceOverlay: () => nothing,
  timeOpenStep: (_name, step) => step(),
});
