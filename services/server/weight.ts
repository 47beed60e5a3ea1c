import { LIMITS } from "./limits";

const code = (letter: string) => letter.charCodeAt(0);
const [QUOTE, ESCAPE, COMMA] = [code('"'), code("\\"), code(",")];
const [LIST, LIST_END, FIELDS, FIELDS_END] = [code("["), code("]"), code("{"), code("}")];

/**
 * What a text would cost everybody if it were read as JSON. Looking at its bytes as they come takes a tenth of the time,
 * and no memory.
 */
export class Weight {
  bytes = 0;
  /** Values in lists and fields, about. */
  parts = 0;
  private depth = 0;
  private deepest = 0;
  private isInText = false;
  private isEscaped = false;

  add(piece: Uint8Array): this {
    let { parts, depth, deepest, isInText, isEscaped } = this;
    for (let at = 0; at < piece.length && deepest <= LIMITS.jsonDepth; at++) {
      const letter = piece[at];
      if (isInText) {
        if (isEscaped) isEscaped = false;
        else if (letter === ESCAPE) isEscaped = true;
        else if (letter === QUOTE) isInText = false;
      } else if (letter === QUOTE) isInText = true;
      else if (letter === COMMA) parts++;
      else if (letter === LIST || letter === FIELDS) {
        parts++;
        if (++depth > deepest) deepest = depth;
      } else if (letter === LIST_END || letter === FIELDS_END) depth--;
    }
    this.bytes += piece.length;
    Object.assign(this, { parts, depth, deepest, isInText, isEscaped });
    return this;
  }

  /** Whether nobody has to wait for it who has nothing to do with it. */
  isHarmless(mostParts: number): boolean {
    return this.deepest <= LIMITS.jsonDepth && this.parts <= mostParts;
  }
}
