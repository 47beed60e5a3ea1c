/*
 * Checks what the tools answer, refuse and leave alone, by calling them by name and comparing the
 * answers with the world's components and its undo history. Before each test a new stage is made
 * with one frame of 640 by 360 that lasts 300 frames, so no test sees the layers of another.
 * Making that frame is already a step, which is why undo counts are noted within a test and
 * compared later, not written as fixed numbers.
 */
import { createStage } from "@canvas/offline/testing";
import {
  type EditorWorld,
  parentOf,
  queryEntities,
  removeChild,
  selectEntitiesOnly,
  selectedLayers,
} from "@document/world/core";
import { pinTypeReel } from "@templates/reels/pin";
import { beforeEach, expect, test } from "vitest";
import { addPhoto, call } from "./testing";

let world: EditorWorld;
let frame_id: number;
beforeEach(async () => {
  world = (await createStage()).world;
  ({ frame_id } = await call(world, "create_frame", { width: 640, height: 360, duration: 300 }));
});

/**
 * The given arguments come last, so a test can replace the size or the parent as well as add to
 * them.
 */
const shape = async (args: object = {}): Promise<number> =>
  (await call(world, "add_shape", { parent_id: frame_id, width: 50, height: 50, ...args })).layer_id;

// Each row holds a tool, the arguments to refuse and a part of the message. A text given to
// toThrow has to be contained in the message, not equal to it.
test.each<[string, object, string]>([
  ["add_shape", { colour: "red" }, 'add_shape takes no "colour" — did you mean "color"?'],
  ["add_shape", { fontSize: 3 }, 'no "fontSize". It takes parent_id, shape, x'],
  ["add_text", { fontSize: 3 }, 'did you mean "font_size"?'],
  ["add_text", { text: "A", x: "wide" }, '"x" must be a number, not "wide"'],
  [
    "set_keyframes",
    { keyframes: [{ time: 0, value: 1 }] },
    'keyframes[0] takes no "time" — did you mean "frame"?',
  ],
  ["set_keyframes", { property: "volume", keyframes: [{ frame: 0, value: 1 }] }, "has no volume"],
  ["update_layer", { volume_db: -6 }, "has no sound"],
  ["addShape", {}, 'Unknown tool "addShape" — did you mean add_shape?'],
  ["get_guide", { topic: "design-method" }, "film."],
])("%s refuses %o in words that help", async (name, args, words) => {
  const layer_id = await shape();
  // Fills in the ids that a tool needs anyway, so that the refusal is about the argument in the
  // row and not about a missing parent or layer.
  const usual = name.startsWith("add_") ? { parent_id: frame_id } : name === "get_guide" ? {} : { layer_id };
  // Counted after the shape is made, so that the comparison below is about the refused call alone:
  // it must leave no step behind.
  const { undoCount } = world.history;
  await expect(call(world, name, { ...usual, ...args })).rejects.toThrow(words);
  expect(world.history.undoCount).toBe(undoCount);
});

test("numbers, truth values and lists are taken as they are meant", async () => {
  const { layer_id } = await call(world, "add_text", {
    parent_id: `${frame_id}`,
    text: 2026,
    font_weight: 700,
    x: null,
  });
  // The parent was given as text, the content as a number and x as null, and the call still made
  // the layer. The number is stored as text.
  expect(world.components.Chars[layer_id]).toBe("2026");
  expect(world.components.TextStyle.fontWeight[layer_id]).toBe("700");
  // One id stands in for a list here, and the word "true" for the truth value.
  await call(world, "style_text", { layer_ids: layer_id, italic: "true" });
  expect(world.components.TextStyle.fontStyle[layer_id]).toBeTruthy();
});

