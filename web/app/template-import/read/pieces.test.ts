/*
 * Checks the readers of overlays, backgrounds, cards and sounds on small hand-made settings, with
 * hardly any shared state beyond two ids. Most inputs mix good entries with broken ones, so that a
 * test shows both what survives and which warning tells of the rest. Where a reader takes a
 * warnings array, the test passes its own and looks into it afterwards.
 */
import { expect, test } from "vitest";
import { convertBackground, fadeColourOf } from "./background";
import { convertAudioEntries, convertManifestCards } from "./cards";
import { readOverlayEntries } from "./overlays";
import type { ImportWarning } from "./record";

const ID = "5a0b62c4-6c1e-4d0f-9a37-0f1d2b3c4d5e";
/**
 * `replace` with a string changes the first match only, here the leading digit, which gives a
 * second id of the same form.
 */
const OTHER = ID.replace("5", "6");

test("texts and logos stand where they stood, in their sizes and fonts", () => {
  const settings = {
    customFonts: { Acme: { 700: " https://fonts/acme.woff2 " }, toString: {} },
    texts: [
      { size: 10, content: "Big", x: 25, y: 75, opacity: 150, layer: "behind" },
      7,
      { size: 20, font: "Acme", anim: { enter: "spin", exit: "fade", stagger: 40 } },
      { size: 0, font: "Acme", weight: 400, layer: "over" },
      { font: "constructor" },
    ],
    logos: [
      { scaleMode: "natural", scaleNat: 0.5 },
      { storageKey: " ", visible: false },
    ],
  };
  const { texts, logos, fonts, warnings } = readOverlayEntries(settings, { width: 1080, height: 1920 });
  // In order: 10 percent of 1920, then 20 taken as pixels, then 0 kept, then the default of 100.
  // The number 7 in the list is skipped, but still uses up index 1.
  expect(texts.map(({ id, fontSizePx, customFont }) => [id, fontSizePx, customFont])).toEqual([
    ["text[0]", 192, false],
    ["text[2]", 20, true],
    ["text[3]", 0, true],
    ["text[4]", 100, true],
  ]);
  // 25 percent of 1080 is 270 and 75 percent of 1920 is 1440; the opacity of 150 is cut to 1.
  expect(texts[0]).toMatchObject({ x: 270, y: 1440, anchor: "mc", opacity: 1, placement: "back" });
  // Two texts use Acme, but it has a file for weight 700 only, and the spaces around that address
  // are gone.
  expect(fonts).toEqual([{ family: "Acme", weight: 700, url: "https://fonts/acme.woff2" }]);
  expect(logos).toMatchObject([
    { name: "Logo", sizing: { mode: "natural", scaleNat: 0.5 } },
    { storageKey: null, visible: false, sizing: { mode: "width-px", widthPx: 153 } },
  ]);
  // Within an entry the layer and animation come before the font, because the common part is read
  // first. "fade" is supported, so "spin" alone is reported.
  expect(warnings.map(({ kind, overlay }) => `${overlay} ${kind}`)).toEqual([
    "text[1] skipped-entry",
    "text[2] anim-unsupported",
    "text[2] custom-font",
    "text[3] bad-value",
    "text[3] custom-font-unresolved",
    "text[4] custom-font-unresolved",
    "logo[0] natural-size-deferred",
  ]);
});

/**
 * The prefix has 22 characters, so the whole is 51,200 long, exactly 50 × 1024, which the expected
 * message gives as 50 kB.
 */
const DATA_URL = `data:image/png;base64,${"A".repeat(51_178)}`;
// Each case holds the stored background, the fields to find in the result, and a part of the
// warning or null. In the linear case just one of the two stops has a colour, so the older pair is
// used instead, from 20 to the default end of 100.
test.each([
  [undefined, { kind: "solid", color: "#000000" }, null],
  [{ color: "#abcdef" }, { kind: "solid", color: "#abcdef" }, null],
  [
    { type: "linear", stops: [{ color: "#fff" }, {}], color1: "red", color2: "blue", start: 20 },
    {
      kind: "linear",
      angle: 0,
      stops: [
        { color: "red", position: 20 },
        { color: "blue", position: 100 },
      ],
    },
    null,
  ],
  [
    { type: "radial", stops: [{ color: "#fff" }] },
    { kind: "solid" },
    "a radial background with 1 usable stop(s) and no legacy pair; imported as solid #000000",
  ],
  [
    {
      type: "image",
      image: " https://velk/v1/media/u1/photo.jpg?signed=1 ",
      mediaType: "video",
      imagePosX: 10,
    },
    { kind: "media", media: "video", key: "u1/photo.jpg", fit: "cover", posX: 10, posY: 50, scale: 100 },
    null,
  ],
  [
    { type: "image", image: " " },
    { kind: "solid" },
    "an image background with no image URL; imported as solid #000000",
  ],
  [{ type: "image", image: DATA_URL }, { key: null }, "data:image/png;base64,… (50 kB)"],
  [{ type: "image", image: "https://elsewhere/photo.jpg" }, { key: null }, "https://elsewhere/photo.jpg…"],
  [
    { type: "mesh", color: "#123" },
    { kind: "solid", color: "#123" },
    'unknown background type "mesh"; imported as solid #123',
  ],
])("the background %# is kept, or its colour", (bg, expected, detail) => {
  const { background, warnings } = convertBackground({ bg });
  expect(background).toMatchObject(expected);
  // Null stands for no warning at all, not just for one that isn't looked at.
  expect(warnings.length).toBe(detail ? 1 : 0);
  if (detail) expect(warnings[0]!.detail).toContain(detail);
});

