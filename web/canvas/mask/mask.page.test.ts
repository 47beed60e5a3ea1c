/*
 * Checks masks on a real canvas, from drawn pixels to the world's state after an edit. The drawing
 * tests attach masks directly and read the red channel. The picking tests follow the path of a
 * user: start picking for a target, select shapes, add the clip path, then compare place, timing,
 * selection and history. All share one `page`, which is made anew for each test.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import {
  attachComponent,
  deleteEntity,
  EditorTool,
  hasComponent,
  parentOf,
  selectedLayers,
  selectOnly,
  setComponent,
} from "@document/world/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  addClipPath,
  clipPathTarget,
  MASK_MODE_ALPHA,
  MASK_MODE_CLIP,
  pickedClipShapes,
  releaseMask,
  startClipPathPicking,
} from ".";

let page: CanvasTest;
beforeEach(async () => {
  page = await createCanvasTest();
  // Black, so that `redAt` reads 0 wherever nothing is drawn.
  page.world.background = 0;
});
afterEach(() => page.dispose());

const redAt = (x: number, y: number) => page.world.ctx!.getImageData(x, y, 1, 1).data[0];

/**
 * Makes a box inside `parent` that masks it; `box` is in the parent's space, so x 80 in a layer at
 * 100 lies at 180 on the canvas.
 */
function addMask(parent: number, box: [number, number, number, number], mode: number): number {
  const { world } = page;
  const { IsMask, MaskMode } = world.components;
  // Green has no red in it: a mask painted as a picture of its own would read 0, just like a gap.
  const mask = addBox(world, box, { parent, fill: 0x00ff00 });
  world.history.untrack(() => {
    attachComponent(world, mask, IsMask);
    setComponent(world, mask, MaskMode, mode);
  });
  return mask;
}

test("two alpha masks show their overlap only, with the layer's opacity once", () => {
  const { world } = page;
  const { Appearance } = world.components;
  const layer = addBox(world, [100, 100, 200, 100]);
  // On the canvas this mask covers x 100 to 220 and the next one 180 to 300. Both hold only from
  // 180 to 220, so of the three points just 200 shows the layer.
  const wide = addMask(layer, [0, 0, 120, 100], MASK_MODE_ALPHA);
  addMask(layer, [80, 0, 120, 100], MASK_MODE_ALPHA);
  page.frame();
  page.frame();
  expect([redAt(150, 150), redAt(200, 150), redAt(250, 150)]).toEqual([0, 255, 0]);

  setComponent(world, layer, Appearance, { opacity: 0.5 });
  page.frame();
  page.frame();
  // Half of 255 is about 128. Opacity applied to the layer and again to the finished picture would
  // leave about 64.
  expect(redAt(200, 150)).toBeGreaterThan(125);
  expect(redAt(200, 150)).toBeLessThan(130);
  // The mask takes no presses, and the layer one region.
  const picked = world.hitRegions
    .filter(({ target }) => target.kind === "entity")
    .map(({ target }) => target.id);
  expect(picked).toEqual([layer]);
  expect(picked).not.toContain(wide);
});

test("a masked layer inside a masked layer is cut by both", () => {
  const { world } = page;
  const outer = addBox(world, [100, 100, 200, 100], { fill: 0x000000 });
  addMask(outer, [0, 0, 100, 100], MASK_MODE_ALPHA);
  const inner = addBox(world, [0, 0, 200, 100], { parent: outer });
  // The outer mask leaves x 100 to 200 and this one 150 to 300, so the inner layer shows from 150
  // to 200. At 120 the black outer layer is seen, at 250 nothing.
  addMask(inner, [50, 0, 150, 100], MASK_MODE_ALPHA);
  page.frame();
  page.frame();
  expect([redAt(120, 150), redAt(170, 150), redAt(250, 150)]).toEqual([0, 255, 0]);
});

