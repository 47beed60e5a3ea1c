/*
 * Runs clip edits against a fresh world for each test and reads back where the clips then stand:
 * edges and their limits, overlaps on sequences, zoom clips, keyframes that hold to a clip's start
 * or end, and the timeline's scroll range. The helpers share the module's world, so they work only
 * once the hook before each test has set it. Placing a clip writes Delay in timeline frames and
 * Trim in the clip's own frames, while the checks mostly read the resulting start and end from
 * Computed. Tests with anchored keyframes also call updateEndAnchors between edits, to bring times
 * and anchors in line.
 */
import { addTextAnimation, findTextPreset, sortedKeyframesOf } from "@document/text-animator";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  GeometryKind,
  noneOf,
  PaintKind,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { serializeEntityRow } from "@document/world/rows";
import { beforeEach, describe, expect, test } from "vitest";
import {
  clampTimelineScroll,
  clipEdgeBounds,
  createZoomLayer,
  cutClipEnd,
  cutClipStart,
  dedupeZoomLayerKeys,
  findNearestFreeSlot,
  resolveClipOverlaps,
  retimeZoomLayers,
  setClipEnd,
  setClipStart,
  shiftClip,
  updateEndAnchors,
} from ".";

let world: EditorWorld;
beforeEach(() => {
  world = createTestWorld();
});

/**
 * Takes timeline frames and scales only the length by the rate: 30 to 90 at rate 2 is stored as
 * Delay 30 and Trim 0 to 120. A null parent leaves the clip at the top level, outside any
 * sequence.
 */
function clip(parent: number | null, start: number, end: number, rate = 1): number {
  const { Geometry, Delay, Trim, PlaybackRate } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.RECT);
  if (rate !== 1) setComponent(world, eid, PlaybackRate, rate);
  setComponent(world, eid, Delay, start);
  setComponent(world, eid, Trim, { start: 0, end: (end - start) * rate });
  if (parent !== null) appendChild(world, eid, parent);
  return eid;
}

function sequence(): number {
  const eid = createEntity(world);
  attachComponent(world, eid, world.components.Group);
  attachComponent(world, eid, world.components.Sequential);
  return eid;
}

const span = (eid: number) => [world.components.Computed.start[eid], world.components.Computed.end[eid]];
/**
 * Lists what is left on the timeline in order of time, including pieces that an edit created. A
 * sequence from the helper above has no Geometry and so does not appear.
 */
const spans = () => {
  const { Geometry, Deleted } = world.components;
  return queryEntities(world, [Geometry, noneOf(Deleted)])
    .map(span)
    .sort((a, b) => a[0] - b[0]);
};

describe("the edges of clips", () => {
  // The clip stands at 30 to 90, so the new edges 40 and 65 lie 10 and 35 timeline frames after
  // its start. Times the rate this gives the trim: at speed 2 it is 20 and 70, at 0.75 it is 7.5
  // and 26.25, with fractions kept.
  test.each([
    { rate: 1, trim: { start: 10, end: 35 } },
    { rate: 2, trim: { start: 20, end: 70 } },
    // A slow clip's own frames lie two apart on the timeline.
    { rate: 0.5, trim: { start: 5, end: 17.5 } },
    { rate: 0.75, trim: { start: 7.5, end: 26.25 } },
  ])("are stored in the clip's own frames at speed $rate", ({ rate, trim }) => {
    const eid = clip(null, 30, 90, rate);
    setClipStart(world, eid, 40);
    setClipEnd(world, eid, 65);
    const { Trim } = world.components;
    expect({ start: Trim.start[eid], end: Trim.end[eid] }).toEqual(trim);
    expect(span(eid)).toEqual([40, 65]);
  });

  // One frame is left at the least. A start of 80 stops at 49, before the end at 50, and an end of
  // 0 then stops at 50. Without media the start may go back to frame 0, even before the 10 where
  // the clip began.
  test("never pass each other", () => {
    const eid = clip(null, 10, 50);
    setClipStart(world, eid, 80);
    expect(span(eid)).toEqual([49, 50]);
    setClipEnd(world, eid, 0);
    expect(span(eid)).toEqual([49, 50]);
    expect(clipEdgeBounds(world, eid, "start")).toEqual({ min: 0, max: 49 });
  });

  test("stop where the media does", () => {
    const { Paint, AssetId, PlaybackRate, Delay, Geometry } = world.components;
    // The duration is in seconds: 100 / 30 makes 100 frames at 30 frames a second. The clip below
    // gets no Trim, so its first length comes from this film alone.
    world.assets.set("film", { id: "film", type: "VIDEO", duration: 100 / 30 } as never);
    const eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.RECT);
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.VIDEO);
    setComponent(world, fill, AssetId, "film");
    appendChild(world, fill, eid);
    expect(span(eid)).toEqual([0, 100]);
    setComponent(world, eid, Delay, 30);
    setComponent(world, eid, PlaybackRate, 2);
    // At double speed the 100 frames of film take 50 on the timeline, so the clip that begins at
    // 30 ends at 80. Both outer limits then lie at its present edges, as no film is left on either
    // side.
    expect(span(eid)).toEqual([30, 80]);
    expect(clipEdgeBounds(world, eid, "start").min).toBe(30);
    expect(clipEdgeBounds(world, eid, "end").max).toBe(80);
    setClipEnd(world, eid, 60);
    // The new end lies 30 timeline frames after the start, which at speed 2 is frame 60 of the
    // film.
    expect([world.components.Trim.start[eid], world.components.Trim.end[eid]]).toEqual([0, 60]);
    // A frame goes on when the film behind its layers has ended.
    attachComponent(world, eid, world.components.Scene);
    expect(clipEdgeBounds(world, eid, "end").max).toBe(Infinity);
  });
});

