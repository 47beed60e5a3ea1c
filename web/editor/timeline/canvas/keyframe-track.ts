/*
 * Draws the row of one keyframe channel and handles clicks and drags on it in the same pass.
 * Keyframe times become pixel positions, from which the joining line, the colour swatches and the
 * easing chips are drawn, with the keyframes last so that they lie on top. A stretch between two
 * keyframes goes by the one it starts at. Its selection therefore rests on two marks, the
 * `Selected` component and a segment flag, and the code here keeps the two in step.
 */
import { addKeyframes, selectKeyframe, withSiblings } from "@canvas/edit/selection";
import { clipRate, setTimelinePlayhead, TIMELINE_METRICS } from "@document/clips";
import { resolveEasing } from "@document/keyframes";
import {
  clearFocusedSegment,
  focusSegment,
  getActiveSegment,
  isSegmentSelected,
  isSelectedAsSegmentOnly,
  setPickedAsKeyframe,
  setSegmentSelected,
} from "@document/live";
import { mixColors } from "@document/world/animation";
import { detachComponent, type EditorWorld, hasComponent } from "@document/world/core";
import { untrack } from "solid-js";
import { moveKeyframes } from "./move-keyframes";
import { boxesMeet, type TimelineSurface } from "./surface";

const HEIGHT = TIMELINE_METRICS.otherRowHeight;
const MIDDLE = HEIGHT / 2;
const HALF_KEY = 4;
/**
 * The box that takes the pointer is wider than the diamond, which reaches only about 4 pixels to
 * each side.
 */
const KEY_BOX = 12;
const CHIP = 14;
/**
 * Half a key box at each end and the chip between them: 6 + 14 + 6 = 26. In a shorter stretch they
 * would overlap.
 */
const SMALLEST_CHIP_SEGMENT = 26;
const SWATCH_HEIGHT = 6;
const SWATCH_STEPS = 8;
const OUTSIDE_OPACITY = 0.32;
const KEY_DOUBLE_CLICK_MS = 350;

/**
 * Drawn around the origin, which `drawChip` first moves to the middle of the chip.
 */
const CHIP_CURVE = new Path2D("M-3 3C2 3-2-3 3-3");

/**
 * Kept outside the drawing functions because the two clicks of a double click fall in different
 * frames. All tracks share it.
 */
let lastClick: { keyframe: number; time: number } | null = null;

/** Whether the easing panel shows this stretch, though it is not selected. */
const isFocused = (world: EditorWorld, keyframe: number) =>
  untrack(getActiveSegment) === keyframe &&
  !isSegmentSelected(keyframe) &&
  hasComponent(world, keyframe, world.components.Selected);

/** The keyframes of one channel, with the easing of the stretches between them. `holder` is the clip whose clock they run on. */
export function drawKeyframeTrack(surface: TimelineSurface, track: number, holder: number): void {
  const { world, ctx, from, to, width, colors, resolution } = surface;
  const { Cache, Computed, Keyframe, KeyframeTrack, Hovering } = world.components;
  const row = surface.region(`row/${track}`, from, 0, width, HEIGHT, true);
  if (row.hovering || hasComponent(world, track, Hovering)) {
    ctx.fillStyle = colors.muted;
    ctx.globalAlpha = 0.6;
    ctx.fillRect(from, 0, width, HEIGHT);
    ctx.globalAlpha = 1;
  }
  const keyframes = Cache.keyframes[track] ?? [];
  if (!keyframes.length) return;

  const delay = Computed.delay[holder] ?? 0;
  const rate = clipRate(world, holder);
  // With a delay of 30, a time of 20, a rate of 2 and a resolution of 4, the place is (30 + 10) *
  // 4 = 160. The first and last places serve as the ends of the line, so the keyframes have to
  // come in order of time.
  const xs = keyframes.map((keyframe) => Math.floor((delay + Keyframe.time[keyframe] / rate) * resolution));
  const last = keyframes.length - 1;
  if (last > 0) {
    const left = Math.max(xs[0], from);
    const right = Math.min(xs[last], to);
    if (right > left) {
      ctx.fillStyle = colors.line;
      ctx.fillRect(left, MIDDLE, right - left, 1);
    }
  }

  const property = KeyframeTrack.property[track];
  const isColor = property === "color" || property === "stop.color";
  for (let at = 0; at < last; at++) {
    if (xs[at + 1] < from - CHIP || xs[at] > to + CHIP) continue;
    if (isColor) drawSwatch(surface, keyframes[at], keyframes[at + 1], xs[at], xs[at + 1]);
    if (xs[at + 1] - xs[at] >= SMALLEST_CHIP_SEGMENT) drawChip(surface, keyframes[at], xs[at], xs[at + 1]);
  }
  for (const [at, keyframe] of keyframes.entries()) {
    const isSeen = xs[at] >= from - KEY_BOX / 2 && xs[at] <= to + KEY_BOX / 2;
    // Under a marquee, keyframes out of view are handled too, though not drawn. Otherwise those
    // that scrolled away during the drag would drop out of it.
    if (!isSeen && !surface.marquee) continue;
    handleKeyframe(surface, keyframe, xs[at], holder);
    if (isSeen) drawKeyframe(surface, keyframe, xs[at], { first: at === 0, last: at === last, holder });
  }
}

