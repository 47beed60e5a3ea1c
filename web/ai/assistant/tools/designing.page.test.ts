/*
 * Calls the tools for layers, text, layout, effects and whole frames by name, and checks both
 * their answers and the state of the world. A new world with one frame of 640 by 360 is set up
 * before each test, and the helpers work on that pair, so tests share nothing. Calls that go
 * through asOneStep must also leave exactly one step to undo.
 */
import { createStage } from "@canvas/offline/testing";
import { type EditorWorld, listTextRanges } from "@document/world/core";
import { beforeEach, expect, test } from "vitest";
import { addPhoto, call } from "./testing";

let world: EditorWorld;
let frame_id: number;
beforeEach(async () => {
  world = (await createStage()).world;
  // The parentheses make this an assignment; a statement that begins with a brace would be read as
  // a block.
  ({ frame_id } = await call(world, "create_frame", { width: 640, height: 360 }));
});

/**
 * The arguments come last, so a test can change the size and even the parent, as the sequence test
 * does with its group.
 */
const shape = async (args: object = {}): Promise<number> =>
  (await call(world, "add_shape", { parent_id: frame_id, width: 50, height: 50, ...args })).layer_id;
const layers = async () => (await call(world, "get_frame", { frame_id })).children;
/** What a call changed is one step, which undo takes back. */
async function asOneStep(name: string, args: Record<string, unknown>) {
  const before = world.history.undoCount;
  const answer = await call(world, name, args);
  // Fails for a call that leaves no step as well as for one that leaves two.
  expect(world.history.undoCount, name).toBe(before + 1);
  return answer;
}

test("layers come in one after another, and go before their frame ends", async () => {
  // The 200 frames of the third layer outlast the frame once that is cut to 90 below.
  const three = [await shape(), await shape(), await shape({ duration: 200 })];
  await asOneStep("add_animation", { layer_ids: three, kind: "IN", preset: "Fade", layer_delay_step: 0.2 });
  // Each layer waits 0.2 seconds longer than the one before it: 0, 0.2, 0.4.
  expect((await layers()).map((layer: { in: { delay: number } }) => layer.in.delay)).toEqual([0, 0.2, 0.4]);
  await call(world, "edit_records", {
    ops: [{ op: "record", eid: frame_id, record: { Trim: { start: 0, end: 90 } } }],
  });
  const { out, note } = await asOneStep("add_animation", {
    layer_id: three[2],
    kind: "out",
    preset: "slide-up",
    easing: "Ease In",
  });
  expect(note).toContain("trimmed 1 layer");
  expect(out).toMatchObject({ preset: "slide-up", easing: "cubicBezier(0.42,0,1,1)", delay: 0 });
  // Adding the Out animation also cut the layer from 200 frames to the 90 of its frame, which is
  // what the note tells.
  expect((await layers())[2].trim).toEqual([0, 90]);
  const enter = (preset: string) =>
    call(world, "add_animation", { layer_id: three[0], kind: "in", preset, duration: 0.5 });
  await expect(enter("typewriter")).rejects.toThrow("works on text layers only");
  await expect(enter("volume")).rejects.toThrow("has no sound");
  await expect(enter("draw")).rejects.toThrow("set_stroke first");
  // With a stroke in place, the very call that was just refused goes through.
  await call(world, "set_stroke", { layer_id: three[0] });
  expect((await enter("draw")).in).toMatchObject({ preset: "draw", seconds: 0.5 });
  await expect(
    call(world, "edit_animation", { layer_id: three[0], kind: "in", per: "sentence" }),
  ).rejects.toThrow('"per" is one of layer, line, word, character');
  // Without a kind, both In and Out are taken off.
  expect(await asOneStep("remove_animation", { layer_id: three[2] })).toMatchObject({ in: null, out: null });
});

test("words of a text get a style of their own", async () => {
  const { layer_id } = await call(world, "add_text", { parent_id: frame_id, text: "the cat and the dog" });
  const range = { layer_id, match: "the", occurrence: 2, color: "#f00", font_weight: 700 };
  // "the cat and " has 12 characters, so the second "the" runs from 12 up to, but not including,
  // 15.
  expect(await asOneStep("style_text_range", range)).toMatchObject({ start: 12, end: 15 });
  await asOneStep("style_text", {
    layer_ids: [layer_id],
    align: "CENTER",
    letter_spacing: -2,
    grow: "fixed",
  });
  // Given as -2 and kept as a fraction, -0.02; compared loosely because of rounding.
  expect(world.components.TextStyle.letterSpacing[layer_id]).toBeCloseTo(-0.02);
  const style = (args: object) => call(world, "style_text", { layer_ids: [layer_id], ...args });
  await expect(style({ align: "middle" })).rejects.toThrow("left, center, right, justify");
  await expect(style({ font_family: "Nonesuch" })).rejects.toThrow("list_fonts");
  // The list must have this one entry, so the family that was refused has left no trace in the
  // project.
  expect((await call(world, "list_fonts")).used_in_this_project).toMatchObject([{ family: "Inter" }]);
});

