import { entityScreenTransform } from "@engine/canvas/camera";
import { createScene } from "@engine/canvas/tools";
import { selectInStep, takeOverTransform } from "@engine/clips";
import { layerFills, placeFills } from "@engine/paints";
import { readMatrix, updateLocalTransform } from "@engine/transforms";
import { playbackClockFrame } from "@engine/world/animation";
import { entityDisplayName, getEntityPixelSize } from "@engine/world/commands";
import {
  activateScene,
  ancestorsOf,
  appendChild,
  attachComponent,
  ConstraintMode,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  moveToParent,
  removeChild,
  setComponent,
  stackingOrderOf,
} from "@engine/world/core";
import { invertAffine, multiplyAffine } from "@engine/world/geometry";
import { FAMILIES } from "../registry/families";
import { currentTemplate, showUnsaved } from "./run";
import { lengthOf, scheduleTemplatePersist } from "./save";
import { placeAboveHostLayer } from "./stacking";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";

/**
 * A template stands on the canvas as a frame with a clock of its own, or in another frame as a layer, which plays with
 * that. It can become the other by being moved: its surface, with all that was set for it, stays the same entity.
 */

/** Lets another entity show a template, also to those who know it by its key. */
function handOver(world: EditorWorld, from: number, to: number): void {
  const { Key, MountPath, MountScript } = world.components;
  const template = currentTemplate(world, from);
  const key = Key[from] ?? "";
  const mount = {
    mountId: MountScript.mountId[from] ?? "",
    scriptAssetId: MountScript.scriptAssetId[from] ?? "",
  };
  for (const component of [Key, MountPath, MountScript]) detachComponent(world, from, component);
  setComponent(world, to, Key, key);
  setComponent(world, to, MountPath, { mountId: mount.mountId, path: "0" });
  setComponent(world, to, MountScript, mount);
  // What is stored says whether it is a frame.
  if (template) showUnsaved(world, to, template);
  scheduleTemplatePersist(world, to);
}

/** Hands over the colours, lines, shadows and effects that were given to a frame or layer. */
function moveLook(world: EditorWorld, from: number, to: number): void {
  const { effects, shadows, strokes } = world.components.Cache;
  const fills = layerFills(world, from, true);
  for (const part of [fills, strokes[from], shadows[from], effects[from]].flatMap((parts) => parts ?? [])) {
    removeChild(world, part, from);
    appendChild(world, part, to);
  }
  placeFills(world, to, fills);
}

/** Hands layers over to a parent, where they look as they did in the old one. */
function handLayers(world: EditorWorld, layers: readonly number[], from: number, to: number): void {
  const change = multiplyAffine(
    invertAffine(entityScreenTransform(world, to)),
    entityScreenTransform(world, from),
  );
  for (const layer of layers) {
    moveToParent(world, layer, to);
    takeOverTransform(world, layer, change);
    updateLocalTransform(world, layer);
  }
}

const others = (world: EditorWorld, frame: number, surface: number) =>
  stackingOrderOf(world, frame).filter((layer) => layer !== surface);

/** Puts a template that fills a frame into another frame, as a layer that takes along what else the frame held. */
export function moveTemplateIntoFrame(world: EditorWorld, frame: number, destination: number): void {
  const surface = getTemplateDrawingSurface(world, frame);
  if (surface === null) return;
  const { ClipsContent, Computed, Constraint, Delay, Name } = world.components;
  const name = Name[frame];
  world.history.transaction("Move template into frame", () => {
    const now = playbackClockFrame(world, destination);
    const isSeen = now < (Computed.end[surface] ?? 0);
    const riding = others(world, frame, surface);
    moveLook(world, frame, surface);
    handLayers(world, riding, frame, surface);
    // As the frame did.
    if (riding.length) attachComponent(world, surface, ClipsContent);
    handLayers(world, [surface], frame, destination);
    placeAboveHostLayer(world, destination, surface);
    if (!isSeen) setComponent(world, surface, Delay, (Delay[surface] ?? 0) + now);
    detachComponent(world, surface, Constraint);
    handOver(world, frame, surface);
    setComponent(world, surface, Name, name);
    deleteEntity(world, frame);
    selectInStep(world, [surface]);
  });
  activateScene(world, destination);
}

