/*
 * Draws the settings panel for a scene's film. One film object, made when the panel is created, is
 * shared by all rows: they read its accessors and send changes back through write or its choose
 * functions, so the rows keep no copy of a setting. The chosen format decides what appears:
 * without codecs there is a lone frame rate row, otherwise the audio switch and an Advanced part
 * with video and audio rows. Rows that have no effect at the moment stay visible but can't be
 * used.
 */
import type { EditorWorld } from "@document/world/core";
import { EXPORT_AUDIO_CODECS, EXPORT_FORMATS } from "@export/formats";
import {
  audioCodecChoices,
  codecLabel,
  EXPORT_SAMPLE_RATES,
  exportCodecCandidates,
  exportSizeLabel,
  isProResCodec,
  keepsTransparency,
  ownExportLines,
  sampleRateChoices,
  tooLargeSizesNote,
} from "@export/settings";
import { FrameRateSelect, LabelledRow, LabelledSelectRow, SliderField, SwitchRow } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, Separator } from "@ui/kit";
import { createSignal, type JSX, Show } from "solid-js";
import { createFilmSettings, type FilmSettings } from "./film-settings";
import { ExportPanel, RowNote } from "./frame";

/**
 * The stored bitrate counts bits per second and the slider counts megabits, so values are divided
 * by this on the way in and multiplied on the way out.
 */
const MEGABIT = 1_000_000;

/** The settings of a scene's film. */
export function ExportSettingsPanel(props: {
  world: EditorWorld;
  scene: number;
  about: string;
  top?: JSX.Element;
  footer?: JSX.Element;
  onClose: () => void;
}) {
  // The scene is passed as a function, so that the film settings can follow a change of the prop.
  // Passing props.scene itself would hand over the value of that moment.
  const film = createFilmSettings(props.world, () => props.scene);
  // These are accessors and not values, so taking them out of the object keeps them reactive as
  // long as they are called where they are shown.
  const { write, format, videoCodec, hasVideo, hasAudio, hasCodecs, isSoundOnly } = film;
  return (
    <ExportPanel title="Export settings" about={props.about} onClose={props.onClose}>
      {props.top}
      <Dimmed when={!hasVideo()}>
        <SizeRow film={film} />
      </Dimmed>
      <LabelledSelectRow
        label="Format"
        value={format() ?? "mp4"}
        choices={EXPORT_FORMATS.map((value) => ({ value, label: value.toUpperCase() }))}
        onChange={film.chooseFormat}
      />
      <Show when={film.formatNote()}>{(note) => <RowNote>{note()}</RowNote>}</Show>
      <Show when={isSoundOnly() && film.isSilent()}>
        <RowNote>No sound in this scene — the file will be silent.</RowNote>
      </Show>
      <Show when={hasVideo() && keepsTransparency(format(), videoCodec())}>
        <RowNote>Supports transparency</RowNote>
      </Show>
      <Show when={hasCodecs()} fallback={<FrameRateRow film={film} />}>
        <Separator class="my-1" />
        <Show when={!isSoundOnly()}>
          <SwitchRow label="Audio" checked={hasAudio()} onChange={(on) => write({ audioEnabled: on })} />
          <Show when={film.isSilent()}>
            <RowNote>No sound in this scene — audio is off.</RowNote>
          </Show>
          <Separator class="my-1" />
        </Show>
        <Advanced>
          <Dimmed when={!hasVideo()}>
            <Subtitle>Video</Subtitle>
            <VideoRows film={film} />
          </Dimmed>
          <Dimmed when={!hasAudio()}>
            <Subtitle>Audio</Subtitle>
            <AudioRows film={film} />
          </Dimmed>
        </Advanced>
      </Show>
      {props.footer}
    </ExportPanel>
  );
}

/** Says which sizes this device can't make. */
function TooLargeSizesNote(props: { film: FilmSettings }) {
  const { device, sizes, shownCodec } = props.film;
  const note = () => {
    // Uses the same test that disables choices in the size row, so the note names exactly the
    // disabled sizes. Without such sizes the note is null and the Show below leaves the row out.
    const options = sizes().filter(({ value }) => device().tooLarge.has(value));
    return tooLargeSizesNote(
      options.map(({ name, dims }) => name ?? dims),
      shownCodec(),
    );
  };
  return <Show when={note()}>{(note) => <RowNote>{note()}</RowNote>}</Show>;
}