describe("clips on a sequence", () => {
  test.each([
    {
      name: "splits a longer one",
      dropped: [40, 60],
      left: [
        [0, 40],
        [40, 60],
        [60, 100],
      ],
    },
    {
      name: "shortens what it covers in part",
      dropped: [80, 120],
      left: [
        [0, 80],
        [80, 120],
      ],
    },
    { name: "replaces what it covers", dropped: [0, 130], left: [[0, 130]] },
  ])("a dropped clip $name", ({ dropped, left }) => {
    const track = sequence();
    clip(track, 0, 100);
    // Starts 500 frames further on, clear of the first clip, so that the overlap arises only with
    // the move inside the transaction.
    const edited = clip(track, 500 + dropped[0], 500 + dropped[1]);
    const before = spans();
    world.history.transaction("Move clip", () => {
      shiftClip(world, edited, -500);
      // The clip named here keeps its place and the others yield. Dropped at 40 to 60, it leaves 0
      // to 40 and 60 to 100 of the longer clip. As this runs in the same transaction as the move,
      // a single undo brings back both.
      resolveClipOverlaps(world, [edited]);
    });
    expect(spans()).toEqual(left);
    world.history.undo();
    expect(spans()).toEqual(before);
  });

  test("give way to a group that grows with a clip in it", () => {
    const track = sequence();
    const group = createEntity(world);
    attachComponent(world, group, world.components.Group);
    appendChild(world, group, track);
    const longer = clip(group, 0, 40);
    const next = clip(track, 40, 100);
    world.history.transaction("Trim", () => {
      setClipEnd(world, longer, 60);
      // The clip passed in lies in the group, not on the track itself, yet the group's neighbour
      // yields. The group now ends at 60, and the next clip loses its first 20 frames instead of
      // moving: its end stays at 100.
      resolveClipOverlaps(world, [longer]);
    });
    expect([span(group), span(next)]).toEqual([
      [0, 60],
      [60, 100],
    ]);
  });

  test("are pushed apart where they overlap, with the next step that moves one of them", () => {
    const track = sequence();
    const clips: number[] = [];
    // As stored by an earlier version.
    world.history.untrack(() => {
      // Created untracked, because a recorded step that places clips would already push them
      // apart.
      for (const [start, end] of [
        [0, 30],
        [10, 40],
        [90, 100],
      ])
        clips.push(clip(track, start, end));
    });
    // A step that changes no times leaves the overlap as it is.
    setComponent(world, clips[0]!, world.components.Name, "First");
    expect(spans()[1]).toEqual([10, 40]);
    // Moving the third clip is enough to settle the whole sequence. The second goes from 10 to 30
    // and keeps its 30 frames, and its new end at 60 does not reach the third.
    shiftClip(world, clips[2]!, 10);
    expect(spans()).toEqual([
      [0, 30],
      [30, 60],
      [100, 110],
    ]);
  });
});

test("nothing makes way for a film of others, or is cut for it, while one doesn't know how long it is", () => {
  const { AssetId, Paint, Trim } = world.components;
  const track = sequence();
  const clips: number[] = [];
  world.history.untrack(() => {
    for (const start of [0, 60, 200]) clips.push(clip(track, start, start + 60));
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.VIDEO);
    setComponent(world, fill, AssetId, "theirs");
    appendChild(world, fill, clips[0]!);
    // With no Trim the length could only come from the film, and no asset with the id "theirs" is
    // registered in this world. Any length assumed for it could push or cut the neighbours
    // wrongly.
    detachComponent(world, clips[0]!, Trim);
  });
  shiftClip(world, clips[2]!, 10);
  world.history.transaction("Move clip", () => {
    shiftClip(world, clips[0]!, 1);
    resolveClipOverlaps(world, [clips[0]!]);
  });
  // The second clip is untouched although the first moved towards it, and the third shows just its
  // own shift by 10.
  expect(clips.slice(1).map(span)).toEqual([
    [60, 120],
    [210, 270],
  ]);
});

