/*
 * Drives the pen, the path editor and the first-point editor with simulated pointer and key input,
 * then checks the document, the history and in places the drawn pixels. Each test gets a fresh
 * page; the helpers put a tool or a path layer in place and draw a frame, because gesture regions
 * such as the pen's are pushed while the HUD is drawn. Expected outlines are compared as path
 * strings, in coordinates that do not depend on where the layer's box has moved.
 */
import { entityScreenQuad } from "@document/camera";
import { runCommand } from "@document/commands";
import { readCurrentPath, setKeyframe, toggleKeyframeAtPlayhead } from "@document/keyframes";
import { addTextAnimation, findTextPreset } from "@document/text-animator";
import { placeOnCanvas } from "@document/transforms";
import {
  appendChild,
  createEntity,
  EditorTool,
  GeometryKind,
  isLive,
  PaintKind,
  parentOf,
  queryEntities,
  refreshInteractive,
  selectedLayers,
  selectOnly,
  setComponent,
} from "@document/world/core";
import {
  applyAffine,
  resizeEntity,
  serializeVectorPath,
  transformVectorPath,
} from "@document/world/geometry";
import { addShaderEffect, findLayerEffect, readEffectParams, writeEffectParams } from "@picture/effects";
import { startOn, startOutlineAt } from "@picture/paint";
import { seenBounds } from "@picture/render/extent";
import { hitTestEntity } from "@picture/render/hit";
import { buildShapeOutline } from "@picture/shape";
import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import {
  deleteSelectedPathVertex,
  enterPathEdit,
  exitPathEdit,
  finishPenPath,
  isPenDrawing,
  setTrimEditTarget,
} from ".";

/**
 * Replaced before each test; the helpers below read it at call time, so they work on the current
 * page.
 */
let page: CanvasTest;
beforeEach(async () => {
  page = await createCanvasTest();
});
afterEach(() => {
  // The trim target is read without naming a world, so it does not go away with the page and would
  // reach the next test.
  setTrimEditTarget(null);
  page.dispose();
});

/**
 * Separate clicks at client coordinates. With the pen each one sets a vertex, or closes the path
 * when it lands on the first.
 */
const press = (...points: [number, number][]) => {
  for (const [x, y] of points) page.click(x, y);
};

/**
 * The frame is needed: drawPenHud pushes the region that receives the pen's gestures, so presses
 * before it would not reach the pen.
 */
function usePen() {
  page.world.selection.tool = EditorTool.PEN;
  page.frame();
}

/**
 * Reads the first entity that has both a geometry and a vector path, so a test should hold one
 * path layer when it calls this. The position is relative to the parent, which matters for a path
 * drawn in a frame.
 */
function drawnPath() {
  const { Geometry, VectorPath, Position, Size, Name } = page.world.components;
  const eid = queryEntities(page.world, [Geometry, VectorPath])[0];
  return {
    eid,
    d: VectorPath[eid].paths[0].d,
    at: [Position.x[eid], Position.y[eid]],
    size: [Size.width[eid], Size.height[eid]],
    name: Name[eid],
  };
}

/** A path layer at (100, 100), outside the history, and selected. */
function addPath(d: string, width: number, height: number, rotation = 0): number {
  const { world } = page;
  const { Geometry, Position, Rotation, VectorPath, Paint, Color } = world.components;
  let eid = 0;
  // Kept out of the history so that the tests can compare undoLabels with just the steps they make
  // themselves.
  world.history.untrack(() => {
    eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.PATH);
    setComponent(world, eid, Position, { x: 100, y: 100 });
    setComponent(world, eid, Rotation, rotation);
    resizeEntity(world, eid, { width, height });
    // With w and h equal to the box, one unit of the path is one pixel of the layer, and the
    // expected strings can be read as offsets from (100, 100).
    setComponent(world, eid, VectorPath, { paths: [{ d }], w: width, h: height });
    const fill = createEntity(world);
    setComponent(world, fill, Paint, PaintKind.SOLID);
    setComponent(world, fill, Color, 0xff0000);
    appendChild(world, fill, eid);
  });
  refreshInteractive(world);
  selectOnly(world, eid);
  page.frame();
  return eid;
}

