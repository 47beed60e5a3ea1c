/*
 * Draws a dock, its bar and its icons, at one moment in time, and reports where the icons ended
 * up. drawDock works in units where an icon is 36 wide and scales the context to fit the box;
 * motionOf turns time or a set progress into a pose, moveGap eases the space left for a dragged
 * icon, and rowOf lays out the slots from both. The bar goes down first because it reads what the
 * canvas already shows. The gap object belongs to the caller and is changed on each call, so the
 * same one has to come back for the next frame.
 */
import { type Box, clamp } from "@ground/basics";
import type { SlotPicture } from "../draw/paint";
import type { HeldPart, Placed } from "../draw/painter";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import type { Stored } from "../registry/settings";
import { type FindPicture, setFont } from "./brush";
import { visibleDockOrder } from "./dock-order";
import { type Backdrop, drawGlassPane } from "./glass";
import { drawHeldIcon, drawIconPicture } from "./icon-set";
import { textOf } from "./texts";

/** The dock of a desk, 36 to an icon. What lies behind it shows through, blurred or bent by glass. */
const ICON = 36;
const GAP = 9;
const PADDING = 8;
const BELOW_ICONS = 11;
const RADIUS = 15;
const ICON_CORNER = 0.226;
const MAX_BLUR = 128;

export const hasDarkDock = ({ dockTheme }: Stored<"dockTheme">): boolean => dockTheme === "dark";
export const isLiquid = ({ dockMaterial }: Stored<"dockMaterial">): boolean => dockMaterial === "liquid";
const barHeight = (params: MockupParams) => (isLiquid(params) ? 55 : 57);
/**
 * In dock units: a value that is no number gives 8 for glass and 13 otherwise, and a negative one
 * gives 0.
 */
export const dockBlurOf = (params: Stored<"dockBlur" | "dockMaterial">): number =>
  Math.max(0, typeof params.dockBlur === "number" ? params.dockBlur : isLiquid(params) ? 8 : 13);

/**
 * Three icons take 3 × 36 + 2 × 9 + 2 × 8 = 142. Callers pass at least 1, as 0 would subtract a
 * gap.
 */
const widthOf = (icons: number) => icons * ICON + (icons - 1) * GAP + 2 * PADDING;

/** The width of a dock beside its height. */
export const dockAspect = (params: MockupParams): number =>
  widthOf(Math.max(1, visibleDockOrder(params).length)) / barHeight(params);

const share = (time: number, from: number, length: number) => clamp((time - from) / length, 0, 1);

interface Motion {
  /** How far its place has opened, and how large the icon is in it. */
  open: number;
  grow: number;
  lift: number;
  /** Where a wave of magnification is, as a share of the row. */
  wave: number | null;
}
const STILL: Motion = { open: 1, grow: 1, lift: 0, wave: null };

function motionOf(params: MockupParams, time: number, hasOwn: boolean): Motion {
  const length = Math.max(0.5, Number(params.duration) || 6);
  // The second remainder keeps negative times in range: -1 of 6 becomes 5.
  const now = ((time % length) + length) % length;
  const progress = typeof params.dockProgress === "number" ? clamp(params.dockProgress / 100, 0, 1) : null;
  // Adding and jumping concern the person's own icon alone, so without it only the wave can move.
  if (!hasOwn && params.dockAnim !== "magnify") return STILL;
  if (params.dockAnim === "add") {
    // Progress runs from 0.35 to 0.76, just the span in which the place opens and the icon grows.
    const at = progress === null ? now : 0.35 + progress * 0.41;
    // Runs from -1 to 0. The cubic below gives 0 at -1, 1.0375 at -0.5 and 1 at 0, so the icon
    // swells past its size and settles.
    const grown = share(at, 0.46, 0.3) - 1;
    return {
      ...STILL,
      open: 1 - (1 - share(at, 0.35, 0.22)) ** 2,
      grow: 1 + 2.3 * grown ** 3 + 1.3 * grown ** 2,
    };
  }
  if (params.dockAnim === "magnify") {
    // The wave goes from 0.22 before the row to 0.22 past it. Following the clock, the cosine
    // brings it there at half time and back at the end, so the loop has no jump.
    return { ...STILL, wave: -0.22 + 1.44 * (progress ?? (1 - Math.cos((2 * Math.PI * now) / length)) / 2) };
  }
  if (params.dockAnim !== "jump") return STILL;
  const at = progress === null ? now : progress * 1.05;
  if (at >= 1.05) return STILL;
  // Two hops in 1.05: the first reaches 1 and the second 0.45, which makes 17 and then 7.65 of
  // lift.
  const bounce = Math.abs(Math.sin((2 * Math.PI * at) / 1.05)) * 0.45 ** Math.floor((2 * at) / 1.05);
  return { ...STILL, lift: 17 * bounce * Math.min(1, (1.05 - at) / 0.12) };
}

