import type { LiveEditOp } from "@contracts/live-room";
import { keepUndoInTurn } from "@document/clips";
import {
  checkRowFields,
  isSameJson,
  type JournalCheckpoint,
  localEntityRow,
  type ProjectStore,
  type SharedEntity,
} from "@document/store";
import {
  activateScene,
  EditorTool,
  type EditorWorld,
  hasComponent,
  isLive,
  noneOf,
  queryEntities,
  stackingOrderOf,
} from "@document/world/core";
import { type EntityRow, takeOverRows } from "@document/world/rows";
import { orderedChanges } from "../merge/changes";
import { createWorldEntities } from "./world-entities";

// Between the open project and the document that all in the room share.
//
// What the person changed is found by comparing what was touched. What others changed is put into the project a little
// later, without a step to undo.

interface Around {
  /** All that everybody did. */
  readonly document: JournalCheckpoint;
  /** The person has changed something. */
  onEdited(eid: number): void;
  /** What others did stands in the project. Names entities whose template program changed. */
  onApplied(changedMounts: ReadonlySet<number>): void;
}

/** Drawing reads these without another look. */
const isOutline = ({ paths }: { paths?: unknown }) =>
  Array.isArray(paths) && paths.every((path) => typeof path?.d === "string");

export class WorldBridge {
  readonly entities: ReturnType<typeof createWorldEntities>;

  /** What has to be compared with the document: entities that the person touched, and ids of which nobody is sure. */
  readonly #touched = new Set<number>();
  /** Those of them that nobody has looked at for new letters. */
  readonly #written = new Set<number>();
  readonly #doubtful = new Set<string>();
  /** What became another in the document and doesn't stand in the project yet. */
  readonly #awaited = new Set<string>();
  /** What the project has of that until then: the person changes this, and not what they don't see yet. */
  readonly #shownMeanwhile = new Map<string, SharedEntity | null>();
  /** What the project couldn't take, with what it has of it instead. */
  readonly #refused = new Map<string, SharedEntity | null>();
  /** The scene that the person had open when somebody deleted it, and what they got instead. */
  #lostScene: { id: string; next: number | null } | null = null;
  #isQuiet = false;
  readonly #stopListening: () => void;

