/*
 * Swaps randomly drawn templates for others and checks that the outcome matches the second
 * template placed directly with the same media. Each round gets a world of its own: it mounts a
 * first preset, perhaps edits it, calls replaceTemplate, then mounts the second preset separately
 * and compares pixels, clip lengths, layer names and parameters. Afterwards it undoes back to the
 * state before the swap and compares the stored frame with a copy taken then. Deviations are
 * gathered over the rounds and asserted together at the end.
 */
import { createImageEncoder } from "@canvas/offline";
import { addAsset, addScene, createStage } from "@canvas/offline/testing";
import { copyEntities } from "@document/clips/copies";
import { isSameJson } from "@document/store";
import { type EditorWorld, stackingOrderOf } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { fixtureAsset } from "@picture/media/testing/fixtures";
import { CATALOGUE, type FamilyEntry, loadPreset } from "@templates/catalogue";
import { expect, test } from "vitest";
import { createMulberry32 } from "../draw/random";
import { addTemplateLayer, editTemplate, mountTemplatePreset, replaceTemplate, shownTemplate } from ".";
import { currentTemplate } from "./settings";
import { getTemplateDrawingSurface, listTemplateMounts } from "./surfaces";

/** Those in space take long to draw where there is no graphics card. */
const isFlat = ({ family, slug }: FamilyEntry) =>
  family.id === "mockup01" ? /^(dock|instagram)|flat/.test(slug) : !family.space;
const ENTRIES = CATALOGUE.filter((entry): entry is FamilyEntry => entry.family !== undefined).filter(isFlat);

/**
 * A family is drawn first and one of its presets after, so families with many presets don't come
 * up more often than those with few.
 */
const FAMILY_LIST = [...new Set(ENTRIES.map(({ family }) => family))];

async function media(world: EditorWorld): Promise<string[]> {
  const photos = [400, 700, 550].map(async (height, index) => {
    const canvas = new OffscreenCanvas(500, height);
    const context = canvas.getContext("2d")!;
    context.fillStyle = ["#d33", "#3a3", "#33d"][index];
    context.fillRect(0, 0, 500, height);
    context.fillStyle = "#fff";
    // The white block sits off centre, so a photo that is cropped, shifted or mirrored differently
    // changes the pixels, which a plain colour could hide.
    context.fillRect(40, 40, 200, 90);
    const file = new File([await canvas.convertToBlob()], `photo-${index}.png`, { type: "image/png" });
    return addAsset(world, file, { width: 500, height });
  });
  const films = [
    await fixtureAsset("clip.mp4", { width: 320, height: 180, frameRate: 30, duration: 4, channels: 2 }),
    await fixtureAsset("upright.mp4", { width: 180, height: 390, frameRate: 25, duration: 2 }),
  ];
  for (const film of films) world.assets.set(film.id, film);
  return [...(await Promise.all(photos)), ...films.map(({ id }) => id)];
}

const WIDTH = 240;
async function pictures(world: EditorWorld, frame: number, frames: number[]) {
  // Pictures are rendered 240 pixels wide: a frame of 1080 by 1350 is scaled by 240 / 1080 and
  // comes out about 300 high.
  const encoder = await createImageEncoder(world, {
    eid: frame,
    frames,
    blob: true,
    scale: WIDTH / world.components.Size.width[frame],
  });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  return Promise.all(
    result.data.map(async ({ blob }) => {
      const bitmap = await createImageBitmap(blob!);
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
      context.drawImage(bitmap, 0, 0);
      return context.getImageData(0, 0, bitmap.width, bitmap.height);
    }),
  );
}

/** The mean difference of two pictures' channels; infinite for other sizes. */
function difference(a: ImageData, b: ImageData): number {
  if (a.width !== b.width || a.height !== b.height) return Number.POSITIVE_INFINITY;
  // Alpha counts as a channel too: if red is off by 4 in every pixel and the rest agree, the
  // result is 4 / 4 = 1, which the test still accepts.
  return a.data.reduce((sum, value, at) => sum + Math.abs(value - b.data[at]), 0) / a.data.length;
}
const differences = (a: ImageData[], b: ImageData[]) =>
  a.map((picture, at) => Math.round(difference(picture, b[at]) * 100) / 100);

/** All that is stored of a frame, with what its templates show in place of their programs. */
function documentOf(world: EditorWorld, frame: number): unknown {
  const records = copyEntities(world, frame).records.map(({ MountScript, Template, ...row }) => row);
  const shown = listTemplateMounts(world)
    .filter((mount) => records.some(({ eid }) => eid === mount))
    .map((mount) => [mount, currentTemplate(world, mount)]);
  // The round trip through JSON drops keys that hold undefined, so a missing key and one set to
  // undefined compare as equal.
  return JSON.parse(JSON.stringify([records, shown]));
}

const namesIn = (world: EditorWorld, parent: number) =>
  stackingOrderOf(world, parent).map((layer) => world.components.Name[layer]);