/** The gap that others leave for a dragged icon. It opens and moves by and by. */
export interface DockGap {
  width: number;
  at: number;
}
/**
 * The part of the remaining way that each call covers, so the pace follows the number of frames,
 * not the clock.
 */
const GAP_PACE = 0.35;

/** Brings a gap nearer to where the icon is held; answers whether it has yet to arrive. */
function moveGap(gap: DockGap, held: HeldPart | null, centres: readonly number[], x: number): boolean {
  if (!held) {
    gap.width = 0;
    return false;
  }
  const after = centres.findIndex((centre) => centre > x);
  const at = held.isRemoved ? gap.at : after < 0 ? centres.length : after;
  const width = held.isRemoved ? 0 : ICON + GAP;
  // A gap that is just opening starts where it belongs and doesn't slide over from its former
  // place.
  if (!gap.width) gap.at = at;
  // From 0 towards 45 the width goes to 15.75, then 25.99; it keeps nearing its end by ever
  // smaller steps, hence the tolerances below.
  gap.width += (width - gap.width) * GAP_PACE;
  gap.at += (at - gap.at) * GAP_PACE;
  return Math.abs(width - gap.width) > 0.2 || Math.abs(at - gap.at) > 0.01;
}

export interface DockChrome {
  params: MockupParams;
  time: number;
  find: FindPicture;
  /** The person's icon while they chose none. */
  first: SlotPicture | null;
  held: HeldPart | null;
  gap: DockGap;
}

/** Where the icons of a dock stand: the bar's row from its own left end. */
function rowOf(ids: readonly string[], { motion, gap }: { motion: Motion; gap: DockGap }) {
  const rest = ids.map((id) => (id === "user" ? ICON * motion.open : ICON));
  const after = ids.map((id) => (id === "user" && motion.open === 0 ? 0 : GAP));
  const length = rest.reduce((total, width, at) => total + width + after[at], -GAP);
  // Shares the width between the two nearest places: with at = 2.25, place 2 gets three quarters
  // and place 3 one quarter, so the sum stays the same while the gap moves.
  const gapBefore = (index: number) => gap.width * Math.max(0, 1 - Math.abs(index - gap.at));
  let [resting, pen] = [0, 0];
  const slots = ids.map((id, index) => {
    // Measured in the row at rest; with enlarged positions the wave would push the very middles it
    // is measured from.
    const middle = resting + rest[index] / 2;
    resting += rest[index] + after[index];
    const from = motion.wave === null ? Infinity : middle - motion.wave * length;
    // A bell curve: 1.62 right under the wave, about 1.36 at a distance of 45, and exactly 1
    // without a wave, as the distance is then infinite.
    const factor = 1 + 0.62 * Math.exp(-(from ** 2) / (2 * 43 ** 2));
    const x = pen + gapBefore(index);
    pen = x + rest[index] * factor + after[index];
    return { id, factor, x, width: rest[index] * factor };
  });
  return { slots, width: Math.max(0, pen - GAP) + gapBefore(ids.length) };
}

/**
 * Draws a dock along the lower edge of its box, over what the context already shows. Answers where its icons lie, and
 * whether it still moves.
 */
