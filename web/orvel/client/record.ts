import { ORVEL_API_BASE } from "@contracts/orvel";
import { isCount, isRecord } from "@contracts/values";
import { initialsFromName } from "@engine/basics";
import { isValidBlurhash } from "../media/blurhash";
import { expandCompactMediaRecord, FALLBACK_COLOR, type RawRecord } from "./compact";

export type MediaStatus = "pending" | "processing" | "ready" | "failed" | "deleted";

export interface SaverRecord {
  id: string;
  displayName: string;
  initials: string;
  avatarUrl: string | null;
  username: string | null;
}

export interface ColorMoment {
  hex: string;
  /** From 0, the film's start, to 1. */
  t: number;
  weight: number;
}

/** A picture or film as all of Orvel knows it. */
export interface MediaItem {
  id: string;
  mediaType: "image" | "video";
  title: string;
  width: number;
  height: number;
  /** Width by height, above 0. */
  aspectRatio: number;
  src: string;
  previewUrl?: string;
  posterUrl?: string;
  mediaUrl?: string;
  originUrl?: string;
  sourceUrl?: string;
  streamUid?: string;
  status?: MediaStatus;
  dominantColor: string;
  palette?: string[];
  blurhash?: string;
  tags?: string[];
  videoSearchColors?: string[];
  videoColorScript?: ColorMoment[];
  creator?: string;
  description?: string | null;
  createdAt?: string;
  ownerId?: string;
  ownerUsername?: string | null;
  ownerDisplayName?: string | null;
  ownerAvatarUrl?: string | null;
  board?: string;
  boardSaveId?: string;
  canRemoveFromBoard?: boolean;
  savedByViewer?: boolean;
  savedAt?: string;
  savedBy?: SaverRecord[];
  animated?: boolean;
  /** Only people on the boards where its owner keeps it see it. */
  isPrivate?: boolean;
  dimensionsEstimated?: boolean;
  isHumanMade?: boolean;
  viewerReacted?: boolean;
  viewerSaved?: boolean;
  likeCount?: number;
  savedCount?: number;
  viewCount?: number;
  randomKey?: number | null;
}

const STATUSES: readonly unknown[] = ["pending", "processing", "ready", "failed", "deleted"];

const textOf = (value: unknown, fallback = ""): string =>
  typeof value === "string" ? value.trim() : Number.isFinite(value) ? String(value) : fallback;
const numberOf = (value: unknown, fallback = 0): number => {
  const number = value === null || value === undefined || value === "" ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
};
const countOf = (value: unknown) => Math.max(0, Math.round(numberOf(value)));
const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map((entry) => textOf(entry)).filter(Boolean) : [];
const shareOf = (value: number) => Math.min(1, Math.max(0, value));

/** The address as the page loads it: a path where the service names its own origin. */
export function normalizeMediaUrl(address: string): string {
  const path = address.startsWith(`${location.origin}/`) ? address.slice(location.origin.length) : address;
  return path.startsWith(`${ORVEL_API_BASE}/`) ? path : address;
}
const urlOf = (value: unknown): string | undefined => normalizeMediaUrl(textOf(value)) || undefined;

function saverOf(value: RawRecord, index: number): SaverRecord {
  const displayName = textOf(value.displayName) || "Saver";
  return {
    id: textOf(value.id) || `saver-${index}`,
    displayName,
    initials: textOf(value.initials) || initialsFromName(displayName),
    avatarUrl: urlOf(value.avatarUrl) ?? null,
    username: textOf(value.username) || null,
  };
}

function colorScriptOf(value: unknown): ColorMoment[] {
  if (!Array.isArray(value)) return [];
  return value.filter(isRecord).flatMap((moment) => {
    const [hex, t] = [textOf(moment.hex), numberOf(moment.t, Number.NaN)];
    if (!hex || Number.isNaN(t)) return [];
    return { hex, t: shareOf(t), weight: shareOf(numberOf(moment.weight, 0.5)) };
  });
}

/** Leaves out what is undefined, so that a field is either there or not. */
const present = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;

