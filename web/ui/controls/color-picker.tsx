import { colorIntToHex } from "@document/world/colour";
import { createSignal, type JSX, Show } from "solid-js";
import { cn } from "../icons/classes";
import { TooltipIconButton } from "../kit/button";
import { ChoiceSelect } from "../kit/select";
import { Input } from "../kit/text-field";
import { clampTo, withPoints } from "./arithmetic";
import { commitKeys, HexInput, HslInputs, joined, RgbInputs } from "./color-channels";
import { DocumentColors, SavedColorsRow } from "./color-chips";
import { type ColorDragProps, ColorSquare, ColorStrip } from "./color-dragging";
import { checkerboardStyle } from "./color-swatch";
import { keepSelected } from "./events";
import { useEyedropper } from "./eyedropper";
import { KeyframeToggle } from "./keyframe-toggle";
import { createPickedColor } from "./picked-color";

type Notation = "Hex" | "HSL" | "RGB";
const NOTATIONS = (["Hex", "HSL", "RGB"] as const).map((value) => ({ value, label: value }));

export type ColorPickerProps = ColorDragProps & {
  /** 0xRRGGBB */
  color: number;
  opacity: number;
  onColorChange: (color: number) => void;
  onOpacityChange: (opacity: number) => void;
  /** The entity whose "color" and "opacity" can be keyed, or several that are coloured together. */
  keyframeTarget?: number | readonly number[];
  withoutOpacity?: boolean;
  /** Stands in place of the document's colours. */
  palette?: JSX.Element;
  /** Null shows none; without it the picker gathers them itself. */
  documentColors?: readonly number[] | null;
};

const twoPlaces = (value: number) => Math.round(clampTo(value, 0, 1) * 100) / 100;

/** The full picker: a square of saturation and brightness, hue, opacity, typed values, and colours at hand. */
export function ColorPicker(props: ColorPickerProps) {
  const picked = createPickedColor(props);
  const { state, choose, follow } = picked;
  const eyedropper = useEyedropper((color) => props.onColorChange(color));
  const [notation, setNotation] = createSignal<Notation>("Hex");
  /** What is being typed; null while the input shows the opacity. */
  const [opacityText, setOpacityText] = createSignal<string | null>(null);
  let opacityInput!: HTMLInputElement;
  keepSelected(
    () => props.opacity,
    () => opacityText() === null && opacityInput,
  );
  const typedOpacity = () => {
    const percent = Number(
      withPoints(opacityText() ?? "")
        .replace("%", "")
        .trim() || Number.NaN,
    );
    return clampTo(Number.isFinite(percent) ? percent / 100 : props.opacity, 0, 1);
  };
  const setOpacity = (value: number) => props.onOpacityChange(twoPlaces(value));
  const css = () => colorIntToHex(state().color);

  return (
    <div data-slot="color-picker" class="flex flex-col gap-2">
      <ColorSquare picked={picked} onBeginChange={props.onBeginChange} onEndChange={props.onEndChange} />

      <div class="flex items-center gap-2">
        <TooltipIconButton
          icon="eyedropper"
          label="Pick color from screen (I)"
          disabled={eyedropper.isDisabled()}
          onClick={eyedropper.pick}
        />
        <div class="flex min-w-0 flex-1 flex-col gap-2">
          <div class="flex items-center gap-1">
            <Show when={props.keyframeTarget !== undefined}>
              <KeyframeToggle target={props.keyframeTarget!} property="color" class="-my-2" />
            </Show>
            <ColorStrip
              label="Hue"
              value={state().hsv.h / 360}
              valueText={`${Math.round(state().hsv.h)}°`}
              background={{ background: "linear-gradient(90deg, red, #ff0, #0f0, #0ff, #00f, #f0f, red)" }}
              thumb={`hsl(${state().hsv.h}, 100%, 50%)`}
              grain={1 / 360}
              undoLabel="Update hue"
              onBeginChange={props.onBeginChange}
              onEndChange={props.onEndChange}
              onChange={(at) => choose(Math.round(at * 360), state().hsv.s, state().hsv.v)}
            />
          </div>
          <Show when={!props.withoutOpacity}>
            <div class="flex items-center gap-1">
              <Show when={props.keyframeTarget !== undefined}>
                <KeyframeToggle target={props.keyframeTarget!} property="opacity" class="-my-2" />
              </Show>
              <div class="min-w-0 flex-1 rounded-full" style={checkerboardStyle(6)}>
                <ColorStrip
                  label="Opacity"
                  value={clampTo(props.opacity, 0, 1)}
                  valueText={`${Math.round(props.opacity * 100)}%`}
                  background={{ background: `linear-gradient(90deg, ${css()}00, ${css()})` }}
                  thumb={`color-mix(in srgb, ${css()} ${typedOpacity() * 100}%, transparent)`}
                  grain={0.01}
                  undoLabel="Update opacity"
                  onBeginChange={props.onBeginChange}
                  onEndChange={props.onEndChange}
                  onChange={setOpacity}
                />
              </div>
            </div>
          </Show>
        </div>
      </div>

      <div class="flex gap-2">
        <ChoiceSelect
          label="Notation"
          class="w-16 flex-none"
          value={notation()}
          choices={NOTATIONS}
          onChange={setNotation}
        />
        <div class="flex min-w-0 flex-1 gap-px">
          <Show when={notation() === "Hex"}>
            <HexInput
              value={state().hex}
              onCommit={(color) => color !== state().color && picked.commit(color)}
            />
          </Show>
          <Show when={notation() === "HSL"}>
            <HslInputs
              value={state().hsl}
              onInput={(hsl) => picked.type({ hsl })}
              onCommit={picked.commitHsl}
              onReset={follow}
            />
          </Show>
          <Show when={notation() === "RGB"}>
            <RgbInputs
              value={state().rgb}
              onInput={(rgb) => picked.type({ rgb })}
              onCommit={picked.commitRgb}
              onReset={follow}
            />
          </Show>
          <Show when={!props.withoutOpacity}>
            <Input
              aria-label="Opacity in percent"
              inputMode="numeric"
              class={cn(joined, "w-13 flex-none")}
              ref={opacityInput}
              value={opacityText() ?? `${Math.round(props.opacity * 100)}%`}
              onFocus={(event) => event.currentTarget.select()}
              onInput={(event) => setOpacityText(event.currentTarget.value)}
              onKeyDown={commitKeys(null, () => setOpacityText(null))}
              onBlur={() => {
                const typed = typedOpacity();
                setOpacityText(null);
                if (typed !== clampTo(props.opacity, 0, 1)) setOpacity(typed);
              }}
            />
          </Show>
        </div>
      </div>

      {props.palette ?? <DocumentColors colors={props.documentColors} onPick={props.onColorChange} />}
      <SavedColorsRow color={state().color} onPick={props.onColorChange} />
    </div>
  );
}