test("what a group or a frame can't be given is refused, with the call that does it", async () => {
  const layers = [await shape(), await shape({ x: 150 })];
  const { group_id } = await call(world, "group_layers", { layer_ids: layers });
  const update = (layer_id: number, change: object) => call(world, "update_layer", { layer_id, ...change });
  // The refusal carries the arguments of the call that would do it. The pattern takes all from the
  // first brace to the last, and the next line sends that on unchanged, so the advice has to be
  // valid as it stands.
  const advice = await update(group_id, { width: 400 }).catch((error: Error) => error.message);
  await call(world, "edit_records", JSON.parse(/{.*}/.exec(advice)![0]));
  const frame = await call(world, "get_frame", { frame_id });
  // A width of 400 comes out as a scale of 2, so the group was 200 wide: 150 from one shape to the
  // other, and 50 for the last.
  expect(world.components.UniformScale[group_id]).toBe(2);
  expect(frame.children).toMatchObject([{ eid: group_id }]);
  await expect(update(frame_id, { start: 20 })).rejects.toThrow("only what lies in one has a start");
  // A start of 0 is accepted where 20 was refused, and the duration beside it still takes effect.
  await update(frame_id, { start: 0, duration: 90 });
  expect(world.components.Computed.end[frame_id]).toBe(90);
});

test("an answer tells what went with it, and when nothing changed", async () => {
  const photos = [
    await shape({ duration: 30 }),
    await shape({ duration: 30 }),
    await shape({ duration: 30 }),
  ];
  // As a sequence the three lie end to end: 0 to 30, 30 to 60 and 60 to 90.
  await call(world, "group_layers", { layer_ids: photos, sequence: true });
  const [first, second, third] = photos;
  const longer = await call(world, "update_layer", { layer_id: first, duration: 75 });
  // With the first now ending at 75, the second, from 30 to 60, is wholly covered and goes. The
  // third keeps what lies after 75, which is 15 of its 30 frames.
  expect(longer).toMatchObject({
    removed: [{ layer_id: second }],
    cut: [{ layer_id: third, start: 75, duration: 15, before: 30 }],
  });
  // The same call again finds the duration already at 75 and has to say that nothing changed.
  expect((await call(world, "update_layer", { layer_id: first, duration: 75 })).unchanged).toContain(
    "Nothing",
  );
  expect((await call(world, "delete_layer", { layer_id: third })).removed).toMatchObject([
    { layer_id: third },
  ]);
  expect((await call(world, "undo")).undone).toContain("delete");
});

test("a call that changes nothing leaves alone what the person could redo", async () => {
  const layer_id = await shape({ duration: 30 });
  await call(world, "update_layer", { layer_id, x: 200 });
  // Undone on the history itself, to leave one step that can be redone.
  world.history.undo();
  const { undoCount } = world.history;
  // Some clients write ids as texts.
  const same = await call(world, "update_layer", { layer_id: `${layer_id}`, duration: 30 });
  expect(same.unchanged).toContain("Nothing");
  // A new step would raise the count and clear what can be redone. Both must be as before, and the
  // redo below has to bring x back to 200.
  expect([world.history.undoCount, world.history.canRedo]).toEqual([undoCount, true]);
  world.history.redo();
  expect(world.components.Position.x[layer_id]).toBe(200);
});

test("a group begins where it is told, though what it holds begins later", async () => {
  const layer_ids = [await shape({ start: 30, duration: 30 }), await shape({ start: 40, duration: 30 })];
  const { group_id } = await call(world, "group_layers", { layer_ids });
  // The earliest layer starts at 30. It has to land on 50, where the group was told to begin, and
  // not on 80, as it would if 50 were added to its own start.
  await call(world, "update_layer", { layer_id: group_id, start: 50 });
  expect(world.components.Computed.start[layer_ids[0]!]).toBe(50);
});

test("what a template draws on stands for the template", async () => {
  const images = [await addPhoto(world, "red"), await addPhoto(world, "lime"), await addPhoto(world, "blue")];
  const placed = await call(world, "place_template", { family: "carousel01", images, ground: "#f4efe4" });
  expect(placed.ground).toBe("#f4efe4");
  const template = placed.frame_id;
  expect((await call(world, "get_frame", { frame_id: template })).children).toEqual([]);
  // The surface is missing from the children that get_frame tells of, so its id has to come from
  // the cache. Duplicating it must copy the whole template, which the images of the copy show.
  const [surface] = world.components.Cache.children[template]!;
  const { copies } = await call(world, "duplicate", { ids: [surface] });
  expect((await call(world, "get_template", { frame_id: copies[0].eid })).images).toEqual(images);
  // A card's moment belongs to its place.
  await call(world, "set_card_timing", { frame_id: template, cards: [{ card: 2, start_at: 1.5 }] });
  // The last image moves to the front, so another picture now lies on the second card.
  const others = [images[2], ...images.slice(0, 2)];
  await call(world, "update_template", { frame_id: template, images: others });
  const same = await call(world, "set_card_timing", {
    frame_id: template,
    cards: [{ card: 2, start_at: 1.5 }],
  });
  // Sending the same timing again changes nothing, which proves that 1.5 stayed with the second
  // card when its picture changed.
  expect(same).toMatchObject({ card_timing: [{ card: 2, startAt: 1.5 }], unchanged: expect.any(String) });
});

