import { ChildOf, type EditorWorld, noneOf, PaintKind, queryEntities } from "@engine/world/core";
import { defaultExportPreset, type ExportConfig, readExportSettings } from "@export/settings";

/** Whether anything that shows in the scene can be heard. */
export function sceneHasAudio(world: EditorWorld, scene: number): boolean {
  const { Audio, Deleted, Hidden, Paint } = world.components;
  const audible = new Set(queryEntities(world, [Audio, noneOf(Deleted)]));
  const visit = (eid: number): boolean =>
    audible.has(eid) ||
    Paint[eid] === PaintKind.VIDEO ||
    queryEntities(world, [ChildOf(eid), noneOf(Deleted, Hidden)]).some(visit);
  return visit(scene);
}

/** How a scene is exported when nobody is asked: by its own settings, else at its own height. */
export function exportConfigFor(world: EditorWorld, scene: number): ExportConfig {
  const stored = readExportSettings(world, scene);
  if (stored) {
    const enabled = stored.audio?.enabled ?? sceneHasAudio(world, scene);
    return { ...stored, audio: { ...stored.audio, enabled } };
  }
  const { format, video, audio } = defaultExportPreset();
  const lines = Math.round(world.components.Computed.height[scene] ?? 0);
  return {
    format,
    video: { ...video, ...(lines > 0 && { resolution: lines }) },
    audio: { ...audio, enabled: audio?.enabled !== false && sceneHasAudio(world, scene) },
  };
}
