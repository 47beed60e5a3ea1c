/*
 * Exercises text animations through their exported functions: where keyframes land, how spans
 * follow text, delays and clip length, and what copying, presets and undo leave behind. The tests
 * share one world, made anew before each of them; they build clips with `layer` and read results
 * with `keysOf` and `spanOf`. Expected numbers rest on 30 frames to the second, and on clips of
 * 150 frames unless a test asks for another length. Where a text or a delay is changed directly,
 * the test calls `updateTextAnimatorDelays` before it looks at the spans.
 */
import "@document/clips";
import { setKeyframe } from "@document/keyframes";
import { refreshLocalTimes } from "@document/time";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  setComponent,
  TextAnimatorBasis,
  TextMotion,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { serializeEntityRow } from "@document/world/rows";
import { beforeEach, describe, expect, test } from "vitest";
import {
  addTextAnimation,
  appendClipboardAnimations,
  applyTextAnimationPreset,
  copyAllAnimations,
  copyAnimation,
  countAnimationUnits,
  describeChannels,
  duplicateAnimation,
  editTextAnimation,
  findAnimationOfSide,
  findTextPreset,
  getAnimationPhase,
  hasStrengthKeyAt,
  keyAnimationStrength,
  listLayerAnimators,
  matchTextPreset,
  readAnimationTiming,
  readTextAnimator,
  removeAllAnimations,
  replaceAnimationOfSide,
  replaceWithClipboardAnimations,
  setAnimationDelay,
  setAnimationDuration,
  setAnimationHidden,
  setTextAnimationPhase,
  sortedKeyframesOf,
  TEXT_ANIMATION_PRESETS,
  textMotionLabel,
  toggleAnimationStrengthKey,
  updateTextAnimatorDelays,
} from ".";

let world: EditorWorld;
// Entities and undo history start afresh, but the copied animations live in a module-level signal
// that outlasts a world. A test that pastes must therefore copy first.
beforeEach(() => {
  world = createTestWorld();
});

/**
 * Without a text this makes a rectangle, which counts as a single unit; an empty string would
 * still make a text layer. The clip runs from frame 0 to `frames`, so the default of 150 is five
 * seconds.
 */
function layer(text?: string, frames = 150): number {
  const eid = createEntity(world);
  const { Chars, Geometry, Trim } = world.components;
  setComponent(world, eid, Geometry, text === undefined ? GeometryKind.RECT : GeometryKind.TEXT);
  if (text !== undefined) setComponent(world, eid, Chars, text);
  setComponent(world, eid, Trim, { start: 0, end: frames });
  return eid;
}

// Spaces do not count, so "abcd ef" gives 6. A family joined from several emoji, a thumb with a
// skin tone and a letter with a combining accent each count as one, which counting code points
// would get wrong.
test.each([
  ["abcd ef", 6],
  ["👨‍👩‍👧 👍🏽", 2],
  ["e\u0301e\u0301", 2],
  // Joined letters are drawn as one.
  ["مرحبا بكم", 2],
])("as many characters of %s move as are seen", (text, count) => {
  expect(countAnimationUnits(world, layer(text), TextAnimatorBasis.CHAR, TextMotion.FADE)).toBe(count);
});

/**
 * The assertion hides a misspelt id from the compiler; the test then fails where the preset is
 * used.
 */
const preset = (id: string) => findTextPreset(id)!;

/** Time, value and distance from the end of each keyframe. */
const keysOf = (animation: number) => {
  const { EndAnchor, Keyframe } = world.components;
  return sortedKeyframesOf(world, animation).map((keyframe) => {
    const key = [Keyframe.time[keyframe], Keyframe.value[keyframe]];
    // The third number appears only on keyframes that are tied to the end of the clip, so
    // comparing whole keys also checks that entrances carry no such tie.
    return hasComponent(world, keyframe, EndAnchor) ? [...key, EndAnchor[keyframe]] : key;
  });
};
/**
 * Frames from the first keyframe to the last; an animation without keyframes would throw here.
 */
const spanOf = (animation: number) => {
  const keys = keysOf(animation);
  return keys.at(-1)![0] - keys[0][0];
};

