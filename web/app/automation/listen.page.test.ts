/*
 * Asks about a film twice while the service's answers are faked, then opens the uploaded files to
 * see what was really sent. The first question names a part and keeps the picture, the second
 * relies on the defaults.
 */
import { createStage } from "@canvas/offline/testing";
import { openMediaInput } from "@document/sources";
import { fixtureAsset } from "@picture/media/testing/fixtures";
import { signOutLocally } from "@service/session";
import { answer, signUpWithService } from "@service/session/testing";
import { afterEach, expect, test, vi } from "vitest";
import { listenTo } from "./listen";

afterEach(async () => {
  // Signs out while the stubbed globals still stand.
  await signOutLocally();
  vi.unstubAllGlobals();
});

test("the service gets a small copy of the part that is asked about", async () => {
  const asked: { media: { object: string }; prompt: string }[] = [];
  await signUpWithService((address, init) => {
    if (address.endsWith("/backend/status")) return answer(200, { configured: true, analyses: true });
    if (!address.endsWith("/v1/analyses")) return null;
    asked.push(JSON.parse(String(init?.body)));
    return answer(200, { analysis: "A clock." });
  });
  const { world } = await createStage();
  const film = await fixtureAsset("clip.mp4", { type: "VIDEO" });
  const part = { start: 0.5, end: 1.5 };

  const told = await listenTo(world, film, { prompt: "What is it?", ...part, stripVideo: false });
  expect(told).toEqual({ result: "A clock.", ...part });
  await listenTo(world, film, { prompt: "What is said?" });
  expect(asked.map(({ prompt }) => prompt)).toEqual(["What is it?", "What is said?"]);

  const facts = await Promise.all(
    asked.map(async ({ media }) => {
      const input = await openMediaInput(
        await (await fetch(`${location.origin}/v1/file/${media.object}`)).blob(),
      );
      const [picture, sound] = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()];
      return [
        await picture?.getDisplayWidth(),
        await sound?.getNumberOfChannels(),
        await input.computeDuration(),
      ];
    }),
  );
  // The part from 0.5 to 1.5 lasts 1 second, give or take less than half a second, and its sound
  // has a single channel.
  expect(facts[0]).toEqual([640, 1, expect.closeTo(1, 0)]);
  // Without a picture track the width is undefined. The length is cut off and not compared.
  expect(facts[1]?.slice(0, 2)).toEqual([undefined, 1]);
});
