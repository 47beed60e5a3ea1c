import type { LiveEditOp, SyncPart } from "@contracts/live-room";
import { rippleSequentialChildren } from "@document/clips";
import {
  type AppliedOperations,
  CANVAS_COLOUR,
  createJournalCheckpoint,
  getSyncState,
  HEAD,
  isSameJson,
  lastLocalEditTime,
  type ProjectStore,
  setRecord,
  shareEntityRows,
} from "@document/store";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { type MergeNews, nameLayer } from "../merge";
import { type CanvasColour, createCanvasColour } from "./canvas-colour";
import { adoptRoomCopy, CatchUp, describeCopy, type ReceivedEdit } from "./catch-up";
import { findUnheard } from "./deletions";
import type { LiveEdits, LiveEditsHost } from "./engine-host";
import { findFreedLooks } from "./freed-looks";
import { createInFlight, type SentStep, type TakenBack } from "./in-flight";
import { createKnownToOthers, type KnownToOthers, type RoomPlace } from "./known-to-others";
import { createOwnEdits } from "./own-edits";
import { createOwnUndo, type OwnUndo } from "./own-undo";
import { bringBack } from "./rescue";
import { createSharedFiles } from "./shared-files";
import { createTimers } from "./timers";
import { findCrowded, joinTracks } from "./tracks";
import { WorldBridge } from "./world-bridge";

// How an edit travels, so that a project stays the same for all who have it open:
//
// 1. The person changes the project, and `world-bridge` finds what: how it was, how it is and where it lies.
// 2. `in-flight` puts that on top of the document, and sends it.
// 3. The room writes it down, gives it its place among all edits and tells everybody.
// 4. Everybody puts it there, below their own edits that are still on their way. What comes of it `applyEntityOperations`
//    says alone, from the document and the edit.
// 5. The bridge shows what has changed.
//
// An undo takes back what the step did, as far as it still is so (`own-undo`). Who comes back puts what they did meanwhile on
// top (`catch-up`, `replay`; `join`, where the room has an older copy). Work on what somebody deleted brings it back (`rescue`).

const FLUSH_MS = 50;
/** What others do is shown together, at most once a frame. */
const SHOW_MS = 16;
/** In a large project that takes a while: so many times as long belongs to the person's own work. */
const REST = 3;
const SWEEP_MS = 4000;
const ASK_AGAIN_MS = 10_000;
/** Whoever deleted a group has told by then how what outlived it looks outside, unless their connection broke. */
const LOOKS_COME_MS = 3000;
/** Whoever asked for the project has it by then. */
const HANDED_OVER_MS = 4000;
/** Entities that are compared without giving the page a turn. */
const SWEPT_AT_ONCE = 300;

/** Sends what the person changes in an open project to the others in its room, and brings in what those change. */
export class LiveEditsEngine implements LiveEdits {
  readonly #inFlight = createInFlight((ids) => this.#bridge.await(ids));
  readonly #bridge: WorldBridge;
  readonly #colour: CanvasColour;
  readonly #files: ReturnType<typeof createSharedFiles>;
  readonly #undo: OwnUndo;
  readonly #known: KnownToOthers;
  readonly #catchUp: CatchUp;
  readonly #edits = createOwnEdits();
  readonly #timers = createTimers<"flush" | "show" | "sweep" | "ask" | "looks">();
  readonly #starting: Promise<void>;

  readonly #place: RoomPlace = { room: 0, seq: 0, shownUpTo: 0, isShared: false, isApart: false };
  /** The own session in the room. */
  #sid = "";
  /** Edits that came before the copy was ready for them. */
  #early: ReceivedEdit[] = [];
  /** Layers that lost their group by somebody else's edit, and of which nobody has told how they look outside. */
  readonly #freed = new Set<string>();
  /** What others did and the person doesn't see yet. */
  #unseen: LiveEditOp[] = [];
  /** Sequences whose clips have yet to be put one after another. */
  readonly #crowded = new Set<string>();
  /** Copies of the room that are being brought together with this one: what the person does comes after that. */
  #merging = 0;
  /** Whether somebody has just given this page their copy. */
  #isCaughtUp = false;
  /** Whether it is known what others have of the project. */
  #hasBase = false;
  #isReady = false;
  #isStopped = false;
  #lastShowMs = 0;
  /** Since when the copy may lack what others did, in milliseconds. */
  #awaySince = Date.now();

