import {
  LIVE_BATCH_CHARS_MAX,
  LIVE_OP_CHARS_MAX,
  LIVE_OPS_MAX,
  type LiveAssetValue,
  type LiveEditOp,
  type SyncPart,
} from "@contracts/live-room";
import {
  type AppliedOperations,
  applyEntityOperations,
  CANVAS_COLOUR,
  checkRowFields,
  createJournalCheckpoint,
  groundHere,
  isSameJson,
  type JournalCheckpoint,
  localEntityRow,
  type ProjectStore,
  type SharedEntity,
  setRecord,
  shareEntityRow,
  travellingGround,
  validateEntityRecordMap,
} from "@engine/store";
import {
  activateScene,
  EditorTool,
  type EditorWorld,
  HISTORY_LIMIT,
  type HistoryGroup,
  hasComponent,
  isDurableEntityId,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  saveWorldState,
  stackingOrderOf,
} from "@engine/world/core";
import { type EntityRow, serializeEntityRow, takeOverRows } from "@engine/world/rows";
import type { LiveEdits, LiveEditsHost } from "./engine-host";
import { mergeWithRoom, orderedChanges } from "./join";
import { createOthersEdits } from "./others-edits";
import { createSharedFiles } from "./shared-files";

// How a project stays the same for all who have it open.
//
// The room puts all edits into one order. Everybody keeps the document as that order makes it (`#shared`), with their own
// edits that are still on their way on top: when somebody else's comes in between, the own ones are taken off, and put
// on again after it. So all end with the same, and nobody sees what they just did jump back.
//
// The world follows the document, and the document the world: what the person changes is found by comparing what was
// touched, and what others change is applied without a step to undo.

const FLUSH_MS = 50;
/** What others do is shown together, at most once a frame. */
const SHOW_MS = 16;
/** In a large project that takes a while: so many times as long belongs to the person's own work. */
const REST = 3;
const SWEEP_MS = 4000;
const ANSWER_MS = 4000;
const ASKS_MAX = 3;
const ASK_AGAIN_MS = 10_000;
/** Entities that are compared without giving the page a turn. */
const SWEPT_AT_ONCE = 300;
/** So many deleted layers somebody may still put something into who hasn't heard of it. */
const TOMBSTONES_SENT = 200;

/** These follow from no device's own fonts or files: a difference is a change. */
const ANYWHERE_THE_SAME = new Set(["AdjustTargets", "ItemIndex"]);

type Timer = "flush" | "show" | "sweep" | "ask";

interface Batch {
  id: string;
  ops: LiveEditOp[];
  applied: AppliedOperations;
  isSent: boolean;
}

interface Sync {
  /** Whoever answers. */
  from: string | null;
  asked: string[];
  parts: SyncPart[];
  timer: ReturnType<typeof setTimeout> | undefined;
}

interface ReceivedEdit {
  sid: string;
  id: string;
  ops: readonly LiveEditOp[];
  seq: number;
}

/** Drawing reads these without another look. */
const isOutline = ({ paths }: { paths?: unknown }) =>
  Array.isArray(paths) && paths.every((path) => typeof path?.d === "string");

const isLayer = ({ properties: has }: SharedEntity) =>
  "Geometry" in has || "Group" in has || "AdjustmentLayer" in has;

/** What a layer is nothing without: its paints and keyframes, or the picture that a template is drawn on. */
const isPart = (entity: SharedEntity) =>
  !isLayer(entity) || ("MountPath" in entity.properties && !("MountScript" in entity.properties));

const sizeOf = (op: LiveEditOp) => JSON.stringify(op).length;

/** Operations as the room takes them, in their order. */
function splitIntoBatches(ops: readonly LiveEditOp[]): LiveEditOp[][] {
  const batches: LiveEditOp[][] = [];
  let size = Number.POSITIVE_INFINITY;
  for (const op of ops) {
    const length = sizeOf(op);
    if (length > LIVE_OP_CHARS_MAX) {
      console.warn("[velk/live-edits] a change too large to send live; it travels with the next save", op.k);
      continue;
    }
    const last = batches.at(-1);
    if (last && size + length <= LIVE_BATCH_CHARS_MAX && last.length < LIVE_OPS_MAX) last.push(op);
    else {
      batches.push([op]);
      size = 0;
    }
    size += length;
  }
  return batches;
}

