import { surfaceSoundOf } from "@engine/render/media";
import { ChildOf, type EditorWorld, noneOf, PaintKind, queryEntities } from "@engine/world/core";
import { defaultExportPreset, type ExportConfig, ownFilmShape, readExportSettings } from "@export/settings";

/** Whether anything that shows in the scene can be heard. */
export function sceneHasAudio(world: EditorWorld, scene: number): boolean {
  const { AssetId, Audio, Deleted, Hidden, Muted, Paint } = world.components;
  const audible = new Set(queryEntities(world, [Audio, noneOf(Deleted)]));
  const isSoundingFilm = (eid: number) =>
    Paint[eid] === PaintKind.VIDEO && Boolean(world.assets.get(AssetId[eid] ?? "")?.channels);
  const visit = (eid: number): boolean =>
    audible.has(eid) ||
    isSoundingFilm(eid) ||
    surfaceSoundOf(world, eid) !== null ||
    queryEntities(world, [ChildOf(eid), noneOf(Deleted, Hidden, Muted)]).some(visit);
  return visit(scene);
}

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
