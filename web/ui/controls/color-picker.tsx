import {
  colorIntToHex,
  colorIntToRgb,
  hslToRgb,
  hsvToRgb,
  parseColorValue,
  type Rgb,
  rgbToColorInt,
  rgbToHsl,
  rgbToHsv,
} from "@engine/world/colour";
import { createEffect, createSignal, type JSX, on, onCleanup, onMount, Show, untrack } from "solid-js";
import { TooltipIconButton } from "../kit/button";
import { cn } from "../kit/classes";
import { ChoiceSelect } from "../kit/select";
import { Input } from "../kit/text-field";
import { toast } from "../kit/toast";
import { clampTo } from "./arithmetic";
import { commitKeys, HslInputs, joined, RgbInputs } from "./color-channels";
import { DocumentColors, SavedColorsRow } from "./color-chips";
import { checkerboardStyle } from "./color-swatch";
import { keepSelected } from "./events";
import { holdEyedropperKey } from "./eyedropper-key";
import { KeyframeToggle } from "./keyframe-toggle";
import { type DragPoint, usePointerDrag } from "./pointer-drag";

type Notation = "Hex" | "HSL" | "RGB";
const NOTATIONS = (["Hex", "HSL", "RGB"] as const).map((value) => ({ value, label: value }));

export type ColorPickerProps = {
  /** 0xRRGGBB */
  color: number;
  opacity: number;
  onColorChange: (color: number) => void;
  onOpacityChange: (opacity: number) => void;
  /** A drag begins; the label names its undo step. */
  onBeginChange?: (label: string) => void;
  onEndChange?: () => void;
  /** The entity whose "color" and "opacity" can be keyed. */
  keyframeTarget?: number;
  withoutOpacity?: boolean;
  /** Stands in place of the document's colours. */
  palette?: JSX.Element;
  /** Null shows none; without it the picker gathers them itself. */
  documentColors?: readonly number[] | null;
};

const rounded = ({ r, g, b }: Rgb): Rgb => ({ r: Math.round(r), g: Math.round(g), b: Math.round(b) });
const colorOf = ({ r, g, b }: Rgb) => rgbToColorInt(r, g, b);
const twoPlaces = (value: number) => Math.round(clampTo(value, 0, 1) * 100) / 100;

/** The four ways the picker shows one colour. Grey has no hue of its own, so the one given stays. */
function describe(color: number, keptHue: number) {
  const rgb = colorIntToRgb(color);
  const hsl = rgbToHsl(rgb.r, rgb.g, rgb.b);
  const hsv = rgbToHsv(rgb.r, rgb.g, rgb.b);
  const hue = hsv.s === 0 || hsv.v === 0 ? keptHue : hsv.h;
  return {
    color,
    hex: colorIntToHex(color).slice(1),
    rgb,
    hsl: hsl.s === 0 ? { ...hsl, h: hue } : hsl,
    hsv: { ...hsv, h: hue },
  };
}

/** The same from a place in the square and on the hue strip, which are finer than the colour they give. */
function describeHsv(h: number, s: number, v: number) {
  const rgb = rounded(hsvToRgb(h, s, v));
  const color = colorOf(rgb);
  return {
    color,
    hex: colorIntToHex(color).slice(1),
    rgb,
    hsl: { ...rgbToHsl(rgb.r, rgb.g, rgb.b), h },
    hsv: { h, s, v },
  };
}

const Thumb = (props: { style: JSX.CSSProperties }) => (
  <span
    class="absolute -m-[7px] size-3.5 rounded-full border-2 border-white shadow-[0_0_0_1px_#0000004d,inset_0_0_0_1px_#0000004d]"
    style={props.style}
  />
);

const ARROWS: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowDown: [0, -1],
  ArrowUp: [0, 1],
};

/**
 * Arrow keys as a drag: it begins with the first press and ends when the key is let go, so that holding one down
 * is one undo step.
 */
function arrowDrag(begin: () => void, move: (x: number, y: number) => void, end: () => void) {
  let moving = false;
  const finish = () => {
    if (moving) end();
    moving = false;
  };
  onCleanup(finish);
  return {
    onKeyDown(event: KeyboardEvent) {
      const arrow = ARROWS[event.key];
      if (!arrow) return;
      event.preventDefault();
      event.stopPropagation();
      if (!moving) begin();
      moving = true;
      const pace = event.shiftKey ? 10 : 1;
      move(arrow[0] * pace, arrow[1] * pace);
    },
    onKeyUp: finish,
    onBlur: finish,
  };
}

