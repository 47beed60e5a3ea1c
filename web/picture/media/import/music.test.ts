/*
 * Checks that music put under a film follows the film's end through edits, undo and cuts, and that
 * captions stop setting that end once something is said in the film. Each test starts from a fresh
 * scene of two photos and a song, and compares the start and end frames in Computed after real
 * editing commands.
 */
import { setClipEnd, setClipSpan, shiftClip, splitAtPlayhead } from "@document/clips";
import { deleteLayers } from "@document/commands";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  selectOnly,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { beforeEach, expect, test } from "vitest";
import { addAssetLayer, createAssetLayer } from "./insert";

let world: EditorWorld;
let scene: number;
let photos: [number, number];
let music: number;

const rect = (parent: number | null) => {
  const eid = createEntity(world);
  setComponent(world, eid, world.components.Geometry, GeometryKind.RECT);
  if (parent !== null) appendChild(world, eid, parent);
  return eid;
};
/**
 * Start and end in frames, read anew at each call, so call it after the change.
 */
const span = (eid: number) => [world.components.Computed.start[eid], world.components.Computed.end[eid]];

beforeEach(() => {
  world = createTestWorld();
  scene = rect(null);
  attachComponent(world, scene, world.components.Scene);
  world.selection.scene = scene;
  photos = [rect(scene), rect(scene)];
  // The second photo runs from 150 to 300, which makes the film 300 long.
  setComponent(world, photos[1], world.components.Delay, 150);
  const song = { id: "song", name: "song", type: "AUDIO", duration: 12 } as AssetRecord;
  // addAssetLayer looks the asset up here to learn that the layer is music, so the record has to
  // be stored first.
  world.assets.set(song.id, song);
  music = createAssetLayer(world, song, null);
  // The photos must be in place by now: music is trimmed to the film's end only if it starts
  // before it, here 0 < 300.
  addAssetLayer(world, music, scene, { begin: 0 });
});

// The song's 12 seconds are 360 frames, so a film of 600 outlasts it. Begun at 320, past the
// photos' end at 300, it plays whole to 680 and the film grows with it.
test.each<[string, () => void, film: number, music: number[]]>([
  ["made shorter", () => setClipEnd(world, photos[1], 200), 200, [0, 200]],
  ["without its last photo", () => deleteLayers(world, [photos[1]]), 150, [0, 150]],
  ["longer than the music", () => setClipEnd(world, photos[1], 600), 600, [0, 360]],
  ["whose music begins later", () => shiftClip(world, music, 30), 300, [30, 300]],
  // Heard whole, it is there to be moved or deleted.
  ["over before its music begins", () => shiftClip(world, music, 320), 680, [320, 680]],
  ["without photos", () => deleteLayers(world, photos), 360, [0, 360]],
])("music ends with a film %s", (_, change, film, expected) => {
  // One transaction, so that a single undo brings back both the film and the music.
  world.history.transaction("Change", change);
  expect([span(scene)[1], span(music)]).toEqual([film, expected]);
  world.history.undo();
  expect([span(scene)[1], span(music)]).toEqual([300, [0, 300]]);
});

test("music that is cut in two plays on in one row", () => {
  world.components.Computed.localTime[scene] = 100;
  selectOnly(world, music);
  splitAtPlayhead(world);
  const { children } = world.components.Cache;
  // The cut puts both parts under a new parent, found as the scene's child that holds the music.
  const sequence = children[scene]!.find((eid) => children[eid]?.includes(music))!;
  expect(children[sequence]!.map(span)).toEqual([
    [0, 100],
    [100, 300],
  ]);
});

test("captions end with the film in which something is said, and last as long as they are over photos", () => {
  const { AssetId, Caption, Paint } = world.components;
  const captions = rect(scene);
  setComponent(world, captions, Caption, {});
  setClipSpan(world, captions, 0, 400);
  // Nothing is said yet, so the captions still stretch the film to 400.
  expect([span(scene)[1], span(captions)[1]]).toEqual([400, 400]);
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.VIDEO);
  setComponent(world, fill, AssetId, "film");
  appendChild(world, fill, photos[0]);
  setClipEnd(world, photos[1], 250);
  // With a video in the first photo the film ends at 250 with the second one; the captions keep
  // their 400, the music follows the film.
  expect([span(scene)[1], span(captions)[1], span(music)[1]]).toEqual([250, 400, 250]);
  world.components.Computed.localTime[scene] = 100;
  selectOnly(world, captions);
  splitAtPlayhead(world);
  // Cut captions still don't lengthen the film.
  expect(span(scene)[1]).toBe(250);
});
