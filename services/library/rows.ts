import { mediaAddress } from "../objects";

export interface LibraryRow {
  id: string;
  path: string;
  name: string;
  mime: string;
  thumb_key: string | null;
  meta: object;
  created_at: Date;
  deleted_at: Date | null;
  size: number;
}

/** A file of the library as pages read it. */
export const describeRow = (origin: string, row: LibraryRow) => ({
  id: row.id,
  path: row.path,
  name: row.name,
  mime: row.mime,
  size_bytes: row.size,
  folder_id: null,
  thumb_url: row.thumb_key && mediaAddress(origin, row.thumb_key),
  url: mediaAddress(origin, row.path),
  created_at: row.created_at,
  meta: row.meta,
});
