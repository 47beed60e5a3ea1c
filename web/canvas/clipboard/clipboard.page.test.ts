/*
 * Copies layers out of one editor world and pastes them into another in a real browser page, with
 * the system clipboard replaced by a plain variable. Some tests use a copy as it was written,
 * others take it apart, change it and put it back as text. The results are judged by rows,
 * rendered pixels, undo steps and the notices shown. The tests share the clipboard, the list of
 * notices and the list of opened worlds; the hooks empty the notices before each test and close
 * the worlds after it.
 */
import { paste } from "@canvas/commands";
import { copyKeyframes } from "@canvas/edit/keyframe-clipboard";
import { createImageEncoder } from "@canvas/offline";
import { addClip, addScene, animate } from "@canvas/offline/testing";
import { loadEngineParts } from "@canvas/run";
import { addShape } from "@canvas/run/stage.testing";
import { copySelection, selectEntitiesOnly } from "@document/clips";
import { ENTITY_CLIPBOARD_MARKER } from "@document/commands";
import { newProjectId, putProjectEntry } from "@document/store";
import {
  appendChild,
  attachComponent,
  createEditorWorld,
  createEntity,
  type EditorWorld,
  EffectType,
  noneOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { addShaderEffect, findLayerEffect } from "@picture/effects";
import { createAssetLayer, importMediaAsset } from "@picture/media/import";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { addText } from "@picture/text/testing";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pasteFromSystemClipboard } from "./paste";
import { writeCopies } from "./system";

/**
 * Holds each notice as "title|description", whatever its kind. A notice without a description ends
 * in a bare "|".
 */
const told: string[] = [];
const tell = (title: string, description = "") => void told.push([title, description].join("|"));
lendSlots(notices, { success: tell, info: tell, warning: tell, error: tell });

/**
 * Text by MIME type. A copy replaces the whole object, so no other type from an earlier copy is
 * left beside the new text.
 */
let clipboard: Record<string, string> = {};
const copyText = (text: string) => (clipboard = { "text/plain": text });
const opened: EditorWorld[] = [];

/**
 * Each world gets a fresh project id and its own entry in the store, so two worlds in one test
 * count as two projects.
 */
async function openProject(): Promise<EditorWorld> {
  const id = newProjectId();
  const now = new Date().toISOString();
  await putProjectEntry({ id, name: "Test", createdAt: now, lastAccessedAt: now });
  const world = createEditorWorld(id, new AudioContext());
  opened.push(world);
  return world;
}

beforeEach(async () => {
  await loadEngineParts();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Emptied in place, since `tell` keeps pushing to this same array.
  told.length = 0;
  vi.spyOn(navigator.clipboard, "writeText").mockImplementation(async (text) => void copyText(text));
  // The item is built when the clipboard is read, so a paste sees whatever the variable holds at
  // that moment.
  vi.spyOn(navigator.clipboard, "read").mockImplementation(async () => [
    new ClipboardItem(
      Object.fromEntries(Object.entries(clipboard).map(([type, text]) => [type, new Blob([text], { type })])),
    ),
  ]);
});
afterEach(async () => {
  vi.restoreAllMocks();
  // splice(0) hands over the worlds and empties the list at once, so the next test won't close
  // them a second time.
  for (const world of opened.splice(0)) {
    // Waits for the queued writes first, so that none of them runs on into the next test. Then the
    // audio context made for this world is released.
    await world.store.queue.drain();
    await world.audio.close();
  }
});

/**
 * Deleted entities can still turn up in a query, so they are filtered out here; otherwise an
 * undone paste would seem to be there still.
 */
const rowsOf = (world: EditorWorld) =>
  queryEntities(world, [noneOf(world.components.Deleted)]).map((eid) => serializeEntityRow(world, eid));
const framesOf = (world: EditorWorld) =>
  queryEntities(world, [world.components.Scene, noneOf(world.components.Deleted)]);

