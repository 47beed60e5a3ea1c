import { entityScreenQuad } from "@engine/canvas/camera";
import {
  anyOf,
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  selectedLayers,
} from "@engine/world/core";
import { twoDecimals } from "@engine/world/geometry";
import { quadSnapCandidates, type SnapCandidate, type SnapCandidates } from "./candidates";

/** What the layers of the running drag can line up with; collected once, when it starts. */
export const snapTargets: SnapCandidates = { x: [], y: [] };
export type SnapTargets = typeof snapTargets;

type GuideTargets = (world: EditorWorld, parent: number) => SnapCandidates | null;

let guideTargets: GuideTargets = () => null;

/** Layout guides of a frame, offered by whoever draws them. */
export function registerGuideSnapTargets(targets: GuideTargets): void {
  guideTargets = targets;
}

export function collectSnapTargets(world: EditorWorld): void {
  const { Computed, Geometry, Group, Selected, Deleted, Culled, Hidden } = world.components;
  snapTargets.x = [];
  snapTargets.y = [];
  const known = new Set<string>();
  const add = (axis: "x" | "y", candidate: SnapCandidate) => {
    const across = axis === "x" ? candidate.point.y : candidate.point.x;
    const key = `${axis}:${twoDecimals(candidate.value)}:${twoDecimals(across)}`;
    if (known.has(key)) return;
    known.add(key);
    snapTargets[axis].push(candidate);
  };
  const addBox = (eid: number) => {
    const candidates = quadSnapCandidates(entityScreenQuad(world, eid));
    for (const candidate of candidates.x) add("x", candidate);
    for (const candidate of candidates.y) add("y", candidate);
  };

  const selection = selectedLayers(world);
  const parent = selection.length === 1 ? parentOf(world, selection[0]) : null;
  const layer = anyOf(Geometry, Group);
  const neighbours =
    parent === null
      ? queryEntities(world, [layer, noneOf(Selected, Deleted, Culled, Hidden, ChildOf("*"))])
      : queryEntities(world, [layer, noneOf(Selected, Deleted, Culled, Hidden), ChildOf(parent)]);
  for (const neighbour of neighbours) if (Computed.visibility[neighbour] !== 0) addBox(neighbour);
  if (parent === null) return;
  if (!hasComponent(world, parent, Selected)) addBox(parent);
  const guides = guideTargets(world, parent);
  if (!guides) return;
  snapTargets.x.push(...guides.x);
  snapTargets.y.push(...guides.y);
}