test("cards fade into the colour behind them, and it is told where there are several", () => {
  const warnings: ImportWarning[] = [];
  expect(fadeColourOf({ bg: { type: "solid", color: " #abcdef " } }, 30, warnings)).toBe("#abcdef");
  expect(fadeColourOf({ bg: { type: "linear", color: "red" } }, 0, warnings)).toBe("#000000");
  expect(fadeColourOf({}, 30, warnings)).toBe("#000000");
  // The three calls above share this array: a solid colour, a fade of 0 and an absent background
  // all pass without a warning.
  expect(warnings).toEqual([]);
  expect(fadeColourOf({ bg: { type: "linear", color: "#abc" } }, 30, warnings)).toBe("#abc");
  expect(warnings[0]!.detail).toMatch(/^background is "linear" and depth fade is 30; 2\.0 fades/);
});

test("cards keep their order, crops and trims, and what can't be fetched is told", () => {
  // The first card tests values that are nearly right: `active: 0` isn't false, so the card stays
  // active, a scale of -2 becomes 1, and a trim from 3 to 3 is empty and dropped.
  const assets = [
    { rowId: ID, name: " A ", active: 0, crop: { scale: -2, cropW: 4 }, trim: { in: 3, out: 3 } },
    "card",
    { rowId: "constructor" },
    { rowId: OTHER, name: " ", active: false, crop: 5, trim: { in: 1, out: 2 }, videoStartAt: 0.5 },
  ];
  const read = convertManifestCards({ manifest: { v: 2, assets } });
  // `order` counts the cards that are kept, 0 and 1, while the warnings name places in the stored
  // list, where the second kept card is number 3.
  expect(read).toMatchObject({
    cards: [
      { order: 0, name: " A ", active: true, crop: { anchor: "cc", scale: 1, cropW: 4 }, trim: null },
      {
        order: 1,
        name: null,
        active: false,
        crop: null,
        trim: { inSec: 1, outSec: 2 },
        videoStartAtSec: 0.5,
      },
    ],
    warnings: [
      { kind: "unknown-manifest-version" },
      { kind: "bad-value", detail: "manifest.assets[0]: trim out (3) is not after in (3); dropped" },
      { kind: "skipped-entry", detail: 'manifest.assets[1]: not an object ("card")' },
      {
        kind: "skipped-entry",
        detail: 'manifest.assets[2]: rowId "constructor" is not a library id — this card cannot be pulled',
      },
      { kind: "bad-value", detail: "manifest.assets[3]: crop is not an object (5); dropped" },
    ],
  });
  // No list of assets is told apart from an empty one: the result is of another kind and has no
  // cards.
  expect(convertManifestCards({ manifest: { v: 1 } })).toEqual({ kind: "no-manifest" });
});

test("sounds keep their list, place and volume", () => {
  const warnings: ImportWarning[] = [];
  // Values of the wrong type aren't converted: the text "true" doesn't mute, and a `trimEnd` of
  // "9" becomes null. The second argument sets the surface and also the list's name in warnings.
  const tracks = convertAudioEntries(
    [{ rowId: ID, muted: "true", offset: 5, trimEnd: "9" }, 3],
    "mockup",
    warnings,
  );
  expect(tracks).toEqual([
    {
      ...{ rowId: ID, surface: "mockup", volume: 1, muted: false },
      ...{ offsetSec: 5, trimStartSec: 0, trimEndSec: null },
    },
  ]);
  expect(warnings).toMatchObject([{ detail: "mockupAudioTracks[1]: not an object (3)" }]);
});