/** The outline as it lies around the place where `addPath` put it; the layer's box follows every change. */
function shown(eid: number): string {
  const { Position } = page.world.components;
  // Fitting the box shifts the path's points one way and the layer's position the other. Adding
  // the position back cancels this: a vertex pulled 10 above the top moves the points down by 10
  // and Position.y to 90, and the shift of -10 shows it at y -10 again. This holds for layers that
  // are not rotated.
  const path = readCurrentPath(page.world, eid)!;
  return serializeVectorPath(transformVectorPath(path, 1, 1, Position.x[eid] - 100, Position.y[eid] - 100));
}

test("presses of the pen make one closed layer in one step", () => {
  const { world } = page;
  usePen();
  // The fourth press is at distance 0 from the first vertex, so it closes the path instead of
  // adding a vertex. The bounds run from (100, 100) to (200, 180), which gives the size 100 by 80.
  press([100, 100], [200, 100], [200, 180], [100, 100]);
  const path = drawnPath();
  expect(path).toMatchObject({ d: "M0 0 L100 0 L100 80 Z", at: [100, 100], size: [100, 80], name: "Path" });
  expect(selectedLayers(world)).toEqual([path.eid]);
  expect(world.selection.tool).toBe(EditorTool.MOVE);
  page.frame();
  // The light stroke of a new path.
  expect([...world.ctx!.getImageData(150, 101, 1, 1).data]).toEqual([0xe0, 0xe0, 0xe0, 255]);
  // One undo has to remove the layer together with its name, size and stroke, and leave nothing
  // further to undo.
  world.history.undo();
  expect(world.history.canUndo).toBe(false);
  expect(queryEntities(world, [world.components.Geometry])).toEqual([]);
});

test("a drag pulls out handles; panning with Space keeps the drawing", () => {
  const { world } = page;
  usePen();
  press([100, 100]);
  // The vertex stands at (200, 100); its outgoing handle follows the pointer to (220, 140) and the
  // incoming one is mirrored to (180, 60).
  page.drag([200, 100], [220, 140]);
  page.key("keydown", " ");
  // The tool changes with no finish in between: drawPenHud leaves the vertices alone under the
  // Hand tool, and the next press goes on from them.
  world.selection.tool = EditorTool.HAND;
  page.drag([300, 300], [340, 300]);
  page.key("keyup", " ");
  world.selection.tool = EditorTool.PEN;
  page.frame();
  expect(isPenDrawing(world)).toBe(true);
  // After the pan this press lies at x 260 in the world, 160 from the first vertex. The curve
  // rises about 17.8 above y 100, so the top of the box is floor(82.2) = 82 and the first vertex
  // gets y 18.
  press([300, 100]);
  finishPenPath(world, false);
  // The view moved by 40 pixels meanwhile.
  expect(drawnPath().d).toBe("M0 18 C0 18 80 -22 100 18 C120 58 160 18 160 18");
});

test("another tool finishes the drawing; a single vertex leaves nothing", () => {
  const { world } = page;
  usePen();
  // The half pixel shows how the box is rounded: its left edge is floor(100.5) = 100, and the
  // remaining 0.5 stays in the path.
  press([100.5, 100], [150, 130]);
  world.selection.tool = EditorTool.TEXT;
  // The drawing is finished by the HUD pass of this frame, not by the change of tool. The text
  // tool stays chosen because finishPenPath switches to Move only from the pen.
  page.frame();
  expect(drawnPath()).toMatchObject({ d: "M0.5 0 L50 30", at: [100, 100], size: [50, 30] });
  expect(world.selection.tool).toBe(EditorTool.TEXT);
  usePen();
  press([300, 300]);
  // One vertex is dropped before any transaction starts, so the history still holds just the first
  // path.
  finishPenPath(world, false);
  expect(world.history.undoLabels).toEqual(["Draw path"]);
});