function SizeRow(props: { film: FilmSettings }) {
  // The selected value comes from the resolution this device can manage, which may be smaller than
  // the stored videoResolution; the placeholder shows the stored one. Picking the size that equals
  // the scene's own lines writes null instead of a number, so "Original" is stored as the absence
  // of a resolution.
  const { width, height, videoResolution, device, sizes, write } = props.film;
  return (
    <>
      <LabelledSelectRow
        label="Size"
        value={exportSizeLabel(width(), height(), device().resolution ?? 0).value}
        choices={sizes().map(({ value, name, dims }) => ({
          value,
          label: name ?? dims,
          detail: name ? dims : undefined,
          disabled: device().tooLarge.has(value),
        }))}
        placeholder={videoResolution() ? `${videoResolution()}p` : "Original"}
        onChange={(lines) => write({ videoResolution: lines === ownExportLines(height()) ? null : lines })}
      />
      <TooLargeSizesNote film={props.film} />
    </>
  );
}

/**
 * Used in two places: by itself for formats without codecs, and as the last of the video rows
 * otherwise.
 */
const FrameRateRow = (props: { film: FilmSettings }) => (
  <LabelledRow label="Frame rate" class="items-start *:first:leading-7">
    <FrameRateSelect value={props.film.videoFps()} onCommit={props.film.chooseFps} />
  </LabelledRow>
);

function VideoRows(props: { film: FilmSettings }) {
  // The stored videoCodec decides whether the bitrate row appears, while the select shows
  // shownCodec. Choosing ProRes writes the format "mov" in the same call, so codec and container
  // change together; other codecs leave the format alone. The bitrate starts from 10 Mbps when
  // none is stored, and a slider value of 12.5 is written as 12,500,000.
  const { videoCodec, videoBitrate, shownCodec, codecs, lacksProRes, write } = props.film;
  return (
    <>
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
      <LabelledSelectRow
        label="Codec"
        name="Video codec"
        value={shownCodec() ?? "avc"}
        placeholder={codecLabel(shownCodec())}
        choices={codecs().map((value) => ({
          value,
          label: codecLabel(value),
          disabled: isProResCodec(value) && lacksProRes(),
        }))}
        onChange={(codec) => write({ videoCodec: codec, ...(isProResCodec(codec) && { format: "mov" }) })}
      />
      <Show when={exportCodecCandidates.includes("prores") && lacksProRes()}>
        <RowNote>ProRes needs ffmpeg on this device</RowNote>
      </Show>
      <FrameRateRow film={props.film} />
    </>
  );
}

function AudioRows(props: { film: FilmSettings }) {
  const { format, audioCodec, audioSampleRate, write } = props.film;
  return (
    <>
      <LabelledSelectRow
        label="Codec"
        name="Audio codec"
        value={audioCodec() ?? "aac"}
        choices={audioCodecChoices(format(), EXPORT_AUDIO_CODECS).map((value) => ({
          value,
          label: value.toUpperCase(),
        }))}
        onChange={(codec) => {
          // Opus is offered with 48 kHz alone, so a stored 44,100 has to change along with the
          // codec. A missing rate counts as 48,000 and needs no change.
          const needsRate = codec === "opus" && (audioSampleRate() ?? 48_000) !== 48_000;
          // Both values go into one write, so there is no state in between with Opus at another
          // rate. When needsRate is false, the spread adds nothing.
          write({ audioCodec: codec, ...(needsRate && { audioSampleRate: 48_000 }) });
        }}
      />
      <LabelledSelectRow
        label="Sample rate"
        value={audioSampleRate() ?? 48_000}
        choices={sampleRateChoices(audioCodec(), EXPORT_SAMPLE_RATES).map((value) => ({
          value,
          label: `${value / 1000} kHz`,
        }))}
        onChange={(rate) => write({ audioSampleRate: rate })}
      />
    </>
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
  // The state lives in this component, so the rows start closed whenever it is created anew. That
  // also happens after switching to a format without codecs and back, because the surrounding Show
  // removes it meanwhile.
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
