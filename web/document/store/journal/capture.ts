import type { EditorWorld } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { type ProjectDatabase, writeTogether } from "../project-database";
import { SCRATCH_PROJECT_ID } from "../project-ids";
import { isSameJson } from "./canonical";
import { EarlierRows } from "./earlier-rows";
import { type SharedEntity, shareEntityRow, shareEntityRows } from "./shared-entity";

// What this device changed of a project that nobody else knows yet. Each layer that differs from what the account or the
// others in the project's room have last had stands here as they have it. Without an entry both have the same.

/** How far a copy goes in what is done together in a room: all edits up to `all` are in it, and none after `last`. */
export interface PlaceInRoom {
  room: number;
  all: number;
  last: number;
}

/** The newest edit of each page in a room, by the prefix of its ids. */
export type ArrivedEdits = Readonly<Record<string, number>>;

/** Whether an edit is among those that came to somebody. */
export function hasArrived(edit: string, got: ArrivedEdits): boolean {
  const [page, count] = edit.split("-") as [string, string];
  return Number(count) <= (got[page] ?? 0);
}

/** The newest edits of two copies. */
export function joinEdits(one: ArrivedEdits, other: ArrivedEdits): ArrivedEdits {
  const newest = ([page, count]: [string, number]) => [page, Math.max(count, one[page] ?? 0)] as const;
  return { ...one, ...Object.fromEntries(Object.entries(other).map(newest)) };
}

/** Some edits of a room that changed an entity together, and how they found it; null for not at all. */
export interface RoomStep {
  id: string;
  edits: ArrivedEdits;
  before: SharedEntity | null;
  /** They left nothing of it. */
  isDeletion?: true;
  at: number;
  /** The account's first version that surely has them. */
  savedIn?: number;
}

/** What a copy has of a room, and the newest steps to that: whoever lacks them hasn't deleted what they made. */
export interface RoomPast {
  got: ArrivedEdits;
  steps: readonly RoomStep[];
  /** Texts in which several people wrote, with the names of their letters as these travel. */
  texts?: readonly { id: string; text: string; l: string; w: readonly string[] }[];
}

export interface JournalRow {
  /** An entity's durable id, the place of a media record, or `HEAD`. */
  id: string;
  /** Stands in the first entry, once others have worked on the project at the same time. */
  place?: PlaceInRoom;
  /** Stands there, too. */
  past?: RoomPast;
  eid?: number;
  /** As the others have it, null for not at all. Absent where nobody could say, as when the page ended at once. */
  known?: SharedEntity | null;
  /** The edit by which the room has it as it is here, if that arrived. In the first entry the newest one of this device. */
  sent?: string | undefined;
  /** As the room has it if all arrived that was sent, where it is another one or gone here. Null for not at all. */
  lost?: SharedEntity | null | undefined;
  /** The edit by which it became that. */
  by?: string | undefined;
  /** When the person changed it here last. What was deleted together was so at one moment. */
  changedAt?: number;
}

/** Stands in every journal: without it nothing was ever known to others. */
export const HEAD: JournalRow = { id: "head" };

/** Stands in the journal while the person gave the canvas a colour of which nobody else knows. */
export const CANVAS_COLOUR = "world/background";

interface Batch {
  rows: ReadonlyMap<string, EntityRow>;
  deletes: ReadonlySet<string>;
  /** `store/key` each. */
  media: Iterable<string>;
  /** Whether these are all the changes that there are; absent where it says nothing of the layers. */
  isAll?: boolean;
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
  /**
   * Tells what the others in the project's room have of an entity, null for nothing; undefined while nobody else is
   * there.
   */
  askRoom: ((id: string) => SharedEntity | null | undefined) | null = null;
  /** Names the edit that is on its way to the others, if they have an entity like this by it. */
  findSent: ((id: string, own: () => SharedEntity | null) => string | undefined) | null = null;
  /** Names the newest edit that went to the room from here, or the one that changed an entity last there. */
  findNewest: ((id?: string) => string | undefined) | null = null;
  /** Tells what the room has of an entity if all arrived that was sent, null for nothing. */
  findHeard: ((id: string) => SharedEntity | null | undefined) | null = null;
  /** Tells what others may still have of an entity that was deleted here. */
  findLost: ((id: string) => SharedEntity | undefined) | null = null;
  /** Tells which entities such edits changed. */
  findUnconfirmed: (() => { world: EditorWorld; eids: Iterable<number> } | null) | null = null;
  /**
   * Tells how far the open project goes in its room; null when nobody can tell, undefined when nothing of the room has
   * come into it.
   */
  findPlace: (() => PlaceInRoom | null | undefined) | null = null;
  /** Tells what the open project has of its room, if anybody can. */
  findPast: (() => RoomPast | undefined) | null = null;

