/*
 * Runs placed rows and carousels through a real editor stage: adding media, undo, copying,
 * pasting, deleting and timing. Most tests place a layout by slug, then find its parts through the
 * template mounts or the scene connections, where a carousel is the consumer and its posts or
 * stories are the sources. Expected ends are in frames, at 30 for each second. Each test makes its
 * own stage, so nothing carries over between them.
 */
import { parsePortablePayload } from "@canvas/clipboard/parse";
import { applyPortablePayload } from "@canvas/clipboard/paste";
import { buildPortablePayload, payloadText } from "@canvas/clipboard/payload";
import { addAsset, addClip, addScene, animate, createStage } from "@canvas/offline/testing";
import { copySelection, duplicateSelection, selectEntitiesOnly } from "@document/clips";
import { deleteSelection, frameReference, getCopiedEntities, getEntityPixelSize } from "@document/commands";
import { refreshLocalTimes } from "@document/time";
import { selectedLayers, setComponent } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { expect, test, vi } from "vitest";
import { FAMILIES } from "../families/index";
import {
  addMediaToTemplate,
  editTemplate,
  fillShownTemplates,
  listSceneConnections,
  listTemplateMounts,
  mountTemplatePreset,
  shownTemplate,
} from "../programs";
import { OWN_FRAMES } from "../programs/connections";
import { velkPlacePresentation } from "./social";

test("a carousel comes with the frames that it shows, and goes with them", async () => {
  const { world } = await createStage();
  const carousel = (await velkPlacePresentation(world, "ig-story-carousel", { x: 0, y: 0 }))!;
  // This layout moves linearly, the one motion for which carouselOf asks for a rate of its own.
  expect(world.components.SceneFps[carousel]).toBe(60);
  // Without pictures the layout's own count of five holds, and each of the five stories feeds the
  // same carousel.
  expect(listSceneConnections(world).map(({ consumer }) => consumer)).toEqual(Array(5).fill(carousel));
  expect(world.history.undoLabels).toEqual(["Add Instagram Story 11"]);
  // A single undo has to take the stories along with the carousel, since all were placed in one
  // transaction.
  world.history.undo();
  expect(listTemplateMounts(world)).toEqual([]);
});

test("pictures that are added to a carousel of posts go into these", async () => {
  const { world } = await createStage();
  const photo = (name: string) =>
    addAsset(world, new File([name], name, { type: "image/png" }), { width: 300, height: 400 });
  const photos = ["a", "b"].map(photo);
  const carousel = (await velkPlacePresentation(world, "ig-post-carousel", { x: 0, y: 0 }))!;
  const posts = listSceneConnections(world).map(({ source }) => source!);
  // The first image of each post, in the order of the connections; undefined for a post that is
  // still empty.
  const shown = () => posts.map((post) => shownTemplate(world, post)?.images[0]);

  addMediaToTemplate(world, carousel, photos);
  // Two photos fill the first two posts in order and leave the other three empty.
  expect(shown()).toEqual([...photos, undefined, undefined, undefined]);
  // One more post is one more slide, and none within the next post.
  const post = [frameReference(world.components.Key[posts[2]!]!)];
  // A reference to a post is handed back unused instead of being put into a post as a picture.
  expect(fillShownTemplates(world, carousel, "Add", post)).toEqual(post);
  // The same photos again go on at the first empty post, without replacing those that are there.
  addMediaToTemplate(world, carousel, photos);
  expect(shown()).toEqual([...photos, ...photos, undefined]);
  // The carousel's own images are still its five posts, not the photos.
  expect(shownTemplate(world, carousel)?.images).toHaveLength(5);
  world.history.undo();
  expect(shown()).toEqual([...photos, undefined, undefined, undefined]);
});

test("a post takes the height of its first picture and has slides for all, and a story lasts as long as its films", async () => {
  const { world } = await createStage();
  const file = (type: string) => new File([], "media", { type });
  const photo = addAsset(world, file("image/png"), { width: 1600, height: 800 });
  const film = addAsset(world, file("video/mp4"), { type: "VIDEO", duration: 4.5, width: 90, height: 160 });
  const place = async (slug: string) => {
    await velkPlacePresentation(world, slug, { x: 0, y: 0 });
    // Placing a row answers the frame around the cards, so the card itself is taken from the end
    // of the mounts, where the newest one is.
    return listTemplateMounts(world).at(-1)!;
  };

  const post = await place("ig-three-posts-01");
  const { Position } = world.components;
  const [before, top] = [getEntityPixelSize(world, post), Position.y[post]];
  addMediaToTemplate(world, post, [photo]);
  const { width, height } = getEntityPixelSize(world, post);
  // The photo is twice as wide as it is high, but the expected height divides by 1.91, the widest
  // that a post takes. That makes (100 + 196.3) / 375, or about 0.79 of the width.
  expect([width, height]).toEqual([before.width, Math.round((before.width * (100 + 375 / 1.91)) / 375)]);
  // The middle stays where it was while the height changes. Both sides are doubled to avoid
  // halves, and one pixel is left for rounding.
  expect(Math.abs(2 * Position.y[post] + height - 2 * top - before.height)).toBeLessThanOrEqual(1);
  world.history.undo();
  expect([getEntityPixelSize(world, post), Position.y[post]]).toEqual([before, top]);

  // The same photo twice still counts as two slides, so there are three.
  addMediaToTemplate(world, post, [photo, film, photo]);
  expect(shownTemplate(world, post)?.params.postCount).toBe(3);

  const story = await place("ig-single-story-phone-01");
  addMediaToTemplate(world, story, [film, photo]);
  editTemplate(world, story, "Match video", ({ params }) => ({
    params: { ...params, slideLength: "video" },
  }));
  expect(shownTemplate(world, story)?.params).toMatchObject({ storyCount: 2, slideSeconds: [4.5, 3] });
  // The film's 4.5 seconds and the photo's 3 make 7.5 seconds, which are 225 frames.
  expect(world.components.Trim.end[story]).toBe(225);
});

