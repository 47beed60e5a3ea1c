import { afterEach, beforeEach, expect, test } from "vitest";
import { addBox, type CanvasTest, createCanvasTest } from "../testing";
import "../gestures";
import { readCurrentPath, toggleKeyframeAtPlayhead } from "@engine/animation";
import { selectedLayers } from "@engine/canvas/camera";
import { buildShapeOutline } from "@engine/render/shape";
import {
  createEntity,
  EditorTool,
  GeometryKind,
  parentOf,
  queryEntities,
  selectOnly,
  setComponent,
} from "@engine/world/core";
import { resizeEntity, serializeVectorPath } from "@engine/world/geometry";
import { deleteSelectedPathVertex, exitPathEdit, finishPenPath, isPenDrawing, setTrimEditTarget } from ".";

let page: CanvasTest;
beforeEach(async () => {
  page = await createCanvasTest();
});
afterEach(() => {
  setTrimEditTarget(null);
  page.dispose();
});

const press = (...points: [number, number][]) => {
  for (const [x, y] of points) page.click(x, y);
};

function usePen() {
  page.world.selection.tool = EditorTool.PEN;
  page.frame();
}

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
  const { Geometry, Position, Rotation, VectorPath, Paint } = world.components;
  let eid = 0;
  world.history.untrack(() => {
    eid = createEntity(world);
    setComponent(world, eid, Geometry, GeometryKind.PATH);
    setComponent(world, eid, Position, { x: 100, y: 100 });
    setComponent(world, eid, Rotation, rotation);
    resizeEntity(world, eid, { width, height });
    setComponent(world, eid, VectorPath, { paths: [{ d }], w: width, h: height });
    void Paint;
  });
  selectOnly(world, eid);
  page.frame();
  return eid;
}

const shown = (eid: number) => serializeVectorPath(readCurrentPath(page.world, eid)!);

test("presses of the pen make one closed layer in one step", () => {
  const { world } = page;
  usePen();
  press([100, 100], [200, 100], [200, 180], [100, 100]);
  const path = drawnPath();
  expect(path).toMatchObject({ d: "M0 0 L100 0 L100 80 Z", at: [100, 100], size: [100, 80], name: "Path" });
  expect(selectedLayers(world)).toEqual([path.eid]);
  expect(world.selection.tool).toBe(EditorTool.MOVE);
  page.frame();
  // The light stroke of a new path.
  expect([...world.ctx!.getImageData(150, 101, 1, 1).data]).toEqual([0xe0, 0xe0, 0xe0, 255]);
  world.history.undo();
  expect(world.history.canUndo).toBe(false);
  expect(drawnPath().eid).toBeUndefined();
});
