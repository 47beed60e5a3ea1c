/*
 * Picks a light or a dark ink for drawing on the canvas, whichever contrasts more with the
 * background. The background integer is split into channels, both inks are blended over it by
 * their alpha, and the luminance of each result is compared with that of the bare background. The
 * winner's CSS string is returned.
 */
import { colorIntToRgb, type Rgb } from "@document/world/colour";

interface Ink extends Rgb {
  alpha: number;
  style: string;
}

const INKS: Record<"plain" | "selected", { light: Ink; dark: Ink }> = {
  plain: {
    light: { r: 242, g: 242, b: 242, alpha: 0.64, style: "rgba(242, 242, 242, 0.64)" },
    dark: { r: 13, g: 13, b: 13, alpha: 0.64, style: "rgba(13, 13, 13, 0.64)" },
  },
  selected: {
    light: { ...colorIntToRgb(0x7cc4f8), alpha: 1, style: "#7CC4F8" },
    dark: { ...colorIntToRgb(0x0a6dc2), alpha: 1, style: "#0A6DC2" },
  },
};

function luminance({ r, g, b }: Rgb): number {
  const [red, green, blue] = [r, g, b].map((channel) => {
    const value = channel / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrastOn(ground: Rgb, ink: Ink): number {
  // Translucent ink is judged as it looks once painted: plain dark ink on white gives 13 * 0.64 +
  // 255 * 0.36, about 100 a channel.
  const blend = (over: number, under: number) => over * ink.alpha + under * (1 - ink.alpha);
  const shown = luminance({
    r: blend(ink.r, ground.r),
    g: blend(ink.g, ground.g),
    b: blend(ink.b, ground.b),
  });
  const behind = luminance(ground);
  return (Math.max(shown, behind) + 0.05) / (Math.min(shown, behind) + 0.05);
}

/** The colour in which labels and outlines are seen best on the canvas (0xRRGGBB). */
export function contrastingOutlineColor(background: number, selected: boolean): string {
  const { light, dark } = INKS[selected ? "selected" : "plain"];
  const ground = colorIntToRgb(background);
  // Equal contrast goes to the light ink.
  return (contrastOn(ground, dark) > contrastOn(ground, light) ? dark : light).style;
}
