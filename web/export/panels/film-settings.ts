import { useLiveField } from "@document/live";
import type { EditorWorld } from "@document/world/core";
import {
  EXPORT_VIDEO_CODECS,
  type ExportAudioCodec,
  type ExportFormat,
  factsOfFormat,
} from "@export/formats";
import { hasProResEncoder } from "@export/prores";
import {
  type ExportSettings,
  exportCodecCandidates,
  exportSizeOptions,
  isProResCodec,
  ownFilmShape,
  readExportSettings,
  reconcileExportCodecs,
  setFrameExportSettings,
  useSupportedExportSizes,
  videoCodecChoices,
} from "@export/settings";
import { sceneHasAudio } from "@picture/media/shown";
import { createEffect, createMemo, createResource, createSignal, on, onMount } from "solid-js";

export type VideoCodec = ExportSettings["videoCodec"];
export type FilmSettings = ReturnType<typeof createFilmSettings>;

/** How a scene's film was chosen to be, and what this device can make of it. Each change is kept at once. */
export function createFilmSettings(world: EditorWorld, scene: () => number) {
  const { Computed, ExportSettings, SceneFps } = world.components;
  const templateId = useLiveField(ExportSettings.templateId, scene);
  const format = useLiveField(ExportSettings.format, scene) as () => ExportFormat | undefined;
  const videoCodec = useLiveField(ExportSettings.videoCodec, scene) as () => VideoCodec | undefined;
  const videoBitrate = useLiveField(ExportSettings.videoBitrate, scene);
  const chosenFps = useLiveField(ExportSettings.videoFps, scene);
  const chosenResolution = useLiveField(ExportSettings.videoResolution, scene);
  const sceneFps = useLiveField(SceneFps, scene, 0);
  const audioEnabled = useLiveField(ExportSettings.audioEnabled, scene);
  const audioCodec = useLiveField(ExportSettings.audioCodec, scene) as () => ExportAudioCodec | undefined;
  const audioSampleRate = useLiveField(ExportSettings.audioSampleRate, scene);
  const width = useLiveField(Computed.width, scene, 0);
  const height = useLiveField(Computed.height, scene, 0);
  const write = (values: Partial<ExportSettings>) => setFrameExportSettings(world, scene(), values);

  const fields = [templateId, format, videoCodec, videoBitrate, chosenFps, chosenResolution];
  const config = createMemo(() => {
    for (const read of [...fields, audioEnabled, audioCodec, audioSampleRate, height, sceneFps]) read();
    return readExportSettings(world, scene()) ?? {};
  });
  const videoFps = () => config().video?.fps ?? world.frameRate;
  /** The scene's own rate is followed, whatever becomes of it. */
  const chooseFps = (rate: number) =>
    write({ videoFps: rate === (ownFilmShape(world, scene()).fps ?? world.frameRate) ? null : rate });
  const videoResolution = () => config().video?.resolution;
  const facts = () => factsOfFormat(format());
  const isSoundOnly = () => !facts().hasPicture;
  const isSilent = createMemo(
    () => (isSoundOnly() || audioEnabled() == null) && !sceneHasAudio(world, scene()),
  );

  const [deviceCodecs, setDeviceCodecs] = createSignal<readonly string[] | null>(null);
  onMount(async () => {
    const { getEncodableVideoCodecs } = await import("mediabunny");
    await getEncodableVideoCodecs([...EXPORT_VIDEO_CODECS]).then(setDeviceCodecs, () => {});
  });
  const [hasProRes] = createResource(hasProResEncoder, { initialValue: true });
  const canEncode = (codec: string) => isProResCodec(codec) || (deviceCodecs()?.includes(codec) ?? true);

  // Shown, but not kept: other devices may be able to encode what was chosen.
  const device = useSupportedExportSizes(width, height, config);
  const shownCodec = () => device().codec as VideoCodec | undefined;
  const sizes = createMemo(() => exportSizeOptions(width(), height(), videoResolution()));

  const reconcile = (next: ExportFormat, before: ExportFormat | undefined) =>
    reconcileExportCodecs(next, before, videoCodec(), audioCodec(), audioSampleRate());
  // Settings come from elsewhere, too: from older projects, other devices and the frame's panel.
  createEffect(
    on([format, videoCodec, audioCodec, audioSampleRate], () => {
      const container = format();
      if (!container) return;
      const { videoEnabled, ...patch } = reconcile(container, container);
      const mended: Partial<ExportSettings> = {
        ...patch,
        ...(videoEnabled === false && { videoEnabled }),
      };
      const isNew = Object.entries(mended).some(
        ([name, value]) => ExportSettings[name as keyof typeof ExportSettings][scene()] !== value,
      );
      if (isNew) write(mended);
    }),
  );

  return {
    width,
    height,
    format,
    videoCodec,
    videoBitrate,
    videoFps,
    chooseFps,
    videoResolution,
    audioCodec,
    audioSampleRate,
    write,
    chooseFormat: (next: ExportFormat) => write({ format: next, ...reconcile(next, format()) }),
    hasVideo: () => config().video?.enabled !== false,
    /** There is nothing to hear, and nobody has said that sound is wanted. */
    isSilent,
    /** A file without a picture has sound whatever was chosen for others. */
    isSoundOnly,
    hasAudio: () => isSoundOnly() || (config().audio?.enabled !== false && !isSilent()),
    /** What people should know of the format. */
    formatNote: () => facts().note,
    /** Otherwise the format is all there is to choose, but for the frame rate. */
    hasCodecs: () => facts().videoCodecs !== null,

    /** The size and the codec that the film would get here. */
    device,
    shownCodec,
    sizes,
    codecs: () => videoCodecChoices(format(), exportCodecCandidates).filter(canEncode),
    lacksProRes: () => !hasProRes.latest,
  };
}
