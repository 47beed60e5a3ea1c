/*
 * Draws what belongs to a single track: its marker, centre, label and trail. markerBox is the
 * shared measure: markers, labels and the connectors' attach points all start from it. drawMarker
 * asks markerOf for a fill area and a list of lines, then strokes those lines in the track's
 * paint. Opacity comes from the track's `life`, so all its parts fade together, and sizes are
 * multiplied by `unit` to keep their proportion to the layer.
 */
import { colorLuma, hexDigits, parseColor } from "../kit/colour";
import { monoFont } from "../kit/font";
import type { LookStage } from "../kit/look";
import {
  boxPath,
  closedPath,
  ellipsePath,
  fillPath,
  linePath,
  type Stroke,
  shine,
  strokePath,
} from "./brush";
import type { TrackParams } from "./params";
import type { Point } from "./regions";
import type { TrackRecord } from "./tracker";

export type Stage = LookStage<TrackParams>;

/** A track as it is shown in one frame. */
export interface ShownTrack extends TrackRecord {
  paint: string;
}

/** Where a marker stands: around the region's box with its padding. */
interface MarkerBox {
  left: number;
  top: number;
  halfWidth: number;
  halfHeight: number;
}

/**
 * `boxX` and `boxY` shift the box from the track's point to the region's middle. With x 100, boxX
 * 5, width 40 and a pad of 6, the sides are 79 and 131 and `halfWidth` is 26. A side held at the
 * layer's edge makes the box smaller and moves its middle, so that need not be the track's point.
 */
export function markerBox(stage: Stage, { x, y, boxX, boxY, ...region }: TrackRecord): MarkerBox {
  const { params, unit } = stage;
  const pad = params.bPad * unit;
  // A stroke lies half outside its path, so the path keeps this far from the edge.
  const edge = (params.bStroke * unit) / 2;
  // A region may reach the layer's edge; its marker is still seen whole.
  const left = Math.max(edge, x + boxX - region.width / 2 - pad);
  const top = Math.max(edge, y + boxY - region.height / 2 - pad);
  const right = Math.min(stage.width - edge, x + boxX + region.width / 2 + pad);
  const bottom = Math.min(stage.height - edge, y + boxY + region.height / 2 + pad);
  return { left, top, halfWidth: (right - left) / 2, halfHeight: (bottom - top) / 2 };
}

/**
 * A sixth of the region's mean side, so 60 by 60 gives 10, and never under 3 units. The connectors
 * use it too, to stop at the dot's rim.
 */
export const dotRadius = ({ unit }: Stage, { width, height }: TrackRecord): number =>
  Math.max(3 * unit, Math.sqrt(width * height) / 6);

export const glowOf = ({ params, unit }: Stage, color: string): Stroke["glow"] =>
  params.bGlow > 0 ? { size: params.bGlow * 14 * unit, color } : undefined;

/** A line of a marker; thinner and fainter than the others where it says so. */
interface MarkerLine {
  path: Path2D;
  width?: number;
  opacity?: number;
  /**
   * Drawn without glow.
   */
  isPlain?: boolean;
}

interface Marker {
  /** What "Fill alpha" fills. */
  area?: Path2D;
  lines: MarkerLine[];
}

function reticle({ x, y }: TrackRecord, radius: number): Marker {
  const ticks = new Path2D();
  for (const [right, down] of [
    [1, 0],
    [0, 1],
    [-1, 0],
    [0, -1],
  ]) {
    // The ticks cross the circle: at a radius of 50 they run from 39 to 61.
    ticks.moveTo(x + 0.78 * radius * right, y + 0.78 * radius * down);
    ticks.lineTo(x + 1.22 * radius * right, y + 1.22 * radius * down);
  }
  const area = ellipsePath(x, y, radius);
  const inner = { path: ellipsePath(x, y, 0.42 * radius), width: 0.8, opacity: 0.8 };
  return { area, lines: [{ path: area }, inner, { path: ticks }] };
}

function crosshair({ x, y }: TrackRecord, box: MarkerBox, area: Path2D, pad: number): Marker {
  const { left, top, halfWidth, halfHeight } = box;
  // The lines pass through the track's point, not the box's middle, and reach two more pads beyond
  // the box.
  const level = linePath([left - 2 * pad, y], [left + 2 * halfWidth + 2 * pad, y]);
  const upright = linePath([x, top - 2 * pad], [x, top + 2 * halfHeight + 2 * pad]);
  const frame = { path: area, width: 0.6, opacity: 0.35, isPlain: true };
  return { area, lines: [frame, { path: level }, { path: upright }] };
}