/** Which parameters differ. */
function otherKeys(a: TemplateParams, b: TemplateParams): string {
  // The keys of both sides are joined, so a parameter that only one template has is reported too.
  // Equal parameters give an empty string, which the filter over the facts drops.
  const keys = [...new Set([...Object.keys(a), ...Object.keys(b)])];
  return keys.filter((key) => JSON.stringify(a[key]) !== JSON.stringify(b[key])).join();
}

const ROUNDS = 10;
const SEED = 3;
test("another template looks as if it had been placed with the pictures, and an undo brings back the former one", async () => {
  // The draws of all rounds come from this one generator. A call of random added or left out
  // shifts the later draws, so a fault known by its round number may then involve other templates.
  const random = createMulberry32(SEED);
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)];
  const faults: unknown[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const { world } = await createStage();
    const all = await media(world);
    const images = all.filter(() => random() < 0.5);
    const [from, to] = [pick(FAMILY_LIST), pick(FAMILY_LIST)].map((family) =>
      pick(ENTRIES.filter((entry) => entry.family === family)),
    );
    const isLayer = random() < 0.4;
    const name = `${round}: ${from.key} → ${to.key}, ${isLayer ? "layer" : "frame"}, ${images.length} media`;
    const [first, second] = [await loadPreset(from), await loadPreset(to)];
    let host: number;
    let frame: number;
    if (isLayer) {
      frame = addScene(world, { width: 1080, height: 1350, fill: 0x888888, length: 240 });
      const size = { width: 700, height: 900 };
      host = (await addTemplateLayer(world, frame, from.family, first, { images, size, startFrames: 0 }))!;
    } else {
      frame = await mountTemplatePreset(world, from.family, first, { images });
      host = listTemplateMounts(world)[0];
    }
    // Without a numeric parameter the key is the empty string, which skips the edit and also its
    // draw. The expected template is placed without this edit.
    const [key] = Object.entries(first.params).find(([, value]) => typeof value === "number") ?? [""];
    if (key && random() < 0.5)
      editTemplate(world, host, "Edit", ({ params }) => ({
        params: { ...params, [key]: Number(params[key]) * 1.1 },
      }));
    const trimOf = (one: number) => {
      const { start, end } = world.components.Trim;
      const surface = getTemplateDrawingSurface(world, one)!;
      return [start[surface], end[surface]].join();
    };
    const clip = trimOf(host);
    const before = documentOf(world, frame);
    const steps = world.history.undoCount;
    await replaceTemplate(world, host, to.family, second);
    const places = [0, 40];
    const shown = await pictures(world, frame, places);
    // Read while the swapped template is still the only mount of this world. Once the expected one
    // is placed, that is found as the mount that isn't this one.
    const now = listTemplateMounts(world)[0];
    const { Position, Size, Trim } = world.components;
    let expected: number;
    if (isLayer) {
      expected = addScene(world, { width: 1080, height: 1350, fill: 0x888888, length: 240 });
      // Size, position and trim are taken from the swapped layer as it is now, so a difference
      // that remains comes from the template's content and not from where it was put.
      await addTemplateLayer(world, expected, to.family, second, {
        images,
        size: { width: Size.width[now], height: Size.height[now] },
        position: { x: Position.x[now], y: Position.y[now] },
        startFrames: 0,
        trim: { start: Trim.start[now], end: Trim.end[now] },
      });
    } else {
      const size = { width: Size.width[frame], height: Size.height[frame] };
      expected = await mountTemplatePreset(world, to.family, second, { images, size });
    }
    const mount = listTemplateMounts(world).find((one) => one !== now)!;
    const apart = differences(shown, await pictures(world, expected, places));
    // An entry is false or an empty string when its check passes. Only a layer must keep its
    // former clip; a template with a frame of its own may get another length, as long as it equals
    // the expected one.
    const facts = [
      isLayer && trimOf(now) !== clip && `clip ${trimOf(now)} for ${clip}`,
      Math.max(...apart) > 1 && `pictures ${apart}`,
      trimOf(now) !== trimOf(mount) && `length ${trimOf(now)} for ${trimOf(mount)}`,
      `${namesIn(world, frame)}` !== `${namesIn(world, expected)}` &&
        `layers ${namesIn(world, frame)} for ${namesIn(world, expected)}`,
      `${namesIn(world, now)}` !== `${namesIn(world, mount)}` &&
        `in it ${namesIn(world, now)} for ${namesIn(world, mount)}`,
      otherKeys(shownTemplate(world, now)!.params, shownTemplate(world, mount)!.params),
    ].filter(Boolean);
    // Goes back by count and not by a single undo, since placing the expected template may have
    // added steps after that of the swap.
    while (world.history.undoCount > steps) world.history.undo();
    const after = documentOf(world, frame);
    if (!isSameJson(after, before)) facts.push("another document after the undo");
    if (facts.length) faults.push([name, ...facts]);
  }
  expect(faults).toEqual([]);
});
