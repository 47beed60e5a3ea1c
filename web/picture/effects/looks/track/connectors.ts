/*
 * Decides which tracks are joined and draws the lines between them. connectorPairs runs the chosen
 * rule and removes doubles; drawConnector then finds where the line leaves both markers, builds
 * its path and strokes it, with an arrow and a label if asked. Rules only read positions and IDs,
 * and they expect the tracks sorted with the largest first. The attach points depend on the shapes
 * drawn in the markers module, so the two must change together.
 */
import { monoFont } from "../kit/font";
import type { LookStage } from "../kit/look";
import { closedPath, fillPath, shine, strokePath } from "./brush";
import { dotRadius, glowOf, markerBox, type ShownTrack, type Stage } from "./markers";
import type { TrackParams } from "./params";
import type { Point } from "./regions";
import type { TrackRecord } from "./tracker";

type Pair<T> = readonly [T, T];

const distanceOf = (a: TrackRecord, b: TrackRecord): number => Math.hypot(a.x - b.x, a.y - b.y);

/** Joins each track to the nearest of those joined before it, beginning with the largest. */
function spanningTree<T extends TrackRecord>([first, ...rest]: readonly T[]): Pair<T>[] {
  // Needs at least one track; connectorPairs turns away lists shorter than two before a rule runs.
  const joined = [first];
  const pairs: Pair<T>[] = [];
  const open = new Set(rest);
  // Each round compares all open tracks with all joined ones, so the work grows with the cube of
  // their number. That is fine only while the caller limits the list.
  while (open.size) {
    let best: { from: T; to: T; distance: number } | null = null;
    for (const to of open) {
      for (const from of joined) {
        const distance = distanceOf(from, to);
        if (!best || distance < best.distance) best = { from, to, distance };
      }
    }
    // Never null here: `open` has a member in this loop and `joined` begins with one.
    const { from, to } = best!;
    pairs.push([from, to]);
    joined.push(to);
    open.delete(to);
  }
  return pairs;
}

/**
 * Pairs a track only with those after it, so none meets itself and no pair comes twice.
 */
const allPairs = <T>(tracks: readonly T[]): Pair<T>[] =>
  tracks.flatMap((a, index) => tracks.slice(index + 1).map((b): Pair<T> => [a, b]));

type Rule = <T extends TrackRecord>(tracks: readonly T[], params: TrackParams, longSide: number) => Pair<T>[];

/** Who is joined to whom. The tracks come with the largest first. */
const RULES: Readonly<Record<string, Rule>> = {
  "Minimum spanning tree": spanningTree,
  "Nearest neighbours": (tracks, { bK }) =>
    tracks.flatMap((track) =>
      tracks
        .filter((other) => other !== track)
        .sort((a, b) => distanceOf(track, a) - distanceOf(track, b))
        .slice(0, bK)
        .map((other) => [track, other] as const),
    ),
  "Mesh by distance": (tracks, { bLinkDist }, longSide) =>
    allPairs(tracks).filter(([a, b]) => distanceOf(a, b) < bLinkDist * longSide),
  "Chain by ID": (tracks) => {
    // A sorted copy, as the caller's order by size must stay.
    const chain = tracks.toSorted((a, b) => a.id - b.id);
    // After the slice, `index` points one place back in `chain`: IDs 2, 5 and 9 give 2–5 and 5–9.
    return chain.slice(1).map((track, index) => [chain[index], track] as const);
  },
  "Hub from largest": ([hub, ...others]) => others.map((track) => [hub, track] as const),
  "All to all": allPairs,
};
export const CONNECTIONS = [...Object.keys(RULES), "None"];

/** Each pair once, the older track first. */
export function connectorPairs<T extends TrackRecord>(
  tracks: readonly T[],
  params: TrackParams,
  longSide: number,
): Pair<T>[] {
  // "None" has no rule and so gives no pairs.
  const rule = RULES[params.bLinks];
  if (!rule || tracks.length < 2) return [];
  const pairs = new Map<string, Pair<T>>();
  for (const [a, b] of rule(tracks, params, longSide)) {
    // Nearest neighbours can name a pair from both sides; 5–2 and 2–5 both become "2 5". The fixed
    // order also keeps the bend, the arrow and the flow of dashes from turning round when the
    // tracks change places by size.
    const pair = a.id < b.id ? ([a, b] as const) : ([b, a] as const);
    const key = `${pair[0].id} ${pair[1].id}`;
    if (!pairs.has(key)) pairs.set(key, pair);
  }
  return [...pairs.values()];
}

/** Where a line to another track leaves this one's marker. */
function connectorAttachPoint(stage: Stage, track: TrackRecord, toward: TrackRecord): Point {
  const { params } = stage;
  const { x, y } = track;
  if (params.bAttach === "Centre") return [x, y];
  const [awayX, awayY] = [toward.x - x, toward.y - y];
  // Two tracks on the same spot would divide by zero; with 1 the offset stays zero.
  const distance = Math.hypot(awayX, awayY) || 1;
  const { halfWidth, halfHeight } = markerBox(stage, track);
  const least = 1e-6;
  // How far along the way to the other track the marker's edge lies. For a box with halves 20 and
  // 10 and a track 100 across and 20 down, it is min(0.2, 0.5), so the line leaves 20 across and 4
  // down.
  let share: number;
  if (params.bStyle === "Circle" || params.bStyle === "Reticle") {
    share = Math.max(halfWidth, halfHeight) / distance;
  } else if (params.bStyle === "Ellipse")
    share = 1 / (Math.hypot(awayX / halfWidth, awayY / halfHeight) || 1);
  else if (params.bStyle === "Dot") share = dotRadius(stage, track) / distance;
  else {
    share = Math.min(
      halfWidth / Math.max(least, Math.abs(awayX)),
      halfHeight / Math.max(least, Math.abs(awayY)),
    );
  }
  // Both ends stop before the middle, so markers that overlap still leave 8% of the line and its
  // ends never cross.
  const kept = Math.min(0.46, share);
  return [x + awayX * kept, y + awayY * kept];
}

