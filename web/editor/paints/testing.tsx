/*
 * Sets up the inspector next to a test canvas and gives tests the gestures of a user. A frame loop
 * runs the document's systems, so changes reach the panel without further calls. The gestures find
 * controls by role and name, send real mouse and key events, and wait some frames before they
 * return, so a test can check the result at once. Whoever opens a panel has to close it, which
 * stops the loop.
 */
import { type CanvasTest, createCanvasTest } from "@canvas/testing";
import { runFrameSystem } from "@document/loop";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  detachEverywhere,
  GeometryKind,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { InspectorColumn } from "@editor/inspector/inspector-panel";
import { loadInspectorSections } from "@editor/inspector/shown-sections";
import { DocumentContext } from "@ui/controls";
import { middleOf, mouse, show } from "@ui/kit/testing";
import { expect, vi } from "vitest";
import { page, userEvent } from "vitest/browser";

type Role = "button" | "menuitem" | "menuitemcheckbox" | "option" | "textbox";

/**
 * Tries again until the control is there, since panels and menus come late. It is scrolled into
 * view because the mouse presses at a place on the page, not on an element.
 */
const find = (role: Role, name: string | RegExp, at = 0): Promise<Element> =>
  vi.waitFor(() => {
    const found = page.getByRole(role, { name, exact: true }).elements().at(at);
    if (!found) throw new Error(`No ${role} "${name}"`);
    found.scrollIntoView({ block: "nearest" });
    return found;
  });

/** The property panel beside a canvas whose frames run by themselves. */
export async function openPanel() {
  // Loaded before the panel is shown, so that no section is missing when a test begins.
  await loadInspectorSections();
  const stage: CanvasTest = await createCanvasTest(700, 500);
  const { world } = stage;
  const c = world.components;
  // The frame that is asked for next, kept so that close can cancel it.
  let request = 0;
  const run = () => {
    for (const name of ["playback", "motion", "transform", "syncDom"] as const) runFrameSystem(world, name);
    request = requestAnimationFrame(run);
  };

  // The default parent is declared further down, which works because it is read at the call. The
  // scene itself passes null, as it cannot be its own parent and has no value yet.
  const layer = (
    kind: GeometryKind,
    box: [number, number, number, number],
    parent: number | null = scene,
  ) => {
    const eid = createEntity(world);
    setComponent(world, eid, c.Geometry, kind);
    setComponent(world, eid, c.Position, { x: box[0], y: box[1] });
    // A text layer gets no size here, whatever the box says.
    if (kind !== GeometryKind.TEXT) setComponent(world, eid, c.Size, { width: box[2], height: box[3] });
    if (parent !== null) appendChild(world, eid, parent);
    return eid;
  };
  const paint = (parent: number, color: number) => {
    const fill = createEntity(world);
    setComponent(world, fill, c.Paint, PaintKind.SOLID);
    setComponent(world, fill, c.Color, color);
    appendChild(world, fill, parent);
    return fill;
  };
  const scene: number = layer(GeometryKind.RECT, [0, 0, 640, 360], null);
  attachComponent(world, scene, c.Scene);
  setComponent(world, scene, c.Playback, {});
  activateScene(world, scene);
  run();
  const panel = show(() => (
    <DocumentContext.Provider value={() => world}>
      <InspectorColumn />
    </DocumentContext.Provider>
  ));
  Object.assign(panel.style, { position: "fixed", inset: "0 0 0 auto", width: "264px", padding: "0" });

  const frames = async (count = 3) => {
    // Waits one frame after the other; a state may need more than one to pass through the systems
    // into the panel.
    for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame);
  };
  return {
    world,
    c,
    panel,
    layer,
    paint,
    frames,
    /** Selects layers and forgets how they came to be. */
    async select(...layers: number[]) {
      // The old selection goes first, so that exactly the given layers are selected.
      detachEverywhere(world, c.Selected, false);
      for (const eid of layers) attachComponent(world, eid, c.Selected, false);
      world.history.clear();
      await frames();
    },
    /** A click of the real mouse. `at` counts those of the same name, from the end when negative. */
    async press(role: Role, name: string | RegExp, at = 0) {
      await mouse.click(await find(role, name, at));
      await frames();
    },
    async pointAt(role: Role, name: string) {
      const { x, y } = middleOf(await find(role, name));
      // Comes from one pixel to the left, so there is a movement even if the pointer was resting
      // there.
      await mouse.send("mouseMoved", x - 1, y);
      await mouse.send("mouseMoved", x, y);
      await frames();
    },
    async type(label: string, keys: string, at = 0) {
      // The click gives the field the focus, and the keys go wherever that is.
      await mouse.click(await find("textbox", label, at));
      await userEvent.keyboard(keys);
      await frames();
    },
    /** A menu fades away, and takes presses until then. */
    menuGone: () =>
      vi.waitFor(() => expect(document.querySelector('[role="menu"], [role="listbox"]')).toBeNull()),
    /** Drags across an element, from and to parts of its width. */
    async drag(element: Element, from: number, ...to: number[]) {
      // Measured once, so parts stay parts of the width at the start. In an element 200 wide, 0.3
      // is 60 from its left edge. At least one target is needed, as the last is also where the
      // button is let go.
      const { left, top, width, height } = element.getBoundingClientRect();
      const y = top + height / 2;
      await mouse.press(left + from * width, y);
      for (const at of to) await mouse.drag(left + at * width, y);
      await mouse.release(left + to.at(-1)! * width, y);
      await frames();
    },
    close() {
      // The loop stops first, or a frame could still run on a world that is disposed of.
      cancelAnimationFrame(request);
      panel.dispose();
      stage.dispose();
    },
  };
}
export type PanelTest = Awaited<ReturnType<typeof openPanel>>;
