/*
 * Composes SVG pictures from string fragments and hands them out as images for a canvas. The
 * markup of all of them is put together once, when the module loads; an image element is made only
 * when socialGraphic is first asked for its name, and is kept from then on. The browser needs time
 * to read the SVG, so a caller gets null at first and has to ask again; notePictureChange is
 * called once a picture has loaded.
 */
import { notePictureChange } from "@document/world/core";

/** Plain outlines of what social applications lay over a film: they show what is covered, not what it looks like. */

const GLYPHS = {
  heart: "M12 20.5C5 15.5 3 12 3 8.8A4.8 4.8 0 0 1 12 6.6A4.8 4.8 0 0 1 21 8.8C21 12 19 15.5 12 20.5Z",
  bubble:
    "M12 4C6.8 4 3 7.3 3 11.6S6.8 19.2 12 19.2C13 19.2 14 19.1 14.9 18.8L19.5 20.5L18.7 16.7C20.1 15.3 21 13.6 21 11.6C21 7.3 17.2 4 12 4Z",
  send: "M21 3L10 14M21 3L14.5 21L10 14L3 9.5Z",
  save: "M6 4H18V20L12 15.5L6 20Z",
  more: "M4.5 12A.5 .5 0 1 0 5.5 12A.5 .5 0 1 0 4.5 12M11.5 12A.5 .5 0 1 0 12.5 12A.5 .5 0 1 0 11.5 12M18.5 12A.5 .5 0 1 0 19.5 12A.5 .5 0 1 0 18.5 12",
  plus: "M12 5V19M5 12H19",
  close: "M6 6L18 18M18 6L6 18",
  search: "M11 4A7 7 0 1 0 11 18A7 7 0 1 0 11 4M16.2 16.2L21 21",
  home: "M4 11L12 4L20 11V20H4Z",
  people: "M9 11A3.5 3.5 0 1 0 9 4A3.5 3.5 0 1 0 9 11M3 20C3 16 5.5 14 9 14S15 16 15 20M17 5V11M14 8H20",
  inbox: "M4 5H20V17H13L9 20.5V17H4Z",
  person: "M12 12A4 4 0 1 0 12 4A4 4 0 1 0 12 12M4.5 20.5C4.5 16.5 7.5 15 12 15S19.5 16.5 19.5 20.5",
  note: "M9 18V5L19 3V16M9 18A2.5 2.5 0 1 1 4 18A2.5 2.5 0 1 1 9 18M19 16A2.5 2.5 0 1 1 14 16A2.5 2.5 0 1 1 19 16",
  sound: "M4 9.5V14.5H8L13 18.5V5.5L8 9.5ZM16.5 9A4 4 0 0 1 16.5 15",
} as const;

/**
 * The paths are drawn in a box of 24 units, so size 72 scales by 3. The stroke grows with it: the
 * 1.8 of the root element becomes 5.4.
 */
const glyph = (name: keyof typeof GLYPHS, x: number, y: number, size: number): string =>
  `<path transform='translate(${x} ${y}) scale(${size / 24})' d='${GLYPHS[name]}'/>`;
/** Stands for words. */
const words = (x: number, y: number, width: number, height = 22): string =>
  `<rect x='${x}' y='${y}' width='${width}' height='${height}' rx='${height / 2}' fill='white' stroke='none'/>`;
/**
 * Sets no stroke, so it keeps the white one of the root element, which reaches 0.9 beyond the
 * radius.
 */
const portrait = (x: number, y: number, radius: number): string =>
  `<circle cx='${x}' cy='${y}' r='${radius}' fill='white' fill-opacity='.35'/>`;
/**
 * SVG paints in order, so this has to come before the shapes that stand on it.
 */
const plate = (width: number, height: number): string =>
  `<rect width='${width}' height='${height}' rx='${height / 2}' fill='black' fill-opacity='.6' stroke='none'/>`;
/** Buttons below one another, each with its number. */
const rail = (names: readonly (keyof typeof GLYPHS)[], from: number): string =>
  names
    .map((name, at) => glyph(name, 14, from + at * 150, 72) + words(26, from + at * 150 + 88, 48, 16))
    .join("");

