import type { RevealCaretStyle } from "@document/world/core";
import type { Box } from "@ground/basics";
import type { TextToken } from "../layout/token";

export interface ClipBox extends Box {
  /** A window that letters come out of, or one in which a digit rolls; otherwise the part that is shown so far. */
  kind?: "window" | "roll";
}

/** A turn out of the picture plane. Angles in degrees. */
export interface GlyphTilt {
  x: number;
  y: number;
  distance: number;
  /** The eye that all layers of a perspective container share, in the text's own space. */
  eye?: { x: number; y: number; distance: number } | null;
  /** Depth of the pivot. */
  z: number;
  depth: number;
}

/** Moves, turns, scales and skews about a pivot. Angles in degrees. */
export interface GlyphTransform {
  px: number;
  py: number;
  dx: number;
  dy: number;
  scale: number;
  rotation: number;
  sx: number;
  sy: number;
  skewX: number;
  skewY: number;
  tilt?: GlyphTilt;
  /** Belongs to a rolling digit, and not to what stands beside it. */
  rolls?: boolean;
}

/** Neighbouring characters of a token that are drawn alike. */
export interface AnimatedRun {
  chars: string;
  /** Where the run begins in the token's own text. */
  from: number;
  /** Its extent, from the token's x. */
  x0: number;
  width: number;
  alpha: number;
  blur: number;
  transforms: readonly GlyphTransform[];
  clips: readonly ClipBox[];
  /** How far the first clip fades at its top and bottom. */
  feather?: number;
  /** Brings the run to its place on the text's path. Its clips and transforms hold there. */
  seat?: GlyphTransform;
}

export interface AnimatedToken {
  chars: string;
  runs: AnimatedRun[];
}

/** What animation needs of a laid-out word. Previews lay out their sample words by themselves. */
export interface UnitToken {
  chars: string;
  x: number;
  y: number;
  width: number;
  height: number;
  /** Runs right to left. */
  rtl?: boolean;
  metrics?: { alphabeticBaseline?: number; fontBoundingBoxAscent?: number };
  /** Edges of its ink. */
  top?: number;
  bottom?: number;
  left?: number;
  right?: number;
}

export interface TypingCaret<T extends UnitToken = TextToken> {
  x: number;
  y: number;
  height: number;
  style: RevealCaretStyle;
  token: T;
}

/** How the characters of a text are shown at the moment. A token without an entry is drawn as it is. */
export interface AnimatedTextState<T extends UnitToken = TextToken> {
  tokens: Map<T, AnimatedToken>;
  caret: TypingCaret<T> | null;
}

export const NO_CLIPS: readonly ClipBox[] = [];

export const isTokenHidden = <T extends UnitToken>(state: AnimatedTextState<T> | null, token: T): boolean =>
  state?.tokens.get(token)?.runs.length === 0;
