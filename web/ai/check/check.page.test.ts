/*
 * Exercises the design checker through the same tool calls that the assistant makes, on a new
 * stage for each test. A frame, template or film is built, and the issues come back either with
 * compose_frame or from check_design. Many tests go on to read the calls out of an issue's fix,
 * make them in their order and check again, so the advice is tested as well as the complaint.
 * Where a test expects an empty list, it guards against complaints about designs that are fine.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { attachComponent, BlendMode, setComponent } from "@document/world/core";
import { expect, test } from "vitest";
import { addPhoto, call } from "../assistant/tools/testing";
import { patience } from "./advise";
import { callsIn } from "./testing";

// With no limit of time, a search for mends ends only by its count of attempts, so a slow machine
// gets the same advice as a fast one. It has to be set before the first check, since each check
// works out its deadline as it starts.
patience.longestMs = Number.POSITIVE_INFINITY;

/**
 * The base that other tests add a single fault to, so it must have no issues itself. All three
 * layers start at x 140, and the panel ends at 140 + 800 = 940, which leaves 140 px on the right
 * of a 1080 px frame too. The panel covers y 900 to 1400; tests place their own layers by these
 * numbers.
 */
const GOOD = [
  { type: "shape", name: "Panel", x: 140, y: 900, width: 800, height: 500, color: "#f4efe4" },
  { type: "text", text: "Harbour lights", x: 140, y: 300, font_size: 110, color: "#f4efe4" },
  { type: "text", text: "Open all night", x: 140, y: 480, font_size: 60, color: "#f4efe4" },
];

interface Issue {
  issue: string;
  fix: string;
  layer_id?: number;
}

/**
 * Builds a frame on a stage of its own and returns the issues that came with it. The world is
 * returned too, so that a test can go on changing the frame.
 */
async function compose(layers: readonly object[], create: object = {}) {
  const { world } = await createStage();
  const photo = await addPhoto(world, "#f4efe4");
  const frame = { name: "Poster | 9:16", width: 1080, height: 1920, background: "#14110f", ...create };
  // The cases of a table are written before there is a world, so they can't know the id of a
  // photo. Image layers get it here.
  const withMedia = layers.map((layer) =>
    "type" in layer && layer.type === "image" ? { ...layer, media_id: photo } : layer,
  );
  const made = await call(world, "compose_frame", { create: frame, layers: withMedia, check: true });
  expect(made.errors).toBeUndefined();
  const issues: Issue[] = made.check.issues;
  // The checker tries its mends in a trial whose ids may differ from the project's. An id that was
  // not translated back would be neither the frame nor one of its layers, and fails here. Issues
  // without a layer are passed over.
  for (const { layer_id } of issues)
    if (layer_id !== undefined)
      expect([made.frame_id, ...made.layers.map(({ id }: { id: number }) => id)]).toContain(layer_id);
  return { world, frame_id: made.frame_id, issues };
}

const check = async (layers: readonly object[], create?: object) =>
  (await compose(layers, create)).issues.map(({ issue }) => issue);

// The second check gives every layer an entrance, the panel included: being under way for some
// frames must not count as off the frame or badly aligned.
test("a good frame is clean, also while its words come in", async () => {
  expect(await check(GOOD)).toEqual([]);
  expect(await check(GOOD.map((layer) => ({ ...layer, in: { preset: "slide-right" } })))).toEqual([]);
});

/**
 * Without arguments this is a line that fits under the two texts of GOOD, on the same left edge.
 * Arguments are spread last, so a case names just what it does wrong.
 */
const text = (args: object) => ({
  type: "text",
  text: "Come by",
  x: 140,
  y: 640,
  color: "#f4efe4",
  font_size: 60,
  ...args,
});
/**
 * By default it lies below the panel, which ends at y 1400, and has the panel's left edge and
 * width.
 */
const shape = (args: object) => ({
  type: "shape",
  x: 140,
  y: 1500,
  width: 800,
  height: 100,
  color: "#f4efe4",
  ...args,
});

const picture = (args: object) => ({ type: "image", x: 300, y: 900, width: 400, height: 500, ...args });

