/*
 * Runs the guides on a real canvas page: a black frame of 800 by 600 gets guides, and the tests
 * then drag a layer or read pixels back. Each test has a page of its own, but whether guides are
 * shown is a setting kept outside it, so a test that switches it has to switch it back.
 */
import { type LayoutGuideEntry, selectOnly, setComponent } from "@document/world/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import {
  createLayoutGuide,
  type GuideType,
  LAYOUT_GUIDE_PRESETS,
  type LayoutGuide,
  toggleLayoutGuidesVisible,
} from ".";

let page: CanvasTest;
let scene: number;
beforeEach(async () => {
  page = await createCanvasTest();
  scene = addBox(page.world, [0, 0, 800, 600], { scene: true, fill: 0x000000 });
});
afterEach(() => page.dispose());

function setGuides(...guides: Partial<LayoutGuide>[]): void {
  const entries = guides as LayoutGuideEntry[];
  setComponent(page.world, scene, page.world.components.LayoutGuides, { entries }, false);
  page.frame();
}
const guide = (type: GuideType, changes: Partial<LayoutGuide> = {}): LayoutGuide => ({
  ...createLayoutGuide(type),
  color: 0x00ff00,
  opacity: 1,
  ...changes,
});

// The drag moves the layer by 113, from 90 to 203, so 203 means that nothing caught it. A guide
// with opacity 0 still catches the layer, while a hidden one or a grid too fine to be drawn
// doesn't.
test.each<[string, Partial<LayoutGuide>, number]>([
  ["a division", guide("divisions", { cols: 4 }), 200],
  ["a hidden one", guide("divisions", { cols: 4, visible: false }), 203],
  ["a clear one", guide("divisions", { cols: 4, opacity: 0 }), 200],
  ["margins", guide("margins", { left: 201 }), 201],
  ["a grid", guide("grid", { size: 50 }), 200],
  ["a grid too fine to see", guide("grid", { size: 4 }), 203],
])("layers line up with %s", (_, entry, x) => {
  const { world } = page;
  const { Position } = world.components;
  const layer = addBox(world, [90, 40, 33, 33], { parent: scene });
  setGuides(entry);
  selectOnly(world, layer);
  page.frame();
  page.drag([100, 50], [213, 53]);
  expect(Position.x[layer]).toBe(x);
});

test("guides are drawn inside their frame, and only while they are switched on", () => {
  const green = (x: number, y: number) => {
    const [red, value] = page.world.ctx!.getImageData(x, y, 1, 1).data;
    return value! > 200 && red! < 50;
  };
  const row = () => Array.from({ length: 800 }, (_, x) => x).filter((x) => green(x, 20));
  // One row means no level lines, so pixel row 20 crosses only the upright ones at 200, 400 and
  // 600.
  setGuides(guide("divisions", { cols: 4, rows: 1 }));
  const lines = row();
  expect(lines.length).toBeGreaterThan(2);
  expect(lines.every((x) => [200, 400, 600].some((line) => Math.abs(line - x) <= 1))).toBe(true);
  toggleLayoutGuidesVisible();
  page.frame();
  expect(row()).toEqual([]);
  // Switched on again for the tests that follow.
  toggleLayoutGuidesVisible();
});

test("every platform preset shades the frame and leaves its middle alone", () => {
  const { world } = page;
  const brightness = (x: number, y: number) => world.ctx!.getImageData(x, y, 1, 1).data[0];
  // On white, an untouched pixel reads 255, and one under black at 0.45 reads about 140, well
  // below the limit of 200.
  setComponent(world, world.components.Cache.fills[scene][0], world.components.Color, 0xffffff);
  for (const preset of LAYOUT_GUIDE_PRESETS) {
    setGuides({ id: "a", visible: true, ...preset.build(800, 600) });
    expect([preset.id, brightness(400, 300)]).toEqual([preset.id, 255]);
    expect(brightness(3, 300)).toBeLessThan(200);
  }
});
