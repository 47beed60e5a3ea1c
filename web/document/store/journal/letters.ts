import { findPieces } from "@ground/basics";

// Several people write in one text at once, and some come back later with what they wrote meanwhile, or with what others
// did who are away now. So that each letter is there once, it has a name, the same for everybody: the edit that wrote it,
// and its number among the letters of that edit.

/** The newest edit of each page, by the prefix of its ids. */
type ArrivedEdits = Readonly<Record<string, number>>;

/** Whether an edit is among those. */
function hasArrived(edit: string, got: ArrivedEdits): boolean {
  const [page, count] = edit.split("-") as [string, string];
  return Number(count) <= (got[page] ?? 0);
}

/** A text with the names of its letters. */
export interface NamedText {
  readonly text: string;
  readonly names: readonly string[];
  /** Names the text that stood there when nobody knew who had written it. Only those who began with the same can compare. */
  readonly root: string;
  /** The newest edit of each page that had a part in it, whatever became of its letters. */
  readonly seen: ArrivedEdits;
}

interface Letter {
  name: string;
  /** Null for one that was taken away. */
  letter: string | null;
}

/** What somebody made of a text: all its letters in their order, and between them those that went. */
export interface TextChange {
  readonly root: string;
  readonly letters: readonly Letter[];
}

const editOf = (name: string) => name.slice(0, name.indexOf("."));
const numberOf = (name: string) => Number(name.slice(name.indexOf(".") + 1));
/** The edits that wrote letters. Most letters stand beside others of the same one. */
function editsOf(names: Iterable<string>): Set<string> {
  const edits = new Set<string>();
  let last = " ";
  for (const name of names) {
    if (name.startsWith(last)) continue;
    const edit = editOf(name);
    edits.add(edit);
    last = `${edit}.`;
  }
  return edits;
}

/** How many letters two texts have in common at their beginning and, behind that, at their end. */
function findCommonEnds<A, B>(one: readonly A[], other: readonly B[], isSame: (a: A, b: B) => boolean) {
  const shorter = Math.min(one.length, other.length);
  let start = 0;
  while (start < shorter && isSame(one[start]!, other[start]!)) start++;
  let end = 0;
  while (end < shorter - start && isSame(one[one.length - 1 - end]!, other[other.length - 1 - end]!)) end++;
  return { start, end };
}

function withEdits(seen: ArrivedEdits, edits: Iterable<string>): ArrivedEdits {
  const all: Record<string, number> = { ...seen };
  for (const edit of edits) {
    const [page, count] = edit.split("-") as [string, string];
    if (!hasArrived(edit, all)) all[page] = Number(count);
  }
  return all;
}

/**
 * A text of which nobody knows who wrote it. All who find the same one give its letters the same names, and can compare what
 * became of it since.
 */
export function nameText(text: string): NamedText {
  let hash = 0;
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0;
  const root = `${(hash >>> 0).toString(36).padStart(6, "0").slice(-6)}-1`;
  const names = Array.from({ length: text.length }, (_, at) => `${root}.${at}`);
  return { text, names, root, seen: withEdits({}, [root]) };
}

/** What an edit made of a text. */
export function rewriteText(before: NamedText, text: string, edit: string): NamedText {
  let number = 0;
  for (const name of before.names)
    if (name.startsWith(`${edit}.`)) number = Math.max(number, numberOf(name) + 1);
  const names: string[] = [];
  let at = 0;
  const keepUntil = (end: number) => {
    for (; at < end; at++) names.push(before.names[at]!);
  };
  for (const piece of findPieces(before.text, text)) {
    keepUntil(piece.start);
    for (let left = piece.text.length; left > 0; left--) names.push(`${edit}.${number++}`);
    at = piece.end;
  }
  keepUntil(before.names.length);
  return { ...before, text, names, seen: withEdits(before.seen, [edit]) };
}

/** A text of which some letters come from another copy: there they have names by which others may know them. */
export function takeNames(text: NamedText, isNew: (name: string) => boolean, copy: NamedText): NamedText {
  const there = rewriteText(copy, text.text, text.root).names;
  const taken = new Set(text.names);
  const isFromThere = new Set(copy.names);
  const names = text.names.map((name, at) => {
    const other = there[at]!;
    return isNew(name) && isFromThere.has(other) && !taken.has(other) ? other : name;
  });
  return { ...text, names, seen: withEdits(text.seen, editsOf(names)) };
}

/** What makes of one text another one. */
export function findTextChange(before: NamedText, after: NamedText): TextChange {
  const { start, end } = findCommonEnds(before.names, after.names, (a, b) => a === b);
  const left = new Set(after.names.slice(start, after.names.length - end));
  const gone = new Map<string, Letter[]>();
  let last = before.names[start - 1] ?? "";
  for (const name of before.names.slice(start, before.names.length - end)) {
    if (left.has(name)) last = name;
    else if (gone.has(last)) gone.get(last)!.push({ name, letter: null });
    else gone.set(last, [{ name, letter: null }]);
  }
  const letters = [...(gone.get("") ?? [])];
  for (let at = 0; at < after.names.length; at++) {
    const name = after.names[at]!;
    letters.push({ name, letter: after.text[at]! });
    if (gone.size > 0) for (const one of gone.get(name) ?? []) letters.push(one);
  }
  return { root: after.root, letters };
}

/** What somebody did between two letters that others have, too. */
interface Gap {
  /** All letters that stand there. */
  all: Letter[];
  written: Letter[];
  /** Whether letters went that somebody else took away as well. */
  isCommon: boolean;
}
const newGap = (): Gap => ({ all: [], written: [], isCommon: false });

