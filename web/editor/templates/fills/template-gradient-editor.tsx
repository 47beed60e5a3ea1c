import { ColorPanel } from "@editor/inspector/layers";
import { GradientBar } from "@editor/paints/gradient/gradient-bar";
import { SavedGradientsBlock } from "@editor/paints/gradient/saved-gradients";
import { GradientStopRow } from "@editor/paints/gradient/stop-row";
import { clamp } from "@engine/basics";
import { colorIntToHex } from "@engine/world/colour";
import type { TemplateGradient } from "@templates/registry/fills";
import { NumberField, useSliderTransaction } from "@ui/controls";
import { ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { createComputed, createSignal, For, on } from "solid-js";
import {
  changeStop,
  duplicateStop,
  flipStops,
  fromSaved,
  insertStop,
  placedStops,
  removeStop,
  spreadStops,
  wrapDegrees,
} from "./gradient-edits";

const KINDS = [
  { value: "linear", label: "Linear" },
  { value: "radial", label: "Radial" },
] as const;
/** From the editor, past the padding of the panel that it stands in. */
const BESIDE_PANEL = 20;

/** Edits a gradient that is a plain value. Every change is a whole new one. */
export function TemplateGradientEditor(props: {
  value: TemplateGradient;
  onChange: (value: TemplateGradient) => void;
}) {
  /** The document tells of a change with the next frame; edits may come faster. */
  const [value, setValue] = createSignal(props.value);
  createComputed(on(() => props.value, setValue, { defer: true }));
  const change = (next: TemplateGradient) => {
    setValue(next);
    props.onChange(next);
  };
  const stops = () => placedStops(value());
  const step = useSliderTransaction();
  const isThere = (id: number | null) => (id !== null && id < value().stops.length ? id : null);
  const [pressed, setSelected] = createSignal<number | null>(null);
  const [opened, setOpened] = createSignal<number | null>(null);
  const selected = () => isThere(pressed());
  const colored = () => stops().find(({ id }) => id === opened());
  const add = (offset: number) => {
    change(insertStop(value(), offset));
    return value().stops.length - 1;
  };
  let editor!: HTMLElement;

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: pressing beside the stops lets go of them */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: pressing beside the stops lets go of them */}
      <div
        ref={(element) => {
          editor = element;
        }}
        class="flex flex-col gap-2"
        onClick={({ target }) => {
          if (!target.closest("[data-gradient-stop], [data-keeps-stop]")) setSelected(null);
        }}
      >
        <div class="flex items-center gap-1">
          <ChoiceSelect
            label="Gradient type"
            choices={KINDS}
            value={value().kind}
            onChange={(kind) => change({ ...value(), kind })}
          />
          <NumberField
            aria-label="Angle"
            class="flex-none basis-16"
            value={value().rotation}
            unit="°"
            step={1}
            autoSelect
            limitEvents
            skipEmpty
            onNumber={(degrees) => change({ ...value(), rotation: wrapDegrees(degrees) })}
          />
          <div class="flex">
            <TooltipIconButton
              icon="rotate-90"
              label="Rotate 90°"
              onClick={() => change({ ...value(), rotation: wrapDegrees(value().rotation + 90) })}
            />
            <TooltipIconButton
              icon="flip-horizontal"
              label="Flip"
              onClick={() => change(flipStops(value()))}
            />
          </div>
        </div>
        <GradientBar
          stops={stops()}
          selected={selected()}
          onSelect={setSelected}
          placeOf={(offset) => clamp(offset, 0, 1)}
          editing={{
            insert: add,
            move: (id, offset) => change(changeStop(value(), id, { offset })),
            duplicate(id) {
              change(duplicateStop(value(), id));
              return null;
            },
            remove(id) {
              setSelected(null);
              setOpened(null);
              change(removeStop(value(), id));
            },
            spread: () => change(spreadStops(value())),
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
            onClick={() => setSelected(add(0.5))}
          />
        </div>
        <For each={stops().map(({ id }) => id)}>
          {(id) => {
            let last = stops().find((stop) => stop.id === id)!;
            const stop = () => (last = stops().find((one) => one.id === id) ?? last);
            return (
              <GradientStopRow
                id={id}
                offset={stop().offset}
                color={stop().color}
                opacity={stop().opacity}
                selected={selected() === id}
                onSelect={() => setSelected(id)}
                onChange={({ color, ...rest }) =>
                  change(
                    changeStop(value(), id, {
                      ...rest,
                      ...(color === undefined ? {} : { color: colorIntToHex(color) }),
                    }),
                  )
                }
                onOpenPicker={() => setOpened(id)}
              />
            );
          }}
        </For>
        <SavedGradientsBlock
          type={value().kind}
          rotation={value().rotation}
          stops={stops()}
          onApply={(saved) => change(fromSaved(saved))}
        />
      </div>
      <ColorPanel
        title="Stop color"
        anchor={() => editor}
        offset={BESIDE_PANEL}
        open={colored() !== undefined}
        onClose={() => setOpened(null)}
        color={colored()?.color ?? 0xffffff}
        opacity={colored()?.opacity ?? 1}
        onColorChange={(color) => change(changeStop(value(), opened()!, { color: colorIntToHex(color) }))}
        onOpacityChange={(opacity) => change(changeStop(value(), opened()!, { opacity }))}
      />
    </>
  );
}
