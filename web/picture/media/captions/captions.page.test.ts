/*
 * Checks captions against a real world: which words each style shows and accents at a given
 * second, and how a change of style affects colours, child parts, place and undo steps. A fresh
 * page, holding one 1920 by 1080 scene with a text caption in it, is built before each test and
 * shared through two variables. The tests of shown text seek a style to chosen times and read back
 * the text runs; the others restyle the caption and look at its components.
 */
import { animate } from "@canvas/offline/testing";
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { runFrameSystem } from "@document/loop";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  CaptionType,
  ChildOf,
  createEntity,
  GeometryKind,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { splitTextRuns } from "@picture/text";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CaptionStyle, setCaptionColor, setCaptionType } from ".";

let page: CanvasTest;
let caption: number;
beforeEach(async () => {
  page = await createCanvasTest();
  const { world } = page;
  const { AssetId, Caption, Geometry } = world.components;
  const scene = addBox(world, [0, 0, 1920, 1080], { scene: true });
  caption = createEntity(world);
  setComponent(world, caption, Geometry, GeometryKind.TEXT);
  setComponent(world, caption, Caption, {});
  setComponent(world, caption, AssetId, "spoken");
  appendChild(world, caption, scene);
  // Building the scene leaves no undo steps behind, so the tests count only their own.
  world.history.clear();
});
afterEach(() => page.dispose());

/** Three words of half a second each, 0.1 s apart, and after a pause three more. */
const transcript = ["hello", "big", "world.", "and", "good", "night"].map((text, at) => {
  // Starts come out at 0, 0.6, 1.2, 2.8, 3.4 and 4, so second 2 falls in the silence between 1.7
  // and 2.8.
  const start = at * 0.6 + (at > 2 ? 1 : 0);
  return { text, start, end: start + 0.5 };
});
const asset = { id: "spoken", name: "spoken", type: "AUDIO", transcript } as unknown as AssetRecord;

/** What is shown at a time; what stands out of it is in brackets. */
async function shownAt(type: CaptionType, times: number[]) {
  const { world } = page;
  const style = new CaptionStyle(type, asset);
  // The word groups are empty until loading has ended; seeking earlier would give empty text.
  await style.initialized;
  const shown = times.map((seconds) => {
    style.seekTo(world, caption, seconds);
    // Read right after each seek, because the next one overwrites the caption's text and accent.
    return splitTextRuns(world, caption)
      .map(({ words, ranges }) => (ranges.length ? `[${words.join("")}]` : words.join("")))
      .join("");
  });
  style.dispose();
  return shown;
}

// At 0.55 "hello" has ended and "big" has not begun, so SPOTLIGHT accents nothing. Its accent
// starts where the preceding words end, which puts the space inside the brackets, and a group of
// one word gets none.
test.each<[keyof typeof CaptionType, number[], string[]]>([
  ["CASCADE", [0.7, 1.3, 2, 3], ["hello big", "hello big world.", "", "and"]],
  ["SPOTLIGHT", [0.1, 0.55, 0.7, 1.3, 2], ["[hello] big", "hello big", "hello[ big]", "world.", ""]],
  ["WHISPER", [0.1, 2], ["hello big world.", ""]],
  ["PAPER", [0.7, 1.3, 2], ["[hello big]\nworld.", "hello big\n[world.]", ""]],
  ["STARK", [0.1, 0.7], ["hello", "big"]],
])("%s shows the words as they are spoken", async (name, times, expected) => {
  const steps = page.world.history.undoCount;
  expect(await shownAt(CaptionType[name], times)).toEqual(expected);
  // Seeking writes computed text and an accent, which must not become undo steps.
  expect(page.world.history.undoCount).toBe(steps);
});

test("a caption that is animated goes on showing its words", async () => {
  const { world } = page;
  world.assets.set(asset.id, asset);
  world.selection.scene = parentOf(world, caption);
  animate(world, caption, "position.x", { 0: 0, 30: 100 });
  // Words load asynchronously, so frames are run again until they have arrived.
  await vi.waitFor(() => {
    runFrameSystem(world, "playback");
    runFrameSystem(world, "motion");
    expect(world.components.Computed.chars[caption]).toBe("hello");
  });
});

test("another style is one step, leaves masks alone and brings its own colours", () => {
  const { world } = page;
  const { Caption, Deleted, IsMask, Paint, TextStyle } = world.components;
  const parts = (kind: typeof Paint | typeof IsMask) =>
    queryEntities(world, [kind, noneOf(Deleted), ChildOf(caption)]).length;
  setCaptionType(world, caption, CaptionType.PAPER);
  attachComponent(world, addBox(world, [0, 0, 100, 100], { parent: caption }), IsMask);
  world.history.clear();
  setCaptionType(world, caption, CaptionType.GUINEA);
  expect([parts(Paint), parts(IsMask)]).toEqual([1, 1]);
  expect([TextStyle.fontSize[caption], Caption.colors[caption]]).toEqual([62, []]);
  setCaptionColor(world, caption, 1, 0x112233);
  // Choosing one slot stores all three; the other two take the preset's colours.
  expect(Caption.colors[caption]).toEqual([0xf55353, 0x112233, 0xf6f54d]);
  world.history.undo();
  world.history.undo();
  expect([Caption.type[caption], TextStyle.fontSize[caption], parts(Paint)]).toEqual([
    CaptionType.PAPER,
    50,
    1,
  ]);
  // Two undos emptied the history, so restyling and recolouring were one step each.
  expect(world.history.canUndo).toBe(false);
});

test("another style brings its own place, but not to a caption that somebody has moved", () => {
  const { world } = page;
  const { Computed, Position } = world.components;
  // Boxes differ in width, 900 for WHISPER and 1000 for the others here, so a kept place shows in
  // the middle, not in the left edge.
  const middle = () => [
    Position.x[caption] + Computed.width[caption] / 2,
    Position.y[caption] + Computed.height[caption] / 2,
  ];
  setCaptionType(world, caption, CaptionType.GUINEA);
  setCaptionType(world, caption, CaptionType.SPOTLIGHT);
  expect(middle()).toEqual([960, 540]);
  setComponent(world, caption, Position, { x: Position.x[caption] + 100, y: Position.y[caption] + 300 });
  for (const type of [CaptionType.WHISPER, CaptionType.PAPER, CaptionType.SPOTLIGHT]) {
    setCaptionType(world, caption, type);
    // The middle moved from 960, 540 by 100 and 300. WHISPER's own place would be at the bottom,
    // yet its left edge becomes 1060 - 450 = 610.
    expect(middle()).toEqual([1060, 840]);
  }
});