describe("an animation", () => {
  test("plays at the start or the end of its clip, and changes sides", () => {
    const eid = layer();
    const entrance = addTextAnimation(world, eid, preset("fade"), "in");
    const exit = addTextAnimation(world, eid, preset("fade"), "out");
    const [first, last] = [keysOf(entrance), keysOf(exit)];
    expect(first).toEqual([
      [0, 0],
      [30, 1],
    ]);
    // An exit ends with the clip: 150 - 30 = 120 for its first key, whose distance from the end is
    // 30. Its values run from 1 to 0, the reverse of the entrance.
    expect(last).toEqual([
      [120, 1, 30],
      [150, 0, 0],
    ]);
    expect(world.history.undoLabels.slice(-2)).toEqual(["Add Fade in", "Add Fade out"]);
    expect(hasComponent(world, eid, world.components.Expanded)).toBe(true);
    setTextAnimationPhase(world, entrance, "out");
    expect(keysOf(entrance)).toEqual(last);
    setTextAnimationPhase(world, entrance, "in");
    expect(keysOf(entrance)).toEqual(first);
    // Each change of side is an undo step of its own, so one undo takes back only the return to
    // "in".
    world.history.undo();
    expect(getAnimationPhase(world, entrance)).toBe("out");
  });

  test("lasts longer with more units", () => {
    const animation = addTextAnimation(world, layer("one two three"), preset("fade-word"), "in", 30);
    // Three words have two gaps of 2 frames between them: 30 + 2 * 2 = 34. The 30 passed in is the
    // time that one word moves, not the whole span.
    expect(keysOf(animation)).toEqual([
      [0, 0],
      [34, 1],
    ]);
  });

  test("goes with its last keyframe, and comes back with it", () => {
    const eid = layer();
    const animation = addTextAnimation(world, eid, preset("fade"), "in");
    // Nothing plays in a test, so the local time is written directly. Toggling acts on the
    // keyframe at that time and removes it if there is one.
    world.components.Computed.localTime[eid] = 30;
    expect(hasStrengthKeyAt(world, animation)).toBe(true);
    toggleAnimationStrengthKey(world, animation);
    world.components.Computed.localTime[eid] = 0;
    toggleAnimationStrengthKey(world, animation);
    expect(listLayerAnimators(world, eid)).toEqual([]);
    // One undo restores the animation together with the key whose removal deleted it. The key at
    // frame 30 went in an earlier step and stays away.
    world.history.undo();
    expect(listLayerAnimators(world, eid)).toEqual([animation]);
    expect(keysOf(animation)).toEqual([[0, 0]]);
  });

  test("is stored without a change", () => {
    const animation = addTextAnimation(world, layer("a"), preset("rise"), "in");
    expect(serializeEntityRow(world, animation).TextAnimator).toEqual({
      ...{ motion: 20, basis: 2, order: 0, overlap: 0.7, amount: 0, style: 0, delay: 0.08 },
      ...{ unit: 30, linked: 0, origin: 0 },
      channels: preset("rise").channels,
    });
  });
});

describe("editing", () => {
  const nameOf = (animation: number) => world.components.Name[animation];

  test("a property makes a motion a transform with the name of its channels", () => {
    const animation = addTextAnimation(world, layer(), preset("fade"), "in");
    // Puts the animator into the form that has a motion but no channels, so that the edit below
    // has to derive them. The fade turns into opacity 0, and the new x joins it.
    setComponent(world, animation, world.components.TextAnimator, {
      motion: TextMotion.FADE,
      channels: null,
    });
    editTextAnimation(world, animation, { channels: { x: 20 } });
    expect(readTextAnimator(world, animation)).toMatchObject({
      motion: TextMotion.MOVE,
      channels: { x: 20, opacity: 0 },
    });
    expect(nameOf(animation)).toBe("Position + Opacity");
    const steps = world.history.undoCount;
    // The last argument keeps the edit out of the history, so the count of undo steps must not
    // move.
    editTextAnimation(world, animation, { channels: { x: 30 } }, false);
    expect(world.history.undoCount).toBe(steps);
  });

  test("the unit is part of the name", () => {
    const animation = addTextAnimation(world, layer("a b"), preset("shine"), "in");
    setComponent(world, animation, world.components.Name, "Shine by word");
    editTextAnimation(world, animation, { basis: TextAnimatorBasis.LINE });
    expect(nameOf(animation)).toBe("Shine by line");
    // A layer moved as a whole has no unit worth naming, so the "by ..." part is dropped.
    editTextAnimation(world, animation, { basis: TextAnimatorBasis.LAYER });
    expect(nameOf(animation)).toBe("Shine");
  });

  test("an entrance takes its linked exits along until they are edited", () => {
    const eid = layer();
    const entrance = addTextAnimation(world, eid, preset("fade"), "in");
    const exit = addTextAnimation(world, eid, preset("grow"), "out");
    // With the link set, a preset applied to the entrance replaces the exit's settings and name as
    // well. Editing the exit itself ends this: it stays "Blur" when the entrance becomes a spin.
    setComponent(world, exit, world.components.TextAnimator, { linked: 1 });
    applyTextAnimationPreset(world, entrance, preset("blur"));
    expect(readTextAnimator(world, exit)).toEqual(readTextAnimator(world, entrance));
    expect(nameOf(exit)).toBe("Blur");
    editTextAnimation(world, exit, { overlap: 0.3 });
    applyTextAnimationPreset(world, entrance, preset("spin"));
    expect(nameOf(exit)).toBe("Blur");
  });
});

