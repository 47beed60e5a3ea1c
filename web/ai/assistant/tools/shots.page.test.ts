/*
 * Checks that films made of shots keep their timing, layout and colours in order while shots are
 * lengthened, split, added, recoloured or put in another format. The tests run tools by name
 * through `call`, feed ids from one answer into the next call, and then look at a later answer or
 * at the component values of the world. They share `world`, which is replaced before each test, so
 * ids and undo counts don't carry over from one to the next.
 */
import { createStage } from "@canvas/offline/testing";
import { type EditorWorld, setComponent } from "@document/world/core";
import { beforeEach, expect, test } from "vitest";
import { call } from "./testing";

let world: EditorWorld;
const SIZE = { width: 640, height: 360 };
beforeEach(async () => {
  world = (await createStage()).world;
});

/** A film of two shots of 60 frames, each with a text that lasts longer. */
async function makeFilm() {
  const frames: number[] = [];
  for (const text of ["One", "Two"]) {
    const { frame_id } = await call(world, "create_frame", { ...SIZE, duration: 150 });
    await call(world, "add_text", { parent_id: frame_id, text });
    frames.push(frame_id);
  }
  const { reel_id, shots } = await call(world, "make_reel", {
    shots: frames.map((frame_id) => ({ frame_id, duration: 60 })),
  });
  // The texts are looked up through `shot_id` in the finished reel, so later checks concern the
  // layers that play in the film, whatever became of the source frames.
  const texts = await Promise.all(
    shots.map(async ({ shot_id }: { shot_id: number }) => {
      const { children } = await call(world, "get_frame", { frame_id: shot_id });
      return children[0].eid as number;
    }),
  );
  return { reel: reel_id as number, texts: texts as number[] };
}

test("an exit in a shot ends with the shot, and a cut counts from its beginning", async () => {
  const { texts } = await makeFilm();
  const exit = { kind: "out", preset: "fade", duration: 0.5 };
  const { note } = await call(world, "add_animation", { layer_id: texts[0], ...exit });
  expect(note).toContain("trimmed 1 layer");
  // The text comes from a frame of 150 frames, so an end of 60 shows that it was cut to the length
  // of the first shot.
  expect(world.components.Computed.end[texts[0]!]).toBe(60);
  // The second shot begins at 60 and `at` counts from there, while Computed counts from the
  // beginning of the reel: 60 + 20 gives the end of 80 below.
  const { at, made } = await call(world, "split_layers", { layer_ids: [texts[1]], at: 20 });
  expect([at, made.length]).toEqual([20, 1]);
  expect(world.components.Computed.end[texts[1]!]).toBe(80);
});

test("a longer shot moves all that comes after it along, and the film ends later", async () => {
  const { reel, texts } = await makeFilm();
  const { end, start } = world.components.Computed;
  const { children } = await call(world, "get_frame", { frame_id: reel });
  const [first, second] = children.map(({ eid }: { eid: number }) => eid);
  const add = async (args: object) =>
    (await call(world, "add_shape", { parent_id: reel, width: 50, height: 50, ...args })).layer_id;
  // These four layers stand differently to the cut at 60: `logo` runs to the end of the film at
  // 120, `title` lies across the cut from 55 to 95, `early` is over before it, and `caption` ends
  // exactly on it.
  const logo = await add({ start: 0, duration: 120 });
  const title = await add({ start: 55, duration: 40 });
  const early = await add({ start: 0, duration: 30 });
  const caption = await add({ start: 20, duration: 40 });
  await call(world, "add_animation", { layer_id: texts[0], kind: "out", preset: "fade", duration: 0.5 });
  // Reads the current values at every call; the order of the ids here is the order of the rows
  // expected below.
  const spans = () =>
    [first, second, logo, title, early, caption, texts[0]!, reel].map((eid) => [start[eid], end[eid]]);
  const before = spans();
  const { undoCount } = world.history;
  const { moved, note } = await call(world, "update_layer", { layer_id: first, duration: 100 });
  expect(note).toBe(`${reel} lasts 160 frames now`);
  // toMatchObject holds a list to its length as well, so layers that merely last longer, such as
  // `logo` and `caption`, must not be told as moved.
  expect(moved).toMatchObject([
    { layer_id: second, start: 100 },
    { layer_id: title, start: 95 },
  ]);
  // The first shot grows by 40 frames. The second shot and `title` start 40 later at their old
  // lengths; `logo`, `caption`, the text and the reel end 40 later; `early` stays.
  expect(spans()).toEqual([
    [0, 100],
    [100, 160],
    [0, 160],
    [95, 135],
    [0, 30],
    [20, 100],
    [0, 100],
    [0, 160],
  ]);
  // A single undo has to take back the shot and all that shifted with it.
  expect(world.history.undoCount).toBe(undoCount + 1);
  await call(world, "update_layer", { layer_id: first, duration: 60 });
  expect(spans()).toEqual(before);
  // The second shot starts at 60 again, so 90 frames bring its end to 150, and `logo` and the reel
  // follow.
  await call(world, "update_layer", { layer_id: second, duration: 90 });
  expect([end[second], end[logo], end[reel]]).toEqual([150, 150, 150]);
});

