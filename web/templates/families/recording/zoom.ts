import { clamp } from "@ground/basics";
import { easeThrough, evaluateEasing } from "../../draw/easing";
import { sortTimeRanges } from "./time-map";

/** A place in the recorded picture, as shares of its sides. */
export interface Focus {
  cx: number;
  cy: number;
}

export type Tilt = "none" | "iso" | "left" | "right";
/** Degrees about the x, y and z axes. */
export type Rotation = readonly [x: number, y: number, z: number];

/** A stretch of a recording during which the view is closer. */
export interface ZoomRegion {
  id: string;
  startMs: number;
  endMs: number;
  /** From 1 to 6. */
  depth: number;
  focus: Focus;
  /** With "auto" the view follows the pointer. */
  focusMode: "auto" | "manual";
  source: "auto" | "manual";
  tilt: Tilt;
  /** The recording begins in the middle of it. */
  openZoomed?: true;
  /** The end of the recording, which comes in the middle of it. */
  closeZoomedAt?: number;
}

/** A part of a picture, as shares of its sides. */
export interface Part {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ZoomCamera {
  scale: number;
  focus: Focus;
  /** How far the view has come closer, from 0 to 1. */
  strength: number;
  crop: Part;
  rotation: Rotation;
}

/** How many times larger each depth shows the picture. */
const ZOOM_SCALES = [1.25, 1.5, 1.8, 2.2, 3.5, 5] as const;
export const DEFAULT_DEPTH = 3;
export const isDepth = (depth: unknown): depth is number =>
  Number.isInteger(depth) && ZOOM_SCALES[(depth as number) - 1] !== undefined;
export const zoomScale = (depth: number): number => ZOOM_SCALES[depth - 1] ?? ZOOM_SCALES[DEFAULT_DEPTH - 1];

export const NO_ROTATION: Rotation = [0, 0, 0];
export const TILT_ROTATIONS: Readonly<Record<Tilt, Rotation>> = {
  none: NO_ROTATION,
  iso: [-12, -18, -2],
  left: [-8, -16, -1],
  right: [-8, 16, 1],
};

const RAMP_OUT_MS = 1015.05;
const RAMP_IN_MS = 1.5 * RAMP_OUT_MS;
const RAMP = easeThrough(0.16, 1, 0.3, 1);
const PAN = easeThrough(0.1, 0, 0.2, 1);
const PAN_MS = 1000;
/** Zooms that are no farther apart are one move from the first place to the next. */
const JOINED_MS = 50;
/** A region that begins or ends this close to the recording's own ends counts as cut by them. */
const ONE_FRAME_MS = 1000 / 30;

const WHOLE: Part = { x: 0, y: 0, width: 1, height: 1 };
const MIDDLE: Focus = { cx: 0.5, cy: 0.5 };
const NO_ZOOM: ZoomCamera = { scale: 1, focus: MIDDLE, strength: 0, crop: WHOLE, rotation: NO_ROTATION };

const lerp = (from: number, to: number, share: number) => from + (to - from) * share;
const lerpRotation = (from: Rotation, to: Rotation, share: number): Rotation => [
  lerp(from[0], to[0], share),
  lerp(from[1], to[1], share),
  lerp(from[2], to[2], share),
];

function rampsOf({ startMs, endMs }: ZoomRegion) {
  const shrink = Math.min(1, Math.max(0, endMs - startMs) / (RAMP_IN_MS + RAMP_OUT_MS));
  return { into: RAMP_IN_MS * shrink, out: RAMP_OUT_MS * shrink };
}

export function zoomStrength(region: ZoomRegion, timeMs: number, easesIn = true, easesOut = true): number {
  const { startMs, endMs } = region;
  if (timeMs < startMs || timeMs > endMs) return 0;
  const { into, out } = rampsOf(region);
  if (easesOut && timeMs > endMs - out) return 1 - evaluateEasing((timeMs - (endMs - out)) / out, RAMP);
  return easesIn && timeMs < startMs + into ? evaluateEasing((timeMs - startMs) / into, RAMP) : 1;
}

/** Keeps the closer view within the picture. */
export function clampFocusTo(scale: number, { cx, cy }: Focus): Focus {
  const edge = Math.min(0.5, 1 / (2 * scale));
  return { cx: clamp(cx, edge, 1 - edge), cy: clamp(cy, edge, 1 - edge) };
}

/** The moves from one zoom to the next that follows it at once. */
export function listPans(regions: readonly ZoomRegion[]) {
  const sorted = regions.toSorted((a, b) => a.startMs - b.startMs);
  return sorted.slice(1).flatMap((to, at) => {
    const from = sorted[at];
    if (to.startMs - from.endMs > JOINED_MS) return [];
    const middle = (from.endMs + to.startMs) / 2;
    const startMs = Math.max(middle - PAN_MS / 2, from.startMs + rampsOf(from).into);
    const endMs = Math.max(startMs + 1, Math.min(middle + PAN_MS / 2, to.endMs - rampsOf(to).out));
    return [{ from, to, startMs, endMs }];
  });
}

const opensZoomed = ({ openZoomed, startMs }: ZoomRegion) => openZoomed === true && startMs < ONE_FRAME_MS;
const closesZoomed = ({ closeZoomedAt, endMs }: ZoomRegion) =>
  closeZoomedAt !== undefined && endMs > closeZoomedAt - ONE_FRAME_MS;

/** How the view stands at a time. `pointer` is where the pointer leads it to; null while nobody knows. */
export function zoomCameraAt(
  regions: readonly ZoomRegion[],
  timeMs: number,
  pointer: Focus | null = null,
): ZoomCamera {
  if (!regions.length) return NO_ZOOM;
  const focusOf = ({ focus, focusMode, depth }: ZoomRegion) =>
    clampFocusTo(zoomScale(depth), (focusMode === "auto" && pointer) || focus);
  const pans = listPans(regions);
  const pan = pans.find(({ startMs, endMs }) => timeMs >= startMs && timeMs <= endMs);
  if (pan) {
    const { from, to, startMs, endMs } = pan;
    const share = evaluateEasing((timeMs - startMs) / (endMs - startMs), PAN);
    const [first, last] = [focusOf(from), focusOf(to)];
    return cameraFor(
      lerp(zoomScale(from.depth), zoomScale(to.depth), share),
      { cx: lerp(first.cx, last.cx, share), cy: lerp(first.cy, last.cy, share) },
      1,
      lerpRotation(TILT_ROTATIONS[from.tilt], TILT_ROTATIONS[to.tilt], share),
    );
  }
  let strongest: { region: ZoomRegion; strength: number } | null = null;
  for (const region of regions) {
    const left = pans.find(({ from }) => from === region);
    const reached = pans.find(({ to }) => to === region);
    if ((left && timeMs >= left.startMs) || (reached && timeMs <= reached.endMs)) continue;
    const easesIn = !reached && !opensZoomed(region);
    const strength = zoomStrength(region, timeMs, easesIn, !left && !closesZoomed(region));
    const isStronger =
      !strongest ||
      strength > strongest.strength ||
      (strength === strongest.strength && region.startMs > strongest.region.startMs);
    if (isStronger) strongest = { region, strength };
  }
  if (!strongest || strongest.strength <= 0) return NO_ZOOM;
  const { region, strength } = strongest;
  return cameraFor(
    zoomScale(region.depth),
    focusOf(region),
    strength,
    lerpRotation(NO_ROTATION, TILT_ROTATIONS[region.tilt], strength),
  );
}

function cameraFor(closest: number, focus: Focus, strength: number, rotation: Rotation): ZoomCamera {
  const scale = lerp(1, closest, strength);
  const side = 1 / scale;
  const startOf = (center: number) => clamp(-((0.5 - center * closest) * strength) / scale, 0, 1 - side);
  const crop = { x: startOf(focus.cx), y: startOf(focus.cy), width: side, height: side };
  return { scale, focus, strength, crop, rotation };
}

/** The zoom before and after which the view needs these times to come closer and to go back. */
const LEAD_IN_MS = RAMP_IN_MS - 500;

/**
 * Zooms that say when the view is close, made into ones that say when it moves. Those that would meet share the time
 * between them.
 */
export function mergeZoomSegments(zooms: readonly ZoomRegion[], totalMs: number): ZoomRegion[] {
  const wide = zooms.map((zoom) => {
    const { openZoomed: _opens, closeZoomedAt: _closes, ...plain } = zoom;
    const [startMs, endMs] = [zoom.startMs - LEAD_IN_MS, zoom.endMs + RAMP_OUT_MS];
    return {
      ...plain,
      startMs: Math.max(0, startMs),
      endMs: Math.min(totalMs, endMs),
      ...(startMs < 0 && { openZoomed: true as const }),
      ...(endMs > totalMs && { closeZoomedAt: totalMs }),
    };
  });
  const kept: ZoomRegion[] = [];
  for (const zoom of sortTimeRanges(wide.filter(({ startMs, endMs }) => endMs > startMs))) {
    const last = kept.at(-1);
    if (last && zoom.startMs < last.endMs) {
      if (zoom.endMs <= last.endMs) continue;
      const meeting = (Math.max(last.startMs, zoom.startMs) + last.endMs) / 2;
      last.endMs = zoom.startMs = meeting;
      delete last.closeZoomedAt;
      delete zoom.openZoomed;
    }
    kept.push(zoom);
  }
  return kept.map((zoom) => ({
    ...zoom,
    startMs: Math.round(zoom.startMs),
    endMs: Math.round(zoom.endMs),
    ...(zoom.closeZoomedAt !== undefined && { closeZoomedAt: Math.round(zoom.closeZoomedAt) }),
  }));
}
