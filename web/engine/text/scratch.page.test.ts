/*
 * Times how long a stage takes to draw ten texts of 500 words each while the camera stands still,
 * pans and zooms, then pans again after `setOutlineText(false)`. The timings only go to the
 * console, one line per phase.
 */
import { createStage } from "@engine/render/draw/stage";
import { appendChild, createEntity, GeometryKind, PaintKind, setComponent } from "@engine/world/core";
import { expect, test } from "vitest";

import { loadFontWithTimeout, setOutlineText } from "./index";

const words =
  "the quick brown fox jumps over a lazy dog while seven wizards quietly examine bright jade symbols under pale morning light near harbour walls".split(
    " ",
  );
test("x", async () => {
  const stage = await createStage(1280, 800);
  const world = stage.world;
  await loadFontWithTimeout(world, "Lora", "400", false);
  const c = world.components;
  let seed = 1;
  for (let p = 0; p < 10; p++) {
    const text = createEntity(world);
    setComponent(world, text, c.Geometry, GeometryKind.TEXT);
    // The words come from a seeded sequence that runs on from text to text, so each run draws the
    // same content. From seed 1 the first step gives 48271, and 48271 % 24 = 7 picks "lazy".
    setComponent(
      world,
      text,
      c.Chars,
      Array.from({ length: 500 }, () => words[(seed = (seed * 48271) % 2147483647) % words.length]).join(" "),
    );
    setComponent(world, text, c.TextStyle, { fontFamily: "Lora", fontSize: 16, leading: 1.2 });
    setComponent(world, text, c.Position, { x: 20 + (p % 5) * 640, y: 20 + Math.floor(p / 5) * 900 });
    setComponent(world, text, c.Size, { width: 600, height: 850 });
    const fill = createEntity(world);
    setComponent(world, fill, c.Paint, PaintKind.SOLID);
    setComponent(world, fill, c.Color, 0x102030);
    appendChild(world, fill, text);
  }
  document.body.append(stage.canvas);
  world.camera = { a: 0.39, b: 0, c: 0, d: 0.39, e: 0, f: 0 };
  // Returns two times in milliseconds, as "draw/draw plus pixel read", both counted from the same
  // start.
  const frame = () => {
    const t = performance.now();
    stage.draw();
    const js = performance.now() - t;
    stage.pixel(0, 0);
    return [js, performance.now() - t].map((v) => v.toFixed(1)).join("/");
  };
  const out: string[] = [];
  for (let i = 0; i < 6; i++) out.push(frame());
  console.log("outlines still", out.join(" "));
  out.length = 0;
  for (let i = 0; i < 12; i++) {
    world.camera = { ...world.camera, e: -i * 7 };
    out.push(frame());
  }
  console.log("pan", out.join(" "));
  out.length = 0;
  for (let i = 0; i < 12; i++) {
    const s = 0.39 * 1.05 ** i;
    world.camera = { ...world.camera, a: s, d: s };
    out.push(frame());
  }
  console.log("zoom", out.join(" "));
  out.length = 0;

  setOutlineText(false);
  // The spread keeps the scale at which the zoom ended, 0.39 * 1.05 ** 11, about 0.67; only `e`
  // starts over.
  for (let i = 0; i < 12; i++) {
    world.camera = { ...world.camera, e: -i * 7 };
    out.push(frame());
  }
  console.log("pan fillText", out.join(" "));
  expect(1).toBe(1);
});
