import { ORVEL_API_BASE } from "@contracts/orvel";
import { describeKnown } from "../../auth/people";

/** A row of `MEDIA`. */
export interface MediaRow {
  id: string;
  owner_id: string;
  kind: "image" | "video";
  title: string;
  description: string | null;
  source_url: string | null;
  width: number;
  height: number;
  colors: string[];
  blurhash: string;
  tags: string[];
  view_count: number;
  created_at: Date;
  handle: string | null;
  metadata: Record<string, unknown>;
}

/** Media with their owners, to select `MEDIA_COLUMNS` from. */
export const MEDIA =
  "orvel_media media join people on people.id = media.owner_id left join account_handles on user_id = media.owner_id";
export const MEDIA_COLUMNS = "media.*, handle, people.metadata";

/** What pages learn of a picture or film. They refuse a whole list for one wrong field. */
export function describeMedia(row: MediaRow) {
  const address = `${ORVEL_API_BASE}/media/${row.id}/object`;
  const owner = describeKnown(row.owner_id, "", row.metadata);
  return {
    id: row.id,
    mediaType: row.kind,
    status: "ready",
    title: row.title,
    description: row.description,
    sourceUrl: row.source_url,
    width: row.width,
    height: row.height,
    aspectRatio: row.width / row.height,
    src: address,
    previewUrl: address,
    dominantColor: row.colors[0] ?? "#26221f",
    palette: row.colors,
    blurhash: row.blurhash,
    tags: row.tags,
    creator: owner.name || (row.handle ?? ""),
    createdAt: row.created_at.toISOString(),
    ownerId: row.owner_id,
    ownerUsername: row.handle,
    ownerDisplayName: owner.name || null,
    ownerAvatarUrl: owner.avatarUrl,
    likeCount: 0,
    savedCount: 0,
    viewCount: row.view_count,
    viewerReacted: false,
    viewerSaved: false,
    animated: false,
    savedBy: [],
  };
}
