/*
 * Runs the placing of handed-over pictures and recordings against real editor worlds, with actual
 * files and the history that undo works on. The picture tests send through the tab channel to a
 * receiver in the same page, which calls the placing function; the recording tests call theirs
 * directly. What they mostly guard is the history: one handover makes one step, and repeated,
 * refused or late ones add none.
 */
import { createStage } from "@canvas/offline/testing";
import type { EditorEngine } from "@canvas/run";
import { createScene } from "@canvas/tools";
import { fillMatchesBackground, listBackgroundFills, replaceBackgroundFills } from "@document/paints";
import {
  createEditorWorld,
  createInertStore,
  type EditorWorld,
  parentOf,
  selectedLayers,
  stackingOrderOf,
} from "@document/world/core";
import { saveLookPreset, setPresetForNewRecordings } from "@editor/templates/recording/looks";
import { type HandoffKey, receiveHandedOffImages, sendImageToProjectTab } from "@ground/page";
import { importMediaAsset } from "@picture/media/import";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { editTemplate, shownTemplate } from "@templates/programs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { placeHandedOffImage } from "./place-image";
import { placeHandedOffRecording } from "./place-recording";

let world: EditorWorld;
let audio: AudioContext;
let engine: EditorEngine;
let key: HandoffKey;
beforeEach(() => {
  audio = new AudioContext();
  world = createEditorWorld(crypto.randomUUID(), audio, createInertStore());
  // Placing a picture takes only the world and this one camera call from the engine, so a bare
  // object will do.
  engine = { world, camera: { fitToActiveScene() {} } } as unknown as EditorEngine;
  key = { ownerId: "ada", tabId: "7", projectId: world.projectId };
});
afterEach(() => audio.close());

async function picture(name: string, width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  // The canvas needs a rendering context before it can be turned into a blob, even though nothing
  // is drawn.
  canvas.getContext("2d");
  const blob = await canvas.convertToBlob();
  return new File([blob], name, { type: "image/png", lastModified: 0 });
}
/**
 * Starts listening under the shared key and returns the function that ends it; each test has to
 * call that, or its receiver would still answer in the next one.
 */
const receive = () =>
  receiveHandedOffImages(
    key,
    () => true,
    (file, title) => placeHandedOffImage(engine, file, title),
  );

test("a picture from another tab becomes one step, in a scene of its size or at the playhead of the open one", async () => {
  const { Computed, Delay, Name, Position, Size } = world.components;
  const stop = receive();
  await sendImageToProjectTab(key, await picture("small.png", 40, 30), "A small one");
  const scene = world.selection.scene as number;
  // With no scene open, one of the picture's size is made around the origin: 40 by 30 begins at
  // -40 / 2 = -20 and -30 / 2 = -15.
  expect([Position.x[scene], Position.y[scene], Size.width[scene], Size.height[scene]]).toEqual([
    -20, -15, 40, 30,
  ]);
  // The scene is made inside the picture's own transaction, so both count as a single step.
  expect(world.history.undoCount).toBe(1);

  // Moves the open scene's playhead, which the next layer must take over as its delay.
  Computed.localTime[scene] = 90;
  await sendImageToProjectTab(key, await picture("large.png", 140, 30), "A large one");
  const [layer] = selectedLayers(world) as [number];
  expect(parentOf(world, layer)).toBe(scene);
  // The position counts from the scene's corner: a picture 140 wide is centred in 40 at (40 - 140)
  // / 2 = -50, and equal heights give 0.
  expect([Name[layer], Delay[layer], Position.x[layer], Position.y[layer]]).toEqual([
    "A large one",
    90,
    -50,
    0,
  ]);
  // The first undo takes away only the second picture; the next one removes the scene together
  // with the first.
  world.history.undo();
  expect(stackingOrderOf(world, scene)).toHaveLength(1);
  world.history.undo();
  expect(stackingOrderOf(world, null)).toEqual([]);
  stop();
});

test("a picture that arrives twice is added once, and a refusal reaches the sender", async () => {
  const stop = receive();
  const file = await picture("once.png", 40, 30);
  // Posts on the channel by hand, under the owner and tab of the key, because the same message id
  // has to go out twice.
  const sender = new BroadcastChannel("velk-desktop-stock:ada:7");
  const answers: unknown[] = [];
  sender.onmessage = ({ data }) => answers.push(data);
  const message = { ...key, id: "one", kind: "file", file, title: "Once" };
  sender.postMessage(message);
  sender.postMessage(message);
  await vi.waitUntil(() => answers.length === 2);
  const added = { ...key, id: "one", kind: "done" };
  // The repeat is answered like the first, so a sender that asks again still learns of success,
  // yet the history holds one step.
  expect(answers).toEqual([added, added]);
  expect(world.history.undoCount).toBe(1);

  // The film is imported before its type is known, then refused; the error thrown while placing
  // has to come back as the sender's rejection.
  const film = await fixtureFile("clip.mp4");
  await expect(sendImageToProjectTab(key, film, "A film")).rejects.toThrow(
    "Could not add the image to the project",
  );
  // Placed directly, since the receiver above passes no check of its own. The check is asked after
  // the import and before anything is put into the scene, so the history stays at one step.
  const late = await picture("late.png", 40, 30);
  const isLeftMeanwhile = placeHandedOffImage(engine, late, "Late", () => false);
  await expect(isLeftMeanwhile).rejects.toThrow("The destination project changed");
  expect(world.history.undoCount).toBe(1);
  sender.close();
  stop();
});

