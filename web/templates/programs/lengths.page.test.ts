/*
 * Checks how a template's loop, its clip on the timeline and its keyframes keep step when one of
 * them changes. Each test builds its own stage, places templates from the catalogue or a family's
 * first preset, changes a length or the template itself, and reads back the computed spans, trims
 * or parameters.
 */
import { addClip, addScene, createStage } from "@canvas/offline/testing";
import { groupSelection, selectEntitiesOnly, setClipEnd } from "@document/clips";
import { setComponent } from "@document/world/core";
import { templates } from "@document/world/templates";
import { expect, test } from "vitest";
import { CATALOGUE, type FamilyEntry, loadPreset } from "../catalogue";
import { readParamTracks } from "../draw/tracks";
import { FAMILIES } from "../families/index";
import { addTemplateLayer, editTemplate, mountTemplatePreset, replaceTemplate, shownTemplate } from ".";
import { setTemplateDuration } from "./edit";
import { currentTemplate, loopSeconds } from "./settings";
import { getTemplateDrawingSurface } from "./surfaces";

test("a template's clip follows its loop as far as there is room, and not where somebody trimmed it", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 1080, height: 1350, length: 2000 });
  const carousel = FAMILIES.get("carousel01")!;
  const [preset] = (await carousel.load()).presets;
  const place = async () => (await addTemplateLayer(world, scene, carousel, preset))!;
  const [first, second] = [await place(), await place()];
  selectEntitiesOnly(world, [first, second]);
  groupSelection(world, true);
  const { start, end } = world.components.Computed;
  // Each call copies the numbers out of the live component arrays, so earlier results can be
  // compared with later ones.
  const spans = () => [first, second].map((clip) => [start[clip], end[clip]]);
  // The factor applies to the current duration, so successive calls multiply: 0.5, 1.2 and 4 come
  // to 2.4 times the first one.
  const last = (change: number) =>
    editTemplate(world, first, "Edit", ({ params }) => ({
      params: { ...params, duration: Number(params.duration) * change },
    }));
  const [[, length], next] = spans();

  last(0.5);
  const [[, shorter]] = spans();
  expect(shorter).toBeLessThan(length!);
  expect(spans()[1]).toEqual(next);
  last(1.2);
  expect(spans()[0][1]).toBeGreaterThan(shorter!);
  last(4);
  // The loop is now longer than at the start, yet the clip stops at its first length and its
  // neighbour stays put.
  expect(spans()).toEqual([[0, length], next]);

  // From here the end is set by hand, so the longer loop of the next edit must leave it at frame
  // 20.
  world.history.transaction("Trim", () => setClipEnd(world, first, 20));
  last(1.5);
  expect(spans()).toEqual([[0, 20], next]);
});

const presetOf = async (id: string) => {
  const family = FAMILIES.get(id)!;
  return [family, (await family.load()).presets[0]!] as const;
};

test.each(["carousel01", "flicker01", "wheel01", "stack01", "bento01"])(
  "%s plays as long as its clip was drawn on the timeline",
  async (id) => {
    const { world } = await createStage();
    const frame = await mountTemplatePreset(world, ...(await presetOf(id)));
    const clip = getTemplateDrawingSurface(world, frame)!;
    const { Trim } = world.components;
    for (const seconds of [6, 9]) {
      world.history.transaction("Trim", () => {
        // The trim is set first, as a drag on the timeline would, and the loop is fitted to it in
        // the same step: 6 seconds are 180 frames, which must still stand afterwards.
        setComponent(world, clip, Trim, { start: 0, end: 30 * seconds });
        templates.setDuration(world, frame, seconds);
      });
      expect(Trim.end[clip]).toBe(30 * seconds);
      const { params } = currentTemplate(world, frame)!;
      // One decimal allows the loop to be off by less than 0.05 seconds.
      expect(FAMILIES.get(id)!.loopSec(params)).toBeCloseTo(seconds, 1);
    }
  },
);

test("another template in place of a film's first clip leaves the film its name and the other clips their places", async () => {
  const { world } = await createStage();
  const frame = await mountTemplatePreset(world, ...(await presetOf("carousel01")));
  const clip = getTemplateDrawingSurface(world, frame)!;
  const { Name, Trim } = world.components;
  const length = Trim.end[clip]!;
  // A second clip of 60 frames starts right where the template ends, which makes the frame a film
  // of several clips.
  addClip(world, frame, {}, length, length + 60);
  const name = Name[frame];
  await replaceTemplate(world, frame, ...(await presetOf("flicker01")));
  // The frame keeps its name, while the layer takes that of the new template.
  expect([Trim.end[clip], Name[frame], Name[clip]]).toEqual([length, name, "Flicker 01"]);
});

test("a template that is made shorter plays its own moves faster, with its rests, and leaves those of the person", async () => {
  const { world } = await createStage();
  const placeNamed = async (slug: string) => {
    const entry = CATALOGUE.find((one): one is FamilyEntry => one.slug === slug)!;
    return mountTemplatePreset(world, entry.family, await loadPreset(entry));
  };
  const phone = await placeNamed("iphone-17-pro-02");
  // Keyframe times of all parameters in one list; its maximum is the moment of the last move.
  const timesOf = (host: number) =>
    Object.values(readParamTracks(shownTemplate(world, host)!.params)).flatMap((track) =>
      track.map(({ time }) => time),
    );
  const before = Math.max(...timesOf(phone));
  const loop = loopSeconds(world, phone, shownTemplate(world, phone)!.params);
  // Half the loop should bring the last keyframe to half its time, say from 4 seconds to 2, and a
  // single undo must bring it back.
  setTemplateDuration(world, phone, loop / 2);
  expect(Math.max(...timesOf(phone))).toBeCloseTo(before / 2, 1);
  world.history.undo();
  expect(Math.max(...timesOf(phone))).toBeCloseTo(before, 3);

  const runway = await placeNamed("runway-01");
  setTemplateDuration(world, runway, 7.5);
  // In this template the timing is read from plain parameters, so the rest is checked beside the
  // duration.
  expect(shownTemplate(world, runway)!.params).toMatchObject({ duration: 7.5, delay: 0.875 });
});
