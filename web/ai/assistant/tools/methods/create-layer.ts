import { isSequence, isTextLayer } from "@canvas/edit/kinds";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  type GeometryKind,
  PaintKind,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { LENGTH, optionalNumberArg, PLACE, TIME } from "../protocol/arguments";
import { type ArgumentSchema, number, type ToolArguments } from "../protocol/tool";
import { requireLayerArg } from "./entities";

/** Frames that a layer is seen for when only its start is known. */
const USUAL_LENGTH = 150;

/** In frames of what a layer lies in. */
interface ClipTime {
  start: number;
  length: number;
}

export interface NewLayer {
  parent: number;
  geometry: GeometryKind;
  name: string;
  x: number;
  y: number;
  size?: { width: number; height: number };
  time?: ClipTime;
}

function setClipTime(world: EditorWorld, layer: number, { start, length }: ClipTime): void {
  const { Delay, Trim } = world.components;
  setComponent(world, layer, Delay, start);
  setComponent(world, layer, Trim, { start: 0, end: length });
}

/** Puts a new layer in front of what its parent holds. In a sequence it comes last, unless it has a time. */
export function putInto(world: EditorWorld, layer: number, parent: number, time?: ClipTime): void {
  const { Computed } = world.components;
  const ends = isSequence(world, parent)
    ? stackingOrderOf(world, parent).map((clip) => (Computed.end[clip] ?? 0) - (Computed.delay[parent] ?? 0))
    : [];
  appendChild(world, layer, parent);
  if (time) setClipTime(world, layer, time);
  else if (ends.length) setComponent(world, layer, world.components.Delay, Math.max(...ends));
}

/** Makes a layer in front of what its parent holds. Call it within a step. */
export function createLayer(
  world: EditorWorld,
  { parent, geometry, name, x, y, size, time }: NewLayer,
): number {
  const { Geometry, Name, Position } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Geometry, geometry);
  setComponent(world, layer, Name, name);
  setComponent(world, layer, Position, { x, y });
  if (size) resizeEntity(world, layer, { ...size });
  putInto(world, layer, parent, time);
  return layer;
}

export function addSolidPaint(world: EditorWorld, layer: number, color: number): number {
  const { Color, Paint } = world.components;
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SOLID);
  setComponent(world, fill, Color, color);
  appendChild(world, fill, layer);
  return fill;
}

/** The frame, group or shape that new layers go into. */
export function requireParent(world: EditorWorld, value: unknown, name: string): number {
  const parent = requireLayerArg(world, value, name);
  if (isTextLayer(world, parent))
    throw new Error(`${parent} is a text — give the frame or group to put it in`);
  return parent;
}

export const PLACE_SCHEMA: Record<string, ArgumentSchema> = { x: number(), y: number() };
export const TIME_SCHEMA: Record<string, ArgumentSchema> = {
  start: number("frame it appears"),
  duration: number("frames it stays"),
};

export const placeArgs = ({ x, y }: ToolArguments) => ({
  x: optionalNumberArg(x, "x", PLACE) ?? 0,
  y: optionalNumberArg(y, "y", PLACE) ?? 0,
});

export function timeArgs({ start, duration }: ToolArguments): NewLayer["time"] {
  const from = optionalNumberArg(start, "start", TIME);
  const length = optionalNumberArg(duration, "duration", LENGTH);
  if (from === undefined && length === undefined) return undefined;
  return { start: Math.round(from ?? 0), length: Math.round(length ?? USUAL_LENGTH) };
}