test("slides last as long as the scenes that they show, and a post is as high as its scene asks", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 1000, height: 1000, length: 240 });
  animate(world, addClip(world, scene, { width: 9, height: 9 }, 0, 240), "opacity", { 0: 1, 200: 0 });
  // The scene needs a known key before anything can refer to it by that name.
  setComponent(world, scene, world.components.Key, "scene");
  const image = frameReference("scene");
  // Mounts the mockup by itself, without a presentation frame, and copies the preset's params so
  // that the shared preset keeps its own.
  const place = async (slug: string) => {
    const mockup = FAMILIES.get("mockup01")!;
    const preset = (await mockup.load()).presets.find((one) => one.slug === slug)!;
    const params = { ...preset.params, slideLength: "video" };
    return mountTemplatePreset(world, mockup, { ...preset, params }, { images: [image, image] });
  };
  const [story, post] = [await place("instagram-story-01"), await place("instagram-post-01")];
  // Only the first two entries belong to the two images given.
  const seconds = () => (shownTemplate(world, story)!.params.slideSeconds as number[]).slice(0, 2);
  const [before] = [getEntityPixelSize(world, post).height];
  // The scene's 240 frames last 8 seconds, for each slide that shows it.
  expect(seconds()).toEqual([8, 8]);
  // Both changes share one transaction, so the single undo below brings back length and size
  // together. 150 frames make 5 seconds, and 1000 by 600 is flatter than the square before.
  world.history.transaction("Change the scene", () => {
    setComponent(world, scene, world.components.Trim, { end: 150 });
    resizeEntity(world, scene, { width: 1000, height: 600 });
  });
  expect(seconds()).toEqual([5, 5]);
  expect(getEntityPixelSize(world, post).height).toBeLessThan(before);
  world.history.undo();
  expect([seconds(), getEntityPixelSize(world, post).height]).toEqual([[8, 8], before]);
});

test("a copied carousel has posts of its own, which go with it, also into another project", async () => {
  const { world } = await createStage();
  const { world: other } = await createStage();
  const photo = addAsset(world, new File(["a"], "a", { type: "image/png" }), { width: 300, height: 400 });
  const carousel = (await velkPlacePresentation(world, "ig-post-carousel", { x: 0, y: 0 }))!;
  const postsOf = (one: number, there = world) =>
    listSceneConnections(there).flatMap(({ consumer, source }) => (consumer === one ? [source!] : []));
  const originals = postsOf(carousel);
  selectEntitiesOnly(world, [carousel]);
  duplicateSelection(world);
  const [copy] = selectedLayers(world);
  // The copy gets its own posts some time after duplicating, so this waits until none of the
  // originals is among its sources.
  await vi.waitFor(() => expect(postsOf(copy).filter((post) => originals.includes(post))).toEqual([]));
  expect([postsOf(carousel), postsOf(copy).length]).toEqual([originals, 5]);
  addMediaToTemplate(world, copy, [photo]);
  // A photo added to the copy must not reach the original posts.
  expect(originals.map((post) => shownTemplate(world, post)?.images)).toEqual(Array(5).fill([]));

  copySelection(world);
  const payload = await buildPortablePayload(world, getCopiedEntities());
  await applyPortablePayload(other, parsePortablePayload(payloadText(payload), other.components)!);
  const [pasted] = selectedLayers(other);
  await vi.waitFor(() => {
    const [post] = postsOf(pasted, other);
    expect(shownTemplate(other, post)?.images).toHaveLength(1);
  });
  // The carousel and its five posts came across, and nothing else.
  expect(listTemplateMounts(other)).toHaveLength(6);

  const { undoCount } = world.history;
  deleteSelection(world);
  // Deleting the copy takes its five posts too, from twelve mounts down to six, in one undo step.
  expect([listTemplateMounts(world).length, world.history.undoCount]).toEqual([6, undoCount + 1]);
  world.history.undo();
  expect(listTemplateMounts(world)).toHaveLength(12);
});

test("the posts of a carousel of an older project belong to it by their name", async () => {
  const { world } = await createStage();
  const carousel = (await velkPlacePresentation(world, "ig-post-carousel", { x: 0, y: 0 }))!;
  // Takes out the list of own frames, so that only the names can still tie the posts to the
  // carousel. Placing begins each post's name with the carousel's.
  editTemplate(world, carousel, "Age", ({ params: { [OWN_FRAMES]: _own, ...params } }) => ({ params }));
  selectEntitiesOnly(world, [carousel]);
  deleteSelection(world);
  expect(listTemplateMounts(world)).toEqual([]);
});

test("a row of stories lasts as long as the longest film that its cards show, and shows each once", async () => {
  const { world } = await createStage();
  const frame = (await velkPlacePresentation(world, "ig-story-phones", { x: 0, y: 0 }))!;
  const films = [20, 5, 8].map((duration, at) =>
    addAsset(world, new File([`${at}`], `${at}`, { type: "video/mp4" }), {
      ...{ type: "VIDEO", duration, width: 90, height: 160 },
    }),
  );
  for (const [at, card] of listTemplateMounts(world).entries()) addMediaToTemplate(world, card, [films[at]]);
  // Brings the computed times up to date before they are read below.
  refreshLocalTimes(world);
  const { end } = world.components.Computed;
  // Films of 20, 5 and 8 seconds give 600, 150 and 240 frames, and the frame around them follows
  // the longest.
  expect([...listTemplateMounts(world), frame].map((eid) => end[eid])).toEqual([600, 150, 240, 600]);
});
