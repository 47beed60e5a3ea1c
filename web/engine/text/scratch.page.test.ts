import {
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  GeometryKind,
  setComponent,
} from "@engine/world/core";
import { beforeEach, expect, test } from "vitest";
import { loadFontWithTimeout } from "./fonts";
import { layoutText } from "./layout/layout";
import { textLinesOf } from "./layout/token";

let world: EditorWorld;
beforeEach(async () => {
  world = createEditorWorld("stage", null as unknown as AudioContext, createInertStore());
});

test("x", async () => {
  const t0 = performance.now();
  await loadFontWithTimeout(world, "Inter", "400", false);
  console.log(
    "load",
    performance.now() - t0,
    [...document.fonts]
      .map((f) => f.family + f.weight + f.status)
      .join(";")
      .slice(0, 600),
  );
  const text = createEntity(world);
  setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
  setComponent(world, text, world.components.Chars, "Hello office\nWorld AVATAR");
  setComponent(world, text, world.components.TextStyle, { fontFamily: "Inter", fontSize: 40 });
  layoutText(world, text);
  const lines = textLinesOf(world, text)!;
  console.log(
    JSON.stringify(
      lines.map((l) => l.map((t) => [t.chars, t.x, t.y, t.width, t.height, t.metrics])),
      null,
      0,
    ),
  );
  const c = new OffscreenCanvas(1, 1).getContext("2d")!;
  c.font = "400 40px Inter";
  console.log(
    world.components.Computed.width[text],
    world.components.Computed.height[text],
    c.measureText("AVATAR").width,
    c.measureText("Hello ").width,
    c.measureText("office").width,
  );
  expect(1).toBe(1);
});