test("a shape in clip mode clips by its outline", () => {
  const layer = addBox(page.world, [100, 100, 200, 100]);
  const mask = addMask(layer, [0, 0, 100, 100], MASK_MODE_CLIP);
  page.frame();
  page.frame();
  expect([redAt(150, 150), redAt(250, 150)]).toEqual([255, 0]);
  // A hidden mask stops clipping altogether, so the right half comes back instead of the whole
  // layer vanishing.
  attachComponent(page.world, mask, page.world.components.Hidden);
  page.frame();
  expect([redAt(150, 150), redAt(250, 150)]).toEqual([255, 255]);
});

test("a turned shape becomes the clip path of a scaled layer and stays in place", () => {
  const { world } = page;
  const { Computed, Delay, Rotation, Scale, IsMask, WorldTransform: m } = world.components;
  const target = addBox(world, [100, 100, 200, 200]);
  const shape = addBox(world, [150, 150, 80, 40]);
  const scene = addBox(world, [500, 300, 100, 100], { scene: true });
  // Kept out of the history, because the labels compared at the end must hold nothing but the one
  // command.
  world.history.untrack(() => {
    setComponent(world, target, Scale, { x: 2, y: 2 });
    setComponent(world, shape, Rotation, 30);
    for (const eid of [target, shape]) setComponent(world, eid, Delay, 60);
  });
  page.frame();
  const corner = (x: number, y: number) => [
    m.a[shape] * x + m.c[shape] * y + m.e[shape],
    m.b[shape] * x + m.d[shape] * y + m.f[shape],
  ];
  // The far corner is at 80, 40 in the shape's own units now, but at 40, 20 afterwards: inside a
  // layer scaled by 2 the shape gets half its size to look the same.
  const before = [...corner(0, 0), ...corner(80, 40)];

  startClipPathPicking(world, target);
  selectOnly(world, scene);
  // A scene is no clip shape, so selecting one while picking offers nothing.
  expect(pickedClipShapes(world)).toEqual([]);
  selectOnly(world, shape);
  expect(pickedClipShapes(world)).toEqual([shape]);
  addClipPath(world);
  page.frame();
  expect([parentOf(world, shape), hasComponent(world, shape, IsMask)]).toEqual([target, true]);
  // Times inside a layer count from that layer's start. Had the shape kept its delay of 60 in
  // there, it would begin at 120.
  expect([Computed.start[target], Computed.start[shape]]).toEqual([60, 60]);
  [...corner(0, 0), ...corner(40, 20)].forEach((value, i) => {
    expect(Math.abs(value - before[i])).toBeLessThan(1.5);
  });
  expect(selectedLayers(world)).toEqual([target]);
  expect([clipPathTarget(world), world.selection.tool]).toEqual([null, EditorTool.MOVE]);
  expect(world.history.undoLabels).toEqual(["Add clip path"]);
  // One step takes everything back, the move into the target included; null means the top level.
  world.history.undo();
  expect(parentOf(world, shape)).toBeNull();
});

test("a shape that clips a mirrored or stretched layer is mirrored or skewed in there, and looks the same", () => {
  const { world } = page;
  const { Rotation, Scale, WorldTransform: m } = world.components;
  // The first scale mirrors, the second stretches unevenly. Within the latter a shape turned by 30
  // degrees can't keep its look by turning and scaling alone: it needs a skew.
  for (const scale of [
    { x: -1, y: 1 },
    { x: 2, y: 0.5 },
  ]) {
    const target = addBox(world, [100, 100, 200, 200]);
    const shape = addBox(world, [150, 150, 80, 40]);
    setComponent(world, target, Scale, scale);
    setComponent(world, shape, Rotation, 30);
    page.frame();
    // The whole matrix, rounded to hundredths to let float noise pass. It must stay the same here,
    // unlike in the evenly scaled case, where the size changes instead.
    const seen = () => [m.a, m.b, m.c, m.d, m.e, m.f].map((field) => Math.round(field[shape] * 100) / 100);
    const before = seen();
    startClipPathPicking(world, target);
    selectOnly(world, shape);
    addClipPath(world);
    page.frame();
    expect(parentOf(world, shape)).toBe(target);
    expect(seen()).toEqual(before);
  }
});