test("Backspace, undo and redo are about the points that are being set", () => {
  const { world } = page;
  const selected = addBox(world, [400, 400, 50, 50]);
  selectOnly(world, selected);
  // Puts a step into the history that a stray undo would take back; the name "Box" at the end
  // proves that none did.
  world.history.transaction("Name", () => setComponent(world, selected, world.components.Name, "Box"));
  usePen();
  press([100, 100], [150, 130], [200, 100], [250, 100]);
  // Four vertices become three here, then two and one with the undos; the redo brings back the one
  // taken last, (150, 130). That leaves the line from (100, 100) to (150, 130).
  runCommand(world, "delete-vertex");
  runCommand(world, "undo");
  runCommand(world, "undo");
  runCommand(world, "redo");
  finishPenPath(world, false);
  expect(drawnPath().d).toBe("M0 0 L50 30");
  usePen();
  // The pen is active but nothing is drawn yet. The command must neither delete a layer nor touch
  // the history.
  runCommand(world, "delete-vertex");
  expect([isLive(world, selected), world.components.Name[selected]]).toEqual([true, "Box"]);
});

test("a path begun over a frame becomes its child", () => {
  const { world } = page;
  const scene = addBox(world, [50, 40, 300, 300], { scene: true });
  page.frame();
  usePen();
  // The frame's corner is at (50, 40), so the first vertex at (100, 100) becomes (50, 60) in the
  // frame's coordinates.
  press([100, 100], [150, 130]);
  finishPenPath(world, false);
  expect(drawnPath()).toMatchObject({ at: [50, 60], size: [50, 30] });
  expect(parentOf(world, drawnPath().eid)).toBe(scene);
});

test("a moved corner refits the box, and the drawing stays where it is", () => {
  const { world } = page;
  const eid = addPath("M0 0 L100 0 L100 80 L0 80 Z", 100, 80, 30);
  const { WorldTransform, Size } = world.components;
  // Takes the outline's anchors through the layer's world transform, read anew on each call, so
  // the result is comparable across changes of box, origin and position.
  const corners = () =>
    buildShapeOutline(world, eid)!.flatMap(({ x, y, segs }) =>
      [{ x, y }, ...segs].map((point) => {
        const { a, b, c, d, e, f } = WorldTransform;
        return [
          a[eid] * point.x + c[eid] * point.y + e[eid],
          b[eid] * point.x + d[eid] * point.y + f[eid],
        ] as [number, number];
      }),
    );
  const corner = corners()[0];
  page.doubleClick(150, 140);
  expect(world.selection.tool).toBe(EditorTool.PATH_EDIT);
  page.frame();
  page.drag(corner, [corner[0] - 40, corner[1] - 25]);
  // Taken before the edit ends, as the reference for the comparison after it: the box may grow and
  // the origin may move, but each corner must stay within 0.02 of its place.
  const edited = corners();
  expect(edited[0][0]).toBeCloseTo(corner[0] - 40, 1);
  exitPathEdit(world);
  page.frame();
  expect(Size.width[eid]).toBeGreaterThan(100);
  corners().forEach(([x, y], i) => {
    expect(Math.hypot(x - edited[i][0], y - edited[i][1])).toBeLessThan(0.02);
  });
  // What fits the box is no step that a person would see.
  expect(world.history.undoLabels).toEqual(["Edit path"]);
  // The single undo has to bring back the outline and the width together, although the fitted box
  // has no label of its own.
  world.history.undo();
  expect([shown(eid), Size.width[eid]]).toEqual(["M0 0 L100 0 L100 80 L0 80 Z", 100]);
});

test("the vertices of a tilted path are where they are seen", () => {
  const { world } = page;
  const eid = addPath("M0 0 L100 0 L100 80 L0 80 Z", 100, 80);
  const tilt = findLayerEffect("transform-3d")!;
  const effect = addShaderEffect(world, eid, tilt);
  // Without perspective, a turn of 60 degrees halves the width about the centre at x 150, so the
  // right edge is seen at 150 + 50 × 0.5 = 175.
  writeEffectParams(world, effect, tilt, { ...tilt.presets[0].params, rotateY: 60, perspective: 0 });
  page.frame();
  const [, { x, y }] = entityScreenQuad(world, eid);
  expect(Math.round(x)).toBe(175);
  enterPathEdit(world, eid);
  page.frame();
  page.drag([x, y], [x + 10, y - 10]);
  const [first, second] = shown(eid).match(/-?[\d.]+ -?[\d.]+/g)!;
  expect(first).toBe("0 0");
  // Ten pixels to the right on screen are 20 along the tilted layer, which takes x from 100 to
  // 120; y is not foreshortened and goes to -10.
  expect(second.split(" ").map(Number).map(Math.round)).toEqual([120, -10]);
});

