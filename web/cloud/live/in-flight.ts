import {
  LIVE_BATCH_CHARS_MAX,
  LIVE_OP_CHARS_MAX,
  LIVE_OPS_MAX,
  type LiveEditOp,
  NO_ENTITY,
} from "@contracts/live-room";
import {
  type AppliedOperations,
  type ArrivedEdits,
  applyEntityOperations,
  type Change,
  createJournalCheckpoint,
  describeChange,
  describeLetters,
  earlierText,
  findTextChange,
  hasArrived,
  isSameJson,
  type JournalCheckpoint,
  joinEdits,
  type NamedText,
  nameTextOf,
  noteDeletion,
  type RoomPast,
  readText,
  rewriteText,
  type SharedEntity,
  TEXT,
  takeAllBack,
  takeNames,
  textIn,
  writeTextChange,
} from "@document/store";
import { createPast, type Extent, isBehind } from "./past";

// The project as the room has it, with the person's own edits on top that are still on their way.
//
// The room puts all edits into one order. When somebody else's comes in between, the own ones are taken off, and put on
// again after it. So all end with the same, and nobody sees what they just did jump back.

/** An edit of the person's own. */
export interface OwnEdit {
  /** What it did. Until it has its place in the room that may change. */
  change: Change;
  isPlaced: boolean;
}

/** A step that the person took back, maybe before it had its place in the room. */
export interface TakenBack {
  /** Values that others have replaced since. */
  replaced: readonly LiveEditOp[];
  /** Whether the whole step has its place: only then is it known what it replaced. */
  isKnown(): boolean;
  read(): Change;
}

/** What goes to the room in one frame. */
interface Batch {
  own: OwnEdit;
  back?: TakenBack | undefined;
  id: string;
  ops: LiveEditOp[];
  applied: AppliedOperations;
  isSent: boolean;
  /** Others may have it, although the connection broke before the room confirmed it. */
  wasSent: boolean;
}

/** Every page that loads anew has ids of its own: those that edited longest ago are forgotten. */
const PAGES_KEPT = 200;
/** The same in an open page: each edit takes longer with all that somebody in the room tells of. */
const PAGES_KNOWN = 2000;
const ofNewestPages = (edits: ArrivedEdits, most: number): ArrivedEdits => {
  const all = Object.entries(edits);
  return all.length > most ? Object.fromEntries(all.slice(-most)) : edits;
};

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

/** The newest edit of each page among some. */
export function newestOf(edits: readonly string[]): ArrivedEdits {
  const newest: Record<string, number> = {};
  for (const edit of edits.slice(-PAGES_KNOWN)) {
    const [page, count] = edit.split("-") as [string, string];
    newest[page] = Math.max(Number(count), newest[page] ?? 0);
  }
  return newest;
}
/** Whether an operation only tells by which edits an entity became as it is. */
export const namesEdits = (op: LiveEditOp): op is Extract<LiveEditOp, { k: "put" }> & { w: string[] } =>
  op.k === "put" && op.w !== undefined && !op.s && !op.u && op.p === undefined;
/** All that a copy has by an edit: whoever came in may have brought those of others. */
export const arrivedBy = (id: string, ops: readonly LiveEditOp[]): ArrivedEdits =>
  newestOf([...ops.flatMap((op) => (op.k === "put" && op.e === NO_ENTITY && op.w) || []), id]);

/** So many texts keep the names of their letters on the device, and so many letters at most. */
const TEXTS_KEPT = 100;
const LETTERS_KEPT = 10_000;

/** The texts in which somebody wrote last, as the next page has to know them. */
function describeTexts({ records, texts }: JournalCheckpoint): NonNullable<RoomPast["texts"]> {
  let left = LETTERS_KEPT;
  return [...texts].slice(-TEXTS_KEPT).flatMap(([id, named]) => {
    const { text } = named;
    // The letters name their edits themselves.
    const w = Object.entries(named.seen).map((edit) => edit.join("-"));
    const isKept = text.length <= left && w.length <= PAGES_KNOWN;
    if (records.get(id)?.properties[TEXT] !== text || !isKept) return [];
    left -= text.length;
    return { id, text, l: writeTextChange(findTextChange(named, named)), w };
  });
}

