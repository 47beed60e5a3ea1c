import { colorIntToHex, parseColorValue } from "@document/world/colour";
import {
  appendChild,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { type BackgroundSpec, type GradientSpec, templates } from "@document/world/templates";
import { addColorStop, gradientStops, layerFillsOf } from "./fills";

const roundTo = (value: number, places: number) => Math.round(value * 10 ** places) / 10 ** places;
const wrapAngle = (degrees: number) => ((degrees % 360) + 360) % 360;
const kindOf = (spec: GradientSpec) =>
  spec.style === "radial" ? PaintKind.RADIAL_GRADIENT : PaintKind.LINEAR_GRADIENT;

/**
 * The rotation and scale by which a gradient fill shows the described gradient in a box. Fills place their
 * gradient in units of the box, so a slanted one needs another angle in every shape of box.
 */
export function gradientPlacement(
  spec: GradientSpec,
  width: number,
  height: number,
): { rotation: number; scaleX: number; scaleY: number } {
  const w = width > 0 ? width : 1;
  const h = height > 0 ? height : 1;
  if (spec.style === "radial") {
    const diagonal = Math.hypot(w, h);
    return { rotation: 0, scaleX: diagonal / w, scaleY: diagonal / h };
  }
  const angle = ((spec.angleDeg - 90) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const half = Math.abs(w * cos) / 2 + Math.abs(h * sin) / 2;
  const inBox = Math.atan2(sin / h, cos / w);
  return {
    rotation: roundTo(wrapAngle((inBox * 180) / Math.PI), 2) % 360,
    scaleX: roundTo((2 * half) / Math.hypot(w * Math.cos(inBox), h * Math.sin(inBox)), 4),
    scaleY: 1,
  };
}

function placementIn(world: EditorWorld, layer: number, spec: GradientSpec) {
  const { Size } = world.components;
  return gradientPlacement(spec, Size.width[layer] ?? 0, Size.height[layer] ?? 0);
}

function addSpecStops(world: EditorWorld, fill: number, spec: GradientSpec): void {
  for (const { offset, color, opacity } of spec.stops) {
    addColorStop(world, fill, {
      offset: Math.min(1, Math.max(0, offset)),
      color: parseColorValue(color) ?? 0,
      opacity: opacity ?? 1,
    });
  }
}

/** Adds the described fill in front of a layer's others; null for a picture, which is no fill by itself. */
export function createBackgroundFill(world: EditorWorld, layer: number, spec: BackgroundSpec): number | null {
  if (spec.kind === "image") return null;
  const { Appearance, Color, Paint, Rotation, Scale } = world.components;
  const fill = createEntity(world);
  if (spec.kind === "color") {
    setComponent(world, fill, Paint, PaintKind.SOLID);
    setComponent(world, fill, Color, parseColorValue(spec.color) ?? 0);
    const { opacity = 1 } = spec;
    if (opacity < 1) setComponent(world, fill, Appearance, { opacity: Math.max(0, opacity) });
  } else {
    const { rotation, scaleX, scaleY } = placementIn(world, layer, spec);
    setComponent(world, fill, Paint, kindOf(spec));
    if (rotation !== 0) setComponent(world, fill, Rotation, rotation);
    setComponent(world, fill, Scale, { x: scaleX, y: scaleY });
    addSpecStops(world, fill, spec);
  }
  appendChild(world, fill, layer);
  return fill;
}

const isNear = (a: number, b: number, within: number) => Math.abs(a - b) < within;
const isSameColor = (color: number, text: string) =>
  colorIntToHex(color).toLowerCase() === text.toLowerCase();

/** Whether a fill shows just what is described. */
export function fillMatchesBackground(
  world: EditorWorld,
  layer: number,
  fill: number,
  spec: BackgroundSpec,
): boolean {
  const { Appearance, Color, ColorStop, Hidden, Paint, Rotation, Scale } = world.components;
  if (hasComponent(world, fill, Hidden) || spec.kind === "image") return false;
  const opacity = hasComponent(world, fill, Appearance) ? (Appearance.opacity[fill] ?? 1) : 1;
  if (spec.kind === "color") {
    return (
      Paint[fill] === PaintKind.SOLID &&
      isSameColor(Color[fill] ?? 0, spec.color) &&
      isNear(opacity, spec.opacity ?? 1, 0.001)
    );
  }
  if (!isNear(opacity, 1, 0.001) || Paint[fill] !== kindOf(spec)) return false;
  const expected = placementIn(world, layer, spec);
  const turn = wrapAngle(Rotation[fill] ?? 0) - expected.rotation;
  const hasScale = hasComponent(world, fill, Scale);
  if (
    // Just below 360° is just beside 0°.
    !isNear(turn - 360 * Math.round(turn / 360), 0, 0.05) ||
    !isNear(hasScale ? Scale.x[fill]! : 1, expected.scaleX, 0.01) ||
    !isNear(hasScale ? Scale.y[fill]! : 1, expected.scaleY, 0.01)
  ) {
    return false;
  }
  const stops = gradientStops(world, fill).toSorted(
    (a, b) => (ColorStop.offset[a] ?? 0) - (ColorStop.offset[b] ?? 0),
  );
  return (
    stops.length === spec.stops.length &&
    spec.stops.every(({ offset, color, opacity: shown = 1 }, at) => {
      const stop = stops[at]!;
      return (
        isNear(ColorStop.offset[stop] ?? 0, offset, 0.001) &&
        isSameColor(ColorStop.color[stop] ?? 0xffffff, color) &&
        isNear(ColorStop.opacity[stop] ?? 1, shown, 0.001)
      );
    })
  );
}

/** Gives a gradient fill the described look, placed as a new one would be. */
export function applyGradientPreset(
  world: EditorWorld,
  layer: number,
  fill: number,
  stops: readonly number[],
  spec: GradientSpec,
  label: string,
): void {
  const { Paint, Position, Rotation, Scale } = world.components;
  const { rotation, scaleX, scaleY } = placementIn(world, layer, spec);
  world.history.transaction(`Background: ${label}`, () => {
    setComponent(world, fill, Paint, kindOf(spec));
    setComponent(world, fill, Rotation, rotation);
    setComponent(world, fill, Scale, { x: scaleX, y: scaleY });
    detachComponent(world, fill, Position);
    for (const stop of stops) deleteEntity(world, stop);
    addSpecStops(world, fill, spec);
  });
}

/** A layer's fills without the surface that a template draws on, the rearmost first. */
export const listBackgroundFills = (world: EditorWorld, layer: number): readonly number[] =>
  layerFillsOf(world, layer, true);

/** Places the fills in this order, behind the layer's surfaces. */
export function orderBackgroundFills(world: EditorWorld, layer: number, fills: readonly number[]): void {
  const { ItemIndex, Paint } = world.components;
  const surfaces = layerFillsOf(world, layer).filter((fill) => Paint[fill] === PaintKind.SURFACE);
  for (const [index, fill] of [...fills, ...surfaces].entries()) {
    if (ItemIndex[fill] !== index) setComponent(world, fill, ItemIndex, index);
  }
}

/** Puts one described fill, or none, in place of all of a layer's fills. */
export function replaceBackgroundFills(
  world: EditorWorld,
  layer: number,
  spec: BackgroundSpec | null,
  label = "Background",
): void {
  world.history.transaction(label, () => {
    for (const fill of listBackgroundFills(world, layer)) deleteEntity(world, fill);
    const fill = spec && createBackgroundFill(world, layer, spec);
    orderBackgroundFills(world, layer, fill === null ? [] : [fill]);
  });
}

/**
 * Turns a template's own background into a fill of its layer. Answers the change by which the template then
 * draws none itself, or null when it has none. It is no edit of the person's, so nothing is recorded.
 */
export function adoptTemplateBackground(
  world: EditorWorld,
  layer: number,
  parameters: Record<string, unknown>,
): { background: "none" } | null {
  if (parameters.background === undefined || parameters.background === "none") return null;
  const spec = templates.backgroundOf(parameters);
  const fills = listBackgroundFills(world, layer);
  const front = fills.at(-1);
  if (spec && !(front !== undefined && fillMatchesBackground(world, layer, front, spec))) {
    world.history.untrack(() => {
      const fill = createBackgroundFill(world, layer, spec);
      if (fill !== null) orderBackgroundFills(world, layer, [...fills, fill]);
    });
  }
  return { background: "none" };
}

/** The described background as a style sheet has it, for swatches. */
export function backgroundCss(spec: BackgroundSpec): string {
  if (spec.kind === "image") return "none";
  if (spec.kind === "color") return spec.color;
  const stops = spec.stops.map(({ color, offset }) => `${color} ${offset * 100}%`).join(", ");
  return spec.style === "radial"
    ? `radial-gradient(ellipse at center, ${stops})`
    : `linear-gradient(${spec.angleDeg}deg, ${stops})`;
}
