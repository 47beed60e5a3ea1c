import type { EntityRow } from "@document/world/rows";
import { unwrap } from "idb";
import type { ProjectDatabase } from "../project-database";

/** How entities that changed still stand on disk, until their new rows are there. */
export class EarlierRows {
  readonly #rows = new Map<number, EntityRow | null>();
  readonly #unread = new Set<number>();
  #reading: Promise<void> | null = null;

  /** `areNeeded` tells whether anybody is going to ask for them. */
  constructor(
    private readonly openDatabase: () => Promise<ProjectDatabase>,
    private readonly areNeeded: () => Promise<boolean>,
  ) {}

  /** An entity is about to be written. */
  note(eid: number): void {
    if (this.#rows.has(eid)) return;
    this.#unread.add(eid);
    this.#reading ??= this.#read();
  }

  async #read() {
    try {
      while (await this.areNeeded()) {
        const eids = [...this.#unread];
        this.#unread.clear();
        const { store, done } = (await this.openDatabase()).transaction("entities");
        const entities = unwrap(store) as unknown as IDBObjectStore;
        for (const eid of eids) {
          const request = entities.get(String(eid));
          request.onsuccess = () => this.#rows.set(eid, request.result ?? null);
        }
        await done;
        if (this.#unread.size === 0) return;
      }
      this.#unread.clear();
    } catch (error) {
      console.warn("[velk/collaboration] stored layers could not be read", error);
    } finally {
      // In the same moment as the last look for more: what is noted next begins another reading.
      this.#reading = null;
    }
  }

  /** Settles when all that were noted are read. */
  async ready(): Promise<void> {
    await this.#reading;
  }

  /** Null for an entity that had no row, undefined for one of which nobody knows. */
  get(eid: number): EntityRow | null | undefined {
    return this.#rows.get(eid);
  }

  /** The new row is written. */
  forget(eid: number): void {
    this.#rows.delete(eid);
  }
}
