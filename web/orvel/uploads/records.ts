import { ORVEL_API_BASE } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import type { MediaItem } from "../client";
import { FALLBACK_COLOR, type RawRecord } from "../client/compact";
import { normalizeMediaRecord } from "../client/record";
import type { UploadIntent } from "./transport";

const PALETTE = [FALLBACK_COLOR];

/** What is told at the end of files that were there already. */
export interface DuplicateInfo {
  reused?: boolean;
  reusedCount?: number;
  addedToBoard?: boolean;
  /** "platform" for what others have added, and isn't in the person's library. */
  duplicateScope?: "library" | "platform";
  /** Though that isn't how it was before, or how it was wanted now. */
  everybodySees?: boolean;
}

/** Whether an answer tells of a picture or film that was there before. */
export const isExistingMedia = (payload: unknown): payload is RawRecord & { id: string } =>
  isRecord(payload) && payload.reused === true && typeof payload.id === "string";

export function duplicateInfoOf(records: readonly RawRecord[]): DuplicateInfo {
  const reused = records.filter(isExistingMedia);
  if (reused.length === 0) return {};
  return {
    reused: true,
    reusedCount: reused.length,
    addedToBoard: reused.some(({ addedToBoard }) => addedToBoard === true),
    duplicateScope: reused.every(({ duplicateScope }) => duplicateScope === "platform")
      ? "platform"
      : "library",
    everybodySees: reused.some(({ everybodySees }) => everybodySees === true),
  };
}

function addressesOf({ id, thumbUrl, mediaUrl, previewUrl }: Partial<UploadIntent>) {
  const src = thumbUrl || mediaUrl || `${ORVEL_API_BASE}/media/${encodeURIComponent(id!)}/object`;
  return { src, mediaUrl: mediaUrl || src, previewUrl: previewUrl || mediaUrl || src };
}

interface Described {
  title: string;
  sourceUrl?: string | undefined;
  board: string;
}

/** A file that has just been sent, as lists show it until the service tells more. */
export const mediaFromNewUpload = (
  intent: UploadIntent,
  file: File,
  { width, height }: { width: number; height: number },
  { title, sourceUrl, board }: Described,
): MediaItem => ({
  ...{ id: intent.id, title, description: null, creator: "You", status: "processing", board },
  mediaType: file.type.startsWith("video/") ? "video" : "image",
  ...addressesOf(intent),
  ...(sourceUrl && { sourceUrl }),
  ...{
    width,
    height,
    aspectRatio: width / height,
    dominantColor: FALLBACK_COLOR,
    palette: PALETTE,
    tags: [],
  },
  ...{ likeCount: 0, savedCount: 0, viewCount: 0, isHumanMade: true },
  createdAt: new Date().toISOString(),
});

/** A picture or film that the service has told of. */
export function mediaFromUploadRecord(
  record: RawRecord,
  fallbacks: Described & { creator: string; width: number; height: number },
): MediaItem {
  const told = normalizeMediaRecord(record);
  const [width, height] = [told.width || fallbacks.width, told.height || fallbacks.height];
  return {
    ...told,
    ...addressesOf({
      id: told.id,
      thumbUrl: String(record.thumbUrl ?? told.src),
      mediaUrl: told.mediaUrl ?? "",
      previewUrl: told.previewUrl ?? "",
    }),
    ...{ width, height, board: fallbacks.board },
    aspectRatio: Number(record.aspectRatio) > 0 ? told.aspectRatio : width / height,
    title: told.title || fallbacks.title,
    creator: typeof record.creator === "string" && record.creator ? record.creator : fallbacks.creator,
    status: told.status ?? "processing",
    sourceUrl: told.sourceUrl ?? fallbacks.sourceUrl ?? "",
    palette: told.palette?.length ? told.palette : PALETTE,
    createdAt: told.createdAt || new Date().toISOString(),
  };
}

/** Whose page it is, as far as an address tells. */
export const creatorOfLink = (link: string): string =>
  URL.canParse(link) ? new URL(link).hostname.replace(/^www\./, "") : link;

/** What was fetched from an address. */
export function mediaFromUrlImport(record: RawRecord, link: string, board: string): MediaItem {
  const source = [record.attributionUrl, record.sourcePageUrl].find((url) => typeof url === "string" && url);
  const sourceUrl = String(source ?? link);
  const isFilm = record.mediaType === "video";
  return mediaFromUploadRecord(record, {
    ...{ title: "", sourceUrl, board, width: 900, height: isFilm ? 720 : 900 },
    creator: creatorOfLink(String(record.sourcePageUrl ?? link)),
  });
}

/** Says how a batch has ended. */
export function uploadCompletionMessage(
  count: number,
  { reused, reusedCount = 0, addedToBoard, duplicateScope, everybodySees }: DuplicateInfo,
): string {
  if (reused && reusedCount >= count) {
    const added = addedToBoard ? " Added to your board." : "";
    if (count > 1) return `${count} files already existed.${added}`;
    const seen = everybodySees ? " Everybody can see it." : "";
    if (duplicateScope !== "platform") return `Already in your library.${added}${seen}`;
    return `Already on Orvel.${added || " Use + to save it."}`;
  }
  if (reusedCount > 0) return `${count} files processed. ${reusedCount} already existed.`;
  return count > 1 ? `${count} files uploaded to your library.` : "Uploaded to your library.";
}
