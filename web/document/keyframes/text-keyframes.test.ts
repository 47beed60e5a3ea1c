/*
 * Checks what a text layer shows at given frames and how its keyframes come, change and go. The
 * helpers write keyframes and styled ranges into a fresh world, then set the layer's local time
 * and evaluate it. Toggling and typing are judged by the keyframes listed afterwards and by text
 * signatures. The last two tests call the scramble functions on plain strings.
 */
import {
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { beforeEach, expect, test } from "vitest";
import {
  beginTextKeyframeEdit,
  computeTextSignature,
  createTextKeyframe,
  duplicateTextKeyframe,
  endTextKeyframeEdit,
  evaluateTextKeyframes,
  listTextKeyframes,
  scrambleRevealText,
  scrambleTransitionText,
  toggleTextKeyframe,
} from ".";

let world: EditorWorld;
let text: number;
beforeEach(() => {
  world = createTestWorld();
  text = createEntity(world);
  setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
  setComponent(world, text, world.components.Chars, "Own text");
});

function key(time: number, chars: string, easing = ""): number {
  const eid = createTextKeyframe(world, text, time);
  setComponent(world, eid, world.components.Chars, chars);
  setComponent(world, eid, world.components.Keyframe, { easing });
  return eid;
}

function range(owner: number, start: number, end: number, fontSize: number): void {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.TextRange, { start, end });
  setComponent(world, eid, world.components.TextStyle, { fontSize });
  appendChild(world, eid, owner);
}

/**
 * Local time is set along with the evaluated frame, because toggling and editing take no frame and
 * work where the layer stands.
 */
const shownAt = (frame: number) => {
  world.components.Computed.localTime[text] = frame;
  evaluateTextKeyframes(world, text, listTextKeyframes(world, text), frame);
  return world.components.Computed.chars[text];
};

test("one text follows the other at its keyframe, or scrambles into it just before", () => {
  key(0, "Hello", "velkScramble(0.5)");
  key(30, "Wor d", "velkScramble(2)");
  key(40, "Bye");
  // Half a second is 15 frames here, so the second text begins to come in at 30 - 15 = 15 and
  // frame 14 is still whole. Two seconds are cut to the gap of 10, so frame 30 already scrambles
  // towards the third text.
  expect([-3, 0, 14, 30, 99].map(shownAt)).toEqual(["Hello", "Hello", "Hello", shownAt(30), "Bye"]);
  const early = shownAt(15);
  expect(early).toMatch(/^\S{3} \S$/);
  expect(early).not.toBe("Wor d");
  expect(shownAt(15.4)).toBe(early);
  expect(shownAt(16)).not.toBe(early);
  expect(shownAt(25)).toMatch(/^Wor/);
});

test("a scramble lasts as many seconds as it is told to, also in a slow text", () => {
  key(0, "Hello", "velkScramble(0.5)");
  key(30, "Wor d");
  setComponent(world, text, world.components.PlaybackRate, 0.5);
  // At half speed 0.5 * 30 * 0.5 = 7.5 rounds to 8 frames, so the scramble starts at 30 - 8 = 22.
  expect([14, 21].map(shownAt)).toEqual(["Hello", "Hello"]);
  expect(shownAt(22)).not.toBe("Hello");
});

test("the keyframe button copies the text shown, styles included, and takes the track along", () => {
  range(text, 0, 3, 40);
  shownAt(10);
  toggleTextKeyframe(world, text);
  const [first] = listTextKeyframes(world, text);
  expect(computeTextSignature(world, first)).toBe(computeTextSignature(world, text));
  setComponent(world, first, world.components.Chars, "Changed");
  // No keyframe stands at 20, so the new one copies the one in effect, from 10, and not the layer.
  shownAt(20);
  toggleTextKeyframe(world, text);
  expect(listTextKeyframes(world, text).map((eid) => world.components.Chars[eid])).toEqual([
    "Changed",
    "Changed",
  ]);
  toggleTextKeyframe(world, text);
  shownAt(10);
  toggleTextKeyframe(world, text);
  expect(shownAt(10)).toBe("Own text");
  world.history.undo();
  expect(shownAt(10)).toBe("Changed");
});

test("typing changes the keyframe at which it began", () => {
  const { Chars, Playback } = world.components;
  const [first, second] = [key(0, "One"), key(20, "Two")];
  range(second, 0, 1, 50);
  setComponent(world, text, Playback, { playing: 1 });
  shownAt(25);
  beginTextKeyframeEdit(world, text);
  // While the edit is open the layer shows its own text at any frame, even at 0.
  expect([Chars[text], shownAt(0), Playback.playing[text]]).toEqual(["Two", "Two", 0]);
  setComponent(world, text, Chars, "Two more");
  endTextKeyframeEdit(world, text, true);
  // The edit began at 25, where no keyframe stood, so the commit adds one there although local
  // time is now 0.
  expect(listTextKeyframes(world, text).map((eid) => Chars[eid])).toEqual(["One", "Two", "Two more"]);

  shownAt(0);
  beginTextKeyframeEdit(world, text);
  endTextKeyframeEdit(world, text, true);
  expect(listTextKeyframes(world, text)).toHaveLength(3);
  const copy = duplicateTextKeyframe(world, second);
  expect(computeTextSignature(world, copy)).toBe(computeTextSignature(world, second));
  expect(hasComponent(world, first, world.components.Deleted)).toBe(false);
});

test("a reveal settles from left to right", () => {
  const reveal = (progress: number) => scrambleRevealText("one two", progress);
  expect([reveal(1), scrambleRevealText("", 0.5)]).toEqual(["one two", ""]);
  expect(reveal(0)).toMatch(/^\S{3} \S{3}$/);
  // With seven letters each starts 0.1 after the one before and takes 0.3: the third settles at
  // 0.5, the sixth only at 0.8.
  expect(reveal(0.7)).toMatch(/^one/);
  expect(reveal(0.7)).not.toBe("one two");
});

test("letters that settle come whole", () => {
  const text = "👩🏽‍🚀 नमस्ते 🇩🇪";
  const letters = new Set([...new Intl.Segmenter().segment(text)].map(({ segment }) => segment));
  for (let progress = 0; progress < 1; progress += 0.05) {
    for (const shown of [scrambleRevealText(text, progress), scrambleTransitionText(text, progress, 1)]) {
      const parts = [...new Intl.Segmenter().segment(shown)].map(({ segment }) => segment);
      // Random glyphs and the cursor are single ASCII characters, so anything else that is no
      // letter of the text would be a torn one.
      expect(parts.filter((part) => !letters.has(part) && !/^[ -~]$/.test(part))).toEqual([]);
    }
  }
});