export function drawDock(
  context: Context2D,
  { width, height }: { width: number; height: number },
  { params, time, find, first, held, gap }: DockChrome,
): { icons: Placed[]; isMoving: boolean } {
  const isDark = hasDarkDock(params);
  const all = visibleDockOrder(params);
  // The held icon leaves the row, but the scale still counts it, so nothing changes size when a
  // drag begins.
  const ids = all.filter((id) => id !== held?.part);
  const widest = widthOf(Math.max(1, all.length));
  // With fewer icons the dock is shorter, not larger.
  const scale = Math.min(width / widest, height / barHeight(params));
  const [room, bottom] = [width / scale, height / scale];
  const motion = held ? STILL : motionOf(params, time, all.includes("user"));
  // Middles without the gap, so that the opening gap can't shift the choice of its own place.
  const centres = ids.map((_, at) => at * (ICON + GAP) + ICON / 2);
  const left = (room - widthOf(Math.max(1, ids.length))) / 2 + PADDING;
  // Has to run before rowOf, which reads the gap it moves. held.x comes in the box's units and is
  // brought to the row's.
  const isMoving = moveGap(gap, held, centres, (held?.x ?? 0) / scale - left);
  const row = rowOf(ids, { motion, gap });
  const barWidth = row.width + 2 * PADDING;
  const bar = {
    x: (room - barWidth) / 2,
    y: bottom - barHeight(params),
    width: barWidth,
    height: barHeight(params),
  };

  context.save();
  context.scale(scale, scale);
  drawBar(context, bar, params, isDark);
  const icons = { params, find, isDark, kind: "dock", corner: ICON_CORNER, first };
  const placed: Placed[] = [];
  const place = (part: string, x: number, y: number, size: number) => {
    const [cx, cy] = [(x + size / 2) * scale, (y + size / 2) * scale];
    placed.push({ slot: null, part, cx, cy, width: size * scale, height: size * scale });
  };
  for (const { id, factor, x, width: across } of row.slots) {
    const isOwn = id === "user";
    // When added, the icon grows on its own inside its opening place; otherwise it fills its slot,
    // enlarged or not.
    const size = isOwn && params.dockAnim === "add" && !held ? ICON * motion.grow : across;
    const box = {
      x: bar.x + PADDING + x + (across - size) / 2,
      y: bottom - BELOW_ICONS - size - (isOwn ? motion.lift : 0),
      width: size,
      height: size,
    };
    if (size <= 0.5) continue;
    drawIconPicture(context, icons, id, box.x, box.y, size);
    place(id, box.x, box.y, size);
    if (!isOwn || held) continue;
    if (params.dockAnim === "jump") drawRunningDot(context, box.x + size / 2, bottom, params, isDark);
    // The name fades in with magnification: nothing up to 1.18, half at 1.33, full at 1.48.
    const seen = clamp((factor - 1.18) / 0.3, 0, 1);
    drawName(context, box, textOf(params, "dockName"), seen, isDark);
  }
  if (held) {
    const size = ICON * 1.18;
    const [x, y] = [held.x / scale - size / 2, held.y / scale - size / 2];
    drawHeldIcon(context, icons, held, x, y, size);
    place(held.part, x, y, size);
  }
  context.restore();
  return { icons: placed, isMoving };
}

function drawRunningDot(
  context: Context2D,
  x: number,
  bottom: number,
  params: MockupParams,
  isDark: boolean,
) {
  context.save();
  if (isLiquid(params)) context.globalCompositeOperation = "lighter";
  context.fillStyle = isLiquid(params)
    ? "#707070"
    : isDark
      ? "rgba(255, 255, 255, 0.6)"
      : "rgba(225, 225, 230, 0.95)";
  context.beginPath();
  context.arc(x, bottom - BELOW_ICONS / 2, isLiquid(params) ? 2 : 1.8, 0, 2 * Math.PI);
  context.fill();
  context.restore();
}

