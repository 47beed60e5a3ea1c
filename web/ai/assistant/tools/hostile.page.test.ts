/*
 * Spoils one argument at a time in calls that are otherwise well formed, and expects each to be
 * answered with an error in words and to leave the project as it was. A seeded generator picks the
 * tool, the argument and the bad value, so a failure comes back in the next run. The rows and the
 * history serial from before the loop are compared with those after it.
 */
import { addScene, createStage } from "@canvas/offline/testing";
import { appendChild, deleteEntity, type EditorWorld, queryEntities } from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";
import { velkAiCallTool } from ".";

/**
 * One row for each entity that has Computed, without its Key, so the comparison rests on the other
 * fields.
 */
const rowsOf = (world: EditorWorld) =>
  queryEntities(world, [world.components.Computed]).map((eid) => {
    const { Key: _key, ...row } = serializeEntityRow(world, eid);
    return row;
  });

/** The same numbers in every run. */
function createRandom(seed: number) {
  let state = seed;
  return <T>(list: readonly T[]): T => {
    // The product stays below 2^53, so the arithmetic is exact. The seed must not be 0, or the
    // state would stay 0. From seed 11 the first state is 530981, which modulo the 11 calls is 0
    // and picks create_frame.
    state = (state * 48_271) % 2_147_483_647;
    return list[state % list.length]!;
  };
}

test("a call with something wrong in it is answered in words and changes nothing", async () => {
  const { world } = await createStage();
  const frame = addScene(world, { length: 60, fill: 0xff0000 });
  const text = addText(world, "Words");
  appendChild(world, text, frame);
  const gone = addScene(world);
  deleteEntity(world, gone);
  // The third part names the arguments that may be spoiled; the others keep the values given here.
  const calls: [name: string, args: Record<string, unknown>, wrong: readonly string[]][] = [
    ["create_frame", { width: 100, height: 100, background: "#fff" }, ["width", "height", "background"]],
    ["add_text", { parent_id: frame, text: "A" }, ["parent_id", "text"]],
    ["add_shape", { parent_id: frame, width: 9, height: 9 }, ["parent_id", "width", "height"]],
    ["add_image", { parent_id: frame, media_id: "a" }, ["parent_id", "media_id"]],
    ["update_layer", { layer_id: text, text: "B" }, ["layer_id", "text"]],
    ["delete_layer", { layer_id: text }, ["layer_id"]],
    ["duplicate", { ids: [text] }, ["ids"]],
    ["set_keyframes", { layer_id: text, property: "opacity", keyframes: [] }, ["layer_id", "property"]],
    ["make_reel", { shots: [{ frame_id: frame, duration: 5 }] }, ["shots"]],
    ["place_template", { family: "carousel01" }, ["family"]],
    ["edit_records", { ops: [] }, ["ops"]],
  ];
  // Wrong types, numbers out of range, the id of a deleted frame, a huge text, and lists whose
  // entries look right in shape but point to wrong things.
  const values = [
    {},
    true,
    Number.NaN,
    1e9,
    -1e9,
    gone,
    "x".repeat(10_000_000),
    ["constructor"],
    [{ frame_id: gone, duration: 5 }],
    [{ op: "record", eid: text, record: { Size: { width: 1e9 } } }],
    [{ op: "record", eid: frame, record: { ChildOf: text } }],
    [{ op: "reparent", eid: text, parent: gone }],
    [{ op: "create", records: [{ eid: 1 }, { eid: 2, ChildOf: 2 }], root: 1 }],
    [{ op: "key", eid: text, property: "constructor", time: 0, value: 1 }],
  ];
  const random = createRandom(11);
  // Taken after the set-up, whose own additions and deletion must not count as changes.
  const before = rowsOf(world);
  const { newestSerial } = world.history;
  for (let count = 0; count < 100; count++) {
    const [name, args, wrong] = random(calls);
    const key = random(wrong);
    // A skipped pair still uses up its turn, so up to 100 calls are made.
    const value = random(values);
    // An id is a size like any other number, and a number is a colour, and a text.
    if (value === gone && /width|height/.test(key)) continue;
    if (typeof value === "number" && (key === "background" || key === "text")) continue;
    const { content, isError } = await velkAiCallTool(world, name, { ...args, [key]: value });
    // The name and key are compared along with the answer so that a failure shows which call it
    // was.
    expect([name, key, isError, content]).toEqual([
      name,
      key,
      true,
      [{ type: "text", text: expect.stringMatching(/\w+ \w+/) }],
    ]);
  }
  // Both are needed: the serial shows a history step that changed no row, and the rows show a
  // change that made no step.
  expect(world.history.newestSerial).toBe(newestSerial);
  expect(rowsOf(world)).toEqual(before);
});
