import { type EditorWorld, GeometryKind, hasComponent, parentOf } from "@document/world/core";
import { type Affine, applyAffine, invertAffine, type Point } from "@document/world/geometry";
import { firstLetters } from "@ground/basics";

export interface PixelSize {
  width: number;
  height: number;
}

const DEFAULT_ITEM_SIZE: PixelSize = { width: 300, height: 300 };

/** Whether an entity stands on the canvas by itself. */
export function isTopLevelItem(world: EditorWorld, eid: number): boolean {
  const { Deleted, Scene, Geometry, Group } = world.components;
  if (hasComponent(world, eid, Deleted)) return false;
  if (hasComponent(world, eid, Scene)) return true;
  if (parentOf(world, eid) !== null) return false;
  return hasComponent(world, eid, Geometry) || hasComponent(world, eid, Group);
}

/** What lists call an entity. */
export function entityDisplayName(world: EditorWorld, eid: number): string {
  const { Name, Geometry, Chars, Scene, Group } = world.components;
  if (hasComponent(world, eid, Name) && Name[eid]) return Name[eid];
  if (hasComponent(world, eid, Geometry) && Geometry[eid] === GeometryKind.TEXT) {
    const line = (Chars[eid] ?? "").trim().split("\n")[0].trim();
    const beginning = line.length > 40 ? firstLetters(line, 39) : line;
    return beginning.length < line.length ? `${beginning}…` : line || "Text";
  }
  if (hasComponent(world, eid, Scene)) return "Scene";
  return hasComponent(world, eid, Group) ? "Group" : "Layer";
}

const wholePixels = (length: number): number => Math.max(1, Math.round(length));

export function getEntityPixelSize(world: EditorWorld, eid: number): PixelSize {
  const { Computed, Size } = world.components;
  const side = (name: "width" | "height") =>
    wholePixels(Computed[name][eid] ?? Size[name][eid] ?? DEFAULT_ITEM_SIZE[name]);
  return { width: side("width"), height: side("height") };
}

/** Undoes a transform on a point; of one that flattens everything, only its shift. */
function undo(transform: Affine, x: number, y: number): Point {
  const determinant = transform.a * transform.d - transform.b * transform.c;
  const usable = Number.isFinite(determinant) && Math.abs(determinant) >= 1e-9;
  const point = usable
    ? applyAffine(invertAffine(transform), x, y)
    : { x: x - transform.e, y: y - transform.f };
  return { x: Math.round(point.x), y: Math.round(point.y) };
}

function deviceCamera({ camera, resolution }: EditorWorld): Affine {
  const scaled = { ...camera };
  for (const part of ["a", "b", "c", "d", "e", "f"] as const) scaled[part] *= resolution;
  return scaled;
}

/** From pixels of the canvas to the space that layers at the top level stand in. */
export const canvasPointToWorld = (world: EditorWorld, point: Point): Point =>
  undo(deviceCamera(world), point.x, point.y);

export function centredBox({ width, height }: PixelSize, centre: Point) {
  const size = { width: wholePixels(width), height: wholePixels(height) };
  const position = {
    x: Math.round(centre.x - size.width / 2),
    y: Math.round(centre.y - size.height / 2),
  };
  return { size, position };
}
