/*
 * Reads the texts and logos of stored settings into overlays measured in the pixels of a given
 * frame. `readOverlayEntries` makes one `Reading` for the call and hands it to the reader of each
 * entry; both readers start from `readOverlayBase`, then add what is particular to a text or a
 * logo. Fonts and warnings are pushed into the arrays of that `Reading`, so they come out in the
 * order in which the entries are read.
 */
import type {
  FrameSize,
  ImportFontFile,
  ImportLogo,
  ImportOverlay,
  ImportOverlayAnimation,
  ImportText,
  ImportWarning,
} from "./record";
import { asJson, hasText, isNumber, isObject, numberOr, objectOr, type Stored, textOr } from "./values";

/** The fonts that every template of the first generation had. */
export const BUILT_IN_IMPORT_FONTS: ReadonlySet<string> = new Set([
  "Inter",
  "DM Sans",
  "Poppins",
  "Space Grotesk",
  "Playfair Display",
  "Bebas Neue",
  "Lora",
  "Montserrat",
  "Anton",
  "Bricolage Grotesque",
]);

/**
 * A name outside this set is reported, but stays in the overlay's `anim` as it was stored.
 */
export const SUPPORTED_OVERLAY_ANIMATIONS: ReadonlySet<string> = new Set([
  "none",
  "fade",
  "scale",
  "slide-up",
  "slide-down",
  "slide-left",
  "slide-right",
  "typewriter",
]);

/**
 * The undefined key is there for entries that name no layer: they stand in front without a
 * warning. Other unknown values, null among them, also end in front, but with one.
 */
const PLACEMENTS: ReadonlyMap<unknown, ImportOverlay["placement"]> = new Map([
  [undefined, "front"],
  ["top", "front"],
  ["middle", "middle"],
  ["behind", "back"],
]);

/** A logo's width at scale 1, as a share of the frame's. */
const LOGO_WIDTH = 153 / 1080;
/** Smaller sizes of texts are percents of the frame's height. */
const SMALLEST_PIXEL_SIZE = 20;

interface Reading {
  frame: FrameSize;
  fonts: ImportFontFile[];
  customFonts: unknown;
  warnings: ImportWarning[];
}

/**
 * Null marks what the row doesn't say, where 0 or "none" would be a setting of its own, as with
 * `holdSec`.
 */
function readOverlayAnimation(stored: unknown): ImportOverlayAnimation {
  const anim = objectOr(stored);
  return {
    enter: textOr(anim.enter, "none"),
    exit: textOr(anim.exit, "none"),
    enterDurationSec: numberOr(anim.enterDuration, 0),
    exitDurationSec: numberOr(anim.exitDuration, 0),
    delaySec: numberOr(anim.delay, 0),
    staggerSec: numberOr(anim.stagger, 0),
    holdSec: numberOr(anim.hold, null),
    direction: textOr(anim.direction, null),
    basis: textOr(anim.basis, null),
    exitBasis: textOr(anim.exitBasis, null),
    enterEasing: isObject(anim.enterEasing) ? anim.enterEasing : null,
    exitEasing: isObject(anim.exitEasing) ? anim.exitEasing : null,
  };
}

function readOverlayBase(entry: Stored, overlay: string, { frame, warnings }: Reading): ImportOverlay {
  const placement = PLACEMENTS.get(entry.layer);
  if (!placement) {
    const detail = `layer ${asJson(entry.layer)} is not top|middle|behind; it stands in front`;
    warnings.push({ kind: "bad-value", key: "layer", overlay, detail });
  }
  const anim = readOverlayAnimation(entry.anim);
  for (const side of ["enter", "exit"] as const) {
    if (SUPPORTED_OVERLAY_ANIMATIONS.has(anim[side])) continue;
    const detail = `the ${side} animation “${anim[side]}” has no counterpart; the layer appears without it`;
    warnings.push({ kind: "anim-unsupported", overlay, detail });
  }
  // Stored places are percents: x 25 in a frame 1080 wide is 270, and no x at all is the middle,
  // 540. An opacity of 150 becomes 1.5 and is cut to 1. Only a literal false hides an overlay.
  return {
    id: textOr(entry.id, overlay),
    x: (numberOr(entry.x, 50) / 100) * frame.width,
    y: (numberOr(entry.y, 50) / 100) * frame.height,
    anchor: textOr(entry.anchor, "mc"),
    placement: placement ?? "front",
    visible: entry.visible !== false,
    opacity: Math.min(1, Math.max(0, numberOr(entry.opacity, 100) / 100)),
    anim,
  };
}

