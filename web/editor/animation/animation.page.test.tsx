/*
 * Drives the easing and animation panels in a real browser, against a world that a canvas stage
 * draws on each animation frame. A test builds its layers first and then mounts a panel with open,
 * which empties the history, so that undo steps count from there. The helpers press, choose, type
 * and dragTo act as a user would and wait for a frame before the test goes on. Checks then compare
 * the stored components, the undo labels and what the panel shows.
 */
import "@canvas/run/parts";
import "@ui/theme/theme.css";
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { addCustomBezierEasing, deleteCustomEasing, getCustomEasings } from "@document/keyframes";
import {
  addTextAnimation,
  BASIC_TEXT_PRESETS,
  getAnimationPhase,
  listLayerAnimators,
  previewedEntity,
  sortedKeyframesOf,
} from "@document/text-animator";
import { ensureKeyframeTrack } from "@document/world/animation";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  GeometryKind,
  hasComponent,
  setComponent,
  TextAnimatorBasis,
  TextUnitOrder,
} from "@document/world/core";
import { DocumentContext } from "@ui/controls";
import { middleOf, mouse, show } from "@ui/kit/testing";
import { createSignal, type JSX, Show } from "solid-js";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AnimationsSection, InterpolationPanel } from ".";
import { closeAnimationPanels } from "./open-panels";

let stage: CanvasTest;
let frame: number;
let request = 0;
let shown: ReturnType<typeof show> | undefined;

beforeEach(async () => {
  // Custom easings are kept outside the world, so a new stage doesn't clear them; the test that
  // saves one counts on an empty list.
  for (const { id } of getCustomEasings()) deleteCustomEasing(id);
  stage = await createCanvasTest(200, 150);
  const { world } = stage;
  const { Playback, Scene } = world.components;
  // The explicit null matters: the default parent is `frame` itself, which isn't set for this
  // stage yet.
  frame = layer(GeometryKind.RECT, null);
  attachComponent(world, frame, Scene);
  setComponent(world, frame, Playback, {});
  activateScene(world, frame);
  // Keeps the stage drawing while a test waits. `request` holds the latest number, so that a
  // single cancel ends the chain.
  const run = () => {
    stage.frame();
    request = requestAnimationFrame(run);
  };
  run();
});
afterEach(() => {
  // The panels and the drawing loop end before the stage does, since both use it.
  closeAnimationPanels();
  shown?.dispose();
  cancelAnimationFrame(request);
  stage.dispose();
});

function layer(kind: GeometryKind, parent: number | null = frame): number {
  const { world } = stage;
  const { Geometry, Position, Size } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, kind);
  setComponent(world, eid, Position, { x: 10, y: 20 });
  setComponent(world, eid, Size, { width: 300, height: 100 });
  if (parent !== null) appendChild(world, eid, parent);
  return eid;
}

function textLayer(text: string): number {
  const eid = layer(GeometryKind.TEXT);
  setComponent(stage.world, eid, stage.world.components.Chars, text);
  return eid;
}

/**
 * Resolves after that many animation frames, one after the other.
 */
const frames = async (count = 1) => {
  for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame);
};

async function open(panel: () => JSX.Element) {
  // What the test prepared can't be undone after this, so undoing everything leads back to the
  // prepared state and not to an empty world.
  stage.world.history.clear();
  shown = show(() => (
    <DocumentContext.Provider value={() => stage.world}>{panel()}</DocumentContext.Provider>
  ));
  Object.assign(shown.style, { position: "fixed", inset: "0 0 0 auto", width: "264px", padding: "0" });
  await frames();
}

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
async function press(name: string | RegExp) {
  await button(name).click();
  await frames();
}
async function choose(name: RegExp, option: string) {
  await press(name);
  await page.getByRole("option", { name: option, exact: true }).click();
  await frames();
}
async function type(name: string, text: string) {
  await field(name).click();
  await userEvent.keyboard(`${text}{Enter}`);
  await frames();
}
async function dragTo(from: { x: number; y: number }, to: { x: number; y: number }) {
  await mouse.press(from.x, from.y);
  // Moves in three parts with a frame after each, as a real drag would: from 0 to 100 it passes 30
  // and 60. This also shows whether a drag of several moves stays one undo step.
  for (const part of [0.3, 0.6, 1]) {
    await mouse.drag(from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part);
    await frames(1);
  }
  await mouse.release(to.x, to.y);
  await frames();
}

