export { createEngine, type EditorEngine, wakeSound } from "./engine";

/** Puts the engine together, for whoever steps a world by hand. */
export const loadEngineParts = async (): Promise<void> => {
  await import("./parts");
};
