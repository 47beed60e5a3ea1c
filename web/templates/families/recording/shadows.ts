/*
 * Works out which shadows a recorded screen has and paints them on a canvas. Settings become a
 * list first, either the stored one, entry by entry, or a single shadow made from one amount. A
 * flat screen's shadows are blurred into small pictures that are kept and copied at each frame.
 * Those of a tilted screen are painted anew each time from its four corners. Opacity is applied
 * only when a picture is copied, so it never calls for a new one.
 */
import type { TemplateParams } from "@document/world/templates";
import { clamp, type Size } from "@ground/basics";
import { type Context2D, contextPixelScale } from "../../draw/shadow";

/** A shadow that the recorded screen casts, or one that lies on it from its own edges. */
export interface ScreenShadow {
  kind: "drop" | "inner";
  /** "#rrggbb" */
  color: string;
  opacity: number;
  x: number;
  y: number;
  blur: number;
  /**
   * Makes a drop shadow larger on every side; for an inner one it narrows the opening, so the
   * shadow reaches further in.
   */
  spread: number;
  /**
   * Keeps its place in the list but isn't drawn.
   */
  hidden?: true;
}

/** How wide a blur of 1 is smeared: the deviation of its curve. */
const DEVIATION = 0.4265;
const tenths = (value: number) => Math.round(value * 10) / 10;

/** The shadow that one amount from 0 to 1 stands for. */
export function standardShadow(strength: number, { width, height }: Size): readonly ScreenShadow[] {
  const amount = clamp(strength, 0, 1);
  // Written this way round so that NaN ends here as well as 0.
  if (!(amount > 0)) return [];
  // Measures are meant for a shorter side of 1080, where full strength gives `y` 16 and a blur of
  // 46.9. The floor of 1 keeps an empty size from making them 0.
  const unit = Math.max(1, Math.min(width, height)) / 1080;
  return [
    {
      kind: "drop",
      color: "#000000",
      opacity: Math.round(45 * amount) / 100,
      x: 0,
      y: tenths(16 * unit),
      blur: tenths((40 * unit) / (2 * DEVIATION)),
      spread: 0,
    },
  ];
}

const MOST_SHADOWS = 12;
const FARTHEST = 100_000;

/**
 * Gives a list of one or none, so that `flatMap` drops what isn't an object. A field that can't be
 * used gets its default without costing the whole entry.
 */
function normalizeShadowEntry(value: unknown): ScreenShadow[] {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return [];
  const { kind, color, opacity, x, y, blur, spread, hidden } = value as Record<string, unknown>;
  // Infinity and NaN take the fallback, not the nearest limit; finite numbers are brought within
  // the limits.
  const number = (amount: unknown, fallback: number, least = -FARTHEST, most = FARTHEST) =>
    clamp(typeof amount === "number" && Number.isFinite(amount) ? amount : fallback, least, most);
  return [
    {
      kind: kind === "inner" ? "inner" : "drop",
      color: typeof color === "string" && /^#[\da-f]{6}$/i.test(color) ? color.toLowerCase() : "#000000",
      opacity: number(opacity, 0.25, 0, 1),
      x: number(x, 0),
      y: number(y, 0),
      blur: number(blur, 0, 0),
      spread: number(spread, 0),
      ...(hidden === true && { hidden }),
    },
  ];
}

/** The shadows that are set for a recording, hidden ones included. */
export function screenrecShadows({ shadows, shadow }: TemplateParams, size: Size): readonly ScreenShadow[] {
  // An empty list is a choice of its own and means no shadow; the single amount counts only when
  // there is no list.
  if (Array.isArray(shadows)) return shadows.flatMap(normalizeShadowEntry).slice(0, MOST_SHADOWS);
  return standardShadow(typeof shadow === "number" && Number.isFinite(shadow) ? shadow : 0.6, size);
}

interface Screen extends Size {
  x: number;
  y: number;
}

/** Soft edges need no more pixels than this across their blur. */
const FINEST_DEVIATION = 8;
const LARGEST_SIDE = 4096;
const KEPT_PICTURES = 16;
/**
 * A Map keeps the order in which keys were added, so the first key is the picture that has gone
 * unused the longest.
 */
const pictures = new Map<string, OffscreenCanvas>();

/** Blurring takes long, and the screen stands still: each shadow is drawn once and copied from then on. */
function pictureOf(key: string, width: number, height: number, paint: (context: Context2D) => void) {
  let picture = pictures.get(key);
  // Taken out here and set again below, which moves it to the end of the order.
  if (picture) pictures.delete(key);
  else {
    picture = new OffscreenCanvas(width, height);
    const context = picture.getContext("2d");
    if (context) paint(context);
    // Looked up before the new picture is added, so that it can't be the one to go and no more
    // than 16 are kept.
    const oldest = pictures.keys().next().value;
    if (pictures.size >= KEPT_PICTURES && oldest !== undefined) pictures.delete(oldest);
  }
  pictures.set(key, picture);
  return picture;
}