/** The name of an application, over its icon. */
function drawName(context: Context2D, icon: Box, name: string, opacity: number, isDark: boolean): void {
  if (opacity <= 0 || !name) return;
  context.save();
  // Multiplied, so an opacity set by the caller still counts.
  context.globalAlpha *= opacity;
  setFont(context, 500, 9);
  const width = context.measureText(name).width + 14;
  const [cx, bottom] = [icon.x + icon.width / 2, icon.y - 8];
  context.fillStyle = isDark ? "rgba(58, 58, 64, 0.92)" : "rgba(243, 243, 246, 0.95)";
  context.strokeStyle = isDark ? "rgba(255, 255, 255, 0.14)" : "rgba(0, 0, 0, 0.10)";
  context.lineWidth = 0.5;
  context.beginPath();
  context.roundRect(cx - width / 2, bottom - 17, width, 17, 4);
  context.fill();
  context.stroke();
  // The pointer is a path of its own, so it is filled but gets no outline.
  context.beginPath();
  context.moveTo(cx - 3.5, bottom);
  context.lineTo(cx, bottom + 4);
  context.lineTo(cx + 3.5, bottom);
  context.fill();
  context.fillStyle = isDark ? "#F2F2F5" : "#1C1C21";
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillText(name, cx, bottom - 8);
  context.restore();
}

/** What lies under a box and a margin around it, in the canvas's own pixels. */
function backdropOf(context: Context2D, box: Box, margin: number): Backdrop | null {
  // Through its corners the box is found in canvas pixels under a turned transform too; it is then
  // cut to the canvas.
  const space = context.getTransform();
  const corners = [
    [box.x, box.y],
    [box.x + box.width, box.y],
    [box.x, box.y + box.height],
    [box.x + box.width, box.y + box.height],
  ].map(([x, y]) => space.transformPoint({ x, y }));
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)];
  const x = Math.max(0, Math.floor(Math.min(...xs) - margin));
  const y = Math.max(0, Math.floor(Math.min(...ys) - margin));
  const width = Math.min(context.canvas.width, Math.ceil(Math.max(...xs) + margin)) - x;
  const height = Math.min(context.canvas.height, Math.ceil(Math.max(...ys) + margin)) - y;
  if (width <= 2 || height <= 2) return null;
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")?.drawImage(context.canvas, x, y, width, height, 0, 0, width, height);
  return { canvas, x, y, width, height };
}

function drawBar(context: Context2D, bar: Box, params: MockupParams, isDark: boolean): void {
  const { a, b } = context.getTransform();
  const scale = Math.hypot(a, b);
  const blur = Math.min(MAX_BLUR, dockBlurOf(params) * scale);
  const liquid = isLiquid(params);
  const outline = () => {
    context.beginPath();
    context.roundRect(bar.x, bar.y, bar.width, bar.height, RADIUS);
  };
  // Blurring reads beyond the bar's edge; without a margin, emptiness would bleed in.
  const margin = Math.max(2 * blur, liquid ? 16 * scale : 0);
  const backdrop = blur > 0.01 || liquid ? backdropOf(context, bar, margin) : null;
  if (backdrop && blur > 0.01) {
    context.save();
    outline();
    context.clip();
    // The clip stays where it was set, while the copy is placed in canvas pixels and must not be
    // scaled again.
    context.resetTransform();
    context.filter = `blur(${blur}px)`;
    context.drawImage(backdrop.canvas, backdrop.x, backdrop.y);
    context.restore();
  }
  if (liquid) {
    drawGlassPane(context, bar, RADIUS, backdrop, params, dockBlurOf(params) * scale, isDark);
    return;
  }
  context.save();
  context.fillStyle = isDark ? "rgba(34, 34, 38, 0.55)" : "rgba(246, 246, 246, 0.36)";
  context.shadowColor = "rgba(0, 0, 0, 0.10)";
  // Shadows ignore the transform, so blur and offset are scaled by hand.
  context.shadowBlur = 10 * scale;
  context.shadowOffsetY = 4 * scale;
  outline();
  context.fill();
  context.restore();
  const line = 1.25 / Math.max(0.001, scale);
  // A line as wide as the bar would leave the inset outline below without any size.
  if (line >= Math.min(bar.width, bar.height)) return;
  context.lineWidth = line;
  context.strokeStyle = isDark ? "rgba(255, 255, 255, 0.14)" : "rgba(255, 255, 255, 0.32)";
  context.beginPath();
  context.roundRect(
    bar.x + line / 2,
    bar.y + line / 2,
    bar.width - line,
    bar.height - line,
    RADIUS - line / 2,
  );
  context.stroke();
}