/** Never fails: whatever is wrong or missing gets a sound value. */
export function normalizeMediaRecord(compact: RawRecord): MediaItem {
  const raw = expandCompactMediaRecord(compact);
  const [width, height] = [countOf(raw.width), countOf(raw.height)];
  const palette = textsOf(raw.palette);
  const given = numberOf(raw.aspectRatio);
  const keep = <T>(value: unknown, type: string) =>
    typeof value === type && value !== null ? (value as T) : undefined;
  return present({
    ...raw,
    id: typeof raw.id === "string" || Number.isFinite(raw.id) ? textOf(raw.id) : (raw.id as string),
    mediaType: raw.mediaType === "video" ? "video" : "image",
    title: textOf(raw.title),
    width,
    height,
    aspectRatio: given > 0 ? given : width > 0 && height > 0 ? width / height : 1,
    src: normalizeMediaUrl(textOf(raw.src)),
    previewUrl: urlOf(raw.previewUrl),
    posterUrl: urlOf(raw.posterUrl),
    mediaUrl: urlOf(raw.mediaUrl),
    originUrl: textOf(raw.originUrl) || undefined,
    sourceUrl: textOf(raw.sourceUrl) || undefined,
    streamUid: textOf(raw.streamUid) || undefined,
    status: STATUSES.includes(raw.status) ? (raw.status as MediaStatus) : undefined,
    dominantColor: textOf(raw.dominantColor, palette[0] ?? "") || FALLBACK_COLOR,
    palette,
    blurhash: isValidBlurhash(raw.blurhash) ? raw.blurhash : undefined,
    tags: textsOf(raw.tags),
    videoSearchColors: textsOf(raw.videoSearchColors),
    videoColorScript: colorScriptOf(raw.videoColorScript),
    creator: textOf(raw.creator) || "Unknown source",
    description: raw.description === null || raw.description === undefined ? null : textOf(raw.description),
    createdAt: textOf(raw.createdAt),
    ownerId: textOf(raw.ownerId) || undefined,
    ownerUsername: textOf(raw.ownerUsername) || null,
    ownerDisplayName: textOf(raw.ownerDisplayName) || null,
    ownerAvatarUrl: urlOf(raw.ownerAvatarUrl) ?? null,
    board: textOf(raw.board) || "Fresh",
    boardSaveId: keep<string>(raw.boardSaveId, "string"),
    canRemoveFromBoard: keep<boolean>(raw.canRemoveFromBoard, "boolean"),
    savedByViewer: keep<boolean>(raw.savedByViewer, "boolean"),
    savedAt: keep<string>(raw.savedAt, "string"),
    savedBy: Array.isArray(raw.savedBy)
      ? raw.savedBy.flatMap((entry, index) => (isRecord(entry) ? saverOf(entry, index) : []))
      : [],
    animated: !!raw.animated,
    dimensionsEstimated: !!raw.dimensionsEstimated,
    isHumanMade: raw.isHumanMade === undefined || raw.isHumanMade === null || !!raw.isHumanMade,
    viewerReacted: !!raw.viewerReacted,
    viewerSaved: !!raw.viewerSaved,
    likeCount: countOf(raw.likeCount),
    savedCount: countOf(raw.savedCount),
    viewCount: countOf(raw.viewCount),
    randomKey: raw.randomKey === null || raw.randomKey === undefined ? null : numberOf(raw.randomKey),
  });
}

