import { createScene } from "@canvas/tools";
import { bringToFront, playheadIn, selectInStep } from "@document/clips";
import { entityDisplayName, getEntityPixelSize, keysLabel, newCopyKey } from "@document/commands";
import { layerFillsOf, placeFills } from "@document/paints";
import { placeAtRest, refreshShown, takeOverTransform } from "@document/transforms";
import {
  activateScene,
  ancestorsOf,
  anyOf,
  appendChild,
  attachComponent,
  ChildOf,
  ConstraintMode,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  moveToParent,
  noneOf,
  parentOf,
  queryEntities,
  removeChild,
  setComponent,
  stackingOrderOf,
  suspend,
} from "@document/world/core";
import { invertAffine, multiplyAffine, resizeEntity } from "@document/world/geometry";
import { applyComponentRecord, serializeEntityRow, storedNames } from "@document/world/rows";
import { isTemplateLayer } from "@document/world/templates";
import { notices } from "@ground/page";
import { FAMILIES } from "../families/index";
import { CHANNEL_PREFIX } from "./keyed-params";
import { placementOf } from "./placement";
import { programOf } from "./read";
import { scheduleTemplatePersist } from "./save";
import { currentTemplate } from "./settings";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";
import { lengthOf } from "./surroundings";

/**
 * A template stands on the canvas as a frame with a clock of its own, or in another frame as a layer, which plays with
 * that. It can become the other by being moved: its surface, with all that was set for it, stays the same entity.
 */

/**
 * Lets another entity show a template, also to those who know it by its key. Of a frame and its own layer, `frame` keeps its
 * key: it is what other templates show by it.
 */
function handOver(world: EditorWorld, from: number, to: number, frame?: number): void {
  const { Key, MountPath, MountScript, Template } = world.components;
  const frameKey = frame === undefined ? "" : (Key[frame] ?? "");
  const key = frame === from ? newCopyKey() : frameKey || (Key[from] ?? "");
  const mount = { mountId: MountScript.mountId[from] ?? "", scriptAssetId: programOf(world, from) };
  // As it is stored: each photo keeps its id.
  const { Template: stored } = serializeEntityRow(world, from);
  for (const component of [Key, MountPath, MountScript, Template]) detachComponent(world, from, component);
  if (stored) applyComponentRecord(world, to, { Template: stored });
  setComponent(world, to, Key, key);
  setComponent(world, to, MountPath, { mountId: mount.mountId, path: "0" });
  setComponent(world, to, MountScript, mount);
  if (frame === from && frameKey) setComponent(world, from, Key, frameKey);
  scheduleTemplatePersist(world);
}

/** What is set of a frame or layer itself, as a look and as a place. */
const LOOK = storedNames(({ look }) => look);
const PLACE = [
  ...["Position", "Offset", "Rotation", "Scale", "UniformScale", "Skew", "Flip"],
  ...["Pivot", "Anchor", "AnchorPosition"],
];

/**
 * Hands over all that was given to a frame or layer: its colours, lines, shadows and effects, its opacity, corners and
 * blur, its place on the canvas, and the keyframes and animations of all these. Both have the same size.
 */
function moveLook(world: EditorWorld, from: number, to: number): void {
  const { KeyframeTrack, TextAnimator, Animation, Deleted, Cache } = world.components;
  const { effects, shadows, strokes } = Cache;
  const fills = layerFillsOf(world, from, true);
  // The template goes on drawing into the same layer, where the keyframes of its settings belong.
  const moving = queryEntities(world, [
    anyOf(KeyframeTrack, TextAnimator, Animation),
    noneOf(Deleted),
    ChildOf(from),
  ]).filter((part) => !KeyframeTrack.property[part]?.startsWith(CHANNEL_PREFIX));
  for (const part of [fills, strokes[from], shadows[from], effects[from], moving].flatMap(
    (parts) => parts ?? [],
  )) {
    removeChild(world, part, from);
    appendChild(world, part, to);
  }
  placeFills(world, to, fills);
  const row = serializeEntityRow(world, from);
  const own = [...LOOK, ...PLACE].filter((name) => row[name] !== undefined);
  for (const name of PLACE) detachComponent(world, to, world.components[name as "Position"]);
  suspend(world, ["autoKeyframes"], () =>
    applyComponentRecord(world, to, Object.fromEntries(own.map((name) => [name, row[name]]))),
  );
  for (const name of own) detachComponent(world, from, world.components[name as "Position"]);
  for (const eid of [from, to]) refreshShown(world, eid);
}

/** Hands layers over to a parent, where they look as they did in the old one. */
function handLayers(world: EditorWorld, layers: readonly number[], from: number, to: number): void {
  const change = multiplyAffine(invertAffine(placeAtRest(world, to)), placeAtRest(world, from));
  for (const layer of layers) {
    moveToParent(world, layer, to);
    takeOverTransform(world, layer, change);
  }
}