function Strip(props: {
  label: string;
  value: number;
  valueText: string;
  background: JSX.CSSProperties;
  thumb: string;
  /** One press of an arrow key, as a share of the strip. */
  grain: number;
  undoLabel: string;
  onChange: (fraction: number) => void;
  onBegin?: (label: string) => void;
  onEnd?: () => void;
}) {
  let strip!: HTMLDivElement;
  const apply = ({ x }: DragPoint) => {
    const box = strip.getBoundingClientRect();
    if (box.width) props.onChange(clampTo((x - box.left) / box.width, 0, 1));
  };
  const drag = usePointerDrag({
    onDragStart: (point) => {
      props.onBegin?.(props.undoLabel);
      apply(point);
    },
    onDragMove: apply,
    onDragEnd: (point, event) => {
      if (event.type === "pointerup") apply(point);
      props.onEnd?.();
    },
  });
  const keys = arrowDrag(
    () => props.onBegin?.(props.undoLabel),
    (x, y) => props.onChange(clampTo(props.value + (x + y) * props.grain, 0, 1)),
    () => props.onEnd?.(),
  );
  return (
    <div
      ref={strip}
      role="slider"
      tabIndex={0}
      aria-label={props.label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(props.value * 100)}
      aria-valuetext={props.valueText}
      class="relative h-3 min-w-0 flex-1 touch-none rounded-full"
      style={props.background}
      onPointerDown={drag.onPointerDown}
      onKeyDown={keys.onKeyDown}
      onKeyUp={keys.onKeyUp}
      onBlur={keys.onBlur}
    >
      <Thumb style={{ left: `${props.value * 100}%`, top: "50%", background: props.thumb }} />
    </div>
  );
}

type EyeDropperApi = new () => { open(): Promise<{ sRGBHex: string }> };
const eyeDropper = () => (globalThis as { EyeDropper?: EyeDropperApi }).EyeDropper;