  constructor(
    private readonly world: EditorWorld,
    private readonly around: Around,
  ) {
    this.entities = createWorldEntities(world);
    this.#stopListening = (world.store as ProjectStore).queue.onScheduled((eid) => {
      if (this.#isQuiet) {
        const id = world.durableIds.get(eid);
        if (id) this.entities.bind(id, eid);
        return;
      }
      this.#touched.add(eid);
      this.#written.add(eid);
      around.onEdited(eid);
    });
  }

  stop(): void {
    this.#stopListening();
  }

  // What the person changed

  /** Has entities compared with the document, as if the person had touched them. */
  compareIds(ids: Iterable<string>): void {
    for (const id of ids) this.#doubtful.add(id);
  }

  /** What the person has touched since the last look, by durable ids. */
  get touchedIds(): Set<string | undefined> {
    const idOf = (eid: number) => this.world.durableIds.get(eid) ?? this.entities.idBefore(eid);
    return new Set(Array.from(this.#touched, idOf));
  }

  /** Whether the person has deleted something since the last look. */
  get hasDeleted(): boolean {
    const isGone = (eid: number) => !isLive(this.world, eid) && this.entities.idBefore(eid) !== undefined;
    return [...this.#touched].some(isGone);
  }

  /** The texts that the person has touched since this was last asked, by durable ids. */
  writtenTexts(): [id: string, text: string][] {
    const { durableIds, components } = this.world;
    const written = [...this.#written];
    this.#written.clear();
    return written.flatMap((eid) => {
      const [id, text] = [durableIds.get(eid), components.Chars[eid]];
      return id !== undefined && typeof text === "string" ? [[id, text]] : [];
    });
  }

  /** What the person changed since the last look, parents before what lies in them. `isBack` tells that they took it back. */
  findChanges(isBack = false): LiveEditOp[] {
    const ids = new Set(this.#doubtful);
    for (const eid of this.#touched) {
      const [before, now] = [this.entities.idBefore(eid), this.world.durableIds.get(eid)];
      if (before) ids.add(before);
      if (now) {
        ids.add(now);
        this.entities.bind(now, eid);
      }
    }
    this.#touched.clear();
    this.#written.clear();
    this.#doubtful.clear();
    const { records } = this.around.document;
    const shown = new Map(this.#shownMeanwhile);
    const before = {
      get: (id: string) => (shown.has(id) ? (shown.get(id) ?? undefined) : records.get(id)),
    };
    const after = new Map<string, SharedEntity | null>();
    for (const id of ids) {
      const entity = this.entities.read(id);
      if (this.#shownMeanwhile.has(id)) this.#shownMeanwhile.set(id, entity);
      if (this.#refused.has(id) && isSameJson(this.#refused.get(id), entity)) continue;
      this.#refused.delete(id);
      after.set(id, entity);
    }
    return orderedChanges(before, after, isBack);
  }

  /** Runs `work` without taking its changes for the person's. */
  quietly(work: () => void): void {
    const before = this.#isQuiet;
    this.#isQuiet = true;
    try {
      work();
    } finally {
      this.#isQuiet = before;
    }
  }
  get isQuiet(): boolean {
    return this.#isQuiet;
  }

  // What others changed

  /** These may have become others in the document. */
  await(ids: Iterable<string>): void {
    for (const id of ids) this.#awaited.add(id);
  }
  get isBehind(): boolean {
    return this.#awaited.size > 0;
  }
  /** Remembers what the person sees of all that isn't shown yet. */
  keepShown(): void {
    for (const id of this.#awaited) {
      if (!this.#shownMeanwhile.has(id)) this.#shownMeanwhile.set(id, this.entities.read(id));
    }
  }

  /** Brings the project to what the document says. Take in the person's changes first. */
  show(): void {
    const { records } = this.around.document;
    const meant = new Map(Array.from(this.#awaited, (id) => [id, records.get(id) ?? null]));
    this.#awaited.clear();
    this.#shownMeanwhile.clear();
    this.put(meant);
  }

  /** Makes entities of the project what they are meant to be, null for none. */
  put(entities: ReadonlyMap<string, SharedEntity | null>): void {
    const { world } = this;
    const { eidOf, read, noteReading } = this.entities;
    const before: EntityRow[] = [];
    const after: EntityRow[] = [];
    const numbers = new Map<string, number>();
    const numberOf = (id: string) => {
      const known = eidOf(id) ?? numbers.get(id);
      if (known !== undefined) return known;
      // Whoever makes the entity gives it another one.
      if (!entities.get(id)) return undefined;
      numbers.set(id, 2 ** 40 + numbers.size);
      return numbers.get(id);
    };
    for (const [id, meant] of entities) {
      const here = read(id);
      if (isSameJson(meant, here)) continue;
      if (here) before.push(localEntityRow(id, here, numberOf));
      if (meant) after.push(localEntityRow(id, meant, numberOf));
    }
    if (before.length + after.length === 0) return;
    const isOneBack = after.some(({ velkEntityId: id }) => eidOf(id!) === undefined);
    const mounts = new Map(before.map((row) => [row.velkEntityId, row.MountScript]));
    this.quietly(() => {
      try {
        takeOverRows(world, before, after);
        keepUndoInTurn(world);
      } catch (error) {
        this.#putOneByOne(entities, error);
        return;
      }
      this.#followScene();
    });
    for (const { velkEntityId: id } of after) noteReading(id!, entities.get(id!)!);
    const changed = after.filter(
      (row) => row.MountScript && !isSameJson(row.MountScript, mounts.get(row.velkEntityId)),
    );
    this.around.onApplied(new Set(changed.flatMap((row) => eidOf(row.velkEntityId!) ?? [])));
    if (isOneBack) this.#aimAdjustments();
  }

  /**
   * Whoever worked in a scene that somebody deleted goes on there when it comes back, unless they have opened another.
   * Whoever has none open gets the first that comes.
   */
  #followScene() {
    const { world } = this;
    const { scene } = world.selection;
    const back = this.#lostScene && this.entities.eidOf(this.#lostScene.id);
    const isGone = scene !== null && !isLive(world, scene);
    if (isGone || (scene === null && !back)) {
      const isScene = (eid: number) => hasComponent(world, eid, world.components.Scene);
      const next = stackingOrderOf(world, null).find(isScene) ?? null;
      const id = isGone && this.entities.idBefore(scene);
      if (id) this.#lostScene = { id, next };
      activateScene(world, next);
    } else if (back) {
      if (scene === this.#lostScene!.next) activateScene(world, back);
      this.#lostScene = null;
    }
  }

  /** Something is there again: adjustments may have aimed at it once, or were meant to before it came. */
  #aimAdjustments() {
    const { AdjustTargets, Deleted } = this.world.components;
    const meant = new Map<string, SharedEntity | null>();
    for (const eid of queryEntities(this.world, [AdjustTargets, noneOf(Deleted)])) {
      const id = this.entities.idBefore(eid);
      const entity = id && !this.#touched.has(eid) && this.around.document.records.get(id);
      if (entity) meant.set(id, entity);
    }
    this.put(meant);
  }

  /** One that can't be shown must not keep the others from it, nor count as changed or deleted here. */
  #putOneByOne(entities: ReadonlyMap<string, SharedEntity | null>, error: unknown) {
    const [only, ...others] = entities;
    if (only && others.length === 0) {
      const [id, meant] = only;
      console.error("[velk/live-edits] could not apply a teammate's change", id, error);
      if (meant) this.#refused.set(id, this.entities.read(id));
      return;
    }
    const done = new Set<string>();
    const put = (id: string) => {
      if (done.has(id)) return;
      done.add(id);
      const entity = entities.get(id)!;
      if (entity?.parentId && entities.has(entity.parentId)) put(entity.parentId);
      this.put(new Map([[id, entity]]));
    };
    for (const id of entities.keys()) put(id);
  }

  /** Whether the project can take the values of an operation. */
  canHold(op: LiveEditOp): boolean {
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
      return false;
    }
  }

  /**
   * A text that the person writes in just now stays when somebody else deletes it: their words would go without one, and
   * their next letters would be commands. Answers what keeps it, to be added as the person's own edit.
   */
  keepWritten(ops: readonly LiveEditOp[]): LiveEditOp[] {
    const { components, selection } = this.world;
    if (selection.tool !== EditorTool.TEXT_EDIT) return [];
    const { records } = this.around.document;
    const written = new Set(
      queryEntities(this.world, [components.Selected, components.Chars]).map(this.entities.idBefore),
    );
    const isWritten = (id: string | null): boolean =>
      id !== null && (written.has(id) || isWritten(records.get(id)?.parentId ?? null));
    const kept = ops.flatMap((op) => {
      const entity = op.k === "del" && isWritten(op.e) && records.get(op.e);
      return entity ? [[op.e, entity] as const] : [];
    });
    return orderedChanges(new Map(), new Map(kept));
  }
}