// Each row pairs a part of the expected issue with the layers that cause it, usually by a narrow
// miss. Text at x 149 is 9 px off the shared edge of 140. A font size of 70 beside 60 for the same
// words is a ratio of 1.17, under the 1.35 that counts as a step. A box of 790 beside 800 differs
// by 10 px, more than the 2 that pass as equal. A picture 1060 px wide leaves 20 of 1080 free.
test.each<[string, object]>([
  ["runs off the frame", text({ x: 950 })],
  [
    "runs off the frame",
    text({ text: "A long line that stands upright", font_size: 150, x: 200, y: 900, rotation: 90 }),
  ],
  ["crowds the edge", text({ x: 20 })],
  ["too small to read", text({ font_size: 20 })],
  ["low contrast", text({ color: "#2a2522" })],
  ["low contrast", text({ opacity: 0.1 })],
  ["can hardly be read", [picture({}), text({ x: 360, y: 1100 })]],
  ['is hidden under "Lid"', shape({ name: "Lid", x: 100, y: 280, width: 900, height: 300 })],
  ["overlap", text({ y: 500 })],
  ["almost line up on the left", text({ x: 149 })],
  ["shape drawn as a line", shape({ height: 2 })],
  ["nearly the same size", text({ text: "Open all night", font_size: 70 })],
  ["almost the same size", shape({ width: 790, height: 500, y: 1405 })],
  ["typefaces", [text({ font_family: "Anton" }), text({ y: 760, font_family: "Caveat" })]],
  ["cut off by the right edge", picture({ x: 800, y: 200 })],
  ["strip of 20 px free at the right edge", [picture({ x: 0, y: 0, width: 1060, height: 1920 })]],
  ["can be read for 0.3 s only", text({ text: "Come by on Sunday", start: 60, duration: 10 })],
  ["lies outside the frame", picture({ x: 1200, y: 200 })],
  [
    "nothing is seen from frame 60 to 150",
    [text({ start: 0, duration: 60 }), text({ start: 150, duration: 30 })],
  ],
])("what a picky designer would say, and a call that mends it: %s", async (said, added) => {
  // These cases bring all their layers themselves. With GOOD in the frame, its texts would be seen
  // throughout, for example, and there would be no empty stretch from 60 to 150. A case may be one
  // layer or a list; flat makes both the same.
  const isWhole = /strip|nothing|hardly/.test(said);
  const { world, frame_id, issues } = await compose([...(isWhole ? [] : GOOD), added].flat());
  const found = issues.find(({ issue }) => issue.includes(said));
  expect(found, JSON.stringify(issues)).toBeDefined();
  const calls = callsIn(found!.fix);
  // Advice in words alone is not enough here: the fix has to hold calls that can be made.
  expect(calls).not.toEqual([]);
  // One after the other, because each call was tried in the state that the calls before it left.
  for (const [name, args] of calls) await call(world, name, args);
  const { issues: left } = await call(world, "check_design", { frame_id });
  // Both the words and the layer must match, so the same complaint about another layer does not
  // fail the case.
  const isSame = ({ issue, layer_id }: Issue) => issue.includes(said) && layer_id === found!.layer_id;
  expect(left.filter(isSame)).toEqual([]);
});

// One white lid over the whole frame is changed step by step. The boxes stay as they are, while
// what can be seen through or beside the lid changes, and the issues have to follow that.
test("it goes by what is painted, not by where boxes are", async () => {
  const { world, frame_id } = await compose(GOOD);
  const [panel] = (await call(world, "get_frame", { frame_id })).children;
  const { Appearance, IsMask } = world.components;
  const lid = { parent_id: frame_id, width: 1080, height: 1920, color: "#ffffff" };
  const issuesWith = async () =>
    (await call(world, "check_design", { frame_id })).issues.map(({ issue }: Issue) => issue);

  const { layer_id } = await call(world, "add_shape", lid);
  expect(await issuesWith()).toContainEqual(expect.stringContaining("is hidden under"));
  // White multiplied with a colour gives that colour, so the lid still covers everything but
  // changes no pixel.
  setComponent(world, layer_id, Appearance, { blendMode: BlendMode.MULTIPLY });
  expect(await issuesWith()).toEqual([]);

  // The lid has to be opaque again, or the next check would pass without the mask doing anything.
  setComponent(world, layer_id, Appearance, { blendMode: BlendMode.SOURCE_OVER });
  const { group_id } = await call(world, "group_layers", { layer_ids: [layer_id] });
  // The mask leaves 100 × 100 px of the lid, from y 1700 down. The panel ends at 1400, so nothing
  // is hidden any more.
  const hole = { parent_id: group_id, x: 840, y: 1700, width: 100, height: 100 };
  const { layer_id: mask } = await call(world, "add_shape", hole);
  attachComponent(world, mask, IsMask);
  expect(await issuesWith()).toEqual([]);

  // What goes on under a panel ends where the panel begins.
  const under = { ...lid, x: 0, y: 1000, width: 150, height: 200, color: "#b3261e" };
  // This box reaches x 150, but the panel begins at 140 and covers its last 10 px. The words added
  // at x 160 are therefore 10 px from the box and 20 px from the red that is seen.
  const { layer_id: photo } = await call(world, "add_shape", under);
  // New layers go on top, so without this the red would lie over the panel's edge and really end
  // at 150.
  await call(world, "reorder_layers", { layer_ids: [photo], to: "back" });
  await call(world, "add_text", { parent_id: frame_id, text: "Come by", x: 160, y: 1060, font_size: 60 });
  expect(panel.name).toBe("Panel");
  expect(await issuesWith()).not.toContainEqual(expect.stringContaining("touches"));
});

