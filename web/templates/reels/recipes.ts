import { TextAnimatorBasis, type TextAnimatorOrigin, TextMotion, TextUnitOrder } from "@document/world/core";

/** How the type of a reel comes and goes. Times in frames unless they say otherwise. */

export const { LAYER, LINE, WORD, CHAR } = TextAnimatorBasis;

const SETTLE = "cubicBezier(0,0.4,0.2,1)";
/** At an even pace. */
export const EVEN = "cubicBezier(0.25,0.25,0.75,0.75)";
/** Fast, then long in arriving. */
export const GLIDE = "cubicBezier(0.1,0.6,0.1,0.8)";
const SPRING = "spring(0.45,600)";

const AT_REST = {
  ...{ opacity: 1, x: 0, y: 0, scale: 1, rotation: 0, rotationX: 0, rotationY: 0, perspective: 0, z: 0 },
  ...{ skewX: 0, skewY: 0, blur: 0, tracking: 0, mask: 0, alternate: 0, cut: 0 },
};
/** `rows` and `muted` are those of the animator's panel. */
type Channels = Partial<typeof AT_REST & { pivotZ: number; rows: number; muted: number }>;

export interface Timing {
  by?: TextAnimatorBasis;
  order?: TextUnitOrder;
  /** Seconds between the starts of two units. */
  delay?: number;
  /** How long one unit moves. */
  unit?: number;
  /** From the first key to the last; without it as long as all units need. */
  span?: number;
  /** Where an entrance begins, in its text. At -1 the first frame shows it under way. */
  from?: number;
  /** How long after its text's end an exit ends. */
  past?: number;
  easing?: string;
  overlap?: number;
  origin?: TextAnimatorOrigin;
}

export interface Recipe extends Timing {
  name: string;
  isExit: boolean;
  motion: TextMotion;
  channels?: Channels;
  /** The caret of typed text. */
  style?: number;
}

type Motion = (name: string, channels: Channels, timing: Timing) => Recipe;

/** From a pose to rest. */
export const enter: Motion = (name, channels, timing) => ({
  ...{ name, isExit: false, motion: TextMotion.MOVE, easing: SETTLE },
  channels: { ...AT_REST, ...channels },
  ...timing,
});

/** From rest to a pose. What leaves reversed leaves from its beginning. */
export const leave: Motion = (name, channels, timing) => ({
  ...enter(name, channels, timing),
  isExit: true,
  order: timing.order ?? TextUnitOrder.REVERSED,
});

export const rise = (y: number, timing: Timing) => enter("Rise", { y, cut: 1 }, timing);
export const leaveUp = (y: number, timing: Timing) => leave("Leave up", { y: -y }, timing);
/** Out of the line that the letters stand on, and away over their heads. */
export const maskUp = (y: number, timing: Timing) => enter("Mask up", { y, mask: 1 }, timing);
export const maskOut = (y: number, timing: Timing) => leave("Mask out", { y: -y, mask: 1 }, timing);
export const pop = (timing: Timing) =>
  enter("Pop", { scale: 0, cut: 1 }, { by: CHAR, order: TextUnitOrder.RANDOM, easing: SPRING, ...timing });
export const popOut = (timing: Timing) =>
  leave("Pop out", { scale: 0 }, { by: CHAR, order: TextUnitOrder.RANDOM, ...timing });

const reveal = (name: string, isExit: boolean, span: number, timing: Timing & { caret?: boolean }) => {
  const { caret, ...rest } = timing;
  const motion = TextMotion.REVEAL;
  return { name, isExit, motion, style: caret ? 1 : 0, by: CHAR, span, ...rest } satisfies Recipe;
};
/** Letter by letter. */
export const typeOn = (span: number, timing: Timing & { caret?: boolean } = {}) =>
  reveal("Typewriter", false, span, { easing: GLIDE, ...timing });
/** From the last letter back. */
export const backspace = (span: number, timing: Timing & { caret?: boolean } = {}) =>
  reveal("Backspace", true, span, timing);
