/*
 * Shows how far the selection is from the hovered layer, or else from its own parent, while Alt is
 * held. Each frame the layers are reduced to upright boxes in canvas pixels, computeMeasurements
 * turns two such boxes into lines without touching the world or canvas, and the overlay strokes
 * them and puts a pill with the distance on each. Positions stay in canvas pixels throughout; only
 * the value shown is converted to world units.
 */
import { type HudFrame, roundPixels, SNAP_COLOUR } from "@canvas/hud";
import { entityScreenQuad, isPanMode } from "@document/camera";
import { anyOf, type EditorWorld, noneOf, parentOf, queryEntities } from "@document/world/core";
import { type Point, twoDecimals } from "@document/world/geometry";

/** A box on screen by its sides, in canvas pixels. */
export interface Sides {
  l: number;
  t: number;
  r: number;
  b: number;
}
interface Segment {
  from: Point;
  to: Point;
}
type Side = "top" | "bottom" | "left" | "right";

export interface MeasuredLine {
  side: Side;
  line: Segment;
  /** World units. */
  value: number;
  /** Leads from the end of a line that misses the reference to that box. */
  extension: Segment | null;
}
export interface Measurement {
  lines: MeasuredLine[];
  guides: Segment[];
  /** The reference, when it is the parent. */
  outline: Sides | null;
}

interface MeasureInput {
  selection: Sides;
  reference: Sides;
  referenceIsParent: boolean;
  parent: Sides | null;
  unitsPerPx: number;
}

/**
 * Edges that meet get no line, rather than a pill that reads 0.
 */
const SMALLEST_VALUE = 0.005;
/**
 * A box around no corners runs from Infinity to -Infinity and is turned away here, as is one with
 * NaN; a box of zero width or height passes.
 */
const isUsable = ({ l, t, r, b }: Sides) => [l, t, r, b].every(Number.isFinite) && l <= r && t <= b;

/** The middle of what two spans share, else the middle of the first. */
function sharedMiddle(from: number, to: number, otherFrom: number, otherTo: number): number {
  // For 100 to 200 against 120 to 320 this is 160; against 260 to 360 nothing is shared and it is
  // 150.
  const start = Math.max(from, otherFrom);
  const end = Math.min(to, otherTo);
  return start <= end ? (start + end) / 2 : (from + to) / 2;
}

/** Which edges of a span are measured against which of the other's: [from, to, is it at the span's end]. */
function spans(from: number, to: number, otherFrom: number, otherTo: number): [number, number, boolean][] {
  // Spans that lie apart or just touch have one gap, between the facing edges. Those that overlap
  // or lie within each other are compared start with start and end with end, where the other's
  // edge may be on either side.
  if (otherTo <= from) return [[from, otherTo, false]];
  if (otherFrom >= to) return [[to, otherFrom, true]];
  return [
    [from, otherFrom, false],
    [to, otherTo, true],
  ];
}

/** From a span's nearer end to a value outside it; null for one inside. */
const nearerEnd = (value: number, from: number, to: number): number | null =>
  value < from ? from : value > to ? to : null;

/** The distances from the selection to another box. */
export function computeMeasurements(input: MeasureInput): Measurement {
  const { selection: s, reference: r, referenceIsParent, parent, unitsPerPx } = input;
  const measurement: Measurement = { lines: [], guides: [], outline: null };
  if (!isUsable(s) || !isUsable(r) || !(unitsPerPx > 0) || !Number.isFinite(unitsPerPx)) return measurement;
  const x = sharedMiddle(s.l, s.r, r.l, r.r);
  const y = sharedMiddle(s.t, s.b, r.t, r.b);
  // Where the line on each side ends, noted even if the line is too short to be drawn; the guides
  // to the parent stop there.
  const reached: Partial<Record<Side, number>> = {};
  // `at` is the position in the direction measured and `along` the one across it, so the same
  // steps serve upright and level lines.
  const add = (side: Side, from: number, to: number, place: (at: number, along: number) => Point) => {
    reached[side] = to;
    const value = twoDecimals(Math.abs(to - from) * unitsPerPx);
    if (value < SMALLEST_VALUE) return;
    const upright = side === "top" || side === "bottom";
    const across = upright ? x : y;
    // A line at x = 150 misses a reference from 260 to 360, so its extension runs from 260 to 150
    // at the height where the line ends.
    const near = upright ? nearerEnd(x, r.l, r.r) : nearerEnd(y, r.t, r.b);
    measurement.lines.push({
      side,
      value,
      line: { from: place(from, across), to: place(to, across) },
      extension: near === null ? null : { from: place(to, near), to: place(to, across) },
    });
  };
  for (const [from, to, end] of spans(s.t, s.b, r.t, r.b))
    add(end ? "bottom" : "top", from, to, (at, along) => ({ x: along, y: at }));
  for (const [from, to, end] of spans(s.l, s.r, r.l, r.r))
    add(end ? "right" : "left", from, to, (at, along) => ({ x: at, y: along }));

  if (referenceIsParent) {
    measurement.outline = r;
  } else if (parent && isUsable(parent)) {
    const centre = { x: (s.l + s.r) / 2, y: (s.t + s.b) / 2 };
    const top = Math.min(s.t, reached.top ?? s.t);
    const left = Math.min(s.l, reached.left ?? s.l);
    if (top > parent.t)
      measurement.guides.push({ from: { x: centre.x, y: parent.t }, to: { x: centre.x, y: top } });
    if (left > parent.l)
      measurement.guides.push({ from: { x: parent.l, y: centre.y }, to: { x: left, y: centre.y } });
  }
  return measurement;
}

