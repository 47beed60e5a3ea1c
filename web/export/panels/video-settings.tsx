import { useLiveField } from "@engine/live";
import { sceneHasAudio } from "@engine/render/media";
import type { EditorWorld } from "@engine/world/core";
import { hasProResEncoder } from "@export/prores";
import {
  audioCodecChoices,
  codecLabel,
  EXPORT_AUDIO_CODECS,
  EXPORT_FORMATS,
  EXPORT_SAMPLE_RATES,
  EXPORT_VIDEO_CODECS,
  type ExportAudioCodec,
  type ExportFormat,
  type ExportSettings,
  exportCodecCandidates,
  exportSizeLabel,
  exportSizeOptions,
  isProResCodec,
  ownExportLines,
  readExportSettings,
  reconcileExportCodecs,
  sampleRateChoices,
  setFrameExportSettings,
  tooLargeSizesNote,
  useSupportedExportSizes,
  videoCodecChoices,
} from "@export/settings";
import { FrameRateSelect, LabelledRow, SliderField, SwitchRow } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, ChoiceSelect, cn, Separator } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createResource,
  createSignal,
  type JSX,
  on,
  onMount,
  Show,
} from "solid-js";
import { ExportPanel, RowNote } from "./frame";

type VideoCodec = ExportSettings["videoCodec"];
const MEGABIT = 1_000_000;