/** The line between two ends, and the point from which it arrives at the second. */
function connectorPath({ bLinkShape, bBend }: TrackParams, from: Point, to: Point, isMirrored: boolean) {
  const [x1, y1] = from;
  const [x2, y2] = to;
  const middleX = (x1 + x2) / 2;
  const path = new Path2D();
  path.moveTo(x1, y1);
  let arrives = from;
  if (bLinkShape === "Curved") {
    const bend = isMirrored ? -bBend : bBend;
    // The control point sits square to the line's middle. From (0, 0) to (100, 0) with a bend of
    // 0.2 it is (50, 20), and the curve itself passes through (50, 10).
    arrives = [middleX - (y2 - y1) * bend, (y1 + y2) / 2 + (x2 - x1) * bend];
    path.quadraticCurveTo(...arrives, x2, y2);
    return { path, arrives };
  }
  if (bLinkShape === "Elbow") {
    path.lineTo(middleX, y1);
    arrives = [middleX, y2];
  } else if (bLinkShape === "Right angle") arrives = [x2, y1];
  // For a straight line `arrives` is still the start, so this adds no length.
  path.lineTo(...arrives);
  path.lineTo(x2, y2);
  return { path, arrives };
}

function dashOf({ params, unit }: Stage): number[] {
  if (params.bDash === "Dashed") return [7 * unit, 5 * unit];
  if (params.bDash === "Long dash") return [16 * unit, 7 * unit];
  // Almost no length, but round caps turn it into a dot as wide as the line. The gap grows with
  // the width, so thick dots stay apart.
  return params.bDash === "Dotted" ? [0.01, 5 * unit * Math.max(1, params.bLinkW)] : [];
}

/** Half the angle of an arrow's tip, in radians. */
const ARROW_TIP = 0.45;

function arrowPath([x, y]: Point, [fromX, fromY]: Point, length: number): Path2D {
  // Taken from the last bend or the control point, so the arrow follows the line's end and not the
  // straight way between the tracks.
  const angle = Math.atan2(y - fromY, x - fromX);
  const corner = (turn: number): Point => [
    x - length * Math.cos(angle + turn),
    y - length * Math.sin(angle + turn),
  ];
  return closedPath([x, y], corner(ARROW_TIP), corner(-ARROW_TIP));
}

export function drawConnector(stage: Stage, [a, b]: Pair<ShownTrack>): void {
  const { ctx, params, unit, width, height, seconds } = stage;
  const longSide = Math.max(width, height);
  const distance = distanceOf(a, b);
  // A mesh has no pair longer than its link distance, so its fade is measured against that; the
  // other rules use three quarters of the long side.
  const far = longSide * (params.bLinks === "Mesh by distance" ? params.bLinkDist : 0.75);
  // At half of `far` this gives 0.6, and it stays at 0.12 from 1.1 times `far` on.
  const fade = params.bLinkFade ? Math.max(0.12, 1 - (0.8 * distance) / far) : 1;
  // The fainter of the two tracks decides, so a line fades along with the one that is leaving.
  const opacity = params.bLinkAlpha * Math.min(a.life, b.life) * fade;
  const from = connectorAttachPoint(stage, a, b);
  const to = connectorAttachPoint(stage, b, a);
  // With a gradient this is the first track's colour, which the glow and the label then use.
  const color = params.bLinkColor === "Fixed" ? params.bLinkFixed : a.paint;
  const isGradient = params.bLinkColor === "Gradient between blobs";
  // Bends half of the pairs the other way. IDs decide it, so a line keeps its side from frame to
  // frame.
  const { path, arrives } = connectorPath(params, from, to, (a.id + b.id) % 2 === 0);
  strokePath(ctx, path, {
    color: isGradient ? gradientBetween(ctx, from, to, a.paint, b.paint) : color,
    width: params.bLinkW * unit,
    opacity,
    glow: glowOf(stage, color),
    dash: dashOf(stage),
    dashOffset: -30 * params.bFlow * unit * seconds,
    cap: params.bDash === "Dotted" ? "round" : "butt",
  });
  if (params.bArrows) {
    const length = (5 + 2.5 * params.bLinkW) * unit;
    fillPath(ctx, arrowPath(to, arrives, length), isGradient ? b.paint : color, opacity);
  }
  if (params.bLinkLabel === "None") return;
  ctx.font = monoFont(500, Math.max(7, 0.85 * params.bFont * unit));
  ctx.textAlign = "left";
  ctx.textBaseline = "alphabetic";
  ctx.fillStyle = color;
  ctx.globalAlpha = Math.min(1, opacity + 0.2);
  // Clears the glow that the stroke may have left.
  shine(ctx, undefined);
  const text = params.bLinkLabel === "Distance" ? `${Math.round(distance / stage.scale)}` : `${a.id}–${b.id}`;
  ctx.fillText(text, (from[0] + to[0]) / 2 + 4 * unit, (from[1] + to[1]) / 2 - 4 * unit);
}

function gradientBetween(
  ctx: LookStage<TrackParams>["ctx"],
  from: Point,
  to: Point,
  first: string,
  last: string,
) {
  const gradient = ctx.createLinearGradient(...from, ...to);
  gradient.addColorStop(0, first);
  gradient.addColorStop(1, last);
  return gradient;
}