  /** Null for a project that no account has: all of it is unknown to others. Undefined until it was read. */
  #listed: Map<string, JournalRow> | null | undefined;
  #opening: Promise<void> | null = null;
  readonly #earlier: EarlierRows;
  /** What the room told of rows that are written again when it can't be asked any more. */
  readonly #told = new WeakMap<EntityRow, JournalRow | null>();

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
    })().catch((error) => {
      this.#opening = null;
      throw error;
    });
    return this.#opening;
  }

  /** An entity is about to be written: keeps how it stands on disk. */
  note(eid: number): void {
    if (this.projectId !== SCRATCH_PROJECT_ID && this.#listed !== null) this.#earlier.note(eid);
  }

  /** Settles when it is known how all that waits to be written stands on disk. */
  ready(): Promise<void> {
    return this.#earlier.ready();
  }

  /** Whether others are known to have something else of an entity, or nothing. */
  lists(id: string): boolean {
    return this.#listed?.has(id) ?? false;
  }

  /** What a batch of writes changes here. */
  capture({ rows, deletes, media, isAll }: Batch, idOf: (eid: number) => string | undefined): JournalChange {
    const listed = this.#listed;
    if (!listed) return NOTHING;
    const change: JournalChange = {
      puts: [],
      removed: [],
      finish: () => this.#finish(change, rows, deletes),
    };
    const at = Date.now();
    const idBefore = (eid: number) => this.#earlier.get(eid)?.velkEntityId ?? idOf(eid);
    const note = (id: string, eid: number, now: EntityRow | null, before: EntityRow | null | undefined) => {
      const told = now && !this.findSent ? this.#told.get(now) : undefined;
      const count = change.puts.length;
      if (told) change.puts.push(told);
      if (told === undefined) ask(id, eid, now, before);
      if (now && this.findSent) this.#told.set(now, change.puts[count] ?? null);
    };
    const ask = (id: string, eid: number, now: EntityRow | null, before: EntityRow | null | undefined) => {
      const others = this.askRoom?.(id);
      const own = () => now && shareEntityRow(now, idOf);
      const sent = this.findSent?.(id, own);
      const known = listed.get(id);
      const heard = now && !sent ? this.findHeard?.(id) : undefined;
      const isKnown = isSameJson(heard, others === undefined ? known?.known : others);
      const lost = now ? (isKnown ? undefined : heard) : this.findLost?.(id);
      const by = lost === undefined ? undefined : this.findNewest?.(id);
      // Rows are also written again as they were.
      const isSame = before !== undefined && isSameJson(before, now);
      const changedAt = (isSame && known?.changedAt) || at;
      const row = {
        id,
        eid,
        ...(sent && { sent }),
        ...(lost !== undefined && { lost, ...(by && { by }) }),
        changedAt,
      };
      if (others !== undefined) {
        if (lost !== undefined || !isSameJson(own(), others)) change.puts.push({ ...row, known: others });
        else if (known) change.removed.push(id);
      } else if (!known) {
        const was = before && shareEntityRow(before, idBefore);
        change.puts.push({ ...row, ...(was !== undefined && { known: was }) });
      } else {
        const next = { ...known, sent, lost, by, changedAt };
        if (!isSameJson(known, next)) change.puts.push(next);
      }
    };
    const visit = (eid: number, now: EntityRow | null) => {
      const before = this.#earlier.get(eid);
      // Numbers are used again.
      const isOther = now && before && before.velkEntityId !== now.velkEntityId;
      const gone = now && !isOther ? undefined : (before?.velkEntityId ?? idOf(eid));
      // What was deleted before it was written may have reached others.
      if (gone && (before !== null || this.findLost?.(gone))) note(gone, eid, null, before);
      if (now?.velkEntityId) note(now.velkEntityId, eid, now, isOther ? null : before);
    };
    for (const row of rows.values()) visit(row.eid, row);
    for (const id of deletes) visit(Number(id), null);
    // The others in the room get files at once.
    for (const place of media)
      if (this.askRoom?.(place) === undefined) change.puts.push({ id: place, changedAt: at });
    const head = isAll !== undefined && this.#captureHead(listed, isAll);
    if (head) change.puts.push(head);
    return change;
  }

  /** The first entry, when the copy comes further in the room by a batch. */
  #captureHead(listed: ReadonlyMap<string, JournalRow>, isAll: boolean): JournalRow | null {
    const head = listed.get(HEAD.id) ?? HEAD;
    const next = this.#capturePlace(head, isAll);
    const sent = (isAll && this.findNewest?.()) || head.sent;
    if (!next && sent === head.sent) return null;
    return { ...(next ?? head), ...(sent && { sent }) };
  }

  #capturePlace({ place: before, past: pastBefore }: JournalRow, isAll: boolean): JournalRow | null {
    const place = this.findPlace?.();
    if (place === undefined || (place === null && !before)) return null;
    const known = pastBefore && { past: pastBefore };
    if (place === null) return { ...HEAD, ...known };
    const all = isAll ? place.all : before?.room === place.room ? before.all : 0;
    const next = { ...place, all };
    const past = this.findPast?.();
    if (isSameJson(before, next) && isSameJson(pastBefore?.texts, past?.texts)) return null;
    if (!past) return { ...HEAD, place: next, ...known };
    return { ...HEAD, place: next, past: isAll ? past : { ...past, got: pastBefore?.got ?? {} } };
  }

  /** What it changes here that the canvas gets another colour. */
  async captureColour(): Promise<JournalChange> {
    await this.#open();
    const change = this.capture(
      { rows: new Map(), deletes: new Set(), media: [CANVAS_COLOUR] },
      () => undefined,
    );
    const { finish } = change;
    return {
      ...change,
      finish: () => {
        finish();
        // The others may have got it while it was written.
        if (this.askRoom?.(CANVAS_COLOUR) !== undefined) void this.forget([CANVAS_COLOUR]).catch(() => {});
      },
    };
  }

  #finish({ puts, removed }: JournalChange, rows: Batch["rows"], deletes: Batch["deletes"]) {
    for (const row of puts) this.#listed?.set(row.id, row);
    for (const id of removed) this.#listed?.delete(id);
    for (const { eid } of rows.values()) this.#earlier.forget(eid);
    for (const id of deletes) this.#earlier.forget(Number(id));
  }

  /** What differs from what others know; null when nobody can tell. Write all changes first. */
  async read(): Promise<ReadonlyMap<string, JournalRow> | null> {
    await this.#open();
    return this.#listed ?? null;
  }

  /**
   * The room has the deletion of these, and whoever comes in there hears of it. `isAll` tells that nothing waits to be
   * written.
   */
  async noteSent(ids: readonly string[], isAll: boolean): Promise<void> {
    const head = this.#listed && this.#captureHead(this.#listed, isAll);
    const rows: JournalRow[] = ids.flatMap((id) => {
      const row = this.#listed?.get(id);
      const sent = row && this.findSent?.(id, () => null);
      return sent && sent !== row.sent ? { ...row, sent } : [];
    });
    if (head) rows.push(head);
    if (rows.length === 0) return;
    for (const row of rows) this.#listed?.set(row.id, row);
    await writeTogether(await this.openDatabase(), ["journal"], function* (transaction) {
      for (const row of rows) yield transaction.objectStore("journal").put(row);
    });
  }

  /** Others have heard what became of these. */
  async forget(ids: readonly string[]): Promise<void> {
    const gone = ids.filter((id) => this.#listed?.has(id));
    if (gone.length === 0) return;
    for (const id of gone) this.#listed?.delete(id);
    await this.#writePast(gone);
  }

  /** Entries that go, and the one write that takes them along: two at once would each find the other's. */
  readonly #forgotten = new Set<string>();
  #forgetting: Promise<void> | null = null;

  /** What others heard is past now. */
  #writePast(gone: readonly string[]): Promise<void> {
    for (const id of gone) this.#forgotten.add(id);
    this.#forgetting ??= this.#writeForgotten().finally(() => {
      this.#forgetting = null;
    });
    return this.#forgetting;
  }

  async #writeForgotten(): Promise<void> {
    for (let isDone = false; !isDone; ) {
      const gone = [...this.#forgotten].filter((id) => !this.#listed?.has(id));
      this.#forgotten.clear();
      const head = this.#listed?.get(HEAD.id);
      const past = head?.past && this.findPast?.();
      const next = past && { ...head, past: { ...past, got: head.past!.got } };
      if (next) this.#listed?.set(HEAD.id, next);
      await writeTogether(await this.openDatabase(), ["journal"], function* (transaction) {
        const journal = transaction.objectStore("journal");
        for (const id of gone) yield journal.delete(id);
        if (next) yield journal.put(next);
      });
      // A batch that was on its way may have just written that the copy goes further.
      isDone = this.#forgotten.size === 0 && (!next || this.#listed?.get(HEAD.id) === next);
    }
  }

  /** The account has these rows, which were read at `savedAt`. Nothing may be written meanwhile. */
  async checkpoint(saved: readonly EntityRow[], savedAt: number): Promise<void> {
    await this.#open();
    const database = await this.openDatabase();
    const ids = new Map(saved.map((row) => [row.eid, row.velkEntityId]));
    const rows = new Map(saved.map((row) => [row.velkEntityId, row]));
    const next = new Map<string, JournalRow>([[HEAD.id, this.#listed?.get(HEAD.id) ?? HEAD]]);
    const listed = [...(this.#listed?.values() ?? [])].filter(({ id }) => id !== HEAD.id);
    for (const row of listed) {
      const { id, eid, changedAt = 0 } = row;
      if (eid === undefined) {
        if (changedAt > savedAt) next.set(id, row);
        continue;
      }
      // The room is further than any save.
      if (this.askRoom?.(id) !== undefined) {
        next.set(id, row);
        continue;
      }
      const known = rows.get(id);
      const here = await database.get("entities", String(eid));
      if (isSameJson(known, here?.velkEntityId === id ? here : undefined)) continue;
      next.set(id, {
        id,
        eid: eid!,
        known: known ? shareEntityRow(known, (of) => ids.get(of)) : null,
        ...(changedAt && { changedAt }),
      });
    }
    await writeTogether(database, ["journal"], function* (transaction) {
      const journal = transaction.objectStore("journal");
      for (const { id } of listed) if (!next.has(id)) yield journal.delete(id);
      for (const row of next.values()) yield journal.put(row);
    });
    this.#listed = next;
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