test("pictures that are clear but for their border hide nothing, and an outline makes words readable", async () => {
  const { world, frame_id } = await compose(GOOD);
  // Drawn at a quarter of the frame's size. Half of the 8 px stroke falls outside the canvas, so 4
  // px remain on each side, which become 16 px when the image is stretched to 1080 × 1920. All
  // within is clear.
  const context = new OffscreenCanvas(270, 480).getContext("2d")!;
  context.lineWidth = 8;
  context.strokeStyle = "#f4efe4";
  context.strokeRect(0, 0, 270, 480);
  const file = new File([await context.canvas.convertToBlob()], "border.png", { type: "image/png" });
  const media_id = addAsset(world, file, { width: 270, height: 480 });
  await call(world, "add_image", { parent_id: frame_id, media_id, x: 0, y: 0, width: 1080, height: 1920 });
  // The caption has the very colour of the panel it lies on, so its contrast is 1, the lowest
  // there is.
  const caption = { text: "Every day", x: 200, y: 1100, font_size: 60, color: "#f4efe4" };
  const { layer_id } = await call(world, "add_text", { parent_id: frame_id, ...caption });
  const { issues } = await call(world, "check_design", { frame_id });
  // The list must match in length too: the caption is the one issue, and the image that covers the
  // whole frame causes none.
  expect(issues).toMatchObject([{ layer_id, issue: expect.stringContaining("low contrast") }]);
  // The dark outline lies outside the letters and parts them from the panel, though neither fill
  // has changed.
  await call(world, "set_stroke", { layer_id, color: "#14110f", width: 8, align: "outside" });
  expect((await call(world, "check_design", { frame_id })).issues).toEqual([]);
});

test("what can't be seen isn't judged, and words break where their box ends", async () => {
  const { world, frame_id } = await compose(GOOD);
  // Added last, this shape would cover every layer if it were judged. Hiding it must take it out
  // of the check altogether.
  const { layer_id } = await call(world, "add_shape", { parent_id: frame_id, width: 1080, height: 1920 });
  await call(world, "update_layer", { layer_id, hidden: true });
  // On one line these words would be far wider than the frame. In their box of 700 px they end at
  // x 840, so measuring them unbroken would bring up a false complaint.
  const words = "A paragraph that goes on for so long that it has to break into several lines in its box";
  const paragraph = {
    type: "text",
    text: words,
    x: 140,
    y: 1450,
    width: 700,
    font_size: 50,
    color: "#f4efe4",
  };
  await call(world, "compose_frame", { frame_id, layers: [paragraph] });
  expect((await call(world, "check_design", { frame_id })).issues).toEqual([]);
});

test("a frame is told by its name, and its template by the length of its loop", async () => {
  // The name is the only thing changed from GOOD, so the exact list shows that nothing else is
  // said.
  expect(await check(GOOD, { name: "Frame 2" })).toEqual(['frame has a default name "Frame 2"']);
  const { world } = await createStage();
  const images = [await addPhoto(world, "red"), await addPhoto(world, "lime")];
  const { frame_id } = await call(world, "place_template", { family: "carousel01", name: "Work", images });
  const { issues: none } = await call(world, "check_design", { frame_id });
  expect(none).toEqual([]);
  const { scenes } = await call(world, "get_project");
  // The length of the loop is read before the trim is written, as the fix must name that one and
  // not the new length. A loop of 100 frames, say, would be trimmed to 140.
  const trim = { start: 0, end: Math.round(scenes[0].frames * 1.4) };
  await call(world, "edit_records", { ops: [{ op: "record", eid: frame_id, record: { Trim: trim } }] });
  const { issues } = await call(world, "check_design", { frame_id });
  expect(issues).toMatchObject([
    { fix: expect.stringContaining(`make the frame exactly ${scenes[0].frames} frames`) },
  ]);
});

