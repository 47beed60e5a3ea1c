/*
 * Builds whole pieces through the tools, such as frames, reels and templates, and checks above all
 * what counts as one step of undo. The tests that change a document make their own stage, so its
 * history starts at 0 and counts can be written as fixed numbers. Most calls go through the shared
 * helper; the last two tests use the link's call and its description directly, as a client would
 * meet them.
 */
import { createStage } from "@canvas/offline/testing";
import { addTextAnimation, findTextPreset, sortedKeyframesOf } from "@document/text-animator";
import { expect, test } from "vitest";
import { velkAiDescribe, velkAiLinkCall } from ".";
import { addPhoto, call } from "./testing";

test("each call is one step that undo takes back, and what was made is told again", async () => {
  const { world } = await createStage();
  const { frame_id } = await call(world, "create_frame", { width: 640, height: 360, background: "#123456" });
  const { layer_id } = await call(world, "add_text", { parent_id: frame_id, text: "Hello", start: 30 });
  const shape = await call(world, "add_shape", { parent_id: frame_id, width: 50, height: 50, color: "none" });
  await call(world, "set_stroke", { layer_id: shape.layer_id, color: "#f00", width: 3 });
  // Adding the photo to the project is no step of undo, so it isn't among those counted below.
  const media = await addPhoto(world, "lime");
  const image = await call(world, "add_image", { parent_id: frame_id, media_id: media, height: 100 });
  await call(world, "update_layer", {
    layer_id,
    text: "Bye",
    color: "#0f0",
    font_size: 20,
    width: 300,
    opacity: 50,
  });
  await call(world, "set_keyframes", {
    layer_id,
    property: "position.x",
    keyframes: [
      { frame: 0, value: 0, easing: "Ease" },
      { frame: 30, value: 100 },
    ],
  });
  // Seven calls changed the document: the frame, the text, the shape, its stroke, the image, the
  // update and the keyframes.
  expect(world.history.undoCount).toBe(7);
  // A new place of what moves is a part of its motion.
  const { note } = await call(world, "update_layer", { layer_id, x: 50 });
  // The text has keyframes for x by now, so a new x is written into its motion, and the answer
  // says so. The undo after it brings the count back to seven.
  expect(note).toContain("set a keyframe at the playhead");
  await call(world, "undo");
  const frame = await call(world, "get_frame", { frame_id });
  expect(frame.connection.image_ref).toMatch(/^frame:velk:frame-.{6}$/);
  // The image was given a height of 100 and no width. The answer has 200, so the width follows
  // from the photo's proportions.
  expect(frame.children).toMatchObject([
    {
      eid: layer_id,
      text: { content: "Bye", color: "#00ff00", size: 20 },
      delay: 30,
      tracks: ["position.x"],
    },
    { eid: shape.layer_id },
    { eid: image.layer_id, width: 200, height: 100, media: { id: media } },
  ]);
  const pictures = await call(world, "render_frames", { frame_id, frames: [0, 900], max_width: 320 });
  // Two frames give four parts, a caption before each picture, which is why the captions are at 0
  // and 2. Frame 900 is past the end and still gives a picture, with a caption that says so.
  expect(pictures).toHaveLength(4);
  expect([pictures[0].text, pictures[2].text]).toEqual(["frame 0", expect.stringContaining("after the end")]);
  // Rendering adds no step, so seven undos are enough to empty the project.
  expect(world.history.undoCount).toBe(7);
  for (let left = 7; left > 0; left--) await call(world, "undo");
  expect((await call(world, "get_project")).scenes).toEqual([]);
});

test("a reel plays copies of its frames end to end, and is one step", async () => {
  const { world } = await createStage();
  const size = { width: 640, height: 360 };
  const [a, b] = [await call(world, "create_frame", size), await call(world, "create_frame", size)];
  await call(world, "add_text", { parent_id: a.frame_id, text: "A" });
  const shots = [
    { frame_id: a.frame_id, duration: 60 },
    { frame_id: b.frame_id, duration: 90 },
  ];
  // The shots lie end to end, 60 and then 90 frames. The 150 frames make 5 seconds at 30 frames a
  // second.
  const reel = await call(world, "make_reel", { shots });
  expect(reel).toMatchObject({
    length_frames: 150,
    seconds: 5,
    shots: [
      { start: 0, end: 60 },
      { start: 60, end: 150 },
    ],
  });
  // With into_id the shot goes on the end of the reel that is there: it starts at 150 and ends 60
  // frames later, at 210.
  const more = await call(world, "make_reel", { into_id: reel.reel_id, shots: shots.slice(0, 1) });
  expect(more.shots).toMatchObject([{ start: 150, end: 210 }]);
  // Two frames, one text and two calls for the reel make five steps, however many copies a reel
  // needs.
  expect(world.history.undoCount).toBe(5);
  await call(world, "undo");
  await call(world, "undo");
  // Both reel steps are taken back, which leaves the two frames. One redo then brings back the
  // reel with its first two shots, without the third.
  expect((await call(world, "get_project")).scenes).toHaveLength(2);
  await call(world, "redo");
  expect((await call(world, "get_frame", { frame_id: reel.reel_id })).children).toHaveLength(2);
});