test("what was undone can be redone after the edit, and a polygon stays one", () => {
  const { world } = page;
  const { VectorPath, Size } = world.components;
  const eid = addPath("M0 0 L100 0 L100 80 Z", 100, 80);
  const regular = { ...VectorPath[eid], polygon: 3 };
  world.history.untrack(() => setComponent(world, eid, VectorPath, regular));
  page.doubleClick(170, 120);
  page.frame();
  page.drag([200, 100], [160, 120]);
  world.history.undo();
  // With the edit undone the box fits already. Ending the edit must not record a step, since a new
  // step would drop the redo that follows.
  exitPathEdit(world);
  expect([VectorPath[eid], Size.width[eid], world.history.undoLabels]).toEqual([regular, 100, []]);
  world.history.redo();
  // The redone value has no polygon because an edited path is written with paths, w and h alone.
  expect([VectorPath[eid].polygon, shown(eid)]).toEqual([undefined, "M0 0 L60 20 L100 80 Z"]);
});

test("vertices are added, smoothed and deleted; a click outside ends the edit", () => {
  const { world } = page;
  const eid = addPath("M0 0 L100 0 L100 80 Z", 100, 80);
  const outside = addBox(world, [400, 300, 50, 50]);
  page.doubleClick(170, 120);
  // One pixel below the edge is near enough to hit it, and the new vertex lands on the line at
  // (50, 0).
  press([150, 101]);
  expect(shown(eid)).toBe("M0 0 L50 0 L100 0 L100 80 Z");
  page.doubleClick(150, 100);
  expect(shown(eid)).toBe("M0 0 C0 0 25 0 50 0 C75 0 100 0 100 0 L100 80 Z");
  // The handle of a smooth vertex turns its opposite; with Alt it does not.
  page.drag([175, 100], [150, 150]);
  // The handle went from (75, 0) to (50, 50). Its opposite turned to point straight up but kept
  // its length of 25, hence (50, -25).
  expect(shown(eid)).toBe("M0 0 C0 0 50 -25 50 0 C50 50 100 0 100 0 L100 80 Z");
  page.drag([150, 150], [175, 100], { altKey: true });
  expect(shown(eid)).toBe("M0 0 C0 0 50 -25 50 0 C75 0 100 0 100 0 L100 80 Z");
  // The added vertex is still selected, so the first call removes it. Nothing is selected
  // afterwards, and the second call reports false.
  expect(deleteSelectedPathVertex(world)).toBe(true);
  expect(deleteSelectedPathVertex(world)).toBe(false);
  expect(shown(eid)).toBe("M0 0 L100 0 L100 80 Z");
  // This click lies on the other box, yet it just ends the edit: the path layer stays selected and
  // no step is recorded.
  press([425, 325]);
  expect(world.selection.tool).toBe(EditorTool.MOVE);
  expect(selectedLayers(world)).toEqual([eid]);
  expect(outside).toBeGreaterThan(0);
  expect(world.history.undoLabels).toEqual([
    "Add vertex",
    "Toggle smooth vertex",
    "Edit path",
    "Edit path",
    "Delete vertex",
  ]);
});

test("a line between two vertices bends after the pointer", () => {
  const eid = addPath("M0 0 L100 0 L100 80 Z", 100, 80);
  page.doubleClick(170, 120);
  page.drag([150, 100], [150, 130]);
  // The middle of a cubic curve moves by 3/4 of what both handles move, so following the pointer
  // by 30 takes handles of 40.
  expect(shown(eid)).toBe("M0 0 C0 40 100 40 100 0 L100 80 Z");
  expect(page.world.history.undoLabels).toEqual(["Edit path"]);
});

test("editing an animated path writes the keyframe at the playhead", () => {
  const { world } = page;
  const eid = addPath("M0 0 L100 0 L100 80 Z", 100, 80);
  toggleKeyframeAtPlayhead(world, eid);
  page.doubleClick(170, 120);
  page.drag([200, 100], [210.25, 90]);
  const { Keyframe } = world.components;
  const [keyframe] = queryEntities(world, [Keyframe]);
  // The vertex went 10 above the old top, so the fitted box starts there and the keyframe's points
  // have moved down by 10: the first vertex is at y 10 and the dragged one at y 0.
  expect(serializeVectorPath(Keyframe.path[keyframe]!, 6)).toBe("M0 10 L110.25 0 L100 90 Z");
});

