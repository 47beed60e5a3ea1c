import type { StockImage, StockOrientation } from "./image";

/** What the page showed when its person left it. */
export interface StockBrowseState {
  tab: "library" | "saved";
  category: string | null;
  collectionId: string | null;
  boardId: string;
  queryDraft: string;
  appliedQuery: string;
  orientation: StockOrientation;
  images: StockImage[];
  savedIds: string[];
  /** Number of the last page that was loaded. */
  page: number;
  hasMore: boolean;
  scrollTop: number;
  fetchedAt: number;
}

const MEMORY_MS = 10 * 60_000;
const MOST_PAGES = 6;
const MOST_IMAGES = 600;

let viewer: string | null = null;
let remembered: StockBrowseState | null = null;

export const stockViewerKey = (userId: string | null | undefined): string | null => userId ?? null;

/** What one person saw is nobody else's business. */
export function setStockViewer(key: string | null): void {
  if (key !== viewer) remembered = null;
  viewer = key;
}

export const forgetStockState = (): void => {
  remembered = null;
};

export function rememberStockState(key: string | null, state: StockBrowseState): void {
  if (!key || key !== viewer) return;
  const isSmall = state.page < MOST_PAGES && state.images.length <= MOST_IMAGES && state.fetchedAt > 0;
  remembered = isSmall ? structuredClone(state) : null;
}

export function takeRememberedStockState(key: string | null, now: number): StockBrowseState | null {
  if (!key || key !== viewer || !remembered) return null;
  const age = now - remembered.fetchedAt;
  if (age < 0 || age > MEMORY_MS) remembered = null;
  return structuredClone(remembered);
}

/** A signature is a new one from time to time, and the picture behind it the same. */
const describe = (images: readonly StockImage[]) =>
  JSON.stringify(images.map((image) => ({ ...image, thumbUrl: image.thumbUrl.split("?")[0] })));

export const sameStockList = (a: readonly StockImage[], b: readonly StockImage[]): boolean =>
  a.length === b.length && describe(a) === describe(b);
