import { type EditorWorld, entityExists } from "@document/world/core";
import { type EntityRow, serializeEntityRow } from "@document/world/rows";
import { storedAsset } from "./stored-media";

/** What a project keeps beside its layers. */
export type MediaStore = "assets" | "folders" | "fonts";
interface MediaChange {
  store: MediaStore;
  key: string;
  /** Absent once the project no longer has it. */
  record?: object;
}

/** What goes to the disk together. */
export interface Batch {
  rows: ReadonlyMap<string, EntityRow>;
  deletes: ReadonlySet<string>;
  media: ReadonlyMap<string, MediaChange>;
}

function currentRecord(world: EditorWorld, store: MediaStore, key: string): object | undefined {
  if (store === "fonts") return world.fonts.find(({ source }) => source === key);
  if (store === "folders") return world.folders.get(key);
  const asset = world.assets.get(key);
  return asset && storedAsset(asset);
}

/** What changed in a project since it was last written: first only what it was, then the rows as they are to be. */
export class PendingChanges {
  readonly puts = new Map<string, EntityRow>();
  readonly deletes = new Set<string>();
  readonly media = new Map<string, MediaChange>();
  /** Entities that changed and whose rows aren't taken yet, and whether they are to have one. */
  readonly #changed = new Map<number, boolean>();
  readonly #changedMedia = new Map<string, MediaChange>();

  note(eid: number, stays: boolean): void {
    this.#changed.set(eid, stays);
  }

  noteMedia(store: MediaStore, key: string): void {
    this.#changedMedia.set(`${store}/${key}`, { store, key });
  }

  get hasRows(): boolean {
    return this.puts.size > 0 || this.deletes.size > 0 || this.media.size > 0;
  }

  get isEmpty(): boolean {
    return !this.hasRows && this.#changed.size === 0 && this.#changedMedia.size === 0;
  }

  /** The entities of which something is still to be written. */
  *entities(): Generator<number> {
    yield* this.#changed.keys();
    for (const id of this.puts.keys()) yield Number(id);
    for (const id of this.deletes) yield Number(id);
  }

  /** Takes the rows of all that changed as they are now. */
  takeRows(world: EditorWorld): void {
    for (const [eid, stays] of this.#changed) {
      const id = String(eid);
      if (stays && entityExists(world, eid)) {
        this.deletes.delete(id);
        this.puts.set(id, serializeEntityRow(world, eid));
      } else {
        this.puts.delete(id);
        this.deletes.add(id);
      }
    }
    for (const [place, { store, key }] of this.#changedMedia) {
      this.media.set(place, { store, key, record: currentRecord(world, store, key) });
    }
    this.#changed.clear();
    this.#changedMedia.clear();
  }

  /** Hands over the rows. The entities that are `waiting` have changed again since. */
  handOver(): { batch: Batch; waiting: ReadonlySet<number> } {
    const batch = { rows: new Map(this.puts), deletes: new Set(this.deletes), media: new Map(this.media) };
    this.puts.clear();
    this.deletes.clear();
    this.media.clear();
    return { batch, waiting: new Set(this.#changed.keys()) };
  }

  /** Takes back what could not be written. Newer states of the same entities win over those of the batch. */
  putBack({ rows, deletes, media }: Batch): void {
    for (const [id, row] of rows) if (!this.puts.has(id) && !this.deletes.has(id)) this.puts.set(id, row);
    for (const id of deletes) if (!this.puts.has(id)) this.deletes.add(id);
    for (const [place, change] of media) if (!this.media.has(place)) this.media.set(place, change);
  }
}
