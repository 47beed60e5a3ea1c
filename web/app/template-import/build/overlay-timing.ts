import type { AnimatorChannels } from "@document/world/core";
import { SUPPORTED_OVERLAY_ANIMATIONS } from "../read/overlays";
import type { ImportOverlayAnimation } from "../read/record";

/** When a text or logo of the first generation comes and goes, and where it comes from. All times in seconds. */

export interface OverlaySegment {
  startSec: number;
  endSec: number;
  preset: string;
  ease: Readonly<Record<string, unknown>> | null;
}

export interface OverlayTiming {
  clip: { startSec: number; endSec: number };
  enter: OverlaySegment | null;
  exit: OverlaySegment | null;
  stagger: { basis: string; exitBasis: string; direction: string; amount: number };
}

/** The place of a logo among all that a template has; they may come one after another. */
export interface LogoPlace {
  index: number;
  count: number;
}

const SHORTEST_LOOP = 0.0001;
const SHORTEST_HOLD = 0.001;
const USUAL_STAGGER = 50;

const within = (value: number, most: number) => Math.max(0, Math.min(value, most));

/** Null for an overlay that is there from the beginning of the loop to its end. */
export function planOverlayAnimation(
  anim: ImportOverlayAnimation,
  loopSec: number,
  logo: LogoPlace | null = null,
): OverlayTiming | null {
  const loop = Math.max(SHORTEST_LOOP, loopSec);
  const isOn = (preset: string) => preset !== "none" && SUPPORTED_OVERLAY_ANIMATIONS.has(preset);
  const [enterOn, exitOn] = [isOn(anim.enter), isOn(anim.exit)];
  const delay = Number.isFinite(anim.delaySec) ? anim.delaySec : 0;
  const holdOn = anim.holdSec !== null && anim.holdSec > SHORTEST_HOLD;
  if (!enterOn && !exitOn && delay <= 0 && !holdOn) return null;

  const stagger = Number.isFinite(anim.staggerSec) ? anim.staggerSec : USUAL_STAGGER;
  const amount = within(Math.trunc(stagger) / 100, 1);
  const enterSec = enterOn ? Math.max(0, anim.enterDurationSec) : 0;
  const exitSec = exitOn ? Math.max(0, anim.exitDurationSec) : 0;
  const isStaggered = logo !== null && anim.basis === "each" && logo.count > 1;
  const offset = isStaggered ? logo.index * enterSec * amount : 0;

  const start = within(delay + offset, loop - enterSec - exitSec);
  const entered = start + enterSec;
  const room = Math.max(0, loop - entered - exitSec);
  const leaving = holdOn
    ? entered + Math.min(anim.holdSec!, room)
    : exitOn
      ? Math.max(entered, loop - exitSec)
      : Number.POSITIVE_INFINITY;
  const end = Math.min(loop, leaving + exitSec);
  const basis = anim.basis ?? "all";
  return {
    clip: { startSec: start, endSec: Math.max(start, end) },
    enter:
      enterSec > 0 ? { startSec: start, endSec: entered, preset: anim.enter, ease: anim.enterEasing } : null,
    exit:
      exitSec > 0 && leaving < loop
        ? { startSec: leaving, endSec: leaving + exitSec, preset: anim.exit, ease: anim.exitEasing }
        : null,
    stagger: {
      basis,
      exitBasis: anim.exitBasis ?? basis,
      direction: anim.direction ?? "reading",
      amount,
    },
  };
}

/** How far an overlay slides, as a part of the frame. */
const SLIDE = 0.1;

/** How an overlay looks before it has come; it leaves the other way. */
export function hiddenPose(
  preset: string,
  isLeaving: boolean,
  frame: { width: number; height: number },
): AnimatorChannels {
  const side = isLeaving ? -1 : 1;
  const [x, y] = [frame.width * SLIDE * side, frame.height * SLIDE * side];
  switch (preset) {
    case "slide-up":
      return { opacity: 0, y };
    case "slide-down":
      return { opacity: 0, y: -y };
    case "slide-left":
      return { opacity: 0, x };
    case "slide-right":
      return { opacity: 0, x: -x };
    case "scale":
      return { opacity: 0, scale: 0 };
    default:
      return { opacity: 0 };
  }
}
