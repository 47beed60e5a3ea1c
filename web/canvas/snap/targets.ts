import { entityScreenQuad, isTilted, projectPoint } from "@document/camera";
import {
  anyOf,
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  selectedLayers,
} from "@document/world/core";
import { type Point, type Quad, transformedRectQuad } from "@document/world/geometry";
import { createSlots } from "@ground/basics";
import { toFlatPlane } from "@picture/render/hit";
import { quadSnapCandidates, type SnapCandidate, type SnapCandidates } from "./candidates";
import { boxAround, framedLayers } from "./selection-box";

/** What the layers of the running drag can line up with; collected once, when it starts. */
export const snapTargets: SnapCandidates = { x: [], y: [] };
export type SnapTargets = typeof snapTargets;

type GuideTargets = (world: EditorWorld, parent: number) => SnapCandidates | null;

/** Layout guides of a frame, offered by whoever draws them. */
export const guideSnapping = createSlots<{ targetsOf: GuideTargets }>("guide snapping", {
  targetsOf: () => null,
});

/** Half of the range of a coordinate, in hundredths of a pixel, of which two fit into one number. */
const RANGE = 2 ** 25;

/** Equal for places that are so to two decimals. There may be a hundred thousand, for which texts take long. */
function placeKey(value: number, across: number): number | string {
  const [first, second] = [Math.round(value * 100), Math.round(across * 100)];
  if (Math.abs(first) < RANGE && Math.abs(second) < RANGE) return first * 2 * RANGE + second;
  return `${first}:${second}`;
}

/** The tilted layer in which the dragged one lies. What lies in it lines up on its plane, not as it is seen. */
let plane: number | null = null;

function tiltedParent(world: EditorWorld, eid: number): number | null {
  const parent = parentOf(world, eid);
  return parent !== null && isTilted(world, parent) ? parent : null;
}

function quadOnPlane(world: EditorWorld, eid: number): Quad {
  const seen = entityScreenQuad(world, eid);
  const parent = plane;
  return parent === null ? seen : (seen.map((corner) => toFlatPlane(world, parent, corner)) as Quad);
}

/**
 * The corners of the selection where they line up with its neighbours, once those are collected. Null where its
 * layers lie on several planes.
 */
export function selectionSnapQuad(world: EditorWorld): Quad | null {
  const layers = framedLayers(world);
  if (layers.length === 0 || layers.some((eid) => tiltedParent(world, eid) !== plane)) return null;
  const quads = layers.map((eid) => quadOnPlane(world, eid));
  if (quads.length === 1) return quads[0];
  const { mat, width, height } = boxAround(quads);
  return transformedRectQuad(mat, width, height);
}

/** Shows what lines up. */
export function addSnapLine(world: EditorWorld, from: Point, to: Point): void {
  const seen = (point: Point) => (plane === null ? point : (projectPoint(world, plane, point) ?? point));
  world.snapLines.push({ from: seen(from), to: seen(to) });
}

export function collectSnapTargets(world: EditorWorld): void {
  const { Computed, Geometry, Group, Selected, Deleted, Culled, Hidden } = world.components;
  snapTargets.x = [];
  snapTargets.y = [];
  const known = { x: new Set<number | string>(), y: new Set<number | string>() };
  const add = (axis: "x" | "y", candidate: SnapCandidate) => {
    const key = placeKey(candidate.value, axis === "x" ? candidate.point.y : candidate.point.x);
    if (known[axis].has(key)) return;
    known[axis].add(key);
    snapTargets[axis].push(candidate);
  };
  const addBox = (eid: number) => {
    const candidates = quadSnapCandidates(quadOnPlane(world, eid));
    for (const candidate of candidates.x) add("x", candidate);
    for (const candidate of candidates.y) add("y", candidate);
  };

  const selection = selectedLayers(world);
  const planes = new Set(selection.map((eid) => tiltedParent(world, eid)));
  plane = planes.size === 1 ? [...planes][0] : null;
  const parent = selection.length === 1 ? parentOf(world, selection[0]) : plane;
  const layer = anyOf(Geometry, Group);
  const neighbours =
    parent === null
      ? queryEntities(world, [layer, noneOf(Selected, Deleted, Culled, Hidden, ChildOf("*"))])
      : queryEntities(world, [layer, noneOf(Selected, Deleted, Culled, Hidden), ChildOf(parent)]);
  for (const neighbour of neighbours) if (Computed.visibility[neighbour] !== 0) addBox(neighbour);
  if (parent === null) return;
  if (!hasComponent(world, parent, Selected)) addBox(parent);
  const guides = guideSnapping.targetsOf(world, parent);
  if (!guides) return;
  snapTargets.x.push(...guides.x);
  snapTargets.y.push(...guides.y);
}
