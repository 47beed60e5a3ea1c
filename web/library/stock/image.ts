import { STOCK_CATEGORIES, type StockQuality, type StockRow } from "@contracts/stock";
import { serviceOrigin } from "@service/session";

/** One picture of the stock. */
export interface StockImage {
  id: string;
  title: string;
  /** A small copy; empty when there is none. */
  thumbUrl: string;
  /** Pixels of the largest copy; where the catalogue doesn't tell, the usual ones of its shape. */
  width: number;
  height: number;
  aspect: "3:4" | "1:1" | "4:3";
  categories: string[];
  /** Set by the listing of a collection. */
  collectionIds: string[];
  colorTags: string[];
  dominantColors: string[];
}

export type StockOrientation = "all" | "portrait" | "landscape";

const ASPECTS = {
  portrait: { aspect: "3:4", width: 768, height: 1024 },
  square: { aspect: "1:1", width: 1024, height: 1024 },
  landscape: { aspect: "4:3", width: 1024, height: 768 },
} as const;

export const stockAspectSize = (aspectRatio: string | null | undefined) =>
  aspectRatio === "portrait" || aspectRatio === "square" ? ASPECTS[aspectRatio] : ASPECTS.landscape;

const categoryOf = new Map(STOCK_CATEGORIES.flatMap(({ id, dbNames }) => dbNames.map((name) => [name, id])));

/** The names under which a category's pictures are filed; null for none. */
export const categoryDbNames = (categoryId: string | null | undefined): readonly string[] | null =>
  STOCK_CATEGORIES.find(({ id }) => id === categoryId)?.dbNames ?? null;

export const orientationToAspectFilter = (orientation: StockOrientation | undefined) =>
  !orientation || orientation === "all" ? null : orientation;

/** Red, green and blue from 0 to 255 of six hexadecimal digits, with or without "#". */
export function parseHexColor(text: string): { r: number; g: number; b: number } | null {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1];
  if (!digits) return null;
  const value = Number.parseInt(digits, 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}

export const readDominantColors = (value: unknown): string[] =>
  (Array.isArray(value) ? value : []).flatMap((item: unknown) => {
    if (typeof item === "string") return item.startsWith("#") ? item.toLowerCase() : [];
    const hex = (item as { hex?: unknown } | null)?.hex;
    return typeof hex === "string" ? hex.toLowerCase() : [];
  });

export function toStockImage(row: StockRow, { thumbUrl }: { thumbUrl: string }): StockImage {
  return {
    id: String(row.id),
    title: row.title ?? "Untitled",
    thumbUrl,
    ...stockAspectSize(row.aspect_ratio),
    ...(row.width > 0 && row.height > 0 && { width: row.width, height: row.height }),
    categories: [...new Set((row.category ?? []).flatMap((name) => categoryOf.get(name) ?? []))],
    collectionIds: [],
    colorTags: (row.color_tags ?? []).map((tag) => tag.toLowerCase()),
    dominantColors: readDominantColors(row.dominant_colors),
  };
}

/** Where a picture can be had at one size. */
export const stockDownloadUrl = (imageId: string, quality: StockQuality): string =>
  `${serviceOrigin()}/stock-service/download?imageId=${encodeURIComponent(imageId)}&quality=${quality}`;
