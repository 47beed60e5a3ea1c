/*
 * Runs the path from a scene or an asset to timed words in a real browser, with actual rendering
 * and encoding and with faked service routes. The fakes return the list of routes asked for, so
 * the tests can tell reused results from new requests. Scene captions are reused through the key
 * stored on their asset, a film's own words through a map that lives as long as the page.
 */
import { attachComponent, setComponent } from "@document/world/core";
import { fixtureAsset } from "@picture/media/testing/fixtures";
import { fakeService, signInHere } from "@service/session/testing";
import { afterEach, expect, test, vi } from "vitest";
import { generateSceneCaptions, transcribeAsset } from ".";
import { transcodeAudioForTranscription } from "./speech-file";
import { listeningService, sceneWithTalk } from "./testing";

// `listeningService` signs somebody in; without this reset the refusal for a missing sign-in could
// not be reached in the last test.
afterEach(() => {
  signInHere(null);
  vi.unstubAllGlobals();
});

test("captions of a scene stand where the words are spoken, and its sound is listened to once", async () => {
  const { world, scene, clip, group } = await sceneWithTalk();
  const asked = listeningService();
  const steps: string[] = [];
  const { asset, span } = await generateSceneCaptions(world, scene, (status) => steps.push(status));
  expect(steps).toEqual(["encoding", "uploading", "transcribing"]);
  const [sentence, ...others] = JSON.parse(await (await asset.handle.getFile()).text());
  expect(others).toEqual([]);
  expect(sentence.words.map(({ text }: { text: string }) => text).join(" ")).toBe(
    "every evening people walk along the water",
  );
  // The group begins at 3 s and the sentence 5 s into it, hence 8.
  expect(Math.abs(span.start - 8)).toBeLessThan(0.2);
  expect(Math.abs(span.end - 10.6)).toBeLessThan(0.2);

  const listened = () => asked.filter((route) => route === "POST /v1/transcriptions").length;
  expect((await generateSceneCaptions(world, scene)).asset).toBe(asset);
  expect(listened()).toBe(1);
  // Volume is part of the scene's audio key, so the earlier captions no longer match and a second
  // transcript is imported.
  setComponent(world, clip, world.components.Volume, -6);
  expect((await generateSceneCaptions(world, scene)).asset.id).not.toBe(asset.id);
  expect(listened()).toBe(2);
  // With the group's 3 s gone, the same sentence is expected at 8 - 3 = 5 s.
  setComponent(world, group, world.components.Delay, 0);
  const moved = await generateSceneCaptions(world, scene);
  expect(Math.abs(moved.span.start - 5)).toBeLessThan(0.2);
});

test("a film's own words are written down once", async () => {
  const { world, talk } = await sceneWithTalk();
  const asked = listeningService();
  const asset = world.assets.get(talk)!;
  const segments = await transcribeAsset(asset);
  expect(segments.map(({ words }) => words.length)).toEqual([6, 7]);
  await transcribeAsset(asset);
  // One request each for status, upload address, upload and transcription; the second call is
  // answered from the map.
  expect(asked).toHaveLength(4);
});

test.each([
  ["late.mp4", "VIDEO", [0.5, 1.5, 2.5]],
  ["gap.webm", "AUDIO", [0, 1, 2, 3, 4, 5, 6, 7]],
] as const)("words of %s are told at the second at which they are heard", async (name, type, seconds) => {
  const speech = await transcodeAudioForTranscription(await fixtureAsset(name, { type }));
  const heard = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(await speech.arrayBuffer());
  const samples = heard.getChannelData(0);
  const beeps: number[] = [];
  // A beep counts from its first sample of 0.2 or louder, rounded to 0.05 s: sample 8100 gives 10
  // / 20 = 0.5. Skipping 8000 samples, half a second, keeps one beep from being counted again.
  for (let at = 0; at < samples.length; at++) {
    if (Math.abs(samples[at]!) < 0.2) continue;
    beeps.push(Math.round((20 * at) / 16_000) / 20);
    at += 8000;
  }
  expect(beeps).toEqual(seconds);
});

test.each([
  { where: "nobody listens", transcribes: false, refusal: "Velk can’t turn speech into text yet" },
  { where: "nobody is signed in", transcribes: true, refusal: "Sign in to Velk" },
])("where $where, nothing is rendered or sent", async ({ transcribes, refusal }) => {
  const { world, scene, clip, talk } = await sceneWithTalk();
  const asked = fakeService({ "GET /backend/status": () => ({ configured: true, transcribes }) });
  const steps: string[] = [];
  await expect(generateSceneCaptions(world, scene, (status) => steps.push(status))).rejects.toThrow(refusal);
  // The other hash passes by words that an earlier test may have left in the page's map, which
  // would be returned without asking the service.
  await expect(transcribeAsset({ ...world.assets.get(talk)!, hash: "other" })).rejects.toThrow(refusal);
  expect([steps, asked]).toEqual([[], ["GET /backend/status", "GET /backend/status"]]);
  attachComponent(world, clip, world.components.Muted);
  await expect(generateSceneCaptions(world, scene)).rejects.toThrow("No audio found");
});
