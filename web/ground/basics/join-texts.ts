// Two people may write in one text at once. What each of them changed is found letter by letter.

/** A piece of a text, and what stands there instead. */
interface Piece {
  start: number;
  end: number;
  text: string;
}

/** Longer texts that differ nearly everywhere count as one changed piece. */
const LETTERS_COMPARED = 1_000_000;

/** Nobody writes so many of somebody else's letters at the same place in the same moment. */
const SURELY_COMMON = 4;

/** A pair that makes one letter must not be torn. */
const isTorn = (text: string, at: number) =>
  /^[\ud800-\udbff][\udc00-\udfff]/.test(text.slice(at - 1, at + 1));

/** The one piece outside of which both texts are the same; null when they are the same everywhere. */
function findSpan(before: string, after: string): Piece | null {
  if (before === after) return null;
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  if (start > 0 && (isTorn(before, start) || isTorn(after, start))) start--;
  let left = 0;
  while (left < shorter - start && before.at(-1 - left) === after.at(-1 - left)) left++;
  const [end, endAfter] = [before.length - left, after.length - left];
  const isTornThere = left > 0 && (isTorn(before, end) || isTorn(after, endAfter));
  const more = isTornThere ? 1 : 0;
  return { start, end: end + more, text: after.slice(start, endAfter + more) };
}

/**
 * All pieces that differ, with what both have in common between them. `isExact` says that all letters count, also those
 * that words have in common by chance where one took the other's place.
 */
export function findPieces(before: string, after: string, { isExact = false } = {}): Piece[] {
  const span = findSpan(before, after);
  if (!span) return [];
  // Whole letters: two different ones may begin with the same half.
  const [old, now] = [[...before.slice(span.start, span.end)], [...span.text]];
  if (!old.length || !now.length || old.length * now.length > LETTERS_COMPARED) return [span];
  // How many letters the rest of both has in common, from each pair of places on.
  const width = now.length + 1;
  const common = new Uint16Array((old.length + 1) * width);
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = now.length - 1; j >= 0; j--) {
      const at = i * width + j;
      common[at] =
        old[i] === now[j] ? common[at + width + 1]! + 1 : Math.max(common[at + width]!, common[at + 1]!);
    }
  }
  const pieces: { start: number; end: number; from: number; to: number }[] = [];
  for (let i = 0, j = 0; i < old.length || j < now.length; ) {
    if (i < old.length && j < now.length && old[i] === now[j]) {
      i++;
      j++;
      continue;
    }
    const last = pieces.at(-1);
    const piece = last?.end === i && last.to === j ? last : { start: i, end: i, from: j, to: j };
    if (piece !== last) pieces.push(piece);
    const isRemoval =
      j === now.length || (i < old.length && common[(i + 1) * width + j]! >= common[i * width + j + 1]!);
    if (isRemoval) piece.end = ++i;
    else piece.to = ++j;
  }
  // Words that were replaced have letters in common by chance.
  const isWritten = (piece: (typeof pieces)[number]) => piece.start === piece.end;
  const isGone = (piece: (typeof pieces)[number]) => piece.from === piece.to;
  const sizeOf = (piece: (typeof pieces)[number]) => Math.max(piece.end - piece.start, piece.to - piece.from);
  for (let at = 1; at < pieces.length && !isExact; ) {
    const [left, right] = [pieces[at - 1]!, pieces[at]!];
    const between = right.start - left.end;
    const isOneKind = [left, right].every(isWritten) || [left, right].every(isGone);
    if (isOneKind || between > Math.min(sizeOf(left), sizeOf(right))) at++;
    else {
      pieces.splice(at - 1, 2, { start: left.start, end: right.end, from: left.from, to: right.to });
      at = Math.max(1, at - 1);
    }
  }
  const placeOf = (at: number) => span.start + old.slice(0, at).join("").length;
  return pieces.map(({ start, end, from, to }) => ({
    start: placeOf(start),
    end: placeOf(end),
    text: now.slice(from, to).join(""),
  }));
}

const isInserted = ({ start, end }: Piece) => start === end;
const isRemoved = ({ text }: Piece) => text === "";

