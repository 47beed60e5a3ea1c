import "@canvas/run/parts";
import { setKeyframe } from "@document/keyframes";
import { placeOnCanvas, refreshTransforms } from "@document/transforms";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  documentSlots,
  type EditorWorld,
  GeometryKind,
  setComponent,
  TextAlign,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { applyAffine } from "@document/world/geometry";
import { lendSlots } from "@ground/basics";
import { beforeEach, expect, test } from "vitest";

let world: EditorWorld;
let text: number;
let mask: number;

/** Letters as wide as half their size, on one line. */
const layoutText = ({ components: { Computed, TextCache } }: EditorWorld, eid: number) => {
  // Two letters at size 20 are 20 wide, eight are 80.
  Computed.width[eid] = (Computed.chars[eid]!.length * Computed.fontSize[eid]) / 2;
  Computed.height[eid] = Computed.fontSize[eid];
  // One empty line is enough: keepTextInPlace leaves a text without laid-out lines where it is.
  TextCache.tokens[eid] = [{}];
};

beforeEach(() => {
  world = createTestWorld();
  const { Chars, Geometry, IsMask, Position, Size, TextStyle } = world.components;
  const giveBack = lendSlots(documentSlots, { layoutText });
  text = createEntity(world);
  setComponent(world, text, Geometry, GeometryKind.TEXT);
  setComponent(world, text, Position, { x: 100, y: 50 });
  setComponent(world, text, TextStyle, { fontSize: 20, textAlign: TextAlign.CENTER });
  setComponent(world, text, Chars, "ab");
  mask = createEntity(world);
  setComponent(world, mask, Geometry, GeometryKind.RECT);
  setComponent(world, mask, Size, { width: 10, height: 10 });
  setComponent(world, mask, Position, { x: 5, y: 0 });
  attachComponent(world, mask, IsMask);
  appendChild(world, mask, text);
  layoutText(world, text);
  refreshTransforms(world, text);
  world.history.clear();
  // Vitest runs the returned function after each test, which gives the layout slot back.
  return giveBack;
});

/** Where the middle of the words and the corner of the mask are on the canvas. */
function places(): number[] {
  // Transforms are refreshed first, so that the places read belong to the latest change.
  refreshTransforms(world, text);
  const { Computed } = world.components;
  const middle = applyAffine(placeOnCanvas(world, text), Computed.width[text] / 2, 0);
  const corner = applyAffine(placeOnCanvas(world, mask), 0, 0);
  // Rounding to tenths keeps floating-point noise, as from the turned case, out of the comparison.
  return [middle.x, middle.y, corner.x, corner.y].map((value) => Math.round(value * 10) / 10);
}

test.each<[string, () => void]>([
  ["stands", () => {}],
  ["is turned", () => setComponent(world, text, world.components.Rotation, 30)],
  ["flies", () => setKeyframe(world, text, "position.x", { time: 0, value: 100 })],
  ["grows", () => setKeyframe(world, text, "textStyle.fontSize", { time: 0, value: 40 })],
])(
  "a centred text that %s keeps its middle and its mask in place, whoever sets its words or its style",
  (_, begin) => {
    const { Chars, TextStyle } = world.components;
    begin();
    setComponent(world, text, TextStyle, { fontWeight: "400" });
    const before = places();
    const steps = world.history.undoCount;
    // In the standing case the width grows from 20 to 80, so x has to go from 100 to 70 for the
    // middle to stay at 110.
    setComponent(world, text, Chars, "abcdefgh");
    expect(places()).toEqual(before);
    // The new words and the move that makes up for them have to be undone together.
    expect(world.history.undoCount).toBe(steps + 1);
    setComponent(world, text, Chars, "ab");
    expect(places()).toEqual(before);
    world.history.undo();
    world.history.undo();
    expect(places()).toEqual(before);
  },
);

test("a text that flies is moved on its whole path", () => {
  setKeyframe(world, text, "position.x", { time: 0, value: 100 });
  setKeyframe(world, text, "position.x", { time: 30, value: 400 });
  setComponent(world, text, world.components.Chars, "abcd");
  const keys = keyframesOf(world, findKeyframeTrack(world, text, "position.x")!);
  // The width grows from 20 to 40, so both keys shift by −10, not just the one at the playhead.
  expect(keys.map((key) => world.components.Keyframe.value[key])).toEqual([90, 390]);
});
