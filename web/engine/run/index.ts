export { createEngine, type EditorEngine, wakeSound } from "./engine";

/** Fills the frame's places with the engine's own systems, for whoever steps a world by hand. */
export const loadFrameSystems = async (): Promise<void> => {
  await import("./frame-systems");
};
