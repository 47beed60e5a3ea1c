import { ColorPanel } from "@editor/inspector/layers";
import { toHundredths } from "@engine/basics";
import { clearGradientEditTarget, setGradientEditTarget } from "@engine/canvas/gradient";
import { useLiveField } from "@engine/live";
import { PaintKind, setComponent } from "@engine/world/core";
import { KeyframeToggle, NumberField, useOpenEditor, useSliderTransaction, useWorld } from "@ui/controls";
import { ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, onCleanup } from "solid-js";
import { GRADIENT_NAMES } from "../fill/labels";
import { GradientBar } from "./gradient-bar";
import { type ShownStop, useStops } from "./live-stops";
import { GradientPresetsBlock } from "./presets";
import { SavedGradientsBlock } from "./saved-gradients";
import { GradientStopRow } from "./stop-row";
import {
  addStop,
  applySavedGradient,
  deleteAllStops,
  deleteStop,
  duplicateStop,
  flipGradient,
  insertStop,
  savedTypeOf,
  spreadStops,
  wrapAngle,
} from "./stops";

/** From the editor, past the padding of the panel that it stands in. */
const BESIDE_PANEL = 20;

/** Edits a gradient fill: its kind, angle and colour stops. Its handles show on the canvas meanwhile. */
export function GradientEditor(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const { Computed, Paint, Rotation } = world.components;
  const kind = useLiveField(Paint, () => props.fillEid, PaintKind.LINEAR_GRADIENT);
  const rotation = useLiveField(Computed.rotation, () => props.fillEid, 0);
  const stops = useStops(() => props.fillEid);
  const stopIds = createMemo(() => stops().map(({ eid }) => eid), [], {
    equals: (a, b) => a.length === b.length && a.every((eid, at) => eid === b[at]),
  });
  const stopOf = (eid: number | null) => stops().find((stop) => stop.eid === eid);
  const isListed = (eid: number) => stopIds().includes(eid);
  const [selected, setSelected] = useOpenEditor(isListed);
  const [coloredId, setColored] = useOpenEditor(isListed);
  const [editor, setEditor] = createSignal<HTMLElement>();

  const step = useSliderTransaction();

  const colored = () => stopOf(coloredId());
  const writeColored = (change: { color?: number; opacity?: number }) =>
    setComponent(world, coloredId()!, world.components.ColorStop, change);

  createEffect(() => {
    // The canvas shows the handles of this kind.
    void kind();
    const { nodeEid, fillEid } = props;
    setGradientEditTarget(world, nodeEid, fillEid);
    onCleanup(() => clearGradientEditTarget(world, fillEid));
  });

  const turnTo = (degrees: number) =>
    setComponent(world, props.fillEid, Rotation, toHundredths(wrapAngle(degrees)));

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: pressing beside the stops lets go of them */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: pressing beside the stops lets go of them */}
      <div
        ref={setEditor}
        data-slot="gradient-editor"
        class="flex flex-col gap-2"
        onClick={(event) => {
          const target = event.target as Element;
          const isInside = event.currentTarget.contains(target);
          if (isInside && !target.closest("[data-gradient-stop], [data-keeps-stop]")) setSelected(null);
        }}
      >
        <div class="flex items-center gap-1">
          <ChoiceSelect
            label="Gradient type"
            choices={GRADIENT_NAMES}
            value={kind() as (typeof GRADIENT_NAMES)[number]["value"]}
            onChange={(next) => setComponent(world, props.fillEid, Paint, next)}
          />
          <NumberField
            aria-label="Angle"
            class="flex-none basis-16"
            value={toHundredths(rotation())}
            unit="°"
            step={1}
            typedStep={0.01}
            autoSelect
            limitEvents
            skipEmpty
            onNumber={turnTo}
          />
          <div class="flex">
            <TooltipIconButton
              icon="rotate-90"
              label="Rotate 90°"
              onClick={() => turnTo((Computed.rotation[props.fillEid] ?? 0) + 90)}
            />
            <TooltipIconButton
              icon="flip-horizontal"
              label="Flip"
              onClick={() => flipGradient(world, props.fillEid)}
            />
          </div>
        </div>

        <GradientBar
          stops={stops().map((stop) => ({ ...stop, id: stop.eid }))}
          selected={selected()}
          onSelect={setSelected}
          editing={{
            insert: (offset) => insertStop(world, props.fillEid, offset),
            move(stop, offset) {
              const { ColorStop } = world.components;
              if (ColorStop.offset[stop] !== offset) setComponent(world, stop, ColorStop, { offset });
            },
            duplicate: (stop) => duplicateStop(world, props.fillEid, stop),
            remove: (stop) => void deleteStop(world, props.fillEid, stop),
            spread: () => spreadStops(world, props.fillEid),
            removeAll: () => deleteAllStops(world, props.fillEid),
            ...step,
          }}
        />

        <div class="flex h-6 items-center justify-between text-muted-foreground">
          Stops
          <TooltipIconButton
            data-keeps-stop=""
            icon="plus-add"
            label="Add stop"
            class="-mr-1 h-6"
            onClick={() => setSelected(addStop(world, props.fillEid))}
          />
        </div>
        <For each={stopIds()}>
          {(eid) => {
            let last: ShownStop | undefined;
            const stop = () => (last = stopOf(eid) ?? last)!;
            return (
              <GradientStopRow
                id={eid}
                offset={stop().offset}
                color={stop().color}
                opacity={stop().opacity}
                selected={selected() === eid}
                onSelect={() => setSelected(eid)}
                onChange={(change) => setComponent(world, eid, world.components.ColorStop, change)}
                onOpenPicker={() => {
                  setSelected(eid);
                  setColored(eid);
                }}
                keyframe={(value) => <KeyframeToggle target={eid} property={`stop.${value}`} />}
              />
            );
          }}
        </For>

        <GradientPresetsBlock fillEid={props.fillEid} stops={stops()} />
        <SavedGradientsBlock
          type={savedTypeOf(kind())}
          rotation={rotation()}
          stops={stops()}
          onApply={(saved) => applySavedGradient(world, props.fillEid, saved)}
        />
      </div>
      <ColorPanel
        title="Stop color"
        anchor={editor}
        offset={BESIDE_PANEL}
        open={colored() !== undefined}
        onClose={() => setColored(null)}
        color={colored()?.color ?? 0}
        opacity={colored()?.opacity ?? 1}
        onColorChange={(color) => writeColored({ color })}
        onOpacityChange={(opacity) => writeColored({ opacity })}
      />
    </>
  );
}
