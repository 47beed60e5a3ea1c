/** Reads single facts from the tables of a TrueType or OpenType file without parsing the whole font. */

export interface WeightAndSlope {
  weight: number;
  italic: boolean;
}

export interface VariableWeightAxis {
  min: number;
  max: number;
  instances: { name: string; weight: number }[];
}

const TRUETYPE_COLLECTION = 0x74746366;

/**
 * A Uint8Array can be a window into a larger buffer, so its offset and length are passed on;
 * otherwise place 0 would be the start of the buffer instead of the font.
 */
const viewOf = (bytes: ArrayBuffer | Uint8Array): DataView =>
  bytes instanceof Uint8Array
    ? new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    : new DataView(bytes);

const isCollection = (view: DataView): boolean => view.getUint32(0) === TRUETYPE_COLLECTION;
/** Where a collection says at which place its first font begins. */
const FIRST_FONT = 12;

/**
 * Walks a font's table directory, whose 16-byte records start 12 bytes after the font's beginning.
 * The returned place counts from the start of the file, even for a font inside a collection.
 * Reading past the end throws a RangeError, which the callers here catch.
 */
function findTable(
  view: DataView,
  tag: string,
  font = isCollection(view) ? view.getUint32(FIRST_FONT) : 0,
): number | null {
  const count = view.getUint16(font + 4);
  for (let index = 0; index < count; index++) {
    const record = font + 12 + index * 16;
    const name = String.fromCharCode(
      view.getUint8(record),
      view.getUint8(record + 1),
      view.getUint8(record + 2),
      view.getUint8(record + 3),
    );
    if (name === tag) return view.getUint32(record + 8);
  }
  return null;
}

/**
 * Null stands for a missing table, a weight outside 1 to 1000 and a file too short to read, so
 * callers needn't catch anything.
 */
export function readOs2WeightAndSlope(bytes: ArrayBuffer | Uint8Array): WeightAndSlope | null {
  try {
    const view = viewOf(bytes);
    const table = findTable(view, "OS/2");
    if (table === null) return null;
    const weight = view.getUint16(table + 4);
    if (weight < 1 || weight > 1000) return null;
    const selection = view.getUint16(table + 62);
    // Bit 0 marks italic and bit 9 oblique; either one counts as italic here.
    const italicOrOblique = (1 << 0) | (1 << 9);
    return { weight, italic: (selection & italicOrOblique) !== 0 };
  } catch {
    return null;
  }
}

/** How far a face is from normal width, in the nine steps that fonts know. */
export function readWidthDistance(bytes: ArrayBuffer): number {
  try {
    const view = viewOf(bytes);
    const table = findTable(view, "OS/2");
    // Width class 5 is normal, so class 3 gives 2 and class 9 gives 4. A font without the table
    // counts as normal, as does an unreadable one.
    return table === null ? 0 : Math.abs(view.getUint16(table + 6) - 5);
  } catch {
    return 0;
  }
}

const POSTSCRIPT_NAME = 6;

/**
 * Makes a font the first of the collection that it came in: whoever is handed a collection takes that one. The file of a
 * single font stays as it is.
 */
export function putFontFirst(bytes: ArrayBuffer, postscriptName: string): void {
  // Changes the caller's buffer in place, by swapping two entries in the collection's list of
  // offsets; the fonts themselves don't move. If no name matches, nothing is written.
  try {
    const view = viewOf(bytes);
    if (!isCollection(view)) return;
    for (let index = 0; index < view.getUint32(8); index++) {
      const font = view.getUint32(FIRST_FONT + 4 * index);
      const names = findTable(view, "name", font);
      if (names === null || readFontNameTable(view, names).get(POSTSCRIPT_NAME) !== postscriptName) continue;
      // The old first offset has to be saved into this slot before the next line overwrites it.
      // For index 0 both writes leave the value as it was.
      view.setUint32(FIRST_FONT + 4 * index, view.getUint32(FIRST_FONT));
      view.setUint32(FIRST_FONT, font);
      return;
    }
  } catch {
    // A damaged file is told of by whoever reads it.
  }
}

