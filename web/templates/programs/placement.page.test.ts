/*
 * Checks where a layer stands relative to the cards of a template in space, both by what
 * placementOf answers and by the rendered colours. Each test builds the same small scene, moves
 * the blue bar with placeLayer, and then samples three points in the middle column of the picture.
 * Undo, grouping and nesting are tried on top of that.
 */
import { createImageEncoder } from "@canvas/offline";
import { addAsset, addScene, createStage } from "@canvas/offline/testing";
import { addShape } from "@canvas/run/stage.testing";
import { groupSelection, selectEntitiesOnly } from "@document/clips";
import { type EditorWorld, setComponent } from "@document/world/core";
import { pixelAt } from "@picture/media/testing/fixtures";
import { expect, test } from "vitest";
import { FAMILIES } from "../families/index";
import {
  type LayerPlacement,
  mountTemplatePreset,
  nestFrame,
  placeLayer,
  placementOf,
  placementsFor,
} from ".";

const SIDE = 400;

async function photo(world: EditorWorld, colour: string): Promise<string> {
  const context = new OffscreenCanvas(100, 100).getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 100, 100);
  const file = new File([await context.canvas.convertToBlob()], `${colour}.png`, { type: "image/png" });
  return addAsset(world, file, { width: 100, height: 100 });
}

/** Two cards, the nearer one above the farther one, and a blue bar that runs over both. */
async function ring() {
  const { world } = await createStage();
  const orbit = FAMILIES.get("orbit01")!;
  const params = { ...orbit.defaults, count: 2, planeSize: 100, orbitRadius: 100, rotationX: 60 };
  const preset = { slug: "orbit-01", name: "Orbit 01", params };
  const images = [await photo(world, "red"), await photo(world, "lime")];
  const frame = await mountTemplatePreset(world, orbit, preset, {
    images,
    size: { width: SIDE, height: SIDE },
  });
  // The bar spans 180 to 220 across and 20 to 380 down, so it covers all three points that are
  // sampled at x 200.
  const bar = addShape(world, { parent: frame, x: 180, y: 20, width: 40, height: 360, fill: 0x0000ff });
  return { world, frame, bar };
}

/** The colours where the nearer card is, between the cards, and where the farther one is. */
async function seen(world: EditorWorld, eid: number): Promise<string[]> {
  const encoder = await createImageEncoder(world, { eid, frames: [0], blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const picture = await createImageBitmap(result.data[0].blob!);
  const names: Record<string, string> = { "255,0,0": "red", "0,255,0": "lime", "0,0,255": "blue" };
  // With a side of 400 these are the rows 112, 200 and 288.
  return [0.28, 0.5, 0.72].map((y) => {
    const colour = pixelAt(picture, 0.5, y).slice(0, 3).join();
    // An unexpected colour stays as its numbers, so a failed comparison tells what was painted.
    return names[colour] ?? colour;
  });
}

test("a layer stands before, among or behind the cards of a scene in space, and each move is one step", async () => {
  const { world, frame, bar } = await ring();
  expect(placementsFor(world, bar)).toEqual(["front", "middle", "back"]);
  // The bar starts in front, so the first entry is no move and must add no step. The middle is
  // entered once from the front and once from the back.
  const expected: [LayerPlacement, string[]][] = [
    ["front", ["blue", "blue", "blue"]],
    ["middle", ["red", "blue", "blue"]],
    ["back", ["red", "blue", "lime"]],
    ["middle", ["red", "blue", "blue"]],
    ["front", ["blue", "blue", "blue"]],
  ];
  for (const [placement, colours] of expected) {
    const steps = world.history.undoCount;
    const before = placementOf(world, bar);
    placeLayer(world, bar, placement);
    expect(world.history.undoCount - steps).toBe(before === placement ? 0 : 1);
    expect(await seen(world, frame), placement).toEqual(colours);
  }
  // The last move took off the mark and also restacked the bar, which still lay below the surface
  // from its time at the back. One undo must revert both.
  world.history.undo();
  expect(placementOf(world, bar)).toBe("middle");
  expect(await seen(world, frame)).toEqual(["red", "blue", "blue"]);
});

test("a group of layers that stand among the cards stands there, too", async () => {
  const { world, bar } = await ring();
  placeLayer(world, bar, "middle");
  selectEntitiesOnly(world, [bar]);
  // The group is now the frame's member, so it has to carry the mark itself.
  expect(placementOf(world, groupSelection(world)!)).toBe("middle");
});

test("in another frame a layer stays among the cards", async () => {
  const { world, frame, bar } = await ring();
  placeLayer(world, bar, "middle");
  const film = addScene(world, { width: SIDE, height: SIDE, fill: 0, length: 30 });
  const { Position } = world.components;
  // The two frames have the same size and now the same position, so the sampled points suit either
  // picture.
  setComponent(world, frame, Position, { x: Position.x[film] ?? 0, y: Position.y[film] ?? 0 });
  nestFrame(world, frame, film, 0);
  // The mark alone isn't enough for "middle": the bar's parent must still lead to a template whose
  // space has a middle.
  expect([placementOf(world, bar), await seen(world, film)]).toEqual(["middle", ["red", "blue", "blue"]]);
  world.history.undo();
  expect(await seen(world, frame)).toEqual(["red", "blue", "blue"]);
});
