/*
 * Sets up a scene with a spoken sentence at a known time, and a service that transcribes what is
 * actually uploaded. The fake upload route keeps the body it receives, and the transcription route
 * hands that body to a browser command as base64. A test therefore fails if the rendered sound
 * itself is wrong, not just if a request is.
 */
import { addAsset, addClip, addScene, createStage } from "@canvas/offline/testing";
import { appendChild, attachComponent, createEntity, setComponent } from "@document/world/core";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { answer, fakeService, signInHere } from "@service/session/testing";
import { commands } from "vitest/browser";

/**
 * This adds only the type. Vitest runs such commands outside the page, so the sound travels as
 * text.
 */
declare module "vitest/browser" {
  interface BrowserCommands {
    /** Writes down what is said in "talk.wav", given as base64. */
    listen(base64: string): Promise<unknown>;
  }
}

/**
 * `btoa` takes characters up to 255 only, so each byte becomes one character first.
 */
const base64Of = async (file: Blob) =>
  btoa(Array.from(new Uint8Array(await file.arrayBuffer()), (byte) => String.fromCharCode(byte)).join(""));

/** A service that really listens. */
export function listeningService() {
  signInHere("ada");
  // Filled by the PUT and read by the transcription route, so the upload has to come first.
  let sent: Blob | undefined;
  return fakeService({
    "GET /backend/status": () => ({ configured: true, transcribes: true }),
    "POST /v1/uploads": () => ({ uploadUrl: `${location.origin}/put`, fileRef: { object: "uploads/a" } }),
    "PUT /put": ({ init }) => {
      sent = init.body as Blob;
    },
    "POST /v1/transcriptions": async ({ json }) =>
      json.audio.object === "uploads/a"
        ? { results: await commands.listen(await base64Of(sent!)) }
        : answer(400, {}),
  });
}

/** Somebody says a sentence 5 s after a group has begun, and the group begins at 3 s. */
export async function sceneWithTalk() {
  const { world } = await createStage();
  const talk = addAsset(world, await fixtureFile("talk.wav"), { type: "AUDIO", duration: 9, channels: 1 });
  const { Audio, AssetId, Delay, Group, Trim } = world.components;
  const scene = addScene(world, { length: 13 * world.frameRate });
  const group = createEntity(world);
  attachComponent(world, group, Group);
  appendChild(world, group, scene);
  setComponent(world, group, Delay, 3 * world.frameRate);
  const clip = addClip(world, group, {}, 0, 0);
  attachComponent(world, clip, Audio);
  // Trimming doesn't move what is left: the clip is heard from 3 + 4 = 7 s of the scene, and
  // second 5 of the file still falls on 3 + 5 = 8 s.
  setComponent(world, clip, AssetId, talk);
  // Another sentence before it is cut off.
  setComponent(world, clip, Trim, { start: 4 * world.frameRate, end: 9 * world.frameRate });
  return { world, scene, clip, group, talk };
}