/**
 * The upright box around all corners, so turned layers are measured by their outermost points.
 */
function sidesOf(world: EditorWorld, layers: readonly number[]): Sides {
  const corners = layers.flatMap((eid) => entityScreenQuad(world, eid));
  const xs = corners.map(({ x }) => x);
  const ys = corners.map(({ y }) => y);
  return { l: Math.min(...xs), t: Math.min(...ys), r: Math.max(...xs), b: Math.max(...ys) };
}

/** Distances are shown while Alt is held and nothing is being dragged. */
export const isMeasuring = (world: EditorWorld): boolean =>
  world.keys.has("alt") && world.hudMode === "idle" && world.pointer.state === "lifted" && !isPanMode(world);

function measure(world: EditorWorld): Measurement | null {
  const { Selected, Hovering, Geometry, Group, Sequential, Culled, Deleted } = world.components;
  const layer = anyOf(Geometry, Group);
  const selected = queryEntities(world, [Selected, layer, noneOf(Sequential, Deleted)]);
  if (!selected.length) return null;
  const parents = new Set(selected.map((eid) => parentOf(world, eid)));
  // Layers with different parents have no common one, and are then measured only against a hovered
  // layer.
  const parent = parents.size === 1 ? [...parents][0] : null;
  const hovered = queryEntities(world, [Hovering, layer, noneOf(Sequential, Culled, Deleted)]).find(
    (eid) => !selected.includes(eid),
  );
  const reference = hovered ?? parent;
  // Canvas pixels per world unit: a zoom of 2 at resolution 2 gives 4, so one pixel is 0.25 units.
  const scale = Math.hypot(world.camera.a, world.camera.b) * world.resolution;
  if (reference == null || !(scale > 0)) return null;
  return computeMeasurements({
    selection: sidesOf(world, selected),
    reference: sidesOf(world, [reference]),
    referenceIsParent: reference === parent,
    parent: parent === null ? null : sidesOf(world, [parent]),
    unitsPerPx: 1 / scale,
  });
}

export function drawMeasurementOverlay({ world, context, resolution }: HudFrame): void {
  const measurement = isMeasuring(world) ? measure(world) : null;
  if (!measurement) return;
  const { lines, guides, outline } = measurement;
  context.lineWidth = roundPixels(1, resolution);
  context.strokeStyle = SNAP_COLOUR;
  // The dash is set on every call, so the last call, without one, makes the measured lines solid
  // and leaves no dash on the context.
  const stroke = (segments: readonly Segment[], dash: readonly number[] = []) => {
    context.beginPath();
    for (const { from, to } of segments) {
      context.moveTo(from.x, from.y);
      context.lineTo(to.x, to.y);
    }
    context.setLineDash(dash.map((length) => length * resolution));
    context.stroke();
  };
  if (outline) context.strokeRect(outline.l, outline.t, outline.r - outline.l, outline.b - outline.t);
  context.globalAlpha = 0.6;
  stroke(guides, [2, 3]);
  context.globalAlpha = 1;
  stroke(
    lines.flatMap(({ extension }) => extension ?? []),
    [4, 3],
  );
  stroke(lines.map(({ line }) => line));
  // Pills come last, so that no line runs over their text.
  for (const line of lines) drawMeasurePill(context, line, resolution);
}

/** The distance, beside an upright line and below a level one. */
function drawMeasurePill(
  context: CanvasRenderingContext2D,
  { side, line: { from, to }, value }: MeasuredLine,
  resolution: number,
): void {
  const px = (length: number) => length * resolution;
  // The font has to be set before the text is measured, since the pill's width follows from it.
  context.font = `${px(11)}px Inter, sans-serif`;
  context.textAlign = "center";
  context.textBaseline = "middle";
  const width = context.measureText(String(value)).width + px(8);
  const height = px(16);
  const upright = side === "top" || side === "bottom";
  // Half the pill's size is added so that its near edge, not its centre, is 6 CSS pixels from the
  // line; below a level line the centre is thus 6 + 8 = 14 away.
  const x = (from.x + to.x) / 2 + (upright ? px(6) + width / 2 : 0);
  const y = (from.y + to.y) / 2 + (upright ? 0 : px(6) + height / 2);
  context.beginPath();
  context.roundRect(x - width / 2, y - height / 2, width, height, px(3));
  context.fillStyle = SNAP_COLOUR;
  context.fill();
  context.fillStyle = "#FFFFFF";
  context.fillText(String(value), x, y + px(0.5));
}