/** The address of an uploaded font's file for one weight. */
function fontFileOf(customFonts: unknown, family: string, weight: number): string | null {
  // Looks at own keys only, since font names come from the row: one called "constructor" would
  // otherwise find what every object inherits.
  const own = (value: unknown, key: string) =>
    isObject(value) && Object.hasOwn(value, key) ? value[key] : undefined;
  // Weights are object keys and thus text: 700 is looked up as "700". If the family isn't there,
  // the outer call gets undefined and the result is null.
  const url = own(own(customFonts, family), String(weight));
  return hasText(url) ? url.trim() : null;
}

function readTextEntry(entry: Stored, overlay: string, reading: Reading): ImportText {
  const base = readOverlayBase(entry, overlay, reading);
  const fontFamily = textOr(entry.font, "Inter");
  const fontWeight = numberOr(entry.weight, 700);
  const customFont = !BUILT_IN_IMPORT_FONTS.has(fontFamily);
  if (customFont) {
    const { fonts, warnings } = reading;
    const font = `“${fontFamily}” ${fontWeight}`;
    const url = fontFileOf(reading.customFonts, fontFamily, fontWeight);
    if (url) {
      // Several texts may share a font. Its file is listed once per family and weight, while the
      // warning is given for each text.
      const isKnown = fonts.some(({ family, weight }) => family === fontFamily && weight === fontWeight);
      if (!isKnown) fonts.push({ family: fontFamily, weight: fontWeight, url });
      const detail = `${font} is an uploaded font; its file must be loaded before the text is drawn`;
      warnings.push({ kind: "custom-font", overlay, detail });
    } else {
      const detail = `${font} is an uploaded font without a file; another one takes its place`;
      warnings.push({ kind: "custom-font-unresolved", overlay, detail });
    }
  }
  const size = numberOr(entry.size, 100);
  // In a frame 1920 high, size 10 means 10 percent, so 192 pixels. Size 20 is already in pixels,
  // and 0 stays 0.
  const isPercent = size > 0 && size < SMALLEST_PIXEL_SIZE;
  return {
    ...base,
    kind: "text",
    content: textOr(entry.content, ""),
    fontFamily,
    customFont,
    fontWeight,
    fontSizePx: isPercent ? Math.round((size / 100) * reading.frame.height) : size,
    color: textOr(entry.color, "#ffffff"),
    align: textOr(entry.align, "center"),
    textCase: textOr(entry.case, "none"),
    lineHeightPct: numberOr(entry.lineHeight, 120),
    letterSpacingPx: numberOr(entry.letterSpacing, 0),
  };
}

function readLogoEntry(entry: Stored, overlay: string, reading: Reading): ImportLogo {
  const base = readOverlayBase(entry, overlay, reading);
  const { scaleNat } = entry;
  // Both are needed. In natural mode without a numeric factor the logo falls back to a width in
  // pixels: 153 in a frame 1080 wide at scale 1, and 306 at scale 2.
  const isNatural = entry.scaleMode === "natural" && isNumber(scaleNat);
  if (isNatural) {
    const detail = `its width is ${scaleNat} times that of its picture, which is known once the file is read`;
    reading.warnings.push({ kind: "natural-size-deferred", overlay, detail });
  }
  return {
    ...base,
    kind: "logo",
    name: textOr(entry.name, "Logo"),
    src: textOr(entry.src, ""),
    storageKey: textOr(entry.storageKey, null),
    sizing: isNatural
      ? { mode: "natural", scaleNat }
      : { mode: "width-px", widthPx: LOGO_WIDTH * reading.frame.width * numberOr(entry.scale, 1) },
  };
}

/** The texts and logos that stand over or behind a template. */
export function readOverlayEntries(
  settings: unknown,
  frame: FrameSize,
): { texts: ImportText[]; logos: ImportLogo[]; fonts: ImportFontFile[]; warnings: ImportWarning[] } {
  const { texts, logos, customFonts } = objectOr(settings);
  const reading: Reading = { frame, customFonts, fonts: [], warnings: [] };
  const readAll = <Entry>(
    list: unknown,
    name: string,
    read: (entry: Stored, overlay: string, reading: Reading) => Entry,
  ): Entry[] =>
    (Array.isArray(list) ? list : []).flatMap((entry: unknown, index) => {
      // Counted in the stored list, so a skipped entry doesn't shift the names of those after it:
      // when entry 1 is no object, the next is still "text[2]".
      const overlay = `${name}[${index}]`;
      if (isObject(entry)) return [read(entry, overlay, reading)];
      const detail = `${overlay}: not an object (${asJson(entry)})`;
      reading.warnings.push({ kind: "skipped-entry", overlay, detail });
      return [];
    });
  // Texts are read before logos, so their warnings come first. `fonts` is the very array that
  // reading the texts has filled.
  return {
    texts: readAll(texts, "text", readTextEntry),
    logos: readAll(logos, "logo", readLogoEntry),
    fonts: reading.fonts,
    warnings: reading.warnings,
  };
}
