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

const systems = new Map<FrameSystemName, FrameSystem>();

/** Fills a place in the frame; a system registered later for the same place takes over. */
export function registerFrameSystem(name: FrameSystemName, system: FrameSystem): void {
  systems.set(name, system);
}

export const frameSystem = (name: FrameSystemName): FrameSystem | undefined => systems.get(name);

/** Runs one system by hand, as offline rendering does; a place that nobody filled does nothing. */
export const runFrameSystem = (world: EditorWorld, name: FrameSystemName): void => systems.get(name)?.(world);

export interface PerformancePanel {
  begin(): void;
  end(): void;
}

/** What an engine needs of rooms that know more than it does. Each is left out while nobody offers it. */
export interface EngineServices {
  /** Reads the project into the empty world. */
  restoreWorld(world: EditorWorld): Promise<void>;
  /** Starts the template programs of the restored world. */
  realizeMounts(world: EditorWorld): Promise<void>;
  /** The keyboard. */
  createCommandLayer(world: EditorWorld, camera: CameraController): { init(): void; dispose(): void };
  mountPerformanceOverlay(container: Element, onPanel: (panel: PerformancePanel | null) => void): () => void;
  /** Runs and times one step of opening a project. */
  timeOpenStep<T>(name: string, step: () => Promise<T>): Promise<T>;
}

export const engineServices: Partial<EngineServices> = {};

export function registerEngineServices(services: Partial<EngineServices>): void {
  Object.assign(engineServices, services);
}
