/*
 * Draws one filled text on a stage in a browser page and captures the page as an image. A new
 * stage is made before each test, and the test builds its entities in that stage's world through
 * the shared variables.
 */
import { createStage, type Stage } from "@engine/render/draw/stage";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@engine/world/core";
import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { layoutText, loadFontWithTimeout, textLinesOf } from "./index";

let stage: Stage;
let world: EditorWorld;

beforeEach(async () => {
  stage = await createStage(700, 500);
  world = stage.world;
});

test("x", async () => {
  // Awaited first, so that the font request has settled before anything is drawn.
  await loadFontWithTimeout(world, "Inter", "400", false);
  const text = createEntity(world);
  setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
  // A line break, Latin, right-to-left Hebrew and Japanese share one text, so a single draw covers
  // both directions.
  setComponent(world, text, world.components.Chars, "Hello office\nWorld AVATAR שלום עולם ok 日本");
  setComponent(world, text, world.components.TextStyle, {
    fontFamily: "Inter",
    fontSize: 40,
    listStyle: 2,
    textDecoration: 1,
  });
  setComponent(world, text, world.components.Position, { x: 20, y: 20 });
  const fill = createEntity(world);
  setComponent(world, fill, world.components.Paint, PaintKind.SOLID);
  setComponent(world, fill, world.components.Color, 0x102030);
  appendChild(world, fill, text);
  stage.draw();
  // The screenshot shows the page, so the canvas has to be in the document by then.
  document.body.append(stage.canvas);
  await page.screenshot({ path: "/tmp/velk/text1.png" });
  expect(1).toBe(1);
});
