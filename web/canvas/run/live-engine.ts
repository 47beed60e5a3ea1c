import type { EditorEngine } from "./engine";

let live: EditorEngine | null = null;

/** The engine of the project that is open in the editor, for whoever stands outside its page. */
export const getLiveEngine = (): EditorEngine | null => live;

export function registerLiveEngine(engine: EditorEngine): void {
  live = engine;
}

/** Does nothing when another engine has taken the place meanwhile. */
export function unregisterLiveEngine(engine: EditorEngine): void {
  if (live === engine) live = null;
}
