import type { TemplateParams } from "@document/world/templates";
import { clamp, positiveModulo } from "@ground/basics";
import { evaluateEasing } from "../../draw/easing";
import { readMagazine } from "./family";

/** A leaf lies on the right at 0 degrees and on the left at 180. */
export interface Leaf {
  angle: number;
  /** The pictures of its two sides, counted through the magazine. */
  front: number;
  back: number;
}

/** Seconds between two leaves that fall back. */
const FALL_STAGGER = 0.14;
/** Opening and closing leave a little of the time to rest. */
const MOVING_SHARE = 0.95;

/** When the first leaf sets off to open and to close, how far apart the others follow, and how long each turns. */
function scheduleOf(params: TemplateParams, turning: number) {
  const magazine = readMagazine(params);
  const { opening, leaves, duration } = magazine;
  const pause = opening === "spread" ? 0 : clamp(magazine.coverPause, 0, 0.9 * duration);
  const time = Math.max(0.5, duration - pause);
  const turn = clamp(magazine.flipDuration, 0.1, time / 2);
  const stagger = clamp(magazine.stagger, 0, time / leaves);
  const others = Math.max(0, turning - 1);

  if (opening === "through") {
    const rest = Math.min(0.5, 0.07 * time);
    const fall = others * FALL_STAGGER;
    const length = Math.max(0.1, Math.min(turn, (time - rest - fall) / 2));
    const opened = Math.max(length, time - rest - fall - length);
    const apart = others ? (opened - length) / others : 0;
    return { pause, length, apart, closing: opened + rest, closingApart: FALL_STAGGER };
  }
  const rest = opening === "cover" ? Math.min(1, 0.15 * time) : 0;
  const shrink = Math.min(1, (MOVING_SHARE * (time - rest)) / (2 * (others * stagger + turn)));
  const [length, apart] = [turn * shrink, stagger * shrink];
  const opened = others * apart + length;
  return opening === "cover"
    ? { pause, length, apart, closing: opened + rest, closingApart: FALL_STAGGER }
    : {
        ...{ pause, length, apart },
        closing: opened + 0.4 * Math.max(0.05 * time, time - 2 * opened),
        closingApart: apart,
      };
}

/** The leaves from the front of the magazine to its back. */
export function leavesAt(params: TemplateParams, time: number): Leaf[] {
  const magazine = readMagazine(params);
  const { opening, leaves, duration } = magazine;
  const last = leaves - 1;
  // An open magazine keeps its outermost leaves, one on either side; a closed one its back cover.
  const [first, turning] = { spread: [1, leaves - 2], cover: [0, last], through: [0, leaves] }[opening];
  const { pause, length, apart, closing, closingApart } = scheduleOf(params, turning);
  const now = Math.max(0, positiveModulo(time, duration) - pause);
  const ease = magazine.bezier;
  const magazineLeafAngle = (leaf: number) => {
    if (leaf < first) return 180;
    const order = leaf - first;
    if (order >= turning) return 0;
    const opened = evaluateEasing((now - order * apart) / length, ease);
    const closed = evaluateEasing((now - closing - (turning - 1 - order) * closingApart) / length, ease);
    return 180 * (opened - closed);
  };
  return Array.from({ length: leaves }, (_, leaf) => {
    const angle = magazineLeafAngle(leaf);
    if (opening === "spread") {
      if (leaf === 0) return { angle, front: 0, back: 0 };
      return { angle, front: 2 * leaf - 1, back: leaf === last ? 2 * leaf - 1 : 2 * leaf };
    }
    const isBackCover = opening === "cover" && leaf === last;
    return { angle, front: 2 * leaf, back: isBackCover ? 2 * leaf : 2 * leaf + 1 };
  });
}

/** So many pictures has a magazine. */
export function magazinePlaceholderCount(params: TemplateParams): number {
  const { opening, leaves } = readMagazine(params);
  return 2 * leaves - { spread: 2, cover: 1, through: 0 }[opening];
}
