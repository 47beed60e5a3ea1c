import { expect, test } from "vitest";
import { V1_MODE_BASES } from "./mode-key";
import { readV1TemplateRow } from "./row";

const ID = "5a0b62c4-6c1e-4d0f-9a37-0f1d2b3c4d5e";
const read = (settings: unknown, name: unknown = "Intro") => readV1TemplateRow({ id: ID, name, settings });

test("a row becomes a template with its name, frame and rate", () => {
  const plan = read({ mode: "stack01", canvasRatio: "16:9", fps: 12, params: { count: 8 } }, " Intro ");
  expect(plan).toMatchObject({
    name: "Intro",
    frame: { width: 1920, height: 1080 },
    fps: 24,
    template: { kind: "stack", family: "stack01" },
    cards: null,
    importable: true,
    warnings: [{ source: "frame", warning: { kind: "fps-remapped", from: 12, to: 24 } }],
  });
});

test("four of the modes of the first generation have no template today", () => {
  const deferred = [...V1_MODE_BASES.keys()].filter((mode) => !read({ mode }).importable);
  expect(V1_MODE_BASES.size).toBe(44);
  expect(deferred.sort()).toEqual(["dynamic01", "mosaic01", "wipBento03", "wipGrid07"]);
});
