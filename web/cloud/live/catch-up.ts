import type { LiveAssetValue, LiveEditOp, SyncPart } from "@contracts/live-room";
import {
  type ArrivedEdits,
  applyEntityOperations,
  bringUpToDate,
  CANVAS_COLOUR,
  createJournalCheckpoint,
  describeLetters,
  describeText,
  findTextChange,
  hasArrived,
  isSameJson,
  type JournalCheckpoint,
  joinEdits,
  joinText,
  type NamedText,
  noteDeletion,
  type ProjectStore,
  readText,
  type SharedEntity,
  setRecord,
  TEXT,
  textIn,
  validateEntityRecordMap,
  WITHIN_PARENT,
  writeTextChange,
} from "@document/store";
import { retold } from "@document/store/shared";
import type { EditorWorld } from "@document/world/core";
import { type MergeNews, nameLayer } from "../merge";
import type { CanvasColour } from "./canvas-colour";
import { describeDeletions, findNewDeletions, isUntouched, listDeletions, tellDeletions } from "./deletions";
import { arrivedBy, type InFlight, isTooLarge, namesEdits, newestOf, splitIntoFrames } from "./in-flight";
import { mergeWithRoom } from "./join";
import type { OwnUndo } from "./own-undo";
import { type LateEdit, replay } from "./replay";
import type { createSharedFiles } from "./shared-files";
import type { WorldBridge } from "./world-bridge";

// Coming into a room where others are: the copy asks one of them for the project as it is there, and brings together
// with it what the person made without the others.

const ANSWER_MS = 4000;
const ASKS_MAX = 3;

interface Question {
  /** Whoever answers. */
  from: string | null;
  asked: string[];
  parts: SyncPart[];
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Asks the room for its copy until somebody has given all of it. */
export class CatchUp {
  #question: Question | null = null;

  constructor(
    private readonly on: {
      ask(skip: readonly string[]): void;
      /** Takes over the room's copy, unless `isCurrent` has become false meanwhile. */
      adopt(parts: readonly SyncPart[], isCurrent: () => boolean): Promise<void>;
      /** The copy is the room's, or goes on without it when `ok` is false. */
      finish(ok: boolean): void;
    },
  ) {}

  get isRunning(): boolean {
    return this.#question !== null;
  }

  begin(): void {
    if (this.#question) clearTimeout(this.#question.timer);
    this.#question = { from: null, asked: [], parts: [], timer: undefined };
    this.#ask();
  }

  cancel(): void {
    clearTimeout(this.#question?.timer);
    this.#question = null;
  }

  #finish(ok: boolean) {
    this.cancel();
    this.on.finish(ok);
  }

  #ask() {
    const question = this.#question!;
    question.from = null;
    question.parts = [];
    this.on.ask(question.asked);
    this.#waitForAnswer(question);
  }

  #waitForAnswer(question: Question) {
    clearTimeout(question.timer);
    question.timer = setTimeout(() => this.#missAnswer(), ANSWER_MS);
  }

  #missAnswer() {
    const question = this.#question;
    if (!question) return;
    if (question.from === null || question.asked.length >= ASKS_MAX) {
      console.warn("[velk/live-edits] no answer from the room; carrying on with this copy");
      this.#finish(false);
    } else this.#ask();
  }

  /** Somebody is going to answer. */
  expectFrom(sid: string): void {
    const question = this.#question;
    if (!question) return;
    question.from = sid;
    question.asked.push(sid);
    question.parts = [];
    this.#waitForAnswer(question);
  }

  peerLeft(sid: string): void {
    const question = this.#question;
    if (!question) return;
    question.asked = question.asked.filter((asked) => asked !== sid);
    if (question.from === sid) this.#missAnswer();
  }

  /** Nobody has a copy but those who were asked already. */
  nobodyHasMore(): void {
    if (this.#question) this.#finish(this.#question.asked.length === 0);
  }

  receive({ sid, ...part }: SyncPart & { sid: string }): void {
    const question = this.#question;
    if (!question || question.from !== sid) return;
    question.parts.push(part);
    if (!part.last) return void this.#waitForAnswer(question);
    clearTimeout(question.timer);
    void this.#adopt(question);
  }

  async #adopt(question: Question) {
    const isCurrent = () => this.#question === question;
    try {
      await this.on.adopt(question.parts, isCurrent);
      if (isCurrent()) this.#finish(true);
    } catch (error) {
      console.error("[velk/live-edits] could not apply the project from the room", error);
      if (isCurrent()) this.#finish(false);
    }
  }
}