test("a film ends with the sequence of its shots, whatever the length of one becomes", async () => {
  const { reel } = await makeFilm();
  const { end, start } = world.components.Computed;
  const { children } = await call(world, "get_frame", { frame_id: reel });
  const [first, last] = children.map(({ eid }: { eid: number }) => eid);
  await call(world, "group_layers", { layer_ids: [first, last], sequence: true });
  const told: number[][] = [];
  // The steps build on each other: the last shot first runs from 90 to 150, then its own 100
  // frames take it to 190, and the shorter first shot pulls it back to 60 to 160.
  for (const [layer_id, duration] of [
    [first, 90],
    [last, 100],
    [first, 60],
  ]) {
    await call(world, "update_layer", { layer_id, duration });
    told.push([start[last]!, end[last]!, end[reel]!]);
  }
  expect(told).toEqual([
    [90, 150, 150],
    [90, 190, 190],
    [60, 160, 160],
  ]);
});

test("a phone is a shot as others are, and its screen is named when it keeps the old colours", async () => {
  const size = { width: 1080, height: 1920 };
  const { frame_id: screen } = await call(world, "create_frame", { ...size, background: "#101820" });
  // The phone gets its picture as a reference to the screen frame, so recolouring the reel leaves
  // the colours of that frame as they are, and the note has to say so.
  const images = [(await call(world, "get_frame", { frame_id: screen })).connection.image_ref];
  const phone = { family: "mockup01", images, params: { device: "universal" }, ...size };
  const { frame_id } = await call(world, "place_template", phone);
  const { frame_id: card } = await call(world, "create_frame", size);
  const { reel_id, shots } = await call(world, "make_reel", {
    shots: [frame_id, card].map((shot) => ({ frame_id: shot, duration: 60 })),
  });
  const [first, last] = shots.map(({ shot_id }: { shot_id: number }) => shot_id);
  const { moved } = await call(world, "update_layer", { layer_id: first, duration: 90 });
  expect(moved).toMatchObject([{ layer_id: last, start: 90 }]);
  const recolor = (to: string) =>
    call(world, "recolor", { frame_id: reel_id, map: { "#101820": to } }) as Promise<{ note?: string }>;
  expect((await recolor("#402010")).note).toContain(`${screen}, seen live in it, still has the old colours`);
  await call(world, "recolor", { frame_id: screen, map: { "#101820": "#402010" } });
  // The same call has nothing left to tell once the screen itself has lost #101820.
  expect((await recolor("#402010")).note).toBeUndefined();
});

test("more shots come behind all that a film has, and leave it no shorter", async () => {
  const { frame_id } = await call(world, "create_frame", SIZE);
  await call(world, "add_shape", { parent_id: frame_id, ...SIZE, duration: 300 });
  const card = await call(world, "create_frame", { ...SIZE, duration: 60 });
  const shots = [{ frame_id: card.frame_id, duration: 60 }];
  const told = await call(world, "make_reel", { into_id: frame_id, shots });
  // The shape fills the frame up to 300, so the card of 60 frames plays from 300 to 360 instead of
  // lying over it.
  expect(told).toMatchObject({ length_frames: 360, shots: [{ start: 300, end: 360 }] });
});

