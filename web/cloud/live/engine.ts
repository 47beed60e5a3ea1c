import type { LiveEditOp } from "@contracts/live-room";
import { rippleSequentialChildren } from "@document/clips";
import {
  type AppliedOperations,
  CANVAS_COLOUR,
  createJournalCheckpoint,
  type JournalCheckpoint,
  type JournalRow,
  type ProjectStore,
  shareEntityRows,
} from "@document/store";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { pause } from "@ground/basics";
import { nameLayer } from "../merge";
import { findFreedLooks } from "../merge/freed-looks";
import { bringBack } from "../merge/rescue";
import { findCrowded, joinTracks } from "../merge/tracks";
import { type CanvasColour, createCanvasColour } from "./canvas-colour";
import { type ReceivedEdit, yieldToOthers } from "./catch-up";
import { createDeviceCopy, type DeviceCopy } from "./device-copy";
import type { LiveEdits, LiveEditsHost } from "./engine-host";
import { createInFlight, type LateWork, type TakenBack } from "./in-flight";
import { createOwnEdits } from "./own-edits";
import { createOwnUndo, type OwnUndo } from "./own-undo";
import { createSharedFiles } from "./shared-files";
import { createTimers } from "./timers";
import { WorldBridge } from "./world-bridge";

const FLUSH_MS = 50;
/** An edit that has no place in the room by then may have none for long. */
const SETTLES_MS = 1000;
/** What others do is shown together, at most once a frame. */
const SHOW_MS = 16;
/** In a large project that takes a while: so many times as long belongs to the person's own work. */
const REST = 3;
const ASK_AGAIN_MS = 10_000;
/** Whoever deleted a group has told by then how what outlived it looks outside, unless their connection broke. */
const LOOKS_COME_MS = 3000;

/** What the room has told this copy since it was asked. */
interface Question {
  edits: ReceivedEdit[];
  /** The account's version with which the copy has to begin. */
  version?: number;
  /** How long ago the copy was made from that version and something more, in milliseconds. */
  age?: number | undefined;
}

