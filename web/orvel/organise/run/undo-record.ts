interface SavedItem {
  board: string;
  item: string;
}
export interface CreatedBoard {
  board: string;
  name: string;
}
interface RenamedBoard {
  board: string;
  from: string;
  to: string;
  /** What it is called on its way back, while another board still has its old name. */
  detour?: string;
}
export interface DeletedBoard {
  board: string;
  name: string;
  private: boolean;
  unlisted?: true;
  /** Who else could add to it. */
  people?: string[];
  /** Ids of all that was on it, the newest first. */
  items: string[];
  /** The board that is made in its place gets this id, however often that is tried. */
  operationId?: string;
  restoredAs?: string;
  relisted?: true;
}

/** What a plan has really changed, as far as it isn't taken back. */
export interface OrganiseUndoRecord {
  created: CreatedBoard[];
  added: SavedItem[];
  removed: SavedItem[];
  renamed: RenamedBoard[];
  deleted: DeletedBoard[];
  /** Ids of the person's boards before the first of them was deleted or put in another place, and as the plan left them. */
  previousOrder?: string[];
  nextOrder?: string[];
}

export const emptyUndoRecord = (): OrganiseUndoRecord => ({
  created: [],
  added: [],
  removed: [],
  renamed: [],
  deleted: [],
});
export const isUndoRecordEmpty = (record: OrganiseUndoRecord): boolean =>
  !record.previousOrder &&
  [record.created, record.added, record.removed, record.renamed, record.deleted].every(
    ({ length }) => length === 0,
  );