function brackets({ left, top, halfWidth, halfHeight }: MarkerBox, area: Path2D, arm: number): Marker {
  const [right, bottom] = [left + 2 * halfWidth, top + 2 * halfHeight];
  const path = new Path2D();
  // The last two numbers point into the box from each corner, so the arms run along its sides.
  for (const [x, y, inX, inY] of [
    [left, top, arm, arm],
    [right, top, -arm, arm],
    [right, bottom, -arm, -arm],
    [left, bottom, arm, -arm],
  ]) {
    // One stroke from arm to corner to arm, so the corner gets a proper join.
    path.moveTo(x + inX, y);
    path.lineTo(x, y);
    path.lineTo(x, y + inY);
  }
  return { area, lines: [{ path }] };
}

function markerOf(stage: Stage, track: ShownTrack, box: MarkerBox): Marker {
  const { params, unit } = stage;
  const { left, top, halfWidth, halfHeight } = box;
  const { x, y } = track;
  const outlined = (area: Path2D): Marker => ({ area, lines: [{ path: area }] });
  const frame = (corner = 0) => boxPath(left, top, 2 * halfWidth, 2 * halfHeight, corner);
  // connectorAttachPoint uses the same larger half for "Circle" and "Reticle"; change both, or the
  // lines will stop short of the ring or run into it.
  const radius = Math.max(halfWidth, halfHeight);
  const [middleX, middleY] = [left + halfWidth, top + halfHeight];
  switch (params.bStyle) {
    case "Rounded box":
      return outlined(frame(0.4 * Math.min(halfWidth, halfHeight)));
    case "Circle":
      return outlined(ellipsePath(x, y, radius));
    case "Ellipse":
      return outlined(ellipsePath(x, y, halfWidth, halfHeight));
    case "Diamond": {
      // The points reach 1.3 times as far as the box's sides, though the box's own corners still
      // stick out.
      const [across, down] = [1.3 * halfWidth, 1.3 * halfHeight];
      return outlined(
        closedPath(
          [middleX, middleY - down],
          [middleX + across, middleY],
          [middleX, middleY + down],
          [middleX - across, middleY],
        ),
      );
    }
    case "Convex hull": {
      // Hull corners are kept relative to the track's point, so they are moved to it here.
      const corners = track.seen.hull.map(([right, down]): Point => [x + right, y + down]);
      // Two corners or fewer enclose nothing, so no marker is drawn.
      return corners.length > 2 ? outlined(closedPath(...corners)) : { lines: [] };
    }
    case "Reticle":
      return reticle(track, radius);
    case "Crosshair":
      return crosshair(track, box, frame(), params.bPad * unit);
    case "Corner brackets":
      // Arms take a share of the shorter side: a box of 80 by 40 with 0.25 gives 10, but never
      // less than 3 units.
      return brackets(box, frame(), Math.max(3 * unit, 2 * Math.min(halfWidth, halfHeight) * params.bCorner));
    default:
      return outlined(frame());
  }
}

export function drawMarker(stage: Stage, track: ShownTrack): void {
  const { ctx, params, unit, seconds } = stage;
  const { x, y, paint, life } = track;
  const opacity = params.bAlpha * life;
  const glow = glowOf(stage, paint);
  if (params.bStyle === "Dot") {
    fillPath(ctx, ellipsePath(x, y, dotRadius(stage, track)), paint, opacity, glow);
    return;
  }
  const { area, lines } = markerOf(stage, track, markerBox(stage, track));
  // Filled before the lines and without glow, so the outline stays on top.
  if (area && params.bFill > 0) fillPath(ctx, area, paint, opacity * params.bFill);
  // markerOf has no case of its own for this style: it takes the plain frame, and the dashes are
  // added here. The falling offset makes them run along the path over time.
  const isDashed = params.bStyle === "Dashed box";
  for (const { path, width = 1, opacity: share = 1, isPlain } of lines) {
    strokePath(ctx, path, {
      color: paint,
      width: params.bStroke * unit * width,
      opacity: opacity * share,
      glow: isPlain ? undefined : glow,
      ...(isDashed && { dash: [6 * unit, 4 * unit], dashOffset: -20 * unit * seconds }),
    });
  }
}

export function drawCentre({ ctx, params, unit }: Stage, { x, y, paint, life }: ShownTrack): void {
  const opacity = params.bAlpha * life;
  const arm = 4 * unit;
  if (params.bCenter === "Dot") fillPath(ctx, ellipsePath(x, y, 2 * unit), paint, opacity);
  const path = new Path2D();
  if (params.bCenter === "Plus") {
    path.addPath(linePath([x - arm, y], [x + arm, y]));
    path.addPath(linePath([x, y - arm], [x, y + arm]));
  } else if (params.bCenter === "Cross") {
    path.addPath(linePath([x - arm, y - arm], [x + arm, y + arm]));
    path.addPath(linePath([x + arm, y - arm], [x - arm, y + arm]));
  } else return;
  // Reached only by "Plus" and "Cross"; the dot has been filled above, and other names have
  // returned.
  strokePath(ctx, path, { color: paint, width: params.bStroke * unit, opacity });
}

