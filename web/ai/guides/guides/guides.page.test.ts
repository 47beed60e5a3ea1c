/*
 * Holds the guides to what the tools really do, by running the calls written in them. Each topic
 * gets a fresh stage with a few layers and assets, whose ids stand under capitalised names. The
 * calls then run in the order of the text, and ids from their answers join those names, so a later
 * call can build on an earlier one.
 */
import { addAsset, createStage, toneFile } from "@canvas/offline/testing";
import { expect, test } from "vitest";
import { velkAiCallTool } from "../../assistant/tools";
import { addPhoto, call } from "../../assistant/tools/testing";
import { GUIDE_TOPICS } from "../guide-topics";
import { readGuide } from ".";

/** A call as guides write it: the name of a tool and its arguments. */
const CALLS = /`([a-z_]+) (\{.*?\})`/g;

test("each guide has its topic", () => {
  const files = Object.keys(import.meta.glob("./*.md"));
  expect(files.filter((file) => !GUIDE_TOPICS.some((topic) => file === `./${topic}.md`))).toEqual([]);
});

test.each(GUIDE_TOPICS)("what the guide on %s says can be done", async (topic) => {
  const { world } = await createStage();
  const create = (name: string, width = 1920, height = 1080) =>
    call(world, "create_frame", { name, width, height });
  const { frame_id: FRAME } = await create("A", 1920, 1080);
  const { frame_id: OTHER_FRAME } = await create("B");
  const { layer_id: TEXT } = await call(world, "add_text", { parent_id: FRAME, text: "Harbour lights" });
  const { layer_id: LAYER } = await call(world, "add_shape", {
    parent_id: FRAME,
    width: 90,
    height: 90,
    color: "#101820",
  });
  const MEDIA = await addPhoto(world, "red");
  const IMAGE = (await call(world, "add_image", { parent_id: FRAME, media_id: MEDIA })).layer_id;
  const SOUND = addAsset(world, toneFile(1, [[0, 1]]), { type: "AUDIO", duration: 1 });
  const names: Record<string, unknown> = { FRAME, OTHER_FRAME, TEXT, LAYER, MEDIA, IMAGE, SOUND };
  const guide = await readGuide(topic);
  expect(guide).toMatch(/^# \w+/);
  for (const [said, tool, written] of guide.matchAll(CALLS)) {
    // Swaps bare capitalised names for quoted ids, so {"parent_id": FRAME} becomes valid JSON. A
    // bare name that isn't known turns into undefined, on which JSON.parse throws and the test
    // fails.
    const args = written!.replace(/(?<=[:[ ])([A-Z_]{3,})(?=[\],} ])/g, (name) =>
      JSON.stringify(names[name]),
    );
    const { content, isError } = await velkAiCallTool(world, tool!, JSON.parse(args));
    const text = content[0]?.type === "text" ? content[0].text : "";
    // Comparing the call along with the outcome makes a failure show which one broke and the
    // tool's message.
    expect([said, isError && text]).toEqual([said, undefined]);
    const made = text.startsWith("{") ? JSON.parse(text) : {};
    // What a step made, the next ones go on with.
    if (tool === "place_template" && !made.layer_id) names.TEMPLATE = made.frame_id;
    if (tool === "create_frame") names.PHONE_FRAME = made.frame_id;
    if (tool === "compose_frame") {
      expect([said, made.errors, made.check?.issues]).toEqual([said, undefined, []]);
      // The part after the last divider becomes the name: "Spring | Cover" is later written as
      // COVER.
      names[JSON.parse(args).create.name.split(" | ").at(-1).toUpperCase()] = made.frame_id;
    }
    // The first split is kept as REST, a later one as PAUSE.
    if (tool === "split_layers") names[names.REST ? "PAUSE" : "REST"] = made.made[0].layer_id;
    if (tool === "make_reel") [names.REEL, names.SHOT] = [made.reel_id, made.shots[0].shot_id];
    if (tool === "duplicate") names.COPY = made.copies[0].eid;
  }
});
