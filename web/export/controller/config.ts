import type { EditorWorld } from "@document/world/core";
import { defaultExportPreset, type ExportConfig, ownFilmShape, readExportSettings } from "@export/settings";
import { sceneHasAudio } from "@picture/media/shown";

/** How a scene is exported when nobody is asked: by its own settings, else at its own size and rate. */
export function exportConfigFor(world: EditorWorld, scene: number): ExportConfig {
  const stored = readExportSettings(world, scene);
  if (stored) {
    const enabled = stored.audio?.enabled ?? sceneHasAudio(world, scene);
    return { ...stored, audio: { ...stored.audio, enabled } };
  }
  const { format, video, audio } = defaultExportPreset();
  return {
    format,
    video: { ...video, ...ownFilmShape(world, scene) },
    audio: { ...audio, enabled: audio?.enabled !== false && sceneHasAudio(world, scene) },
  };
}