/** What tells the pixels of a frame at five times from all others. */
async function filmOf(world: EditorWorld, frame: number): Promise<string[]> {
  // The scene is 100 frames long, so 0 and 99 are its first and last frame.
  const options = { eid: frame, frames: [0, 20, 45, 70, 99], blob: true, strictMedia: true };
  const result = await (await createImageEncoder(world, options)).render();
  // Throws with the whole result, so a failed render shows its cause instead of a mismatch of
  // pictures later.
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  return Promise.all(
    result.data.map(async ({ blob }) => {
      // The picture is decoded and its raw pixels are hashed, so the comparison doesn't depend on
      // the bytes of the encoded file. The digest becomes a string, which a Set and toEqual
      // compare by value.
      const bitmap = await createImageBitmap(blob!);
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
      context.drawImage(bitmap, 0, 0);
      const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height);
      return new Uint8Array(await crypto.subtle.digest("SHA-256", data)).join();
    }),
  );
}

test("a frame looks the same in another project, which has its media before one undo step brings it", async () => {
  const source = await openProject();
  // The frame gathers what could get lost on the way: trimmed media, a mask, a font, keyframes,
  // rotation, opacity, a blur and a shader effect.
  const { Appearance, Effect, IsMask, Position, Rotation, Trim } = source.components;
  const film = await importMediaAsset(source, await fixtureFile("frames.mp4", "video/mp4"));
  const frame = addScene(source, { x: 300, y: 200, fill: 0x203040, length: 100 });
  const video = createAssetLayer(source, film, null);
  appendChild(source, video, frame);
  setComponent(source, video, Position, { x: 60, y: 40 });
  setComponent(source, video, Trim, { start: 30, end: 120 });
  // The clip is a child of the video, and with IsMask it cuts the video instead of being drawn as
  // a box.
  const mask = addClip(source, video, { x: 20, y: 10, width: 200, height: 150, fill: 0 }, 0, 200);
  attachComponent(source, mask, IsMask);
  const text = addText(source, "Harbour", {
    parent: frame,
    x: 80,
    y: 220,
    fontFamily: "Lora",
    color: 0xffcc00,
  });
  animate(source, text, "positionX", { 0: 80, 90: 300 });
  const box = addClip(source, frame, { x: 420, y: 60, width: 120, height: 120, fill: 0xff3366 }, 10, 80);
  setComponent(source, box, Rotation, 20);
  setComponent(source, box, Appearance, { opacity: 0.7 });
  animate(source, box, "rotation", { 0: 0, 60: 120 });
  const blur = createEntity(source);
  setComponent(source, blur, Effect, { type: EffectType.LAYER_BLUR, value: 6 });
  appendChild(source, blur, box);
  addShaderEffect(source, text, findLayerEffect("glow")!);

  selectEntitiesOnly(source, [frame]);
  expect(copySelection(source)).toBe(true);
  await writeCopies(source);
  const before = await filmOf(source, frame);

  const target = await openProject();
  // A scene that is there before the paste. The pasted one is later found as the frame that isn't
  // this one, and undo must leave it alone.
  const standing = addScene(target, { x: 100, y: 100 });
  selectEntitiesOnly(target, []);
  const steps = target.history.undoCount;
  let assetsAtPaste = 0;
  // Reads the number of assets at the moment the step ends. A file added only after the layers
  // would leave 0 here, though the final count would be 1 all the same.
  target.history.velkOnStepEnd(() => (assetsAtPaste = target.assets.size));
  expect(await pasteFromSystemClipboard(target)).toBe(true);
  // One notice, the media there in time, and exactly one more undo step for the whole paste.
  expect([told, assetsAtPaste, target.history.undoCount]).toEqual([
    ["Copying media into this project…|"],
    1,
    steps + 1,
  ]);
  const pasted = framesOf(target).find((eid) => eid !== standing)!;
  expect(target.components.Position.x[pasted]).toBe(1040);
  const after = await filmOf(target, pasted);
  // Five different pictures show that the film really moves. Without this, two films of the same
  // blank frame would pass as equal.
  expect(new Set(before).size).toBe(5);
  expect(after).toEqual(before);

  target.history.undo();
  expect(framesOf(target)).toEqual([standing]);
  // The file is there now, and is told from others by what it was copied from.
  expect(await pasteFromSystemClipboard(target)).toBe(true);
  // Neither count has grown since the first paste: undo left the asset in place, and the second
  // paste used it again without copying or telling anything.
  expect([told.length, target.assets.size]).toEqual([1, 1]);
});