const others = (world: EditorWorld, frame: number, surface: number) =>
  stackingOrderOf(world, frame).filter((layer) => layer !== surface);

/** Puts a template that fills a frame into another frame, as a layer that takes along what else the frame held. */
export function moveTemplateIntoFrame(
  world: EditorWorld,
  frame: number,
  destination: number,
  begin = playheadIn(world, destination),
): void {
  const surface = getTemplateDrawingSurface(world, frame);
  if (surface === null) return;
  const { ClipsContent, Constraint, Name } = world.components;
  const name = Name[frame];
  const riding = others(world, frame, surface);
  world.history.transaction("Move template into frame", () => {
    handLayers(world, riding, frame, surface);
    moveLook(world, frame, surface);
    // As the frame did.
    if (riding.length) attachComponent(world, surface, ClipsContent);
    handLayers(world, [surface], frame, destination);
    bringToFront(world, surface);
    beginAt(world, surface, begin);
    detachComponent(world, surface, Constraint);
    handOver(world, frame, surface);
    setComponent(world, surface, Name, name);
    deleteEntity(world, frame);
    selectInStep(world, [surface]);
  });
  warnLayersOutsideShotClip(world, surface, riding);
  activateScene(world, destination);
}

/** Lets a layer, whatever was cut off its beginning, begin at a frame of its parent. */
function beginAt(world: EditorWorld, layer: number, frame: number): void {
  const { Computed, Delay } = world.components;
  const start = (Computed.start[layer] ?? 0) - (Computed.delay[parentOf(world, layer)!] ?? 0);
  setComponent(world, layer, Delay, (Delay[layer] ?? 0) + frame - start);
}

/**
 * Puts a frame with whatever it holds into another frame, as a layer that looks and plays like it, before all that is
 * there. It begins at a frame of the other one's time, else at the playhead.
 */
export function nestFrame(world: EditorWorld, frame: number, destination: number, begin?: number): void {
  const { ClipsContent, Geometry, Name, Trim } = world.components;
  const startFrames = begin ?? playheadIn(world, destination);
  const surface = getTemplateDrawingSurface(world, frame);
  // What stands among or behind the cards of a template can't ride on it: all of them stay together in one layer.
  const isScenery = (layer: number) => placementOf(world, layer) !== "front";
  const staysWhole = surface !== null && others(world, frame, surface).some(isScenery);
  if (hostKind(world, frame) === "scene" && !staysWhole) {
    moveTemplateIntoFrame(world, frame, destination, startFrames);
    return;
  }
  world.history.transaction("Move frame into frame", () => {
    const held = stackingOrderOf(world, frame);
    if (staysWhole) {
      if (!hasComponent(world, frame, Trim))
        setComponent(world, frame, Trim, { start: 0, end: Trim.end[surface] });
      handOver(world, frame, surface);
    }
    const layer = createEntity(world);
    setComponent(world, layer, Geometry, GeometryKind.RECT);
    setComponent(world, layer, Name, Name[frame]);
    appendChild(world, layer, frame);
    resizeEntity(world, layer, getEntityPixelSize(world, frame));
    handLayers(world, held, frame, layer);
    moveLook(world, frame, layer);
    // Templates go on showing it by its key, and the type of a reel goes on fitting into it.
    const row = serializeEntityRow(world, frame);
    const known = ["Key", "TypeReel"].filter((name) => row[name] !== undefined);
    for (const name of known) detachComponent(world, frame, world.components[name as "Key"]);
    applyComponentRecord(world, layer, Object.fromEntries(known.map((name) => [name, row[name]])));
    attachComponent(world, layer, ClipsContent);
    if (hasComponent(world, frame, Trim))
      setComponent(world, layer, Trim, { start: Trim.start[frame], end: Trim.end[frame] });
    handLayers(world, [layer], frame, destination);
    bringToFront(world, layer);
    beginAt(world, layer, startFrames);
    deleteEntity(world, frame);
    selectInStep(world, [layer]);
  });
  activateScene(world, destination);
}

/** Tells whoever looks into the console that a layer which was cut or began late plays its whole loop from now on. */
function noteShotTimingReset(world: EditorWorld, layer: number, loopSec: number): void {
  const { Delay, Trim } = world.components;
  const loop = lengthOf(loopSec);
  const begin = hasComponent(world, layer, Delay) ? (Delay[layer] ?? 0) : 0;
  const isTrimmed = hasComponent(world, layer, Trim);
  const from = isTrimmed ? (Trim.start[layer] ?? 0) : 0;
  const to = isTrimmed ? (Trim.end[layer] ?? loop) : loop;
  if (!begin && !from && to === loop) return;
  const seconds = (frames: number) => `${(frames / 30).toFixed(1)}s`;
  const cut = from > 0 ? ` from ${seconds(from)} into the template` : "";
  const late = begin > 0 ? `, starting ${seconds(begin)} down the frame's timeline` : "";
  console.warn(
    `[velk] "${entityDisplayName(world, layer)}" left its frame and is a frame of its own now, so its TIMING was reset: a frame owns one length and has no clip to sit on. The clip ran ${seconds(to - from)}${cut}${late}; it is now the template's own ${seconds(loop)} loop. ${keysLabel("Mod+Z")} puts it back.`,
  );
}

