/*
 * Checks the button on a frame's label with real presses on a canvas, and the reading and wording
 * of resize requests as plain functions. The canvas test has to draw a frame after each change of
 * what is offered, because the button is looked up among the hit regions.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { setComponent } from "@document/world/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { offerFrameMenus, openMenu } from "./frame-button";
import { parseResizeFormats, resizeReplyText } from "./resize-formats";

let stage: CanvasTest;
beforeEach(async () => {
  stage = await createCanvasTest();
});
afterEach(() => stage.dispose());

test("a frame's label has the button while something answers it, and a second click closes the menu", () => {
  const { world, frame } = stage;
  const scene = addBox(world, [100, 100, 400, 300], { scene: true });
  setComponent(world, scene, world.components.Name, "Opening", false);
  // The id has the form that the button's handler takes apart to find the frame.
  const button = () => world.hitRegions.find(({ target }) => target.id === `ai:${scene}`)?.target;
  frame();
  expect(button()).toBeUndefined();
  const withdraw = offerFrameMenus();
  frame();
  const target = button();
  if (target?.kind !== "hud") throw new Error("There is no button");
  // The first and third corners lie opposite each other, so their mean is the middle.
  const [from, , to] = target.quad;
  const middle: [number, number] = [(from.x + to.x) / 2, (from.y + to.y) / 2];
  stage.click(...middle);
  expect(openMenu()).toMatchObject({ frame: scene, box: { width: 20 } });
  stage.click(...middle);
  expect(openMenu()).toBeNull();
  // The press that closed it would open it again, also when it lasts.
  const clock = vi.spyOn(performance, "now");
  // The clock still runs truly here. It jumps by 900 ms only on release, beyond the 400 ms limit,
  // which proves that the press decides and not the click.
  const pressed = performance.now();
  document.addEventListener("pointerup", () => clock.mockReturnValue(pressed + 900), {
    capture: true,
    once: true,
  });
  stage.click(...middle);
  clock.mockRestore();
  expect(openMenu()).toBeNull();
  // The count of offers belongs to the module and would outlive this test's canvas.
  withdraw();
});

// A size named twice gives one copy. Null means that the text asks for more than formats, or for
// none.
test.each([
  ["story and square please", ["1080×1920", "1080×1080"]],
  ["9:16", ["1080×1920"]],
  ["1080x1920 story", ["1080×1920"]],
  ["Post, Landscape", ["1080×1350", "1920×1080"]],
  ["make a story version with a blue title", null],
  ["please", null],
])("%s asks for %j", (text, sizes) => {
  expect(parseResizeFormats(text)?.map(({ width, height }) => `${width}×${height}`) ?? null).toEqual(sizes);
});

test("says what was made", () => {
  const story = { eid: 1, name: "A | B | Story", width: 1080, height: 1920 };
  expect(resizeReplyText([story])).toMatch(/^Made a story copy \(1080×1920\) beside your original/);
  expect(resizeReplyText([story, story])).toContain(
    "2 copies beside your original — story (1080×1920), story",
  );
});