/** An edit as the room gives it to everybody. */
export interface ReceivedEdit {
  sid: string;
  id: string;
  ops: readonly LiveEditOp[];
  seq: number;
  /** When it came, in milliseconds. */
  at: number;
}

interface Around {
  readonly inFlight: InFlight;
  readonly bridge: WorldBridge;
  readonly colour: CanvasColour;
  readonly undo: OwnUndo;
  readonly files: ReturnType<typeof createSharedFiles>;
  /** Whether it is known what others had of the project before. */
  readonly hasBase: boolean;
  /** Since when it isn't known what they do, in milliseconds. */
  readonly awaySince: number;
  /** What has come from the room since its copy was made. */
  readonly early: readonly ReceivedEdit[];
  /** Whether the person may change the project. */
  readonly mayEdit: boolean;
  /** Takes in what the person has done until now. */
  takeIn(): void;
  onMerged(news: MergeNews): void;
}

function readRoomCopy(parts: readonly SyncPart[], { bridge, early }: Around) {
  const room = createJournalCheckpoint();
  const files = new Map<string, LiveAssetValue>();
  const changedAt = new Map<string, number>();
  const editsOf = new Map<string, ArrivedEdits>();
  let { got = {} } = parts.at(-1) ?? {};
  let background: number | undefined;
  const readShared = (op: LiveEditOp) => {
    if (op.k === "bg") background = op.v;
    else if (op.k === "asset") {
      if (op.v) files.set(op.a, op.v);
      else files.delete(op.a);
    }
  };
  let gone = new Map<string, SharedEntity>();
  for (const op of parts.flatMap(({ ops }) => ops)) {
    if (op.k !== "del" && gone.size > 0) {
      noteDeletion(room, gone);
      gone = new Map();
    }
    if (op.k === "bg" || op.k === "asset") readShared(op);
    else if (op.k === "del") {
      const entity = room.records.get(op.e);
      setRecord(room, op.e, undefined);
      if (entity) gone.set(op.e, entity);
    } else if (bridge.canHold(op)) {
      // One that is too large to travel stays as it is here.
      const properties = op.n ? (op.s ?? {}) : (bridge.entities.read(op.e)?.properties ?? {});
      setRecord(room, op.e, { parentId: op.p ?? null, properties });
      const text = properties[TEXT];
      if (typeof text === "string" && op.w) room.texts.set(op.e, readText(text, op.l, op.w));
      if (op.w) editsOf.set(op.e, newestOf(op.w));
      if (op.t !== undefined) changedAt.set(op.e, Date.now() - op.t);
    }
  }
  noteDeletion(room, gone);
  // What lies in something that was left out; parents come first.
  for (const [id, { parentId }] of room.records) {
    if (parentId !== null && !room.records.has(parentId)) setRecord(room, id, undefined);
  }
  validateEntityRecordMap(room.records);
  // What has come since belongs to it: this copy would bring back what somebody has deleted in the meantime.
  for (const { id, ops, at } of early) {
    if (hasArrived(id, got)) continue;
    for (const op of ops) readShared(op);
    const { touched } = applyEntityOperations(
      room,
      ops.filter((op) => bridge.canHold(op)),
      id,
    );
    for (const one of touched) {
      changedAt.set(one, at);
      editsOf.set(one, newestOf([id]));
    }
    for (const op of ops) if (namesEdits(op)) editsOf.set(op.e, newestOf(op.w));
    got = joinEdits(got, arrivedBy(id, ops));
  }
  return { room, files, background, changedAt, editsOf, got };
}

/** A text as the room has it, with all that others may have, and as the person made it. */
interface TextVersions {
  room: NamedText;
  known: NamedText;
  own: NamedText;
  /** Whether the room's was changed last. */
  isNewerInRoom: boolean;
}

/**
 * Brings a text of the room to what the person made of it. Letters that others may have, too, and that the room lacks go
 * ahead of the person's own ones: several who come back may each bring them.
 */
function bringText(e: string, { room, known, own, isNewerInRoom }: TextVersions): LiveEditOp[] {
  const back = bringUpToDate(room, known);
  const joined = joinText(back, findTextChange(known, own), isNewerInRoom ? "here" : "there");
  const change = (before: NamedText, after: NamedText, replaced: unknown): LiveEditOp[] => {
    if (before.text === after.text) return [];
    const l = writeTextChange(findTextChange(before, after));
    return [{ k: "put", e, s: { [TEXT]: after.text }, b: { [TEXT]: replaced }, l }];
  };
  const w = describeText(back).w.filter((edit) => !hasArrived(edit, room.seen));
  return [
    ...change(room, back, retold(room.text)).map((op) => (w.length > 0 ? { ...op, w } : op)),
    ...change(back, joined, back.text),
  ];
}

