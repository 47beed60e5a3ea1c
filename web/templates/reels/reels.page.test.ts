import "@engine/effects/drawing";
import { createStage } from "@engine/render/offline/testing";
import { updateTextAnimatorDelays } from "@engine/text-animator";
import { trackKeyframes } from "@engine/world/animation";
import { type EditorWorld, noneOf, queryEntities } from "@engine/world/core";
import { expect, test } from "vitest";
import { TYPE_REEL_CATALOGUE } from "./catalogue";
import { SKETCHES } from "./documents";
import { measurePlaces } from "./measure-places";
import { layersOf, pinTypeReel, seenBox } from "./pin";
import places from "./places.json";
import { resizeTypeReel } from "./resize";

const slugOf = (id: string) => `typography-${id}`;

/** Times and settings of all that moves. */
function timing(world: EditorWorld) {
  const { Deleted, Keyframe, KeyframeTrack, TextAnimator } = world.components;
  const animators = queryEntities(world, [TextAnimator, noneOf(Deleted)]);
  const tracks = queryEntities(world, [KeyframeTrack, noneOf(Deleted)]);
  return {
    animators: animators.map((eid) => [TextAnimator.delay[eid], TextAnimator.unit[eid]]),
    keys: tracks.map((track) => trackKeyframes(world, track).map((key) => Keyframe.time[key])),
  };
}

test("every reel is as long as listed, and its timing is what the editor leaves as it is", async () => {
  const { world } = await createStage();
  const { Computed, Deleted, Scene } = world.components;
  for (const { id, frames, name } of TYPE_REEL_CATALOGUE) {
    const frame = (await pinTypeReel(world, slugOf(id)))!;
    expect([id, Math.round(Computed.end[frame] - Computed.start[frame])]).toEqual([id, frames]);
    const cards = SKETCHES[id].cards ?? [];
    const end = cards.reduce((sum, { length }) => sum + length, 0);
    if (cards.length) expect([id, Math.round(end)]).toEqual([id, frames]);
    const before = timing(world);
    updateTextAnimatorDelays(world);
    updateTextAnimatorDelays(world);
    expect([id, timing(world)]).toEqual([id, before]);
    world.history.undo();
    expect([name, queryEntities(world, [Scene, noneOf(Deleted)])]).toEqual([name, []]);
  }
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
    expect(Math.abs(x.from - before[index].x.from)).toBeLessThan(3);
    expect(Math.abs(y.from - before[index].y.from)).toBeLessThan(3);
  });
  world.history.undo();
  world.history.undo();
  expect(Size.width[frame]).toBe(1080);
  expect(boxes()).toEqual(before);
});
