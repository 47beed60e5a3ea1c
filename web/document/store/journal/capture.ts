import type { LiveEditOp } from "@contracts/live-room";
import type { EntityRow } from "@document/world/rows";
import { type ProjectDatabase, writeTogether } from "../project-database";
import { SCRATCH_PROJECT_ID } from "../project-ids";
import { isSameJson } from "./canonical";
import { EarlierRows } from "./earlier-rows";
import { type KeptText, keepText, type NamedText } from "./letters";
import { type SharedEntity, shareEntityRow, shareEntityRows } from "./shared-entity";

// What all who work on the project have of it, as far as this device's copy is another one. Each layer that differs stands
// here as all have it. Without an entry both have the same.

export interface JournalRow {
  /** An entity's durable id, the place of a media record, the id of an edit, a text's with a mark, or `HEAD`. */
  id: string;
  /** In the first entry: all edits of the project's room up to this one are in what all have. */
  seq?: number | undefined;
  eid?: number;
  /** As all have it, null for not at all. Absent where nobody could say, as when the page ended at once. */
  known?: SharedEntity | null;
  /** What the person made of it is in edits that stand here, too. All else in which it differs is this device's. */
  isInEdits?: true;
  /** An edit of the person's own that has no place in the room yet. They stand in the order of `place`. */
  ops?: readonly LiveEditOp[];
  place?: number;
  /** A text in which several people wrote, with the names of its letters as these travel. */
  text?: KeptText;
  /** When the person changed it here last. */
  changedAt?: number;
}

/** Whether an entry tells of something that nobody else has. */
export const isOwnWork = ({ eid, isInEdits, ops, id }: JournalRow): boolean =>
  (eid !== undefined && !isInEdits) || ops !== undefined || id.includes("/");

/** Stands in every journal: without it nothing was ever known to others. */
export const HEAD: JournalRow = { id: "head" };

/** Stands in the journal while the person gave the canvas a colour of which nobody else knows. */
export const CANVAS_COLOUR = "world/background";

export const textKey = (id: string) => `text:${id}`;

/** What all in the project's room have, as an open page knows it. */
export interface RoomCopy {
  /** Up to which edit; undefined for a copy that was never in the room. */
  seq(): number | undefined;
  /** Takes in what the person has done until now: it goes to the disk under the name by which others get it. */
  takeIn(): void;
  /** Entities that may have become others, here or for all, since the journal was written. */
  readonly changed: Set<string>;
  /** The person's own edits that have no place there yet. */
  edits(): readonly { id: string; ops: readonly LiveEditOp[]; at: number }[];
  /** An entity as all have it, null for not at all. */
  find(id: string): SharedEntity | null;
  findText(id: string): NamedText | undefined;
  /** Whether the disk has it like that, once all of the open project is there. */
  isShown(id: string): boolean;
  /** What the person made and can't go to the others. */
  readonly untold: ReadonlySet<string>;
  /** Numbers and ids as they were last, also after the entity is gone. */
  eidOf(id: string): number | undefined;
  idOf(eid: number): string | undefined;
}

interface Batch {
  rows: ReadonlyMap<string, EntityRow>;
  deletes: ReadonlySet<string>;
  /** `store/key` each. */
  media: Iterable<string>;
  /** Entities that have changed again, or whose edit is still going on. */
  waiting?: ReadonlySet<number>;
}

/** Belongs in the transaction that writes the batch. */
export interface JournalChange {
  puts: JournalRow[];
  removed: string[];
  /** It is on disk. */
  finish(): void;
}
const NOTHING: JournalChange = { puts: [], removed: [], finish() {} };

export class EntityJournal {
  /** Null while the project isn't open in its room. */
  room: RoomCopy | null = null;

  /** Null for a project that no account has: all of it is unknown to others. Undefined until it was read. */
  #listed: Map<string, JournalRow> | null | undefined;
  #opening: Promise<void> | null = null;
  readonly #earlier: EarlierRows;
  /** Entities that changed and of which the journal isn't surely right. */
  readonly #unsure = new Set<string>();
  readonly #texts = new Map<string, NamedText>();
  /** Own edits that may stand on the disk. */
  readonly #edits = new Set<string>();
  #place = 0;
  /** Changes that are on their way to the disk, or failed: what stands there isn't known meanwhile. */
  #unfinished = 0;