test.each<[string, (eid: number) => void]>([
  ["stands", () => {}],
  [
    "flies",
    (eid) => {
      setKeyframe(page.world, eid, "position.x", { time: 0, value: 100 });
      setKeyframe(page.world, eid, "position.x", { time: 30, value: 300 });
    },
  ],
  [
    "turns",
    (eid) => {
      setKeyframe(page.world, eid, "rotation", { time: 0, value: 0 });
      setKeyframe(page.world, eid, "rotation", { time: 30, value: 90 });
    },
  ],
  ["comes in", (eid) => void addTextAnimation(page.world, eid, findTextPreset("twist")!, "in")],
])("a path that %s keeps all but the dragged corner in place, with what lies in it", (_, begin) => {
  const { world } = page;
  const scene = addBox(world, [0, 0, 700, 500], { scene: true });
  const eid = addPath("M0 0 L100 0 L100 80 L0 80 Z", 100, 80);
  appendChild(world, eid, scene);
  // A child of the path layer; it must not shift when the box of its parent grows.
  const inside = addBox(world, [20, 20, 10, 10], { parent: eid });
  begin(eid);
  const visualizer = findLayerEffect("path-visualizer")!;
  const effect = addShaderEffect(world, eid, visualizer);
  // The effect keeps a coordinate of its own, which has to be carried along when the box gets
  // another corner.
  const label = () => Number(readEffectParams(world, effect, visualizer).originX);
  /** Where the last corner, which has a place in the path and a label, and the layer in it are. */
  const placesAt = (frame: number) => {
    world.components.Computed.localTime[scene] = frame;
    page.frame();
    page.frame();
    // A subpath stores its start and then six numbers per segment, so vertex k begins at index 6k;
    // 18 is the fourth corner, which is not dragged.
    const corner = readCurrentPath(world, eid)!.subpaths[0].points.slice(18, 20);
    const { x, y } = applyAffine(placeOnCanvas(world, eid), corner[0], corner[1]);
    // When the box grows to the left, the corner's x in the path rises. The sum stays equal if the
    // label's originX falls by the same amount.
    return [x, y, ...entityScreenQuad(world, inside).flatMap((at) => [at.x, at.y]), label() + corner[0]].map(
      Math.round,
    );
  };
  // Measured at and after the last keyframe, while the edit happens at frame 0, so a correction
  // that fits just the edited moment would show up.
  const before = [40, 30].map(placesAt);
  placesAt(0);
  enterPathEdit(world, eid);
  page.frame();
  const [from] = entityScreenQuad(world, eid);
  page.drag([from.x, from.y], [from.x - 40, from.y - 30]);
  expect(world.components.Computed.width[eid]).toBeGreaterThan(100);
  expect([40, 30].map(placesAt)).toEqual(before);
  const seen = entityScreenQuad(world, eid)[0];
  // The playhead is at frame 30 now. A point three pixels inside the dragged corner must count as
  // a hit.
  expect(hitTestEntity(world, eid, { x: seen.x + 3, y: seen.y + 3 })).toBe(true);
});

test("a path is seen and picked also where it reaches beyond its box, as one that swings out of it", () => {
  const { world } = page;
  // The path runs to 300 in a box of 100, so it is seen up to x 400, and the hit at 380 is well
  // outside the box. The bound of 700 keeps the seen area from being merely huge.
  const eid = addPath("M0 0 L300 0 L300 80 L0 80 Z", 100, 80);
  expect(hitTestEntity(world, eid, { x: 380, y: 150 })).toBe(true);
  const { minX, maxX } = seenBounds(world, eid);
  expect([minX <= 100, maxX >= 400, maxX < 700]).toEqual([true, true, true]);
});