function handleKeyframe(surface: TimelineSurface, keyframe: number, x: number, holder: number): void {
  const { world, pointer, marquee } = surface;
  const box = [x - KEY_BOX / 2, MIDDLE - KEY_BOX / 2, KEY_BOX, KEY_BOX] as const;
  const touch = surface.region(`key/${keyframe}`, ...box);
  surface.addTarget("keyframe", keyframe, ...box);
  if (marquee && boxesMeet(surface.place(...box), marquee)) marquee.keyframes.add(keyframe);
  if (touch.dragging) surface.begin(() => moveKeyframes(world, keyframe, pointer.alt));
  if (!touch.clicked) return;

  clearFocusedSegment();
  // A shift click leaves `lastClick` alone, so it does not count as half of a double click.
  if (pointer.shift) {
    addKeyframes(world, withSiblings(world, keyframe));
    return;
  }
  selectKeyframe(world, keyframe);
  if (lastClick?.keyframe === keyframe && pointer.time - lastClick.time < KEY_DOUBLE_CLICK_MS) {
    const { Computed, Keyframe } = world.components;
    // The same reckoning as for the drawn place, but in frames: delay 30, time 25 and rate 2 give
    // 42.5, and the playhead goes to 43.
    const frame = (Computed.delay[holder] ?? 0) + Keyframe.time[keyframe] / clipRate(world, holder);
    setTimelinePlayhead(world, Math.round(frame));
    // Forgotten, so that a quick third click starts a new pair.
    lastClick = null;
  } else {
    lastClick = { keyframe, time: pointer.time };
  }
}

interface KeyLook {
  first: boolean;
  last: boolean;
  holder: number;
}

/**
 * Trim and keyframe times are compared directly, without delay or rate. A keyframe right on either
 * bound still counts as inside.
 */
function isTrimmedAway(world: EditorWorld, holder: number, time: number): boolean {
  const { Trim } = world.components;
  if (!hasComponent(world, holder, Trim)) return false;
  return time < (Trim.start[holder] ?? 0) || time > (Trim.end[holder] ?? Number.POSITIVE_INFINITY);
}

function drawKeyframe(surface: TimelineSurface, keyframe: number, x: number, look: KeyLook): void {
  const { world, ctx, colors } = surface;
  const { Selected, Keyframe } = world.components;
  // A keyframe can carry `Selected` merely for the sake of its stretch. Then the chip lights up
  // and the diamond does not.
  const isMarked =
    hasComponent(world, keyframe, Selected) &&
    !isFocused(world, keyframe) &&
    !isSelectedAsSegmentOnly(keyframe);
  const ink = isMarked ? colors.ring : colors.keyframe;
  const middle = x + 0.5;
  // The opacity and the clip set below would otherwise carry over to whatever is drawn next.
  ctx.save();
  if (isTrimmedAway(world, look.holder, Keyframe.time[keyframe])) ctx.globalAlpha = OUTSIDE_OPACITY;
  ctx.beginPath();
  ctx.moveTo(middle, MIDDLE - HALF_KEY);
  ctx.lineTo(middle + HALF_KEY + 0.5, MIDDLE + 0.5);
  ctx.lineTo(middle, MIDDLE + HALF_KEY + 1);
  ctx.lineTo(middle - HALF_KEY - 0.5, MIDDLE + 0.5);
  ctx.closePath();
  ctx.strokeStyle = ink;
  ctx.lineWidth = 1;
  // A lone keyframe is both first and last, so the two are equal and it gets a whole diamond, like
  // those in the middle.
  if (look.first !== look.last) {
    // The first key has nothing before it, the last nothing after it: half a diamond.
    ctx.fillStyle = colors.ground;
    ctx.fill();
    ctx.stroke();
    ctx.clip();
    ctx.fillStyle = ink;
    // The first keyframe is filled to the right of its middle, the last to the left. The clip
    // trims the rectangle to the diamond.
    ctx.fillRect(look.first ? middle : middle - KEY_BOX / 2, 0, KEY_BOX / 2, HEIGHT);
  } else {
    ctx.fillStyle = ink;
    ctx.fill();
    ctx.stroke();
  }
  ctx.restore();
}

