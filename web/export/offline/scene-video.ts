import type { EditorWorld } from "@engine/world/core";
import type { ExportJob, SceneExportOptions } from "./job";

/** Sets up the export of a scene as a film or a sound file. */
export async function exportSceneVideo(
  _world: EditorWorld,
  _options: SceneExportOptions,
): Promise<ExportJob<Blob | null>> {
  throw new Error("Films can't be exported yet.");
}