/** Sends what the person changes in an open project to the others in its room, and brings in what those change. */
export class LiveEditsEngine implements LiveEdits {
  readonly #inFlight = createInFlight({
    onTouched: (ids) => {
      this.#bridge.await(ids);
      this.#device.noteChanged(ids);
    },
    onPlaced: (ids) => this.#device.noteChanged(ids),
  });
  readonly #bridge: WorldBridge;
  readonly #colour: CanvasColour;
  readonly #files: ReturnType<typeof createSharedFiles>;
  readonly #undo: OwnUndo;
  readonly #device: DeviceCopy;
  readonly #edits = createOwnEdits();
  readonly #timers = createTimers<"flush" | "show" | "ask" | "looks">();
  readonly #starting: Promise<void>;

  /** All edits up to this number are in the document; undefined for a copy that was never in the room. */
  #seq: number | undefined;
  /** Null while the copy goes with the room's. */
  #question: Question | null = null;
  /** Layers that lost their group by somebody else's edit, and of which nobody has told how they look outside. */
  readonly #freed = new Set<string>();
  /** What others did and the person doesn't see yet. */
  #unseen: LiveEditOp[] = [];
  /** Sequences whose clips have yet to be put one after another. */
  readonly #crowded = new Set<string>();
  #isReady = false;
  #isStopped = false;
  #lastShowMs = 0;
  /** Since when the copy may lack what others did, in milliseconds. */
  #awaySince = Date.now();

  constructor(
    private readonly world: EditorWorld,
    private readonly host: LiveEditsHost,
  ) {
    const { inFlight } = { inFlight: this.#inFlight };
    const isInStep = () => !this.syncing && !this.#isStopped;
    const takeIn = (back?: TakenBack) => this.#takeIn(back);
    const flushSoon = () => this.#flushSoon();
    const bridge = new WorldBridge(world, {
      get document() {
        return inFlight.document;
      },
      onEdited: flushSoon,
      onApplied: (changedMounts) => host.onApplied(changedMounts),
    });
    this.#bridge = bridge;
    this.#colour = createCanvasColour(world, bridge, flushSoon);
    this.#files = createSharedFiles(host.assets);
    this.#undo = createOwnUndo(world, { inFlight, bridge, isInStep, takeIn, show: () => this.#show() });
    this.#device = createDeviceCopy(world, {
      ...{ inFlight, bridge, isInStep, takeIn },
      seq: () => this.#seq,
    });
    this.#starting = this.#start();
  }

  /** Begins with what all have of the project, from which the person's own changes stand out. */
  async #start() {
    const { queue } = this.world.store as ProjectStore;
    let listed: ReadonlyMap<string, JournalRow> | null = null;
    // What comes in between would count as known to the others.
    do {
      await queue.drain().catch(() => {});
      listed = await queue.journal.read().catch(() => null);
    } while (!queue.isEmpty && !queue.writeError);
    if (this.#isStopped) return;
    const { Deleted } = this.world.components;
    const rows = queryEntities(this.world, [noneOf(Deleted)])
      .filter((eid) => this.world.durableIds.has(eid))
      .map((eid) => serializeEntityRow(this.world, eid));
    for (const { eid, velkEntityId } of rows) this.#bridge.entities.bind(velkEntityId!, eid);
    const document = createJournalCheckpoint(shareEntityRows(rows));
    const { seq, edits, older } = this.#device.readInto(document, listed ?? new Map());
    this.#seq = seq;
    this.#inFlight.begin(document, edits);
    this.#bridge.await(older);
    this.#bridge.keepShown();
    // An edit may have been kept when the colour itself wasn't yet.
    const chosen = edits.flatMap(({ ops }) => ops).findLast((op) => op.k === "bg");
    if (listed?.has(CANVAS_COLOUR)) this.#colour.noteChange();
    else if (chosen) this.#colour.show(chosen.v);
    this.#files.noteTouched([...(listed?.keys() ?? [])]);
    this.#takeInEarlier(listed ?? new Map());
    this.#device.start();
    this.#isReady = true;
    this.#goOn();
  }

  /** What the person did while the project was in no room. */
  #takeInEarlier(listed: ReadonlyMap<string, JournalRow>) {
    const now = Date.now();
    const timeOf = (op: LiveEditOp) => ("e" in op && listed.get(op.e)?.changedAt) || now;
    // What was deleted one after another counts by itself, as if the page had stayed.
    const groupOf = (op: LiveEditOp) => (op.k === "del" ? timeOf(op) : 0);
    const changes = this.#bridge.findChanges();
    const ops = changes.map((op) => (op.k === "put" ? { ...op, t: Math.max(1, now - timeOf(op)) } : op));
    for (const at of [...new Set(ops.map(groupOf))].sort((a, b) => a - b))
      this.#inFlight.add(ops.filter((op) => groupOf(op) === at));
  }

  get hasUntold(): boolean {
    return this.#inFlight.untold.size > 0;
  }
  /** Whether the copy isn't in step with the room yet. */
  get syncing(): boolean {
    return this.#question !== null || !this.#isReady;
  }

  // What the person does

  #flushSoon() {
    this.#timers.later("flush", FLUSH_MS, () => this.flush());
  }

  #takeIn(back?: TakenBack) {
    const ofLayers = [...this.#bridge.findChanges(back !== undefined), ...(back?.replaced ?? [])];
    // Layers need their files.
    const ops = [...this.#files.findChanges(), ...this.#colour.takeChange(), ...ofLayers];
    this.#undo.noteOwn(this.#inFlight.add(ops, back));
    if (back) this.#flushSoon();
  }

  #send() {
    if (this.host.connected() && !this.syncing && this.host.canSend()) {
      this.#inFlight.send((id, ops) => this.host.send(id, ops));
    }
  }

  /** Sends what the person changed. */
  flush(): void {
    if (this.#isStopped || this.#bridge.isQuiet || !this.#isReady) return;
    this.#timers.cancel("flush");
    if (!this.host.connected() || this.syncing) {
      for (const [id, text] of this.#bridge.writtenTexts()) this.#inFlight.noteWriting(id, text);
      // Each deletion counts by itself: somebody may work on what goes with the next one.
      if (this.#bridge.hasDeleted) this.#takeIn();
      return;
    }
    this.#takeIn();
    this.#send();
    if (this.#bridge.isBehind) this.#show();
  }

  async settle(): Promise<void> {
    for (let waitedMs = 0; waitedMs < SETTLES_MS && this.#inFlight.edits.length > 0; waitedMs += FLUSH_MS) {
      this.flush();
      if (this.#isStopped || this.syncing || !this.host.connected()) return;
      await pause(FLUSH_MS);
    }
  }

  // What others do

  /** An edit from the room. The copy of an own one tells that it has its place among the others. */
  receive(id: string, ops: readonly LiveEditOp[], seq: number, ago?: number): void {
    const edit = { id, ops, seq, ago };
    if (this.syncing) {
      this.#question?.edits.push(edit);
      return;
    }
    // It was sent twice.
    if (seq <= this.#seq!) {
      this.#inFlight.forget(edit);
      this.#flushSoon();
      return;
    }
    this.#seq = seq;
    this.#take([edit]);
  }

  /** Takes in what has its place in the room. `late` is what is left of the person's work without the others. */
  #take(edits: readonly ReceivedEdit[], whole?: JournalCheckpoint, late?: LateWork) {
    const mine = new Set(this.#inFlight.edits.map(({ id }) => id));
    if (!edits.every(({ id }) => mine.has(id))) this.#takeIn();
    const { ops: own } = this.#inFlight;
    const placed = edits.map((edit) =>
      mine.has(edit.id) ? edit : { ...edit, ops: this.#takeShared(edit.ops, own) },
    );
    const applied = this.#inFlight.take(placed, this.#undo.noteOthers, { whole, late });
    const kept: LiveEditOp[] = [];
    for (const edit of applied) {
      const { ops, isOwn } = edit;
      if (isOwn) {
        this.#edits.note(ops);
        this.#rescue(edit);
        if (edit.freed.size > 0) this.#settleFreed(edit.freed);
        continue;
      }
      for (const id of edit.freed) this.#freed.add(id);
      for (const op of ops) if (op.k === "put" && op.f) this.#freed.delete(op.e);
      this.#undo.noteTakenBack(ops);
      this.#tellOverruled(this.#edits.findOverruled(ops));
      kept.push(...joinTracks(this.#inFlight.document, ops));
      this.#unseen.push(...ops);
    }
    if (this.host.canSend()) this.#inFlight.add(kept);
    if (this.#freed.size > 0)
      this.#timers.later("looks", LOOKS_COME_MS, () => {
        this.#keepLooks(this.#freed);
        this.#freed.clear();
      });
    if (this.#inFlight.isWaiting) this.#flushSoon();
    if (!this.#bridge.isBehind) return;
    this.#noteCrowded();
    this.#bridge.keepShown();
    this.#showSoon();
  }

  /** Takes files and the colour of the canvas from somebody else's edit. Answers the rest. */
  #takeShared(ops: readonly LiveEditOp[], own: readonly LiveEditOp[]): LiveEditOp[] {
    const isOurs = (op: LiveEditOp) =>
      own.some((one) => one.k === op.k && (one.k !== "asset" || one.a === (op as typeof one).a));
    const ofEntities: LiveEditOp[] = [];
    for (const op of ops) {
      if (op.k === "bg") {
        if (!this.#colour.isOnItsWay(own)) this.#colour.show(op.v);
      } else if (op.k === "asset") {
        if (!isOurs(op)) this.#files.take(op.a, op.v);
      } else if (this.#bridge.canHold(op)) ofEntities.push(op);
    }
    this.#inFlight.add(this.#bridge.keepWritten(ofEntities));
    return ofEntities;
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
    if (!this.host.canSend()) return;
    const media = Array.from(this.world.assets.values(), (record) => ({ record }));
    const looks = findFreedLooks(media, this.#inFlight.document, freed);
    if (looks.length === 0) return;
    this.#inFlight.add(looks);
    this.#showSoon();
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
    if (this.#isStopped) return;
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

  // Coming in

  /** Asks for what others have done since the edits that this copy has. */
  async beginSync(): Promise<void> {
    this.#timers.cancel("ask");
    const question: Question = { edits: [] };
    this.#question = question;
    await this.#starting;
    if (this.#question === question && !this.#isStopped) this.host.askSync(this.#seq);
  }

  /** The room doesn't know how the copy came to be, or the edits that it lacks are gone: it goes on from this version. */
  syncFrom(version: number, seq: number, age?: number): void {
    if (!this.#question) return;
    Object.assign(this.#question, { version, age });
    this.#seq = seq;
  }

  /** That was all. */
  async syncNone(seq: number): Promise<void> {
    const question = this.#question;
    if (!question) return;
    const { version, age } = question;
    let found = version === undefined ? undefined : await this.host.readVersion(version).catch(() => null);
    if (this.#question !== question || this.#isStopped) return;
    if (found === null) {
      this.#timers.later("ask", ASK_AGAIN_MS, () => this.host.connected() && void this.beginSync());
      this.host.onSynced(false);
      return;
    }
    if (found && age !== undefined) {
      this.#beginWith(found, Date.now() - age);
      found = undefined;
    }
    this.#takeIn();
    const edits = question.edits.filter((edit) => edit.seq > (this.#seq ?? 0));
    const late = yieldToOthers(this.#inFlight, edits, found, this.#awaySince);
    this.#question = null;
    this.#take(edits, found, late?.edits);
    if (late) {
      this.#inFlight.add(late.texts);
      this.host.onMerged(late.news);
    }
    this.#seq = Math.max(seq, edits.at(-1)?.seq ?? 0);
    this.#goOn();
    this.host.onSynced(true);
  }

  /** All in which the project differs from a version was made on top of that `at` this time, in milliseconds. */
  #beginWith(version: JournalCheckpoint, at: number) {
    const ids = [...version.records.keys(), ...this.#inFlight.document.records.keys()];
    this.#inFlight.begin(version, []);
    this.#device.noteChanged(ids);
    this.#bridge.compareIds(ids);
    this.#inFlight.add(this.#bridge.findChanges(), undefined, at);
  }

  #goOn() {
    this.flush();
    this.#show();
  }

  // Connection

  /** The room can't be reached. What the person does goes out when it can. */
  disconnected(): void {
    if (!this.syncing) this.#awaySince = Date.now();
    this.#question = null;
    this.#inFlight.sendAgain();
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
    // What is on its way may have no place yet: the next page goes on with it.
    if (this.#device.isBehind) (this.world.store as ProjectStore).queue.flushAtEnd();
    this.#isStopped = true;
    this.#timers.stop();
    for (const part of [this.#bridge, this.#colour, this.#undo, this.#device]) part.stop();
  }
}