  constructor(
    private readonly world: EditorWorld,
    private readonly host: LiveEditsHost,
  ) {
    const { inFlight, place } = { inFlight: this.#inFlight, place: this.#place };
    const isInStep = () => !this.syncing && !this.#isStopped;
    const takeIn = (back?: TakenBack) => this.#takeIn(back);
    const flushSoon = () => this.#flushSoon();
    const bridge = new WorldBridge(world, {
      get document() {
        return inFlight.document;
      },
      onEdited: () => {
        flushSoon();
        this.#timers.cancel("sweep");
        this.#timers.later("sweep", SWEEP_MS, () => this.sweep());
      },
      onApplied: (changedMounts) => host.onApplied(changedMounts),
    });
    this.#bridge = bridge;
    this.#colour = createCanvasColour(world, bridge, flushSoon);
    this.#files = createSharedFiles(host.assets);
    const show = () => this.#show();
    this.#undo = createOwnUndo(world, { inFlight, bridge, isInStep, takeIn, show });
    const isAlone = () => host.isAlone();
    this.#known = createKnownToOthers(world, {
      ...{ inFlight, bridge, place, isInStep, isAlone, show },
      colour: this.#colour,
      unseenIds: () => this.#unseen.flatMap((op) => ("e" in op ? op.e : [])),
    });
    this.#catchUp = new CatchUp({
      ask: (skip) => host.askSync(skip),
      adopt: (parts, isCurrent) => this.#adopt(parts, isCurrent),
      finish: (ok) => this.#enter(ok),
    });
    this.#starting = this.#start();
  }

  /** Begins with what others know of the project, from which the person's own changes stand out. */
  async #start() {
    const { queue } = this.world.store as ProjectStore;
    const { projectId } = this.world;
    this.#bridge.editedBefore = await lastLocalEditTime(projectId).catch(() => undefined);
    const { syncedAt, syncedVersion = 0 } = (await getSyncState(projectId).catch(() => undefined)) ?? {};
    if (syncedAt) this.#awaySince = Date.parse(syncedAt);
    // Last, so that no edit comes in between: it would count as known to the others.
    await queue.drain().catch(() => {});
    const listed = await queue.journal.read().catch(() => null);
    if (this.#isStopped) return;
    const { Deleted } = this.world.components;
    const rows = queryEntities(this.world, [noneOf(Deleted)])
      .filter((eid) => this.world.durableIds.has(eid))
      .map((eid) => serializeEntityRow(this.world, eid));
    for (const { eid, velkEntityId } of rows) this.#bridge.entities.bind(velkEntityId!, eid);
    const document = createJournalCheckpoint(shareEntityRows(rows));
    this.#hasBase = listed !== null;
    if (listed?.has(CANVAS_COLOUR)) this.#colour.noteChange();
    const { past, sent: newestSent } = listed?.get(HEAD.id) ?? HEAD;
    const sentBefore: SentStep[] = [];
    for (const { id, eid, known, sent, lost, by = newestSent, changedAt } of listed?.values() ?? []) {
      if (eid === undefined) continue;
      const before = known ?? undefined;
      const heard = sent ? document.records.get(id) : lost === undefined ? before : (lost ?? undefined);
      // Whoever lacks the edit by which it became like that gets it.
      const edit = sent ?? (isSameJson(heard, before) ? undefined : by);
      if (edit) sentBefore.push({ id, edit, before, isDeletion: !heard });
      setRecord(document, id, heard);
      if (!sent) this.#bridge.compareIds([id]);
      if (changedAt) this.#bridge.noteEdited(eid, changedAt);
    }
    // The journal learnt of each at another moment: what lies in something that is gone there is told anew.
    const { records, children } = document;
    const tellAnew = (id: string) => {
      for (const child of [...(children.get(id) ?? [])]) tellAnew(child);
      if (records.has(id)) setRecord(document, id, undefined);
      this.#bridge.compareIds([id]);
    };
    for (const id of [...children.keys()]) if (id !== null && !records.has(id)) tellAnew(id);
    this.#inFlight.begin(document);
    const known = { ...past, sentBefore, newestSent };
    const freed = this.#inFlight.recall(known, syncedVersion, Date.parse(syncedAt ?? "1970"));
    this.#noteFreed(freed, []);
    // What was deleted one after another counts by itself, as if the page had stayed.
    const goneAt = (op: LiveEditOp) => (op.k === "del" && listed?.get(op.e)?.changedAt) || 0;
    const changes = this.#bridge.findChanges();
    for (const at of [...new Set(changes.map(goneAt))].sort((a, b) => a - b))
      this.#inFlight.add(changes.filter((op) => goneAt(op) === at));
    this.#isReady = true;
    if (!this.#catchUp.isRunning) this.#goOn();
  }

  /** The account has all that this copy had shortly before `at`, in milliseconds. */
  noteSaved(version: number, at: number): void {
    this.#inFlight.noteSaved(version, at);
  }

  get hasUntold(): boolean {
    return this.#inFlight.hasUntold;
  }
  /** Whether the copy isn't in step with the room yet. */
  get syncing(): boolean {
    return this.#catchUp.isRunning || !this.#isReady;
  }

  // What the person does

  #flushSoon() {
    this.#timers.later("flush", FLUSH_MS, () => this.flush());
  }

  #takeIn(back?: TakenBack) {
    const ofLayers = [...this.#bridge.findChanges(back !== undefined), ...(back?.replaced ?? [])];
    const ops = [...this.#colour.takeChange(), ...ofLayers];
    // Layers need their files.
    const ofFiles = this.#files.findChanges(this.#known.forget);
    this.#undo.noteOwn(this.#inFlight.add([...ofFiles, ...ops], back));
    if (back) this.#flushSoon();
  }

  #send() {
    if (this.host.connected() && this.host.canSend()) {
      this.#inFlight.send((id, ops) => this.host.send(id, ops));
    }
  }

  /** Sends what the person changed. */
  flush(): void {
    if (this.#isStopped || this.#bridge.isQuiet || !this.#isReady) return;
    this.#timers.cancel("flush");
    if (!this.host.connected() || this.#catchUp.isRunning) {
      for (const [id, text] of this.#bridge.writtenTexts()) this.#inFlight.noteWriting(id, text);
      // Each deletion counts by itself: somebody may work on what goes with the next one.
      if (this.#merging === 0 && this.#bridge.hasDeleted) this.#takeIn();
      return;
    }
    this.#takeIn();
    this.#send();
    if (this.#bridge.isBehind) this.#show();
  }

  /** Looks for changes that nobody told of. */
  sweep(): void {
    if (this.#isStopped || !this.#isReady) return;
    const { entities } = this.#bridge;
    const eids = [...queryEntities(this.world, [noneOf(this.world.components.Deleted)])];
    const ids = [...this.#inFlight.document.records.keys()];
    this.#bridge.compareIds(ids.filter((id) => entities.eidOf(id) === undefined));
    const next = () => {
      if (this.#isStopped) return;
      this.#bridge.compare(eids.splice(-SWEPT_AT_ONCE));
      this.flush();
      if (eids.length > 0) setTimeout(next);
    };
    next();
  }

  // What others do

  /** An edit from the room. The copy of an own one tells that it has its place among the others. */
  receive(sid: string, id: string, ops: readonly LiveEditOp[], seq: number): void {
    if (this.syncing) {
      this.#early.push({ sid, id, ops, seq, at: Date.now() });
      return;
    }
    this.#place.seq = Math.max(this.#place.seq, seq);
    if (this.#place.isApart) this.#inFlight.miss([id]);
    // An own one may also come from the session before.
    if (this.#confirm(id) || sid === this.#sid || this.#inFlight.has(id)) return;
    this.#place.isShared = true;
    this.#take(id, ops);
  }

  /** Whether it was an own edit on its way. */
  #confirm(id: string): boolean {
    const own = this.#inFlight.confirm(id);
    if (!own) return false;
    // The journal needn't keep it any longer.
    this.#known.noteEntities(own.touched);
    if (own.ops.some(({ k }) => k === "bg")) this.#known.noteColour();
    this.#edits.note(own.ops);
    if (this.#inFlight.isWaiting) this.#flushSoon();
    this.#rescue(own);
    if (own.freed.size > 0) this.#settleFreed(own.freed);
    return true;
  }

  #rescue({ missed, freed, ops: done }: AppliedOperations & { ops: readonly LiveEditOp[] }) {
    if (!this.host.canSend()) return;
    const { document } = this.#inFlight;
    // Others' layers stand free by the person's own deletion.
    const placed = new Set(done.flatMap((op) => (op.k === "put" ? op.e : [])));
    const outside = [...freed].filter((id) => placed.has(id) && document.records.get(id)?.parentId === null);
    // The person may have deleted it themselves since.
    const gone = new Set(this.#inFlight.ops.flatMap((op) => (op.k === "del" ? op.e : [])));
    const wanted = missed.filter((op) => op.k !== "put" || !gone.has(op.e));
    const ops = bringBack(document, wanted, outside);
    if (ops.length === 0) return;
    this.#takeIn();
    this.#inFlight.add(ops);
    this.#showSoon();
  }

  /** Layers that others had put into a group stand free, because the person has dissolved it without knowing of them. */
  #settleFreed(freed: ReadonlySet<string>) {
    this.#keepLooks(freed);
    const { records } = this.#inFlight.document;
    for (const id of freed) {
      const parent = records.get(id)?.parentId;
      if (parent && "Sequential" in (records.get(parent)?.properties ?? {})) this.#crowded.add(parent);
    }
    if (this.#crowded.size > 0) this.#showSoon();
  }

  #keepLooks(freed: ReadonlySet<string>) {
    const looks = findFreedLooks(this.world, this.#inFlight.document, freed);
    if (looks.length === 0) return;
    this.#inFlight.add(looks);
    this.#show();
  }

  #take(id: string, ops: readonly LiveEditOp[]) {
    this.#takeIn();
    const mine = this.#inFlight.ops;
    const isOurs = (op: LiveEditOp) =>
      mine.some((own) => own.k === op.k && (own.k !== "asset" || own.a === (op as typeof own).a));
    const ofEntities: LiveEditOp[] = [];
    for (const op of ops) {
      if (op.k === "bg") {
        if (!this.#colour.isOnItsWay(mine)) this.#colour.show(op.v);
      } else if (op.k === "asset") {
        if (!isOurs(op)) this.#files.take(op.a, op.v);
      } else if (this.#bridge.canHold(op)) ofEntities.push(op);
    }
    this.#inFlight.add(this.#bridge.keepWritten(ofEntities));
    this.#noteFreed(this.#inFlight.take(id, ofEntities, this.#undo.noteOthers), ofEntities);
    this.#undo.noteTakenBack(ofEntities);
    this.#tellOverruled(this.#edits.findOverruled(ofEntities));
    if (this.host.canSend()) {
      this.#inFlight.add([
        ...findUnheard(mine, ofEntities),
        ...joinTracks(this.#inFlight.document, ofEntities),
      ]);
    }
    this.#unseen.push(...ofEntities);
    this.#noteCrowded();
    this.#bridge.keepShown();
    this.#showSoon();
  }

  #noteFreed(freed: ReadonlySet<string>, ops: readonly LiveEditOp[]) {
    for (const id of freed) this.#freed.add(id);
    for (const op of ops) if (op.k === "put" && op.f) this.#freed.delete(op.e);
    this.#keepLooksLater();
  }

  #keepLooksLater() {
    if (this.#freed.size === 0) return;
    this.#timers.later("looks", LOOKS_COME_MS, () => {
      if (this.syncing) return this.#keepLooksLater();
      if (this.host.canSend()) this.#keepLooks(this.#freed);
      this.#freed.clear();
    });
  }

  #tellOverruled(ids: readonly string[]) {
    const layers = ids.flatMap((id) => this.#inFlight.document.records.get(id) ?? []);
    if (layers.length === 0) return;
    this.host.onMerged({ returned: [], overruled: layers.map(({ properties }) => nameLayer(properties)) });
  }

  #showSoon() {
    this.#timers.later("show", Math.max(SHOW_MS, this.#lastShowMs * REST), () => this.#show());
  }

  #show() {
    this.#timers.cancel("show");
    if (this.#isStopped || this.#catchUp.isRunning) return;
    const begin = performance.now();
    // What the person did since stands on top.
    this.#takeIn();
    this.#send();
    this.#noteCrowded();
    this.#bridge.show();
    this.#unseen = [];
    this.#playInTurn();
    this.#inFlight.noteShown();
    this.#undo.noteShown();
    this.#place.shownUpTo = this.#place.seq;
    this.#lastShowMs = performance.now() - begin;
  }

  /** Only whoever came second finds an own clip still on its way: one page pushes them apart for all. */
  #noteCrowded() {
    const { document, ops } = this.#inFlight;
    for (const id of findCrowded(document, ops, this.#unseen)) this.#crowded.add(id);
  }

  #playInTurn() {
    const { history } = this.world;
    if (this.#crowded.size === 0 || history.isTransacting) return;
    const sequences = [...this.#crowded].flatMap((id) => this.#bridge.entities.eidOf(id) ?? []);
    this.#crowded.clear();
    history.untrack(() => {
      for (const sequence of sequences) rippleSequentialChildren(this.world, sequence);
    });
  }

  applyQuietly<T>(work: () => T): T {
    let result: T;
    this.#bridge.quietly(() => this.world.history.untrack(() => (result = work())));
    return result!;
  }

  // Coming into a room where others are

  setSid(sid: string, room: number): void {
    this.#sid = sid;
    Object.assign(this.#place, { room, isApart: false });
  }

  beginSync(): void {
    this.#timers.cancel("ask");
    this.#catchUp.begin();
  }
  syncFrom(sid: string): void {
    this.#catchUp.expectFrom(sid);
  }
  peerLeft(sid: string): void {
    this.#catchUp.peerLeft(sid);
  }
  receiveSync(part: SyncPart & { sid: string }): void {
    this.#catchUp.receive(part);
  }
  syncNone(): void {
    this.#catchUp.nobodyHasMore();
  }

  async #adopt(parts: readonly SyncPart[], isCurrent: () => boolean) {
    await this.#starting;
    const upTo = Math.max(0, ...parts.map((part) => part.upTo));
    const early = this.#early.filter(({ seq }) => seq > upTo);
    const around = {
      early,
      ...{ inFlight: this.#inFlight, bridge: this.#bridge, colour: this.#colour },
      ...{ undo: this.#undo, files: this.#files, hasBase: this.#hasBase, takeIn: () => this.#takeIn() },
      ...{ awaySince: this.#awaySince, mayEdit: this.host.canSend() },
      onMerged: (news: MergeNews) => this.host.onMerged(news),
    };
    const isGoingOn = () => isCurrent() && !this.#isStopped;
    this.#merging++;
    const isDone = await adoptRoomCopy(this.world, parts, around, isGoingOn).finally(() => this.#merging--);
    if (!isDone) return;
    this.#hasBase = true;
    this.#isCaughtUp = true;
    this.#place.isShared = true;
    this.#place.seq = Math.max(this.#place.seq, upTo, ...early.map(({ seq }) => seq));
  }

  #enter(ok: boolean) {
    this.#place.isApart = !ok;
    // Whoever was there has left without giving their copy.
    if (!this.#isCaughtUp) this.#inFlight.miss(this.#early.map(({ id }) => id));
    this.#isCaughtUp = false;
    void this.#starting.then(() => {
      if (this.syncing || this.#isStopped) return;
      this.#goOn();
      void this.#known.noteAll();
      this.host.onSynced(ok);
      // The others have another copy.
      if (!ok) this.#timers.later("ask", ASK_AGAIN_MS, () => this.host.connected() && this.beginSync());
    });
  }

  /** Takes in what came while the copy wasn't ready. */
  #goOn() {
    const early = this.#early;
    this.#early = [];
    for (const { sid, id, ops, seq } of early) {
      if (sid === this.#sid || seq > this.#place.seq) this.receive(sid, id, ops, seq);
    }
    this.flush();
    this.#show();
  }

  /** The project as the room has it, for somebody who has just come. */
  answerSync(): SyncPart[] {
    this.#place.isShared = true;
    this.flush();
    const { value: colour } = this.#colour;
    const frames = this.#inFlight.beneath(() =>
      describeCopy(this.#inFlight, colour, this.host.assets.values),
    );
    setTimeout(() => void this.#known.noteAll(), HANDED_OVER_MS);
    const { extent } = this.#inFlight;
    this.#inFlight.missNothing();
    const upTo = this.#place.seq;
    return frames.map((ops, part) => {
      const last = part === frames.length - 1;
      return { upTo, part, last, ops, ...(last && extent) };
    });
  }

  // Connection

  /** The room can't be reached. What the person does goes out when it can. */
  disconnected(): void {
    if (!this.syncing && !this.#place.isApart) this.#awaySince = Date.now();
    this.#catchUp.cancel();
    // What came before the copy did has gaps: whoever made it brings it again.
    this.#early = [];
    this.#inFlight.sendAgain();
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
    this.#flushSoon();
  }

  stop(): void {
    if (this.#isStopped) return;
    this.flush();
    this.#known.noteUnconfirmed();
    this.#isStopped = true;
    this.#timers.stop();
    this.#catchUp.cancel();
    for (const part of [this.#bridge, this.#colour, this.#undo, this.#known]) part.stop();
  }
}
