import type { StyleRanges } from "@document/fonts/run-font";
import type { EditorWorld } from "@document/world/core";
import type { ListLayout } from "./lists";

/** The platform's measurements of a text, kept as plain numbers. */
export interface TokenMetrics {
  width: number;
  actualBoundingBoxLeft: number;
  actualBoundingBoxRight: number;
  actualBoundingBoxAscent: number;
  actualBoundingBoxDescent: number;
  fontBoundingBoxAscent: number;
  fontBoundingBoxDescent: number;
  alphabeticBaseline: number;
}

export interface PlacedLine {
  offsetX: number;
  offsetY: number;
  baseline: number;
  height: number;
}

const UNPLACED: PlacedLine = { offsetX: 0, offsetY: 0, baseline: 0, height: 0 };

/** One measured piece of a laid-out line, in the text's own units. */
export class TextToken {
  line: PlacedLine = UNPLACED;
  /** Placed to fractions of a unit, with the baseline on a whole one. */
  velkExact = false;
  /** How far below the line's baseline it is placed, so that letters of all sizes stand on one line. */
  drop = 0;
  /** Runs right to left: the word's beginning is at its right end. */
  rtl = false;
  /** Room that stays free on the right of its line, where paragraphs that run right to left are indented. */
  indent = 0;

  constructor(
    /** x from the start of the line. */
    public offset: number,
    readonly metrics: TokenMetrics,
    readonly ranges: StyleRanges,
    readonly chars: string,
    /** The document's characters behind `chars`; a case setting may change their number. */
    readonly source = chars,
    /** `chars` as they are drawn: letters keep the forms that join them to those in the next piece. */
    readonly joined = chars,
  ) {}

  get width(): number {
    return this.metrics.width;
  }

  get height(): number {
    return this.metrics.fontBoundingBoxAscent + this.metrics.fontBoundingBoxDescent;
  }

  get x(): number {
    const x = this.offset + this.line.offsetX;
    return this.velkExact ? x : Math.trunc(x);
  }

  get y(): number {
    const y = this.line.offsetY + this.line.baseline;
    if (!this.velkExact) return Math.trunc(y) + this.drop;
    const { alphabeticBaseline } = this.metrics;
    const toBaseline = Number.isFinite(alphabeticBaseline) ? alphabeticBaseline : 0;
    return Math.round(y + this.drop - toBaseline) + toBaseline;
  }

  get left(): number {
    return Math.trunc(this.x - this.metrics.actualBoundingBoxLeft);
  }
  get right(): number {
    return Math.trunc(this.x + this.metrics.actualBoundingBoxRight);
  }
  get top(): number {
    return Math.trunc(this.y - this.metrics.actualBoundingBoxAscent);
  }
  get bottom(): number {
    return Math.trunc(this.y + this.metrics.actualBoundingBoxDescent);
  }
}

export type TextLines = readonly (readonly TextToken[])[];

/** The laid-out lines of a text, or undefined before its first layout. */
export const textLinesOf = (world: EditorWorld, text: number): TextLines | undefined =>
  world.components.TextCache.tokens[text] as TextLines | undefined;

export const listLayoutOf = (world: EditorWorld, text: number): ListLayout | undefined =>
  world.components.TextCache.listLayout[text] as ListLayout | undefined;