test("a template in a frame hides nothing that lies below it, unless it is asked to", async () => {
  await call(world, "update_layer", { layer_id: frame_id, color: "#f4efe4" });
  const shot = { family: "stack01", into_frame_id: frame_id };
  const { ground, layer_id } = await call(world, "place_template", shot);
  const { params } = await call(world, "get_template", { frame_id: layer_id });
  // Placed into a frame without a ground of its own, the template gets none and takes the frame's
  // colour for fadeBg. The second one names a ground and keeps it.
  expect([ground, params.fadeBg]).toEqual(["none", "#f4efe4"]);
  const other = await call(world, "place_template", { ...shot, ground: "#102030" });
  expect(other.ground).toBe("#102030");
});

test("what lies beside the frames is told, and keyframes as they are given back", async () => {
  const { layer_id: loose } = await call(world, "add_text", { parent_id: frame_id, text: "Old claim" });
  // While the text lies in its frame, nothing is reported as loose.
  expect((await call(world, "get_project")).loose).toBe(undefined);
  const layer_id = await shape();
  const keys = {
    "position.x": [
      { frame: 0, value: 120 },
      { frame: 9, value: 190, easing: "steps(1)" },
    ],
    color: [{ frame: 4, value: "#1f6f4a" }],
  };
  for (const [property, keyframes] of Object.entries(keys))
    await call(world, "set_keyframes", { layer_id, property, keyframes });
  // The keyframes must come back exactly as they went in: an easing where one was given, and no
  // such field where none was.
  expect((await call(world, "get_frame", { frame_id: layer_id })).keyframes).toEqual(keys);
  // The refusal names the call that takes them off.
  const none = call(world, "set_keyframes", { layer_id, property: "color", keyframes: [] });
  const refusal: string = await none.catch(({ message }) => message);
  // The message has to end with the arguments, as everything from the first brace on is parsed.
  await call(world, "edit_records", JSON.parse(refusal.slice(refusal.indexOf("{"))));
  expect((await call(world, "get_frame", { frame_id: layer_id })).keyframes.color).toBe(undefined);

  // Taken out on the world itself, which leaves the text in the document but in no frame.
  removeChild(world, loose, frame_id);
  expect((await call(world, "get_project")).loose).toMatchObject([{ eid: loose, name: "Old claim" }]);
});

test("pauses are cut out of a film, and it goes on where it stood", async () => {
  const film = await shape({ start: 100, duration: 90 });
  const own = [await shape()];
  // The selection is set before the count is noted, so undoing back to that count must not disturb
  // it.
  selectEntitiesOnly(world, own);
  const { undoCount } = world.history;
  // The new layer that a split answers with is the later part, and film keeps the earlier one.
  // That is why the later cut has to come first: film can then be cut again.
  const cutAt = async (at: number) =>
    (await call(world, "split_layers", { layer_ids: [film], at })).made[0].layer_id;
  // The film runs from 100 to 190. The cut at 160 leaves 160 to 190 as the rest, and the one at
  // 130 splits off 130 to 160, which is deleted. In the sequence the rest then moves up from 160
  // to 130.
  const rest = await cutAt(160);
  await call(world, "delete_layer", { layer_id: await cutAt(130) });
  const { group_id } = await call(world, "group_layers", { layer_ids: [film, rest], sequence: true });
  const { start } = world.components.Computed;
  expect([start[film], start[rest], parentOf(world, group_id)]).toEqual([100, 130, frame_id]);
  // The person's selection is theirs, also when they take it all back.
  while (world.history.undoCount > undoCount) world.history.undo();
  // Once the steps are undone the film ends at 190 again, and the selection is the one made above.
  expect([world.components.Computed.end[film], selectedLayers(world)]).toEqual([190, own]);
});

