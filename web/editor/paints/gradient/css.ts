import { colorIntToRgba } from "@document/world/colour";
import { PaintKind } from "@document/world/core";
import type { SavedGradient } from "@ui/controls";

type Stop = { offset: number; color: number; opacity: number };

/** The small picture of a gradient. Its stops stand evenly, so that none hides beside another. */
export function paintGradientCss(stops: readonly Omit<Stop, "offset">[], kind: PaintKind): string {
  const colors = stops.map(({ color, opacity }, at) => {
    const place = stops.length > 1 ? (at / (stops.length - 1)) * 100 : 0;
    return `${colorIntToRgba(color, opacity)} ${place}%`;
  });
  // A gradient of one colour is still one.
  if (colors.length === 1) colors.push(colors[0]!);
  const shape =
    kind === PaintKind.RADIAL_GRADIENT
      ? "radial-gradient(circle"
      : kind === PaintKind.ANGULAR_GRADIENT
        ? "conic-gradient(from 90deg"
        : "linear-gradient(90deg";
  return `${shape}, ${colors.join(", ")})`;
}

/** The bar on which stops are moved: each colour where its stop stands. */
export function gradientBarCss(stops: readonly Stop[]): string {
  const colors = stops.map(
    ({ offset, color, opacity }) =>
      `${colorIntToRgba(color, opacity)} ${Math.min(100, Math.max(0, offset * 100))}%`,
  );
  if (colors.length === 1) colors.push(colors[0]!);
  return colors.length ? `linear-gradient(90deg, ${colors.join(", ")})` : "none";
}

export function savedGradientCss({ type, rotation, stops }: SavedGradient): string {
  const colors = stops.map(({ color, offset }) => `${color} ${Math.round(offset * 100)}%`).join(", ");
  if (type === "radial") return `radial-gradient(circle, ${colors})`;
  const angle = Math.round(rotation) + 90;
  return type === "angular"
    ? `conic-gradient(from ${angle}deg, ${colors})`
    : `linear-gradient(${angle}deg, ${colors})`;
}
