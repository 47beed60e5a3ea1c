import { createBackgroundFill } from "@document/paints";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import type { BackgroundSpec } from "@document/world/templates";
import type { FrameSize } from "../read/record";

/** When a layer shows, in frames of what it lies in. */
export interface Span {
  start: number;
  length: number;
}

export function showDuring(world: EditorWorld, layer: number, { start, length }: Span): void {
  const { Delay, Trim } = world.components;
  setComponent(world, layer, Delay, Math.max(0, Math.round(start)));
  setComponent(world, layer, Trim, { start: 0, end: Math.max(1, Math.round(length)) });
}

/** Adds a layer that covers its frame with a colour or gradient. */
export function addBackdrop(
  world: EditorWorld,
  frame: number,
  name: string,
  size: FrameSize,
  span: Span,
  look: BackgroundSpec,
): number {
  const { Geometry, Name } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  setComponent(world, layer, Name, name);
  resizeEntity(world, layer, { ...size });
  createBackgroundFill(world, layer, look);
  appendChild(world, layer, frame);
  showDuring(world, layer, span);
  return layer;
}

/** Where an anchor such as "tl" lies in its box, as parts of its width and height: in the middle unless it says more. */
export function anchorPlace([down, across]: string): { x: number; y: number } {
  const partOf = (letter: string | undefined, first: string, last: string) =>
    letter === first ? 0 : letter === last ? 1 : 0.5;
  return { x: partOf(across, "l", "r"), y: partOf(down, "t", "b") };
}

/** A picture or film of which the size is known. */
export type SizedAsset = AssetRecord & FrameSize;

export const hasSize = (asset: AssetRecord): asset is SizedAsset =>
  Number(asset.width) > 0 && Number(asset.height) > 0;