test("styled words keep their style in another text, or the assistant hears that they are gone", async () => {
  const { layer_id } = await call(world, "add_text", { parent_id: frame_id, text: "Words here now" });
  await call(world, "style_text_range", { layer_id, match: "here", color: "#f00", font_weight: 700 });
  const write = (text: string) => call(world, "update_layer", { layer_id, text });
  // Reads the words under the ranges instead of their positions, which shift with each new text.
  const styled = () =>
    listTextRanges(world, layer_id).map(({ start, end }) =>
      world.components.Chars[layer_id]!.slice(start, end),
    );
  // Each text replaces the one before, so the style has to survive three rewrites in a row.
  for (const text of ["Words are here now", "Why many are here today", "It is all here."]) {
    expect((await write(text)).note).toBeUndefined();
    expect(styled()).toEqual(["here"]);
  }
  // The note repeats the lost word with its style in full form, #f00 as #ff0000, which is enough
  // to set it again.
  expect((await write("Alles da!")).note).toContain('"here" {"color":"#ff0000","font_weight":"700"}');
  expect(styled()).toEqual([]);
});

test("layers are stacked, cut, put into a sequence and taken out of it", async () => {
  const [a, b, c] = [
    await shape({ duration: 30 }),
    await shape({ duration: 60 }),
    await shape({ duration: 45 }),
  ];
  await asOneStep("reorder_layers", { layer_ids: [a], to: "front" });
  // The front layer is last in the list: children are told back to front.
  expect((await layers()).map(({ eid }: { eid: number }) => eid)).toEqual([b, c, a]);
  const { group_id } = await asOneStep("group_layers", { layer_ids: [a, b, c], sequence: true });
  const { Computed } = world.components;
  // The clips follow the order of layer_ids, not the stacking: a lasts 30 and b 60, so c starts at
  // 90.
  expect([a, b, c].map((clip) => Computed.start[clip])).toEqual([0, 30, 90]);
  const last = await shape({ parent_id: group_id });
  // 90 plus the 45 frames of c.
  expect(Computed.start[last]).toBe(135);
  // Makes c the last clip again, which the transition below relies on.
  await call(world, "delete_layer", { layer_id: last });
  expect(await asOneStep("set_transition", { layer_id: a, type: "dissolve", seconds: 0.5 })).toEqual({
    ok: true,
  });
  expect((await asOneStep("set_transition", { layer_id: c, type: "dissolve" })).note).toContain("last clip");
  // Frame 50 lies inside b, so the three clips become four.
  expect(await asOneStep("split_layers", { layer_ids: [b], at: 50 })).toMatchObject({ ok: true, at: 50 });
  expect((await call(world, "get_frame", { frame_id: group_id })).children).toHaveLength(4);
  await asOneStep("ungroup", { group_id });
  expect(await layers()).toHaveLength(4);
});

test("frames are tidied up in rows", async () => {
  const others = [];
  for (let count = 0; count < 3; count++)
    others.push(
      (await call(world, "create_frame", { width: 100, height: 50 + count, x: 3000, y: 9 })).frame_id,
    );
  const { placed } = await asOneStep("arrange_frames", { frame_ids: others, columns: 2, x: 0, y: 0 });
  // The gap is 200 both ways: 100 wide plus 200 gives x 300, and the taller frame of the first
  // row, 51, plus 200 gives y 251.
  expect(placed).toMatchObject([
    { x: 0, y: 0 },
    { x: 300, y: 0 },
    { x: 0, y: 251 },
  ]);
  const under = await call(world, "arrange_frames", {
    frame_ids: others,
    x: 0,
    y: 0,
    under: [null, null, others[1]],
  });
  // The third frame stands beneath the second, not in the row: same x, and 51 plus 200 down.
  expect(under.placed[2]).toMatchObject({ x: 300, y: 251 });
  const [first, ...rest] = others;
  const onto = await call(world, "arrange_frames", { frame_ids: [first], x: 350, y: 230 });
  // The first frame now reaches from 230 to 280 downwards and the third begins at 251, so they
  // overlap. The second ends at 51 and is clear of it.
  expect(onto.covered).toContainEqual({ eid: rest[1], name: "Frame" });
  expect(onto.covered).not.toContainEqual({ eid: rest[0], name: "Frame" });
  // What is hidden covers nothing, and what is turned covers what it reaches.
  const [turned, hidden] = rest;
  await call(world, "update_layer", { layer_id: hidden, hidden: true });
  // Unturned it would begin at 290, below the first frame's end at 280. Turned about its middle it
  // is 100 high and reaches up to 265.5, so it is covered.
  await call(world, "update_layer", { layer_id: turned, x: 350, y: 290, rotation: 90 });
  const among = await call(world, "arrange_frames", { frame_ids: [first], x: 350, y: 230 });
  expect(among.covered.map(({ eid }: { eid: number }) => eid)).toEqual([frame_id, turned]);
});