/** What an earlier page sent without hearing whether it arrived. */
export interface SentStep {
  id: string;
  edit: string;
  before: SharedEntity | undefined;
  isDeletion: boolean;
}

const makePrefix = () => Math.random().toString(36).slice(2, 8).padEnd(6, "0");

export type InFlight = ReturnType<typeof createInFlight>;

/** `onTouched` hears of each entity that an edit or its removal may have changed. */
export function createInFlight(onTouched: (ids: Iterable<string>) => void) {
  let [prefix, count] = [makePrefix(), 0];
  let document = createJournalCheckpoint();
  /** Own edits that the room hasn't confirmed, in their order. */
  let batches: Batch[] = [];
  let newestSent: string | undefined;
  let hasBegun = false;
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
  /** Somebody tells of edits that this page never made: its next ones would count as these. */
  const renameFalselyNamed = (arrived: ArrivedEdits) => {
    if ((arrived[prefix] ?? 0) > count) [prefix, count] = [makePrefix(), 0];
  };
  const noteArrived = (id: string, { steps }: AppliedOperations, ops: readonly LiveEditOp[]) => {
    const [prefix, count] = id.split("-") as [string, string];
    for (const step of steps) past.note({ [prefix]: Number(count) }, step);
    for (const op of ops) if (namesEdits(op)) past.rename(op.e, prefix, newestOf(op.w));
    if (missed.has(prefix)) return;
    const { [prefix]: _, ...others } = got;
    const arrived = joinEdits({ ...others, [prefix]: Number(count) }, arrivedBy(id, ops));
    got = ofNewestPages(arrived, PAGES_KNOWN);
    placed[prefix] = Number(count);
    // Of all: this page may be the first that is forgotten here, and others still have what was said of it.
    renameFalselyNamed(arrived);
  };
  const noteChanged = (ids: Iterable<string>, ops: readonly LiveEditOp[]) => {
    // Whoever brings it may have done it long ago.
    const ago = new Map(ops.flatMap((op) => (op.k === "put" && op.t ? [[op.e, op.t] as const] : [])));
    for (const id of ids) changedAt.set(id, Date.now() - (ago.get(id) ?? 0));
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
      batch.own.change = describeChange(document.records, batch.applied.before);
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
      const found = past.before(theirs);
      if (!isBehind(theirs, begun)) return found;
      for (const id of document.records.keys()) if (!past.has(id)) found.set(id, undefined);
      return found;
    },
    /** Whether somebody else deleted an entity, and the person has done nothing with it since. */
    isDeletedByOthers: (id: string): boolean =>
      !document.records.has(id) &&
      !batches.some(({ applied }) => applied.touched.has(id)) &&
      past.isDeletedByOthers(id, prefix),
    noteSaved(version: number, at: number): void {
      saved = version;
      past.noteSaved(version, at);
    },
    /** The open project has all of the document. */
    noteShown(): void {
      shown = got;
      seenTexts.clear();
    },
    /** What the next page has to know when this one ends. */
    describePast: (): RoomPast => ({
      got: ofNewestPages(shown, PAGES_KEPT),
      steps: past.newest(),
      texts: describeTexts(document),
    }),
    /**
     * Goes on from there. The account had all of the copy in this version at that time, in milliseconds. Answers the layers
     * that have lost their group, and stand as nobody has put them yet.
     */
    recall(
      known: Partial<RoomPast> & { sentBefore: readonly SentStep[]; newestSent: string | undefined },
      version: number,
      savedAt: number,
    ): ReadonlySet<string> {
      got = shown = known.got ?? {};
      saved = Math.max(saved, version);
      begun = { got, saved };
      past.recall(known.steps ?? []);
      for (const { id, edit, before, isDeletion } of known.sentBefore) {
        const edits = newestOf([edit]);
        if (!past.newestEdits(id).includes(edit)) past.note(edits, { id, before, isDeletion });
        got = shown = joinEdits(got, edits);
      }
      // All that the earlier page made is here, whether that arrived or not.
      if (known.newestSent) got = shown = joinEdits(got, newestOf([known.newestSent]));
      for (const deletion of past.deletions()) {
        const isGone = ([id]: readonly [string, SharedEntity]) => !document.records.has(id);
        noteDeletion(document, new Map([...deletion].filter(isGone)));
      }
      past.noteSaved(version, savedAt);
      for (const { id, text, l, w } of known.texts ?? []) {
        const here = textIn(document, id);
        if (!here) continue;
        const kept = readText(text, l, w);
        document.texts.set(id, earlierText(kept, here.text));
        ownTexts.set(id, kept);
      }
      for (const [id, outside] of document.records) {
        const inside = past.lastBefore(id);
        const group = inside?.parentId ?? null;
        if (group !== null && !document.records.has(group) && document.tombstones.has(group))
          document.freed.set(id, { inside: inside!, outside });
      }
      return new Set(document.freed.keys());
    },
    /** All that everybody did, as far as it is known here. */
    get document(): JournalCheckpoint {
      return document;
    },
    /** Own operations of which the room hasn't told their place among the others. */
    get ops(): LiveEditOp[] {
      return batches.flatMap(({ ops }) => ops);
    },
    get newestSent(): string | undefined {
      return newestSent;
    },
    /** The edit by which others may have an entity as it is in the document. */
    sentFor(entity: string): string | undefined {
      const newest = batches.findLast(({ applied }) => applied.touched.has(entity));
      return !newest || newest.wasSent ? this.heardBy(entity) : undefined;
    },
    /** What tells others by which edits an entity became as it is. */
    describeEdits(id: string, { [TEXT]: text }: SharedEntity["properties"]): { l?: string; w?: string[] } {
      const { l, w = [] } = describeLetters(document, id, { [TEXT]: text });
      // Without names of letters it would stand for these.
      if (text !== undefined && l === undefined) return {};
      const all = [...w, ...past.newestEdits(id)];
      return { ...(l !== undefined && { l }), ...(all.length > 0 && { w: all }) };
    },
    /** An entity as the others have it if all arrived that was sent; null for not at all, undefined while nobody knows. */
    findHeard(id: string): SharedEntity | null | undefined {
      if (!hasBegun) return undefined;
      const unsent = batches.find(({ applied, wasSent }) => !wasSent && applied.before.has(id));
      return (unsent ? unsent.applied.before.get(id) : document.records.get(id)) ?? null;
    },
    /** The edit by which it became that, if it was a single one. */
    heardBy(id: string): string | undefined {
      const sent = batches.findLast(({ applied, wasSent }) => wasSent && applied.touched.has(id));
      const [edit, ...others] = sent ? [sent.id] : past.newestEdits(id);
      // It would stand for all that this person did before, too.
      const isWhole = others.length === 0 && !missed.has(edit?.split("-")[0] ?? "");
      return isWhole ? edit : undefined;
    },
    /** When an entity became as it is here, in milliseconds. */
    lastChange: (id: string): number | undefined => changedAt.get(id) ?? past.changedAt(id),
    /** An entity that is deleted here as others may still have it. `isHeard` says that they hear all that the room confirms. */
    findLost(id: string, isHeard: boolean): SharedEntity | undefined {
      const isOnItsWay = batches.some(({ applied }) => applied.touched.has(id));
      if (isHeard && !isOnItsWay && !document.records.has(id)) return undefined;
      // It was made and deleted without anybody's hearing of it.
      const first = batches.find(({ applied }) => applied.before.has(id));
      if (first && !first.wasSent && !first.applied.before.get(id)) return undefined;
      return this.findHeard(id) ?? document.records.get(id) ?? document.tombstones.get(id);
    },
    /** The entities that the person changed and of which the room hasn't confirmed that, though it may have heard of it. */
    get unconfirmed(): Set<string> {
      return new Set(batches.flatMap(({ applied, wasSent }) => (wasSent ? [...applied.touched] : [])));
    },
    /** Those of them that it deletes and makes again. */
    get madeAnew(): string[] {
      const isMade = (id: string) =>
        batches.some(({ applied }) => applied.before.has(id) && !applied.before.get(id));
      return [...this.unconfirmed].filter(
        (id) => document.records.has(id) && this.confirmed(id) && isMade(id),
      );
    },
    get hasEntities(): boolean {
      return batches.some(({ applied }) => applied.touched.size > 0);
    },
    /** Whether something was too large to travel: the others don't have it. */
    get hasUntold(): boolean {
      return hasUntold;
    },
    /** Goes on with another document, in which nothing is on its way. */
    begin(
      next: JournalCheckpoint,
      { got: theirs, saved: savedThere = 0 }: Extent = { got: {} },
      editsOf: ReadonlyMap<string, ArrivedEdits> = new Map(),
    ): void {
      const isNews = ([page, count]: [string, number]) => count > (got[page] ?? 0);
      const news = Object.fromEntries(Object.entries(theirs).filter(isNews));
      const newsOf = (id: string) => {
        // Texts also name what stood there before anybody wrote in them.
        const edits = Object.entries(editsOf.get(id) ?? {}).filter(([page]) => page in theirs);
        return edits.some(isNews) ? Object.fromEntries(edits) : news;
      };
      if (Object.keys(news).length > 0) {
        for (const id of new Set([...document.records.keys(), ...next.records.keys()])) {
          const before = this.confirmed(id);
          const isDeletion = next.tombstones.has(id);
          if (!isSameJson(before, next.records.get(id))) past.note(newsOf(id), { id, before, isDeletion });
        }
        for (const [id, before] of next.tombstones)
          if (!past.has(id)) past.note(newsOf(id), { id, before, isDeletion: true });
      }
      for (const [id, { properties }] of document.records)
        if (TEXT in properties && next.records.get(id)?.properties[TEXT] !== properties[TEXT]) keepSeen(id);
      for (const [id, was] of document.freed)
        if (isSameJson(next.records.get(id), was.outside)) next.freed.set(id, was);
      document = next;
      hasBegun = true;
      for (const { own } of batches) own.isPlaced = true;
      batches = [];
      got = joinEdits(got, theirs);
      saved = Math.max(saved, savedThere);
      begun = { got: theirs, saved };
      placed = { ...theirs };
      missed.clear();
      renameFalselyNamed(theirs);
    },
    /**
     * Tells everybody that the room gets with this all that it lacked of the copy, and whose work it was in which the
     * person had no part, by the `ids` of entities.
     */
    nameBrought(theirs: Extent, ids: readonly string[]): LiveEditOp[] {
      const isNews = ([page, count]: [string, number]) => count > (theirs.got[page] ?? 0);
      const tell = (e: string, edits: ArrivedEdits): LiveEditOp[] => {
        const w = Object.entries(edits).map((edit) => edit.join("-"));
        return w.length > 0 ? [{ k: "put", e, w }] : [];
      };
      const named = ids.flatMap((id) => tell(id, past.lackedBy(theirs, id)));
      // What this page has sent is past for it, also where that never arrived.
      const all = newestSent ? joinEdits(got, newestOf([newestSent])) : got;
      return [...named, ...tell(NO_ENTITY, Object.fromEntries(Object.entries(all).filter(isNews)))];
    },
    /** The person has written in a text that isn't taken in yet. */
    noteWriting(id: string, text: string): void {
      const before = ownTexts.get(id) ?? seenTexts.get(id) ?? textIn(document, id);
      if (before) ownTexts.set(id, rewriteText(before, text, `${prefix}-${count + 1}`));
    },
    /** Puts own operations on top. They go out with the next `send`. */
    add(ops: readonly LiveEditOp[], back?: TakenBack, again?: OwnEdit): OwnEdit[] {
      const made: OwnEdit[] = [];
      const frames = splitIntoFrames(ops);
      if (frames.flat().length < ops.length) hasUntold = true;
      for (const frame of frames) {
        const id = `${prefix}-${++count}`;
        const named = frame.map((op) => nameLetters(op, id));
        const applied = applyEntityOperations(document, named, id);
        const change = describeChange(document.records, applied.before);
        // The step that made it goes on with it.
        const own = again && made.length === 0 ? again : { change, isPlaced: false };
        Object.assign(own, { change, isPlaced: false });
        made.push(own);
        batches.push({
          id,
          own,
          back: back?.isKnown() ? undefined : back,
          ops: named,
          applied,
          isSent: false,
          wasSent: false,
        });
        noteChanged(applied.touched, named);
        // The others may have to see it a little differently.
        onTouched(applied.touched);
      }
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
        batch.isSent = batch.wasSent = true;
        newestSent = batch.id;
        send(batch.id, batch.ops);
      }
    },
    /** What the person did that has no place in the room yet, edit by edit. */
    get late(): { ops: readonly LiveEditOp[]; own: OwnEdit }[] {
      return batches.map(({ ops, own }) => ({ ops, own }));
    },
    /** Whether something has to be sent as soon as what comes before it has its place. */
    get isWaiting(): boolean {
      return batches.some(({ back }) => back !== undefined);
    },
    /** The connection broke: nobody knows what arrived. */
    sendAgain(): void {
      for (const batch of batches) batch.isSent = false;
    },
    /** An own edit has its place among the others. Answers what it did; null for one that isn't known. */
    confirm(id: string): (AppliedOperations & { ops: readonly LiveEditOp[] }) | null {
      const at = batches.findIndex((batch) => batch.id === id);
      if (at < 0) return null;
      const [{ applied, ops, own }] = batches.splice(at, 1) as [Batch];
      own.isPlaced = true;
      noteArrived(id, applied, ops);
      // The person has made it there.
      shown = joinEdits(shown, newestOf([id]));
      return { ...applied, ops };
    },
    /**
     * The same for all up to the newest one that had arrived before the connection broke. `theirs` has it by the prefix of
     * its id.
     */
    confirmArrived(theirs: ArrivedEdits): void {
      batches = batches.filter(({ id, applied, ops, own, wasSent }) => {
        const isThere = wasSent && hasArrived(id, theirs);
        own.isPlaced = isThere;
        if (isThere) noteArrived(id, applied, ops);
        return !isThere;
      });
    },
    /** Takes in somebody else's edit. `note` hears what it made of each entity. Answers the layers that lost their group. */
    take(
      id: string,
      ops: readonly LiveEditOp[],
      note: (entity: string, before: SharedEntity | undefined, after: SharedEntity | undefined) => void,
    ): ReadonlySet<string> {
      for (const op of ops) if (op.k === "put" && op.s && TEXT in op.s) keepSeen(op.e);
      const { touched, freed } = beneath(() => {
        const applied = applyEntityOperations(document, ops, id);
        noteChanged(applied.touched, ops);
        noteArrived(id, applied, ops);
        for (const [entity, before] of applied.before) note(entity, before, document.records.get(entity));
        return applied;
      });
      onTouched(touched);
      return freed;
    },
    /** The text of an entity with all that others may have of it. */
    handedOver(id: string): NamedText | undefined {
      const next = batches.find(({ applied, wasSent }) => !wasSent && applied.textsBefore.has(id));
      if (!next) return textIn(document, id);
      return nameTextOf(next.applied.before.get(id), next.applied.textsBefore.get(id));
    },
    /** An entity as the room has it. */
    confirmed(id: string): SharedEntity | undefined {
      for (const { applied } of batches) if (applied.before.has(id)) return applied.before.get(id);
      return document.records.get(id);
    },
  };
}