test("a frame is judged by the screen that shows it", async () => {
  const { world } = await createStage();
  const { frame_id: shown } = await call(world, "create_frame", { width: 640, height: 360 });
  // The reference ties the device's screen to the frame itself, so the check can compare the shape
  // of the two. The frame is wide, 640 × 360, and just one of the two devices below is expected to
  // crop or squeeze it.
  const images = [(await call(world, "get_frame", { frame_id: shown })).connection.image_ref];
  const isSqueezed = async (device: string) => {
    const shot = { family: "mockup01", name: device, images, params: { device } };
    const { frame_id } = await call(world, "place_template", shot);
    const { issues } = await call(world, "check_design", { frame_id });
    return issues.some(({ issue }: Issue) => issue.includes("cropped or squeezed"));
  };
  expect(await isSqueezed("iphone18pro")).toBe(true);
  expect(await isSqueezed("universal")).toBe(false);
});

test("a shot that another one covers is told, and exits that come too late", async () => {
  const { world } = await createStage();
  const shots = [];
  for (const name of ["One", "Two"]) {
    const create = { width: 1080, height: 1920, background: "#14110f", name };
    // The words last 90 frames and fade out at their end, but each shot is cut at 60, so the exit
    // falls after the cut.
    const layers = [text({ text: `Shot ${name}`, duration: 90, out: { preset: "fade" } })];
    const { frame_id } = await call(world, "compose_frame", { create, layers });
    shots.push({ frame_id, duration: 60 });
  }
  const { reel_id, shots: made } = await call(world, "make_reel", { name: "Film", shots });
  const check = async (): Promise<Issue[]> =>
    (await call(world, "check_design", { frame_id: reel_id })).issues;
  const late = await check();
  expect(late.map(({ issue }) => issue)).toEqual([
    expect.stringContaining('nobody sees how "Shot One" leaves'),
    expect.stringContaining('nobody sees how "Shot Two" leaves'),
  ]);
  // The late exits are mended first, so that the next check can begin with the covered shot.
  for (const { fix } of late) for (const [name, args] of callsIn(fix)) await call(world, name, args);
  const [first, second] = made;
  // Without its delay the second shot starts together with the first. Both last 60 frames, so the
  // upper one covers the other from start to end.
  setComponent(world, second.shot_id, world.components.Delay, 0);
  const [covered] = await check();
  expect(covered).toMatchObject({
    issue: expect.stringContaining('"One" is never seen'),
    layer_id: first.shot_id,
  });
  for (const [name, args] of callsIn(covered!.fix)) await call(world, name, args);
  expect((await check()).filter(({ issue }) => issue.includes("never seen"))).toEqual([]);
});

// The screen shows another frame live, and the film shows the device's frame in turn. Deleting the
// innermost frame must be noticed at both levels.
test("a device whose screen is gone is told, also in a film", async () => {
  const { world } = await createStage();
  const size = { width: 1080, height: 1920 };
  const { frame_id: shown } = await call(world, "create_frame", { ...size, name: "App" });
  const images = [(await call(world, "get_frame", { frame_id: shown })).connection.image_ref];
  const phone = { family: "mockup01", name: "Phone", images, params: { device: "universal" } };
  const { frame_id } = await call(world, "place_template", phone);
  const shots = [{ frame_id, duration: 60 }];
  const { reel_id } = await call(world, "make_reel", { name: "Film", shots });
  const isEmpty = async (frame: number) => {
    const { issues } = await call(world, "check_design", { frame_id: frame });
    return issues.some(({ issue }: Issue) => issue.endsWith("has an empty screen"));
  };
  // Checked before the deletion as well, so that the later result can only come from the missing
  // frame.
  expect([await isEmpty(frame_id), await isEmpty(reel_id)]).toEqual([false, false]);
  const { note } = await call(world, "delete_layer", { layer_id: shown });
  expect(note).toMatch(/^It was seen live in \d+ \("Phone"\) and \d+ /);
  expect([await isEmpty(frame_id), await isEmpty(reel_id)]).toEqual([true, true]);
});