/** Texts of the name table by name id. Windows entries win over Macintosh ones. */
export function readFontNameTable(view: DataView, table: number): Map<number, string> {
  const names = new Map<number, string>();
  const count = view.getUint16(table + 2);
  // Text places in the records count from this storage area, not from the table or the file.
  const storage = table + view.getUint16(table + 4);
  for (let index = 0; index < count; index++) {
    const record = table + 6 + index * 12;
    const platform = view.getUint16(record);
    const id = view.getUint16(record + 6);
    const length = view.getUint16(record + 8);
    const start = storage + view.getUint16(record + 10);
    // A Macintosh entry only fills an id that has no text yet, while a Windows entry replaces
    // whatever is there, so the order of records doesn't decide between the two platforms.
    if (platform !== 3 && (platform !== 1 || names.has(id))) continue;
    const bytesPerCharacter = platform === 3 ? 2 : 1;
    let text = "";
    // Windows texts take two bytes per character, Macintosh ones one. An odd last byte is left
    // out: a Windows length of 5 yields two characters.
    for (let at = 0; at + bytesPerCharacter <= length; at += bytesPerCharacter) {
      text += String.fromCharCode(platform === 3 ? view.getUint16(start + at) : view.getUint8(start + at));
    }
    names.set(id, text);
  }
  return names;
}

/**
 * Gives the weight range and the named instances that differ from the default in weight alone. A
 * font without a weight axis, or without either table, gives null.
 */
export function readVariableWeightAxis(bytes: ArrayBuffer | Uint8Array): VariableWeightAxis | null {
  try {
    const view = viewOf(bytes);
    const table = findTable(view, "fvar");
    const nameTable = findTable(view, "name");
    if (table === null || nameTable === null) return null;
    // Values are signed 16.16 fixed-point numbers: a stored 26214400 is weight 400.
    const fixed = (at: number) => view.getInt32(at) / 65536;
    const axesStart = table + view.getUint16(table + 4);
    const axisCount = view.getUint16(table + 8);
    const axisSize = view.getUint16(table + 10);
    const instanceCount = view.getUint16(table + 12);
    const instanceSize = view.getUint16(table + 14);
    const axes = Array.from({ length: axisCount }, (_, index) => {
      const at = axesStart + index * axisSize;
      return {
        isWeight: view.getUint32(at) === 0x77676874,
        min: fixed(at + 4),
        default: fixed(at + 8),
        max: fixed(at + 12),
      };
    });
    const weightIndex = axes.findIndex((axis) => axis.isWeight);
    const weightAxis = axes[weightIndex];
    if (!weightAxis) return null;
    const names = readFontNameTable(view, nameTable);
    const instances: VariableWeightAxis["instances"] = [];
    for (let index = 0; index < instanceCount; index++) {
      // Instance records follow directly after the last axis record. Each starts with a two-byte
      // name id and two bytes of flags, so its coordinates begin at 4, in the order of the axes.
      const at = axesStart + axisCount * axisSize + index * instanceSize;
      const coordinates = axes.map((_, axis) => fixed(at + 4 + axis * 4));
      // An instance that also moves another axis, such as width, is skipped, since its weight
      // alone would not describe it. The tolerance absorbs rounding.
      const othersAtRest = axes.every(
        (axis, position) =>
          position === weightIndex || Math.abs(coordinates[position] - axis.default) <= 1e-6,
      );
      if (!othersAtRest) continue;
      const rounded = Math.round(coordinates[weightIndex]);
      const weight = Math.min(1000, Math.max(1, rounded));
      instances.push({ name: names.get(view.getUint16(at)) ?? String(rounded), weight });
    }
    return {
      min: Math.max(1, Math.round(weightAxis.min)),
      max: Math.min(1000, Math.round(weightAxis.max)),
      instances,
    };
  } catch {
    return null;
  }
}

/**
 * The first match wins, so longer names must stand before the words they contain: with "bold"
 * ahead of "semi bold", "Semibold" would become 700 instead of 600. "Extra light" precedes "light"
 * for the same reason.
 */
const STYLE_NAMES: readonly [RegExp, number][] = [
  [/black|heavy/, 900],
  [/extra\s?bold|ultra\s?bold/, 800],
  [/semi\s?bold|demi\s?bold/, 600],
  [/bold|strong/, 700],
  [/medium/, 500],
  [/book/, 450],
  [/normal|regular|plain/, 400],
  [/extra\s?light|ultra\s?light/, 200],
  [/thin|hairline/, 100],
  [/light/, 300],
];

export function weightNumberFromStyleName(styleName: string): number {
  const name = styleName.toLowerCase();
  // A name without any weight word, such as "Condensed", counts as 400.
  return STYLE_NAMES.find(([pattern]) => pattern.test(name))?.[1] ?? 400;
}

/** As `weightNumberFromStyleName`, in the weights that menus list: "Book" counts as regular there. */
export function weightFromStyleName(styleName: string): string {
  const weight = weightNumberFromStyleName(styleName);
  return String(weight === 450 ? 400 : weight);
}

export const isItalicStyleName = (styleName: string): boolean => /italic|oblique/i.test(styleName);