const steps = () => stage.world.history.undoLabels;

describe("the easing of keyframes", () => {
  let keyframes: number[];
  const easings = () => keyframes.map((keyframe) => stage.world.components.Keyframe.easing[keyframe]);

  // Creates one selected keyframe per text, 10 time units apart. InterpolationPanel gets no props,
  // so it has to find them in the world by their selection.
  async function openWith(...texts: string[]) {
    const { world } = stage;
    const { Keyframe, Selected } = world.components;
    const track = ensureKeyframeTrack(world, layer(GeometryKind.RECT), "opacity");
    keyframes = texts.map((easing, at) => {
      const keyframe = createEntity(world);
      setComponent(world, keyframe, Keyframe, { time: at * 10, value: at, easing });
      appendChild(world, keyframe, track);
      attachComponent(world, keyframe, Selected, false);
      return keyframe;
    });
    await open(() => <InterpolationPanel />);
  }
  // Turns a point of a graph 236 units wide into screen pixels, whatever size it is shown at;
  // (118, 118) is halfway across. A point may lie outside, to drag past an edge.
  const graphPoint = (x: number, y: number) => {
    const box = page.getByRole("img").first().element().getBoundingClientRect();
    return { x: box.left + (x / 236) * box.width, y: box.top + (y / 236) * box.height };
  };
  const handle = (name: string) => middleOf(document.querySelector(`[data-handle="${name}"]`)!);

  test("goes from curve to spring to steps, and each drag is one step to undo", async () => {
    await openWith("cubicBezier(0.42,0,0.58,1)");
    await expect.element(button("Easing: Ease In Out")).toBeVisible();
    // The middle of the graph makes the first control point 0.5, 0.5, while the second stays as it
    // was.
    await dragTo(handle("First handle"), graphPoint(118, 118));
    expect([easings(), steps()]).toEqual([["cubicBezier(0.5,0.5,0.58,1)"], ["Set easing"]]);

    await press("Spring");
    expect(easings()).toEqual(["spring(0.5,628)"]);
    await expect.element(button("Spring: Gentle")).toBeVisible();
    await dragTo(handle("Bounce"), graphPoint(118, 20));
    // 300 lies beyond the right edge of 236, so the duration ends at its upper limit of 2000.
    await dragTo(handle("Duration"), graphPoint(300, 118));
    // The four steps are the curve drag, the change to a spring and the two spring drags.
    expect([easings(), steps().length]).toEqual([["spring(1,2000)"], 4]);

    await press("Hold");
    await press("More steps");
    expect(easings()).toEqual(["steps(2)"]);
    await dragTo(handle("Steps"), graphPoint(118, 0));
    expect(easings()).toEqual(["steps(20)"]);
    while (stage.world.history.canUndo) stage.world.history.undo();
    expect(easings()).toEqual(["cubicBezier(0.42,0,0.58,1)"]);
  });

  test("is typed as four numbers", async () => {
    await openWith("");
    await type("Cubic bezier", "0.3, 1.4");
    // Two numbers are no curve: the easing stays empty, no step is made, and the field returns to
    // the straight line that stands for an empty easing.
    expect([easings(), steps()]).toEqual([[""], []]);
    await expect.element(field("Cubic bezier")).toHaveValue("0, 0, 1, 1");
    await type("Cubic bezier", "0.3, 1.4, 1.2, -0.2");
    // The horizontal 1.2 is limited to 1, while the vertical 1.4 and -0.2 may leave the range from
    // 0 to 1.
    expect(easings()).toEqual(["cubicBezier(0.3,1.4,1,-0.2)"]);
    await press("Flip curve");
    // Flipping takes each value from 1 and swaps the points: 1, -0.2 becomes the first point 0,
    // 1.2, and 0.3, 1.4 becomes the second, 0.7, -0.4.
    expect(easings()).toEqual(["cubicBezier(0,1.2,0.7,-0.4)"]);
  });

  test("is mixed for keyframes that differ, until one is chosen for all", async () => {
    await openWith("steps(2)", "");
    await expect.element(page.getByText("Mixed").first()).toBeVisible();
    await expect.element(button("Curve")).toHaveAttribute("aria-pressed", "false");
    await press("Easing: Mixed");
    await press("Snap");
    // Both keyframes take the chosen curve in a single step.
    expect([easings(), steps()]).toEqual([Array(2).fill("cubicBezier(1,0,0,1)"), ["Set easing"]]);
  });

  test("is saved, renamed and picked again", async () => {
    addCustomBezierEasing(0.1, 0.2, 0.3, 0.4);
    await openWith("cubicBezier(0.5,0,0.5,1)");
    await press("Easing: Custom");
    await press("Custom");
    await press("Save custom");
    await userEvent.keyboard("Mine{Enter}");
    await frames();
    expect(getCustomEasings().map(({ name }) => name)).toEqual(["Mine", "Custom 1"]);
    await press("Custom 1");
    expect(easings()).toEqual(["cubicBezier(0.1,0.2,0.3,0.4)"]);
    await press("Options for Custom 1");
    await page.getByRole("menuitem", { name: "Delete" }).click();
    // Names are matched exactly, so this is not "Easing: Custom 1": with its entry deleted, the
    // curve has no name of its own any more.
    await expect.element(button("Easing: Custom")).toBeVisible();
    expect(getCustomEasings()).toHaveLength(1);
  });
});