/** The same operation without what it does to the text; none where nothing is left. */
function leaveText(op: Extract<LiveEditOp, { k: "put" }>): LiveEditOp[] {
  const { [TEXT]: _, ...s } = op.s ?? {};
  const { [TEXT]: __, ...b } = op.b ?? {};
  return Object.keys(s).length > 0 || op.u || op.p !== undefined ? [{ ...op, s, b }] : [];
}

/** What both copies surely had of an entity before: what they still agree on. It stands where the room has it. */
function findCommon({ parentId, properties }: SharedEntity, room: SharedEntity): SharedEntity {
  const isMoved = parentId !== room.parentId;
  const isShared = ([name, value]: [string, unknown]) =>
    isSameJson(value, room.properties[name]) || (isMoved && WITHIN_PARENT.includes(name));
  return { parentId, properties: Object.fromEntries(Object.entries(properties).filter(isShared)) };
}

/** What this copy and the room's both had before they parted. `confirmed` is this one without what is on its way. */
function findBase(
  room: JournalCheckpoint,
  confirmed: ReadonlyMap<string, SharedEntity>,
  forgotten: ReadonlyMap<string, SharedEntity | undefined>,
  { inFlight }: Around,
): JournalCheckpoint {
  const base = createJournalCheckpoint(confirmed);
  for (const [id, entity] of forgotten) setRecord(base, id, entity);
  for (const [id, there] of room.records) {
    const here = confirmed.get(id) ?? inFlight.document.records.get(id);
    if (here && !base.records.has(id)) setRecord(base, id, findCommon(here, there));
  }
  return base;
}

/**
 * Brings the room's copy and what the person made without it together. Whether that was done: nothing is when `isCurrent`
 * becomes false on the way.
 */
