import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { gradientStopColor } from "@document/world/templates";
import { besideOthers } from "@editor/paints/gradient/beside";
import { clamp01 } from "@ground/basics";
import type { TemplateFill, TemplateGradient, TemplateGradientStop } from "@templates/registry/fills";
import type { SavedGradient } from "@ui/controls";

/** Edits of a plain gradient. Stops are named by their places in its list. */

export const wrapDegrees = (degrees: number) => ((Math.round(degrees) % 360) + 360) % 360;

/** A stop with its place in the list. */
export interface PlacedStop {
  id: number;
  offset: number;
  color: number;
  opacity: number;
}

/** From the lowest offset to the highest; those at the same one keep their order. */
export const placedStops = ({ stops }: TemplateGradient): PlacedStop[] =>
  stops
    .map(({ offset, color, opacity }, id) => ({ id, offset, color: parseColorValue(color) ?? 0, opacity }))
    .sort((a, b) => a.offset - b.offset);

export const firstGradient = ({
  color,
  color2,
}: Pick<TemplateFill, "color" | "color2">): TemplateGradient => ({
  kind: "linear",
  rotation: 45,
  stops: [
    { offset: 0, color, opacity: 1 },
    { offset: 1, color: color2, opacity: 1 },
  ],
});

const withStops = (
  gradient: TemplateGradient,
  edit: (stop: TemplateGradientStop, id: number) => TemplateGradientStop,
): TemplateGradient => ({ ...gradient, stops: gradient.stops.map(edit) });

export const changeStop = (
  gradient: TemplateGradient,
  changed: number,
  change: Partial<TemplateGradientStop>,
): TemplateGradient => withStops(gradient, (stop, id) => (id === changed ? { ...stop, ...change } : stop));

/** Moves a stop; one that meets another stays on its side. */
export const moveStop = (gradient: TemplateGradient, moved: number, offset: number): TemplateGradient =>
  changeStop(gradient, moved, { offset: besideOthers(placedStops(gradient), moved, offset) });

/** Adds a stop in the colour that the gradient has there, so that it looks as before. */
export function insertStop(gradient: TemplateGradient, offset: number): TemplateGradient {
  const placed = placedStops(gradient);
  const color = colorIntToHex(placed.length ? gradientStopColor(placed, offset) : 0xffffff);
  const next = placed.find((stop) => stop.offset >= offset) ?? placed.at(-1);
  const before = placed.findLast((stop) => stop.offset < offset) ?? next;
  const [from, to] = [before?.opacity ?? 1, next?.opacity ?? 1];
  const span = (next?.offset ?? 0) - (before?.offset ?? 0);
  const opacity = span > 0 ? from + ((to - from) * (offset - before!.offset)) / span : to;
  return { ...gradient, stops: [...gradient.stops, { offset, color, opacity }] };
}

export const duplicateStop = (gradient: TemplateGradient, id: number): TemplateGradient => ({
  ...gradient,
  stops: [...gradient.stops, { ...gradient.stops[id], offset: clamp01(gradient.stops[id].offset + 0.05) }],
});

/** A gradient needs two colours, so its last two stops stay. */
export const removeStop = (gradient: TemplateGradient, id: number): TemplateGradient =>
  gradient.stops.length > 2 ? { ...gradient, stops: gradient.stops.toSpliced(id, 1) } : gradient;

export function spreadStops(gradient: TemplateGradient): TemplateGradient {
  const order = placedStops(gradient).map(({ id }) => id);
  const last = Math.max(1, order.length - 1);
  return withStops(gradient, (stop, id) => ({ ...stop, offset: order.indexOf(id) / last }));
}

export const flipStops = (gradient: TemplateGradient): TemplateGradient =>
  withStops(gradient, (stop) => ({ ...stop, offset: 1 - stop.offset }));

export const fromSaved = ({ type, rotation, stops }: SavedGradient): TemplateGradient => ({
  kind: type === "linear" ? "linear" : "radial",
  rotation: wrapDegrees(rotation),
  stops: stops.map(({ offset, color, opacity }) => ({ offset, color, opacity })),
});