test("a point added at one keyframe is in all of them, and the stroke goes on where it began", () => {
  const { world } = page;
  const { Computed, PathStart } = world.components;
  const scene = addBox(world, [0, 0, 700, 500], { scene: true });
  const eid = addPath("M0 0 L200 0 L200 100 L0 100 Z", 200, 100);
  appendChild(world, eid, scene);
  setComponent(world, eid, PathStart, { first: [2], reverse: [false] });
  const showFrame = (frame: number) => {
    Computed.localTime[scene] = frame;
    page.frame();
    page.frame();
  };
  // Both keyframes get the same outline; the edit that follows is made at frame 60.
  for (const frame of [0, 60]) {
    showFrame(frame);
    toggleKeyframeAtPlayhead(world, eid);
  }
  enterPathEdit(world, eid);
  page.frame();
  page.click(250, 100);
  // The new vertex is inserted at index 1, so the corner that was number 2 is now number 3 and the
  // stroke still starts there.
  expect(PathStart[eid]!.first).toEqual([3]);
  // Halfway between the keyframes the outline is blended. It has five clean corners here because
  // both of them received the vertex.
  showFrame(30);
  expect(serializeVectorPath(readCurrentPath(world, eid)!, 0)).toBe("M0 0 L150 0 L200 0 L200 100 L0 100 Z");
  expect(deleteSelectedPathVertex(world)).toBe(true);
  expect(PathStart[eid]!.first).toEqual([2]);
});

test("editing a path stops the film, which would get a keyframe in each frame", () => {
  const { world } = page;
  const { Playback } = world.components;
  const scene = addBox(world, [0, 0, 700, 500], { scene: true });
  const eid = addPath("M0 0 L100 0 L100 80 Z", 100, 80);
  appendChild(world, eid, scene);
  toggleKeyframeAtPlayhead(world, eid);
  setComponent(world, scene, Playback, { playing: 1 }, false);
  enterPathEdit(world, eid);
  expect(Playback.playing[scene]).toBe(0);
});

test("a vertex becomes the first point, the arrow turns the stroke round", () => {
  const { world } = page;
  const eid = addBox(world, [100, 100, 200, 100]);
  selectOnly(world, eid);
  setTrimEditTarget(eid);
  page.frame();
  const { PathStart } = world.components;
  // The corner at the lower right. The layer is a plain rectangle, so this works without a vector
  // path.
  press([300, 200]);
  expect(PathStart[eid]).toEqual({ first: [10], reverse: [false] });
  // From there the stroke runs to the left.
  press([285, 200]);
  expect(PathStart[eid]).toEqual({ first: [10], reverse: [true] });
  // Reversed, the stroke leaves the corner upwards, so the arrow now lies 15 pixels above it
  // instead of 15 to the left.
  press([300, 185]);
  expect(PathStart[eid]).toEqual({ first: [10], reverse: [false] });
  expect(world.history.undoLabels).toEqual(["Set first point", "Reverse path", "Reverse path"]);
});

test("the first point of a rectangle stays at its corner, however round that gets", () => {
  const { world } = page;
  const { CornerRadius, PathStart } = world.components;
  const eid = addBox(world, [100, 100, 200, 100]);
  selectOnly(world, eid);
  setTrimEditTarget(eid);
  page.frame();
  // Sets the radius and returns where the stroke then starts, in the layer's coordinates. The
  // rectangle is 200 by 100, so its lower right corner is (200, 100).
  const startAt = (radius: number) => {
    setComponent(world, eid, CornerRadius, radius);
    const outline = buildShapeOutline(world, eid)!;
    const [{ x, y }] = startOutlineAt(outline, startOn(world, eid, outline));
    return [Math.round(x), Math.round(y)];
  };
  press([300, 200]);
  // The start stays where the arc meets the right edge, one radius above the corner: 100 - 30 =
  // 70. The last 0 shows that a large radius leaves no lasting change.
  expect([0, 10, 30, 0].map(startAt)).toEqual([
    [200, 100],
    [200, 90],
    [200, 70],
    [200, 100],
  ]);
  // The other end of the same corner.
  startAt(30);
  page.frame();
  // With radius 30 the arc meets the bottom edge at x 200 - 30 = 170 in the layer, which is 270 on
  // the canvas.
  press([270, 200]);
  expect([30, 10, 0].map(startAt)).toEqual([
    [170, 100],
    [190, 100],
    [200, 100],
  ]);
  expect(PathStart[eid]!.reverse).toEqual([false]);
});