export async function adoptRoomCopy(
  world: EditorWorld,
  parts: readonly SyncPart[],
  around: Around,
  isCurrent: () => boolean,
): Promise<boolean> {
  const { inFlight, bridge, undo, hasBase } = around;
  const listed = await (world.store as ProjectStore).queue.journal.read().catch(() => null);
  if (!isCurrent()) return false;
  const touched = [...(listed?.keys() ?? [])].filter((key) => key.includes("/") && key !== CANVAS_COLOUR);
  const { room, files, background, changedAt, editsOf, got } = readRoomCopy(parts, around);
  const { saved = 0 } = parts.at(-1) ?? {};
  const theirs = { got, saved };
  inFlight.confirmArrived(theirs.got);
  if (background !== undefined && !around.colour.isOnItsWay(inFlight.ops)) around.colour.show(background);
  around.takeIn();
  const own = inFlight.document;
  const { records: shown } = own;
  const confirmed = inFlight.beneath(() => new Map(shown));
  const isOthersWork = (id: string) => {
    const [now, before] = [shown.get(id), confirmed.get(id)];
    return now === before || (now !== undefined && before !== undefined && isUntouched(before, now));
  };
  const changedHereAt = (id: string) =>
    (isOthersWork(id) ? inFlight.lastChange(id) : bridge.editedAt(id)) ?? Date.now();
  const isNewerInRoom = (id: string) => (changedAt.get(id) ?? 0) > changedHereAt(id);
  const forgotten = inFlight.findForgotten(theirs);
  const base = hasBase ? findBase(room, confirmed, forgotten, around) : createJournalCheckpoint();
  let ops: LiveEditOp[] = [];
  let late: readonly LateEdit[] = [];
  const bringTexts = () => {
    const texts = new Map<string, TextVersions>();
    for (const id of shown.keys()) {
      const [inRoom, known, mine] = [textIn(room, id), inFlight.handedOver(id), textIn(own, id)];
      if (inRoom && known && mine?.root === inRoom.root)
        texts.set(id, { room: inRoom, known, own: mine, isNewerInRoom: isNewerInRoom(id) });
    }
    return texts;
  };
  const o = Math.max(0, Date.now() - around.awaySince);
  const ageOf = (id: string) => Date.now() - Math.max(changedAt.get(id) ?? 0, changedHereAt(id));
  if (hasBase && around.mayEdit && forgotten.size === 0) {
    // The room has all that this copy had: what was done here since goes on top, as it was done.
    const texts = bringTexts();
    const found = replay(inFlight.late, { before: confirmed, own, room, isNewerInRoom });
    const isOverruling = (id: string) => found.contested.includes(id) && !isNewerInRoom(id);
    late = found.edits.map((edit) => ({
      ...edit,
      ops: edit.ops.flatMap((op) => {
        if (op.k !== "put") return op;
        const t = Math.max(1, ageOf(op.e));
        const told = { ...op, t, ...(isOverruling(op.e) && { o }) };
        return texts.has(op.e) && !op.n ? leaveText(told) : told;
      }),
    }));
    ops = [...texts].flatMap(([id, versions]) => bringText(id, versions));
    const nameOf = (id: string) => nameLayer((room.records.get(id) ?? own.records.get(id))?.properties ?? {});
    const [returned, overruled] = [found.returned, found.contested].map((ids) => [
      ...new Set(ids.map(nameOf)),
    ]);
    around.onMerged({ returned: returned!, overruled: overruled! });
  } else if (inFlight.hasEntities || !hasBase || forgotten.size > 0) {
    const texts = bringTexts();
    const merged = await mergeWithRoom(world.projectId, { base, own, room, hasBase, isNewerInRoom });
    if (!isCurrent()) return false;
    const isOverruling = (id: string) => merged.overruled.includes(id) && !isNewerInRoom(id);
    const tell = (op: LiveEditOp): LiveEditOp => {
      if (op.k !== "put") return op;
      const t = ageOf(op.e);
      return { ...op, ...(t > 0 && { t }), ...(isOverruling(op.e) && { o }) };
    };
    const ofTexts = [...texts].flatMap(([id, versions]) => bringText(id, versions));
    const ofMerge = merged.ops.flatMap((op) => {
      if (op.k !== "put") return op;
      if (op.n) return { ...op, ...describeLetters(own, op.e, op.s ?? {}) };
      return texts.has(op.e) ? leaveText(op) : op;
    });
    ops = [...ofTexts, ...ofMerge].map(tell);
    around.onMerged(merged.news);
  }
  // What the person did meanwhile comes last.
  const ownSince = bridge.findChanges();
  const ofCanvas = inFlight.ops.filter(({ k }) => k === "bg");
  for (const id of new Set([...base.records.keys(), ...room.records.keys()])) {
    const [before, after] = [base.records.get(id), room.records.get(id)];
    if (hasBase && !isSameJson(before, after)) undo.noteOthers(id, before, after);
  }
  const deletions = around.mayEdit ? findNewDeletions(own, room) : [];
  inFlight.begin(room, theirs, editsOf);
  for (const [id, at] of changedAt) inFlight.changedAt.set(id, at);
  for (const told of tellDeletions(deletions)) inFlight.add(told);
  const deleted = deletions.flatMap((deletion) => [...deletion.keys()]);
  const brought = new Set([...ops.flatMap((op) => ("e" in op ? op.e : [])), ...deleted]);
  const isWhole = around.mayEdit && !inFlight.hasUntold && !ops.some(isTooLarge);
  // Together, since the connection may break at any moment.
  const names = isWhole ? inFlight.nameBrought(theirs, [...brought].filter(isOthersWork)) : [];
  for (const edit of late) inFlight.add(edit.ops, undefined, edit.own);
  inFlight.add([...ofCanvas, ...ops, ...names]);
  inFlight.add(ownSince);
  const isOther = (id: string) => !isSameJson(shown.get(id), room.records.get(id));
  bridge.await([...new Set([...shown.keys(), ...room.records.keys()])].filter(isOther));
  around.files.enter({ values: files, touched, hasBase });
  return true;
}

/** A project as the room has it, in operations that make it anew. */
export function describeCopy(
  { document, changedAt, describeEdits }: InFlight,
  colour: number,
  files: ReadonlyMap<string, LiveAssetValue> | null,
): LiveEditOp[][] {
  const { records, children } = document;
  const ops: LiveEditOp[] = [{ k: "bg", v: colour }];
  for (const [a, v] of files ?? []) ops.push({ k: "asset", a, v });
  ops.push(...describeDeletions(listDeletions(document), describeEdits));
  const visit = (parent: string | null) => {
    for (const id of children.get(parent) ?? []) {
      const { parentId, properties } = records.get(id)!;
      const at = changedAt.get(id);
      const t = at === undefined ? {} : { t: Math.max(0, Date.now() - at) };
      const whole: LiveEditOp = {
        k: "put",
        e: id,
        p: parentId,
        n: 1,
        s: properties,
        ...t,
        ...describeEdits(id, properties),
      };
      ops.push(isTooLarge(whole) ? { k: "put", e: id, p: parentId } : whole);
      visit(id);
    }
  };
  visit(null);
  return splitIntoFrames(ops);
}
