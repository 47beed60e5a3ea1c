import {
  colorIntToHex,
  colorIntToRgb,
  hslToRgb,
  hsvToRgb,
  type Rgb,
  rgbToColorInt,
  rgbToHsl,
  rgbToHsv,
} from "@document/world/colour";
import { createEffect, createSignal, on, untrack } from "solid-js";

const rounded = ({ r, g, b }: Rgb): Rgb => ({ r: Math.round(r), g: Math.round(g), b: Math.round(b) });
const colorOf = ({ r, g, b }: Rgb) => rgbToColorInt(r, g, b);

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

export type PickedColor = ReturnType<typeof createPickedColor>;

/** The colour of an open picker, finer than its owner has it and with numbers that are only half typed. */
export function createPickedColor(props: { color: number; onColorChange: (color: number) => void }) {
  const [state, setState] = createSignal(describe(props.color, 0));
  let isDragged = false;
  const follow = () => setState((before) => describe(props.color, before.hsv.h));
  createEffect(
    on(
      () => props.color,
      (color) => {
        // What comes back from the document is rounded; it must not move the thumbs under the pointer.
        if (!isDragged && color !== untrack(state).color) follow();
      },
    ),
  );
  const commit = (color: number, hue = state().hsv.h) => {
    setState(describe(color, hue));
    props.onColorChange(color);
  };
  return {
    state,
    /** Shows the owner's colour again. */
    follow,
    hold(isHeld: boolean) {
      isDragged = isHeld;
    },
    /** Takes a place in the square and on the hue strip. */
    choose(h: number, s: number, v: number) {
      const next = describeHsv(h, s, v);
      setState(next);
      props.onColorChange(next.color);
    },
    type: (channels: Partial<Pick<ReturnType<typeof state>, "hsl" | "rgb">>) =>
      setState((before) => ({ ...before, ...channels })),
    commit,
    commitRgb: () => commit(colorOf(state().rgb)),
    commitHsl() {
      const { h, s, l } = state().hsl;
      const hue = ((h % 360) + 360) % 360;
      commit(colorOf(hslToRgb(hue, s, l)), hue);
    },
  };
}
