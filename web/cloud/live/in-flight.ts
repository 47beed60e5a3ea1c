import { canTravel, LIVE_BATCH_CHARS_MAX, LIVE_OPS_MAX, type LiveEditOp } from "@contracts/live-room";
import {
  type AppliedOperations,
  applyEntityOperations,
  type Change,
  createJournalCheckpoint,
  describeChange,
  findTextChange,
  isSameJson,
  type JournalCheckpoint,
  type NamedText,
  replaceRecords,
  rewriteText,
  type SharedEntity,
  TEXT,
  takeAllBack,
  takeNames,
  textIn,
  writeTextChange,
} from "@document/store";
import type { OwnEdit } from "../merge/replay";

// The project as the room has it, with the person's own edits on top that are still on their way.
//
// The room puts all edits into one order. When somebody else's comes in between, the own ones are taken off, and put on
// again after it. So all end with the same, and nobody sees what they just did jump back.

/** An edit as the room gives it to everybody. */
export interface PlacedEdit {
  id: string;
  ops: readonly LiveEditOp[];
}

/** What an edit with its place in the room did there. */
export interface AppliedEdit extends AppliedOperations, PlacedEdit {
  isOwn: boolean;
}

/** A step that the person took back, maybe before it had its place in the room. */
export interface TakenBack {
  /** Values that others have replaced since. */
  replaced: readonly LiveEditOp[];
  /** Whether the whole step has its place: only then is it known what it replaced. */
  isKnown(): boolean;
  read(): Change;
}

/** What is left of own edits that were made without the others. */
export type LateWork = ReadonlyMap<OwnEdit, readonly LiveEditOp[]>;

/** What goes to the room in one frame. */
interface Batch {
  own: OwnEdit;
  /** When the person made it, in milliseconds. */
  at: number;
  back?: TakenBack | undefined;
  id: string;
  ops: readonly LiveEditOp[];
  applied: AppliedOperations;
  isSent: boolean;
}

/** What an operation is about, apart from the canvas. */
const subjectOf = (op: LiveEditOp) => ("e" in op ? op.e : "a" in op ? op.a : "");

/** Operations as the room takes them, in their order. Those that it wouldn't take go to `untold`. */
function splitIntoFrames(ops: readonly LiveEditOp[], untold: Set<string>): LiveEditOp[][] {
  const frames: LiveEditOp[][] = [];
  let size = Number.POSITIVE_INFINITY;
  for (const op of ops) {
    const json = JSON.stringify(op);
    const { length } = json;
    if (!canTravel(op, json)) {
      console.warn("[velk/live-edits] a change that can't be sent live; it travels with the next save", op.k);
      untold.add(subjectOf(op));
      continue;
    }
    untold.delete(subjectOf(op));
    const last = frames.at(-1);
    if (last && size + length <= LIVE_BATCH_CHARS_MAX && last.length < LIVE_OPS_MAX) last.push(op);
    else {
      frames.push([op]);
      size = 0;
    }
    size += length;
  }
  return frames;
}

const makePrefix = () => Math.random().toString(36).slice(2, 8).padEnd(6, "0");

export type InFlight = ReturnType<typeof createInFlight>;

interface Hearer {
  /** These may have become others in the document. */
  onTouched(ids: Iterable<string>): void;
  /** All have them as they are here. */
  onPlaced(ids: Iterable<string>): void;
}