/** The colours that a fill passes through between two keyframes. */
function drawSwatch(surface: TimelineSurface, start: number, end: number, left: number, right: number): void {
  const { ctx, world, from, to } = surface;
  const { Keyframe } = world.components;
  const x = Math.max(left, from);
  const width = Math.min(right, to) - x;
  // Also catches a stretch out of view, whose width comes out negative.
  if (width < 2) return;
  const ease = resolveEasing(Keyframe.easing[start]);
  // Spans the whole stretch, not just the part in view, so the colours stay in place while
  // scrolling.
  const gradient = ctx.createLinearGradient(left, 0, right, 0);
  // A canvas gradient runs straight between its stops. Nine of them, from 0 to 1, follow the curve
  // of the easing closely enough to show it.
  for (let step = 0; step <= SWATCH_STEPS; step++) {
    const progress = step / SWATCH_STEPS;
    const color = mixColors(Keyframe.value[start], Keyframe.value[end], ease(progress));
    // Padding keeps small numbers valid: 255 becomes `#0000ff`, where `#ff` would make the call
    // throw.
    gradient.addColorStop(progress, `#${color.toString(16).padStart(6, "0")}`);
  }
  ctx.fillStyle = gradient;
  ctx.beginPath();
  ctx.roundRect(x, MIDDLE - SWATCH_HEIGHT / 2, width, SWATCH_HEIGHT, 2);
  ctx.fill();
}

/** The easing of a stretch. It shows when the pointer is near, and while it is selected. */
function drawChip(surface: TimelineSurface, keyframe: number, left: number, right: number): void {
  const { world, ctx, pointer, marquee, colors, from, to } = surface;
  const { Selected } = world.components;
  const middle = Math.round((left + right) / 2);
  if (middle < from - CHIP / 2 || middle > to + CHIP / 2) return;
  const box = [middle - CHIP / 2, MIDDLE - CHIP / 2, CHIP, CHIP] as const;
  const stretch = surface.region(`stretch/${keyframe}`, left, 0, right - left, HEIGHT, true);
  const chip = surface.region(`chip/${keyframe}`, ...box);
  if (marquee) {
    if (boxesMeet(surface.place(...box), marquee)) marquee.segments.add(keyframe);
  } else if (isSegmentSelected(keyframe) && !hasComponent(world, keyframe, Selected)) {
    // The segment flag holds only while the keyframe carries `Selected`. Where that was taken away
    // elsewhere, the flag is dropped here.
    setSegmentSelected(keyframe, false);
  }
  // Comes before the look is worked out, so the click shows in this same frame.
  if (chip.clicked) clickChip(world, keyframe, pointer.shift);

  const isSelected = isSegmentSelected(keyframe);
  const isShown = isSelected || isFocused(world, keyframe);
  // The regions are declared above even for a chip that stays hidden, as they are what notices the
  // pointer coming near. A hidden chip is no context target.
  if (!isShown && !stretch.hovering && !chip.hovering) return;
  surface.addTarget("chip", keyframe, ...box);
  const isLit = isShown || chip.hovering;
  ctx.save();
  ctx.translate(middle + 0.5, MIDDLE + 0.5);
  ctx.beginPath();
  ctx.roundRect(-CHIP / 2, -CHIP / 2, CHIP, CHIP, 4);
  ctx.fillStyle = colors.muted;
  ctx.fill();
  ctx.lineWidth = 1;
  ctx.strokeStyle = isLit ? colors.ring : colors.line;
  ctx.stroke();
  ctx.strokeStyle = isLit ? colors.ring : colors.keyframe;
  ctx.stroke(CHIP_CURVE);
  ctx.restore();
}

/**
 * A plain click on a stretch already selected leaves the selection as it is and only moves the
 * focus. With shift, the click adds the stretch to the selection or takes it out.
 */
function clickChip(world: EditorWorld, keyframe: number, shift: boolean): void {
  const { Selected } = world.components;
  if (!shift) {
    if (!isSegmentSelected(keyframe)) selectKeyframe(world, keyframe);
    focusSegment(keyframe, withSiblings(world, keyframe));
    return;
  }
  clearFocusedSegment();
  if (isSegmentSelected(keyframe)) {
    setSegmentSelected(keyframe, false);
    detachComponent(world, keyframe, Selected, false);
    return;
  }
  // The keyframe joins the selection along with its stretch, since `drawChip` takes the segment
  // flag from a keyframe without `Selected`.
  addKeyframes(world, [keyframe]);
  setPickedAsKeyframe(keyframe, false);
  setSegmentSelected(keyframe, true);
}