/** Gives a template layer that stands on the canvas itself a frame of its own, which it fills. */
export function moveShotOutOfFrame(world: EditorWorld, layer: number): number {
  const { ClipsContent, Constraint, Delay, LocalTransform, Name, Trim } = world.components;
  const template = currentTemplate(world, layer);
  const loopSec = template && FAMILIES.get(template.template)?.loopSec(template.params);
  const frame = world.history.transaction("Move shot out of its frame", () => {
    const scene = createScene(world, { x: 0, y: 0, ...getEntityPixelSize(world, layer), name: Name[layer] });
    const place = readMatrix(LocalTransform, layer);
    updateLocalTransform(world, scene);
    takeOverTransform(world, scene, place);
    if (layerFills(world, layer, true).length) {
      for (const fill of layerFills(world, scene)) deleteEntity(world, fill);
    }
    moveLook(world, layer, scene);
    moveToParent(world, layer, scene);
    takeOverTransform(world, layer, invertAffine(place));
    updateLocalTransform(world, layer);
    // What rides on it begins when it did, counted from the beginning of the shot.
    setComponent(world, layer, Delay, 0);
    for (const riding of stackingOrderOf(world, layer)) moveToParent(world, riding, scene);
    detachComponent(world, layer, ClipsContent);
    setComponent(world, layer, Constraint, {
      horizontal: ConstraintMode.STRETCH,
      vertical: ConstraintMode.STRETCH,
    });
    if (loopSec) setComponent(world, layer, Trim, { start: 0, end: lengthOf(loopSec) });
    handOver(world, layer, scene);
    selectInStep(world, [scene]);
    return scene;
  });
  activateScene(world, frame);
  return frame;
}

/** Puts a group of template layers that stands on the canvas itself into a new frame of the given size. */
export function moveGroupOfShotsToOwnFrame(
  world: EditorWorld,
  group: number,
  size: { width: number; height: number },
): number {
  const { Position } = world.components;
  const frame = world.history.transaction("Move a group of shots to its own frame", () => {
    const scene = createScene(world, { x: Position.x[group] ?? 0, y: Position.y[group] ?? 0, ...size });
    moveToParent(world, group, scene);
    setComponent(world, group, Position, { x: 0, y: 0 });
    selectInStep(world, [scene]);
    return scene;
  });
  activateScene(world, frame);
  return frame;
}

/** The template layers within an entity. */
export const shotsWithin = (world: EditorWorld, root: number): number[] =>
  entitySubtree(world, root).filter(
    (eid) =>
      eid !== root && hostKind(world, eid) === "layer" && !hasComponent(world, eid, world.components.Deleted),
  );

const holdsTemplate = (world: EditorWorld, layer: number) =>
  hostKind(world, layer) !== null || shotsWithin(world, layer).length > 0;

/** Why a template layer around `parent` can't take some layers in; null when it can, or there is none. */
export function planMoveIntoShot(
  world: EditorWorld,
  layers: readonly number[],
  parent: number,
): string | null {
  const shot = [parent, ...ancestorsOf(world, parent)].find((eid) => hostKind(world, eid) === "layer");
  if (shot === undefined) return null;
  const name = entityDisplayName(world, shot);
  for (const layer of layers) {
    const own = entityDisplayName(world, layer);
    if (hasComponent(world, layer, world.components.Scene))
      return `"${own}" carries a clock of its own — a frame — and "${name}" is a shot: a shot cannot hold one (it would free-run on a second playhead). Nothing was moved; drop it on the frame instead.`;
    if (holdsTemplate(world, layer))
      return `"${own}" is (or holds) a shot, and "${name}" is a shot too — a shot cannot hold shots. Nothing was moved; reorder it in the frame's own band instead.`;
  }
  return null;
}