/**
 * Width and height also serve as the viewBox, so one unit of the shapes is one pixel of the
 * picture at its own size.
 */
interface OverlayPicture {
  width: number;
  height: number;
  shapes: string;
}
const picture = (width: number, height: number, ...shapes: string[]): OverlayPicture => ({
  width,
  height,
  shapes: shapes.join(""),
});

/**
 * Each size equals the w and h of the cluster in index.ts that names the picture; change both
 * together. The height of a rail follows from its steps of 150: four buttons from 140 put the last
 * at 590 and its number at 678 to 694, within the 820 of tiktok-rail.
 */
const OVERLAY_PICTURES = {
  "reel-plus": picture(80, 80, glyph("plus", 4, 4, 72)),
  "reel-rail": picture(100, 700, rail(["heart", "bubble", "send", "more"], 0), portrait(50, 650, 36)),
  "reel-caption": picture(
    760,
    210,
    portrait(40, 40, 38),
    words(96, 29, 220),
    words(0, 108, 640),
    words(0, 152, 420),
  ),
  "story-header": picture(
    1016,
    80,
    portrait(40, 40, 36),
    words(92, 29, 240),
    glyph("more", 860, 12, 56),
    glyph("close", 950, 12, 56),
  ),
  "story-actions": picture(
    1016,
    110,
    "<rect x='3' y='8' width='780' height='94' rx='47'/>",
    words(48, 44, 260),
    glyph("heart", 814, 20, 70),
    glyph("send", 930, 20, 70),
  ),
  "post-count": picture(110, 64, plate(110, 64), words(28, 25, 18, 14), words(64, 25, 18, 14)),
  "post-sound": picture(64, 64, plate(64, 64), glyph("sound", 14, 14, 36)),
  "post-avatar": picture(64, 64, plate(64, 64), glyph("person", 14, 14, 36)),
  "tiktok-tabs": picture(
    500,
    60,
    words(20, 16, 200),
    words(280, 16, 200),
    "<path d='M340 54H420' stroke-width='2.6'/>",
  ),
  "tiktok-search": picture(72, 72, glyph("search", 4, 4, 64)),
  "tiktok-rail": picture(100, 820, portrait(50, 50, 46), rail(["heart", "bubble", "save", "send"], 140)),
  "tiktok-caption": picture(
    760,
    200,
    words(0, 10, 260, 26),
    words(0, 66, 660),
    words(0, 110, 480),
    glyph("note", 0, 152, 40),
    words(56, 162, 340),
  ),
  "tiktok-tabbar": picture(
    960,
    90,
    glyph("home", 40, 8, 64),
    glyph("people", 240, 8, 64),
    "<rect x='430' y='12' width='100' height='60' rx='18'/>",
    glyph("plus", 456, 18, 48),
    glyph("inbox", 650, 8, 64),
    glyph("person", 850, 8, 64),
  ),
} as const satisfies Record<string, OverlayPicture>;
/**
 * Taken from the keys, so a cluster that names a picture missing from the table fails to compile.
 */
export type OverlayPictureName = keyof typeof OVERLAY_PICTURES;

/**
 * Filled as soon as a load starts, so calls during the load share one image.
 */
const images = new Map<OverlayPictureName, HTMLImageElement>();

/** The picture once the browser has read it; null before. */
export function socialGraphic(name: OverlayPictureName): HTMLImageElement | null {
  let image = images.get(name);
  if (!image) {
    const { width, height, shapes } = OVERLAY_PICTURES[name];
    const svg =
      `<svg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}' viewBox='0 0 ${width} ${height}' ` +
      `fill='none' stroke='white' stroke-width='1.8' stroke-linecap='round' stroke-linejoin='round'>${shapes}</svg>`;
    image = new Image(width, height);
    image.onload = notePictureChange;
    image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
    images.set(name, image);
  }
  // A failed load also counts as complete but has a natural width of 0, so such a picture stays
  // null.
  return image.complete && image.naturalWidth > 0 ? image : null;
}
