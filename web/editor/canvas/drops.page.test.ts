/*
 * Checks the canvas drop handlers with drag events made by hand on a test canvas. One test covers
 * the undo history when a drop interrupts text editing, the other what a drag is promised while it
 * is still over the canvas.
 */
import { addBox, createCanvasTest } from "@canvas/testing";
import { activeTextEdit, beginTextEdit } from "@canvas/tools/text";
import { ChildOf, EditorTool, noneOf, queryEntities } from "@document/world/core";
import { ASSET_DRAG_TYPE, FOLDER_DRAG_TYPE } from "@library/tiles";
import type { AssetRecord } from "@picture/media/import";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";
import { dropTarget, handleCanvasDragOver, handleCanvasDrop } from "./drops";

test("a drop finishes the text that is being written, and has an undo step of its own", async () => {
  const { world, frame, dispose } = await createCanvasTest();
  const text = addText(world, "title", { x: 50, y: 50 });
  frame();
  world.selection.tool = EditorTool.TEXT_EDIT;
  // The edit's transaction is left open on purpose: the drop has to close it before it adds a
  // layer of its own.
  world.history.startTransaction("Edit text");
  beginTextEdit(world, text, false);
  world.assets.set("film", { id: "film", name: "film", type: "IMAGE", width: 80, height: 60 } as AssetRecord);
  const dataTransfer = new DataTransfer();
  dataTransfer.setData(ASSET_DRAG_TYPE, "film");
  await handleCanvasDrop(world, new DragEvent("drop", { clientX: 300, clientY: 200, dataTransfer }));
  expect(activeTextEdit()).toBeNull();
  const { Deleted, Geometry } = world.components;
  // Counts root layers only, leaving out deleted ones and children.
  const layers = () => queryEntities(world, [Geometry, noneOf(Deleted, ChildOf("*"))]);
  expect(layers()).toHaveLength(2);
  // One undo takes back the dropped image alone, and the text stays.
  world.history.undo();
  expect(layers()).toEqual([text]);
  dispose();
});

test("media over a frame is promised a place in it, other drags are promised nothing", async () => {
  const { world, frame, dispose } = await createCanvasTest();
  const scene = addBox(world, [0, 0, 400, 300], { scene: true });
  frame();
  const over = (type: string, clientX: number) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData(type, "it");
    const event = new DragEvent("dragover", { clientX, clientY: 100, dataTransfer, cancelable: true });
    handleCanvasDragOver(world, event);
    return [event.defaultPrevented, dropTarget()?.layer ?? null];
  };
  expect(over(ASSET_DRAG_TYPE, 100)).toEqual([true, scene]);
  // The scene ends at 400, so 600 lies beside it: media are still accepted there, but no layer is
  // named as the target.
  expect(over(ASSET_DRAG_TYPE, 600)).toEqual([true, null]);
  expect(over(FOLDER_DRAG_TYPE, 100)).toEqual([false, null]);
  dispose();
});