test("a clip at another speed is told as it is seen", async () => {
  const { frame_id } = await call(world, "create_frame", { ...SIZE, duration: 300 });
  const { layer_id } = await call(world, "add_shape", { parent_id: frame_id, width: 50, height: 50 });
  const { Delay, PlaybackRate, Trim } = world.components;
  // At half speed the 10 frames trimmed from the start count as 20 and the 60 kept ones last 120,
  // so the clip is seen from 20 + 20 = 40 to 40 + 120 = 160.
  world.history.transaction("Slow", () => {
    setComponent(world, layer_id, Delay, 20);
    setComponent(world, layer_id, Trim, { start: 10, end: 70 });
    setComponent(world, layer_id, PlaybackRate, 0.5);
  });
  const { children } = await call(world, "get_frame", { frame_id });
  expect(children).toMatchObject([{ speed: 0.5, seen: [40, 160] }]);
});

test("a film in another format shows all that its shots did, and in the old one is as it was", async () => {
  const create = { name: "Shot", width: 1080, height: 1920 };
  const line = { type: "text", font_size: 120, x: 80 };
  const layers = [
    { ...line, text: "Bread", y: 200 },
    { ...line, text: "at night", y: 1600 },
  ];
  const { frame_id } = await call(world, "compose_frame", { create, layers });
  const { reel_id, shots } = await call(world, "make_reel", { shots: [{ frame_id, duration: 60 }] });
  const boxes = async () =>
    (await call(world, "get_frame", { frame_id: shots[0].shot_id })).children.map(
      ({ x, y, width, height }: Record<string, number>) => ({ x, y, width, height }),
    );
  // The boxes are measured because the layers above give no width or height for the texts.
  const before = await boxes();
  await call(world, "update_layer", { layer_id: reel_id, width: 1080, height: 1080 });
  const [first, last] = await boxes();
  // The second line began at 1600, below the edge of a frame 1080 high, so it has to move up and
  // still stay clear of the first.
  expect([first.y < 200, last.y + last.height < 1080, last.y > first.y + first.height]).toEqual([
    true,
    true,
    true,
  ]);
  // Equality with the first measurement means that the way through the lower format leaves no
  // rounding behind.
  await call(world, "update_layer", { layer_id: reel_id, height: 1920 });
  expect(await boxes()).toEqual(before);
});

test("another format keeps the layout, and a line on one side its weight", async () => {
  const { frame_id } = await call(world, "create_frame", { width: 1080, height: 1920 });
  const ground = { parent_id: frame_id, x: 0, y: 0, width: 1080, height: 1920 };
  const { layer_id } = await call(world, "add_shape", ground);
  // The centre of this square is (540, 960), the middle of the frame; at 1920 by 1080 it is (960,
  // 540), which puts a square of 200 at (860, 440).
  const middle = { parent_id: frame_id, x: 440, y: 860, width: 200, height: 200 };
  const { layer_id: badge } = await call(world, "add_shape", middle);
  await call(world, "set_stroke", { layer_id: badge, sides: [3, 0, 0, 0] });
  // One width for a stroke drawn on a single side must replace the 3 and leave the three zeros, or
  // the line would become a full border.
  await call(world, "set_stroke", { layer_id: badge, width: 12 });
  expect(world.components.StrokeStyle.sides[badge]).toEqual([12, 0, 0, 0]);
  await call(world, "update_layer", { layer_id: frame_id, width: 1920, height: 1080 });
  const { children } = await call(world, "get_frame", { frame_id });
  expect(children).toMatchObject([
    { eid: layer_id, x: 0, y: 0, width: 1920, height: 1080 },
    { eid: badge, x: 860, y: 440 },
  ]);
  await expect(
    call(world, "edit_records", { ops: [{ op: "record", eid: badge, record: { Geometry: 99 } }] }),
  ).rejects.toThrow("Geometry can't be 99");
});
