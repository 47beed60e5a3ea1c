/*
 * Drives the box of an empty canvas through drops, pen and pointer presses and media that are
 * placed, and then mostly compares the undo labels. What comes into the offered scene has to share
 * one step with it, while other work keeps its own. Each test gets a fresh canvas with the
 * component shown at a fixed place, and both are disposed afterwards.
 */
import "@ui/theme/theme.css";
import type { EditorEngine } from "@canvas/run";
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { createEntity, EditorTool, parentOf } from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { ASSET_DRAG_TYPE } from "@library/tiles";
import type { AssetRecord } from "@picture/media/import";
import { DocumentContext, EngineContext } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { libraryAssets } from "../dropped-media";
import { placeAssetInView } from "../media/place";
import { FirstFramePlaceholder } from "./first-frame";

let stage: CanvasTest;
let shown: ReturnType<typeof show>;

beforeEach(async () => {
  stage = await createCanvasTest();
  const { world, camera } = stage;
  // A partial engine is enough here. `initialized` has to be true, since the box stays hidden
  // before that.
  const engine = { world, camera, initialized: true } as unknown as EditorEngine;
  shown = show(() => (
    <EngineContext.Provider value={engine}>
      <DocumentContext.Provider value={() => world}>
        <FirstFramePlaceholder />
      </DocumentContext.Provider>
    </EngineContext.Provider>
  ));
  // The tests press at fixed points such as (380, 280), so the box has to lie around them.
  shown.style.cssText = "position:fixed;left:20px;top:10px;width:800px;height:600px";
  stage.frame();
});
afterEach(() => {
  shown.dispose();
  stage.dispose();
});

const box = () => document.querySelector("[aria-label='Create the first scene']")!;

test.each([{ meanwhile: [] }, { meanwhile: ["Draw"] }])(
  "a picture makes one step with the scene for it, without what was done meanwhile: $meanwhile",
  async ({ meanwhile }) => {
    const { world } = stage;
    const photo = { id: "photo", name: "photo", type: "IMAGE", width: 80, height: 60 } as AssetRecord;
    // The promise is resolved by hand, so the test decides what happens between the drop and the
    // arrival of the picture.
    let arrive = () => {};
    const arrival = new Promise<void>((resolve) => (arrive = resolve));
    onTestFinished(lendSlots(libraryAssets, { pull: () => arrival.then(() => photo) }));
    const dataTransfer = new DataTransfer();
    dataTransfer.setData(ASSET_DRAG_TYPE, "lib:photo");
    box().dispatchEvent(new DragEvent("drop", { bubbles: true, clientX: 400, clientY: 300, dataTransfer }));
    for (const label of meanwhile) world.history.transaction(label, () => createEntity(world));
    world.assets.set(photo.id, photo);
    arrive();
    await vi.waitFor(() => expect(world.components.Name).toContain("photo"));
    // With "Draw" in between, the scene's step is no longer right below "Place asset", so all
    // three stay apart.
    await vi.waitFor(() =>
      expect(world.history.undoLabels).toEqual(
        meanwhile.length ? ["Add scene", ...meanwhile, "Place asset"] : ["Add scene"],
      ),
    );
  },
);

test.each([
  ["Draw path", ["Add scene"]],
  ["Rename", ["Add scene", "Rename"]],
])(
  "a path that comes later makes one step with the scene for it, nothing else does: %s",
  async (label, steps) => {
    const { world, pointer } = stage;
    world.selection.tool = EditorTool.PEN;
    pointer("pointerdown", 380, 280);
    pointer("pointerup", 380, 280);
    await new Promise((go) => setTimeout(go, 50));
    world.history.transaction(label, () => createEntity(world));
    // The label is looked at in a timer after the step has ended, so the steps are compared after
    // a pause.
    await new Promise((go) => setTimeout(go, 50));
    expect(world.history.undoLabels).toEqual(steps);
  },
);

test("what is drawn into the offered scene makes one step with it", async () => {
  const { world, pointer } = stage;
  world.selection.tool = EditorTool.RECT;
  pointer("pointerdown", 380, 280);
  world.history.transaction("Draw", () => createEntity(world));
  pointer("pointerup", 420, 320);
  // Right after the release the steps are still two: the fold waits for a timer and then for the
  // history to be free.
  expect(world.history.undoLabels).toEqual(["Add scene", "Draw"]);
  await vi.waitFor(() => expect(world.history.undoLabels).toEqual(["Add scene"]));
});

test("a picture that is chosen among the media lies in the offered scene, and both make one step", async () => {
  const { world } = stage;
  const photo = { id: "photo", name: "photo", type: "IMAGE", width: 80, height: 60 } as AssetRecord;
  world.assets.set(photo.id, photo);
  // Nothing touches the box here, so the scene has to come from what the placeholder hands to
  // `offerFirstScene`.
  await placeAssetInView(world, photo);
  const { Name } = world.components;
  const layer = Name.indexOf("photo");
  expect(parentOf(world, layer)).toBe(world.selection.scene);
  expect(world.history.undoLabels).toEqual(["Add scene"]);
});

// A film of 1280 × 720 gives the scene its size and lies at (0, 0) in it. A picture leaves it at
// 1920 × 1080 and lies in the middle, at (1920 - 1280) / 2 = 320 and (1080 - 720) / 2 = 180.
test.each([
  ["VIDEO", [1280, 720], [-640, -360], [0, 0]],
  ["IMAGE", [1920, 1080], [-960, -540], [320, 180]],
] as const)("the offered scene gets the size of a film: %s", async (type, size, place, inside) => {
  const { world } = stage;
  const media = { id: "media", name: "media", type, width: 1280, height: 720, duration: 4 } as AssetRecord;
  world.assets.set(media.id, media);
  const { left, right } = box().getBoundingClientRect();
  await placeAssetInView(world, media);
  const { Computed, Name, Position } = world.components;
  const scene = world.selection.scene!;
  const layer = Name.indexOf("media");
  expect([Computed.width[scene], Computed.height[scene]]).toEqual(size);
  expect([Position.x[scene], Position.y[scene]]).toEqual(place);
  expect([Position.x[layer], Position.y[layer]]).toEqual(inside);
  // The scene is as wide on screen as the box was. Going from 1920 to 1280 therefore takes 1.5
  // times the zoom.
  expect(size[0] * world.camera.a).toBeCloseTo(right - left);
  // One undo and one redo have to carry both the size and the layer's place, which shows that the
  // resize is part of the same step.
  world.history.undo();
  expect(world.history.canRedo).toBe(true);
  world.history.redo();
  expect([Computed.width[scene], Position.x[layer]]).toEqual([size[0], inside[0]]);
});