export interface JoinedTexts {
  text: string;
  /** Whether both wrote in the same place, so that words of the earlier one are missing. */
  isOverruled: boolean;
}

/** What two people made of one text at once. Where nobody can tell their changes apart, the later one holds. */
export function joinTexts(before: string, earlier: string, later: string): JoinedTexts {
  if (before === earlier || earlier === later) return { text: later, isOverruled: false };
  if (before === later) return { text: earlier, isOverruled: false };
  return join(before, findPieces(before, earlier), findPieces(before, later));
}

/** All that stands in either of two texts, where nobody knows what they were before. */
export function uniteTexts(first: string, second: string): string {
  let text = "";
  let at = 0;
  for (const piece of findPieces(first, second, { isExact: true })) {
    text += first.slice(at, piece.end) + piece.text;
    at = piece.end;
  }
  return text + first.slice(at);
}

function join(before: string, earlier: readonly Piece[], later: readonly Piece[]): JoinedTexts {
  const all = [
    ...earlier.map((piece) => ({ piece, isLater: false })),
    ...later.map((piece) => ({ piece, isLater: true })),
  ];
  // What was written at the place where something else was replaced stands beside it.
  all.sort((a, b) => a.piece.start - b.piece.start || a.piece.end - b.piece.end);
  let text = "";
  let at = 0;
  let isOverruled = false;
  while (all.length > 0) {
    const { start } = all[0]!.piece;
    let end = all[0]!.piece.end;
    let count = 1;
    const isMet = ({ piece }: (typeof all)[number]) =>
      piece.start < end || (piece.end === start && all[0]!.piece.end === start);
    for (; count < all.length && isMet(all[count]!); count++) end = Math.max(end, all[count]!.piece.end);
    const met = all.splice(0, count);
    const of = (isLater: boolean) => met.filter((one) => one.isLater === isLater).map(({ piece }) => piece);
    const [theirs, own] = [of(false), of(true)];
    text += before.slice(at, start);
    at = end;
    const pieces = met.map(({ piece }) => piece);
    const renderings = [theirs, own].map((side) => apply(before, start, end, side));
    if (theirs.length === 0 || own.length === 0) text += apply(before, start, end, pieces);
    else if (renderings[0] === renderings[1]) text += renderings[0];
    else if (start === end) text += writeBoth(renderings[0]!, renderings[1]!, SURELY_COMMON);
    else if (pieces.every((piece) => isInserted(piece) || isRemoved(piece))) {
      // One took letters away, the other wrote between them.
      for (let place = start; place <= end; place++) {
        for (const piece of pieces) if (isInserted(piece) && piece.start === place) text += piece.text;
        const isGone = pieces.some((piece) => piece.start <= place && place < piece.end);
        if (place < end && !isGone) text += before[place];
      }
    } else {
      text += renderings[1];
      isOverruled ||= theirs.some((piece) => !isRemoved(piece));
    }
  }
  return { text: text + before.slice(at), isOverruled };
}

/** Letters that both have in common came from one of them, who has told it twice. */
function writeBoth(first: string, second: string, SURELY_COMMON: number): string {
  const united = uniteTexts(first, second);
  const common = first.length + second.length - united.length;
  return common >= SURELY_COMMON && common * 2 > Math.min(first.length, second.length)
    ? united
    : first + second;
}

function apply(text: string, start: number, end: number, pieces: readonly Piece[]): string {
  let result = "";
  let at = start;
  for (const piece of pieces) {
    result += text.slice(at, piece.start) + piece.text;
    at = piece.end;
  }
  return result + text.slice(at, end);
}

/**
 * Where a place in a text is after somebody else has changed the text. What they wrote exactly there comes behind the
 * place when it `stays`, else before it.
 */
export function followPlace(before: string, after: string, place: number, stays: boolean): number {
  let moved = place;
  for (const { start, end, text } of findPieces(before, after)) {
    if (start > place || (start === place && (end > start || stays))) break;
    moved +=
      end <= place ? text.length - (end - start) : Math.min(text.length, place - start) - (place - start);
  }
  return moved;
}