test("records are changed all together or not at all", async () => {
  const { world } = await createStage();
  const { frame_id } = await call(world, "create_frame", { width: 640, height: 360 });
  const good = { op: "record", eid: frame_id, record: { Name: "Other" } };
  const bad = { op: "record", eid: 99_999, record: { Name: "Other" } };
  // The good change comes first in the list, so it would have been made by the time the bad one
  // fails. The name below must still be the old one, and the count just that of the frame.
  await expect(call(world, "edit_records", { ops: [good, bad] })).rejects.toThrow("No entity 99999");
  expect(world.components.Name[frame_id]).toBe("Frame");
  expect(world.history.undoCount).toBe(1);
  await call(world, "edit_records", { ops: [good] });
  const records = await call(world, "get_layer_records", { layer_id: frame_id });
  // Records that were read from a frame can be sent back as they are to make a second one, and the
  // answer names its new root.
  const [{ root }] = await call(world, "edit_records", { ops: [{ op: "create", records, root: frame_id }] });
  expect((await call(world, "get_project")).scenes).toHaveLength(2);
  expect(world.components.Name[root]).toBe("Other");
});

test("an exit follows the new end of its layer, unless the layer is cut", async () => {
  const { world } = await createStage();
  const { frame_id } = await call(world, "create_frame", { width: 640, height: 360 });
  const size = { width: 50, height: 50, duration: 120 };
  const { layer_id } = await call(world, "add_shape", { parent_id: frame_id, ...size });
  // An exit of 30 frames on a layer that ends at 120 has its keyframes at 90 and 120.
  const out = addTextAnimation(world, layer_id, findTextPreset("fade")!, "out", 30);
  const times = () => sortedKeyframesOf(world, out).map((key) => world.components.Keyframe.time[key]);
  expect(times()).toEqual([90, 120]);
  await call(world, "update_layer", { layer_id, duration: 90 });
  // The layer ends 30 frames earlier, and both keyframes move by as much, so the exit keeps its
  // length.
  expect(times()).toEqual([60, 90]);
  await call(world, "update_layer", { layer_id, duration: 75, cut: true });
  // A cut leaves the keyframes where they are: the layer now ends at 75, in the middle of its
  // exit.
  expect(times()).toEqual([60, 90]);
});

test("a frame shows live in a template, and the template's settings keep to its panel's limits", async () => {
  const { world } = await createStage();
  const { frame_id } = await call(world, "create_frame", { width: 640, height: 360 });
  const { connection } = await call(world, "get_frame", { frame_id });
  const steps = world.history.undoCount;
  const placed = await call(world, "place_template", {
    family: "carousel01",
    images: [connection.image_ref],
  });
  // Placing the template and connecting the frame that it shows must be one step together.
  expect(world.history.undoCount).toBe(steps + 1);
  const template = await call(world, "get_template", { frame_id: placed.frame_id });
  expect(template.images).toEqual([connection.image_ref]);
  // Two undos take back the template and then the frame, and two redos restore them. The frame's
  // connection must be the same afterwards, or the template's image would point to nothing.
  for (const name of ["undo", "undo", "redo", "redo"]) await call(world, name);
  expect((await call(world, "get_frame", { frame_id })).connection).toEqual(connection);
  const shots = { family: "marquee01", into_frame_id: frame_id, start: 10 };
  // Either choice would make a circle: the frame showing itself, or showing a template that
  // already shows this frame.
  for (const circle of [frame_id, placed.frame_id])
    await expect(call(world, "place_template", { ...shots, images: [circle] })).rejects.toThrow(
      "can't be shown here",
    );
  const shot = await call(world, "place_template", shots);
  expect((await call(world, "get_frame", { frame_id })).children).toMatchObject([
    { eid: shot.layer_id, delay: 10, template: { family: "marquee01" } },
  ]);
  const update = (change: object) => call(world, "update_template", { frame_id: placed.frame_id, ...change });
  // The same holds for a change to a template that is there: it can't be its own picture.
  await expect(update({ images: [placed.frame_id] })).rejects.toThrow("can't be shown here");
  await expect(update({ params: { nonsense: 1 } })).rejects.toThrow("No setting");
  // Every plain object inherits "constructor", so a lookup that doesn't ask for own names would
  // take it for a setting.
  await expect(update({ params: { constructor: 1 } })).rejects.toThrow("No setting");
});

test("a call for another project does nothing", async () => {
  const { world } = await createStage();
  const params = { name: "create_frame", arguments: { width: 10, height: 10 }, project: "other" };
  // The mismatch comes back as an error result and not as a throw, and the document has no step.
  expect(await velkAiLinkCall(world, "call_tool", params)).toMatchObject({ isError: true });
  expect(world.history.undoCount).toBe(0);
  expect(await velkAiLinkCall(world, "ping", {})).toBeNull();
});

test("clients from outside are told of fewer tools and guides", () => {
  const { instructions, tools } = velkAiDescribe("somebody");
  // The instructions must not name tools that such a client isn't offered, as it would try to call
  // them.
  expect(instructions).not.toMatch(/get_taste|TASTE LIBRARY|For design work:/);
  const guide = tools.find(({ name }) => name === "get_guide")!;
  // The topic has to be missing in both places, the words that the schema allows and the text that
  // describes the tool.
  expect(guide.inputSchema.properties!.topic!.enum).not.toContain("brand");
  expect(guide.description).not.toContain("brand");
});
