/*
 * Builds the panels that export still pictures, whether of one scene, several scenes or layers,
 * and the list of films when several scenes go out as video. The image choices live with the
 * caller: they arrive as `image`, and controls report changes through `onImageChange`. Only the
 * panel for a single layer keeps signals of its own, for its source and height. Export itself is
 * left to the callbacks behind the buttons.
 */
import type { EditorWorld } from "@document/world/core";
import { exportConfigFor } from "@export/controller";
import {
  EXPORT_RESOLUTIONS,
  type ExportMode,
  exportFormatLabel,
  fitExportSize,
  isProResExport,
  STILL_EXPORT_DEFAULTS,
  STILL_FORMATS,
  STILL_SCALES,
  type StillImageSettings,
  stillFormatHasAlpha,
  stillFormatHasQuality,
  stillFormatLabel,
  stillScaledSize,
} from "@export/settings";
import { formatDimensions } from "@ground/basics";
import { LabelledRow, LabelledSelectRow, SliderField, SwitchRow } from "@ui/controls";
import { Button } from "@ui/kit";
import { createSignal, For, type JSX, Show } from "solid-js";
import { workAreaNote } from "../controller/work-area-note";
import { ExportButton, ExportPanel, ExportRowList, PanelNote, RowNote } from "./frame";
import type { ExportSource } from "./subject";

interface ImageProps {
  image: StillImageSettings;
  /**
   * Gets only the field that changed, such as `{ scale: 2 }`. The caller has to merge it, or the
   * format and the quality would be lost.
   */
  onImageChange: (change: Partial<StillImageSettings>) => void;
}

const FormatRow = (props: ImageProps) => (
  <LabelledSelectRow
    label="Format"
    value={props.image.format}
    choices={STILL_FORMATS.map((value) => ({ value, label: stillFormatLabel(value) }))}
    onChange={(format) => props.onImageChange({ format })}
  />
);

/**
 * The row goes away for formats without a quality, but the stored number is left alone and shows
 * again when a format with one is picked. Rounding keeps that number whole: 82.6 is reported as
 * 83.
 */
const QualityRow = (props: ImageProps) => (
  <Show when={stillFormatHasQuality(props.image.format)}>
    <LabelledRow label="Quality">
      <SliderField
        label="Quality"
        min={60}
        max={100}
        step={1}
        resetTo={STILL_EXPORT_DEFAULTS.quality}
        value={props.image.quality}
        onChange={(quality) => props.onImageChange({ quality: Math.round(quality) })}
      />
    </LabelledRow>
  </Show>
);

/** How a picture is saved. `background` says whether the scene has a ground, or that it doesn't matter. */
export function ImageExportSettings(
  props: ImageProps & {
    /**
     * With "fill" the transparency switch follows `image.transparent`. With "none" it is shown on
     * and locked, as there is no fill to leave out. With "hidden" both the switch and the note
     * about formats without transparency are dropped.
     */
    background: "fill" | "none" | "hidden";
    /** The size of the picture at a scale. */
    dims?: (scale: number) => string;
    /** The time of the frame, where the scene changes over time. */
    frame?: string;
  },
) {
  // This changes only how the switch looks. `image.transparent` is not written, so the earlier
  // choice still holds for a scene that does have a fill.
  const isEmpty = () => props.background === "none";
  return (
    <>
      <FormatRow {...props} />
      <LabelledSelectRow
        label="Size"
        value={props.image.scale}
        choices={STILL_SCALES.map((value) => ({
          value,
          label: `${value}x`,
          detail: props.dims?.(value),
        }))}
        onChange={(scale) => props.onImageChange({ scale })}
      />
      <Show when={props.frame}>
        {(time) => (
          <LabelledRow label="Frame" contentClass="gap-2">
            Current frame <span class="font-figures text-muted-foreground">{time()}</span>
          </LabelledRow>
        )}
      </Show>
      <Show when={props.background !== "hidden"}>
        <Show
          when={stillFormatHasAlpha(props.image.format)}
          fallback={<RowNote>{stillFormatLabel(props.image.format)} has no transparency.</RowNote>}
        >
          <SwitchRow
            label="Transparent background"
            checked={isEmpty() || props.image.transparent}
            disabled={isEmpty()}
            onChange={(transparent) => props.onImageChange({ transparent })}
          />
          <Show when={isEmpty()}>
            <PanelNote>No background fill — the empty areas stay transparent.</PanelNote>
          </Show>
        </Show>
      </Show>
      <QualityRow {...props} />
    </>
  );
}

