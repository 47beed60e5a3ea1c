import { type Box, clamp, type Point, type Size } from "@ground/basics";
import type { ClickEffect, PointerTheme, RecordingEdit } from "./edit";
import { cursorModelOf, type PointerMotion, type ShownKind } from "./pointer-motion";
import { type ScreenShadow, standardShadow } from "./shadows";
import { type ScreenQuad, tiltScreen } from "./tilt";
import { type Focus, type Part, type ZoomCamera, type ZoomRegion, zoomCameraAt } from "./zoom";

export interface ShownPointer extends Point {
  /** How high it is drawn. */
  size: number;
  /** By how much a click makes it larger or smaller just now. */
  bounce: number;
  kind: ShownKind;
  theme: PointerTheme;
  opacity: number;
  /** Where it was a moment ago, the newest first. */
  trail: readonly Point[];
  clipToScreen: boolean;
  click: (Point & { progress: number; effect: ClickEffect }) | null;
}

/** Where everything lies in one frame of a recording, in pixels of that frame. */
export interface TakeLayout extends Size {
  screen: Box;
  radius: number;
  shadows: readonly ScreenShadow[];
  /** The part of the recorded picture that fills the screen. */
  part: Part;
  zoom: ZoomCamera;
  /** Where the screen lies while it is tilted; null while it is flat. */
  quad: ScreenQuad | null;
  pointer: ShownPointer | null;
}

/** Sizes are given for a frame whose shorter side is this long. */
export const DESIGN_SIDE = 1080;
const PADDING_SHARE = 0.4;
const RADIUS_SHARE = 0.06;
const FALLBACK_ASPECT = 16 / 9;

/** The sides of a recording once it is cropped. */
export function croppedSize({ source, crop }: Pick<RecordingEdit, "source" | "crop">): Size {
  const side = (length: number) => Math.max(1, Math.round(length));
  return { width: side(source.width * crop.width), height: side(source.height * crop.height) };
}

/** Frames have even sides: the background must not show where a recording misses them by a part of that. */
const fill = (side: number, whole: number) => (whole - side < 2 ? whole : side);

function placeScreen(source: Size, { width, height }: Size, padding: number): Box {
  const ratio = source.width / source.height;
  const aspect = ratio > 0 && Number.isFinite(ratio) ? ratio : FALLBACK_ASPECT;
  const most = Math.min(width, height * aspect);
  const share = 1 - PADDING_SHARE * clamp(padding, 0, 1);
  const [across, down] = [fill(most, width) * share, fill(most / aspect, height) * share];
  return { x: (width - across) / 2, y: (height - down) / 2, width: across, height: down };
}

const partOf = (whole: Part, part: Part): Part => ({
  x: whole.x + part.x * whole.width,
  y: whole.y + part.y * whole.height,
  width: part.width * whole.width,
  height: part.height * whole.height,
});

/** What a frame shows of the zooms, where the recording was cut or sped up: they count the shown time. */
export interface ZoomClock {
  zooms: readonly ZoomRegion[];
  timeMs: number;
}

/** Lays out the frame that shows a moment of a recording. */
export function takeFrameLayout(
  edit: RecordingEdit,
  sourceMs: number,
  size: Size,
  clock: ZoomClock = { zooms: edit.zooms, timeMs: sourceMs },
): TakeLayout {
  const { frame, crop, cursor } = edit;
  const screen = placeScreen(croppedSize(edit), size, frame.padding);
  const motion = cursorModelOf(edit.source.cursor, crop, cursor.smoothing);
  const zoom = zoomCameraAt(clock.zooms, clock.timeMs, motion?.followed(sourceMs));
  const quad = tiltScreen(screen, zoom.rotation);
  const radius = clamp(frame.roundness, 0, 1) * RADIUS_SHARE * Math.min(screen.width, screen.height);
  return {
    ...size,
    screen,
    radius,
    shadows: standardShadow(frame.shadow, size),
    part: partOf(crop, zoom.crop),
    zoom,
    quad,
    pointer: motion && showPointer(edit, motion, sourceMs, size, { screen, quad, zoom }),
  };
}

const POINTER_HEIGHT = 34 / DESIGN_SIDE;
const BOUNCE_MS = 260;
const BOUNCE: readonly (readonly [share: number, size: number])[] = [
  [0, 1],
  [0.38, 0.76],
  [0.7, 1.16],
  [1, 1],
];
const EFFECT_MS = 450;
const IDLE_MS = 2000;
const FADE_MS = 400;
const MOST_TRAIL = 10;
const LONGEST_TRAIL = 7;
/** How far beyond the screen's edge a pointer is still drawn, as a share of the screen. */
const BEYOND = 0.05;

function bounceAt(elapsedMs: number, strength: number): number {
  const share = elapsedMs / BOUNCE_MS;
  if (!(strength > 0) || share > 1) return 1;
  const next = Math.max(
    1,
    BOUNCE.findIndex(([at]) => at >= share),
  );
  const [[from, before], [to, after]] = [BOUNCE[next - 1], BOUNCE[next]];
  const size = before + ((after - before) * (share - from)) / (to - from);
  return 1 + (size - 1) * Math.min(1, strength);
}

function showPointer(
  { cursor }: RecordingEdit,
  motion: PointerMotion,
  timeMs: number,
  { width, height }: Size,
  { screen, quad, zoom }: Pick<TakeLayout, "screen" | "quad" | "zoom">,
): ShownPointer | null {
  const onScreen = (place: Focus | null): Point | null => {
    if (!place) return null;
    const [x, y] = [(place.cx - zoom.crop.x) / zoom.crop.width, (place.cy - zoom.crop.y) / zoom.crop.height];
    if ([x, y].some((share) => share < -BEYOND || share > 1 + BEYOND)) return null;
    return quad ? quad.at(x, y) : { x: screen.x + x * screen.width, y: screen.y + y * screen.height };
  };
  const place = cursor.show ? onScreen(motion.at(timeMs)) : null;
  if (!place) return null;
  const clickedMs = motion.clickBefore(timeMs);
  const sinceClick = clickedMs === null ? Number.POSITIVE_INFINITY : timeMs - clickedMs;
  const bounce = bounceAt(sinceClick, cursor.clickBounce);
  const trail: Point[] = [];
  const amount = clamp(cursor.trail, 0, 1);
  const count = Math.round(MOST_TRAIL * amount);
  const span = (1 + LONGEST_TRAIL * amount) * (1000 / 60);
  for (let back = 1; back <= count; back++) {
    const earlier = onScreen(motion.at(timeMs - (span * back) / count));
    if (!earlier) break;
    trail.push(earlier);
  }
  const effectPlace =
    cursor.clickEffect !== "none" && clickedMs !== null && sinceClick <= EFFECT_MS
      ? onScreen(motion.at(clickedMs))
      : null;
  return {
    ...place,
    size:
      POINTER_HEIGHT * Math.min(width, height) * Math.max(0.25, cursor.size) * bounce * (quad?.scale ?? 1),
    bounce,
    kind: motion.kindAt(timeMs),
    theme: cursor.theme,
    opacity: cursor.hideWhenIdle ? clamp(1 - (motion.idleFor(timeMs) - IDLE_MS) / FADE_MS, 0, 1) : 1,
    trail,
    clipToScreen: cursor.clipToScreen,
    click: effectPlace && {
      ...effectPlace,
      progress: sinceClick / EFFECT_MS,
      effect: cursor.clickEffect,
    },
  };
}
