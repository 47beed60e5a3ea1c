import type { EntityRow } from "@document/world/rows";
import type { Fields } from "./fields";

/** Where a record stands: its parent, and its place among those of its kind. */
export const under = (parent: number, index: number): Fields => ({ ChildOf: parent, ItemIndex: index });

/** The rows of the document that a copied layer becomes. */
export class DesignRecords {
  readonly all: EntityRow[] = [];
  private readonly rows = new Map<number, EntityRow>();
  private nextId = 1;

  add(fields: Fields): number {
    const eid = this.nextId++;
    const row: EntityRow = { ...fields, id: `figma-${eid}`, eid };
    this.all.push(row);
    this.rows.set(eid, row);
    return eid;
  }

  get(eid: number): EntityRow {
    return this.rows.get(eid)!;
  }
}