interface PanelProps {
  busy: boolean;
  onClose: () => void;
}

/** A scene as one picture. */
export const ExportSettingsDialog = (
  props: Parameters<typeof ImageExportSettings>[0] &
    PanelProps & { about: string; top: JSX.Element; onExport: () => void },
) => (
  <ExportPanel title="Export settings" about={props.about} onClose={props.onClose}>
    {props.top}
    <ImageExportSettings {...props} />
    <ExportButton busy={props.busy} onClick={props.onExport} />
  </ExportPanel>
);

/**
 * Zero means that no height was chosen. As it is falsy, the request below turns it into
 * `undefined`, while a height such as 720 passes through unchanged.
 */
const CANVAS_SIZE = 0;
const RESOLUTIONS = [
  { value: CANVAS_SIZE, label: "Canvas size" },
  ...EXPORT_RESOLUTIONS.map((value) => ({ value, label: `${value}p` })),
];

export interface StillRequest {
  action: ExportSource["action"];
  /** Height in pixels; without one the picture is as large as on the canvas. */
  resolution?: number;
}

interface WholeSceneProps {
  /** Goes on to the film of the scene that the layers are in, if they are in one. */
  onWholeScene?: () => void;
}

/**
 * `Show` hands its child an accessor, so `go()` gives the callback and the second pair of
 * parentheses runs it.
 */
const WholeSceneButton = (props: WholeSceneProps) => (
  <Show when={props.onWholeScene}>
    {(go) => (
      <Button variant="secondary" onClick={() => go()()}>
        Export the whole scene
      </Button>
    )}
  </Show>
);

/** One layer, as a picture or as the file behind it. */
export function StillExportPanel(
  props: ImageProps &
    PanelProps & {
      sources: readonly ExportSource[];
      onExport: (request: StillRequest) => void;
    } & WholeSceneProps,
) {
  // The first source is selected to begin with, or a still if the list is empty. The signal reads
  // `sources` only once, so a list that changes later does not move the selection.
  const [action, setAction] = createSignal(props.sources[0]?.action ?? "export-still");
  const [lines, setLines] = createSignal(CANVAS_SIZE);
  // The format, height and quality rows belong to stills alone. For another action the request
  // carries no resolution, even if a height was picked before switching; `lines` still remembers
  // it for switching back.
  const isPicture = () => action() === "export-still";
  return (
    <ExportPanel title="Export" onClose={props.onClose}>
      <LabelledSelectRow
        label="Source"
        value={action()}
        choices={props.sources.map((source) => ({ value: source.action, label: source.label }))}
        onChange={setAction}
      />
      <Show when={isPicture()}>
        <FormatRow {...props} />
        <LabelledSelectRow label="Resolution" value={lines()} choices={RESOLUTIONS} onChange={setLines} />
        <QualityRow {...props} />
      </Show>
      <ExportButton
        busy={props.busy}
        onClick={() =>
          props.onExport({ action: action(), resolution: (isPicture() && lines()) || undefined })
        }
      />
      <WholeSceneButton {...props} />
    </ExportPanel>
  );
}

/**
 * A name made only of spaces counts as no name: it trims to an empty string, which `||` replaces
 * with `otherwise`. With `??` in its place, the row would be blank.
 */
const nameOf = (world: EditorWorld, eid: number, otherwise: string) =>
  (world.components.Name[eid] ?? "").trim() || otherwise;

/**
 * Each scene is described by its own export settings, with 1080 standing in when no resolution is
 * set. The format label stands alone for ProRes, and also when no size comes out of the fitting;
 * otherwise the fitted size goes before it.
 */
