/*
 * Checks how weights, slopes and names are read from font files, and how installed fonts reach the
 * page. The helpers build small binary fonts byte by byte, so that expected values can be traced
 * to known positions. The last test goes the whole way with a stubbed font query and permission: a
 * click serves as the gesture, and its steps rely on the state that the loaders keep between
 * calls.
 */
import type { EditorWorld } from "@document/world/core";
import { expect, test, vi } from "vitest";
import { loadCatalogueFaces } from "./catalogue";
import { documentFonts } from "./document-fonts";
import { putFontFirst, readOs2WeightAndSlope, readVariableWeightAxis } from "./font-file";
import { listLocalFontFamilies, loadInstalledFamilyFaces } from "./installed";
import { loadFontFamily } from "./loading";
import { resolveLocalFontFace, whenOutlineFaceReady } from "./outlines";

type Table = [tag: string, bytes: number[]];
const u16 = (value: number) => [(value >> 8) & 255, value & 255];
const fixed = (value: number) => [...u16(value), 0, 0];
const text = (value: string) => [...value].flatMap((letter) => u16(letter.charCodeAt(0)));
const tag = (value: string) => [...value].map((letter) => letter.charCodeAt(0));

/** The table directory of a font file with only the tables that are looked at. */
function fontFile(tables: Table[], place = 0): Uint8Array {
  // Table data begins after a 12-byte header and 16 bytes of directory per table. Offsets count
  // from the start of the whole file, so a font inside a collection has to add its own `place`.
  let at = place + 12 + 16 * tables.length;
  const directory: number[] = [];
  for (const [name, bytes] of tables) {
    directory.push(...tag(name), 0, 0, 0, 0, 0, 0, ...u16(at), 0, 0, ...u16(bytes.length));
    at += bytes.length;
  }
  return new Uint8Array([
    0,
    1,
    0,
    0,
    ...u16(tables.length),
    0,
    0,
    0,
    0,
    0,
    0,
    ...directory,
    ...tables.flatMap(([, bytes]) => bytes),
  ]);
}

/**
 * The weight stands at byte 4. After it, 56 zero bytes bring the selection flags to byte 62, where
 * bit 0 means italic.
 */
const os2 = (weight: number, selection: number): Table => [
  "OS/2",
  [0, 0, 0, 0, ...u16(weight), ...new Array(56).fill(0), ...u16(selection)],
];

test("weight, slope and named weights are read from the file", () => {
  expect(readOs2WeightAndSlope(fontFile([os2(650, 1)]))).toEqual({ weight: 650, italic: true });
  // A weight of 0 counts as unreadable, which lets the caller fall back to the style name.
  expect(readOs2WeightAndSlope(fontFile([os2(0, 0)]))).toBeNull();
  const names: Table = [
    "name",
    [0, 0, 0, 1, ...u16(18), ...u16(3), 0, 1, 0, 0, ...u16(257), ...u16(8), 0, 0, ...text("Bold")],
  ];
  const axis = (name: string, min: number, normal: number, max: number) => [
    ...tag(name),
    ...fixed(min),
    ...fixed(normal),
    ...fixed(max),
    0,
    0,
    0,
    0,
  ];
  const instance = (name: number, weight: number, width: number) => [
    ...u16(name),
    0,
    0,
    ...fixed(weight),
    ...fixed(width),
  ];
  // Name 300 has no entry in the name table, so that instance is called by its weight, "350". The
  // third instance is Bold again at width 75 instead of the normal 100, and the result lists Bold
  // once.
  const variations: Table = [
    "fvar",
    [
      ...[0, 1, 0, 0, ...u16(16), 0, 2, ...u16(2), ...u16(20), ...u16(3), ...u16(12)],
      ...axis("wght", 100, 400, 900),
      ...axis("wdth", 75, 100, 125),
      ...instance(257, 700, 100),
      ...instance(300, 350, 100),
      ...instance(257, 700, 75),
    ],
  ];
  expect(readVariableWeightAxis(fontFile([variations, names]))).toEqual({
    min: 100,
    max: 900,
    instances: [
      { name: "Bold", weight: 700 },
      { name: "350", weight: 350 },
    ],
  });
});

test("of a collection, the font that is meant counts", () => {
  const named = (name: string): Table => [
    "name",
    [0, 0, 0, 1, ...u16(18), ...u16(3), 0, 1, 0, 0, ...u16(6), ...u16(2 * name.length), 0, 0, ...text(name)],
  ];
  // The collection header takes 12 bytes and its two offsets 4 each, so the first font starts at
  // 20.
  const start = 20;
  const first = fontFile([os2(400, 0), named("House-Book")], start);
  const second = fontFile([os2(700, 0), named("House-Bold")], start + first.length);
  const places = [start, start + first.length].flatMap((place) => [0, 0, ...u16(place)]);
  const { buffer } = new Uint8Array([...tag("ttcf"), 0, 1, 0, 0, 0, 0, 0, 2, ...places, ...first, ...second]);
  // The order matters: the unknown name comes after House-Bold and still reads 700, which shows
  // that it leaves the buffer as the call before it did.
  for (const [name, weight] of [
    ["House-Bold", 700],
    ["House-Unknown", 700],
    ["House-Book", 400],
  ] as const) {
    putFontFirst(buffer, name);
    expect([name, readOs2WeightAndSlope(buffer)?.weight]).toEqual([name, weight]);
  }
});

test("installed fonts are asked for inside a gesture, and faces of one weight are told apart", async () => {
  const [{ url }] = (await loadCatalogueFaces("Anton")).filter((face) =>
    face.unicodeRange.startsWith("U+0000"),
  );
  const bytes = await (await fetch(url!)).arrayBuffer();
  const face = (style: string) => ({
    family: "House Type",
    fullName: `House Type ${style}`,
    postscriptName: `HouseType-${style}`,
    style,
    // The three faces share the same bytes, so their differing weights can only come from the
    // style names.
    blob: async () => new Blob([bytes]),
  });
  const status = Object.assign(new EventTarget(), { state: "prompt" });
  vi.spyOn(navigator.permissions, "query").mockResolvedValue(status as PermissionStatus);
  const query = vi.fn(async () => [face("Regular"), face("Plain"), face("Bold")]);
  vi.stubGlobal("queryLocalFonts", query);

  await loadFontFamily({} as EditorWorld, "House Type");
  expect(query).not.toHaveBeenCalled();
  document.body.click();
  await vi.waitFor(() =>
    expect([...documentFonts()!].some((font) => font.family === "House Type")).toBe(true),
  );
  const faces = await loadInstalledFamilyFaces("House Type");
  // Plain and Regular both mean 400. Equal in width, they are sorted by name, and Regular moves up
  // to 401.
  expect(faces?.map(({ styleName, weight }) => [styleName, weight])).toEqual([
    ["Plain", 400],
    ["Regular", 401],
    ["Bold", 700],
  ]);
  await whenOutlineFaceReady("House Type", 700, true);
  expect(resolveLocalFontFace("House Type", 700, true, 16)).toMatchObject({
    fakeItalic: true,
    fakeBold: false,
  });
  expect(await listLocalFontFamilies()).toHaveLength(1);
});
