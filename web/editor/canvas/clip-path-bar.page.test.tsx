/*
 * Takes the bar through two rounds of picking in a test world: the first ends with Confirm and
 * leaves the shape a mask, the second ends with Cancel. The bar has to be gone before, between and
 * after the rounds.
 */
import "@ui/theme/theme.css";
import { startClipPathPicking } from "@canvas/mask";
import { addBox } from "@canvas/testing";
import { attachComponent, hasComponent, notifySelectionChanged, selectOnly } from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { show } from "@ui/kit/testing";
import { afterEach, expect, test } from "vitest";
import { ClipPathBar } from "./clip-path-bar";

/**
 * Kept outside the test so that the bar is also removed when an expectation fails.
 */
let shown: ReturnType<typeof show> | undefined;
afterEach(() => shown?.dispose());

test("the bar counts the shapes that can clip and applies them", () => {
  const world = createTestWorld();
  const { IsMask, Selected } = world.components;
  const [target, shape, scene] = [
    addBox(world, [0, 0, 50, 50]),
    addBox(world, [0, 0, 50, 50]),
    addBox(world, [0, 0, 50, 50], { scene: true }),
  ];
  shown = show(() => <ClipPathBar world={world} />);
  const bar = () => document.querySelector('[role="toolbar"]');
  const button = (text: string) =>
    [...bar()!.querySelectorAll("button")].find((one) => one.textContent === text)!;
  expect(bar()).toBeNull();

  startClipPathPicking(world, target);
  // A selected scene is no shape that can clip, so the prompt stays and Confirm is disabled.
  selectOnly(world, scene);
  expect(bar()?.textContent).toContain("Pick a shape to use as the mask");
  expect(button("Confirm").disabled).toBe(true);
  // The shape joins the selection through its component, and the notice that follows makes the bar
  // count again.
  attachComponent(world, shape, Selected, false);
  notifySelectionChanged(world);
  expect(bar()?.textContent).toContain("1 shape selected");
  button("Confirm").click();
  expect(hasComponent(world, shape, IsMask)).toBe(true);
  expect(bar()).toBeNull();

  startClipPathPicking(world, target);
  button("Cancel").click();
  expect(bar()).toBeNull();
});