// Finished compositions must pass without a single complaint. The slug is put before each issue,
// so a failure tells which composition it came from.
test("compositions of type have margins, captions and turns of their own", { timeout: 120_000 }, async () => {
  const complaints: string[] = [];
  for (const slug of ["glyphs", "specimen", "montra", "matcha"]) {
    const { world } = await createStage();
    const { frame_id } = await call(world, "place_typography", { slug: `typography-${slug}` });
    const { issues } = await call(world, "check_design", { frame_id });
    complaints.push(...issues.map(({ issue }: { issue: string }) => `${slug}: ${issue}`));
  }
  expect(complaints).toEqual([]);
});

test("where a shot was taken out of a film, all later ones close up", async () => {
  const { world } = await createStage();
  const create = { name: "Shot", width: 1080, height: 1080, background: "#14110f" };
  const { frame_id } = await call(world, "compose_frame", { create, layers: [text({ duration: 150 })] });
  // One frame is used for four shots, at 0, 60, 120 and 180, so the film ends at 240. Taking out
  // the second leaves 60 to 120 empty.
  const shots = [60, 60, 60, 60].map((duration) => ({ frame_id, duration }));
  const { reel_id, shots: made } = await call(world, "make_reel", { name: "Film", shots });
  await call(world, "delete_layer", { layer_id: made[1].shot_id });
  const check = async (): Promise<Issue[]> =>
    (await call(world, "check_design", { frame_id: reel_id })).issues;
  const [pause, ...others] = await check();
  expect([pause!.issue, others]).toEqual(["nothing is seen from frame 60 to 120", []]);
  for (const [name, args] of callsIn(pause!.fix)) await call(world, name, args);
  // Closing the gap moves the later shots forward by 60 frames, and the film has to end at 180
  // rather than keep an empty tail.
  expect([world.components.Computed.end[reel_id], await check()]).toEqual([180, []]);
});

test("words that lie outside their shot are told, and brought back", async () => {
  const { world } = await createStage();
  const create = { name: "Shot", width: 1080, height: 1080, background: "#14110f" };
  // The second text starts at y 1300 in a frame that is 1080 high, so the shot never shows it. The
  // first one stays visible and must not be told.
  const layers = [text({}), text({ text: "Come by at ten", y: 1300 })];
  const { frame_id } = await call(world, "compose_frame", { create, layers });
  const shots = [{ frame_id, duration: 90 }];
  const { reel_id } = await call(world, "make_reel", { name: "Film", shots });
  const check = async (): Promise<Issue[]> =>
    (await call(world, "check_design", { frame_id: reel_id })).issues;
  const [lost, ...others] = await check();
  expect([lost!.issue, others]).toEqual([expect.stringMatching(/^"Come by at ten" .* nobody sees it$/), []]);
  for (const [name, args] of callsIn(lost!.fix)) await call(world, name, args);
  expect(await check()).toEqual([]);
});

test("shots that follow one another in a film don't lie on one another", async () => {
  const { world } = await createStage();
  const size = { width: 1080, height: 1920, background: "#14110f" };
  const shots = [];
  for (const name of ["One", "Two"]) {
    const words = text({ text: `Shot ${name}` });
    const { frame_id } = await call(world, "compose_frame", { create: { ...size, name }, layers: [words] });
    shots.push({ frame_id, duration: 60 });
  }
  const { reel_id } = await call(world, "make_reel", { name: "Film", shots });
  // Both shots have words in the same place. They are never on screen together, so this is no
  // overlap.
  expect((await call(world, "check_design", { frame_id: reel_id })).issues).toEqual([]);
  // The words stand still in both films. A still shot of 60 frames passes, while 140 frames are
  // long enough to be told.
  const { reel_id: slow } = await call(world, "make_reel", {
    name: "Slow",
    shots: [shots[0], { ...shots[1], duration: 140 }],
  });
  const { issues } = await call(world, "check_design", { frame_id: slow });
  expect(issues).toMatchObject([{ issue: expect.stringMatching(/^nothing moves in "Two" for \d/) }]);
  for (const [name, args] of callsIn(issues[0].fix)) await call(world, name, args);
  expect((await call(world, "check_design", { frame_id: slow })).issues).toEqual([]);
});