/** The settings of a scene's film. Each change is kept at once. */
export function ExportSettingsPanel(props: {
  world: EditorWorld;
  scene: number;
  top?: JSX.Element;
  footer?: JSX.Element;
  onClose: () => void;
}) {
  const { world } = props;
  const { Computed, ExportSettings, SceneFps } = world.components;
  const scene = () => props.scene;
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
  const write = (values: Partial<ExportSettings>) => setFrameExportSettings(world, props.scene, values);

  const fields = [templateId, format, videoCodec, videoBitrate, chosenFps, chosenResolution];
  const config = createMemo(() => {
    for (const read of [...fields, audioEnabled, audioCodec, audioSampleRate, height, sceneFps]) read();
    return readExportSettings(world, props.scene) ?? {};
  });
  const videoFps = () => config().video?.fps ?? world.frameRate;
  const videoResolution = () => config().video?.resolution;
  const hasVideo = () => config().video?.enabled !== false;
  const isSilent = createMemo(() => audioEnabled() == null && !sceneHasAudio(world, props.scene));
  const hasAudio = () => config().audio?.enabled !== false && !isSilent();
  const isGif = () => format() === "gif";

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
  const tooLargeNote = () => {
    const options = sizes().filter((option) => device().tooLarge.has(option.value));
    return tooLargeSizesNote(
      options.map((option) => option.name ?? option.dims),
      shownCodec(),
    );
  };

  // Settings come from elsewhere, too: from older projects, other devices and the frame's panel.
  createEffect(
    on([format, videoCodec, audioCodec, audioSampleRate, videoFps], () => {
      const container = format();
      if (!container) return;
      const { videoEnabled, ...patch } = reconcileExportCodecs(
        container,
        container,
        videoCodec(),
        audioCodec(),
        audioSampleRate(),
        videoFps(),
      );
      const mended: Partial<ExportSettings> = {
        ...patch,
        ...(videoEnabled === false && { videoEnabled }),
      };
      const isNew = Object.entries(mended).some(
        ([name, value]) => ExportSettings[name as keyof typeof ExportSettings][props.scene] !== value,
      );
      if (isNew) write(mended);
    }),
  );

  const chooseFormat = (next: ExportFormat) =>
    write({
      format: next,
      ...reconcileExportCodecs(next, format(), videoCodec(), audioCodec(), audioSampleRate(), videoFps()),
    });
  const frameRate = () => (
    <LabelledRow label="Frame rate" class="items-start *:first:leading-7">
      <FrameRateSelect value={videoFps()} onCommit={(rate) => write({ videoFps: rate })} />
    </LabelledRow>
  );

  return (
    <ExportPanel title="Export settings" onClose={props.onClose}>
      {props.top}
      <Dimmed when={!hasVideo()}>
        <LabelledRow label="Size">
          <ChoiceSelect
            label="Size"
            value={exportSizeLabel(width(), height(), device().resolution ?? 0).value}
            choices={sizes().map(({ value, name, dims }) => ({
              value,
              label: name ?? dims,
              detail: name ? dims : undefined,
              disabled: device().tooLarge.has(value),
            }))}
            placeholder={videoResolution() ? `${videoResolution()}p` : "Original"}
            onChange={(lines) =>
              write({ videoResolution: lines === ownExportLines(height()) ? null : lines })
            }
          />
        </LabelledRow>
        <Show when={tooLargeNote()}>{(note) => <RowNote>{note()}</RowNote>}</Show>
      </Dimmed>
      <LabelledRow label="Format">
        <ChoiceSelect
          label="Format"
          value={format() ?? "mp4"}
          choices={EXPORT_FORMATS.map((value) => ({ value, label: value.toUpperCase() }))}
          onChange={chooseFormat}
        />
      </LabelledRow>
      <Show when={format() === "ogg"}>
        <RowNote>OGG is audio-only — the export carries no video.</RowNote>
      </Show>
      <Show when={isGif()}>
        <RowNote>Loops forever, with no sound</RowNote>
      </Show>
      <Show when={isGif() || (hasVideo() && (format() === "webm" || isProResCodec(videoCodec())))}>
        <RowNote>Supports transparency</RowNote>
      </Show>
      <Show when={!isGif()} fallback={frameRate()}>
        <Separator class="my-1" />
        <SwitchRow label="Audio" checked={hasAudio()} onChange={(on) => write({ audioEnabled: on })} />
        <Show when={isSilent()}>
          <RowNote>No sound in this scene — audio is off.</RowNote>
        </Show>
        <Separator class="my-1" />
        <Advanced>
          <Dimmed when={!hasVideo()}>
            <Subtitle>Video</Subtitle>
            <Show when={!isProResCodec(videoCodec())}>
              <LabelledRow label="Bitrate">
                <SliderField
                  label="Bitrate"
                  min={0.1}
                  max={120}
                  step={1}
                  resetTo={10}
                  format={(rate) => `${Math.round(rate * 10) / 10} Mbps`}
                  value={(videoBitrate() ?? 10 * MEGABIT) / MEGABIT}
                  onChange={(rate) => write({ videoBitrate: Math.round(rate * MEGABIT) })}
                />
              </LabelledRow>
            </Show>
            <LabelledRow label="Codec">
              <ChoiceSelect<VideoCodec>
                label="Video codec"
                value={shownCodec() ?? "avc"}
                placeholder={codecLabel(shownCodec())}
                choices={videoCodecChoices(format(), exportCodecCandidates)
                  .filter(canEncode)
                  .map((value) => ({
                    value,
                    label: codecLabel(value),
                    disabled: isProResCodec(value) && !hasProRes.latest,
                  }))}
                onChange={(codec) =>
                  write({ videoCodec: codec, ...(isProResCodec(codec) && { format: "mov" }) })
                }
              />
            </LabelledRow>
            <Show when={exportCodecCandidates.includes("prores") && !hasProRes.latest}>
              <RowNote>ProRes needs ffmpeg on this device</RowNote>
            </Show>
            {frameRate()}
          </Dimmed>
          <Dimmed when={!hasAudio()}>
            <Subtitle>Audio</Subtitle>
            <LabelledRow label="Codec">
              <ChoiceSelect<ExportAudioCodec>
                label="Audio codec"
                value={audioCodec() ?? "aac"}
                choices={audioCodecChoices(format(), EXPORT_AUDIO_CODECS).map((value) => ({
                  value,
                  label: value.toUpperCase(),
                }))}
                onChange={(codec) => {
                  const needsRate = codec === "opus" && (audioSampleRate() ?? 48_000) !== 48_000;
                  write({ audioCodec: codec, ...(needsRate && { audioSampleRate: 48_000 }) });
                }}
              />
            </LabelledRow>
            <LabelledRow label="Sample rate">
              <ChoiceSelect
                label="Sample rate"
                value={audioSampleRate() ?? 48_000}
                choices={sampleRateChoices(audioCodec(), EXPORT_SAMPLE_RATES).map((value) => ({
                  value,
                  label: `${value / 1000} kHz`,
                }))}
                onChange={(rate) => write({ audioSampleRate: rate })}
              />
            </LabelledRow>
          </Dimmed>
        </Advanced>
      </Show>
      {props.footer}
    </ExportPanel>
  );
}

/** Rows that have no effect now. */
const Dimmed = (props: { when: boolean; children: JSX.Element }) => (
  <div class={cn("flex flex-col gap-2", props.when && "opacity-50")} inert={props.when}>
    {props.children}
  </div>
);

const Subtitle = (props: { children: string }) => (
  <h3 class="pt-1 font-medium text-muted-foreground">{props.children}</h3>
);

function Advanced(props: { children: JSX.Element }) {
  const [open, setOpen] = createSignal(false);
  return (
    <>
      <Button
        variant="link"
        aria-expanded={open()}
        class="-ml-1.5 justify-start self-start"
        onClick={() => setOpen(!open())}
      >
        <Icon name={open() ? "chevron-down" : "chevron-right"} />
        Advanced
      </Button>
      <Show when={open()}>{props.children}</Show>
    </>
  );
}
