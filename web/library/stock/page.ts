/*
 * Describes what a listing is asked for and what it answers, and does the arithmetic of pages,
 * which count from 0. A list is either cut here or comes already cut, with its total.
 */
import { STOCK_PAGE_SIZE } from "@contracts/stock";
import type { StockImage, StockOrientation } from "./image";

export interface StockFilter {
  category?: string | null;
  collectionId?: string | null;
  query?: string;
  /** "#rrggbb" */
  color?: string;
  orientation?: StockOrientation;
  boardId?: string;
  /** All that the person keeps. */
  savedOnly?: boolean;
}

export interface StockImagePage {
  images: StockImage[];
  total: number;
  hasMore: boolean;
  nextPage: number | null;
}

export interface StockCollectionEntry {
  id: string;
  name: string;
  /** Empty without a picture. */
  cover: string;
  count: number;
}

export function stockPageOf(images: StockImage[], page: number, total: number): StockImagePage {
  // With 60 to a page and a total of 130, page 1 has a next one (120 < 130) and page 2 has none.
  const hasMore = (page + 1) * STOCK_PAGE_SIZE < total;
  return { images, total, hasMore, nextPage: hasMore ? page + 1 : null };
}

export const slicePage = <T>(list: readonly T[], page: number): T[] =>
  list.slice(page * STOCK_PAGE_SIZE, (page + 1) * STOCK_PAGE_SIZE);
