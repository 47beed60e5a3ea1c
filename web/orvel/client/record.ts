import type { AnswerTo } from "@contracts/endpoint";
import { ORVEL_API_BASE } from "@contracts/orvel";
import type { readMedia } from "@contracts/orvel-media";

type Told = AnswerTo<typeof readMedia>["media"];
type Needed = "id" | "mediaType" | "title" | "width" | "height" | "aspectRatio" | "src" | "dominantColor";

/** A picture or film as all of Orvel knows it: what it takes to show it, and mostly all that the service tells. */
export interface MediaItem extends Pick<Told, Needed>, Partial<Omit<Told, Needed>> {
  mediaUrl?: string;
  originUrl?: string;
  /** Of a film that is played from a playlist. */
  streamUid?: string;
  /** Where it stands in a list of what was saved. */
  savedAt?: string;
}

export const FALLBACK_COLOR = "#26221f";

export const isMediaId = (value: string): boolean => /^[^\s/\\?#]{1,128}$/.test(value);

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
