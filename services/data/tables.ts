import { DETAIL_COLUMNS } from "@contracts/account";

/** What pages may read of a table: these columns, of the asking person's own rows only. */
export interface OpenTable {
  columns: readonly string[];
  /** Names the person whose row it is. */
  owner: string;
}

/** Statements hold only names from here, never names from a request. */
export const openTables: Readonly<Record<string, OpenTable>> = {
  account_handles: { columns: ["user_id", "handle"], owner: "user_id" },
  account_public_details: { columns: ["user_id", ...DETAIL_COLUMNS], owner: "user_id" },
  account_notifications: {
    columns: [
      ...["id", "source", "kind", "title", "body", "link", "image_url", "actor_id", "actor_name"],
      ...["actor_avatar_url", "group_key", "created_at", "read_at"],
    ],
    owner: "user_id",
  },
  usage_records: { columns: ["id", "config", "made_by"], owner: "user_id" },
  first_generation_easings: {
    columns: ["user_id", "id", "name", "h1x", "h1y", "h2x", "h2y"],
    owner: "user_id",
  },
  first_generation_templates: {
    columns: ["id", "name", "settings", "user_id", "created_at"],
    owner: "user_id",
  },
  first_generation_folders: { columns: ["id", "name"], owner: "user_id" },
  first_generation_curves: { columns: ["mode", "curve"], owner: "user_id" },
};