describe("zoom clips", () => {
  const zoom = (id: string, startFrame: number, endFrame: number) => ({
    id,
    label: "Zoom",
    startFrame,
    endFrame,
  });

  // Unlike on a sequence, here the moved clip itself yields: it wants 90 to 120, the other holds
  // 50 to 100, so it goes to 100 and keeps its 30 frames.
  test("give way to each other", () => {
    const frame = clip(null, 0, 300);
    createZoomLayer(world, frame, zoom("a", 50, 100));
    const moved = createZoomLayer(world, frame, zoom("b", 90, 120));
    resolveClipOverlaps(world, [moved]);
    expect(span(moved)).toEqual([100, 130]);
  });

  test("get a zoom of their own when they are copied, and follow its times", () => {
    const frame = clip(null, 40, 300);
    const zooms = [zoom("a", 10, 20)];
    // Both layers are made from one entry and so share the key "a", as after copying. Retiming
    // finds layers by key and could not tell them apart.
    const [original, copy] = [zooms[0], zooms[0]].map((entry) => createZoomLayer(world, frame, entry));
    // Answers pairs of the new key and the one it was copied from, so that a caller can add a zoom
    // for the copy.
    const [[added, of]] = dedupeZoomLayerKeys(world, frame);
    expect([added, of]).toEqual([expect.stringMatching(/^a-[0-9a-z]{4}$/), "a"]);
    // Zoom times count from the start of their frame, which stands at 40: 10 to 20 comes out as 50
    // to 60, and 100 to 150 as 140 to 190.
    retimeZoomLayers(world, frame, [...zooms, zoom(added, 100, 150)]);
    expect([span(original), span(copy)]).toEqual([
      [50, 60],
      [140, 190],
    ]);
  });

  // The arguments after the taken spans are the wanted start, the length and the limit. From 25, a
  // length of 10 fits at 10 or at 50, and 10 is nearer. With the limit at 55 the place at 50 would
  // end too late, and a length of 60 fits nowhere.
  test("find the nearest free place", () => {
    const taken = [{ startFrame: 20, endFrame: 50 }];
    expect(findNearestFreeSlot(taken, 25, 10, 100)).toBe(10);
    expect(findNearestFreeSlot(taken, 45, 10, 100)).toBe(50);
    expect(findNearestFreeSlot(taken, 45, 10, 55)).toBe(10);
    expect(findNearestFreeSlot(taken, 45, 60, 100)).toBeNull();
  });
});

// Keyframe times count in the clip's own frames. Trimming the start to 40 therefore has to move
// the keys from 0 and 20 to 40 and 60 for the entrance to play at the new start, while a cut
// leaves them behind in the hidden part.
test("an entrance goes along with a trimmed start, and stays when that is cut off", () => {
  const layer = clip(null, 0, 100);
  const entrance = addTextAnimation(world, layer, findTextPreset("fade")!, "in", 20);
  const times = () => sortedKeyframesOf(world, entrance).map((key) => world.components.Keyframe.time[key]);
  updateEndAnchors(world);
  world.history.transaction("Trim", () => setClipStart(world, layer, 40));
  expect(times()).toEqual([40, 60]);
  world.history.undo();
  expect(times()).toEqual([0, 20]);
  updateEndAnchors(world);
  world.history.transaction("Cut", () => cutClipStart(world, layer, 40));
  expect(times()).toEqual([0, 20]);
});

