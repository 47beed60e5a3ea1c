import type { EditorWorld } from "@engine/world/core";

/**
 * Template programs that run in a world and may show other frames of the project as their pictures. The template
 * runtime offers them; without one, layers are drawn as they are stored.
 */
export interface OfflineTemplates {
  /** The frames that the programs of these entities show, with those that those show in turn. */
  framesUsedByMounts(world: EditorWorld, entities: readonly number[]): readonly number[];
  /** Starts the programs. They end with `world.liveMounts.disposeAll`. */
  realizeMounts(world: EditorWorld): Promise<unknown>;
  /** Notes which programs show which of the frames, so that none sleeps while one of them is seen. */
  mountsReferencingFrames(world: EditorWorld, frames: readonly number[]): unknown;
  /** What programs call to bring a world up to date after they changed it. */
  setRefreshStep(world: EditorWorld, refresh: () => void): void;
  /** Whether a shown frame can be drawn for the time it is set to. */
  isFrameSettled(world: EditorWorld, frame: number): boolean;
}

let templates: OfflineTemplates | null = null;

export function registerOfflineTemplates(offered: OfflineTemplates): void {
  templates = offered;
}

export const offlineTemplates = (): OfflineTemplates | null => templates;
