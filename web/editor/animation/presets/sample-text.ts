/*
 * Chooses a short sample for a text animator and draws one moment of its animation. The sample is
 * a list of lines, each a list of tokens, split by the animator's basis, and the same nested
 * arrays set both the font size and the layout. Drawing centres the tokens, has the glyph states
 * computed from that layout, and then paints token by token, with a caret on top where the state
 * has one.
 */
import { TextAnimatorBasis, TextMotion } from "@document/world/core";
import {
  type AnimatedTextState,
  type AnimatorRecord,
  computeTextAnimatorGlyphs,
  drawAnimatedTextToken,
  drawTypingCaret,
} from "@picture/text";

const LONGEST_NUMBER = 14;
const SAMPLE_NUMBER = "1,250";
const FONT_SHARE = 0.34;
const LINE_HEIGHT = 1.15;

/** What a preset moves in its preview. Counters show the text's own number. */
export function sampleLines({ motion, basis }: AnimatorRecordLook, chars = ""): string[][] {
  if (motion === TextMotion.COUNTER) {
    // The first line with a digit is kept whole, so "Up 40%" stays as it is. No such line, or one
    // of more than 14 characters, gives the sample number.
    const number =
      chars
        .split("\n")
        .find((line) => /\d/.test(line))
        ?.trim() ?? "";
    return [[number && number.length <= LONGEST_NUMBER ? number : SAMPLE_NUMBER]];
  }
  if (basis === TextAnimatorBasis.LINE) return [["Text"], ["Text"]];
  return [basis === TextAnimatorBasis.WORD ? ["Text ", "Text"] : ["Text"]];
}
type AnimatorRecordLook = Pick<AnimatorRecord, "motion" | "basis">;

/** Share of the canvas height that the letters take. */
function fontShare({ motion, basis }: AnimatorRecordLook, [[first]]: string[][]): number {
  if (motion !== TextMotion.COUNTER) return basis === TextAnimatorBasis.WORD ? 0.3 : FONT_SHARE;
  // Up to 7 characters keep the full share. Ten get 0.34 * 7 / 10 = 0.238, and the share never
  // drops below 0.16.
  return first.length > 7 ? Math.max(0.16, (FONT_SHARE * 7) / first.length) : FONT_SHARE;
}

/** Draws the sample as the animator has it at the moment, in the fill colour of the context. */
export function drawSampleText(
  ctx: CanvasRenderingContext2D,
  animator: AnimatorRecord,
  texts: string[][],
  width: number,
  height: number,
): void {
  const size = Math.round(height * fontShare(animator, texts));
  // The font must be set before anything is measured, as all positions below rest on these widths.
  ctx.font = `500 ${size}px Inter, system-ui, sans-serif`;
  ctx.textBaseline = "top";
  ctx.textAlign = "start";
  const measure = (text: string) => ctx.measureText(text).width;
  const top = (height - texts.length * LINE_HEIGHT * size) / 2;
  const lines = texts.map((tokens, line) => {
    let x = (width - measure(tokens.join(""))) / 2;
    return tokens.map((chars) => {
      const y = top + line * LINE_HEIGHT * size;
      const token = { chars, joined: chars, x, y, width: measure(chars), height: size };
      x += token.width;
      return token;
    });
  });
  const widest = Math.max(...texts.map((tokens) => measure(tokens.join(""))));
  const box = { x: (width - widest) / 2, y: top, width: widest, height: texts.length * LINE_HEIGHT * size };
  const state = computeTextAnimatorGlyphs(
    [animator],
    lines,
    (token, length) => measure(token.chars.slice(0, length)),
    box,
    (_, text) => measure(text),
  ) as AnimatedTextState;
  for (const token of state.tokens.keys()) {
    // A token may be painted into another context than the preview's own; null means this one.
    const fill = (
      chars: string,
      x: number,
      y: number,
      target: typeof ctx | OffscreenCanvasRenderingContext2D | null,
    ) => (target ?? ctx).fillText(chars, x, y);
    drawAnimatedTextToken(ctx, state, token, token.y, fill, "fill", true);
  }
  if (state.caret) drawTypingCaret(ctx, state.caret, size);
}