/** The full picker: a square of saturation and brightness, hue, opacity, typed values, and colours at hand. */
export function ColorPicker(props: ColorPickerProps) {
  const [state, setState] = createSignal(describe(props.color, 0));
  const [notation, setNotation] = createSignal<Notation>("Hex");
  /** What is being typed; null while the inputs show the colour. In a playing film that goes on changing. */
  const [hexText, setHexText] = createSignal<string | null>(null);
  const [opacityText, setOpacityText] = createSignal<string | null>(null);
  const [picking, setPicking] = createSignal(false);
  let area!: HTMLDivElement;
  let inArea = false;

  const follow = () => setState((before) => describe(props.color, before.hsv.h));
  createEffect(
    on(
      () => props.color,
      (color) => {
        // What comes back from the document is rounded; it must not move the thumbs under the pointer.
        if (!inArea && color !== untrack(state).color) follow();
      },
    ),
  );
  let hexInput!: HTMLInputElement;
  let opacityInput!: HTMLInputElement;
  keepSelected(
    () => state().hex,
    () => hexText() === null && hexInput,
  );
  keepSelected(
    () => props.opacity,
    () => opacityText() === null && opacityInput,
  );
  const typedOpacity = () => {
    const percent = Number(opacityText()?.replace("%", "").trim() || Number.NaN);
    return clampTo(Number.isFinite(percent) ? percent / 100 : props.opacity, 0, 1);
  };

  const show = (h: number, s: number, v: number) => {
    const next = describeHsv(h, s, v);
    setState(next);
    props.onColorChange(next.color);
  };
  const setOpacity = (value: number) => props.onOpacityChange(twoPlaces(value));

  const applyPoint = ({ x, y }: DragPoint) => {
    const box = area.getBoundingClientRect();
    if (!box.width || !box.height) return;
    show(
      state().hsv.h,
      clampTo((x - box.left) / box.width, 0, 1) * 100,
      (1 - clampTo((y - box.top) / box.height, 0, 1)) * 100,
    );
  };
  const beginArea = () => {
    props.onBeginChange?.("Update saturation");
    inArea = true;
  };
  const endArea = () => {
    inArea = false;
    props.onEndChange?.();
  };
  const areaDrag = usePointerDrag({
    onDragStart: (point) => {
      beginArea();
      applyPoint(point);
    },
    onDragMove: applyPoint,
    onDragEnd: (point, event) => {
      if (event.type === "pointerup") applyPoint(point);
      endArea();
    },
  });
  const areaKeys = arrowDrag(
    beginArea,
    (x, y) => {
      const { h, s, v } = state().hsv;
      show(h, clampTo(s + x, 0, 100), clampTo(v + y, 0, 100));
    },
    endArea,
  );

  const commit = (color: number, hue = state().hsv.h) => {
    setState(describe(color, hue));
    props.onColorChange(color);
  };
  const commitHsl = () => {
    const { h, s, l } = state().hsl;
    const hue = ((h % 360) + 360) % 360;
    commit(colorOf(hslToRgb(hue, s, l)), hue);
  };

  const pickFromScreen = async () => {
    const Api = eyeDropper();
    if (!Api || picking()) return;
    setPicking(true);
    try {
      const color = parseColorValue((await new Api().open()).sRGBHex);
      if (color === null) throw new Error("The eyedropper gave no colour");
      props.onColorChange(color);
    } catch (error) {
      console.warn("[velk] picking a colour from the screen failed", error);
      toast.error("Couldn’t pick a color from the screen");
    } finally {
      setPicking(false);
    }
  };
  onMount(() => onCleanup(holdEyedropperKey(() => void pickFromScreen())));

  const css = () => colorIntToHex(state().color);
  return (
    <div data-slot="color-picker" class="flex flex-col gap-2">
      <div
        ref={area}
        role="slider"
        tabIndex={0}
        aria-label="Saturation and brightness"
        aria-valuenow={Math.round(state().hsv.s)}
        aria-valuetext={`Saturation ${Math.round(state().hsv.s)}%, brightness ${Math.round(state().hsv.v)}%`}
        class="relative h-38 touch-none rounded-md"
        style={{
          background: `linear-gradient(#0000, #000), linear-gradient(90deg, #fff, #fff0), hsl(${state().hsl.h}, 100%, 50%)`,
        }}
        onPointerDown={areaDrag.onPointerDown}
        onKeyDown={areaKeys.onKeyDown}
        onKeyUp={areaKeys.onKeyUp}
        onBlur={areaKeys.onBlur}
      >
        <Thumb
          style={{
            left: `${state().hsv.s}%`,
            top: `${100 - state().hsv.v}%`,
            background: `hsl(${state().hsl.h}, ${state().hsl.s}%, ${state().hsl.l}%)`,
          }}
        />
      </div>

      <div class="flex items-center gap-2">
        <TooltipIconButton
          icon="eyedropper"
          label="Pick color from screen (I)"
          disabled={picking() || !eyeDropper()}
          onClick={pickFromScreen}
        />
        <div class="flex min-w-0 flex-1 flex-col gap-2">
          <div class="flex items-center gap-1">
            <Show when={props.keyframeTarget !== undefined}>
              <KeyframeToggle target={props.keyframeTarget!} property="color" class="-my-2" />
            </Show>
            <Strip
              label="Hue"
              value={state().hsv.h / 360}
              valueText={`${Math.round(state().hsv.h)}°`}
              background={{ background: "linear-gradient(90deg, red, #ff0, #0f0, #0ff, #00f, #f0f, red)" }}
              thumb={`hsl(${state().hsv.h}, 100%, 50%)`}
              grain={1 / 360}
              undoLabel="Update hue"
              onBegin={props.onBeginChange}
              onEnd={props.onEndChange}
              onChange={(at) => show(Math.round(at * 360), state().hsv.s, state().hsv.v)}
            />
          </div>
          <Show when={!props.withoutOpacity}>
            <div class="flex items-center gap-1">
              <Show when={props.keyframeTarget !== undefined}>
                <KeyframeToggle target={props.keyframeTarget!} property="opacity" class="-my-2" />
              </Show>
              <div class="min-w-0 flex-1 rounded-full" style={checkerboardStyle(6)}>
                <Strip
                  label="Opacity"
                  value={clampTo(props.opacity, 0, 1)}
                  valueText={`${Math.round(props.opacity * 100)}%`}
                  background={{ background: `linear-gradient(90deg, ${css()}00, ${css()})` }}
                  thumb={`color-mix(in srgb, ${css()} ${typedOpacity() * 100}%, transparent)`}
                  grain={0.01}
                  undoLabel="Update opacity"
                  onBegin={props.onBeginChange}
                  onEnd={props.onEndChange}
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
            <Input
              aria-label="Hex"
              spellcheck={false}
              class={joined}
              ref={hexInput}
              value={hexText() ?? state().hex}
              onFocus={(event) => event.currentTarget.select()}
              onInput={(event) => setHexText(event.currentTarget.value)}
              onKeyDown={commitKeys(null, () => setHexText(null))}
              onBlur={() => {
                const typed = parseColorValue(hexText() ?? "");
                setHexText(null);
                if (typed !== null && typed !== state().color) commit(typed);
              }}
            />
          </Show>
          <Show when={notation() === "HSL"}>
            <HslInputs
              value={state().hsl}
              onInput={(hsl) => setState((before) => ({ ...before, hsl }))}
              onCommit={commitHsl}
              onReset={follow}
            />
          </Show>
          <Show when={notation() === "RGB"}>
            <RgbInputs
              value={state().rgb}
              onInput={(rgb) => setState((before) => ({ ...before, rgb }))}
              onCommit={() => commit(colorOf(state().rgb))}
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
