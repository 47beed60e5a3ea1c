/*
 * Runs templates through their whole life in an editor world: mounting, editing, storing as script
 * assets, undo and redo, copying, moving into frames, pasting into other projects and reopening
 * from disk. Most checks compare what is shown in memory with what is rendered or stored. Storing
 * and reading programs is asynchronous, so the tests either call persistTemplateNow, which writes
 * what is pending, or wait until the shown template has caught up. The flicker template serves
 * most of them, because its slots follow each other in time and one pixel tells which is on.
 */
import { parsePortablePayload } from "@canvas/clipboard/parse";
import { applyPortablePayload } from "@canvas/clipboard/paste";
import { buildPortablePayload, payloadText } from "@canvas/clipboard/payload";
import { createImageEncoder } from "@canvas/offline";
import { addAsset, addScene, createStage } from "@canvas/offline/testing";
import { duplicateSelection, selectEntitiesOnly } from "@document/clips";
import { copyEntities } from "@document/clips/copies";
import { createProject, deleteProject, type ProjectStore, restoreWorld } from "@document/store";
import {
  createEditorWorld,
  detachComponent,
  type EditorWorld,
  queryEntities,
  selectedLayers,
  setComponent,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { saveScriptAsset } from "@picture/media/import";
import { fixtureAsset, paintedNumber } from "@picture/media/testing/fixtures";
import { expect, test, vi } from "vitest";
import { EASE_LINEAR } from "../draw/easing";
import { FAMILIES } from "../families/index";
import {
  addTemplateLayer,
  editTemplate,
  mountTemplatePreset,
  moveTemplateIntoFrame,
  persistTemplateNow,
  replaceTemplate,
  shownTemplate,
} from ".";
import { readTemplateHeader } from "./read";
import { generateTemplateProgram, parseTemplateHeader } from "./text";

const flicker = FAMILIES.get("flicker01")!;

/**
 * Gives the id of a stored picture in one plain colour, so that a single pixel identifies the slot
 * that shows it.
 */
async function photo(world: EditorWorld, colour: string): Promise<string> {
  const canvas = new OffscreenCanvas(400, 500);
  const context = canvas.getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 400, 500);
  const file = new File([await canvas.convertToBlob()], `${colour}.png`, { type: "image/png" });
  return addAsset(world, file, { width: 400, height: 500 });
}

