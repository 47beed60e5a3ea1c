/*
 * Checks file naming and folder ordering against literal tables, and that the icon named by each
 * generation model exists in the icon set. The job is cast from the few fields naming reads, so
 * nothing is fetched or stored.
 */
import { GENERATION_MODELS } from "@contracts/generation";
import { isIconName } from "@ui/icons";
import { expect, it } from "vitest";
import type { GenerationJob } from "./jobs/record";
import { folderOptions, outputFileName } from "./library";

const name = (prompt: string, type: string, { url = "https://a.example/1", count = 1, index = 0 } = {}) =>
  outputFileName(
    { prompt, model: "flux-2-turbo", count, outputs: [] } as unknown as GenerationJob,
    { url, index },
    type,
  );

it("names files after what was asked for", () => {
  expect([
    name("one two / three", "image/png", { count: 2, index: 1 }),
    name("  ", "image/jpeg; charset=x"),
    name("\\/:*?", "video/mp4"),
    name(`${"x".repeat(59)} y`, "image/webp"),
    name("a", "", { url: "https://a.example/b/CLIP.MOV?x" }),
    name("a", ""),
  ]).toEqual([
    "one two three 2.png",
    "FLUX.2 [DEV] Turbo.jpg",
    "Velk creation.mp4",
    `${"x".repeat(59)}.webp`,
    "a.mov",
    "a.bin",
  ]);
});

it("lists folders below those they lie in, also where that leads in a circle", () => {
  const folder = (id: string, parentId: string | null) => ({ id, parentId, name: id });
  // A merely hangs off the circle of B and C, so it stays below B, while B and C both move to the
  // top. The first D wins over the second, and its unknown parent puts it at the top too.
  const folders = [
    folder("A", "B"),
    folder("B", "C"),
    folder("C", "B"),
    folder("D", "gone"),
    folder("D", "A"),
  ];
  expect(folderOptions(folders).map(({ label, depth }) => [label, depth])).toEqual([
    ["Unorganized", 0],
    ["B", 1],
    ["B / A", 2],
    ["C", 1],
    ["D", 1],
  ]);
});

it("has a drawing for each model's icon", () => {
  const unknown = GENERATION_MODELS.filter(({ icon }) => !isIconName(icon));
  expect(unknown.map(({ id, icon }) => `${id}: ${icon}`)).toEqual([]);
});