function filmDetail(world: EditorWorld, scene: number): string {
  const config = exportConfigFor(world, scene);
  const label = exportFormatLabel(config);
  const { width, height } = world.components.Computed;
  const size = fitExportSize(width[scene] ?? 0, height[scene] ?? 0, config.video?.resolution ?? 1080);
  return isProResExport(config) || !size ? label : `${formatDimensions(size.width, size.height)} | ${label}`;
}

/** Several scenes, as films or as pictures. */
export function ScenesExportDialog(
  props: ImageProps &
    PanelProps & {
      world: EditorWorld;
      scenes: readonly number[];
      mode: ExportMode;
      top: JSX.Element;
      /**
       * One answer for the whole batch: if it is false, the transparency switch is locked on for
       * all the scenes together.
       */
      hasBackground: boolean;
      onExport: () => void;
      onExportImages: () => void;
    },
) {
  // Takes the detail as a function so that films and pictures share the same keys and names. The
  // fallback number is the place in the list, counting named scenes too: an unnamed scene at index
  // 2 becomes "Scene 3".
  const rows = (detailOf: (scene: number) => string) =>
    props.scenes.map((scene, at) => ({
      key: scene,
      name: nameOf(props.world, scene, `Scene ${at + 1}`),
      detail: detailOf(scene),
    }));
  // The scale is shared by the batch but applied to each scene's own computed size, so rows can
  // differ in pixels. A size that is not there yet counts as 0.
  const stillDetail = (scene: number) => {
    const { width, height } = props.world.components.Computed;
    const size = stillScaledSize(width[scene] ?? 0, height[scene] ?? 0, props.image.scale);
    return `${size} | ${stillFormatLabel(props.image.format)}`;
  };
  // Names are formed just as in the rows, so that a note can be matched to its scene. A scene
  // without a note gives an empty array, which `flatMap` leaves out.
  const workAreaNotes = () =>
    props.scenes.flatMap((scene, at) => {
      const note = workAreaNote(props.world, scene);
      return note ? [`${nameOf(props.world, scene, `Scene ${at + 1}`)} — ${note}`] : [];
    });
  // The image settings get neither `dims` nor `frame` here, so the size choices show only their
  // scale and there is no frame row. The pixel sizes stand in the list instead.
  return (
    <ExportPanel title={`Export ${props.scenes.length} scenes`} onClose={props.onClose}>
      {props.top}
      <Show
        when={props.mode === "image"}
        fallback={
          <>
            <ExportRowList rows={rows((scene) => filmDetail(props.world, scene))} />
            <PanelNote>
              Each scene exports with its own settings, one after another, into a folder you pick.
            </PanelNote>
            <For each={workAreaNotes()}>{(note) => <PanelNote>{note}</PanelNote>}</For>
            <ExportButton busy={props.busy} onClick={props.onExport} />
          </>
        }
      >
        <ImageExportSettings
          image={props.image}
          onImageChange={props.onImageChange}
          background={props.hasBackground ? "fill" : "none"}
        />
        <ExportRowList rows={rows(stillDetail)} />
        <PanelNote>Each scene exports as an image, into a folder you pick.</PanelNote>
        <ExportButton busy={props.busy} onClick={props.onExportImages} />
      </Show>
    </ExportPanel>
  );
}

/** Several layers as pictures. */
export function LayerImageExportDialog(
  props: ImageProps &
    PanelProps &
    WholeSceneProps & { world: EditorWorld; layers: readonly number[]; onExport: () => void },
) {
  const detail = () => {
    const { format, scale } = props.image;
    return `${stillFormatLabel(format)}${scale > 1 ? ` @${scale}x` : ""}`;
  };
  const rows = () =>
    props.layers.map((layer, at) => ({
      key: layer,
      name: nameOf(props.world, layer, `Layer ${at + 1}`),
      detail: detail(),
    }));
  return (
    <ExportPanel title={`Export ${props.layers.length} layers`} onClose={props.onClose}>
      <ImageExportSettings image={props.image} onImageChange={props.onImageChange} background="hidden" />
      <ExportRowList rows={rows()} />
      <PanelNote>Each layer exports as it looks on the canvas, into a folder you pick.</PanelNote>
      <ExportButton busy={props.busy} onClick={props.onExport} />
      <WholeSceneButton {...props} />
    </ExportPanel>
  );
}