test("a reel that gets another size keeps its type inside", async () => {
  const reel = (await pinTypeReel(world, "typography-crumb"))!;
  const { Size, TypeReel } = world.components;
  await call(world, "update_layer", { layer_id: reel, width: 540 });
  // The scale has to shrink with the width. It is checked against an upper bound, not an exact
  // value.
  expect([Size.width[reel], TypeReel.scale[reel]! < 0.6]).toEqual([540, true]);
});

test("composed layers that are put into a sequence share the time of their frame", async () => {
  // None of the shapes has a start or a duration, so the sequence has to give them their times.
  const shapes = [0, 1, 2].map(() => ({ type: "shape" }));
  const create = { width: 640, height: 360 };
  const { layers } = await call(world, "compose_frame", { create, duration: 600, layers: shapes });
  const ids = layers.map(({ id }: { id: number }) => id) as number[];
  await call(world, "group_layers", { layer_ids: ids, sequence: true });
  const { end, start } = world.components.Computed;
  // The 600 frames are shared evenly, 200 for each of the three.
  expect(ids.map((id) => [start[id], end[id]])).toEqual([
    [0, 200],
    [200, 400],
    [400, 600],
  ]);
});

test("layers of a composed frame last as long as it, whatever its length becomes", async () => {
  const { Computed } = world.components;
  // The first two can be made. The third names a preset that doesn't exist, and the fourth has an
  // argument that images don't take.
  const layers = [
    {
      type: "text",
      text: "Harbour lights and a line that is too long for its width",
      width: 200,
      out: { preset: "fade" },
    },
    { type: "shape", start: 30 },
    { type: "shape", corner_radius: 4, in: { preset: "nonesuch" } },
    { type: "image", text: "no" },
  ];
  const made = await call(world, "compose_frame", {
    create: { width: 640, height: 360 },
    duration: 90,
    layers,
  });
  // The call doesn't throw for the bad layers: it lists one error for each, in the order given,
  // and still makes the others.
  expect(made.errors).toEqual([
    expect.stringContaining("No animation preset"),
    expect.stringContaining('image takes no "text"'),
  ]);
  const [title, late] = made.layers.map(({ id }: { id: number }) => id);
  expect([Computed.end[title], Computed.start[late], Computed.end[late]]).toEqual([90, 30, 90]);
  // The line is too long for a width of 200, so a height above 150 shows that it was broken into
  // several.
  expect(Computed.height[title]).toBeGreaterThan(150);
  await call(world, "update_layer", { layer_id: made.frame_id, duration: 400 });
  // Neither layer was given a duration, so both ends move along when the frame grows from 90 to
  // 400.
  expect([Computed.end[title], Computed.end[late]]).toEqual([400, 400]);
  // What could only be made in part isn't there.
  expect((await call(world, "get_frame", { frame_id: made.frame_id })).children).toHaveLength(2);
  // A duration of its own wins over the frame: the title now ends at 60 though the frame goes on
  // to 400.
  await call(world, "update_layer", { layer_id: title, duration: 60 });
  expect(Computed.end[title]).toBe(60);
});

test("outlines and shadows change their colour with the rest", async () => {
  const layer_id = await shape({ color: "#ff0000" });
  await call(world, "set_stroke", { layer_id, color: "#ff0000", width: 3 });
  await call(world, "add_effect", { layer_id, effect: "drop-shadow", color: "#ff0000" });
  const { colours_changed } = await call(world, "recolor", {
    frame_id: layer_id,
    map: { "#ff0000": "#0000ff" },
  });
  // Three places held the red: the fill, the outline and the shadow.
  expect(colours_changed).toBe(3);
});

test("a colour that changes over time changes with the rest", async () => {
  const layer_id = await shape({ color: "#ff0000" });
  await call(world, "set_keyframes", {
    layer_id,
    property: "color",
    keyframes: [
      { frame: 10, value: "#00ff00" },
      { frame: 30, value: "#ff0000" },
    ],
  });
  await call(world, "recolor", { frame_id: layer_id, map: { "#ff0000": "#0000ff" } });
  const { Keyframe } = world.components;
  // The stage is new, so these two are all the keyframes in the world. Colours are stored as
  // numbers, and the green one must stay as it was.
  const colours = queryEntities(world, [Keyframe]).map((eid) => Keyframe.value[eid]);
  expect(colours).toEqual([0x00ff00, 0x0000ff]);
});
