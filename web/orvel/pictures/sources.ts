/*
 * Builds the addresses under which pictures are loaded, by setting variant, width and quality in
 * the query of an item's own addresses. A helper first chooses the address that suits the place,
 * withRetryParam may then mark it, and resizeMediaObjectUrl adds the size last and keeps the mark.
 * mediaSources offers the results by place, as single addresses or as source sets.
 */
import { connectionOf } from "@ground/page/connection";
import { unwrap } from "solid-js/store";
import { isAnimatedMedia, type MediaItem, mediaObjectPath } from "../client/record";
import { DETAIL_WIDTHS, pickResponsiveWidth, viewerMediaBox } from "./viewer-layout";

export interface Rendition {
  variant?: "detail" | "feed" | "original" | "thumb";
  width?: number;
  quality?: number;
}

export const FEED_IMAGE_WIDTH = 640;
export const FEED_SRCSET_WIDTHS = [320, 480, 640, 960, 1280, 1600] as const;
const FEED_QUALITY = 82;
const DETAIL_QUALITY = 88;
const WIDTHS = [160, 2400] as const;
const QUALITIES = [60, 96] as const;
/** What the service makes smaller copies of. */
const SIZED = /\/(object|poster)(?=$|[?#])/;
/** Paths are read as if they stood here. */
const NOWHERE = "http://orvel.invalid";

/**
 * Rounds, then limits, and gives text for the query: with WIDTHS, 3000 becomes "2400". NaN would
 * pass both limits, so the callers test for finite numbers first.
 */
const within = (value: number, [low, high]: readonly [number, number]) =>
  String(Math.min(high, Math.max(low, Math.round(value))));

/** The address of another copy of the same picture; whatever isn't one of the service's stays as it is. */
export function resizeMediaObjectUrl(
  address: string | undefined,
  { variant, width, quality }: Rendition,
): string {
  if (!address) return "";
  // The path has to end in /object or /poster, on http, https or behind a single leading slash.
  // Blob, data and protocol-relative addresses come back unchanged.
  if (!SIZED.test(address) || !/^(https?:\/\/|\/(?!\/))/i.test(address)) return address;
  if (!URL.canParse(address, NOWHERE)) return address;
  const url = new URL(address, NOWHERE);
  const { searchParams } = url;
  if (variant) searchParams.set("variant", variant);
  // An original has no size, so a width or quality from an earlier call goes. For other variants,
  // a value that isn't given leaves the one in the address alone.
  if (variant === "original") {
    searchParams.delete("width");
    searchParams.delete("quality");
    searchParams.set("originalVersion", "2");
  } else {
    if (Number.isFinite(width)) searchParams.set("width", within(width!, WIDTHS));
    if (Number.isFinite(quality)) searchParams.set("quality", within(quality!, QUALITIES));
  }
  // A path goes back as a path, so the host of NOWHERE doesn't get out.
  return address.startsWith("/") ? url.pathname + url.search + url.hash : url.href;
}

/** Another address for the same thing, so that a stored failure doesn't answer. */
export function withRetryParam(address: string | undefined, retry?: number): string {
  // A retry of 0 or none is the first attempt, whose address stays untouched. With a number, the
  // result is absolute even for a path.
  if (!address || !retry) return address ?? "";
  const url = new URL(address, location.href);
  url.searchParams.set("retry", String(retry));
  return url.href;
}

/**
 * One entry for each width, such as "/a/object?variant=feed&width=320&quality=82 320w". An address
 * without smaller copies gives undefined, as the same file would otherwise be listed under several
 * widths.
 */
function sourceSet(
  address: string,
  widths: readonly number[],
  rendition: Omit<Rendition, "width">,
): string | undefined {
  if (!SIZED.test(address)) return undefined;
  return widths
    .map((width) => `${resizeMediaObjectUrl(address, { ...rendition, width })} ${width}w`)
    .join(", ");
}

const FEED = { variant: "feed", quality: FEED_QUALITY } as const;
const wallAddress = (item: MediaItem, retry?: number) =>
  withRetryParam(item.mediaType === "video" ? item.posterUrl : item.previewUrl, retry);

const feedSource = (item: MediaItem, retry?: number) =>
  resizeMediaObjectUrl(wallAddress(item, retry), { ...FEED, width: FEED_IMAGE_WIDTH });
const feedSources = (item: MediaItem, retry?: number) =>
  sourceSet(wallAddress(item, retry), FEED_SRCSET_WIDTHS, FEED);

const layerAddress = (item: MediaItem) => item.previewUrl ?? item.posterUrl ?? item.src;
const coverAddress = (item: MediaItem) => item.previewUrl ?? item.src;
const detailAddress = (item: MediaItem, retry?: number) => withRetryParam(mediaObjectPath(item) ?? "", retry);

/** Which picture each place of the application loads. */
export const mediaSources = {
  feedSource,
  feedSources,
  /** Copies of the item with the addresses that a tile tries one after the other. */
  feedCandidates(item: MediaItem): MediaItem[] {
    if (item.mediaType === "video") return [item];
    const original = resizeMediaObjectUrl(item.src, { variant: "original" });
    const urls = isAnimatedMedia(item)
      ? [original, item.src, item.previewUrl]
      : [item.src, item.previewUrl, original];
    // Copying a store's entry field by field would hold up the wall while it is scrolled.
    const plain = unwrap(item);
    // Empty addresses drop out, then repeated ones: where src can't be resized, original equals it
    // and is tried once. Each copy carries its address in previewUrl, where tileSourceFor looks
    // for it. With neither src nor previewUrl the list is empty.
    return [...new Set(urls.filter((url): url is string => !!url))].map((previewUrl) => ({
      ...plain,
      previewUrl,
    }));
  },
  tileSource: (item: MediaItem, retry?: number) =>
    isAnimatedMedia(item) ? withRetryParam(item.previewUrl, retry) : feedSource(item, retry),
  tileSources: (item: MediaItem, retry?: number) =>
    isAnimatedMedia(item) ? undefined : feedSources(item, retry),
  /** The smallest copy that fills a tile of this width on the present screen. */
  tileSourceFor(item: MediaItem, cssWidth: number, retry?: number): string {
    if (isAnimatedMedia(item)) return withRetryParam(item.previewUrl, retry);
    const needed = cssWidth * devicePixelRatio;
    // A tile of 300 CSS pixels at ratio 2 needs 600 and gets 640. One of 900 needs 1800, more than
    // is listed, and gets 1600.
    const width = FEED_SRCSET_WIDTHS.find((listed) => listed >= needed) ?? FEED_SRCSET_WIDTHS.at(-1)!;
    return resizeMediaObjectUrl(wallAddress(item, retry), { ...FEED, width });
  },
  layerSource: (item: MediaItem) =>
    resizeMediaObjectUrl(layerAddress(item), { variant: "thumb", quality: 84, width: 180 }),
  layerSources: (item: MediaItem) =>
    sourceSet(layerAddress(item), [120, 180, 240], { variant: "thumb", quality: 84 }),
  coverSource: (item: MediaItem) => resizeMediaObjectUrl(coverAddress(item), { ...FEED, width: 420 }),
  coverSources: (item: MediaItem) => sourceSet(coverAddress(item), [240, 420, 640], FEED),
  previewSource: (item: MediaItem) =>
    resizeMediaObjectUrl(coverAddress(item), { variant: "feed", quality: 80, width: 240 }),
  detailSource(item: MediaItem, retry?: number) {
    const { width } = viewerMediaBox(item, innerWidth, innerHeight, "page");
    return resizeMediaObjectUrl(detailAddress(item, retry), {
      variant: "detail",
      quality: DETAIL_QUALITY,
      width: pickResponsiveWidth(width, devicePixelRatio),
    });
  },
  fullSizeSource(item: MediaItem, retry?: number) {
    // A picture 1000 wide gets 1600, one of 1700 gets 2000, and one of 5000 finds no match and
    // gets 2400, as does an unknown width of 0.
    const least = item.width > 0 ? Math.max(1600, item.width) : 2400;
    const width = DETAIL_WIDTHS.find((listed) => listed >= least) ?? 2400;
    return resizeMediaObjectUrl(detailAddress(item, retry), {
      variant: "detail",
      quality: DETAIL_QUALITY,
      width,
    });
  },
  originalSource: (item: MediaItem, retry?: number) =>
    resizeMediaObjectUrl(detailAddress(item, retry), { variant: "original" }),
  /** Whether the line is too slow for the largest copy. */
  skipOriginalUpgrade(): boolean {
    if (!("navigator" in globalThis)) return true;
    // Without connection data the defaults don't hold the upgrade back: an empty type doesn't
    // match, and a downlink of 0 counts as unknown. A downlink of 1.1 does.
    const { saveData, effectiveType = "", downlink = 0 } = connectionOf() ?? {};
    return !!saveData || /^(slow-)?2g$/.test(effectiveType) || (downlink > 0 && downlink < 1.15);
  },
};