test("keyframes and delay between units keep in step, and undo knows nothing of it", () => {
  const { Keyframe, TextAnimator } = world.components;
  const text = layer("abcd");
  const faded = createAnimator(text, { motion: TextMotion.FADE, basis: TextAnimatorBasis.CHAR, delay: 0.1 });
  const shown = createAnimator(layer("a b c"), {
    motion: TextMotion.REVEAL,
    basis: TextAnimatorBasis.WORD,
    delay: 0.5,
  });
  const steps = world.history.undoCount;
  updateTextAnimatorDelays(world);
  // Four letters have three gaps of 0.1 s, or 3 frames. The span of 30 stays as it is, and 30 - 3
  // * 3 = 21 frames are left for one letter to move.
  expect([TextAnimator.unit[faded], spanOf(faded)]).toEqual([21, 30]);
  // A reveal has no moving time per unit, so the span is shared out among the words: one second
  // over three words.
  expect(TextAnimator.delay[shown]).toBeCloseTo(1 / 3);

  // Now that the first pass has settled the numbers, a changed delay drives the span: 21 + 3 * 6 =
  // 39. For the reveal the moved keyframe drives the delay instead: 90 frames are 3 s, which makes
  // 1 s for each of three words.
  setComponent(world, faded, TextAnimator, { delay: 0.2 }, false);
  setComponent(world, sortedKeyframesOf(world, shown)[1], Keyframe, { time: 90 }, false);
  updateTextAnimatorDelays(world);
  expect([TextAnimator.unit[faded], spanOf(faded)]).toEqual([21, 39]);
  expect(TextAnimator.delay[shown]).toBe(1);
  setComponent(world, shown, TextAnimator, { delay: 0.5 }, false);
  updateTextAnimatorDelays(world);
  // The delay is the side that changed this time, so the keyframes follow it: 3 * 0.5 s is 45
  // frames.
  expect(spanOf(shown)).toBe(45);
  // These adjustments must not become undo steps, or undo would stop at changes that nobody made.
  expect(world.history.undoCount).toBe(steps);
});

test.each([TextMotion.FADE, TextMotion.REVEAL])(
  "a longer text stands whole between its entrance and its exit (%d)",
  (motion) => {
    const { Chars, Keyframe, TextAnimator } = world.components;
    const text = layer("Sourdough");
    const [entrance, exit] = (["in", "out"] as const).map((phase) =>
      addTextAnimation(world, text, preset("fade"), phase),
    );
    for (const animation of [entrance!, exit!])
      setComponent(
        world,
        animation,
        TextAnimator,
        { motion, basis: TextAnimatorBasis.CHAR, delay: 0.05 },
        false,
      );
    updateTextAnimatorDelays(world);
    // The new text has 61 visible characters. At 0.05 s, or 1.5 frames, apart they would need
    // about 90 frames on either side, and two such spans do not fit into 150 frames.
    setComponent(
      world,
      text,
      Chars,
      "Chocolate croissants with almonds and butter, baked today for all of you",
      false,
    );
    updateTextAnimatorDelays(world);
    const [arrived] = sortedKeyframesOf(world, entrance!).slice(-1);
    const [leaving] = sortedKeyframesOf(world, exit!);
    expect(Keyframe.time[arrived!]).toBeLessThan(Keyframe.time[leaving!]!);
    const before = [spanOf(entrance!), spanOf(exit!)];
    // A second pass without any change must leave the spans alone; otherwise they would creep with
    // every update.
    updateTextAnimatorDelays(world);
    expect([spanOf(entrance!), spanOf(exit!)]).toEqual(before);
  },
);

