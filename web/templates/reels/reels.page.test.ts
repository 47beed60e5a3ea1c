/*
 * Checks type reels by what the document holds once they are pinned. Apart from the comparison of
 * measured places, the tests pin a reel into a new world, change the playhead or the size, and
 * read the result back from the world's components. `layersOf` finds the layers and `seenBox`
 * tells where their ink lies, so a text counts by its letters and not by its box. Undo is tested
 * along the way: pinning or resizing must be one step.
 */
import { addScene, createStage } from "@canvas/offline/testing";
import { createCanvasTest } from "@canvas/testing";
import { selectEntitiesOnly, setTimelinePlayhead } from "@document/clips";
import { runFrameSystem } from "@document/loop";
import { updateTextAnimatorDelays } from "@document/text-animator";
import { refreshLocalTimes } from "@document/time";
import { keyframesOf } from "@document/world/animation";
import { ChildOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { expect, test } from "vitest";
import { nestFrame } from "../programs";
import { TYPE_REEL_CATALOGUE } from "./catalogue";
import { SKETCHES } from "./documents";
import { measurePlaces } from "./measure-places.testing";
import { layersOf, pinTypeReel, seenBox } from "./pin";
import places from "./places.json";
import { resizeTypeReel } from "./resize";

const slugOf = (id: string) => `typography-${id}`;

/** Times and settings of all that moves. */
function timing(world: EditorWorld) {
  const { Deleted, Keyframe, KeyframeTrack, TextAnimator } = world.components;
  const animators = queryEntities(world, [TextAnimator, noneOf(Deleted)]);
  const tracks = queryEntities(world, [KeyframeTrack, noneOf(Deleted)]);
  // Plain numbers are copied out here, so a result taken earlier can be compared after the world
  // has changed.
  return {
    animators: animators.map((eid) => [TextAnimator.delay[eid], TextAnimator.unit[eid]]),
    keys: tracks.map((track) => keyframesOf(world, track).map((key) => Keyframe.time[key])),
  };
}

test("every reel is as long as listed, and its timing is what the editor leaves as it is", async () => {
  const { world } = await createStage();
  const { Computed, Deleted, Scene } = world.components;
  for (const { id, frames, name } of TYPE_REEL_CATALOGUE) {
    const frame = (await pinTypeReel(world, slugOf(id)))!;
    // The id stands on both sides so that a failure names its reel.
    expect([id, Math.round(Computed.end[frame] - Computed.start[frame])]).toEqual([id, frames]);
    const cards = SKETCHES[id].cards ?? [];
    const end = cards.reduce((sum, { length }) => sum + length, 0);
    // Reels without cards are left out, as their sum would be 0.
    if (cards.length) expect([id, Math.round(end)]).toEqual([id, frames]);
    const before = timing(world);
    // Run twice, so that a change which only shows on a second pass is caught too. The keys have
    // to span what the units need: 4 units of 12 frames, 0.1 seconds apart, take 12 + 3 × 3 = 21.
    updateTextAnimatorDelays(world);
    updateTextAnimatorDelays(world);
    expect([id, timing(world)]).toEqual([id, before]);
    // The world is shared by the whole loop, so a single undo has to take out all of this reel
    // before the next comes in.
    world.history.undo();
    expect([name, queryEntities(world, [Scene, noneOf(Deleted)])]).toEqual([name, []]);
  }
}, 90_000);

test("cards change on whole frames, and every frame of the flip book shows one pair of letters", async () => {
  const { world } = await createStage();
  const { Chars, Color, Computed, Paint } = world.components;
  const shownAt = async (id: string, frames: readonly number[]) => {
    const frame = (await pinTypeReel(world, slugOf(id)))!;
    const fillOf = (layer: number) =>
      queryEntities(world, [Paint, noneOf(world.components.Deleted), ChildOf(layer)])[0];
    return frames.map((at) => {
      // Pinning leaves the playhead at the reel's still, so it is set for each frame, and local
      // times are refreshed before visibility is read.
      setTimelinePlayhead(world, at);
      refreshLocalTimes(world);
      const shown = layersOf(world, frame).filter((layer) => Computed.visibility[layer] !== 0);
      // A text answers with its letters, a layer without any with the hex colour of its first
      // fill.
      return shown.map((layer) => Chars[layer] ?? Color[fillOf(layer)].toString(16));
    });
  };
  const [before, after] = await shownAt("ember", [38, 39]);
  expect([before[0], after[0]]).toEqual(["f3e3c3", "2b1a12"]);
  const frames = Array.from({ length: 91 }, (_, at) => at);
  // Keeping strings of two characters drops the hex colours of backgrounds. 13 pairs of 7 frames
  // fill the 91: frame 6 still shows "Aa", 7 shows "Cc" and 90 shows "Zz".
  const pairs = (await shownAt("glyphs", frames)).map((texts) => texts.filter((text) => text.length === 2));
  expect(pairs).toEqual(
    frames.map((at) => [
      ["Aa", "Cc", "Ee", "Gg", "Ii", "Kk", "Mm", "Oo", "Qq", "Ss", "Uu", "Ww", "Zz"][Math.floor(at / 7)],
    ]),
  );
});

test("texts stand where their authors put them", async () => {
  expect(await measurePlaces(), "run scripts/reel-places.mjs").toEqual(places);
});

test("a smaller reel keeps all of its type inside, and gets it back when it grows", async () => {
  const { world } = await createStage();
  const { Size, TextStyle } = world.components;
  const frame = (await pinTypeReel(world, slugOf("crumb")))!;
  const texts = () => layersOf(world, frame).filter((layer) => TextStyle.fontSize[layer]);
  const boxes = () => texts().map((layer) => seenBox(world, layer)!);
  const before = boxes();
  resizeTypeReel(world, frame, { width: 600, height: 800 });
  const [background] = layersOf(world, frame);
  expect([Size.width[background], Size.height[background]]).toEqual([600, 800]);
  for (const { x, y } of boxes()) {
    expect(Math.min(x.from, y.from)).toBeGreaterThan(0);
    expect([x.to < 600, y.to < 800]).toEqual([true, true]);
  }
  resizeTypeReel(world, frame, { width: 1080, height: 1440 });
  boxes().forEach(({ x, y }, index) => {
    // Growing back is a second scaling of positions rounded to tenths, so it comes close but not
    // exactly. Only the two undos below, one for each resize, must restore the boxes exactly.
    expect(Math.abs(x.from - before[index].x.from)).toBeLessThan(3);
    expect(Math.abs(y.from - before[index].y.from)).toBeLessThan(3);
  });
  world.history.undo();
  world.history.undo();
  expect(Size.width[frame]).toBe(1080);
  expect(boxes()).toEqual(before);
});

test("a reel that is made smaller by its edge keeps its type inside, as one step", async () => {
  const { world, drag, frame, dispose } = await createCanvasTest();
  const { Size, TextStyle, WorldBounds: bounds } = world.components;
  const reel = (await pinTypeReel(world, slugOf("crumb")))!;
  world.camera = { a: 0.3, b: 0, c: 0, d: 0.3, e: 100, f: 50 };
  selectEntitiesOnly(world, [reel]);
  frame();
  // Counted after pinning, so that only the drag can add to it.
  const steps = world.history.undoCount;
  const [edge, middle] = [bounds.maxX[reel], (bounds.minY[reel] + bounds.maxY[reel]) / 2];
  // At a zoom of 0.3, dragging by 140 takes about 467 off the width: 1080 becomes roughly 613.
  drag([edge, middle], [edge - 140, middle]);
  const width = Size.width[reel];
  expect(width).toBeLessThan(700);
  const texts = layersOf(world, reel).filter((layer) => TextStyle.fontSize[layer]);
  for (const { x } of texts.map((layer) => seenBox(world, layer)!)) {
    expect(x.from).toBeGreaterThan(0);
    expect(x.to).toBeLessThan(width);
  }
  expect(world.history.undoCount).toBe(steps + 1);
  dispose();
});

test.each([
  [1080, 1080],
  [1920, 1080],
  [1080, 1920],
])("the lines of a reel don't come to lie on each other at %d × %d", async (width, height) => {
  const { world } = await createStage();
  const frame = (await pinTypeReel(world, slugOf("open-every-day-pop")))!;
  resizeTypeReel(world, frame, { width, height });
  const { TextStyle } = world.components;
  const lines = layersOf(world, frame).filter((layer) => TextStyle.fontSize[layer]);
  const middles = lines.map((layer) => seenBox(world, layer)!.y).map(({ from, to }) => (from + to) / 2);
  expect(middles).toHaveLength(3);
  // Layers needn't come in order from top to bottom, so the middles are sorted before neighbours
  // are compared.
  middles.sort((a, b) => a - b);
  // The font size is read after the resize, so the gap asked for shrinks with the type: at 200 the
  // middles must be more than 150 apart.
  for (const at of [1, 2])
    expect(middles[at] - middles[at - 1]).toBeGreaterThan(0.75 * TextStyle.fontSize[lines[0]]!);
});

test("a reel within another frame keeps its words inside when it gets smaller", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 1920, height: 1080, length: 300 });
  const reel = (await pinTypeReel(world, slugOf("make-good-work")))!;
  nestFrame(world, reel, scene, 0);
  const [layer] = layersOf(world, scene);
  // Resizing starts from the computed size and does nothing while a side is 0, so transforms are
  // brought up to date after nesting.
  runFrameSystem(world, "transform");
  resizeTypeReel(world, layer!, { width: 720, height: 540 });
  // A text without letters has no box and counts as 0. A background that fills the frame ends at
  // exactly 720, which is why the limit itself is allowed.
  const ends = layersOf(world, layer!).map((word) => seenBox(world, word)?.x.to ?? 0);
  expect(Math.max(...ends)).toBeLessThanOrEqual(720);
});