export function createInFlight({ onTouched, onPlaced }: Hearer) {
  const prefix = makePrefix();
  let count = 0;
  let document = createJournalCheckpoint();
  /** Own edits that have no place in the room yet, in their order. */
  let batches: Batch[] = [];
  /** What can't travel, mostly since it is too large: the others don't have it. */
  const untold = new Set<string>();
  /** Texts of which the document is further than what the person sees of them. */
  const seenTexts = new Map<string, NamedText>();
  const keepSeen = (id: string) => {
    const text = seenTexts.has(id) ? undefined : textIn(document, id);
    if (text) seenTexts.set(id, text);
  };
  /** Texts in which the person has written since the last look: each of their letters got its name as it came. */
  const ownTexts = new Map<string, NamedText>();
  /** The person's change of a text with the names of its letters. */
  const nameLetters = (op: LiveEditOp, edit: string): LiveEditOp => {
    if (op.k !== "put" || op.n || op.l !== undefined) return op;
    const [before, after, here] = [op.b?.[TEXT], op.s?.[TEXT], textIn(document, op.e)];
    if (typeof before !== "string" || typeof after !== "string" || before === after || !here) return op;
    const seen = seenTexts.get(op.e) ?? here;
    if (seen.text === before) {
      const written = rewriteText(ownTexts.get(op.e) ?? seen, after, edit);
      if (seenTexts.has(op.e)) seenTexts.set(op.e, written);
      return { ...op, l: writeTextChange(findTextChange(seen, written)) };
    }
    if (here.text !== before) return op;
    // What the person brings back has names already.
    const written = takeNames(rewriteText(here, after, edit), (name) => name.startsWith(`${edit}.`), seen);
    return { ...op, l: writeTextChange(findTextChange(here, written)) };
  };

  function apply(batch: Batch) {
    batch.applied = applyEntityOperations(document, batch.ops, batch.id);
    batch.own.change = describeChange(document.records, batch.applied.before);
    onTouched(batch.applied.touched);
  }

  /** Does something with the document as the room has it, without own edits that are on their way. */
  function beneath<T>(work: () => T): T {
    for (const { applied } of batches.toReversed()) {
      applied.undo();
      onTouched(applied.touched);
    }
    const result = work();
    for (const batch of batches) apply(batch);
    return result;
  }

  function add(edit: PlacedEdit & { at: number }, back?: TakenBack): OwnEdit {
    const own: OwnEdit = { change: new Map(), isPlaced: false };
    const batch = { ...edit, own, back, isSent: false } as Batch;
    apply(batch);
    batches.push(batch);
    return own;
  }

  /** The own edit that has its place by now. Where something else was sent under its name, it gets another one. */
  function findOwn({ id, ops }: PlacedEdit): Batch | undefined {
    const mine = batches.find((batch) => batch.id === id);
    if (!mine || isSameJson(mine.ops, ops)) return mine;
    Object.assign(mine, { id: `${prefix}-${++count}`, isSent: false });
    return undefined;
  }

  /** An entity as the room has it. */
  function confirmed(id: string): SharedEntity | undefined {
    for (const { applied } of batches) if (applied.before.has(id)) return applied.before.get(id);
    return document.records.get(id);
  }

  return {
    beneath,
    confirmed,
    untold,
    /** The text of an entity as the room has it, where it is known who wrote its letters. */
    confirmedText(id: string): NamedText | undefined {
      for (const { applied } of batches) if (applied.textsBefore.has(id)) return applied.textsBefore.get(id);
      return document.texts.get(id);
    },
    /** All that everybody did, as far as it is known here. */
    get document(): JournalCheckpoint {
      return document;
    },
    /** Own edits that have no place in the room yet. */
    get edits(): readonly Readonly<Batch>[] {
      return batches;
    },
    get ops(): LiveEditOp[] {
      return batches.flatMap(({ ops }) => ops);
    },
    /** Whether something has to be sent as soon as what comes before it has its place. */
    get isWaiting(): boolean {
      return batches.some(({ back }) => back !== undefined);
    },
    /** The open project has all of the document. */
    noteShown: (): void => seenTexts.clear(),
    /** Goes on with another document, and with own edits that have no place there. */
    begin(next: JournalCheckpoint, edits: readonly (PlacedEdit & { at: number })[]): void {
      document = next;
      batches = [];
      for (const edit of edits) add(edit);
    },
    /** The person has written in a text that isn't taken in yet. */
    noteWriting(id: string, text: string): void {
      const before = ownTexts.get(id) ?? seenTexts.get(id) ?? textIn(document, id);
      if (before) ownTexts.set(id, rewriteText(before, text, `${prefix}-${count + 1}`));
    },
    /** Puts own operations on top. They go out with the next `send`. */
    add(ops: readonly LiveEditOp[], back?: TakenBack, at = Date.now()): OwnEdit[] {
      const made = splitIntoFrames(ops, untold).map((frame) => {
        const id = `${prefix}-${++count}`;
        const named = frame.map((op) => nameLetters(op, id));
        return add({ id, ops: named, at }, back?.isKnown() ? undefined : back);
      });
      ownTexts.clear();
      return made;
    },
    send(send: (id: string, ops: readonly LiveEditOp[]) => void): void {
      for (const batch of batches) {
        if (batch.isSent) continue;
        const { back } = batch;
        // All that comes after it builds on it.
        if (back && !back.isKnown()) return;
        if (back) {
          const change = back.read();
          batch.back = undefined;
          beneath(() => {
            batch.ops = batch.ops.map((op) => takeAllBack(op, change));
          });
        }
        batch.isSent = true;
        send(batch.id, batch.ops);
      }
    },
    /** The connection broke: nobody knows what arrived. */
    sendAgain(): void {
      for (const batch of batches) batch.isSent = false;
    },
    /** The room has an own edit since long. */
    forget(edit: PlacedEdit): void {
      const known = findOwn(edit);
      if (!known) return;
      known.own.isPlaced = true;
      beneath(() => {
        batches = batches.filter((batch) => batch !== known);
      });
    },
    /**
     * Takes in edits that have their place in the room, own ones among them. `note` hears what others' made of each entity.
     * `whole` is what stands for those before.
     */
    take(
      edits: readonly PlacedEdit[],
      note: (entity: string, before: SharedEntity | undefined, after: SharedEntity | undefined) => void,
      { whole, late }: { whole?: JournalCheckpoint | undefined; late?: LateWork | undefined } = {},
    ): AppliedEdit[] {
      const [first] = batches;
      const [next] = edits;
      // It stands there already.
      if (first && edits.length === 1 && first.id === next!.id && isSameJson(first.ops, next!.ops)) {
        batches.shift();
        first.own.isPlaced = true;
        onPlaced(first.applied.touched);
        return [{ ...first.applied, ...next!, isOwn: true }];
      }
      for (const { ops } of edits)
        for (const op of ops) if (op.k === "put" && op.s && TEXT in op.s) keepSeen(op.e);
      return beneath(() => {
        const replaced = whole ? replaceRecords(document, whole) : new Map<string, undefined>();
        for (const [entity, before] of replaced) note(entity, before, document.records.get(entity));
        onTouched(replaced.keys());
        const placed = edits.map((edit) => {
          const applied = applyEntityOperations(document, edit.ops, edit.id);
          onTouched(applied.touched);
          const mine = findOwn(edit);
          if (mine) {
            batches = batches.filter((batch) => batch !== mine);
            mine.own.change = describeChange(document.records, applied.before);
            mine.own.isPlaced = true;
          } else
            for (const [entity, before] of applied.before) note(entity, before, document.records.get(entity));
          return { ...applied, ...edit, isOwn: mine !== undefined };
        });
        for (const batch of batches) batch.ops = late?.get(batch.own) ?? batch.ops;
        const gone = batches.filter(({ ops }) => ops.length === 0);
        for (const { own } of gone) Object.assign(own, { change: new Map(), isPlaced: true });
        batches = batches.filter((batch) => !gone.includes(batch));
        return placed;
      });
    },
  };
}