/**
 * A text with somebody else's change of it, which they made without knowing all that stands here. Where both put other
 * words in the place of the same ones, those of the `winner` hold; without one all stay.
 */
export function joinText(here: NamedText, change: TextChange, winner?: "here" | "there"): NamedText {
  // What both have at the beginning and at the end stays: only what lies between them is compared.
  const isSame = (name: string, one: Letter) => one.letter !== null && one.name === name;
  const { start, end } = findCommonEnds(here.names, change.letters, isSame);
  const [endHere, endThere] = [here.names.length - end, change.letters.length - end];
  const namesHere = here.names.slice(start, endHere);
  const had = new Set(namesHere);
  const gone = new Set<string>();
  let gap = newGap();
  const gaps = new Map([["", gap]]);
  for (const one of change.letters.slice(start, endThere)) {
    const { name, letter } = one;
    if (letter === null) {
      if (had.has(name)) gone.add(name);
      else gap.isCommon = true;
    } else if (had.has(name)) gaps.set(name, (gap = newGap()));
    else {
      gap.all.push(one);
      // Somebody has taken the others away.
      if (!hasArrived(editOf(name), here.seen)) gap.written.push(one);
    }
  }
  const joined: Letter[] = [];
  const put = (letters: readonly Letter[]) => {
    for (const one of letters) joined.push(one);
  };
  let between: Letter[] = [];
  const close = ({ all, written, isCommon }: Gap) => {
    const isGone = (one: Letter | undefined) => one !== undefined && gone.has(one.name);
    const left = between.filter((one) => !isGone(one));
    const isContested = isCommon || (isGone(between[0]) && isGone(between.at(-1)));
    if (winner && isContested && left.length > 0 && written.length > 0)
      put(winner === "here" ? between : all);
    else {
      put(left);
      put(written);
    }
    between = [];
  };
  gap = gaps.get("")!;
  for (const [at, name] of namesHere.entries()) {
    const one = { name, letter: here.text[start + at]! };
    const next = gaps.get(name);
    if (next) {
      close(gap);
      joined.push(one);
      gap = next;
    } else between.push(one);
  }
  close(gap);
  return {
    ...here,
    text: here.text.slice(0, start) + joined.map(({ letter }) => letter).join("") + here.text.slice(endHere),
    names: here.names.slice(0, start).concat(
      joined.map(({ name }) => name),
      here.names.slice(endHere),
    ),
    seen: withEdits(here.seen, editsOf(change.letters.map(({ name }) => name))),
  };
}

// How it travels: the root, then runs of letters that one edit wrote one after another. `-` stands before those that went.
// "k3x09a-1 k3x09a-1+4 -1.5+2 b7q2mm-8 9": five letters as they were found, three less, two of another page's edits.

export function writeTextChange({ root, letters }: TextChange): string {
  const runs: { sign: string; edit: string; number: number; length: number }[] = [];
  let last: (typeof runs)[number] | undefined;
  for (const { name, letter } of letters) {
    const sign = letter === null ? "-" : "";
    if (last?.sign === sign && name === `${last.edit}.${last.number + last.length}`) last.length++;
    else runs.push((last = { sign, edit: editOf(name), number: numberOf(name), length: 1 }));
  }
  let page = "";
  const parts = runs.map(({ sign, edit, number, length }) => {
    const [before, count] = [page, edit.slice(7)];
    page = edit.slice(0, 6);
    const from = number === 0 ? "" : `.${number}`;
    return `${sign}${page === before ? count : edit}${from}${length === 1 ? "" : `+${length - 1}`}`;
  });
  return [root, ...parts].join(" ");
}

const ROOT = /^[\da-z]{6}-\d{1,12}$/;
const RUN = /^(-?)(?:([\da-z]{6})-)?(\d{1,12})(?:\.(\d{1,9}))?(?:\+(\d{1,9}))?$/;

/** Reads it again, for the text that came with it; null where it doesn't belong to that. `goneMax` letters may have gone. */
export function readTextChange(written: string, text: string, goneMax: number): TextChange | null {
  const [root, ...runs] = written.split(" ");
  if (!ROOT.test(root!)) return null;
  const letters: Letter[] = [];
  let page: string | undefined;
  let [at, gone] = [0, 0];
  for (const run of runs) {
    const [, sign, of = page, count, from = 0, more = 0] = RUN.exec(run) ?? [];
    if (!of || !count) return null;
    page = of;
    const length = Number(more) + 1;
    if (sign) gone += length;
    if (gone > goneMax || (!sign && at + length > text.length)) return null;
    for (let number = Number(from); number < Number(from) + length; number++)
      letters.push({ name: `${page}-${count}.${number}`, letter: sign ? null : text[at++]! });
  }
  return at === text.length ? { root: root!, letters } : null;
}

/** A whole text as it stands on a disk: `w` names all edits that had a part in it. */
export interface KeptText {
  id: string;
  text: string;
  l: string;
  w: string[];
}
export const keepText = (id: string, named: NamedText): KeptText => ({
  ...{ id, text: named.text, l: writeTextChange(findTextChange(named, named)) },
  w: Object.entries(named.seen).map((edit) => edit.join("-")),
});

export function readText(text: string, l?: string, w: readonly string[] = []): NamedText {
  const change = l === undefined ? null : readTextChange(l, text, 0);
  const found = nameText(text);
  if (!change) return { ...found, seen: withEdits(found.seen, w) };
  const names = change.letters.map(({ name }) => name);
  return { text, names, root: change.root, seen: withEdits({}, [...w, ...editsOf(names), change.root]) };
}
