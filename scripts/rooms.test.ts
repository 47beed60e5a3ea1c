import { expect, test } from "vitest";
import { findCircles, findWrongImports } from "./rooms.mjs";

test.each([
  ["static", 'import { Panel } from "@editor/timeline";'],
  ["relative", 'import { Panel } from "../../editor/timeline";'],
  ["lazy", 'const panel = () => import("@editor/timeline");'],
  ["passed on", 'export { Panel } from "@editor/timeline";'],
])("a %s import from the engine into the editor is named with both files", (_kind, text) => {
  expect(findWrongImports("web/engine/world/core.ts", text)).toEqual([
    "web/engine/world/core.ts imports web/editor/timeline, but web/engine may not use web/editor.",
  ]);
});

test("imports downwards, within a room and of packages are fine", () => {
  const text = 'import "@engine/render"; import "./panel"; import { createSignal } from "solid-js";';
  expect(findWrongImports("web/editor/inspector/root.tsx", text)).toEqual([]);
});

test("a circle between folders is named with every file in it; types and lazy imports close none", () => {
  const circle = {
    "web/engine/a/one.ts": 'import { two } from "./two";',
    "web/engine/a/two.ts": 'export * from "../b";',
    "web/engine/b/index.ts": 'import { one } from "@engine/a/one";',
  };
  expect(findCircles(circle)).toEqual([
    "web/engine/a/two.ts loads web/engine/b/index.ts loads web/engine/a/one.ts loads web/engine/a/two.ts: " +
      "files of different folders load each other in a circle.",
  ]);
  for (const harmless of [
    'import type { One } from "@engine/a/one";',
    'const one = () => import("@engine/a/one");',
  ]) {
    expect(findCircles({ ...circle, "web/engine/b/index.ts": harmless })).toEqual([]);
  }
});
