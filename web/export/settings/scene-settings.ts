import { getSceneFps } from "@document/world/animation";
import { type EditorWorld, hasComponent, setComponent } from "@document/world/core";
import { type ExportAudioCodec, type ExportFormat, factsOfFormat } from "@export/formats";
import { defaultExportPreset, type ExportConfig, findExportPreset, presetOfHeight } from "./presets";
import { ownExportLines } from "./sizes";

/** What a scene keeps of its export settings. */
export interface ExportSettings {
  /** The preset that they came from; null for a scene without settings. */
  templateId: string | null;
  format: ExportFormat;
  videoEnabled: boolean;
  videoCodec: NonNullable<NonNullable<ExportConfig["video"]>["codec"]>;
  videoBitrate: number;
  /** Null for the scene's own rate, size and sound, which nobody has chosen otherwise. */
  videoFps: number | null;
  videoResolution: number | null;
  audioEnabled: boolean | null;
  audioCodec: ExportAudioCodec;
  audioSampleRate: number;
}

const withoutAbsent = <Values extends object>(values: Values): Partial<Values> =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Partial<Values>;

/** The settings of a preset; null for an unknown id. Fields that the preset leaves open are absent. */
export function exportSettingsFromPreset(presetId: string): Partial<ExportSettings> | null {
  const preset = findExportPreset(presetId);
  if (!preset) return null;
  return withoutAbsent({
    templateId: preset.id,
    format: preset.format,
    videoEnabled: preset.video?.enabled,
    videoCodec: preset.video?.codec,
    videoBitrate: preset.video?.bitrate,
    videoFps: preset.video?.fps,
    videoResolution: preset.video?.resolution,
    audioEnabled: preset.audio?.enabled,
    audioCodec: preset.audio?.codec,
    audioSampleRate: preset.audio?.sampleRate,
  }) as Partial<ExportSettings>;
}

/** The settings that suit a scene of this height. They leave the size open, which follows the scene. */
export function exportPresetForHeight(height: number): Partial<ExportSettings> {
  const preset = presetOfHeight(Math.round(height)) ?? defaultExportPreset();
  const { videoResolution: _, ...settings } = exportSettingsFromPreset(preset.id) ?? {};
  return settings;
}

/** The settings that a frame still lacks; null when it has its own. */
export function frameExportDefaults(
  height: number,
  stored: { present: boolean; templateId?: string | null; videoFps?: number | null },
): Partial<ExportSettings> | null {
  if (stored.present && stored.templateId != null) return null;
  const settings = exportPresetForHeight(height);
  if (stored.present && stored.videoFps) settings.videoFps = stored.videoFps;
  return settings;
}

const writeUnrecorded = (world: EditorWorld, frame: number, values: Partial<ExportSettings>) =>
  world.history.untrack(() => setComponent(world, frame, world.components.ExportSettings, values));

export function ensureFrameExportSettings(world: EditorWorld, frame: number): void {
  const { ExportSettings, Computed } = world.components;
  const defaults = frameExportDefaults(Math.round(Computed.height[frame] ?? 0), {
    present: hasComponent(world, frame, ExportSettings),
    templateId: ExportSettings.templateId[frame],
    videoFps: ExportSettings.videoFps[frame],
  });
  if (defaults) writeUnrecorded(world, frame, defaults);
}

/** Changes a frame's export settings. They are no part of what undo takes back. */
export function setFrameExportSettings(
  world: EditorWorld,
  frame: number,
  values: Partial<ExportSettings>,
): void {
  ensureFrameExportSettings(world, frame);
  writeUnrecorded(world, frame, values);
}

/** The size and rate of a scene's film when nobody chose others. */
export function ownFilmShape(world: EditorWorld, scene: number): { resolution?: number; fps?: number } {
  return withoutAbsent({
    resolution: ownExportLines(world.components.Computed.height[scene] ?? 0) || undefined,
    fps: getSceneFps(world, scene) ?? undefined,
  });
}

/** The settings of a scene as the encoders take them; null when it has none yet. */
export function readExportSettings(world: EditorWorld, scene: number): ExportConfig | null {
  const settings = world.components.ExportSettings;
  if (!hasComponent(world, scene, settings) || settings.templateId[scene] == null) return null;
  const format = settings.format[scene] as ExportFormat;
  const { hasPicture, hasSound, maxFps } = factsOfFormat(format);
  const own = ownFilmShape(world, scene);
  const fps = settings.videoFps[scene] ?? own.fps;
  return {
    format,
    video: {
      enabled: hasPicture,
      codec: settings.videoCodec[scene] as ExportSettings["videoCodec"],
      bitrate: settings.videoBitrate[scene],
      // What was chosen stays for other formats.
      fps: maxFps ? Math.min(maxFps, fps ?? world.frameRate) : fps,
      resolution: settings.videoResolution[scene] ?? own.resolution,
    },
    audio: {
      enabled: hasSound ? (settings.audioEnabled[scene] ?? undefined) : false,
      codec: settings.audioCodec[scene] as ExportAudioCodec,
      sampleRate: settings.audioSampleRate[scene],
    },
  };
}
