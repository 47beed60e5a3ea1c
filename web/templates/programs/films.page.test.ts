/*
 * Cuts a film of numbered pictures at random and checks that templates play the picture that the
 * timing code works out for each time. A seeded generator gives a trim and four times; the trim
 * goes into a slot, the host is rendered, and the number painted in each picture is compared with
 * the computed one. The same trim is tried in a single slide, in the second of two, and after
 * another family has replaced the first template.
 */
import { createImageEncoder } from "@canvas/offline";
import { createStage } from "@canvas/offline/testing";
import { pictureAt } from "@picture/media/decode";
import { fixtureAsset, paintedNumber } from "@picture/media/testing/fixtures";
import { expect, test } from "vitest";
import { createMulberry32 } from "../draw/random";
import { FAMILIES } from "../families/index";
import { writeSlotCrops, writeSlotTrims } from "../slots/edits";
import { barsOf, dragBar, type Grip, removeBar, type ScreenFilm, splitPlay } from "../slots/screen-times";
import { trimmedSourceTime } from "../slots/timing";
import { mountTemplatePreset, replaceTemplate, shownTemplate } from ".";

/** All of the film across the middle of a story. */
const WHOLE = { aspect: "custom", cropW: 320, cropH: 569, scale: (180 * 320) / 569 / 320 };
const SECONDS = 10;
const RATE = 30;

/** A film that somebody has cut, shortened and moved on its timeline, and maybe made faster. */
function cutAtRandom(random: () => number): ScreenFilm["trim"] {
  const film: ScreenFilm = { trim: null, seconds: SECONDS, total: 8 + Math.floor(random() * 8) };
  // The limit is drawn again at each check, so there are at least two steps and at most six. The
  // five values below are drawn before an edit is chosen, so a step takes as much from the
  // generator whichever edit it makes.
  for (let step = 0; step < 2 + random() * 4; step++) {
    const at = Math.floor(random() * film.total * RATE) / RATE;
    const bar = Math.floor(random() * barsOf(film).length);
    const by = Math.round((random() - 0.5) * 3 * RATE) / RATE;
    const grip = (["move", "in", "out"] as const satisfies readonly Grip[])[Math.floor(random() * 3)]!;
    const what = random();
    // A split or removal without a result keeps the trim as it was, so a step may change nothing.
    if (what < 0.5) film.trim = splitPlay(film, at) ?? film.trim;
    else if (what < 0.8) film.trim = dragBar(film, bar, grip, by);
    else if (what < 0.9) film.trim = removeBar(film, bar) ?? film.trim;
    else if (film.trim?.segments) {
      const segments = film.trim.segments.map((part) => ({ ...part, rate: 2 }));
      film.trim = { ...film.trim, segments };
    }
  }
  return film.trim;
}

/**
 * Both ends are needed, so a single seed is written twice: "7-7" runs just 7.
 */
const [first, last] = (import.meta.env.VITE_FILM_SEEDS ?? "1-3").split("-").map(Number);
test("a cut film plays alike on each slide of a story, in the next template, and in films", async () => {
  const { world } = await createStage();
  const film = await fixtureAsset("frames.mp4", {
    width: 320,
    height: 180,
    frameRate: RATE,
    duration: SECONDS,
  });
  world.assets.set(film.id, film);
  const size = { width: 320, height: 180 };
  const mockup = FAMILIES.get("mockup01")!;
  const story = (await mockup.load()).presets.find(({ slug }) => slug === "instagram-story-01")!;
  const flicker = FAMILIES.get("flicker01")!;
  const still = { ...(await flicker.load()).presets[0]!, name: "Still" };
  for (let seed = first!; seed <= last!; seed++) {
    const random = createMulberry32(seed);
    const trim = cutAtRandom(random);
    // Rounded down to a frame, a time is at most 446 / 30 ≈ 14.87 and stays within its slide of 15
    // seconds.
    const times = Array.from({ length: 4 }, () => Math.floor(random() * 14.9 * RATE) / RATE);
    const expected = (from = 0) =>
      times.map((time) => pictureAt(trimmedSourceTime(time, trim, from + time), RATE) % (SECONDS * RATE));
    const seen = async (host: number, from = 0) => {
      const frames = times.map((time) => Math.round((from + time) * RATE));
      const encoder = await createImageEncoder(world, { eid: host, frames, blob: true });
      const result = await encoder.render();
      if (result.type !== "success") throw new Error(JSON.stringify(result));
      const pictures = result.data.map(async ({ blob }) => paintedNumber(await createImageBitmap(blob!)));
      return Promise.all(pictures);
    };
    const place = (slides: number, slot: number) =>
      mountTemplatePreset(
        world,
        mockup,
        {
          ...story,
          params: writeSlotTrims(
            writeSlotCrops(
              { ...story.params, storyCount: slides, duration: 15 * slides, slideLength: "equal" },
              Array.from({ length: slides }, () => WHOLE),
            ),
            Array.from({ length: slot + 1 }, (_, at) => (at === slot ? trim : null)),
          ),
        },
        { images: Array.from({ length: slides }, () => film.id), size },
      );
    const host = await place(1, 0);
    const told = `seed ${seed}: ${JSON.stringify(trim)} at ${times.map((time) => time.toFixed(2))}`;
    expect(await seen(host), told).toEqual(expected());
    // The second slide starts at 15 seconds: for a time of 2 it is frame (15 + 2) × 30 = 510 that
    // is rendered, though the slide itself is only 2 seconds in.
    expect(await seen(await place(2, 1), 15), told).toEqual(expected(15));
    // Neither the film nor its trim is passed here, so both have to be carried over from the
    // template that the host had.
    await replaceTemplate(world, host, flicker, {
      ...still,
      params: { ...still.params, planeSize: 100, duration: 15, cornerRadius: 0 },
    });
    expect(shownTemplate(world, host)!.images).toEqual([film.id]);
    expect(await seen(host), told).toEqual(expected());
  }
});
