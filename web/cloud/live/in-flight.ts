import { LIVE_BATCH_CHARS_MAX, LIVE_OP_CHARS_MAX, LIVE_OPS_MAX, type LiveEditOp } from "@contracts/live-room";
import { joinTexts } from "@engine/basics";
import {
  type AppliedOperations,
  type ArrivedEdits,
  applyEntityOperations,
  createJournalCheckpoint,
  hasArrived,
  isSameJson,
  type JournalCheckpoint,
  noteDeletion,
  type RoomPast,
  type SharedEntity,
  TEXTS,
} from "@engine/store";
import { createPast, type Extent, isBehind, joinEdits, type LetterStep } from "./past";

// The project as the room has it, with the person's own edits on top that are still on their way.
//
// The room puts all edits into one order. When somebody else's comes in between, the own ones are taken off, and put on
// again after it. So all end with the same, and nobody sees what they just did jump back.

/** What goes to the room in one frame. */
interface Batch {
  id: string;
  ops: LiveEditOp[];
  applied: AppliedOperations;
  isSent: boolean;
  /** Others may have it, although the connection broke before the room confirmed it. */
  wasSent: boolean;
}

/** Every page that loads anew has ids of its own: those that edited longest ago are forgotten. */
const PAGES_KEPT = 200;

const sizeOf = (op: LiveEditOp) => JSON.stringify(op).length;
export const isTooLarge = (op: LiveEditOp): boolean => sizeOf(op) > LIVE_OP_CHARS_MAX;

