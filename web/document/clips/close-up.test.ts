/*
 * Checks what goes along when pieces of a cut film are deleted or moved: later pieces, captions
 * and titles. Each test builds layers in the selected scene, cuts a film through the real split
 * command, then deletes or moves pieces and reads the spans. The order in which layers are created
 * matters, since it stacks them, and a film with another one behind it does not close up.
 */
import { deleteLayers } from "@document/commands";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  noneOf,
  PaintKind,
  queryEntities,
  selectEntitiesOnly,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { beforeEach, expect, test } from "vitest";
import { carryCaptions, resolveClipOverlaps, setClipSpan, splitAtPlayhead } from ".";

let world: EditorWorld;
let scene: number;

/**
 * The layer joins the scene before it gets its span, and each new one lies in front of those
 * before.
 */
function layer(start: number, end: number): number {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, GeometryKind.RECT);
  appendChild(world, eid, scene);
  setClipSpan(world, eid, start, end);
  return eid;
}

/** A film that is cut into pieces. */
function film(cuts: number[], channels = 2): number[] {
  const clip = layer(0, 300);
  const fill = createEntity(world);
  setComponent(world, fill, world.components.Paint, PaintKind.VIDEO);
  // Ten seconds are the 300 frames of the clip. The channel count is part of the id, so that a
  // silent film and one with sound do not share a record.
  const asset = { id: `film-${channels}`, type: "VIDEO", duration: 10, channels } as AssetRecord;
  world.assets.set(asset.id, asset);
  setComponent(world, fill, world.components.AssetId, asset.id);
  appendChild(world, fill, clip);
  // Splitting works on the selection at the playhead, which is set below by writing the scene's
  // local time directly.
  selectEntitiesOnly(world, [clip]);
  for (const cut of cuts) {
    world.components.Computed.localTime[scene] = cut;
    splitAtPlayhead(world);
  }
  const { children } = world.components.Cache;
  // The split has put the pieces into a sequence, found here as the last child of the scene. They
  // are sorted by start, so that cuts at 100 and 200 answer 0 to 100, 100 to 200 and 200 to 300 in
  // this order.
  return [...children[children[scene]!.at(-1)!]!].sort((one, other) => span(one)[0]! - span(other)[0]!);
}

const span = (eid: number) => [world.components.Computed.start[eid], world.components.Computed.end[eid]];

beforeEach(() => {
  world = createTestWorld();
  scene = createEntity(world);
  setComponent(world, scene, world.components.Geometry, GeometryKind.RECT);
  attachComponent(world, scene, world.components.Scene);
  world.selection.scene = scene;
});

test("a talk closes up where pieces of it are deleted, and its captions and later titles go along", () => {
  // A plain layer behind the film plays no film itself, so the talk still counts as the main one.
  layer(0, 300);
  const pieces = film([60, 100, 180, 220]);
  const { Caption, Deleted } = world.components;
  const caption = layer(0, 300);
  setComponent(world, caption, Caption, {});
  const title = layer(200, 260);
  // Takes out 60 to 100 and 180 to 220. The last piece moves by both gaps, from 220 to 140, but
  // the title at 200 begins before the second gap ends and moves by 40 only.
  deleteLayers(world, [pieces[1]!, pieces[3]!]);
  expect([pieces[0], pieces[2], pieces[4]].map((eid) => span(eid!))).toEqual([
    [0, 60],
    [60, 140],
    [140, 220],
  ]);
  const words = () => queryEntities(world, [Caption, noneOf(Deleted)]).map(span);
  expect(words()).toEqual(
    expect.arrayContaining([
      [0, 60],
      [60, 140],
      [140, 220],
    ]),
  );
  expect(span(title)).toEqual([160, 220]);
  // Closing up belongs to the step of the deletion, so one undo restores pieces, title and the
  // uncut caption.
  world.history.undo();
  expect(span(title)).toEqual([200, 260]);
  expect(pieces.map(span)).toEqual([
    [0, 60],
    [60, 100],
    [100, 180],
    [180, 220],
    [220, 300],
  ]);
  expect(span(caption)).toEqual([0, 300]);
});

test("what lies over another film stays with that, and what is deleted beside a sequence moves none of it", () => {
  const talk = film([150]);
  // Created second, these pictures lie over the talk, so their gap from 100 to 200 stays open.
  const pictures = film([100, 200]);
  const title = layer(0, 60);
  deleteLayers(world, [pictures[1]!, title]);
  expect([...talk, pictures[0]!, pictures[2]!].map(span)).toEqual([
    [0, 150],
    [150, 300],
    [0, 100],
    [200, 300],
  ]);
  expect(stackingOrderOf(world, scene)).toHaveLength(2);
});

test("captions of somebody who speaks over silent pictures stay whole", () => {
  // With no channels the pictures are silent. They still close up, but the caption keeps its
  // words, which belong to another voice.
  const pictures = film([100, 200], 0);
  const caption = layer(0, 300);
  setComponent(world, caption, world.components.Caption, {});
  deleteLayers(world, [pictures[1]!]);
  expect([pictures[2]!, caption].map(span)).toEqual([
    [100, 200],
    [0, 300],
  ]);
});

test("the words of a talk go along with a piece that is moved, over what was said there", () => {
  const pieces = film([100, 200]);
  const { Caption, Deleted, Trim } = world.components;
  const caption = layer(0, 300);
  setComponent(world, caption, Caption, {});
  // The trim start tells which words a caption shows, wherever it stands now.
  const words = () =>
    queryEntities(world, [Caption, noneOf(Deleted)])
      .map((eid) => [...span(eid), Trim.start[eid]])
      .sort((one, other) => one[0]! - other[0]!);
  const move = (clip: number, frames: number) =>
    world.history.transaction("Move clip", () => {
      // Read before the move, because carryCaptions needs the place where the clip stood, and the
      // span changes with the next calls.
      const [start, end] = span(clip) as [number, number];
      selectEntitiesOnly(world, [clip]);
      setClipSpan(world, clip, start + frames, end + frames);
      resolveClipOverlaps(world, [clip]);
      carryCaptions(world, [{ clip, start, end }], frames);
    });
  move(pieces[2]!, -60);
  expect(pieces.map(span)).toEqual([
    [0, 100],
    [100, 140],
    [140, 240],
  ]);
  // The words from 200 on now begin at 140 with their piece, and those said from 140 to 200 are
  // gone, like the pictures there.
  expect(words()).toEqual([
    [0, 140, 0],
    [140, 240, 200],
  ]);
  world.history.undo();
  expect(words()).toEqual([[0, 300, 0]]);

  // Where somebody has moved them, too, they stay.
  selectEntitiesOnly(world, [caption]);
  // The caption is selected along with the move, so carrying it by 20 as well would shift it
  // twice.
  world.history.transaction("Move clip", () => {
    carryCaptions(world, [{ clip: pieces[0]!, start: 0, end: 100 }], 20);
  });
  expect(words()).toEqual([[0, 300, 0]]);
});
