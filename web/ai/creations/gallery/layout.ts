/*
 * Keeps the chosen gallery layout and tile size, and turns the size into a column count or a side
 * length. Both choices are read from localStorage when createGalleryLayout runs, held in signals
 * and written back at each change. Storage that throws on reading counts as empty, which gives the
 * original layout at size 3.
 */
import { createSignal } from "solid-js";

export const LAYOUTS = [
  { value: "rows", label: "List", icon: "view.list" },
  { value: "original", label: "Original", icon: "media-image" },
  { value: "grid", label: "Grid", icon: "view.grid" },
] as const;
export type GalleryLayout = (typeof LAYOUTS)[number]["value"];

/**
 * Both tables are indexed by size minus one, so a size has to stay within 1 to 5: size 3 gives 4
 * columns or a side of 216.
 */
const COLUMNS = [6, 5, 4, 3, 2];
const SIDES = [132, 168, 216, 280, 348];

const LAYOUT_KEY = "velk-production-layout";
const SIZE_KEY = "velk-production-size";

const stored = (key: string): string | null => {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
};
const keep = (key: string, value: string) => {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Then it holds for this visit.
  }
};

const readLayout = (): GalleryLayout =>
  LAYOUTS.find(({ value }) => value === stored(LAYOUT_KEY))?.value ?? "original";
const readSize = (): number => (/^[1-5]$/.test(stored(SIZE_KEY) ?? "") ? Number(stored(SIZE_KEY)) : 3);

/** How the gallery lies, as last chosen on this device. */
export function createGalleryLayout() {
  const [layout, setLayout] = createSignal(readLayout());
  const [size, setSize] = createSignal(readSize());
  return {
    layout,
    size,
    columns: () => COLUMNS[size() - 1]!,
    side: () => SIDES[size() - 1]!,
    setLayout(next: GalleryLayout) {
      setLayout(next);
      keep(LAYOUT_KEY, next);
    },
    setSize(next: number) {
      setSize(next);
      keep(SIZE_KEY, String(next));
    },
  };
}

/** The box of a tile in the list: pictures narrower than 3:4 keep the height and get narrower. */
export function rowTileSize(side: number, ratio: number): { width: number; height: number } {
  // A side of 216 gives about 249.4 here: a square becomes 249 by 249, 3:4 becomes 249 by 333, and
  // 9:16 becomes 187 by 333.
  const wide = side * Math.sqrt(4 / 3);
  const width = Math.min(wide, wide * (4 / 3) * ratio);
  return { width: Math.round(width), height: Math.round(width / ratio) };
}