describe("the animations of a layer", () => {
  const animator = (eid: number) => {
    const { basis, channels, delay, order } = stage.world.components.TextAnimator;
    return { basis: basis[eid], channels: channels[eid], delay: delay[eid], order: order[eid] };
  };
  // Counts the dialog's canvases that hold at least one byte other than zero, as an untouched
  // canvas is all zeros. The width is checked first because getImageData throws for an empty area.
  const paintedPreviews = () =>
    [...document.querySelectorAll<HTMLCanvasElement>('[role="dialog"] canvas')].filter(
      (canvas) =>
        canvas.width > 0 &&
        canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height).data.some(Boolean),
    ).length;
  const openFor = (eid: number) => open(() => <AnimationsSection selection={new Set([eid])} />);

  test("are picked from previews, tuned and taken back", async () => {
    const { world } = stage;
    const text = textLayer("Hello bright world");
    await openFor(text);
    await press("Presets");
    await field("Search presets").fill("by word");
    await frames();
    // Previews may be painted some frames later, so the count is polled.
    await expect.poll(paintedPreviews).toBeGreaterThan(2);
    await button("Slide ↑ by word").hover();
    // Hovering previews the preset on the layer itself, yet leaves nothing to undo.
    expect([previewedEntity(world), steps()]).toEqual([text, []]);
    await press("Slide ↑ by word");
    // It plays once on the layer.
    await expect.poll(() => previewedEntity(world)).toBeNull();
    const [animation] = listLayerAnimators(world, text);
    expect(animator(animation)).toMatchObject({ basis: TextAnimatorBasis.WORD, delay: 0.08 });

    await press("More settings");
    const stagger = field("Stagger").element().closest('[data-slot="slider-field"]')!.getBoundingClientRect();
    const y = stagger.top + 14;
    await dragTo({ x: stagger.left + 80, y }, { x: stagger.right, y });
    // Dragged to its right end, the stagger slider gives a delay of 1.
    expect([animator(animation).delay, steps().at(-1)]).toEqual([1, "Edit animation stagger"]);
    await choose(/^Direction/, "Out");
    await choose(/^Order/, "Outwards");
    // The label depends on the direction: for an exit, "Outwards" is stored as EDGES_IN.
    expect(animator(animation).order).toBe(TextUnitOrder.EDGES_IN);
    // Picking the preset, the stagger, the direction and the order make one step each.
    expect(steps()).toHaveLength(4);

    await press("Remove animation");
    expect(listLayerAnimators(world, text)).toEqual([]);
    await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
    // Undoing passes back through the removal and all edits to the moment before the preset was
    // picked, so the layer ends without animations again.
    while (world.history.canUndo) world.history.undo();
    await frames();
    expect(listLayerAnimators(world, text)).toEqual([]);
  });

  test("show an exit's curve as that of an entrance", async () => {
    const { world } = stage;
    const { Keyframe } = world.components;
    const box = layer(GeometryKind.RECT);
    const animation = addTextAnimation(world, box, BASIC_TEXT_PRESETS[4], "in");
    await openFor(box);
    await press("Opacity");
    await expect.element(button("Easing: Ease Out")).toBeVisible();
    await choose(/^Direction/, "Out");
    expect(getAnimationPhase(world, animation)).toBe("out");
    await expect.element(button("Easing: Ease Out")).toBeVisible();
    const [first] = sortedKeyframesOf(world, animation);
    // An exit is stored as the mirrored curve: flipping 0.7, 0, 0.84, 0 gives 0.16, 1, 0.3, 1,
    // which the panel still names Ease Out.
    expect(Keyframe.easing[first]).toBe("cubicBezier(0.7,0,0.84,0)");
    await type("Duration", "99");
    const times = sortedKeyframesOf(world, animation).map((keyframe) => Keyframe.time[keyframe]);
    // The typed 99 is more than is allowed; the last keyframe stops at 150.
    expect(times).toEqual([0, 150]);
  });

  test("have properties that are added, hidden and removed", async () => {
    const { world } = stage;
    const box = layer(GeometryKind.RECT);
    await openFor(box);
    await press("Add animation");
    await page.getByRole("menuitem", { name: "Opacity" }).click();
    await frames();
    const [animation] = listLayerAnimators(world, box);
    await press("Add property");
    await page.getByRole("menuitem", { name: "Position" }).click();
    await frames();
    await expect.element(field("Y")).toHaveValue("-40");
    await type("X", "25");
    await press("Hide position");
    // Hiding a property only mutes it and keeps its values; removing it below sets them to 0 and
    // clears the mute as well.
    expect(animator(animation).channels).toMatchObject({ x: 25, y: -40, muted: 1 });
    await press("Remove position");
    expect(animator(animation).channels).toMatchObject({ x: 0, y: 0, muted: 0 });
    await expect.element(field("Y")).not.toBeInTheDocument();
    await press("Hide animation");
    // A whole animation is hidden by the Hidden component, apart from the muting of its
    // properties.
    expect(hasComponent(world, animation, world.components.Hidden)).toBe(true);
  });

  test("stay open when another layer is selected", async () => {
    const { world } = stage;
    const [first, second] = [layer(GeometryKind.RECT), layer(GeometryKind.RECT)];
    const [, , scale, rotation, opacity] = BASIC_TEXT_PRESETS;
    addTextAnimation(world, first, scale, "out");
    addTextAnimation(world, second, rotation, "in");
    addTextAnimation(world, second, opacity, "out");
    const [selected, select] = createSignal(first);
    await open(() => (
      <Show when={selected()} keyed>
        {(eid) => <AnimationsSection selection={new Set([eid])} />}
      </Show>
    ));
    await press("Scale");
    select(second);
    await frames();
    // The open animation was an exit, so the panel goes on to the second layer's exit, Opacity,
    // although Rotation was added before it.
    await expect.element(button("Animation type")).toHaveTextContent("Opacity");
    // The frame has no animations to go on to, so the panel closes.
    select(frame);
    await frames();
    await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  });
});