/** Draws those shadows of one kind that show: drop shadows before the screen, inner ones after it. */
export function drawOuterShadows(
  context: Context2D,
  kind: ScreenShadow["kind"],
  shadows: readonly ScreenShadow[],
  screen: Screen,
  radius: number,
): void {
  for (const shadow of shadows) {
    if (shadow.hidden || shadow.kind !== kind || !(shadow.opacity > 0)) continue;
    context.save();
    // Multiplied, so that a fade already set on the context still holds.
    context.globalAlpha *= shadow.opacity;
    // An inner shadow's picture is solid around its opening and reaches past the screen; the clip
    // keeps it within the rounded corners.
    if (kind === "inner") {
      context.beginPath();
      context.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
      context.clip();
    }
    paintShadow(context, shadow, screen, radius);
    context.restore();
  }
}

/** Draws the drop shadows of a screen that is tilted. It moves all the time, so nothing is kept. */
export function paintTiltedShadows(
  context: Context2D,
  shadows: readonly ScreenShadow[],
  corners: readonly { x: number; y: number }[],
): void {
  for (const shadow of shadows) {
    const { kind, hidden, opacity, color, blur } = shadow;
    if (hidden || kind !== "drop" || !(opacity > 0)) continue;
    const deviation = blur * DEVIATION;
    // A blur has all but vanished three deviations out. A blur of 23.4 has a deviation of 9.98,
    // which gives 30 + 2 = 32 on each side.
    const pad = Math.ceil(3 * deviation) + 2;
    const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
    const [left, top] = [Math.min(...xs) - pad, Math.min(...ys) - pad];
    const [width, height] = [Math.max(...xs) + pad - left, Math.max(...ys) + pad - top];
    // A softer shadow is painted smaller and stretched: a deviation of 20 gives a scale of 0.4. A
    // sharp one stays at 1 or below.
    const scale = Math.min(contextPixelScale(context), deviation > 0 ? FINEST_DEVIATION / deviation : 1);
    const picture = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
    const target = picture.getContext("2d")!;
    // A canvas filter isn't affected by the transform, so the deviation is scaled by hand.
    if (deviation > 0) target.filter = `blur(${deviation * scale}px)`;
    target.scale(scale, scale);
    target.fillStyle = color;
    target.beginPath();
    // On an empty path the first `lineTo` only sets the starting point, and `fill` closes the
    // shape.
    for (const { x, y } of corners) target.lineTo(x - left, y - top);
    target.fill();
    context.save();
    context.globalAlpha *= opacity;
    // The canvas was rounded up to whole pixels, so its real size is divided by the scale; `width`
    // and `height` would squeeze it a little.
    context.drawImage(
      picture,
      left + shadow.x,
      top + shadow.y,
      picture.width / scale,
      picture.height / scale,
    );
    context.restore();
  }
}

function paintShadow(
  context: Context2D,
  { kind, color, x, y, blur, spread }: ScreenShadow,
  screen: Screen,
  radius: number,
): void {
  const isInner = kind === "inner";
  // For an inner shadow the shape is the opening, which shrinks as the spread grows.
  const grown = isInner ? -spread : spread;
  const shape = { width: screen.width + 2 * grown, height: screen.height + 2 * grown };
  // A negative spread can use up a drop shadow altogether. An inner one goes on, since without an
  // opening it covers everything.
  if (!isInner && !(shape.width > 0 && shape.height > 0)) return;
  const deviation = blur * DEVIATION;
  // An inner shadow is moved by `x` and `y` when it is copied, so its solid part must be wide
  // enough to still cover the screen's edges.
  const pad = Math.ceil(3 * deviation) + 2 + (isInner ? Math.abs(x) + Math.abs(y) + Math.abs(spread) : 0);
  const full = { width: shape.width + 2 * pad, height: shape.height + 2 * pad };
  if (!(full.width > 0 && full.height > 0)) return;
  const scale = Math.min(
    contextPixelScale(context),
    deviation > 0 ? FINEST_DEVIATION / deviation : Number.POSITIVE_INFINITY,
    LARGEST_SIDE / Math.max(full.width, full.height),
  );
  const [width, height] = [full.width, full.height].map((side) => Math.max(1, Math.ceil(side * scale)));
  const corner = Math.max(0, radius + grown);
  // Holds what changes the pixels. The screen's place isn't in it, so a screen that only moves
  // finds its picture again.
  const key = [kind, color, width, height, corner, deviation, pad, scale].join();
  const picture = pictureOf(key, width, height, (target) => {
    if (deviation > 0) target.filter = `blur(${deviation * scale}px)`;
    target.scale(scale, scale);
    target.fillStyle = color;
    target.beginPath();
    // Reaches beyond the canvas on all sides; otherwise the blur would soften the outer edge as
    // well as the opening.
    if (isInner) target.rect(-pad, -pad, full.width + 2 * pad, full.height + 2 * pad);
    if (shape.width > 0 && shape.height > 0) target.roundRect(pad, pad, shape.width, shape.height, corner);
    // Where the rectangle and the opening overlap, this rule leaves a hole. A drop shadow has one
    // shape and is simply filled.
    target.fill("evenodd");
  });
  // Takes back the growth and the margin, so that the shape lies over the screen before the offset
  // is added.
  const [left, top] = [screen.x - grown - pad + x, screen.y - grown - pad + y];
  context.drawImage(picture, left, top, width / scale, height / scale);
}