test("of keyframes copied here and layers copied elsewhere since, the newer are pasted", async () => {
  // Built first, but payloadOfGroup sets its copiedAt a second ahead, so by that stamp it isn't
  // the older copy.
  const elsewhere = textOf(await payloadOfGroup());
  const target = await openProject();
  const box = addShape(target, { fill: 0 });
  animate(target, box, "rotation", { 0: 0 });
  selectEntitiesOnly(target, queryEntities(target, [target.components.Keyframe]));
  const groups = () =>
    queryEntities(target, [target.components.Group, noneOf(target.components.Deleted)]).length;
  // Pasting keyframes adds no group, while the copy from elsewhere is one. The number of groups
  // thus tells which of the two was pasted.
  expect(copyKeyframes(target)).toBe(true);
  await paste(target);
  expect(groups()).toBe(0);
  copyText(elsewhere);
  await paste(target);
  expect(groups()).toBe(1);
});

test("words copied elsewhere become a text, and one undo takes it back", async () => {
  const target = await openProject();
  const { Chars, Deleted, TextStyle } = target.components;
  const texts = () => queryEntities(target, [TextStyle, noneOf(Deleted)]).map((eid) => Chars[eid]);
  // The Windows line break goes in as two characters and must come out as a single "\n".
  copyText("Open every day\r\nfrom nine");
  await paste(target);
  expect(texts()).toEqual(["Open every day\nfrom nine"]);
  target.history.undo();
  expect(texts()).toEqual([]);
});

/** A copied group with a picture, as another page could write it, too. */
async function payloadOfGroup(): Promise<Payload> {
  const source = await openProject();
  const group = createEntity(source);
  attachComponent(source, group, source.components.Group);
  const box = addShape(source, { x: 10, y: 20, fill: 0xff0000, parent: group });
  // Gives the box a Key, by which a later test finds its row and then checks that the paste
  // dropped it.
  setComponent(source, box, source.components.Key, "velk:reel-abcdef");
  selectEntitiesOnly(source, [group]);
  copySelection(source);
  await writeCopies(source);
  // The text is a marker followed by JSON, so the marker has to be cut off before parsing; textOf
  // puts it back.
  const payload = JSON.parse(clipboard["text/plain"]!.slice(ENTITY_CLIPBOARD_MARKER.length));
  // Otherwise this page would know it for its own copy.
  return { ...payload, nonce: "elsewhere", copiedAt: Date.now() + 1000, sourceProjectId: newProjectId() };
}
type Payload = { entries: { root: number; records: Record<string, unknown>[] }[]; [field: string]: unknown };
const textOf = (payload: unknown) => ENTITY_CLIPBOARD_MARKER + JSON.stringify(payload);
const rowsIn = ({ entries }: Payload) => entries[0]!.records;