test("a shape that was never timed masks for as long as its layer lasts", () => {
  const { world } = page;
  const { Computed, Delay, Trim } = world.components;
  const target = addBox(world, [100, 100, 200, 200]);
  const [shape, timed] = [addBox(world, [150, 150, 80, 40]), addBox(world, [150, 150, 80, 40])];
  setComponent(world, target, Delay, 120);
  setComponent(world, timed, Trim, { start: 0, end: 40 });
  page.frame();
  startClipPathPicking(world, target);
  // Both are selected together, so a single command has to treat the untimed and the trimmed shape
  // differently.
  for (const eid of [shape, timed]) attachComponent(world, eid, world.components.Selected, false);
  addClipPath(world);
  const span = (eid: number) => [Computed.start[eid], Computed.end[eid]];
  // The untimed shape takes over the layer's span, 150 long from 120. The trimmed one keeps its 0
  // to 40, although the layer only starts later.
  expect([span(shape), span(timed)]).toEqual([
    [120, 270],
    [0, 40],
  ]);
  // The span is followed, not copied once: a layer of 400 from 120 ends at 520, and so does its
  // mask.
  setComponent(world, target, Trim, { start: 0, end: 400 });
  expect(span(shape)).toEqual([120, 520]);
});

test("a group gets no longer by a mask that is released", () => {
  const { world } = page;
  const { Computed, Group, IsMask, Trim } = world.components;
  const group = addBox(world, [0, 0, 50, 50]);
  attachComponent(world, group, Group);
  const [photo, mask] = [0, 1].map(() => addBox(world, [0, 0, 50, 50], { parent: group })) as [
    number,
    number,
  ];
  attachComponent(world, mask, IsMask);
  setComponent(world, photo, Trim, { start: 20, end: 60 });
  const spanOf = (eid: number) => [Computed.start[eid], Computed.end[eid]];
  releaseMask(world, mask);
  // The group lasts as long as its content, here the photo from 20 to 60. A released mask becomes
  // content as well, so it has to take that span; with a longer one of its own it would stretch
  // the group.
  expect([group, mask].map(spanOf)).toEqual([
    [20, 60],
    [20, 60],
  ]);
});

test("another tool ends the picking", () => {
  const { world } = page;
  const target = addBox(world, [100, 100, 200, 200]);
  startClipPathPicking(world, target);
  page.frame();
  // A frame drawn while the picking tool is still active must not end the picking.
  expect(clipPathTarget(world)).toBe(target);
  world.selection.tool = EditorTool.RECT;
  page.frame();
  expect(clipPathTarget(world)).toBeNull();
  // The tool chosen by the user stays; ending the picking must not put MOVE in its place.
  expect(world.selection.tool).toBe(EditorTool.RECT);
});

test("the picking ends with the layer it was for", () => {
  const { world } = page;
  const target = addBox(world, [100, 100, 200, 200]);
  startClipPathPicking(world, target);
  page.frame();
  deleteEntity(world, target);
  page.frame();
  // Nobody chose another tool here, so with its target gone the picking falls back to MOVE.
  expect(world.selection.tool).toBe(EditorTool.MOVE);
});

test("a rounded shape keeps its corners as they are seen when it clips a scaled layer", () => {
  const { world } = page;
  const { CornerRadius, Scale, Size } = world.components;
  const target = addBox(world, [100, 100, 200, 200]);
  const shape = addBox(world, [150, 150, 100, 100]);
  setComponent(world, target, Scale, { x: 2, y: 2 });
  setComponent(world, shape, CornerRadius, 20);
  page.frame();
  startClipPathPicking(world, target);
  selectOnly(world, shape);
  addClipPath(world);
  // Size and radius are both halved, and the layer's scale of 2 shows them as 100 and 20 again. A
  // radius left at 20 would be seen as 40.
  expect([Size.width[shape], CornerRadius[shape]]).toEqual([50, 10]);
});
