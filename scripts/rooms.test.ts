import { expect, test } from "vitest";
import { findWrongImports } from "./rooms.mjs";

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