/** The colour in the middle of a frame at some of its frames. */
async function middles(world: EditorWorld, eid: number, frames: number[]): Promise<string[]> {
  const encoder = await createImageEncoder(world, { eid, frames, blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  return Promise.all(
    result.data.map(async ({ blob, width = 0, height = 0 }) => {
      const context = new OffscreenCanvas(1, 1).getContext("2d")!;
      // The picture is shifted by half its size, so its middle lands on the only pixel of the
      // canvas. For 320 by 400 that is the pixel at 160, 200.
      context.drawImage(await createImageBitmap(blob!), -width / 2, -height / 2);
      return [...context.getImageData(0, 0, 1, 1).data.subarray(0, 3)].join();
    }),
  );
}
const [RED, BLUE, BLACK] = ["255,0,0", "0,0,255", "0,0,0"];

async function placed() {
  const { world } = await createStage();
  // No asset has the id "gone", so the second slot stays black. Three slots in 3 seconds of linear
  // time get 30 frames each: red from 0, black from 30, blue from 60.
  const images = [await photo(world, "red"), "gone", await photo(world, "blue")];
  const params = { ...flicker.defaults, count: 3, duration: 3, bezier: EASE_LINEAR };
  const preset = { slug: "flicker-01", name: "Flicker 01", params };
  const frame = await mountTemplatePreset(world, flicker, preset, {
    images,
    size: { width: 320, height: 400 },
  });
  return { world, frame, params };
}

test("a placed template shows its photos in stills, and others once its settings are saved", async () => {
  const { world, frame, params } = await placed();
  expect(await middles(world, frame, [0, 40, 70])).toEqual([RED, BLACK, BLUE]);
  const steps = world.history.undoCount;
  // Hiding the first picture leaves "gone" and blue to fill three slots in turn. At 6 seconds each
  // slot has 60 frames, so frame 0 is black, 70 blue and 170 black again.
  await templates.persistTemplateHost(world, frame, {
    ...params,
    duration: 6,
    __velkHiddenImageSlots: [true],
  });
  expect(await middles(world, frame, [0, 70, 170])).toEqual([BLACK, BLUE, BLACK]);
  const surface = templates.getTemplateDrawingSurface(world, frame)!;
  // The clip follows the new duration: 6 seconds at 30 frames each.
  expect(world.components.Trim.end[surface]).toBe(180);
  // Saving settings this way adds no undo step, unlike editTemplate.
  expect(world.history.undoCount).toBe(steps);
});

test("a still shows a change that is being stored meanwhile", async () => {
  const { world, frame, params } = await placed();
  // The second round shows all pictures again, so the change is tried in both directions. With two
  // hidden, only blue is left for frame 0.
  for (const hidden of [[true, true], []]) {
    editTemplate(world, frame, "Hide pictures", () => ({
      params: { ...params, __velkHiddenImageSlots: hidden },
    }));
    // Not awaited here on purpose: the still has to be under way while the program is being
    // stored.
    const shown = middles(world, frame, [0]);
    await persistTemplateNow(world);
    expect(await shown).toEqual([hidden.length ? BLUE : RED]);
  }
});

test("films play in their slots by the template's time, from where they were cut", async () => {
  const { world } = await createStage();
  const film = await fixtureAsset("frames.mp4", { width: 320, height: 180, frameRate: 30, duration: 10 });
  world.assets.set(film.id, film);
  // Two slots share 4 seconds, so the second begins at frame 60. Only that one has a cut, 2
  // seconds into its film.
  const params = { ...flicker.defaults, count: 2, duration: 4, __velkSlotTrims: [null, { from: 2 }] };
  const preset = { slug: "flicker-01", name: "Flicker 01", params };
  const [images, size] = [[film.id, film.id], { width: 320, height: 180 }];
  const frame = await mountTemplatePreset(world, flicker, preset, { images, size });
  const encoder = await createImageEncoder(world, { eid: frame, frames: [0, 45, 75], blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const shown = result.data.map(async ({ blob }) => paintedNumber(await createImageBitmap(blob!)));
  // The films don't restart with their slot. Frame 75 lies in the second slot and shows the film's
  // frame 75 plus the 60 frames of its cut, which is 135.
  expect(await Promise.all(shown)).toEqual([0, 45, 75 + 60]);
});

test("a copy is a template of its own, and an edit is one step that can be taken back", async () => {
  const { world, frame, params } = await placed();
  const { Key, Trim } = world.components;
  selectEntitiesOnly(world, [frame]);
  duplicateSelection(world);
  const [copy] = selectedLayers(world);
  expect(copy).not.toBe(frame);
  // The copy's template isn't there at once, so the edit below has to wait for it.
  await vi.waitFor(() => expect(shownTemplate(world, copy)).not.toBeNull());
  expect(Key[copy]).not.toBe(Key[frame]);

  const steps = world.history.undoCount;
  editTemplate(world, copy, "Edit", () => ({ params: { ...params, duration: 6 } }));
  expect(world.history.undoCount).toBe(steps + 1);
  // At 6 seconds a slot lasts 60 frames, so frame 30 of the copy is still red. The original keeps
  // its 30-frame slots and is black at 40, which shows that the edit didn't reach it.
  expect(await middles(world, copy, [0, 30])).toEqual([RED, RED]);
  expect(await middles(world, frame, [0, 40])).toEqual([RED, BLACK]);
  world.history.undo();
  await vi.waitFor(() => expect(shownTemplate(world, copy)?.params.duration).toBe(3));
  // Undo has to take the clip back along with the parameters: 3 seconds are 90 frames.
  expect(Trim.end[templates.getTemplateDrawingSurface(world, copy)!]).toBe(90);
  expect(await middles(world, copy, [0, 40])).toEqual([RED, BLACK]);
});

test("what a drag changed is stored once, and an undo finds the template that it belongs to", async () => {
  const { world, frame, params } = await placed();
  const { history, components } = world;
  // Each stored version of a program is an asset of its own, so this count tells how often
  // something was written.
  const programs = () => [...world.assets.values()].filter(({ type }) => type === "SCRIPT").length;
  const duration = () => shownTemplate(world, frame)?.params.duration;
  const look = { __velkSlotLooks: [{ turns: 1 }] };
  history.startTransaction("Drag");
  for (const value of [4, 5, 6]) {
    // The new parameters are built on those shown, so each edit sees the result of the one before.
    editTemplate(world, frame, "Edit", (shown) => ({
      params: { ...shown.params, ...look, duration: value },
    }));
  }
  // Asked for in the middle of the drag, so the promise can't be awaited before the commit below:
  // it would wait for a transaction that stays open.
  const saved = persistTemplateNow(world);
  await new Promise((resolve) => setTimeout(resolve, 50));
  // The last value is shown already, but after 50 milliseconds there is still only the program
  // from mounting.
  expect([duration(), programs()]).toEqual([6, 1]);
  history.commitTransaction();
  await saved;
  // Three edits in one transaction leave one new program, not three.
  expect(programs()).toBe(2);

  const preset = { name: "Wheel 01", params: FAMILIES.get("wheel01")!.defaults };
  await replaceTemplate(world, frame, FAMILIES.get("wheel01")!, preset);
  expect([shownTemplate(world, frame)?.template, components.Name[frame]]).toEqual(["wheel01", "Wheel 01"]);
  // What was set for the slots outlives a change of template, though the preset didn't bring it.
  expect(shownTemplate(world, frame)?.params).toMatchObject(look);
  // The first undo takes back the replacement, the second the whole drag.
  history.undo();
  history.undo();
  await vi.waitFor(() => expect(duration()).toBe(params.duration));
  // Only the drag is done again. The duration of 6 must be stored for the flicker template, not
  // for the wheel that once followed it.
  history.redo();
  await persistTemplateNow(world);
  expect(duration()).toBe(6);
  expect(shownTemplate(world, frame)?.template).toBe("flicker01");
});

test("a setting that is still being saved goes along with what is done next, and through its undo and redo", async () => {
  const { world, frame, params } = await placed();
  const { history } = world;
  const count = (host: number) => shownTemplate(world, host)?.params.count;
  // While count reads what is shown, this reads the header of the stored program, after writing
  // whatever is pending. Comparing both finds a setting that is shown but was never stored.
  const savedCount = async (host: number) => {
    await persistTemplateNow(world);
    const asset = world.assets.get(world.components.MountScript.scriptAssetId[host]!)!;
    return parseTemplateHeader(await (await asset.handle.getFile()).text())?.params.count;
  };
  const setCount = (host: number, to: number) =>
    editTemplate(world, host, "Edit", () => ({ params: { ...params, count: to } }));

  // The setting isn't awaited, so the duplicate is made while the program in the assets still says
  // 3. The copy must get 12 all the same, also after it was undone and redone.
  setCount(frame, 12);
  selectEntitiesOnly(world, [frame]);
  duplicateSelection(world);
  const [copy] = selectedLayers(world);
  history.undo();
  history.redo();
  await vi.waitFor(() => expect(count(copy)).toBe(12));
  expect([await savedCount(copy), await savedCount(frame)]).toEqual([12, 12]);

  // What another device brings counts, also when it is how the template was here before.
  const { MountScript } = world.components;
  // This program holds a count of 12. It is put back below after 5 was stored, outside the
  // history, as a change from elsewhere would arrive.
  const scriptAssetId = MountScript.scriptAssetId[frame]!;
  setCount(frame, 5);
  await persistTemplateNow(world);
  history.untrack(() => setComponent(world, frame, MountScript, { scriptAssetId }));
  await vi.waitFor(() => expect(count(frame)).toBe(12));

  const scene = addScene(world, { width: 640, height: 800, length: 120 });
  // Again not awaited, so the move into the scene has to carry the 16 along. From then on the
  // template is looked up at its surface, not at the frame.
  setCount(frame, 16);
  const surface = templates.getTemplateDrawingSurface(world, frame)!;
  moveTemplateIntoFrame(world, frame, scene);
  await vi.waitFor(() => expect(count(surface)).toBe(16));
  // The first undo takes back the move and keeps 16; the second takes back the setting and leads
  // to 12, not to the 5 that was replaced from outside.
  history.undo();
  expect([count(frame), await savedCount(frame)]).toEqual([16, 16]);
  history.undo();
  expect([count(frame), await savedCount(frame)]).toEqual([12, 12]);
  history.redo();
  history.redo();
  await vi.waitFor(() => expect(count(surface)).toBe(16));
  expect(await savedCount(surface)).toBe(16);
});

test("what somebody changes who has an earlier version comes to what was changed here", async () => {
  const { world, frame, params } = await placed();
  const { MountScript } = world.components;
  const first = await readTemplateHeader(world, frame);
  editTemplate(world, frame, "Edit", () => ({ params: { ...params, count: 12 } }));
  // Their version starts from the header as it was before the edit here, so it has a duration of 6
  // but still a count of 3.
  const theirs = { ...first, params: { ...first.params, duration: 6 } };
  const { id } = await saveScriptAsset(world, generateTemplateProgram(theirs, { key: "", loopSec: 6 }));
  world.history.untrack(() => setComponent(world, frame, MountScript, { scriptAssetId: id }));
  // Both changes must survive: the incoming program differs from the common start only in its
  // duration, so its count of 3 must not override 12.
  await vi.waitFor(() =>
    expect(shownTemplate(world, frame)?.params).toMatchObject({ count: 12, duration: 6 }),
  );
  await persistTemplateNow(world);
  expect((await readTemplateHeader(world, frame)).params).toMatchObject({ count: 12, duration: 6 });
  world.history.undo();
  // Undo takes back the count alone. The duration came from outside the history and stays.
  expect(shownTemplate(world, frame)?.params).toMatchObject({ count: 3, duration: 6 });
});

test("a setting is on disk with its layer, and what a redo took away doesn't come back", async () => {
  const { id } = await createProject();
  const open = () => createEditorWorld(id, new AudioContext());
  const world = open();
  const wheel = FAMILIES.get("wheel01")!;
  const [preset] = (await wheel.load()).presets;
  const frame = await mountTemplatePreset(world, wheel, preset, { size: { width: 300, height: 300 } });
  /** What another page would find if this one died now, before the template's program was written. */
  const found = async () => {
    // Only the store's queue is emptied. The template's program is deliberately not asked for, so
    // the setting has to be found with the layer.
    await (world.store as ProjectStore).queue.drain();
    const reopened = open();
    await restoreWorld(reopened);
    await templates.realizeMounts(reopened);
    // The id of the frame from the first world is used in the reopened one, so this also relies on
    // entities keeping their ids on disk.
    return shownTemplate(reopened, frame);
  };
  editTemplate(world, frame, "Edit", ({ params }) => ({ params: { ...params, count: 7 } }));
  expect((await found())?.params.count).toBe(7);
  await replaceTemplate(world, frame, flicker, { name: "Flicker 01", params: flicker.defaults });
  world.history.undo();
  expect(await found()).toMatchObject({ template: "wheel01", params: { count: 7 } });
  // Undo had brought back the wheel with its count of 7. After the redo, a reopened project must
  // show the flicker template and no leftover of that setting.
  world.history.redo();
  expect((await found())?.template).toBe("flicker01");
  (world.store as ProjectStore).queue.close();
  await deleteProject(id);
});

test("undo brings back the duration that a template took from its dragged clip", async () => {
  const { world, frame } = await placed();
  const { Trim, TrimDragOrigin } = world.components;
  const surface = templates.getTemplateDrawingSurface(world, frame)!;
  // The duration in seconds and the length of the clip in frames have to change together: 3 goes
  // with 90, and 2 with 60.
  const times = () => [
    shownTemplate(world, frame)?.params.duration,
    Trim.end[surface] - (Trim.start[surface] ?? 0),
  ];
  world.history.transaction("Trim", () => {
    // The origin exists only during the drag. Moving the start from 0 to 30 leaves 60 of 90
    // frames, from which the template takes its 2 seconds.
    setComponent(world, surface, TrimDragOrigin, { start: 0, end: 90 }, false);
    setComponent(world, surface, Trim, { start: 30 });
    detachComponent(world, surface, TrimDragOrigin, false);
  });
  // The template takes the duration over only after the transaction. A single undo must
  // nevertheless restore both values, and at once, so nothing is awaited there.
  await vi.waitFor(() => expect(times()).toEqual([2, 60]));
  world.history.undo();
  expect(times()).toEqual([3, 90]);
  world.history.redo();
  expect(times()).toEqual([2, 60]);
});

test("a template layer plays in its frame by its own clip, and comes along into other projects", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 320, height: 400, fill: 0, length: 120 });
  const images = [await photo(world, "red"), await photo(world, "blue")];
  const params = { ...flicker.defaults, fadeBg: "", count: 2, duration: 2, bezier: EASE_LINEAR };
  const preset = { slug: "flicker-01", name: "Flicker 01", params };
  // A square of 640 doesn't fit a scene of 320 by 400, so it shrinks to 320. The position is then
  // limited to what keeps it inside: x can only be 0, and y ends at 400 less 320, which is 80.
  const tooLarge = { size: { width: 640, height: 640 }, position: { x: 100, y: 200 }, isWhollySeen: true };
  // The trim counts from the start at 10, so the layer is seen from frame 30 up to, but not
  // including, 90. The trim's end at 80 lies beyond the template's 60 frames, so it has to repeat.
  const placed = { images, startFrames: 10, trim: { start: 20, end: 80 }, ...tooLarge };
  const layer = (await addTemplateLayer(world, scene, flicker, preset, placed))!;
  const { Position, Size } = world.components;
  expect([Position.x, Position.y, Size.width, Size.height].map((column) => column[layer])).toEqual([
    0, 80, 320, 320,
  ]);
  // It is seen from frame 30 on; its own clock began at 10.
  const seen = [BLACK, RED, BLUE, RED, BLACK];
  // Less the start of 10, frames 30, 45 and 75 are 20, 35 and 65 on the layer's clock. With 30
  // frames a slot these are red, blue and, 5 frames into the second round, red.
  expect(await middles(world, scene, [29, 30, 45, 75, 90])).toEqual(seen);
  world.history.undo();
  expect(await middles(world, scene, [45])).toEqual([BLACK]);
  world.history.redo();
  expect(await middles(world, scene, [45])).toEqual([BLUE]);

  const payload = await buildPortablePayload(world, [copyEntities(world, scene)]);
  const { world: other } = await createStage();
  // The photos get the same ids in the second world, because the template's slots refer to them by
  // id.
  for (const id of images) other.assets.set(id, world.assets.get(id)!);
  await applyPortablePayload(other, parsePortablePayload(payloadText(payload), other.components)!);
  const [copy] = selectedLayers(other);
  expect(await middles(other, copy, [29, 30, 45, 75, 90])).toEqual(seen);
  const { Key } = world.components;
  const keys = queryEntities(other, [other.components.MountScript]).map((eid) => other.components.Key[eid]);
  // Exactly one template arrived, under a new key, so the copy shares none with the layer that it
  // came from.
  expect(keys).toEqual([expect.stringMatching(/^velk:copy-/)]);
  expect(keys).not.toContain(Key[layer]);

  // Where no frame takes it, it gets one of its own, in the same step.
  const alone = await buildPortablePayload(world, [copyEntities(world, layer)]);
  const { world: empty } = await createStage();
  for (const id of images) empty.assets.set(id, world.assets.get(id)!);
  await applyPortablePayload(empty, parsePortablePayload(payloadText(alone), empty.components)!);
  await vi.waitFor(() => expect(templates.hostKind(empty, selectedLayers(empty)[0])).toBe("scene"));
  expect(await middles(empty, selectedLayers(empty)[0], [0, 35])).toEqual([RED, BLUE]);
  // Making the frame and pasting the layer count as one step.
  expect(empty.history.undoCount).toBe(1);
});

test.each([
  ["a changed text", (text: string) => text.replace('"count":3', '"count":4'), true],
  ["a template of a newer version", (text: string) => text.replaceAll("flicker01", "flicker99"), false],
  ["a program without a template", () => "globalThis.ran = true;", false],
])("%s is not shown, and said to be missing", async (_name, change, isDamaged) => {
  const { world, frame } = await placed();
  const { MountScript } = world.components;
  const asset = world.assets.get(MountScript.scriptAssetId[frame]!)!;
  const text = change(await (await asset.handle.getFile()).text());
  const stored = await saveScriptAsset(world, text);
  const scriptAssetId = isDamaged ? "damaged" : stored.id;
  // Made for every case, but mounted only in the damaged one. It pairs the changed text with the
  // hash of the unchanged program.
  world.assets.set("damaged", { ...stored, id: "damaged", hash: asset.hash });
  const warning = vi.fn();
  // The page's warning is replaced by a spy until giveBack returns it, so the message can be read
  // without showing a notice.
  const giveBack = lendSlots(notices, { warning });
  vi.spyOn(console, "error").mockImplementation(() => {});
  setComponent(world, frame, MountScript, { scriptAssetId }, false);
  await vi.waitFor(() => expect(templates.missingIn(world, frame)).toBe(1));
  await vi.waitFor(() => expect(warning).toHaveBeenCalled());
  giveBack();
  expect(warning.mock.calls).toEqual([
    ["1 template couldn't be loaded", "Flicker 01. Replace or delete it.", expect.anything()],
  ]);
  // The third program would set this global if it were run, so its absence shows that the text was
  // only read.
  expect("ran" in globalThis).toBe(false);
});
