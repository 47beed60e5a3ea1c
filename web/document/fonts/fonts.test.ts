/*
 * Covers the parts of the font code that work on plain text or bytes: request specs, stylesheet
 * parsing, style names, weight tables and feature texts. Nothing here touches the network or a
 * page's font set. Most cases compare exact strings, so a change in order or spacing of the output
 * fails them.
 */
import { readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { coversBasicLatin, parseWebFontFaces } from "./catalogue";
import { mergeFeatureTexts, parseOpenTypeFeatures, toggleOpenTypeFeature } from "./features";
import { readOs2WeightAndSlope, weightFromStyleName, weightNumberFromStyleName } from "./font-file";
import { googleFamilySpec } from "./google";

describe("stylesheet requests", () => {
  // Rows spread this entry and change only what they test; the boolean after it asks for the
  // preview form.
  const font = { family: "Open Sans", weights: [400, 700], italics: [] as number[] };
  test.each([
    [font, false, "Open+Sans:wght@400;700"],
    [{ ...font, weights: [400] }, false, "Open+Sans"],
    [{ ...font, italics: [400] }, false, "Open+Sans:ital,wght@0,400;0,700;1,400"],
    [
      { ...font, italics: [400], axis: [300, 800] as [number, number] },
      false,
      "Open+Sans:ital,wght@0,300..800;1,300..800",
    ],
    [
      { ...font, axis: [300, 800] as [number, number], opsz: [14, 32] as [number, number] },
      false,
      "Open+Sans:opsz,wght@14..32,300..800",
    ],
    [font, true, "Open+Sans"],
    [{ ...font, weights: [300] }, true, "Open+Sans:wght@300"],
    [{ ...font, weights: [], italics: [500] }, true, "Open+Sans:ital,wght@1,500"],
  ])("of %j", (entry, preview, spec) => {
    expect(googleFamilySpec(entry, preview)).toBe(spec);
  });
});

test("a stylesheet's faces are read with their defaults", () => {
  // Three faces are declared but two expected, as the middle one has no `src`. The last one's data
  // URL holds a semicolon, which must not end the declaration.
  const css = `/* latin */ @font-face { font-family: 'A'; font-weight: 100 900; src: url(x.woff2) format('woff2');
    unicode-range: U+0000-00FF, U+0131; } @font-face { font-family: B; } @font-face { src: url("data:font/woff2;base64,AA==") }`;
  const faces = parseWebFontFaces(css);
  expect(faces).toMatchObject([
    { url: "x.woff2", weight: "100 900", style: "normal", unicodeRange: "U+0000-00FF, U+0131" },
    { url: "data:font/woff2;base64,AA==", weight: "400", unicodeRange: "U+0-10FFFF" },
  ]);
  expect(faces.map((face) => coversBasicLatin(face.unicodeRange))).toEqual([true, true]);
  expect(coversBasicLatin("U+0100-024F")).toBe(false);
  // Wildcards span 0000 to 00FF, which includes both letter ranges.
  expect(coversBasicLatin("U+00??")).toBe(true);
});

// "Book" is the row where the menu's text and the number differ; "Condensed" falls through to the
// default.
test.each([
  ["Semibold Italic", "600", 600],
  ["Extra Light", "200", 200],
  ["Book", "400", 450],
  ["Heavy", "900", 900],
  ["Condensed", "400", 400],
])("the style name %s", (name, text, number) => {
  expect(weightFromStyleName(name)).toBe(text);
  expect(weightNumberFromStyleName(name)).toBe(number);
});

test("bytes that are no font have no weight", () => {
  expect(readOs2WeightAndSlope(new Uint8Array(8))).toBeNull();
  // This source file serves as non-font input: its characters are taken for a table count, and the
  // search ends without a table or past the end of the bytes.
  expect(readOs2WeightAndSlope(readFileSync(import.meta.filename))).toBeNull();
});

test("feature texts", () => {
  expect(parseOpenTypeFeatures(`"tnum" 1, ss01 on, 'liga' off, kern`)).toEqual({
    tnum: true,
    ss01: true,
    liga: false,
    kern: true,
  });
  expect(toggleOpenTypeFeature('"tnum" 1', "tnum")).toBe('"tnum" 0');
  // `tnum` takes the later value but keeps its earlier place, and the null is skipped.
  expect(mergeFeatureTexts(['"tnum" 1', null, '"tnum" 0, "ss01" 1'])).toBe('"tnum" 0, "ss01" 1');
});
