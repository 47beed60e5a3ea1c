/*
 * Puts a template with three pictures into a scene, makes ten random changes around it and checks
 * after each that no mounted template has lost a picture, the crop of the first one or a length
 * that is known. A seeded generator makes every choice, so a seed stands for one chain of changes.
 * The changes share the world, its history and a map of expected lengths, which trims and cuts
 * fill and an undo empties.
 */
import { addAsset, addScene, createStage } from "@canvas/offline/testing";
import {
  duplicateSelection,
  groupSelection,
  selectEntitiesOnly,
  setClipEnd,
  setTimelinePlayhead,
  splitAtPlayhead,
} from "@document/clips";
import { runFrameSystem } from "@document/loop";
import { activateScene } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { replaceMediaFile } from "@picture/media/import";
import { CATALOGUE, type FamilyEntry, loadPreset } from "@templates/catalogue";
import { expect, test } from "vitest";
import { createMulberry32 } from "../draw/random";
import { FAMILIES } from "../families/index";
import { slotsOf, withSlots } from "../slots/slots";
import { addTemplateLayer, editTemplate, listTemplateMounts, replaceTemplate } from ".";
import { currentTemplate } from "./settings";

const ENTRIES = CATALOGUE.filter((entry): entry is FamilyEntry => entry.family !== undefined).filter(
  // A recording shows one film.
  ({ family }) => family.id !== "screenrec01",
);
const SHAPES = [
  { width: 300, height: 400 },
  { width: 400, height: 225 },
  { width: 300, height: 300 },
];
/**
 * Set on the first picture alone and looked for after every step; none of the changes below sets a
 * crop.
 */
const CROP = { aspect: "original", scale: 1.5, panX: 0.1, panY: 0.1 };

async function picture({ width, height }: { width: number; height: number }): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")!.fillRect(0, 0, width, height);
  return new File([await canvas.convertToBlob()], "photo.png", { type: "image/png" });
}

test.each([1, 2, 3, 4, 5, 6, 7, 8, 1493])(
  "after ten changes around a template its pictures, their crops and its length are still there, seed %d",
  async (seed) => {
    // Each choice takes the next number, so a new kind of change, or one more pick, gives all
    // seeds other chains.
    const random = createMulberry32(seed);
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;
    // The family is picked before its entry: otherwise families with many entries would come up
    // more often.
    const entry = () => {
      const family = pick([...new Set(ENTRIES.map((one) => one.family))]);
      return pick(ENTRIES.filter((one) => one.family === family));
    };
    const { world } = await createStage();
    const { history } = world;
    const { Computed, Trim } = world.components;
    const images = await Promise.all(
      SHAPES.map(async (shape) => addAsset(world, await picture(shape), { ...shape })),
    );
    const scene = addScene(world, { width: 1080, height: 1350, length: 900 });
    const placed = entry();
    const first = await addTemplateLayer(world, scene, placed.family, await loadPreset(placed), { images });
    activateScene(world, scene);
    editTemplate(world, first!, "Crop", (shown) =>
      withSlots(shown, slotsOf(shown).with(0, { ...slotsOf(shown)[0]!, crop: CROP })),
    );
    // Undoing stops here, since one step further would take back the crop that each check expects.
    const start = history.undoCount;
    const lengthOf = (clip: number) => Math.round(Trim.end[clip]! - Trim.start[clip]!);
    /** By the clip; what somebody trims or cuts is as long from then on. */
    const lengths = new Map<number, number>();

    const changes: Record<string, (host: number) => unknown> = {
      async template(host) {
        const next = entry();
        // Measured before the swap, as the new template has to fill the clip exactly as long as it
        // is now.
        const length = lengthOf(host);
        await replaceTemplate(world, host, next.family, await loadPreset(next));
        expect(lengthOf(host)).toBe(length);
      },
      async device(host) {
        const { template } = currentTemplate(world, host)!;
        const { controls } = await FAMILIES.get(template)!.load();
        const control = controls
          .flatMap((section) => section.controls)
          .find((one) => one.kind === "options" && one.key === "device");
        // Not every family lets one choose a device; for those this step changes nothing.
        if (control?.kind !== "options") return;
        editTemplate(world, host, "Device", ({ params }) => {
          const all = typeof control.options === "function" ? control.options(params) : control.options;
          const { value } = pick(all);
          // A control may write its choice in its own way; only without that, or when it returns
          // nothing, is the value stored as the device.
          return { params: { ...params, ...(control.write?.(value, params) ?? { device: value }) } };
        });
      },
      // Either the template's own layer or the whole scene changes its shape.
      size: (host) =>
        history.transaction("Size", () => resizeEntity(world, pick([host, scene]), { ...pick(SHAPES) })),
      length(host) {
        // Keeps from 40 up to 90 percent of the clip: one of 100 frames ends 40 to 90 frames after
        // its start. Rounding up leaves at least one frame, however often it is trimmed.
        const end = Computed.start[host]! + Math.ceil(lengthOf(host) * (0.4 + random() / 2));
        history.transaction("Trim", () => setClipEnd(world, host, end));
        lengths.set(host, lengthOf(host));
      },
      cut(host) {
        selectEntitiesOnly(world, [host]);
        setTimelinePlayhead(world, Math.round((Computed.start[host]! + Computed.end[host]!) / 2));
        runFrameSystem(world, "playback");
        const before = listTemplateMounts(world);
        splitAtPlayhead(world);
        // The host keeps its id as one half; the other is whatever mount wasn't listed before the
        // cut.
        const halves = listTemplateMounts(world).filter((one) => one === host || !before.includes(one));
        // Without a second half nothing was cut, and the lengths noted so far stay as they are.
        if (halves.length > 1) for (const half of halves) lengths.set(half, lengthOf(half));
      },
      copy(host) {
        selectEntitiesOnly(world, [host]);
        duplicateSelection(world);
      },
      group(host) {
        selectEntitiesOnly(world, [host]);
        groupSelection(world, random() < 0.5);
      },
      async file() {
        const id = pick(images);
        await replaceMediaFile(world, world.assets.get(id)!, {
          pick: async () => [await picture(pick(SHAPES))],
          saveAsset: async (_world, record) => {
            // The new file takes the place of the old under the same id, so the check for the
            // pictures' ids holds after it too.
            world.assets.set(id, record);
            return record;
          },
        });
      },
      undo() {
        if (history.undoCount > start) history.undo();
        // The step taken back may have been a trim or a cut, so no noted length can be relied on
        // any more.
        lengths.clear();
      },
    };

    // Serves as the message of a failed check: the first entry's key, then the changes in their
    // order.
    const done: string[] = [placed.key];
    for (let step = 0; step < 10; step++) {
      const name = pick(Object.keys(changes));
      done.push(name);
      // Mounts are listed anew each time, because cuts and copies add some and an undo can remove
      // them.
      await changes[name]!(pick(listTemplateMounts(world)));
      await history.whenFree();
      for (const host of listTemplateMounts(world)) {
        const shown = currentTemplate(world, host)!;
        // Order and further pictures don't matter here, only that all three are still present.
        expect(shown.images, done.join()).toEqual(expect.arrayContaining(images));
        // Found by its picture and not by its place, which another template may change.
        const cropped = slotsOf(shown).find(({ image }) => image === images[0]);
        expect(cropped?.crop, done.join()).toMatchObject(CROP);
        if (lengths.has(host)) expect(lengthOf(host), done.join()).toBe(lengths.get(host));
      }
    }
  },
);
