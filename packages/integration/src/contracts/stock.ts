export const STOCK_PAGE_SIZE = 60;

export interface StockCategory {
  id: string;
  name: string;
  /** What its pictures are filed under. */
  dbNames: readonly string[];
}

const category = (name: string, dbNames: readonly string[] = [name]): StockCategory => ({
  id: name.toLowerCase(),
  name,
  dbNames,
});

/** In the order in which lists show them. */
export const STOCK_CATEGORIES: readonly StockCategory[] = [
  category("Lifestyle"),
  category("Food & Drink", ["Food", "Drinks"]),
  category("Portrait"),
  category("Fashion"),
  category("Beauty"),
  category("Product"),
  category("Sports"),
  category("Technology"),
  category("Nature"),
  category("Botanicals"),
  category("Workplace"),
  category("Animals"),
  category("Travel"),
  category("Vehicles"),
  category("Health & Wellness", ["Health", "Wellness"]),
  category("Abstract"),
];

export type StockQuality = "small" | "medium" | "large" | "original";

/** Pixels of the longer side; smaller pictures keep their size. */
export const STOCK_SIZES: Readonly<Record<Exclude<StockQuality, "original">, number>> = {
  small: 640,
  medium: 1280,
  large: 1920,
};

/** A picture as the catalogue tells of it. */
export interface StockRow {
  id: number;
  title: string | null;
  category: string[] | null;
  /** "portrait", "square" or "landscape". */
  aspect_ratio: string | null;
  color_tags: string[] | null;
  /** "#rrggbb", the one that covers most first. */
  dominant_colors: unknown;
  /** Pixels of the largest copy that there is. */
  width: number;
  height: number;
  /** Unsigned addresses of small copies. */
  migrated_micro_url: string | null;
  migrated_thumbnail_url: string | null;
}