/** Operations as the room takes them, in their order, without those that are too large for it. */
export function splitIntoFrames(ops: readonly LiveEditOp[]): LiveEditOp[][] {
  const frames: LiveEditOp[][] = [];
  let size = Number.POSITIVE_INFINITY;
  for (const op of ops) {
    const length = sizeOf(op);
    if (length > LIVE_OP_CHARS_MAX) {
      console.warn("[velk/live-edits] a change too large to send live; it travels with the next save", op.k);
      continue;
    }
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

/** Of an operation that says how something is and changes nothing. */
const nothingReplaced = (set: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(set).map(([name, value]) => [name, typeof value === "string" ? value : {}]),
  );

/**
 * An edit of somebody whose earlier ones are missing here, as if they had written in the texts that stand here: much of what
 * they saw of these is another one.
 */
function fitTexts(op: LiveEditOp, { records }: JournalCheckpoint): LiveEditOp {
  if (op.k !== "put" || !op.b) return op;
  const [s, b] = [{ ...op.s }, { ...op.b }];
  for (const name of TEXTS) {
    const [before, after, here] = [b[name], s[name], records.get(op.e)?.properties[name]];
    if (typeof before !== "string" || typeof after !== "string" || typeof here !== "string") continue;
    s[name] = joinTexts(before, here, after, { isExact: true }).text;
    b[name] = here;
  }
  return { ...op, s, b };
}

export type InFlight = ReturnType<typeof createInFlight>;

/** `onTouched` hears of each entity that an edit or its removal may have changed. */
export function createInFlight(onTouched: (ids: Iterable<string>) => void) {
  const prefix = Math.random().toString(36).slice(2, 8).padEnd(6, "0");
  let count = 0;
  let document = createJournalCheckpoint();
  /** Own edits that the room hasn't confirmed, in their order. */
  let batches: Batch[] = [];
  let hasUntold = false;
  /** When somebody changed each entity last, in milliseconds. */
  const changedAt = new Map<string, number>();
  /** The newest edit of each page that has its place in the room, by the prefix of its ids. */
  let got: ArrivedEdits = {};
  /** The same as far as the open project has it. */
  let shown: ArrivedEdits = {};
  /** The same as far as the document has it in that place, and not in an own edit. */
  let placed: Record<string, number> = {};
  /** What the edits made of: others may come back who lack some of them. */
  const past = createPast();
  /** The account's newest version of which all is in the document. */
  let saved = 0;
  /** How far the document went when it was taken over: nobody knows how old the rest of it is. */
  let begun: Extent = { got: {}, saved: 0 };
  /** Pages of which earlier edits never came, by the prefix of their ids. */
  const missed = new Set<string>();
  const noteArrived = (id: string, { steps }: AppliedOperations) => {
    const [prefix, count] = id.split("-") as [string, string];
    for (const step of steps) past.note({ [prefix]: Number(count) }, step);
    if (missed.has(prefix)) return;
    const { [prefix]: _, ...others } = got;
    got = { ...others, [prefix]: Number(count) };
    placed[prefix] = Number(count);
  };
  const noteChanged = (ids: Iterable<string>) => {
    for (const id of ids) changedAt.set(id, Date.now());
  };

  /** Does something with the document as the room has it, without own edits that are on their way. */
  function beneath<T>(work: () => T): T {
    for (const { applied } of batches.toReversed()) {
      applied.undo();
      onTouched(applied.touched);
    }
    const result = work();
    for (const batch of batches) {
      batch.applied = applyEntityOperations(document, batch.ops, batch.id);
      onTouched(batch.applied.touched);
    }
    return result;
  }

  return {
    beneath,
    changedAt,
    /** How far the document goes. */
    get extent(): Required<Extent> {
      return { got, saved };
    },
    /** Whether an edit of somebody else has its place here. It comes again where its sender doesn't know that. */
    has: (id: string): boolean => hasArrived(id, placed),
    /** Edits came of which the earlier ones are missing: whoever made them has more than this copy. */
    miss(ids: readonly string[]): void {
      for (const id of ids) if (!id.startsWith(prefix)) missed.add(id.split("-")[0]!);
    },
    /** Somebody takes this copy over, and brings what it lacks. */
    missNothing: (): void => missed.clear(),
    /** Entities of which another copy lacks edits, as they were before these. */
    findForgotten(theirs: Extent): ReadonlyMap<string, SharedEntity | undefined> {
      const found = past.before(theirs, (id) => this.confirmed(id));
      if (!isBehind(theirs, begun)) return found;
      for (const id of document.records.keys()) if (!past.has(id)) found.set(id, undefined);
      return found;
    },
    /** Whether an entity was deleted and is there again by an edit that another copy lacks. */
    isRestored: (id: string, theirs: Extent): boolean => past.isRestored(id, theirs),
    /** The letters in an entity that others may have and another copy lacks, in the order in which they came here. */
    findLetters(id: string, theirs: Extent): LetterStep[] {
      const sent = batches.flatMap(({ id: edit, applied, wasSent }) =>
        applied.steps.flatMap((step) => {
          if (!wasSent || step.id !== id) return [];
          return { before: step.before, writers: step.lettersOf ?? [edit] };
        }),
      );
      const after = this.handedOver(id);
      return [
        ...past.letters(id, theirs, this.confirmed(id)),
        ...sent.flatMap(({ before, writers }, at) => {
          const next = sent[at + 1]?.before ?? after;
          return before && next ? { before, after: next, writers } : [];
        }),
      ];
    },
    noteSaved(version: number, at: number): void {
      saved = version;
      past.noteSaved(version, at);
    },
    /** The open project has all of the document. */
    noteShown(): void {
      shown = got;
    },
    /** What the next page has to know when this one ends. */
    describePast: (): RoomPast => ({
      got: Object.fromEntries(Object.entries(shown).slice(-PAGES_KEPT)),
      steps: past.newest(),
    }),
    /** Goes on from there. The account had all of the copy in this version at that time, in milliseconds. */
    recall(known: RoomPast | undefined, version: number, savedAt: number): void {
      got = shown = known?.got ?? {};
      saved = Math.max(saved, version);
      begun = { got, saved };
      past.recall(known?.steps ?? []);
      for (const deletion of past.deletions()) {
        const isGone = ([id]: readonly [string, SharedEntity]) => !document.records.has(id);
        noteDeletion(document, new Map([...deletion].filter(isGone)));
      }
      past.noteSaved(version, savedAt);
    },
    /** All that everybody did, as far as it is known here. */
    get document(): JournalCheckpoint {
      return document;
    },
    /** Own operations of which the room hasn't told their place among the others. */
    get ops(): LiveEditOp[] {
      return batches.flatMap(({ ops }) => ops);
    },
    /** The newest own edit of an entity, once it is on its way. */
    sentFor(entity: string): string | undefined {
      const newest = batches.findLast(({ applied }) => applied.touched.has(entity));
      return newest?.wasSent ? newest.id : undefined;
    },
    /** An entity that is deleted here as others may still have it. `isHeard` says that they hear all that the room confirms. */
    findLost(id: string, isHeard: boolean): SharedEntity | undefined {
      const isOnItsWay = batches.some(({ applied }) => applied.touched.has(id));
      if (isHeard && !isOnItsWay && !document.records.has(id)) return undefined;
      return document.records.get(id) ?? document.tombstones.get(id);
    },
    /** The entities that the person changed and of which the room hasn't confirmed that. */
    get unconfirmed(): Set<string> {
      return new Set(batches.flatMap(({ applied }) => [...applied.touched]));
    },
    get hasEntities(): boolean {
      return batches.some(({ applied }) => applied.touched.size > 0);
    },
    /** Whether something was too large to travel: the others don't have it. */
    get hasUntold(): boolean {
      return hasUntold;
    },
    /** Goes on with another document, in which nothing is on its way. */
    begin(next: JournalCheckpoint, { got: theirs, saved: savedThere = 0 }: Extent = { got: {} }): void {
      const news = Object.fromEntries(
        Object.entries(theirs).filter(([page, count]) => count > (got[page] ?? 0)),
      );
      if (Object.keys(news).length > 0) {
        for (const id of new Set([...document.records.keys(), ...next.records.keys()])) {
          const before = this.confirmed(id);
          const isDeletion = next.tombstones.has(id);
          if (!isSameJson(before, next.records.get(id))) past.note(news, { id, before, isDeletion });
        }
        for (const [id, before] of next.tombstones)
          if (!past.has(id)) past.note(news, { id, before, isDeletion: true });
      }
      document = next;
      batches = [];
      got = joinEdits(got, theirs);
      saved = Math.max(saved, savedThere);
      begun = { got: theirs, saved };
      placed = { ...theirs };
      missed.clear();
    },
    /** Puts own operations on top. They go out with the next `send`. */
    add(ops: readonly LiveEditOp[]): void {
      const frames = splitIntoFrames(ops);
      if (frames.flat().length < ops.length) hasUntold = true;
      for (const frame of frames) {
        const id = `${prefix}-${++count}`;
        const applied = applyEntityOperations(document, frame, id);
        batches.push({ id, ops: frame, applied, isSent: false, wasSent: false });
        noteChanged(applied.touched);
        // The others may have to see it a little differently.
        onTouched(applied.touched);
      }
    },
    send(send: (id: string, ops: readonly LiveEditOp[]) => void): void {
      for (const batch of batches) {
        if (batch.isSent) continue;
        batch.isSent = batch.wasSent = true;
        send(batch.id, batch.ops);
      }
    },
    /** The connection broke: nobody knows what arrived. */
    sendAgain(): void {
      for (const batch of batches) batch.isSent = false;
    },
    /**
     * What makes the same of own edits, for pages that know nothing of joining, as the room has made of them. `edits` have
     * their place there.
     */
    findJoined(edits: readonly LiveEditOp[]): LiveEditOp[] {
      const joined = new Map<string, Set<string>>();
      for (const op of edits) {
        if (op.k !== "put" || !op.b) continue;
        const now = this.confirmed(op.e)?.properties ?? {};
        const names = Object.keys(op.b).filter((name) => name in now && !isSameJson(now[name], op.s?.[name]));
        if (names.length > 0) joined.set(op.e, new Set([...(joined.get(op.e) ?? []), ...names]));
      }
      return Array.from(joined, ([e, names]) => {
        const { properties } = document.records.get(e) ?? { properties: {} };
        const s = Object.fromEntries(Object.entries(properties).filter(([name]) => names.has(name)));
        return { k: "put", e, s, b: nothingReplaced(s) };
      });
    },
    /** An own edit has its place among the others. Answers what it did; null for one that isn't known. */
    confirm(id: string): (AppliedOperations & { ops: readonly LiveEditOp[] }) | null {
      const at = batches.findIndex((batch) => batch.id === id);
      if (at < 0) return null;
      const [{ applied, ops }] = batches.splice(at, 1) as [Batch];
      noteArrived(id, applied);
      return { ...applied, ops };
    },
    /**
     * The same for all up to the newest one that had arrived before the connection broke. `theirs` has it by the prefix of
     * its id.
     */
    confirmArrived(theirs: ArrivedEdits): void {
      const last = theirs[prefix] ?? 0;
      batches = batches.filter(({ id, applied }) => {
        const hasArrived = Number(id.slice(prefix.length + 1)) <= last;
        if (hasArrived) noteArrived(id, applied);
        return !hasArrived;
      });
    },
    /** Takes in somebody else's edit. `note` hears what it made of each entity. Answers the layers that lost their group. */
    take(
      id: string,
      ops: readonly LiveEditOp[],
      note: (entity: string, before: SharedEntity | undefined, after: SharedEntity | undefined) => void,
    ): ReadonlySet<string> {
      const { touched, freed } = beneath(() => {
        const isFitting = !missed.has(id.split("-")[0]!);
        const fitting = isFitting ? ops : ops.map((op) => fitTexts(op, document));
        const applied = applyEntityOperations(document, fitting, id);
        noteChanged(applied.touched);
        noteArrived(id, applied);
        for (const [entity, before] of applied.before) note(entity, before, document.records.get(entity));
        return applied;
      });
      onTouched(touched);
      return freed;
    },
    /** An entity with all that others may have of it. */
    handedOver(id: string): SharedEntity | undefined {
      const next = batches.find(({ applied, wasSent }) => !wasSent && applied.before.has(id));
      return next ? next.applied.before.get(id) : document.records.get(id);
    },
    /** An entity as the room has it. */
    confirmed(id: string): SharedEntity | undefined {
      for (const { applied } of batches) if (applied.before.has(id)) return applied.before.get(id);
      return document.records.get(id);
    },
  };
}
