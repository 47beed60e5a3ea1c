import { createStage } from "@engine/render/offline/testing";
import { expect, test } from "vitest";
import { addPhoto, call } from "../assistant/tools/testing";

const GOOD = [
  { type: "shape", name: "Panel", x: 140, y: 900, width: 800, height: 500, color: "#f4efe4" },
  { type: "text", text: "Harbour lights", x: 140, y: 300, font_size: 110, color: "#f4efe4" },
  { type: "text", text: "Open all night", x: 140, y: 480, font_size: 60, color: "#f4efe4" },
];

async function check(layers: readonly object[], create: object = {}): Promise<string[]> {
  const { world } = await createStage();
  const frame = { name: "Poster | 9:16", width: 1080, height: 1920, background: "#14110f", ...create };
  const made = await call(world, "compose_frame", { create: frame, layers, check: true });
  expect(made.errors).toBeUndefined();
  for (const { layer_id } of made.check.issues)
    if (layer_id !== undefined)
      expect([made.frame_id, ...made.layers.map(({ id }: { id: number }) => id)]).toContain(layer_id);
  return made.check.issues.map(({ issue }: { issue: string }) => issue);
}

test("a good frame is clean, also while its words come in", async () => {
  expect(await check(GOOD)).toEqual([]);
  expect(await check(GOOD.map((layer) => ({ ...layer, in: { preset: "slide-right" } })))).toEqual([]);
});

const text = (args: object) => ({
  type: "text",
  text: "Come by",
  x: 140,
  y: 640,
  color: "#f4efe4",
  font_size: 60,
  ...args,
});
const shape = (args: object) => ({
  type: "shape",
  x: 140,
  y: 1500,
  width: 800,
  height: 100,
  color: "#f4efe4",
  ...args,
});

test.each<[string, object]>([
  ["runs off the frame", text({ x: 950 })],
  ["crowds the edge", text({ x: 20 })],
  ["too small to read", text({ font_size: 20 })],
  ["low contrast", text({ color: "#2a2522" })],
  ['is hidden under "Lid"', shape({ name: "Lid", x: 100, y: 280, width: 900, height: 300 })],
  ["overlap", text({ y: 500 })],
  ["almost line up on the left", text({ x: 149 })],
  ["shape drawn as a line", shape({ height: 2 })],
  ["nearly the same size", text({ text: "Open all night", font_size: 70 })],
  ["almost the same size", shape({ width: 790, height: 500, y: 1405 })],
  ["typefaces", text({ font_family: "Anton" })],
])("what a picky designer would say: %s", async (issue, layer) => {
  const second = text({ y: 760, font_family: "Caveat" });
  const layers = issue === "typefaces" ? [...GOOD, layer, second] : [...GOOD, layer];
  expect((await check(layers)).join("\n")).toContain(issue);
});

test("a frame is told by its name, and its template by the length of its loop", async () => {
  expect(await check(GOOD, { name: "Frame 2" })).toEqual(['frame has a default name "Frame 2"']);
  const { world } = await createStage();
  const images = [await addPhoto(world, "red"), await addPhoto(world, "lime")];
  const { frame_id } = await call(world, "place_template", { family: "carousel01", name: "Work", images });
  const { issues: none } = await call(world, "check_design", { frame_id });
  expect(none).toEqual([]);
  const { scenes } = await call(world, "get_project");
  const trim = { start: 0, end: Math.round(scenes[0].frames * 1.4) };
  await call(world, "edit_records", { ops: [{ op: "record", eid: frame_id, record: { Trim: trim } }] });
  const { issues } = await call(world, "check_design", { frame_id });
  expect(issues).toMatchObject([
    { fix: expect.stringContaining(`make the frame exactly ${scenes[0].frames} frames`) },
  ]);
});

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
  expect((await call(world, "check_design", { frame_id: reel_id })).issues).toEqual([]);
});