/** Sends what the person changes in an open project to the others in its room, and brings in what those change. */
export class LiveEditsEngine implements LiveEdits {
  #shared: JournalCheckpoint = createJournalCheckpoint();
  /** Own edits that the room hasn't confirmed, in their order. */
  #inFlight: Batch[] = [];
  /** Edits that came before the copy was ready for them. */
  #waiting: ReceivedEdit[] = [];
  #seq = 0;
  #sid = "";
  #room = 0;
  /** All edits up to this number are in the world, as far as it can have them. */
  #shownUpTo = 0;
  /** Whether somebody else has, or has had, the same copy. */
  #isShared = false;
  /** Whether this copy goes on without the room's. */
  #isApart = false;
  /** The world lacks something that others have. */
  #hasGaps = false;
  readonly #prefix = Math.random().toString(36).slice(2, 8).padEnd(6, "0");
  #count = 0;

  /** Entities of the world by their durable ids, and the other way round, as they were when last looked at. */
  readonly #eids = new Map<string, number>();
  readonly #ids = new Map<number, string>();
  /** Entities that the person changed, and ids that have to be compared. */
  readonly #dirty = new Set<number>();
  readonly #unsure = new Set<string>();
  /** What others changed and the world doesn't show yet. */
  readonly #unseen = new Set<string>();
  /** What the world has of that instead: the person changes this, and not what they don't see yet. */
  readonly #seen = new Map<string, SharedEntity | null>();
  #lastCostMs = 0;
  /** Where the world makes something else of a value than was meant, such as the size of a text in another font. */
  readonly #own = new Map<string, Map<string, { here: unknown; meant: unknown }>>();

  /** What could not be shown, with what the world has of it instead. */
  readonly #unshown = new Map<string, SharedEntity | null>();

  readonly #others = createOthersEdits();
  /** How many edits of others had come when each step was made. */
  readonly #madeAt = new WeakMap<HistoryGroup, number>();
  /** The same for the step that is being made. */
  #begunAt: number | null = null;
  /** The same for when each step was last undone. */
  readonly #undoneAt = new WeakMap<HistoryGroup, number>();

  #background: number;
  #isBackgroundDirty = false;
  readonly #files: ReturnType<typeof createSharedFiles>;

  /** Null once the copy is in step with the room. */
  #sync: Sync | null = null;
  #isReady = false;
  /** Whether it is known what others have. */
  #hasBase = false;
  #isApplying = false;
  #isStopped = false;
  #timers = new Map<Timer, ReturnType<typeof setTimeout>>();
  hasUntold = false;
  readonly #restore: () => void;
  readonly #starting: Promise<void>;

  constructor(
    private readonly world: EditorWorld,
    private readonly host: LiveEditsHost,
  ) {
    this.#background = travellingGround(world.background);
    this.#files = createSharedFiles(host.assets);
    this.#restore = this.#listen();
    this.#starting = this.#start();
  }

