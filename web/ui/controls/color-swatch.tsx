import { colorIntToHex, colorIntToRgba } from "@document/world/colour";
import type { JSX } from "solid-js";
import { cn } from "../icons/classes";

/**
 * Grey squares that show through whatever is not opaque. What lies over them belongs into the same background: as an
 * element of its own it would let their edges shine through wherever it ends between two pixels of the screen.
 */
export function checkerboardStyle(size: number, above = "none"): JSX.CSSProperties {
  const tile = Math.max(2, Math.round(size));
  const half = tile / 2;
  return {
    "background-image": `${above}, linear-gradient(45deg, #666 25%, transparent 25%), linear-gradient(-45deg, #666 25%, transparent 25%), linear-gradient(45deg, transparent 75%, #666 75%), linear-gradient(-45deg, transparent 75%, #666 75%)`,
    "background-size": `auto, ${`${tile}px ${tile}px, `.repeat(3)}${tile}px ${tile}px`,
    "background-position": `0px 0px, 0px 0px, 0px ${half}px, ${half}px ${-half}px, ${-half}px 0px`,
  };
}

/** The edge of whatever shows a colour, so that white stands out from a light panel and black from a dark one. */
export const swatchEdge = "shadow-[0_0_0_1px_#00000029]";

/** One half shows the colour itself, the other how much of it shows. */
export function ColorSwatch(props: { color: number; opacity?: number; class?: string }) {
  const halves = () => {
    const seen = colorIntToRgba(props.color, props.opacity ?? 1);
    return `linear-gradient(90deg, ${colorIntToHex(props.color)} 50%, ${seen} 50%)`;
  };
  return (
    <span
      class={cn("relative block size-4 shrink-0 overflow-hidden rounded-xs", swatchEdge, props.class)}
      style={checkerboardStyle(6, halves())}
    >
      <span class="absolute inset-0 rounded-[inherit] inset-ring inset-ring-white/16" />
    </span>
  );
}
