/*
 * Makes two pieces for dressing a picture: styles that fill its outline with one colour, and a
 * square tile of grey noise. The tile is drawn on a canvas at the first request and kept in the
 * module, so later calls get the same address.
 */
import type { JSX } from "solid-js";

const GRAIN_SIDE = 128;

/** A picture as a silhouette in one colour. */
export function imageMaskStyle(
  url: string | null | undefined,
  color: string | null | undefined,
  mode: "stretch" | "cover" = "stretch",
): JSX.CSSProperties {
  if (!url || !color) return {};
  const size = mode === "cover" ? "cover" : "100% 100%";
  const mask = {
    image: `url("${url}")`,
    size,
    repeat: "no-repeat",
    position: "center",
  };
  return {
    "background-color": color,
    ...Object.fromEntries(
      Object.entries(mask).flatMap(([name, value]) => [
        [`mask-${name}`, value],
        [`-webkit-mask-${name}`, value],
      ]),
    ),
  };
}

let grain: string | undefined;

/** Grey noise to lay over a picture, as an address. Made once. */
export function filmGrainTile(): string {
  if (grain) return grain;
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = GRAIN_SIDE;
  const ctx = canvas.getContext("2d")!;
  const pixels = ctx.createImageData(GRAIN_SIDE, GRAIN_SIDE);
  for (let at = 0; at < pixels.data.length; at += 4) {
    // One random value fills red, green and blue, so the dot is grey: a random 0 gives 1, and 0.5
    // gives 128.
    pixels.data.fill(Math.round(128 + (Math.random() - 0.5) * 255), at, at + 3);
    pixels.data[at + 3] = 255;
  }
  ctx.putImageData(pixels, 0, 0);
  grain = canvas.toDataURL();
  return grain;
}