const PREFIXES: Readonly<Record<string, string>> = { "#": "#", ID: "ID ", T: "T", B: "B", None: "" };
export const LABEL_PREFIXES = Object.keys(PREFIXES);

/** What a label says after the track's number, in units of the layer: they don't change with the zoom. */
const DETAILS: Readonly<Record<string, (track: TrackRecord, scale: number) => string>> = {
  // Empty but present: drawLabel still writes the number, while "None" has no entry and draws
  // nothing.
  ID: () => "",
  "ID and position": ({ x, y }, scale) => ` ${Math.round(x / scale)},${Math.round(y / scale)}`,
  "ID and size": ({ width, height }, scale) => ` ${Math.round(width / scale)}×${Math.round(height / scale)}`,
  "ID and area": ({ share }) => ` ${(share * 100).toFixed(1)}%`,
  "ID and speed": ({ speedX, speedY }, scale) => ` v${(Math.hypot(speedX, speedY) / scale).toFixed(1)}`,
  "ID and colour": ({ color }) => ` #${hexDigits(color)}`,
};
export const LABELS = [...Object.keys(DETAILS), "None"];

/** Beside the marker, but never cut off by the layer's edge. `left` and `bottom` are the label's. */
function placeLabel(stage: Stage, track: ShownTrack, wide: number, high: number) {
  const { params, unit, width, height } = stage;
  const box = markerBox(stage, track);
  const gap = 3 * unit;
  // `bottom` is the label's lower edge, so its height is added to clear the marker.
  const below = box.top + 2 * box.halfHeight + high + gap;
  let [left, bottom] = [box.left, box.top - gap];
  if (params.bLabelPos === "Right") {
    // The default place is above the marker. If there is no room, it goes below: with the box's
    // top at 10, a height of 18 and a gap of 3, `bottom` is 7 and the label would start at -11.
    [left, bottom] = [box.left + 2 * box.halfWidth + 2 * gap, box.top + high];
  } else if (params.bLabelPos === "Centre") [left, bottom] = [track.x - wide / 2, track.y + high / 2];
  else if (params.bLabelPos === "Below" || bottom - high < 0) bottom = below;
  // The outer Math.max wins, so a label wider than the layer starts at its left side and is cut on
  // the right.
  return {
    left: Math.max(0, Math.min(width - wide, left)),
    bottom: Math.max(high, Math.min(height, bottom)),
  };
}

export function drawLabel(stage: Stage, track: ShownTrack): void {
  const { ctx, params, unit } = stage;
  const detail = DETAILS[params.bLabel];
  if (!detail) return;
  const { paint, life, id } = track;
  const text = `${PREFIXES[params.bPrefix]}${id}${detail(track, stage.scale)}`;
  const size = Math.max(7, params.bFont * unit);
  // Estimated, not measured: 0.6 of the size per character of the monospaced font, plus 0.35 on
  // both sides. "#12" at size 12 gives 21.6 + 8.4 = 30.
  const wide = text.length * 0.6 * size + 0.7 * size;
  const high = 1.5 * size;
  const { left, bottom } = placeLabel(stage, track, wide, high);
  const opacity = params.bAlpha * life;
  const frame = boxPath(left, bottom - high, wide, high);
  const isTag = params.bLabelStyle === "Tag";
  if (isTag) fillPath(ctx, frame, paint, opacity);
  if (params.bLabelStyle === "Outline") {
    strokePath(ctx, frame, { color: paint, width: Math.max(1, 0.7 * params.bStroke * unit), opacity });
  }
  ctx.font = monoFont(500, size);
  ctx.textAlign = "left";
  ctx.textBaseline = "alphabetic";
  ctx.globalAlpha = opacity;
  // On a filled tag the text turns dark or white by how light the paint is; elsewhere it takes the
  // paint itself.
  ctx.fillStyle = isTag ? (colorLuma(parseColor(paint)) > 0.55 ? "#0b0b0d" : "#ffffff") : paint;
  shine(ctx, isTag ? undefined : glowOf(stage, paint));
  ctx.fillText(text, left + 0.35 * size, bottom - 0.42 * size);
}

export function drawTrail({ ctx, params, unit }: Stage, { trail, paint, life }: ShownTrack): void {
  // A single point makes no line.
  if (trail.length < 2) return;
  const stroke = { color: paint, width: 0.8 * params.bStroke * unit };
  if (!params.bTrailFade) {
    strokePath(ctx, linePath(...trail), { ...stroke, opacity: 0.5 * life });
    return;
  }
  for (let at = 1; at < trail.length; at++) {
    // Opacity grows towards the end of the list: with five points and full life, the four pieces
    // get 0.12, 0.24, 0.36 and 0.48.
    const opacity = (0.6 * life * at) / trail.length;
    // A stroke has one opacity, so the pieces are drawn one by one, and round caps close the gaps
    // where they meet at an angle.
    strokePath(ctx, linePath(trail[at - 1], trail[at]), { ...stroke, opacity, cap: "round" });
  }
}
