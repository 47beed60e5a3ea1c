import type { EditorEngine } from "@canvas/run";
import { createContext, useContext } from "solid-js";

export const EngineContext = createContext<EditorEngine>();

/** The engine of the open project, or undefined outside one. */
export const useOptionalEngine = (): EditorEngine | undefined => useContext(EngineContext);

export function useEngine(): EditorEngine {
  const engine = useContext(EngineContext);
  if (!engine) throw new Error("useEngine must be used within EngineProvider");
  return engine;
}