describe("keyframes of Out animations", () => {
  // Builds a track with a single keyframe below the layer. The anchor is the distance from the
  // keyframe to the clip's end, so callers must pass matching numbers: time 58 in a clip of 70
  // goes with 12.
  function anchored(layer: number, time: number, anchor: number): number {
    const { KeyframeTrack, Keyframe, EndAnchor } = world.components;
    const track = createEntity(world);
    setComponent(world, track, KeyframeTrack, { property: "opacity" });
    appendChild(world, track, layer);
    const keyframe = createEntity(world);
    setComponent(world, keyframe, Keyframe, { time, value: 0, easing: "" });
    setComponent(world, keyframe, EndAnchor, anchor);
    appendChild(world, keyframe, track);
    return keyframe;
  }

  test("follow the end of their clip, and stay when it is cut", () => {
    const { Keyframe, EndAnchor } = world.components;
    const layer = clip(null, 0, 70);
    const keyframe = anchored(layer, 58, 12);
    updateEndAnchors(world);
    world.history.clear();

    setClipEnd(world, layer, 80);
    updateEndAnchors(world);
    expect(Keyframe.time[keyframe]).toBe(68);
    // The keyframe went to 80 - 12 = 68 without a step of its own, so one undo takes back the new
    // end and what followed from it.
    expect(world.history.undoCount).toBe(1);

    // Within cutClipEnd the keyframe keeps its time and the anchor gives way: 90 - 68 = 22.
    cutClipEnd(world, layer, () => setClipEnd(world, layer, 90));
    updateEndAnchors(world);
    expect([Keyframe.time[keyframe], EndAnchor[keyframe]]).toEqual([68, 22]);

    // A keyframe that is moved itself also keeps its new time, and its anchor becomes 90 - 60 =
    // 30. Undo must bring back the two together.
    setComponent(world, keyframe, Keyframe, { time: 60 });
    updateEndAnchors(world);
    expect(EndAnchor[keyframe]).toBe(30);
    world.history.undo();
    updateEndAnchors(world);
    expect([Keyframe.time[keyframe], EndAnchor[keyframe]]).toEqual([68, 22]);
  });

  test.each<[string, (text: number, exit: number) => void]>([
    ["a new one", (text) => addTextAnimation(world, text, findTextPreset("typewriter")!, "in")],
    [
      "a dragged end",
      (_text, exit) => {
        const end = sortedKeyframesOf(world, exit)[1];
        setComponent(world, end, world.components.Keyframe, { time: 120 });
        // Frames pass during a drag.
        updateEndAnchors(world);
      },
    ],
    ["more words", (text) => setComponent(world, text, world.components.Chars, "one two three four")],
  ])("keep their timing of words through undo, redo and a cancelled gesture: %s", (_name, edit) => {
    const text = clip(null, 0, 150);
    setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
    setComponent(world, text, world.components.Chars, "one two");
    addTextAnimation(world, text, findTextPreset("fade-word")!, "in");
    const exit = addTextAnimation(world, text, findTextPreset("fade-char")!, "out");
    // Takes every entity that is not deleted, after two passes of the anchors, so that settled
    // states are compared. Sorting by id keeps the order of the query out of it.
    const rows = () => {
      updateEndAnchors(world);
      updateEndAnchors(world);
      return queryEntities(world, [noneOf(world.components.Deleted)])
        .map((eid) => serializeEntityRow(world, eid))
        .sort((a, b) => a.eid - b.eid);
    };
    const before = rows();
    world.history.startTransaction("Edit");
    edit(text, exit);
    world.history.rollbackTransaction();
    expect(rows()).toEqual(before);

    world.history.transaction("Edit", () => edit(text, exit));
    const after = rows();
    // Makes sure that the edit changes something, as the comparisons after undo and redo would
    // otherwise prove nothing.
    expect(after).not.toEqual(before);
    world.history.undo();
    expect(rows()).toEqual(before);
    world.history.redo();
    expect(rows()).toEqual(after);
  });

  test("and entrances come back with the end that was cut off with them", () => {
    const { Keyframe } = world.components;
    const layer = clip(null, 0, 150);
    const keyframe = anchored(layer, 135, 15);
    const last = anchored(layer, 150, 0);
    const entrance = addTextAnimation(world, layer, findTextPreset("fade")!, "in", 20);
    const first = sortedKeyframesOf(world, entrance)[0]!;
    updateEndAnchors(world);
    const times = () => [first, keyframe, last].map((key) => Keyframe.time[key]);
    world.history.transaction("Cut", () => {
      cutClipEnd(world, layer, () => setClipEnd(world, layer, 100));
      cutClipStart(world, layer, 50);
    });
    // Neither end moves the keyframes: at 120 they are still cut off, and at 150 the clip has just
    // reached them again, 15 and 0 frames before its end.
    for (const end of [120, 150]) {
      world.history.transaction("Length", () => setClipEnd(world, layer, end));
      expect(times()).toEqual([0, 135, 150]);
    }
    world.history.transaction("Length", () => setClipStart(world, layer, 0));
    expect(times()).toEqual([0, 135, 150]);
    // They are at its ends again.
    world.history.transaction("Length", () => setClipEnd(world, layer, 170));
    // From here on they follow again: 170 - 15 = 155, and 170 - 0 = 170.
    expect(times()).toEqual([0, 155, 170]);
  });

  test("of a deleted clip are left alone", () => {
    const layer = clip(null, 0, 70);
    const keyframe = anchored(layer, 58, 12);
    deleteEntity(world, layer);
    updateEndAnchors(world);
    expect(world.components.Keyframe.time[keyframe]).toBe(58);
  });
});

test("the timeline scrolls from its margin to shortly after the scene's end", () => {
  const scene = clip(null, 0, 300);
  // The scroll limits depend on the selected scene, as the call itself names none.
  world.selection.scene = scene;
  expect(clampTimelineScroll(world, 1000, 2, 400)).toBe(130);
  expect(clampTimelineScroll(world, -50, 2, 400)).toBe(-4);
});
