import { positionAtRest, shiftPosition } from "@document/transforms";
import {
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  queryEntities,
  saveWorldState,
} from "@document/world/core";
import type { Box } from "@ground/basics";

/** Canvas pixels between frames. */
const FRAME_SPACING = 100;
const REVEAL_MARGIN_PX = 40;

function unionOf(boxes: readonly Box[]): Box | null {
  if (!boxes.length) return null;
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  return {
    x,
    y,
    width: Math.max(...boxes.map((box) => box.x + box.width)) - x,
    height: Math.max(...boxes.map((box) => box.y + box.height)) - y,
  };
}

/** Where a box could stand to the right of its place without touching a frame. */
export function findFreeSlotRight(world: EditorWorld, box: Box, ignored: ReadonlySet<number>): number {
  const { Scene, Deleted, Computed } = world.components;
  const obstacles = queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))])
    .filter((scene) => !ignored.has(scene))
    .map((scene) => ({
      ...positionAtRest(world, scene),
      width: Computed.width[scene] ?? 0,
      height: Computed.height[scene] ?? 0,
    }))
    .filter(({ y, width, height }) => width > 0 && height > 0 && y + height > box.y && y < box.y + box.height)
    .sort((a, b) => a.x - b.x);
  let x = box.x + box.width + FRAME_SPACING;
  // From left to right: whatever was passed stays behind.
  for (const obstacle of obstacles) {
    const end = obstacle.x + obstacle.width + FRAME_SPACING;
    if (obstacle.x < x + box.width + FRAME_SPACING && end > x) x = end;
  }
  return x;
}

/** How far to shift a span so that it lies in the view, or in its middle when it is larger. */
function shiftIntoView(from: number, length: number, view: number): number {
  if (length > view - 2 * REVEAL_MARGIN_PX) return view / 2 - (from + length / 2);
  if (from < REVEAL_MARGIN_PX) return REVEAL_MARGIN_PX - from;
  return Math.min(0, view - REVEAL_MARGIN_PX - (from + length));
}

/** Moves the view just as far as it takes to see the boxes. */
export function panToReveal(world: EditorWorld, boxes: readonly Box[]): void {
  const union = unionOf(boxes);
  const { camera, canvas } = world;
  const width = (canvas?.width ?? 0) / (world.resolution || 1);
  const height = (canvas?.height ?? 0) / (world.resolution || 1);
  if (!union || !(width > 0 && height > 0)) return;
  const x = shiftIntoView(union.x * camera.a + camera.e, union.width * camera.a, width);
  const y = shiftIntoView(union.y * camera.d + camera.f, union.height * camera.d, height);
  if (!x && !y) return;
  camera.e += x;
  camera.f += y;
  saveWorldState(world);
}

/** Makes room for frames from elsewhere: they stay where they lay, or stand together to the right of what is there. */
export function placePastedScenes(world: EditorWorld, scenes: readonly number[]): void {
  const { Computed, Deleted, Scene } = world.components;
  const boxOf = (scene: number): Box => ({
    ...positionAtRest(world, scene),
    width: Computed.width[scene] ?? 0,
    height: Computed.height[scene] ?? 0,
  });
  const boxes = scenes.map(boxOf);
  const union = unionOf(boxes);
  if (!union || !(union.width > 0 && union.height > 0)) return;
  const pasted = new Set(scenes);
  const isInTheWay = (scene: number) => {
    const { x, y, width, height } = boxOf(scene);
    if (pasted.has(scene) || !(width > 0 && height > 0)) return false;
    const isAbreast = x < union.x + union.width && x + width > union.x;
    return isAbreast && y < union.y + union.height && y + height > union.y;
  };
  const others = queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))]);
  const shift = others.some(isInTheWay) ? findFreeSlotRight(world, union, pasted) - union.x : 0;
  if (shift) {
    for (const scene of scenes) {
      shiftPosition(world, scene, { x: shift, y: 0 });
    }
  }
  panToReveal(
    world,
    boxes.map((box) => ({ ...box, x: box.x + shift })),
  );
}

/** Moves copies, which lie on their originals, together to free space on the right, and shows them there. */
export function placeCopiesBeside(world: EditorWorld, copies: ReadonlyMap<number, number>): void {
  const { Computed, Size } = world.components;
  const boxes = [...copies].map(([source, copy]) => {
    // A new group is measured with the next frame.
    const measured = hasComponent(world, copy, Size) ? copy : source;
    const size = { width: Computed.width[measured] ?? 0, height: Computed.height[measured] ?? 0 };
    return { ...positionAtRest(world, copy), ...size };
  });
  const union = unionOf(boxes);
  if (!union || !(union.width > 0)) return;
  const ignored = new Set([...copies.keys(), ...copies.values()]);
  const shift = findFreeSlotRight(world, union, ignored) - union.x;
  for (const copy of copies.values()) {
    shiftPosition(world, copy, { x: shift, y: 0 });
  }
  panToReveal(
    world,
    boxes.map((box) => ({ ...box, x: box.x + shift })),
  );
}
