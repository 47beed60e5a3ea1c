import { ChildOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";

/** How long the notice of a finished export stays. */
export const EXPORT_TOAST_MS = 20_000;

/** The place of a scene among the scenes of its project, from 1. */
export function sceneNumberOf(world: EditorWorld, scene: number): number {
  const { Deleted, Scene } = world.components;
  const scenes = [...queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))])].sort((a, b) => a - b);
  return Math.max(0, scenes.indexOf(scene)) + 1;
}

/** What a scene is called; one without a name goes by its number. */
export const sceneLabel = (world: EditorWorld, scene: number, number = sceneNumberOf(world, scene)): string =>
  (world.components.Name[scene] ?? "").trim() || `Scene ${number}`;

/** What the file of a scene is called. Formats of one design, which have one name, are told apart by their sizes. */
export function sceneFileLabel(
  world: EditorWorld,
  scene: number,
  number = sceneNumberOf(world, scene),
): string {
  const { Computed, Deleted, Name, Scene } = world.components;
  const label = sceneLabel(world, scene, number);
  const sizeOf = (eid: number) =>
    [Computed.width[eid], Computed.height[eid]].map((side) => Math.round(side ?? 0)).join("x");
  const size = sizeOf(scene);
  const hasOtherFormat = queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))]).some(
    (other) => (Name[other] ?? "").trim() === label && sizeOf(other) !== size,
  );
  return hasOtherFormat ? `${label} ${size}` : label;
}

export const formatFileSize = (bytes: number): string =>
  bytes < 1_000_000 ? `${Math.max(1, Math.round(bytes / 1000))} KB` : `${(bytes / 1_000_000).toFixed(1)} MB`;