/** Gives a template layer that stands on the canvas itself a frame of its own, which it fills. */
export function moveShotOutOfFrame(world: EditorWorld, layer: number): number {
  const { ClipsContent, Constraint, Delay, Name, Trim } = world.components;
  const template = currentTemplate(world, layer);
  const loopSec = template && FAMILIES.get(template.template)?.loopSec(template.params);
  if (loopSec) noteShotTimingReset(world, layer, loopSec);
  const frame = world.history.transaction("Move shot out of its frame", () => {
    const scene = createScene(world, { x: 0, y: 0, ...getEntityPixelSize(world, layer), name: Name[layer] });
    if (layerFillsOf(world, layer, true).length) {
      for (const fill of layerFillsOf(world, scene)) deleteEntity(world, fill);
    }
    moveLook(world, layer, scene);
    moveToParent(world, layer, scene);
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

/** Makes the template of a frame a layer in its middle. Call it, like the next, inside a step. */
export function standInFrame(
  world: EditorWorld,
  frame: number,
  size: { width: number; height: number },
): number {
  const surface = getTemplateDrawingSurface(world, frame);
  if (surface === null) return frame;
  const { width, height } = getEntityPixelSize(world, frame);
  const { Constraint, Position, Trim } = world.components;
  detachComponent(world, surface, Constraint);
  resizeEntity(world, surface, size);
  const [x, y] = [width - size.width, height - size.height].map((space) => Math.round(space / 2));
  setComponent(world, surface, Position, { x, y });
  setComponent(world, frame, Trim, { start: 0, end: Trim.end[surface] });
  handOver(world, frame, surface, frame);
  return surface;
}

/** Lets a template layer fill the frame that holds nothing else. */
export function fillFrame(world: EditorWorld, layer: number, frame: number): number {
  const { Constraint, Delay, Position, Trim } = world.components;
  setComponent(world, layer, Position, { x: 0, y: 0 });
  resizeEntity(world, layer, getEntityPixelSize(world, frame));
  setComponent(world, layer, Constraint, {
    horizontal: ConstraintMode.STRETCH,
    vertical: ConstraintMode.STRETCH,
  });
  if (Delay[layer]) setComponent(world, layer, Delay, 0);
  detachComponent(world, frame, Trim);
  handOver(world, layer, frame, frame);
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
export const findTemplateMountsInSubtree = (world: EditorWorld, root: number): number[] =>
  entitySubtree(world, root).filter(
    (eid) =>
      eid !== root && isTemplateLayer(world, eid) && !hasComponent(world, eid, world.components.Deleted),
  );

const holdsTemplate = (world: EditorWorld, layer: number) =>
  hostKind(world, layer) !== null || findTemplateMountsInSubtree(world, layer).length > 0;

/** The template layer that an entity is or lies in. */
const shotAround = (world: EditorWorld, eid: number): number | undefined =>
  [eid, ...ancestorsOf(world, eid)].find((around) => isTemplateLayer(world, around));

/** Tells which of the layers that were moved into a template layer play only while that isn't there. */
export function warnLayersOutsideShotClip(
  world: EditorWorld,
  parent: number,
  layers: readonly number[],
): void {
  const { start, end } = world.components.Computed;
  const shot = shotAround(world, parent);
  if (shot === undefined || end[shot] <= start[shot]) return;
  const named = (eid: number) => `"${entityDisplayName(world, eid)}"`;
  const clipOf = (eid: number) =>
    [start[eid], end[eid]].map((frame) => `${(frame / world.frameRate).toFixed(1)}s`).join("–");
  const warnings = layers
    .filter((layer) => end[layer] <= start[shot] || start[layer] >= end[shot])
    .map(
      (layer) =>
        `${named(layer)} rode along, but its clip (${clipOf(layer)}) sits entirely outside ${named(shot)}'s clip (${clipOf(shot)}), so it will not appear until one of them moves. Drag the shot's clip edge to cover it, or drag the layer's own clip into the window. ${keysLabel("Mod+Z")} undoes the move.`,
    );
  for (const warning of warnings) console.warn(`[velk] ${warning}`);
  const [first, ...others] = warnings;
  if (first === undefined) return;
  const title = others.length ? `${warnings.length} layers don’t show yet` : "The layer doesn’t show yet";
  notices.warning(title, first);
}

/** Why a template layer around `parent` can't take some layers in; null when it can, or there is none. */
export function planMoveIntoShot(
  world: EditorWorld,
  layers: readonly number[],
  parent: number,
): string | null {
  const shot = shotAround(world, parent);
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