test("a new recording has the look that was chosen for all of them, and is one step", async () => {
  // A world of its own, which hides the one from the setup; the recording tests each do the same.
  const { world } = await createStage();
  const editor = { world, camera: { fitToActiveScene() {} } } as unknown as EditorEngine;
  // Carries no padding, so the 0.6 expected below can only come from the saved preset.
  const look = { params: {}, frame: { width: 1600, height: 900 } };
  const place = async (title: string) => {
    const file = await fixtureFile("clip.mp4");
    await placeHandedOffRecording(editor, { id: title, file, title, look, camera: null });
    return world.selection.scene as number;
  };
  const red = { kind: "color", color: "#ff0000" } as const;
  const first = await place("First");
  // As its picture shows it: keyframes count, not what lies beneath them.
  const paramTracks = { padding: [{ time: 0, value: 0.6 }] };
  // The keyframe at 0.6 covers the plain padding of 1, and the preset has to store what is seen.
  editTemplate(world, first, "Padding", ({ params }) => ({ params: { ...params, padding: 1, paramTracks } }));
  replaceBackgroundFills(world, first, red);
  setPresetForNewRecordings((await saveLookPreset(world, first)).id);

  const steps = world.history.undoCount;
  const second = await place("Second");
  const fills = listBackgroundFills(world, second);
  expect(fills.map((fill) => fillMatchesBackground(world, second, fill, red))).toEqual([true]);
  expect(shownTemplate(world, second)?.params.padding).toBe(0.6);
  expect(world.history.undoCount).toBe(steps + 1);
});

test("a recording that is sent again takes the place of a film that had come without its layers", async () => {
  const { world } = await createStage();
  const editor = { world, camera: { fitToActiveScene() {} } } as unknown as EditorEngine;
  const left = await importMediaAsset(world, await fixtureFile("clip.mp4"), { name: "Left" });
  // The take equals the id that is sent below, which is how the new recording and the stranded
  // film are known to belong together.
  const pair = { id: "a", part: "screen", take: "take" } as const;
  world.assets.set(left.id, { ...left, velkRecording: pair });
  const file = new File([await fixtureFile("clip.mp4")], "again.mp4", { type: "video/mp4", lastModified: 5 });
  const look = { params: {}, frame: { width: 1600, height: 900 } };
  const send = () =>
    placeHandedOffRecording(editor, { id: "take", file, title: "Again", look, camera: null });
  // Matching against a list of one also fails when a second film is left over.
  const films = () => [...world.assets.values()].filter(({ type }) => type === "VIDEO");
  const steps = world.history.undoCount;
  await send();
  expect(films()).toMatchObject([{ name: "Again" }]);
  expect(world.history.undoCount).toBe(steps + 1);
  // What a layer shows stays.
  await send();
  expect(films()).toMatchObject([{ name: "Again" }]);
});

test("what a person does while a recording is placed stays a step of their own", async () => {
  const { world } = await createStage();
  const editor = { world, camera: { fitToActiveScene() {} } } as unknown as EditorEngine;
  const look = { params: {}, frame: { width: 1600, height: 900 } };
  const file = await fixtureFile("clip.mp4");
  let drawn: number | undefined;
  // Steps in between two parts of the placing, at the first step with its label.
  const stop = world.history.velkOnStep(({ label }) => {
    if (label !== "Place template" || drawn !== undefined) return;
    // Set at once, before the microtask runs, so that another step with this label can't queue a
    // second drawing.
    drawn = 0;
    // Waits until the history has finished reporting the step, rather than opening a transaction
    // from within its callback.
    queueMicrotask(() => {
      drawn = world.history.transaction("Draw", () =>
        createScene(world, { x: 0, y: 0, width: 9, height: 9 }),
      );
    });
  });
  await placeHandedOffRecording(editor, { id: "a", file, title: "A", look, camera: null });
  stop();
  // The drawing keeps an entry of its own instead of being folded into the recording's, so each
  // can be undone separately.
  expect(world.history.undoLabels.slice(0, 2)).toEqual(["Place template", "Draw"]);
});