  constructor(
    readonly projectId: string,
    private readonly openDatabase: () => Promise<ProjectDatabase>,
  ) {
    this.#earlier = new EarlierRows(openDatabase, async () => (await this.read()) !== null);
  }

  #open(): Promise<void> {
    this.#opening ??= (async () => {
      const rows = (await (await this.openDatabase()).getAll("journal")) as JournalRow[];
      const isKept = rows.some(({ id }) => id === HEAD.id);
      this.#listed = isKept ? new Map(rows.map((row) => [row.id, row])) : null;
      for (const { id, ops } of rows) if (ops) this.#edits.add(id);
      this.#place = Math.max(0, ...rows.map(({ place = 0 }) => place));
    })().catch((error) => {
      this.#opening = null;
      throw error;
    });
    return this.#opening;
  }

  /** An entity is about to be written: keeps how it stands on disk. */
  note(eid: number): void {
    const isKnown = this.room !== null || this.projectId === SCRATCH_PROJECT_ID;
    if (!isKnown && this.#listed !== null) this.#earlier.note(eid);
  }

  /** Settles when it is known how all that waits to be written stands on disk. */
  ready(): Promise<void> {
    return this.#earlier.ready();
  }

  /** Whether all have something else by now than the journal says. */
  get isBehind(): boolean {
    const { room } = this;
    if (!room || !this.#listed) return false;
    return room.changed.size + this.#unsure.size > 0 || room.seq() !== this.#listed.get(HEAD.id)?.seq;
  }

  /** What a batch of writes changes here. */
  capture(batch: Batch, idOf: (eid: number) => string | undefined): JournalChange {
    const listed = this.#listed;
    if (!listed) return NOTHING;
    const change = { puts: [], removed: [], finish() {} } as JournalChange;
    const done = this.room
      ? this.#captureRoom(this.room, batch, listed, change)
      : this.#captureAlone(batch, listed, change, idOf);
    this.#unfinished++;
    change.finish = () => {
      this.#unfinished = 0;
      for (const row of change.puts) listed.set(row.id, row);
      for (const id of change.removed) listed.delete(id);
      done();
    };
    return change;
  }

  #captureRoom(
    room: RoomCopy,
    { rows, deletes, waiting }: Batch,
    listed: ReadonlyMap<string, JournalRow>,
    { puts, removed }: JournalChange,
  ) {
    room.takeIn();
    for (const id of room.changed) this.#unsure.add(id);
    room.changed.clear();
    for (const { velkEntityId: id } of rows.values()) if (id) this.#unsure.add(id);
    for (const eid of [...deletes].map(Number)) {
      const id = room.idOf(eid);
      if (id) this.#unsure.add(id);
    }
    const looked = [...this.#unsure];
    const isUnsure = this.#unfinished > 0;
    for (const id of looked) {
      const eid = room.eidOf(id);
      const isWritten = eid === undefined || !waiting?.has(eid);
      if (isWritten && room.isShown(id)) {
        if (isUnsure || listed.has(id)) removed.push(id);
      } else {
        const row: JournalRow = { id, eid: eid ?? 0, known: room.find(id) };
        if (!room.untold.has(id)) row.isInEdits = true;
        if (isUnsure || !isSameJson(row, listed.get(id))) puts.push(row);
      }
      const named = room.findText(id);
      if (!isUnsure && named === this.#texts.get(id)) continue;
      const key = textKey(id);
      if (named) {
        puts.push({ id: key, text: keepText(id, named) });
      } else if (isUnsure || listed.has(key)) removed.push(key);
    }
    const edits = new Set<string>();
    for (const { id, ops, at } of room.edits()) {
      edits.add(id);
      if (isUnsure || listed.get(id)?.ops !== ops)
        puts.push({ id, ops, place: ++this.#place, changedAt: at });
    }
    for (const id of this.#edits) if (!edits.has(id)) removed.push(id);
    // An edit holds it by now. The next page would take it for a new choice.
    if (listed.has(CANVAS_COLOUR)) removed.push(CANVAS_COLOUR);
    for (const id of edits) this.#edits.add(id);
    const seq = room.seq();
    if (isUnsure || seq !== listed.get(HEAD.id)?.seq) puts.push({ ...HEAD, seq });
    const texts = new Map(looked.map((id) => [id, room.findText(id)]));
    return () => {
      for (const id of removed) this.#edits.delete(id);
      for (const id of looked) if (!room.changed.has(id)) this.#unsure.delete(id);
      for (const [id, text] of texts)
        if (text) this.#texts.set(id, text);
        else this.#texts.delete(id);
    };
  }

  /** Nobody tells what all have: it is what stood on the disk before. */
  #captureAlone(
    { rows, deletes, media }: Batch,
    listed: ReadonlyMap<string, JournalRow>,
    { puts }: JournalChange,
    idOf: (eid: number) => string | undefined,
  ) {
    const changedAt = Date.now();
    const idBefore = (eid: number) => this.#earlier.get(eid)?.velkEntityId ?? idOf(eid);
    const note = (id: string, eid: number, now: EntityRow | null, before: EntityRow | null | undefined) => {
      // Rows are also written again as they were.
      if (before !== undefined && isSameJson(before, now)) return;
      const was = before && shareEntityRow(before, idBefore);
      const { isInEdits: _, ...known } = listed.get(id) ?? { id, ...(was !== undefined && { known: was }) };
      puts.push({ ...known, eid, changedAt });
    };
    const visit = (eid: number, now: EntityRow | null) => {
      const before = this.#earlier.get(eid);
      // Numbers are used again.
      const isOther = now && before && before.velkEntityId !== now.velkEntityId;
      const gone = now && !isOther ? undefined : (before?.velkEntityId ?? idOf(eid));
      if (gone && before !== null) note(gone, eid, null, before);
      if (now?.velkEntityId) note(now.velkEntityId, eid, now, isOther ? null : before);
    };
    for (const row of rows.values()) visit(row.eid, row);
    for (const id of deletes) visit(Number(id), null);
    // The others in the room get files at once.
    for (const id of media) puts.push({ id, changedAt });
    return () => {
      for (const { eid } of rows.values()) this.#earlier.forget(eid);
      for (const id of deletes) this.#earlier.forget(Number(id));
    };
  }

  /** What it changes here that the canvas gets another colour. */
  async captureColour(): Promise<JournalChange> {
    await this.#open();
    const media = [CANVAS_COLOUR];
    return this.capture({ rows: new Map(), deletes: new Set(), media }, () => undefined);
  }

  /** What differs from what others know; null when nobody can tell. Write all changes first. */
  async read(): Promise<ReadonlyMap<string, JournalRow> | null> {
    await this.#open();
    return this.#listed ?? null;
  }

  /** The account has these rows, which were read at `savedAt`. Nothing may be written meanwhile. */
  async checkpoint(saved: readonly EntityRow[], savedAt: number): Promise<void> {
    await this.#open();
    // The room is further than any save.
    if (this.#listed?.get(HEAD.id)?.seq !== undefined) return;
    const database = await this.openDatabase();
    const here = (await database.getAll("entities")) as EntityRow[];
    const media = [...(this.#listed?.values() ?? [])].filter(
      ({ id, changedAt = 0 }) => id.includes("/") && changedAt > savedAt,
    );
    const times = new Map(this.#listed);
    const next = [...beginEntityJournal(here, saved), ...media].map((row) => {
      const changedAt = times.get(row.id)?.changedAt;
      return changedAt === undefined ? row : { ...row, changedAt };
    });
    await writeTogether(database, ["journal"], function* (transaction) {
      const journal = transaction.objectStore("journal");
      yield journal.clear();
      for (const row of next) yield journal.put(row);
    });
    this.#listed = new Map(next.map((row) => [row.id, row]));
  }
}

/** The journal of a copy that is put in place, while the account has the `known` rows. */
export function beginEntityJournal(
  entities: readonly EntityRow[],
  known: readonly EntityRow[],
): JournalRow[] {
  if (entities === known) return [HEAD];
  const [now, before] = [shareEntityRows(entities), shareEntityRows(known)];
  const eids = new Map(entities.map(({ eid, velkEntityId }) => [velkEntityId, eid]));
  const changed = [...new Set([...now.keys(), ...before.keys()])].filter(
    (id) => !isSameJson(now.get(id), before.get(id)),
  );
  return [HEAD, ...changed.map((id) => ({ id, eid: eids.get(id) ?? 0, known: before.get(id) ?? null }))];
}