test("a damaged or hostile copy is refused in one sentence and changes nothing", async () => {
  const payload = await payloadOfGroup();
  const whole = textOf(payload);
  // Each case starts from a fresh clone, so it carries one kind of damage and nothing from the
  // case before.
  const changed = (change: (payload: Payload) => void) => {
    const copy = structuredClone(payload);
    change(copy);
    return textOf(copy);
  };
  // The names only tell the cases apart when one fails. The last case is spliced in as raw text:
  // an object 5000 levels deep, placed before the first Position.
  const texts: Record<string, string> = {
    "cut off": whole.slice(0, -40),
    "a row outside its layer": changed((copy) => (rowsIn(copy)[1]!.ChildOf = 999)),
    "a row in itself": changed((copy) => (rowsIn(copy)[1]!.ChildOf = rowsIn(copy)[1]!.eid)),
    "the same row twice": changed((copy) => rowsIn(copy).push(rowsIn(copy)[1]!)),
    "a text for a number": changed((copy) => (rowsIn(copy)[1]!.Position = { x: "left", y: 0 })),
    "no layer": changed((copy) => (copy.entries[0]!.root = 77)),
    "endless levels": changed((copy) => {
      // Makes 8000 groups, from 1000 to 8999. The first hangs on the root and each other on the
      // one before it, so every single link is valid and only the depth is out of bounds.
      for (let eid = 1000; eid < 9000; eid++) {
        rowsIn(copy).push({
          id: `${eid}`,
          eid,
          ChildOf: eid === 1000 ? copy.entries[0]!.root : eid - 1,
          Group: {},
        });
      }
    }),
    "an endless value": whole.replace(
      '"Position":',
      `"VectorPath":${'{"a":'.repeat(5000)}1${"}".repeat(5000)},"Position":`,
    ),
  };
  const target = await openProject();
  addScene(target);
  // The serial of the history is compared too, so a refused copy may not leave an undo step behind
  // even when the rows are equal.
  const state = () => [JSON.stringify(rowsOf(target)), target.assets.size, target.history.newestSerial];
  const before = state();
  for (const [name, text] of Object.entries(texts)) {
    told.length = 0;
    copyText(text);
    // True although nothing is pasted: the text was recognised as copied layers and dealt with by
    // the notice. The name stands in both arrays so that a failure shows its case.
    expect([name, await pasteFromSystemClipboard(target)]).toEqual([name, true]);
    expect([name, told]).toEqual([name, ["Couldn’t paste|The copied layers are damaged. Copy them again."]]);
  }
  expect(state()).toEqual(before);
});

test("programs, files and durable names stay outside when layers from elsewhere are pasted", async () => {
  const payload = await payloadOfGroup();
  const box = rowsIn(payload).find((row) => row.Key)!;
  const program = "globalThis.wasRun = true";
  // Adds fields that point at a script, a file path, a foreign id and shader code. Name is the
  // exception: it should survive, and the pasted row is found by it.
  Object.assign(box, {
    Name: "Reel",
    MountScript: { mountId: "m", scriptAssetId: "evil" },
    MountPath: { mountId: "m", path: "0" },
    AssetId: "/etc/passwd",
    velkEntityId: "theirs",
    Shader: { code: "void main() {}", uniforms: {} },
  });
  // The script would set a global if it ever ran, which the test looks for at the end.
  const asset = { name: "run.js", size: 1, lastModified: 0, createdAt: 0, inline: { text: program } };
  payload.assets = [{ ...asset, id: "evil", mimeType: "text/javascript", type: "SCRIPT", hash: "h" }];
  payload.fonts = [{ family: "Lora", source: "url(https://elsewhere.example/font)", weight: "400" }];
  copyText(textOf(payload));
  const target = await openProject();
  expect(await pasteFromSystemClipboard(target)).toBe(true);
  const pasted = rowsOf(target).find((row) => row.Name === "Reel")!;
  expect(pasted).toMatchObject({ Position: { x: 10, y: 20 } });
  for (const name of ["MountScript", "MountPath", "AssetId", "Shader", "Key"])
    expect(pasted).not.toHaveProperty(name);
  // Searches the text of all rows, so the foreign id may not turn up under another field either.
  expect(JSON.stringify(rowsOf(target))).not.toContain("theirs");
  expect([target.assets.size, "wasRun" in globalThis]).toEqual([0, false]);
  // The family is kept, but its source is now the app's own font file and not the address in the
  // payload.
  expect(target.fonts.map(({ source }) => source)).toEqual(["url(/fonts/Lora.woff2)"]);
  expect(told).toEqual([
    expect.stringMatching(/^Couldn’t copy 1 media file\|Reel isn’t synced to your library yet/),
  ]);
});