test("effects are added with their settings, told and taken off", async () => {
  const layer_id = await shape();
  await asOneStep("add_effect", { layer_id, effect: "shadow", color: "#f00" });
  await asOneStep("add_effect", { layer_id, effect: "Layer blur", amount: 3 });
  await asOneStep("add_effect", { layer_id, effect: "glow" });
  const [{ effects }] = await layers();
  // Loose names are accepted on the way in, and the answer gives the exact ones: "shadow" comes
  // back as "drop-shadow".
  expect(effects).toMatchObject([
    { effect: "drop-shadow" },
    { effect: "layer-blur", amount: 3 },
    { effect: "glow" },
  ]);
  // An effect has an id of its own, and its colour is kept there, not on the layer.
  expect(world.components.Color[effects[0].id]).toBe(0xff0000);
  const { settings } = await call(world, "list_effects", { effect: "glow" });
  // The refusal has to name a setting that does exist.
  await expect(
    call(world, "add_effect", { layer_id, effect: "glow", settings: { nope: 1 } }),
  ).rejects.toThrow(settings[0].key);
  expect((await asOneStep("remove_effect", { layer_id, all: true })).removed).toHaveLength(3);
});

test("a frame gets other colours, also in its templates", async () => {
  const square = await shape({ color: "#35130c" });
  const images = [await addPhoto(world, "red")];
  const shot = { family: "marquee01", into_frame_id: frame_id, images, params: { fadeBg: "#35130C" } };
  const { layer_id } = await call(world, "place_template", shot);
  // Differs from #35130c by 2 in each channel, so it matches only thanks to the tolerance of 2.
  const map = { "#37150e": "#ffffff" };
  const { templates_changed } = await asOneStep("recolor", { frame_id, map, tolerance: 2 });
  expect(templates_changed).toBe(1);
  expect((await call(world, "get_frame", { frame_id: square })).fill).toBe("#ffffff");
  expect((await call(world, "get_template", { frame_id: layer_id })).params.fadeBg).toBe("#ffffff");
  const cards = [{ card: 1, start_at: 1.5 }];
  const { card_timing } = await asOneStep("set_card_timing", { frame_id: layer_id, cards });
  expect(card_timing).toEqual([{ card: 1, startAt: 1.5 }]);
});

test("a whole frame is composed in one call and one step, a layer that fails apart", async () => {
  const steps = world.history.undoCount;
  const layers = [
    { type: "text", name: "Title", text: "Harbour", x: 80, y: 40, grow: "auto", in: { preset: "fade" } },
    { type: "video" },
    { type: "shape", color: "none", stroke: { color: "#ff0000", width: 4 }, start: 10, duration: 20 },
  ];
  const create = { width: 640, height: 360, name: "Piece" };
  const made = await call(world, "compose_frame", { create, duration: 90, layers });
  expect(made.errors).toEqual(['layer 2: unknown type "video"']);
  expect(made.layers).toMatchObject([{ name: "Title", type: "text" }, { type: "shape" }]);
  // Making the frame, its layers and their names count as one step together.
  expect(world.history.undoCount).toBe(steps + 1);
  const piece = await call(world, "get_frame", { frame_id: made.frame_id });
  expect(piece).toMatchObject({
    name: "Piece",
    trim: [0, 90],
    children: [{ x: 80, in: { preset: "fade" } }, { delay: 10 }],
  });
  await call(world, "undo");
  // Only the frame from beforeEach is left, so the undo took back the new frame too, not just its
  // layers.
  expect((await call(world, "get_project")).scenes).toHaveLength(1);
});
