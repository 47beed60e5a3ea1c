/*
 * Calls the media tools by name, as an assistant does, on a new stage with fixture files, and
 * checks both the answers and what they leave in the world. Most answers are reduced to short
 * strings, so that a test can compare the order and kind of their parts. Refusals are expected as
 * text in the answer and not as exceptions, because that text is what the assistant reads.
 */
import { createStage } from "@canvas/run/stage.testing";
import { listeningService, sceneWithTalk } from "@canvas/speech/testing";
import { fixtureAsset, fixtureFile } from "@picture/media/testing/fixtures";
import { fakeService, signInHere } from "@service/session/testing";
import { expect, test, vi } from "vitest";
import { keepAttachmentOriginal } from "../../chat/attachments/originals";
import { velkAiCallTool } from "..";
import { call } from "../testing";

test("an assistant sees a film and its sound, and hears what it can't have", async () => {
  const { world } = await createStage();
  const film = await fixtureAsset("clip.mp4", { width: 640, height: 360, frameRate: 25, duration: 4 });
  const pulses = await fixtureAsset("pulses.wav", { type: "AUDIO", duration: 10 });
  // The tools find media only through `world.assets`, so the fixtures have to be entered there
  // under their ids.
  for (const asset of [film, pulses]) world.assets.set(asset.id, asset);
  const answer = async (name: string, args: object) => {
    const { content } = await velkAiCallTool(world, name, args);
    // Words stay as they are and a picture becomes its MIME type, so the bytes of an image play no
    // part in the comparison.
    return content.map((part) => (part.type === "text" ? part.text : part.mimeType));
  };
  const media_id = film.id;
  expect(await answer("get_filmstrip", { media_id })).toEqual(["Times are HH:MM:SS:FF.", "image/png"]);
  expect(await answer("get_media_frames", { media_id, count: 2 })).toEqual(["0f–02s", "image/png"]);
  // 9 passes the tool's general limits for seconds but lies beyond this film's 4, so the refusal
  // can come only once the film's length is known.
  expect(await answer("get_media_frames", { media_id, times: [9] })).toEqual([
    "9s is not within the film, which lasts 4.00s.",
  ]);
  expect(await answer("get_media_frames", { media_id, auto: true, count: 13, end: 2 })).toContain(
    "image/png",
  );
  // The first silence has to run from about 0.5 s to about 1 s, with some room for how the sound
  // is measured. The comma at the end of the pattern asks for at least one more silence.
  expect(await answer("get_waveform", { media_id: pulses.id, end: 2 })).toEqual([
    expect.stringMatching(/^{"silences":\[{"start":0\.5\d*,"end":(1|0\.99\d*|1\.0\d*)},/),
    "image/png",
  ]);
  expect(await answer("get_filmstrip", { media_id: pulses.id })).toEqual([
    expect.stringContaining("No video"),
  ]);
  // A recording lined up with itself has to give an offset of 0 frames.
  const same = { media_id: pulses.id, other_media_id: pulses.id };
  expect(JSON.parse((await answer("get_sound_offset", same))[0]!)).toMatchObject({ offset_frames: 0 });
});

test("films and sounds end where there is no more of them, and the assistant hears it", async () => {
  const { world } = await createStage();
  const film = await fixtureAsset("clip.mp4", { width: 640, height: 360, frameRate: 25, duration: 4 });
  world.assets.set(film.id, film);
  const { frame_id } = await call(world, "create_frame", { width: 640, height: 360 });
  const add = (args: object) =>
    call(world, "add_image", { parent_id: frame_id, media_id: film.id, start: 30, ...args });
  expect((await add({})).note).toBeUndefined();
  const { layer_id, note } = await add({ duration: 500 });
  // The film's 4 s are 120 frames of the project, at 30 a second, whatever its own 25. So 500 is
  // cut to 120, and with the start at 30 both layer and frame end at 150.
  expect(note).toContain("ends after 120 frames");
  const { end } = world.components.Computed;
  expect([end[layer_id], end[frame_id]]).toEqual([150, 150]);
  const update = (duration: number) => call(world, "update_layer", { layer_id, duration });
  expect((await update(60)).note).toBeUndefined();
  // 30 + 60 = 90: a length within the film is taken as asked, without a note.
  expect(end[layer_id]).toBe(90);
  // After the cut to 60 the layer can grow again, but only to the film's own 120 frames, which
  // puts its end back at 150.
  expect((await update(300)).note).toContain("ends after 120 frames");
  expect(end[layer_id]).toBe(150);
});

test("what the person attached to the chat can be studied and brought into the project, once", async () => {
  const { world } = await createStage();
  const file = await fixtureFile("clip.mp4");
  // Nothing is in `world.assets` yet, so the frames below have to come from the attached file
  // itself.
  keepAttachmentOriginal("a1", { name: "Harbour", file });
  const call = async (name: string, args: object, client = "velk-chat") => {
    const { content } = await velkAiCallTool(world, name, args, client);
    return content.map((part) => (part.type === "text" ? part.text : part.mimeType));
  };
  const attachment_id = "a1";
  const [said, ...sheets] = await call("get_video_frames", {
    attachment_id,
    start: 1,
    end: 1.5,
    max_frames: 4,
  });
  // Half a second holds more than the 4 frames allowed, so the answer has to name a step and a
  // total between 10 and 19, such as every 4th of 16.
  expect(said).toMatch(/^4 frames \(every \dth of 1\d — .+ from 1 s to 1\.\d+ s, in 1 sheet/);
  expect(sheets).toEqual(["image/jpeg"]);
  const [imported] = await call("import_attachment", { attachment_id });
  const { media_id, name, type } = JSON.parse(imported!);
  // The asset takes the attachment's name and not the file's, and it is the only one in the
  // project.
  expect([name, type, [...world.assets.keys()]]).toEqual(["Harbour", "VIDEO", [media_id]]);
  const again = { media_id, name, already_in_media: true };
  // The second import gives the same id and adds no asset, thanks to the id noted on the
  // attachment.
  expect(JSON.parse((await call("import_attachment", { attachment_id }))[0]!)).toEqual(again);
  expect(await call("import_attachment", { attachment_id: "gone" })).toEqual([
    expect.stringContaining('No attachment "gone" here'),
  ]);
  // To a client other than the chat the tool doesn't exist, even for an attachment that is there.
  expect(await call("import_attachment", { attachment_id }, "external")).toEqual([
    expect.stringContaining("Unknown tool"),
  ]);
});

test("captions appear with the words that are spoken, where somebody listens", async () => {
  const { world, scene, talk } = await sceneWithTalk();
  const call = async (name: string, args: object) => {
    const { content } = await velkAiCallTool(world, name, args);
    return content[0]?.type === "text" ? content[0].text : "";
  };
  try {
    // This comes before `listeningService`, so that the refusal is seen while no speech service
    // answers.
    fakeService({ "GET /backend/status": () => ({ configured: true }) });
    expect(await call("add_captions", { frame_id: scene })).toContain("can’t turn speech into text yet");
    listeningService();
    const { layer_id } = JSON.parse(await call("add_captions", { frame_id: scene }));
    const { Computed } = world.components;
    // The layer's start is in frames. Divided by the frame rate it has to lie within 0.2 s of
    // second 8.
    expect(Math.abs(Computed.start[layer_id]! / world.frameRate - 8)).toBeLessThan(0.2);
    const { segments } = JSON.parse(await call("get_transcript", { media_id: talk }));
    expect(segments[1].words.at(-1)).toMatchObject({ text: "water" });
  } finally {
    // Done in `finally`, so that a failed expectation doesn't leave the session or the stubbed
    // globals to later tests.
    signInHere(null);
    vi.unstubAllGlobals();
  }
});
