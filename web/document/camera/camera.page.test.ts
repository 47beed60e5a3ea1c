/*
 * Drives the camera by direct calls and by dispatched wheel, pointer and key events, then compares
 * its scale and offset with values worked out by hand. `canvasTest` is built anew before each test
 * and disposed after it, so the expected numbers start from scale 1 and offset 0. `view` reads the
 * camera from the world and so sees the result whichever path moved it. Where a gesture could have
 * dragged a layer instead, the test also checks the layer's position and the undo count. The last
 * test calls the coordinate functions with plain numbers.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { attachComponent, EditorTool } from "@document/world/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cardToScreenQuad, screenToViewCanvasPoint } from ".";

let canvasTest: CanvasTest;
beforeEach(async () => {
  canvasTest = await createCanvasTest();
});
afterEach(() => canvasTest.dispose());

const view = () => {
  const { a, d, e, f } = canvasTest.world.camera;
  // Four decimals hide floating-point noise, and adding 0 turns -0 into 0, which `toEqual` would
  // tell apart.
  return [a, d, e, f].map((value) => Math.round(value * 1e4) / 1e4 + 0);
};
const wheel = (init: WheelEventInit) => {
  const { canvas } = canvasTest;
  const { left, top } = canvas.getBoundingClientRect();
  // The pointer sits on the canvas's top-left corner unless `init` says otherwise, so a zoom is
  // anchored at (0, 0) and leaves the offset at 0. Without `cancelable`, `defaultPrevented` could
  // not become true.
  const event = new WheelEvent("wheel", { cancelable: true, clientX: left, clientY: top, ...init });
  canvas.dispatchEvent(event);
  return event;
};

test("zooming holds the point under the pointer and stops at 1 % and 1000 %", () => {
  const { camera } = canvasTest;
  camera.zoom(100, 50, 2);
  // The point (100, 50) has to stay put at scale 2, so the offset is 100 - 100 * 2 = -100 and 50 -
  // 50 * 2 = -50.
  expect(view()).toEqual([2, 2, -100, -50]);
  camera.zoom(0, 0, 100);
  expect(view()[0]).toBe(10);
  camera.zoom(0, 0, 1e-6);
  expect(view()[0]).toBe(0.01);
  camera.resetZoom();
  expect(view()[0]).toBe(1);
});

// Scrolling down or right lowers the offset, hence the negative results. The pinch of 200 is cut
// to 50, which gives exp(-0.5) = 0.6065.
test.each<[string, WheelEventInit, number[]]>([
  ["a wheel scrolls", { deltaX: 5, deltaY: 20 }, [1, 1, -5, -20]],
  ["lines count 16 pixels", { deltaY: 3, deltaMode: 1 }, [1, 1, 0, -48]],
  ["Shift turns an upright wheel sideways", { deltaY: 20, shiftKey: true }, [1, 1, -20, 0]],
  ["a pinch zooms by no more than one step", { deltaY: 200, ctrlKey: true }, [0.6065, 0.6065, 0, 0]],
])("%s", (_name, init, expected) => {
  expect(wheel(init).defaultPrevented).toBe(true);
  expect(view()).toEqual(expected);
});

test("the view follows the hand, the held space bar and the middle button", () => {
  const { world, drag, pointer, frame, key } = canvasTest;
  const box = addBox(world, [100, 100, 100, 100]);
  frame();
  drag([150, 150], [170, 140], { button: 1, buttons: 4 });
  expect(view()).toEqual([1, 1, 20, -10]);
  key("keydown", " ");
  pointer("pointerdown", 150, 150);
  pointer("pointermove", 140, 150);
  // The spy is set only now, so the call it reports comes from letting go of the key and not from
  // the earlier middle-button drag.
  const saving = vi.spyOn(world.store.worldState, "schedule");
  key("keyup", " ");
  expect(saving).toHaveBeenCalled();
  // Letting go of the key ends the pan, though the button is still down.
  pointer("pointermove", 0, 0);
  pointer("pointerup", 0, 0);
  frame();
  // The space-bar drag added -10 to the 20 left by the middle button. The move to (0, 0) would
  // have shifted the view much further had the pan gone on.
  expect(view()).toEqual([1, 1, 10, -10]);
  world.selection.tool = EditorTool.HAND;
  drag([150, 150], [140, 160]);
  expect(view()).toEqual([1, 1, 0, 0]);
  expect([world.components.Position.x[box], world.history.undoCount]).toEqual([100, 0]);
});

test("letting go of the middle button pastes nothing; a paste by keyboard works again at once", async () => {
  const { drag } = canvasTest;
  const isTaken = () => {
    const paste = new ClipboardEvent("paste", { bubbles: true, cancelable: true });
    document.body.dispatchEvent(paste);
    // An event nobody cancelled would go on to paste, so true means that pasting works.
    return !paste.defaultPrevented;
  };
  // Waits until pastes get through, so that the refusal checked below can be put down to the drag.
  await vi.waitFor(() => expect(isTaken()).toBe(true));
  drag([150, 150], [170, 140], { button: 1, buttons: 4 });
  expect(isTaken()).toBe(false);
  await vi.waitFor(() => expect(isTaken()).toBe(true));
});

test("a second finger takes the view, and the layer under the first one stays", () => {
  const { world, pointer, frame } = canvasTest;
  const box = addBox(world, [100, 100, 100, 100]);
  frame();
  const [first, second] = [1, 2].map((pointerId) => ({ pointerId, pointerType: "touch" }));
  pointer("pointerdown", 150, 150, first);
  frame();
  pointer("pointerdown", 250, 150, second);
  pointer("pointermove", 100, 150, first);
  pointer("pointermove", 300, 150, second);
  frame();
  // The fingers go from 100 to 200 pixels apart around the same middle (200, 150), so the scale is
  // 2 and the offset 200 - 400 = -200 and 150 - 300 = -150.
  expect(view()).toEqual([2, 2, -200, -150]);
  // The finger that stays goes on moving the view.
  pointer("pointerup", 300, 150, second);
  pointer("pointermove", 110, 150, first);
  pointer("pointerup", 110, 150, first);
  frame();
  expect(view()).toEqual([2, 2, -190, -150]);
  expect([world.components.Position.x[box], world.history.undoCount]).toEqual([100, 0]);
  // The first finger had already pressed on the layer, so this makes sure that no open transaction
  // or pressed pointer is left behind.
  expect([world.history.isTransacting, world.pointer.state]).toEqual([false, "lifted"]);
});

test("a finger that was lifted when its element had gone leaves the next one free", () => {
  const { camera, pointer } = canvasTest;
  const overlay = document.createElement("div");
  camera.followFingers(overlay);
  // Both are primary. A touch is primary only when no other touch is active, so the second press
  // implies that the first finger is gone.
  const [lost, next] = [1, 2].map((pointerId) => ({ pointerId, pointerType: "touch", isPrimary: true }));
  overlay.dispatchEvent(new PointerEvent("pointerdown", lost));
  pointer("pointerdown", 150, 150, next);
  pointer("pointermove", 170, 150, next);
  pointer("pointerup", 170, 150, next);
  // Were the lost finger still counted, the move by 20 pixels would be half of a two-finger
  // gesture and change the view.
  expect(view()).toEqual([1, 1, 0, 0]);
});

test("framing shows small things at 100 % and large ones with a margin, a little above the middle", () => {
  const { world, camera, frame } = canvasTest;
  const small = addBox(world, [1000, 1000, 50, 50]);
  addBox(world, [0, 0, 3200, 100]);
  frame();
  attachComponent(world, small, world.components.Selected, false);
  camera.fitToSelection();
  // The area is 800 by 600. The box's middle, 1025, lands at x = 400 and at y = 48 + (600 - 180) /
  // 2 = 258.
  expect(view()).toEqual([1, 1, 400 - 1025, 258 - 1025]);
  camera.centerRect({ x: 0, y: 0, width: 3200, height: 100 });
  expect(view()).toEqual([0.2, 0.2, 80, 248]);
  // Whatever the margins, there is room above for its name.
  camera.centerRect({ x: 0, y: 0, width: 100, height: 2000 }, { above: 40, below: 10, beside: 10 });
  // The height decides: (600 - 50) / 2000 = 0.275. The top edge then lies exactly at the margin of
  // 40.
  expect(view()).toEqual([0.275, 0.275, 386.25, 40]);
  camera.centerRect({ x: 0, y: 0, width: 3200, height: 100 });
  // An empty list has no bounds, so the view stays as it was.
  camera.focusEntities([]);
  expect(view()[0]).toBe(0.2);
});

test("points and cards of a template's canvas are found through its fit, or not at all", () => {
  const fit = { originX: 10, originY: 20, width: 100, height: 50, canvasW: 200, canvasH: 100 };
  const matrix = { a: 2, b: 0, c: 0, d: 2, e: 5, f: 5 };
  // Undoing the matrix gives (60, 45), taking off the origin (50, 25), and dividing by the fit's
  // scale of 0.5 gives (100, 50).
  expect(screenToViewCanvasPoint(125, 95, fit, matrix)).toEqual({ x: 100, y: 50 });
  expect(screenToViewCanvasPoint(1, 1, fit, { ...matrix, a: 0 })).toBeNull();
  expect(screenToViewCanvasPoint(1, 1, { ...fit, canvasW: 0 }, matrix)).toBeNull();
  const card = { cx: 100, cy: 50, width: 40, height: 20, slot: 0 };
  // The centre lands at (125, 95). After the quarter turn the card's width of 40 runs down the
  // screen and its height of 20 to the left, so its own top-left corner comes first at the upper
  // right.
  const corners = cardToScreenQuad({ ...card, rotation: Math.PI / 2 }, fit, matrix);
  expect(corners?.map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual([
    [135, 75],
    [135, 115],
    [115, 115],
    [115, 75],
  ]);
  expect(cardToScreenQuad({ ...card, width: 0 }, fit, matrix)).toBeNull();
});
