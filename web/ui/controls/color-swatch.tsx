import { colorIntToHex } from "@engine/world/colour";
import type { JSX } from "solid-js";
import { cn } from "../kit/classes";

/** Grey squares that show through whatever is not opaque. */
export function checkerboardStyle(size: number): JSX.CSSProperties {
  const tile = Math.max(2, Math.round(size));
  const half = tile / 2;
  return {
    "background-image":
      "linear-gradient(45deg, #666 25%, transparent 25%), linear-gradient(-45deg, #666 25%, transparent 25%), linear-gradient(45deg, transparent 75%, #666 75%), linear-gradient(-45deg, transparent 75%, #666 75%)",
    "background-size": `${tile}px ${tile}px`,
    "background-position": `0px 0px, 0px ${half}px, ${half}px ${-half}px, ${-half}px 0px`,
  };
}

/** The edge of whatever shows a colour, so that white stands out from a light panel and black from a dark one. */
export const swatchEdge = "shadow-[0_0_0_1px_#00000029]";

/** One half shows the colour itself, the other how much of it shows. */
export function ColorSwatch(props: { color: number; opacity?: number; class?: string }) {
  const hex = () => colorIntToHex(props.color);
  return (
    <span
      class={cn("relative block size-4 shrink-0 overflow-hidden rounded-xs", swatchEdge, props.class)}
      style={checkerboardStyle(6)}
    >
      <span class="absolute inset-y-0 left-0 w-1/2" style={{ background: hex() }} />
      <span
        class="absolute inset-y-0 right-0 w-1/2"
        style={{ background: hex(), opacity: props.opacity ?? 1 }}
      />
      <span class="absolute inset-0 rounded-[inherit] inset-ring inset-ring-white/16" />
    </span>
  );
}