test("undoing a preset with later units brings back the length of the animation too", () => {
  const animation = addTextAnimation(world, layer("one more"), preset("fade"), "in");
  applyTextAnimationPreset(world, animation, preset("fade-char"));
  updateTextAnimatorDelays(world);
  expect(spanOf(animation)).toBeGreaterThan(30);
  // Undo restores the settings, and the pass after it must not stretch the span again from the
  // delays of the preset that was undone.
  world.history.undo();
  updateTextAnimatorDelays(world);
  expect(spanOf(animation)).toBe(30);
});

// The group has no trim of its own here. Its range comes from the layer inside, which is delayed
// by 60 and so runs from 60 to 210.
test("a group comes and goes with its own layers, also when they begin late", () => {
  const { Delay, Group } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  const inside = layer();
  setComponent(world, inside, Delay, 60);
  appendChild(world, inside, group);
  expect(keysOf(addTextAnimation(world, group, preset("fade"), "in"))[0][0]).toBe(60);
  expect(keysOf(addTextAnimation(world, group, preset("fade"), "out")).at(-1)![0]).toBe(210);
});

/**
 * Adds a 30-frame fade and lays the given settings over it. A unit of 0 means that it was never
 * set, so the next update has to work it out from the span; it comes last so that the settings
 * cannot override it.
 */
function createAnimator(parent: number, settings: object): number {
  const animation = addTextAnimation(world, parent, preset("fade"), "in", 30);
  setComponent(world, animation, world.components.TextAnimator, { ...settings, unit: 0 });
  return animation;
}

test("duration and delay keep to the clip", () => {
  const eid = layer(undefined, 50);
  const entrance = addTextAnimation(world, eid, preset("fade"), "in", 10);
  setKeyframe(world, entrance, "textAnimator.progress", { time: 5, value: 0.5 });
  setAnimationDuration(world, entrance, 1);
  // The middle key keeps its share of the span: halfway through 10 frames becomes halfway through
  // 30.
  expect(keysOf(entrance).map(([time]) => time)).toEqual([0, 15, 30]);
  setAnimationDelay(world, entrance, 0.5);
  expect(readAnimationTiming(world, entrance)).toEqual({ time: 1, delay: 0.5 });
  // Nine seconds would push the animation out of its clip. The delay stops at 50 - 30 = 20 frames,
  // and the length stays whole.
  setAnimationDelay(world, entrance, 9);
  expect(keysOf(entrance).map(([time]) => time)).toEqual([20, 35, 50]);

  const exit = addTextAnimation(world, eid, preset("fade"), "out", 10);
  // A duration is cut to the clip as well, here to all 50 frames.
  setAnimationDuration(world, exit, 9);
  expect(keysOf(exit)).toEqual([
    [0, 1, 50],
    [50, 0, 0],
  ]);
  setAnimationDuration(world, exit, 1);
  setAnimationDelay(world, exit, 0.2);
  // The delay of an exit counts from the end of the clip: 0.2 s is 6 frames, so it ends at 44 and
  // starts 30 frames earlier.
  expect(keysOf(exit)).toEqual([
    [14, 1, 36],
    [44, 0, 6],
  ]);
});

test("seconds are those that people see, also on a slow clip and in another project", () => {
  const slow = layer(undefined, 50);
  setComponent(world, slow, world.components.PlaybackRate, 0.5);
  const exit = addTextAnimation(world, slow, preset("fade"), "out");
  // At half speed 15 frames of the clip fill one second on screen, so the usual one-second fade
  // spans only 15. Likewise 2 s become 30 frames and 0.4 s become 6.
  expect(spanOf(exit)).toBe(15);
  expect(readAnimationTiming(world, exit)).toEqual({ time: 1, delay: 0 });
  setAnimationDuration(world, exit, 2);
  setAnimationDelay(world, exit, 0.4);
  expect(keysOf(exit).map(([time]) => time)).toEqual([14, 44]);

  copyAnimation(world, exit);
  const usual = layer();
  // The copy remembers 30 frames at 15 to the second. A layer at normal speed has 30 to the
  // second, so the span doubles; at a project rate of 60 it becomes four times as long.
  expect(spanOf(appendClipboardAnimations(world, usual)!)).toBe(60);
  world.frameRate = 60;
  expect(spanOf(appendClipboardAnimations(world, usual)!)).toBe(120);
});

