/*
 * Shows one picture at a time and cuts to the next. The time within a cycle picks the step, and
 * stepAt also tells how far that step's move has come. This share, centred on 0.5, drives the
 * scale or drift effect, after which the picture is fitted to the frame. Nothing is remembered
 * between calls.
 */
import { clamp, clampRound } from "@ground/basics";
import type { PlaceCards } from "../../draw/cards";
import {
  type BezierEasing,
  bezierPeakSpeedTime,
  evaluateEasing,
  peakSplitProgress,
  solveMonotoneInverse,
} from "../../draw/easing";
import { FLICKER } from "./family";

/** A rest leaves at least this much of a step to move in. */
const MAX_REST = 0.95;

/**
 * Eases in and out with no speed at either end; used when the curve already sets the pace of the
 * cuts.
 */
const smoothstep = (t: number) => t * t * (3 - 2 * t);

/** Which step of the cycle is shown, and how far its move has come: 0 at one cut, 1 at the next. */
function stepAt(
  phase: number,
  count: number,
  rest: number,
  easing: Readonly<BezierEasing>,
  isEased: boolean,
) {
  if (!isEased) {
    // The limit matters when rounding brings phase * count up to `count`, which would be a step
    // too many.
    const step = Math.min(count - 1, Math.floor(phase * count));
    const peak = bezierPeakSpeedTime(easing);
    // With the curve's peak at 0.5 and a rest of 0.4, the rest runs from 0.3 to 0.7 of the step.
    const restFrom = (1 - peak) * (1 - rest);
    const ease = (t: number) => evaluateEasing(t, easing);
    const share = clamp(phase * count - step, 0, 1);
    return { step, moved: peakSplitProgress(share, restFrom, restFrom + rest, peak, ease) };
  }
  // Reads the curve backwards: at which phase it reaches a given progress. Cut k falls where the
  // curve reaches k / count, so cuts follow quickly where it is steep.
  const timeOf = (progress: number) =>
    solveMonotoneInverse((share) => evaluateEasing(share, easing), progress);
  let step = 0;
  let [from, to] = [0, timeOf(1 / count)];
  // Stops at the last step even at phase 1, so `step` stays below `count`.
  while (to <= phase && step < count - 1) {
    step++;
    [from, to] = [to, timeOf((step + 1) / count)];
  }
  // The tiny minimum keeps two cuts at the same moment from dividing by zero.
  const share = clamp((phase - from) / Math.max(0.0001, to - from), 0, 1);
  const restFrom = (1 - rest) / 2;
  return { step, moved: peakSplitProgress(share, restFrom, restFrom + rest, 0.5, smoothstep) };
}

export const drawFlicker01: PlaceCards = ({ params, slots, time, width, height }) => {
  if (!slots.length) return [];
  const flicker = FLICKER.read(params);
  const count = clampRound(flicker.count, 1, 30);
  const cycle = Math.max(0.1, flicker.duration);
  // Turns seconds into a share of one step: 0.4 seconds with 6 steps in 6 seconds is 0.4. A delay
  // longer than the step is cut to 0.95.
  const rest = clamp((flicker.delay * count) / cycle, 0, MAX_REST);
  const cycles = time / cycle;
  const phase = cycles - Math.floor(cycles);
  const { step, moved } = stepAt(phase, count, rest, flicker.bezier, flicker.pacing === "eased");
  // Pictures repeat within a cycle when there are fewer slots than steps: six steps over three
  // slots show each slot twice.
  const slot = step % slots.length;
  const picture = slots[slot];
  if (!picture) return [];

  let scale = Math.max(1, flicker.planeSize) / 100;
  const drift = { x: 0, y: 0 };
  const effect = flicker.effect;
  if (effect === "scale") {
    // Runs from minus half to plus half the amount, so the picture has its set size in the middle
    // of the move.
    const growth = (Math.max(0, flicker.scaleAmount) / 100) * (moved - 0.5);
    scale *= 1 + (flicker.scaleDir === "reverse" ? -growth : growth);
  } else if (effect === "drift") {
    const way = (moved - 0.5) * (Math.max(0, flicker.driftAmount) / 100);
    const direction = flicker.driftDir;
    if (direction === "left" || direction === "right") drift.x = (direction === "left" ? -way : way) * width;
    else drift.y = (direction === "up" ? -way : way) * height;
  }

  const aspect = picture.width / picture.height;
  // A square picture in a frame of 800 by 400 fills it at 800 by 800, overflowing in height, and
  // fits inside it at 400 by 400.
  const takesHeight = flicker.imageFit === "fit" ? aspect <= width / height : aspect > width / height;
  const fitted = takesHeight ? { width: height * aspect, height } : { width, height: width / aspect };
  return [
    {
      slot,
      cx: width / 2 + (flicker.offsetX * width) / 100 + drift.x,
      cy: height / 2 + (flicker.offsetY * height) / 100 + drift.y,
      width: fitted.width * scale,
      height: fitted.height * scale,
      cornerRadius: flicker.cornerRadius,
      shadow: flicker.shadow,
    },
  ];
};