  get #store(): ProjectStore {
    return this.world.store as ProjectStore;
  }

  /** Hears of every change that is going to be stored. */
  #listen(): () => void {
    const { queue, worldState } = this.#store;
    const { scheduleWrite, scheduleDelete, scheduleMedia } = queue;
    const { schedule } = worldState;
    const note = (eid: number) => {
      if (this.#isApplying) {
        const id = this.world.durableIds.get(eid);
        if (id) this.#bind(id, eid);
        return;
      }
      this.#dirty.add(eid);
      this.#later("flush", FLUSH_MS, () => this.flush());
      this.#sweepLater();
    };
    queue.scheduleWrite = (world, eid) => {
      scheduleWrite.call(queue, world, eid);
      note(eid);
    };
    queue.scheduleDelete = (world, eid) => {
      scheduleDelete.call(queue, world, eid);
      note(eid);
    };
    worldState.schedule = (world) => {
      schedule.call(worldState, world);
      if (this.#isApplying || travellingGround(world.background) === this.#background) return;
      this.#isBackgroundDirty = true;
      this.#later("flush", FLUSH_MS, () => this.flush());
    };
    queue.journal.askRoom = (id) => {
      if (!this.#isReady || this.#sync || this.host.isAlone()) return undefined;
      if (id === CANVAS_COLOUR && this.#isColourOnItsWay) return undefined;
      const entity = this.#confirmed(id);
      return entity ? this.#asReadHere(id, entity) : null;
    };
    queue.journal.findPlace = () => {
      if (this.#isApart) return null;
      if (!this.#isShared || !this.#isReady || this.#sync) return undefined;
      const shown = this.#unseen.size === 0 ? this.#seq : this.#shownUpTo;
      return { room: this.#room, all: this.#hasGaps ? 0 : shown, last: this.#seq };
    };
    const { history } = this.world;
    let undoCount = 0;
    const stopBefore = history.velkOnReplaying(() => {
      ({ undoCount } = history);
      this.#noteSteps();
      if (this.#isReady && !this.#sync) this.#takeIn();
    });
    const stopAfter = history.velkOnReplayed(() => {
      const isUndo = history.undoCount < undoCount;
      const [step] = isUndo ? history.velkRedoTop(1) : history.velkUndoTop(1);
      const since = (step && (isUndo ? this.#madeAt : this.#undoneAt).get(step)) ?? 0;
      if (step && isUndo) this.#undoneAt.set(step, this.#others.moment);
      if (this.#isReady && !this.#sync) this.#bringBackOthers(since);
    });
    return () => {
      stopBefore();
      stopAfter();
      Object.assign(queue, { scheduleWrite, scheduleDelete, scheduleMedia });
      worldState.schedule = schedule;
      queue.journal.askRoom = null;
      queue.journal.findPlace = null;
    };
  }

  /** Remembers which steps are older than what others do next. */
  #noteSteps() {
    const { history } = this.world;
    const { moment } = this.#others;
    for (const step of history.velkUndoTop(HISTORY_LIMIT).reverse()) {
      if (this.#madeAt.has(step)) break;
      this.#madeAt.set(step, this.#begunAt ?? moment);
    }
    this.#begunAt = history.isTransacting ? (this.#begunAt ?? moment) : null;
  }

  #later(name: Timer, delayMs: number, work: () => void) {
    if (this.#timers.has(name) || this.#isStopped) return;
    this.#timers.set(
      name,
      setTimeout(() => {
        this.#timers.delete(name);
        work();
      }, delayMs),
    );
  }
  #cancel(name: Timer) {
    clearTimeout(this.#timers.get(name));
    this.#timers.delete(name);
  }
  #sweepLater() {
    this.#cancel("sweep");
    this.#later("sweep", SWEEP_MS, () => this.sweep());
  }

  /** Begins with what others know of the project, from which the person's own changes stand out. */
  async #start() {
    const { queue } = this.#store;
    await queue.drain().catch(() => {});
    const listed = await queue.journal.read().catch(() => null);
    if (this.#isStopped) return;
    const { Deleted } = this.world.components;
    this.#shared = createJournalCheckpoint();
    for (const eid of queryEntities(this.world, [noneOf(Deleted)])) {
      const id = this.world.durableIds.get(eid);
      if (!id) continue;
      this.#bind(id, eid);
      setRecord(this.#shared, id, shareEntityRow(serializeEntityRow(this.world, eid), this.#idOf));
    }
    this.#hasBase = listed !== null;
    if (listed?.has(CANVAS_COLOUR)) this.#isBackgroundDirty = true;
    for (const { id, eid, known } of listed?.values() ?? []) {
      if (eid === undefined) continue;
      setRecord(this.#shared, id, known ?? undefined);
      this.#unsure.add(id);
    }
    this.#isReady = true;
    if (!this.#sync) this.#goOn();
  }

  #bind(id: string, eid: number) {
    this.#ids.set(eid, id);
    this.#eids.set(id, eid);
  }
  readonly #idOf = (eid: number) => (isLive(this.world, eid) ? this.world.durableIds.get(eid) : undefined);

  /** The living entity of the world with a durable id. */
  #eidOf(id: string): number | undefined {
    const eid = this.#eids.get(id);
    return eid !== undefined && this.world.durableIds.get(eid) === id && isLive(this.world, eid)
      ? eid
      : undefined;
  }

  /** An entity as it is in the world; what only this device makes of a value counts as that value. */
  #read(id: string): SharedEntity | null {
    const eid = this.#eidOf(id);
    if (eid === undefined) return null;
    const entity = shareEntityRow(serializeEntityRow(this.world, eid), this.#idOf);
    const own = this.#own.get(id);
    if (!own) return entity;
    const properties = { ...entity.properties };
    for (const [name, { here, meant }] of own) {
      if (!isSameJson(properties[name], here)) own.delete(name);
      else if (meant === undefined) delete properties[name];
      else properties[name] = meant;
    }
    return { ...entity, properties };
  }

  /** An entity of the others with what this device makes of its values. */
  #asReadHere(id: string, entity: SharedEntity): SharedEntity {
    const own = this.#own.get(id);
    if (!own) return entity;
    const properties = { ...entity.properties };
    for (const [name, { here, meant }] of own) {
      if (!isSameJson(properties[name], meant)) continue;
      if (here === undefined) delete properties[name];
      else properties[name] = here;
    }
    return { ...entity, properties };
  }

  /** What the person changed since it was looked at last, parents before what lies in them. */
  #findChanges(): LiveEditOp[] {
    const ids = new Set(this.#unsure);
    for (const eid of this.#dirty) {
      const [before, now] = [this.#ids.get(eid), this.world.durableIds.get(eid)];
      if (before) ids.add(before);
      if (now) {
        ids.add(now);
        this.#bind(now, eid);
      }
    }
    this.#dirty.clear();
    this.#unsure.clear();
    const { records } = this.#shared;
    const seen = new Map(this.#seen);
    const before = { get: (id: string) => (seen.has(id) ? (seen.get(id) ?? undefined) : records.get(id)) };
    const after = new Map<string, SharedEntity | null>();
    for (const id of ids) {
      const entity = this.#read(id);
      if (this.#seen.has(id)) this.#seen.set(id, entity);
      if (this.#unshown.has(id) && isSameJson(this.#unshown.get(id), entity)) continue;
      this.#unshown.delete(id);
      after.set(id, entity);
    }
    return orderedChanges(before, after);
  }

  /** Puts own operations on top of the document. */
  #add(ops: readonly LiveEditOp[]) {
    const parts = splitIntoBatches(ops);
    if (parts.flat().length < ops.length) this.hasUntold = true;
    for (const part of parts) {
      const applied = applyEntityOperations(this.#shared, part);
      const id = `${this.#prefix}-${++this.#count}`;
      this.#inFlight.push({ id, ops: part, applied, isSent: false });
      // The others may have to see it a little differently.
      for (const touched of applied.touched) this.#unseen.add(touched);
    }
  }

  #send() {
    if (!this.host.connected() || !this.host.canSend()) return;
    for (const batch of this.#inFlight) {
      if (batch.isSent) continue;
      batch.isSent = true;
      this.host.send(batch.id, batch.ops);
    }
  }

  /** Sends what the person changed. */
  flush(): void {
    if (this.#isStopped || this.#isApplying || !this.#isReady) return;
    this.#cancel("flush");
    if (!this.host.connected() || this.#sync) return;
    this.#takeIn();
    this.#send();
    if (this.#unseen.size > 0) this.#show();
  }

  #takeIn() {
    const ops = this.#findChanges();
    if (this.#isBackgroundDirty) {
      this.#isBackgroundDirty = false;
      this.#background = travellingGround(this.world.background);
      ops.unshift({ k: "bg", v: this.#background });
    }
    // Layers need their files.
    const ofFiles = this.#files.findChanges((touched) =>
      this.#store.queue.journal.forget(touched).catch(() => {}),
    );
    this.#add([...ofFiles, ...ops]);
  }

  /** Looks for changes that nobody told of. */
  sweep(): void {
    if (this.#isStopped || !this.#isReady) return;
    const eids = [...queryEntities(this.world, [noneOf(this.world.components.Deleted)])];
    const gone = [...this.#shared.records.keys()].filter((id) => this.#eidOf(id) === undefined);
    for (const id of gone) this.#unsure.add(id);
    const next = () => {
      if (this.#isStopped) return;
      for (const eid of eids.splice(-SWEPT_AT_ONCE)) if (isLive(this.world, eid)) this.#dirty.add(eid);
      this.flush();
      if (eids.length > 0) setTimeout(next);
    };
    next();
  }

  setSid(sid: string, room: number): void {
    this.#sid = sid;
    this.#room = room;
    this.#isApart = false;
  }

  /** An edit from the room. The copy of an own one tells that it has its place among the others. */
  receive(sid: string, id: string, ops: readonly LiveEditOp[], seq: number): void {
    if (this.syncing) {
      this.#waiting.push({ sid, id, ops, seq });
      return;
    }
    this.#seq = Math.max(this.#seq, seq);
    if (sid === this.#sid) this.#confirm(id);
    else {
      this.#isShared = true;
      this.#take(ops);
    }
  }
  #confirm(id: string) {
    const at = this.#inFlight.findIndex((batch) => batch.id === id);
    if (at < 0) return;
    const [batch] = this.#inFlight.splice(at, 1);
    // The journal needn't keep it any longer.
    this.#noteKnown(batch!.applied.touched);
    if (batch!.ops.some(({ k }) => k === "bg")) this.#noteKnownColour();
  }

  /** Writes entities once more, by which the journal learns what the others know of them. */
  #noteKnown(ids: Iterable<string>) {
    const { queue } = this.#store;
    const gone: string[] = [];
    const isGone = (id: string) => this.#eidOf(id) === undefined && this.#confirmed(id) === undefined;
    this.#quietly(() => {
      for (const id of ids) {
        const eid = this.#eidOf(id);
        if (eid !== undefined) queue.scheduleWrite(this.world, eid);
        else if (isDurableEntityId(id) && isGone(id)) gone.push(id);
      }
    });
    if (gone.length === 0 || this.host.isAlone()) return;
    // The deletion may be on its way to the disk, with what the others had a moment ago.
    void queue.flush().then(() => queue.journal.forget(gone.filter(isGone)).catch(() => {}));
  }

  /** Whether the canvas has a colour of which the room hasn't heard. */
  get #isColourOnItsWay(): boolean {
    return this.#isBackgroundDirty || this.#inFlight.some(({ ops }) => ops.some(({ k }) => k === "bg"));
  }

  #noteKnownColour() {
    if (this.#isColourOnItsWay || this.host.isAlone()) return;
    this.#store.queue.journal.forget([CANVAS_COLOUR]).catch(() => {});
  }

  /** An entity as the room has it, without own edits that are still on their way. */
  #confirmed(id: string): SharedEntity | undefined {
    for (const { applied } of this.#inFlight) if (applied.before.has(id)) return applied.before.get(id);
    return this.#shared.records.get(id);
  }

  /** Does something with the document as the room has it, and puts own edits on their way on top again. */
  #beneathOwn<T>(work: () => T): T {
    for (const { applied } of this.#inFlight.toReversed()) {
      applied.undo();
      for (const id of applied.touched) this.#unseen.add(id);
    }
    const result = work();
    for (const batch of this.#inFlight) {
      batch.applied = applyEntityOperations(this.#shared, batch.ops);
      for (const id of batch.applied.touched) this.#unseen.add(id);
    }
    return result;
  }

  /** Somebody else's edit. */
  #take(ops: readonly LiveEditOp[]) {
    this.#takeIn();
    const mine = this.#inFlight.flatMap((batch) => batch.ops);
    const isOurs = (op: LiveEditOp) =>
      mine.some((own) => own.k === op.k && (own.k !== "asset" || own.a === (op as typeof own).a));
    const entities: LiveEditOp[] = [];
    for (const op of ops) {
      if (op.k === "bg") {
        if (!isOurs(op) && !this.#isBackgroundDirty) this.#setBackground(op.v);
      } else if (op.k === "asset") {
        if (!isOurs(op)) this.#files.take(op.a, op.v);
      } else if (this.#isSound(op)) entities.push(op);
    }
    this.#keepWritten(entities);
    this.#noteSteps();
    const { touched } = this.#beneathOwn(() => {
      const applied = applyEntityOperations(this.#shared, entities);
      for (const [id, before] of applied.before) this.#others.note(id, before, this.#shared.records.get(id));
      return applied;
    });
    for (const id of touched) this.#unseen.add(id);
    for (const id of this.#unseen) if (!this.#seen.has(id)) this.#seen.set(id, this.#read(id));
    this.#later("show", Math.max(SHOW_MS, this.#lastCostMs * REST), () => this.#show());
  }

  /**
   * A text that the person writes in just now stays when somebody else deletes it: their words would go without one, and
   * their next letters would be commands.
   */
  #keepWritten(ops: readonly LiveEditOp[]) {
    const { components, selection } = this.world;
    if (selection.tool !== EditorTool.TEXT_EDIT) return;
    const { records } = this.#shared;
    const written = new Set(
      queryEntities(this.world, [components.Selected, components.Chars]).map((eid) => this.#ids.get(eid)),
    );
    const isWritten = (id: string | null): boolean =>
      id !== null && (written.has(id) || isWritten(records.get(id)?.parentId ?? null));
    const kept = ops.flatMap((op) => {
      const entity = op.k === "del" && isWritten(op.e) && records.get(op.e);
      return entity ? [[op.e, entity] as const] : [];
    });
    if (kept.length > 0) this.#add(orderedChanges(new Map(), new Map(kept)));
  }

  /** Whether the world can take the values. */
  #isSound(op: LiveEditOp): boolean {
    if (op.k !== "put") return true;
    try {
      checkRowFields(this.world.components, { id: "0", eid: 0, ...op.s });
      const { VectorPath, TextPath } = (op.s ?? {}) as {
        VectorPath?: unknown;
        TextPath?: { path?: unknown };
      };
      for (const outline of [VectorPath, TextPath?.path]) {
        if (outline && !isOutline(outline)) throw new Error("An outline without paths");
      }
      return true;
    } catch (error) {
      console.warn("[velk/live-edits] could not apply a teammate's change", op.e, error);
      this.#hasGaps = true;
      return false;
    }
  }

  #setBackground(colour: number) {
    this.#background = travellingGround(colour);
    const here = groundHere(this.#background);
    if (this.world.background === here) return;
    this.#quietly(() => {
      this.world.background = here;
      saveWorldState(this.world);
    });
  }

  /** Runs `work` as a change that somebody else made: it leaves no step to undo, and isn't sent. */
  applyQuietly<T>(work: () => T): T {
    let result: T;
    this.#quietly(() => this.world.history.untrack(() => (result = work())));
    return result!;
  }

  #quietly(work: () => void) {
    const before = this.#isApplying;
    this.#isApplying = true;
    try {
      work();
    } finally {
      this.#isApplying = before;
    }
  }

  /** Brings the world to what the document says. */
  #show() {
    this.#cancel("show");
    if (this.#isStopped || this.#sync) return;
    const begin = performance.now();
    // What the person did since stands on top.
    this.#takeIn();
    this.#send();
    const meant = new Map(Array.from(this.#unseen, (id) => [id, this.#shared.records.get(id) ?? null]));
    this.#unseen.clear();
    this.#seen.clear();
    this.#put(meant);
    this.#shownUpTo = this.#seq;
    this.#lastCostMs = performance.now() - begin;
  }

  /** Makes entities of the world what they are meant to be, null for none. */
  #put(entities: ReadonlyMap<string, SharedEntity | null>) {
    const { world } = this;
    const before: EntityRow[] = [];
    const after: EntityRow[] = [];
    const numbers = new Map<string, number>();
    const numberOf = (id: string) => {
      const known = this.#eidOf(id) ?? numbers.get(id);
      if (known !== undefined) return known;
      // Whoever makes the entity gives it another one.
      if (!entities.get(id)) return undefined;
      numbers.set(id, 2 ** 40 + numbers.size);
      return numbers.get(id);
    };
    for (const [id, meant] of entities) {
      const here = this.#read(id);
      if (isSameJson(meant, here)) continue;
      if (here) before.push(localEntityRow(id, here, numberOf));
      if (meant) after.push(localEntityRow(id, meant, numberOf));
    }
    if (before.length + after.length === 0) return;
    const isOneBack = after.some(({ velkEntityId: id }) => this.#eidOf(id!) === undefined);
    const mounts = new Map(before.map((row) => [row.velkEntityId, row.MountScript]));
    this.#quietly(() => {
      try {
        takeOverRows(world, before, after);
      } catch (error) {
        this.#putOneByOne(entities, error);
        return;
      }
      const { scene } = world.selection;
      if (scene !== null && !isLive(world, scene)) {
        const scenes = stackingOrderOf(world, null).filter((eid) =>
          hasComponent(world, eid, world.components.Scene),
        );
        activateScene(world, scenes[0] ?? null);
      }
    });
    for (const { velkEntityId: id } of after) this.#noteOwnReading(id!, entities.get(id!)!);
    const changed = after.filter(
      (row) => row.MountScript && !isSameJson(row.MountScript, mounts.get(row.velkEntityId)),
    );
    this.host.onApplied(new Set(changed.flatMap((row) => this.#eidOf(row.velkEntityId!) ?? [])));
    if (isOneBack) this.#aimAdjustments();
  }

  /** Something is there again: adjustments may have aimed at it once, or were meant to before it came. */
  #aimAdjustments() {
    const { AdjustTargets, Deleted } = this.world.components;
    const meant = new Map<string, SharedEntity | null>();
    for (const eid of queryEntities(this.world, [AdjustTargets, noneOf(Deleted)])) {
      const id = this.#ids.get(eid);
      const entity = id && !this.#dirty.has(eid) && this.#shared.records.get(id);
      if (entity) meant.set(id, entity);
    }
    this.#put(meant);
  }

  /** One that can't be shown must not keep the others from it, nor count as changed or deleted here. */
  #putOneByOne(entities: ReadonlyMap<string, SharedEntity | null>, error: unknown) {
    const [only, ...others] = entities;
    if (only && others.length === 0) {
      const [id, meant] = only;
      console.error("[velk/live-edits] could not apply a teammate's change", id, error);
      if (meant) this.#unshown.set(id, this.#read(id));
      this.#hasGaps = true;
      return;
    }
    const done = new Set<string>();
    const put = (id: string) => {
      if (done.has(id)) return;
      done.add(id);
      const entity = entities.get(id)!;
      if (entity?.parentId && entities.has(entity.parentId)) put(entity.parentId);
      this.#put(new Map([[id, entity]]));
    };
    for (const id of entities.keys()) put(id);
  }

  /** An undo or redo took back what somebody else has done since: that stays. */
  #bringBackOthers(since: number) {
    const { records, children } = this.#shared;
    const ids = new Set(
      Array.from(this.#dirty, (eid) => this.world.durableIds.get(eid) ?? this.#ids.get(eid)),
    );
    const wanted = new Map<string, SharedEntity>();
    const partsOf = (id: string) =>
      [...(children.get(id) ?? [])].filter((part) => isPart(records.get(part)!));
    /** Whether others have worked on it or on what belongs to it. */
    const isTheirs = (id: string): boolean =>
      this.#others.has(id, records.get(id)!, since) || partsOf(id).some(isTheirs);
    const bringBack = (id: string) => {
      const entity = records.get(id);
      if (!entity || wanted.has(id)) return;
      const here = this.#eidOf(id);
      // A part may have stayed without its layer.
      if (here !== undefined && (!isPart(entity) || parentOf(this.world, here) !== null)) return;
      wanted.set(id, entity);
      // A layer is nothing without its parts, nor these without their layer.
      for (const part of partsOf(id)) bringBack(part);
      if (isPart(entity) && entity.parentId !== null) bringBack(entity.parentId);
    };
    for (const id of ids) {
      const before = id && records.get(id);
      if (!before) continue;
      const after = this.#read(id);
      if (after) {
        const kept = this.#others.keep(id, before, after, since);
        if (kept !== after) wanted.set(id, kept);
      } else if (isTheirs(id)) bringBack(id);
    }
    if (wanted.size > 0) this.#put(wanted);
  }

  #noteOwnReading(id: string, { properties: meant }: SharedEntity) {
    this.#own.delete(id);
    const here = this.#read(id)?.properties;
    if (!here) return;
    const own = new Map<string, { here: unknown; meant: unknown }>();
    for (const name of new Set([...Object.keys(here), ...Object.keys(meant)])) {
      if (ANYWHERE_THE_SAME.has(name) || isSameJson(here[name], meant[name])) continue;
      own.set(name, { here: here[name], meant: meant[name] });
    }
    if (own.size > 0) this.#own.set(id, own);
  }

  // Coming into a room where others are

  /** Whether the copy isn't in step with the room yet. */
  get syncing(): boolean {
    return this.#sync !== null || !this.#isReady;
  }

  /** Asks the room for the project as it is there. */
  beginSync(): void {
    this.#cancel("ask");
    if (this.#sync) clearTimeout(this.#sync.timer);
    this.#sync = { from: null, asked: [], parts: [], timer: undefined };
    this.#ask();
  }

  #ask() {
    const sync = this.#sync!;
    sync.from = null;
    sync.parts = [];
    this.host.askSync(sync.asked);
    this.#waitForAnswer();
  }

  #waitForAnswer() {
    const sync = this.#sync!;
    clearTimeout(sync.timer);
    sync.timer = setTimeout(() => this.#missAnswer(), ANSWER_MS);
  }

  #missAnswer() {
    const sync = this.#sync;
    if (!sync) return;
    if (sync.from === null || sync.asked.length >= ASKS_MAX) {
      console.warn("[velk/live-edits] no answer from the room; carrying on with this copy");
      this.#finishSync(false);
    } else this.#ask();
  }

  syncFrom(sid: string): void {
    if (!this.#sync) return;
    this.#sync.from = sid;
    this.#sync.asked.push(sid);
    this.#sync.parts = [];
    this.#waitForAnswer();
  }

  peerLeft(sid: string): void {
    if (this.#sync?.from === sid) this.#missAnswer();
  }

  receiveSync({ sid, ...part }: SyncPart & { sid: string }): void {
    const sync = this.#sync;
    if (!sync || sync.from !== sid) return;
    sync.parts.push(part);
    if (!part.last) return void this.#waitForAnswer();
    clearTimeout(sync.timer);
    void this.#adopt(sync);
  }

  /** Nobody else has a copy. */
  syncNone(): void {
    if (this.#sync) this.#finishSync(true);
  }

  /** Brings the room's copy and what the person made without it together. */
  async #adopt(sync: Sync) {
    try {
      await this.#starting;
      const listed = await this.#store.queue.journal.read().catch(() => null);
      const touched = [...(listed?.keys() ?? [])].filter((key) => key.includes("/") && key !== CANVAS_COLOUR);
      const room = createJournalCheckpoint();
      const assets = new Map<string, LiveAssetValue>();
      for (const op of sync.parts.flatMap((part) => part.ops)) {
        if (op.k === "bg") {
          if (!this.#isBackgroundDirty) this.#setBackground(op.v);
        } else if (op.k === "asset") {
          if (op.v) assets.set(op.a, op.v);
        } else if (op.k === "del") {
          const entity = room.records.get(op.e);
          setRecord(room, op.e, undefined);
          if (entity) room.tombstones.set(op.e, entity);
        } else if (this.#isSound(op)) {
          // One that is too large to travel stays as it is here.
          const properties = op.n ? (op.s ?? {}) : (this.#read(op.e)?.properties ?? {});
          setRecord(room, op.e, { parentId: op.p ?? null, properties });
        }
      }
      // What lies in something that was left out; parents come first.
      for (const [id, { parentId }] of room.records) {
        if (parentId !== null && !room.records.has(parentId)) setRecord(room, id, undefined);
      }
      validateEntityRecordMap(room.records);
      this.#takeIn();
      const hasBase = this.#hasBase;
      const base = createJournalCheckpoint();
      this.#beneathOwn(() => {
        if (hasBase) for (const [id, entity] of this.#shared.records) setRecord(base, id, entity);
      });
      const hasOwn = this.#inFlight.some(({ applied }) => applied.touched.size > 0);
      const shown = this.#shared.records;
      let own: LiveEditOp[] = [];
      if (hasOwn || !hasBase) {
        const now = createJournalCheckpoint(this.#shared.records);
        own = await mergeWithRoom(this.world.projectId, { base, room, own: now, hasBase });
        if (this.#sync !== sync || this.#isStopped) return;
      }
      // What the person did meanwhile comes last.
      const ownSince = this.#findChanges();
      const ofCanvas = this.#inFlight.flatMap(({ ops }) => ops.filter(({ k }) => k === "bg"));
      this.#noteSteps();
      for (const id of new Set([...base.records.keys(), ...room.records.keys()])) {
        const [before, after] = [base.records.get(id), room.records.get(id)];
        if (hasBase && !isSameJson(before, after)) this.#others.note(id, before, after);
      }
      this.#shared = room;
      this.#isShared = true;
      this.#inFlight = [];
      this.#hasBase = true;
      this.#seq = Math.max(this.#seq, ...sync.parts.map(({ upTo }) => upTo));
      this.#add([...ofCanvas, ...own]);
      this.#add(ownSince);
      for (const id of new Set([...shown.keys(), ...room.records.keys()])) {
        if (!isSameJson(shown.get(id), room.records.get(id))) this.#unseen.add(id);
      }
      this.#files.enter({ values: assets, touched, hasBase });
      this.#finishSync(true);
    } catch (error) {
      console.error("[velk/live-edits] could not apply the project from the room", error);
      if (this.#sync === sync) this.#finishSync(false);
    }
  }

  #finishSync(ok: boolean) {
    clearTimeout(this.#sync?.timer);
    this.#sync = null;
    this.#isApart = !ok;
    void this.#starting.then(() => {
      if (this.syncing || this.#isStopped) return;
      this.#goOn();
      void this.#noteAllKnown();
      this.host.onSynced(ok);
      // The others have another copy.
      if (!ok) this.#later("ask", ASK_AGAIN_MS, () => this.host.connected() && this.beginSync());
    });
  }

  /** Takes in what came while the copy wasn't ready. */
  #goOn() {
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const { sid, id, ops, seq } of waiting) {
      if (sid === this.#sid || seq > this.#seq) this.receive(sid, id, ops, seq);
    }
    this.flush();
    this.#show();
  }

  async #noteAllKnown() {
    const listed = await this.#store.queue.journal.read().catch(() => null);
    if (this.syncing || this.#isStopped || this.host.isAlone()) return;
    this.#noteKnown(listed?.keys() ?? []);
    this.#noteKnownColour();
  }

  /** The project as the room has it, for somebody who has just come. */
  answerSync(): SyncPart[] {
    this.#isShared = true;
    this.flush();
    const ops: LiveEditOp[] = [{ k: "bg", v: this.#background }];
    for (const [a, v] of this.host.assets.values ?? []) ops.push({ k: "asset", a, v });
    this.#beneathOwn(() => {
      const { records, children, tombstones } = this.#shared;
      for (const [id, { parentId, properties }] of [...tombstones].slice(-TOMBSTONES_SENT)) {
        const { Position, Delay, Geometry, Group } = properties;
        const s = Object.fromEntries(
          Object.entries({ Position, Delay, Geometry, Group }).filter(([, value]) => value !== undefined),
        );
        ops.push({ k: "put", e: id, p: parentId, n: 1, s }, { k: "del", e: id });
      }
      const visit = (parent: string | null) => {
        for (const id of children.get(parent) ?? []) {
          const { parentId, properties } = records.get(id)!;
          const whole: LiveEditOp = { k: "put", e: id, p: parentId, n: 1, s: properties };
          ops.push(sizeOf(whole) > LIVE_OP_CHARS_MAX ? { k: "put", e: id, p: parentId } : whole);
          visit(id);
        }
      };
      visit(null);
    });
    const batches = splitIntoBatches(ops);
    // Whoever asked has it in a moment.
    setTimeout(() => void this.#noteAllKnown(), ANSWER_MS);
    return batches.map((part, at) => ({
      upTo: this.#seq,
      part: at,
      last: at === batches.length - 1,
      ops: part,
    }));
  }

  // Connection

  /** The room can't be reached. What the person does goes out when it can. */
  disconnected(): void {
    if (this.#sync) clearTimeout(this.#sync.timer);
    this.#sync = null;
    for (const batch of this.#inFlight) batch.isSent = false;
  }

  connected(): void {
    this.sweep();
  }

  /** The project's files are known. */
  assetsReady(): void {
    this.assetsChanged();
  }

  assetsChanged(): void {
    this.#files.changed();
    this.#later("flush", FLUSH_MS, () => this.flush());
  }

  stop(): void {
    if (this.#isStopped) return;
    this.flush();
    this.#isStopped = true;
    for (const name of [...this.#timers.keys()]) this.#cancel(name);
    clearTimeout(this.#sync?.timer);
    this.#restore();
  }
}