export const isMediaId = (value: unknown): value is string =>
  typeof value === "string" && /^[^\s/\\?#]{1,128}$/.test(value);
const isSize = (value: unknown) => Number.isFinite(value) && (value as number) >= 0;
const isAddress = (value: unknown): value is string =>
  typeof value === "string" &&
  value.length <= 4096 &&
  (/^\/(?!\/)/.test(value) || (/^(https?|blob):/i.test(value) && URL.canParse(value)));
const isColor = (value: unknown): value is string =>
  typeof value === "string" && /^#[\da-f]{3,8}$/i.test(value);

const TEXT_LIMITS = {
  description: 4096,
  ownerUsername: 128,
  ownerDisplayName: 256,
  sourceUrl: 2048,
  createdAt: 64,
} as const;
const FLAGS = ["viewerSaved", "viewerReacted", "animated", "isPrivate"] as const;
const COUNTS = ["savedCount", "viewCount", "likeCount"] as const;
const MOST_COLORS = 32;

/** The record of one item that was asked for by its id; throws at the first field that is wrong. */
export function parseMediaItem(record: unknown, id: string): MediaItem {
  const check = (isRight: boolean, name: string) => {
    if (!isRight) throw new Error(`Invalid ${name}`);
  };
  check(isRecord(record), "image");
  const item = record as unknown as MediaItem;
  const isAbsentOr = (value: unknown, isRight: (value: unknown) => boolean) =>
    value === undefined || value === null || isRight(value);
  check(
    item.id === id &&
      isMediaId(id) &&
      isAbsentOr(item.mediaType, (type) => type === "image" || type === "video") &&
      typeof item.title === "string" &&
      item.title.length <= 512 &&
      [item.width, item.height, item.aspectRatio].every(isSize) &&
      isAddress(item.src) &&
      isAddress(item.previewUrl) &&
      isColor(item.dominantColor),
    "image",
  );
  check(
    isAbsentOr(item.creator, (value) => typeof value === "string"),
    "creator",
  );
  check(
    isAbsentOr(item.status, (status) => status !== "deleted" && STATUSES.includes(status)),
    "status",
  );
  check(isAbsentOr(item.posterUrl, isAddress), "poster");
  check(isAbsentOr(item.streamUid, isMediaId), "stream");
  check(isAbsentOr(item.mediaUrl, isAddress), "media URL");
  const { palette } = item;
  check(!palette || (palette.length <= MOST_COLORS && palette.every(isColor)), "palette");
  check(
    FLAGS.every((name) => isAbsentOr(item[name], (value) => typeof value === "boolean")),
    "image flag",
  );
  check(
    COUNTS.every((name) => isAbsentOr(item[name], isCount)),
    "image count",
  );
  for (const [name, limit] of Object.entries(TEXT_LIMITS)) {
    const isText = (value: unknown) => typeof value === "string" && value.length <= limit;
    check(isAbsentOr(item[name as keyof typeof TEXT_LIMITS], isText), "image metadata");
  }
  check(isAbsentOr(item.ownerId, isMediaId), "owner");
  check(isAbsentOr(item.ownerAvatarUrl, isAddress), "avatar");
  const script = item.mediaType === "video" ? item.videoColorScript : undefined;
  const kept = [
    ...["creator", "status", "posterUrl", "streamUid", "mediaUrl", "ownerId", "ownerAvatarUrl"],
    ...[...FLAGS, ...COUNTS, ...Object.keys(TEXT_LIMITS)],
  ] as (keyof MediaItem)[];
  return present({
    id,
    mediaType: item.mediaType ?? "image",
    title: item.title,
    width: item.width,
    height: item.height,
    aspectRatio: item.aspectRatio,
    src: item.src,
    previewUrl: item.previewUrl,
    dominantColor: item.dominantColor,
    palette: palette && [...palette],
    videoColorScript: script?.slice(0, MOST_COLORS).filter(({ hex }) => isColor(hex)),
    ...Object.fromEntries(kept.map((name) => [name, item[name] ?? undefined])),
  }) as MediaItem;
}

export function mediaAspectRatio({
  aspectRatio,
  width,
  height,
}: Pick<MediaItem, "aspectRatio" | "width" | "height">) {
  if (Number.isFinite(aspectRatio) && aspectRatio > 0) return aspectRatio;
  return width > 0 && height > 0 ? width / height : 1;
}

/** Where the service has the whole picture; null for a film. */
export function mediaObjectPath(
  item: Pick<MediaItem, "id" | "mediaType" | "src" | "previewUrl" | "mediaUrl">,
) {
  if (item.mediaType === "video") return null;
  const addresses = [item.mediaUrl, item.previewUrl, item.src];
  const found = ["media", "uploads"].map((kind) =>
    addresses.find((url) => url?.includes(`${ORVEL_API_BASE}/${kind}/`) && url.includes("/object")),
  );
  return found.find(Boolean) ?? `${ORVEL_API_BASE}/media/${encodeURIComponent(item.id)}/object`;
}

export const isAnimatedMedia = (item: MediaItem): boolean =>
  !!item.animated ||
  [item.src, item.previewUrl, item.posterUrl, item.originUrl, item.sourceUrl].some(
    (url) => !!url && /\.gif(?=$|[?#])/i.test(url),
  );

export const mediaLabel = ({ title, mediaType }: Pick<MediaItem, "title" | "mediaType">): string =>
  title || (mediaType === "video" ? "Video" : "Image");
