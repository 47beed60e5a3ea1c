import { zoomToFitFrame } from "@document/camera";
import { uniqueLayerName } from "@document/commands";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { addSolidFill, type DrawingTool, drawnBox, finishDrawing } from "../drawing";
import { findFreeSpot } from "../free-spot";

export interface NewScene {
  x: number;
  y: number;
  width: number;
  height: number;
  /** Otherwise the next free name after "Scene". */
  name?: string;
  parent?: number | null;
  /** Whether it is black and cuts off what reaches beyond it; else all in it and behind it is seen. */
  hasGround?: boolean;
}

/** Makes an empty frame. Call it inside a transaction. */
export function createScene(
  world: EditorWorld,
  { x, y, width, height, name, parent, hasGround = true }: NewScene,
): number {
  const { ClipsContent, Geometry, Name, Playback, Position, Scene } = world.components;
  const scene = createEntity(world);
  setComponent(world, scene, Geometry, GeometryKind.RECT);
  attachComponent(world, scene, Scene);
  if (hasGround) attachComponent(world, scene, ClipsContent);
  setComponent(world, scene, Playback, {});
  setComponent(world, scene, Name, name ?? uniqueLayerName(world, "Scene"));
  setComponent(world, scene, Position, { x: Math.round(x), y: Math.round(y) });
  if (parent != null) appendChild(world, scene, parent);
  resizeEntity(world, scene, { width, height });
  if (hasGround) addSolidFill(world, scene, 0x000000);
  return scene;
}

function addScene(world: EditorWorld, place: NewScene): number {
  const scene = world.history.transaction("Add scene", () => createScene(world, place));
  activateScene(world, scene);
  finishDrawing(world, scene);
  return scene;
}

/** Canvas pixels between frames. */
const GAP = 100;

/** Adds a frame beside what is on the canvas, and shows it. */
export function addSceneOfSize(
  world: EditorWorld,
  { width, height }: { width: number; height: number },
): void {
  const { x, y } = findFreeSpot(world, width, height, GAP);
  zoomToFitFrame(world, addScene(world, { x: x - width / 2, y: y - height / 2, width, height }));
}

const CLICK_SIZE = { width: 1920, height: 1080 };

/** Draws frames. They always stand on the canvas itself, also when drawn over another one. */
export const sceneTool: DrawingTool = {
  preview: "box",
  previewColour: "#000000",
  draw(world, gesture) {
    const { topLeft, width, height } = drawnBox(world, gesture, null, CLICK_SIZE);
    addScene(world, { ...topLeft, width, height });
  },
};