test("copied animations fit the layer they are pasted on", () => {
  const three = layer("one two three");
  addTextAnimation(world, three, preset("fade-word"), "in", 30);
  const six = layer("1 2 3 4 5 6", 100);
  copyAllAnimations(world, three);
  const pasted = appendClipboardAnimations(world, six)!;
  // Each word moves for 30 frames as before, and six words have five gaps of 2 frames instead of
  // two.
  expect(spanOf(pasted)).toBe(30 + 5 * 2);

  const exit = addTextAnimation(world, three, preset("fade"), "out");
  copyAnimation(world, exit);
  const only = replaceWithClipboardAnimations(world, six)!;
  expect(listLayerAnimators(world, six)).toEqual([only]);
  // The exit was 30 frames long and ended with a clip of 150, so on this clip of 100 it is placed
  // from the end, at 70 to 100.
  expect(keysOf(only)).toEqual([
    [70, 1, 30],
    [100, 0, 0],
  ]);
  const twin = duplicateAnimation(world, only)!;
  expect([keysOf(twin), readTextAnimator(world, twin)]).toEqual([
    keysOf(only),
    readTextAnimator(world, only),
  ]);
  world.history.undo();
  expect(listLayerAnimators(world, six)).toEqual([only]);
});

test("a layer has one entrance to replace", () => {
  const eid = layer();
  const exit = addTextAnimation(world, eid, preset("fade"), "out");
  replaceAnimationOfSide(world, eid, preset("fade"), "in");
  const entrance = replaceAnimationOfSide(world, eid, preset("grow"), "in");
  // The second call replaces only the entrance that the first one made. The exit is untouched and
  // keeps its place in the list.
  expect(listLayerAnimators(world, eid)).toEqual([exit, entrance]);
  expect(findAnimationOfSide(world, eid, "in")).toBe(entrance);
  setAnimationHidden(world, entrance, true);
  removeAllAnimations(world, eid);
  // Undo has to bring back the same entities with all their components, the hidden mark included.
  world.history.undo();
  expect(listLayerAnimators(world, eid)).toEqual([exit, entrance]);
  expect(hasComponent(world, entrance, world.components.Hidden)).toBe(true);
});

test("presets are known again by what they do", () => {
  // Counting distinct ids catches a duplicate, which would make `findTextPreset` ambiguous.
  expect(new Set(TEXT_ANIMATION_PRESETS.map(({ id }) => id)).size).toBe(43);
  for (const known of TEXT_ANIMATION_PRESETS) {
    const animation = addTextAnimation(world, layer("12 words"), known, "in");
    // Compared by identity, so a preset that looks the same as another but comes first would fail.
    expect(matchTextPreset(readTextAnimator(world, animation), known.label)).toBe(known);
  }
  // The fields of the preset go over whatever settings are read for entity 0, so the match depends
  // on the preset's values and the label.
  const flip = { ...readTextAnimator(world, 0), ...preset("flip-x") };
  expect(matchTextPreset(flip, "Flip ↕")).toBe(preset("flip-x"));
  expect(matchTextPreset({ ...flip, channels: { rotationX: 80 } }, "Flip ↕")).toBeUndefined();
  expect(textMotionLabel(TextMotion.REVEAL, TextAnimatorBasis.WORD)).toBe("Appear word");
  expect(textMotionLabel(TextMotion.MOVE, TextAnimatorBasis.WORD)).toBe("Custom by word");
  // `muted` is bookkeeping and not a channel, so it gives no name. In the next case five groups
  // count, three are named and two are left over, while the mask is a switch and is not counted.
  expect(describeChannels({ muted: 3 })).toBe("Custom");
  expect(describeChannels({ x: 1, scale: 2, rotation: 3, blur: 1, skewY: 1, mask: 1 })).toBe(
    "Position + Scale + Rotation +2",
  );
});

test("a copy lasts as long, comes as late and is as hidden as its original", () => {
  const texts = [1, 2, 3].map(() => layer("Summer sale 2027"));
  let last = addTextAnimation(world, texts[0], preset("typewriter"), "in");
  updateTextAnimatorDelays(world);
  const span = spanOf(last);
  for (const text of texts.slice(1)) {
    copyAnimation(world, last);
    // Each round copies the previous copy, not the first original, so a rounding error of one
    // frame would add up and show.
    last = appendClipboardAnimations(world, text)!;
    updateTextAnimatorDelays(world);
    expect(spanOf(last)).toBe(span);
  }

  const eid = layer();
  for (const side of ["in", "out"] as const) {
    const animation = addTextAnimation(world, eid, preset("fade"), side);
    setAnimationDelay(world, animation, 0.5);
    setAnimationHidden(world, animation, true);
    const twin = duplicateAnimation(world, animation)!;
    expect(keysOf(twin)).toEqual(keysOf(animation));
    expect(hasComponent(world, twin, world.components.Hidden)).toBe(true);
  }
  // A layer that is too short for the delay still shows all of it.
  copyAnimation(world, listLayerAnimators(world, eid)[0]);
  const short = appendClipboardAnimations(world, layer(undefined, 40))!;
  // The delay of 15 frames and the span of 30 do not fit into 40. The delay gives way, down to 10,
  // and the span is kept.
  expect(keysOf(short).map(([time]) => time)).toEqual([10, 40]);
});

test("an animation that was made short is itself again once it is long", () => {
  const animation = addTextAnimation(world, layer(), preset("fade"), "in", 60);
  setKeyframe(world, animation, "textAnimator.progress", { time: 20, value: 0.9 });
  // Going through zero squeezes the keys together. Scaling back from the squeezed times alone
  // would put the middle key at 30, so the original proportions have to survive the short lengths.
  for (const seconds of [1, 0.5, 0, 1, 2]) setAnimationDuration(world, animation, seconds);
  expect(keysOf(animation).map(([time]) => time)).toEqual([0, 20, 60]);
  setAnimationDuration(world, animation, 0);
  // Three keys need a frame each, so even a duration of zero leaves them at 0, 1 and 2 and none is
  // lost.
  expect(keysOf(animation).map(([time]) => time)).toEqual([0, 1, 2]);
});

test.each(["in", "out"] as const)("fewer units keep the shape of an animation (%s)", (side) => {
  const text = layer("Everything moves today");
  const animation = addTextAnimation(world, text, preset("rotate-char"), side);
  updateTextAnimatorDelays(world);
  const before = keysOf(animation);
  // The extra key stands 3 frames from the end of an entrance or from the start of an exit, where
  // a shrinking span would push it onto its neighbour first.
  const near = side === "in" ? before.at(-1)![0] - 3 : before[0][0] + 3;
  world.components.Computed.localTime[text] = near;
  keyAnimationStrength(world, animation, 0.5);
  const long = keysOf(animation);
  setComponent(world, text, world.components.Chars, "Moves");
  updateTextAnimatorDelays(world);
  expect(keysOf(animation).map(([, value]) => value)).toEqual(long.map(([, value]) => value));
  // Only the change of text is undone here, so the following update must recover the earlier key
  // times exactly.
  world.history.undo();
  updateTextAnimatorDelays(world);
  expect(keysOf(animation)).toEqual(long);
});

test("words start as many seconds apart as they are told to, also on a slow text", () => {
  const text = layer("one two three four five", 400);
  setComponent(world, text, world.components.PlaybackRate, 0.5);
  const animation = addTextAnimation(world, text, preset("fade-word"), "in");
  editTextAnimation(world, animation, { delay: 0.5 });
  updateTextAnimatorDelays(world);
  // Five words have four gaps of 0.5 s, and the last word still moves for about 1 s: 3 s in all.
  // The loose precision leaves room for rounding to frames.
  expect(readAnimationTiming(world, animation)!.time).toBeCloseTo(3, 0);
});

test("a strength set where a scene skips frames is found there again", () => {
  const { Computed, Scene, SceneFps } = world.components;
  const [scene, eid] = [layer(), layer()];
  attachComponent(world, scene, Scene);
  setComponent(world, scene, SceneFps, 12);
  appendChild(world, eid, scene);
  const animation = addTextAnimation(world, eid, preset("fade"), "in");
  setKeyframe(world, animation, "textAnimator.progress", { time: 14, value: 0.5 });
  Computed.localTime[scene] = 14;
  // At 12 frames a second the scene shows a new picture every 2.5 project frames, so the time that
  // its child gets need not be exactly 14. The key must be found all the same, and toggling must
  // remove it instead of adding another beside it.
  refreshLocalTimes(world);
  expect(hasStrengthKeyAt(world, animation)).toBe(true);
  toggleAnimationStrengthKey(world, animation);
  expect(keysOf(animation).map(([time]) => time)).toEqual([0, 30]);
});
