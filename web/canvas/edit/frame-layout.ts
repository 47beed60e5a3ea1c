import { applyScaleToContent, collectWhole, createDragWriter, type ScalableContent } from "@canvas/gestures";
import { layerFillsOf } from "@document/paints";
import { boxAtRest, matrixAtRest, shiftPosition } from "@document/transforms";
import { keyframesOf } from "@document/world/animation";
import {
  detachComponent,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLive,
  perWorld,
  ScaleMode,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { resizeEntity, transformedRectBounds } from "@document/world/geometry";
import { serializeEntityRow } from "@document/world/rows";
import type { Box, Size } from "@ground/basics";
import { holdCaptionPlace } from "@picture/media/captions";
import { layoutText } from "@picture/text";
import { arrange, smallestLetters, type Thing } from "./arrange";
import {
  isAdjustmentLayer,
  isAudioLayer,
  isCaptionLayer,
  isGroupLayer,
  isTemplateMount,
  isTextLayer,
} from "./kinds";

/** The layers of a frame without rules of their own for how they follow its size. */
function freeLayers(world: EditorWorld, parent: number): number[] {
  const { Constraint, Sequential } = world.components;
  return stackingOrderOf(world, parent).flatMap((eid) => {
    if (hasComponent(world, eid, Sequential)) return freeLayers(world, eid);
    return hasComponent(world, eid, Constraint) || isAudioLayer(world, eid) ? [] : [eid];
  });
}

/** The box around a layer at one of its own frames, or now, as its frame sees it. */
function boxAt(world: EditorWorld, eid: number, moment?: number): Box {
  const { minX, minY, maxX, maxY } = boxAtRest(world, eid);
  const { e, f, ...linear } = matrixAtRest(world, eid, moment);
  const [x, y] = [e + linear.a * minX + linear.c * minY, f + linear.b * minX + linear.d * minY];
  const box = transformedRectBounds({ ...linear, e: x, f: y }, maxX - minX, maxY - minY);
  return { x: box.minX, y: box.minY, width: box.maxX - box.minX, height: box.maxY - box.minY };
}

/** When a layer that moves or grows has come to rest in its frame: the last time that it lies in the middle, or inside. */
function restingMoment(world: EditorWorld, eid: number, frame: Size): number | undefined {
  const { Cache, Keyframe, KeyframeTrack } = world.components;
  const tracks = (Cache.keyframeTracks[eid] ?? []).filter((track) =>
    /^(position|offset|scale)/.test(KeyframeTrack.property[track] ?? ""),
  );
  const moments = tracks.flatMap((track) => keyframesOf(world, track)).map((key) => Keyframe.time[key] ?? 0);
  const fits = (moment: number): number => {
    const { x, y, width, height } = boxAt(world, eid, moment);
    const [right, bottom] = [frame.width - x - width, frame.height - y - height];
    const isInside = Math.min(x, y, right, bottom) >= -1;
    return Number(isInside) + Number(Math.abs(x - right) <= 2) + Number(Math.abs(y - bottom) <= 2);
  };
  return moments.sort((a, b) => fits(b) - fits(a) || b - a)[0];
}

function kindOf(world: EditorWorld, eid: number): Pick<Thing, "kind" | "canBeCut"> {
  const { AssetId, Cache, Geometry } = world.components;
  if (isTextLayer(world, eid)) return { kind: "words" };
  const { b, c } = matrixAtRest(world, eid);
  const isUpright = Math.abs(b) + Math.abs(c) < 0.001;
  const hasMedia = (Cache.fills[eid] ?? []).some((fill) => hasComponent(world, fill, AssetId));
  if (isGroupLayer(world, eid)) {
    const held = entitySubtree(world, eid).filter((one) => one !== eid && isLive(world, one));
    const isSaid = held.some((one) => isTextLayer(world, one));
    return { kind: isSaid && !held.some((one) => hasComponent(world, one, AssetId)) ? "words" : "picture" };
  }
  const isBox = isUpright && Geometry[eid] === GeometryKind.RECT;
  // A frame in a frame, such as the shot of a film, is a picture with a layout of its own.
  const isPlain = isBox && !hasMedia && !isTemplateMount(world, eid) && !stackingOrderOf(world, eid).length;
  return isPlain ? { kind: "panel" } : { kind: "picture", canBeCut: isBox };
}

interface PlacedLayer extends Thing {
  eid: number;
  moment?: number;
  /** As it is by itself, without what scales it. */
  size: Size;
  /** How large its letters are. */
  letters?: number;
  content: ScalableContent;
}

interface FrameLayout extends Size {
  layers: readonly PlacedLayer[];
}

function readLayout(world: EditorWorld, frame: number): FrameLayout {
  const { Computed, TextStyle } = world.components;
  const sizeOf = (eid: number) => ({ width: Computed.width[eid] ?? 0, height: Computed.height[eid] ?? 0 });
  const size = sizeOf(frame);
  // They may have been written since the last frame was drawn.
  for (const eid of entitySubtree(world, frame)) if (isTextLayer(world, eid)) layoutText(world, eid);
  const layers = freeLayers(world, frame).map((eid): PlacedLayer => {
    const moment = restingMoment(world, eid, size);
    const box = boxAt(world, eid, moment);
    const letters = isTextLayer(world, eid) ? TextStyle.fontSize[eid] : undefined;
    const content = collectWhole(world, eid);
    return { eid, moment, box, size: sizeOf(eid), letters, content, ...kindOf(world, eid) };
  });
  return { ...size, layers };
}

/** More than this isn't compared. */
const MOST_COMPARED = 400;

/** How large a frame is, with all that is stored of what is in it; null where that is much. */
function rowsOf(world: EditorWorld, frame: number): string | null {
  const { height, width } = world.components.Computed;
  const members = entitySubtree(world, frame).filter((eid) => eid !== frame && isLive(world, eid));
  if (members.length > MOST_COMPARED) return null;
  return JSON.stringify([width[frame], height[frame], members.map((eid) => serializeEntityRow(world, eid))]);
}

/** How frames lay before their size was changed, and what they have been since. */
const earlierLayouts = perWorld(() => new Map<number, { layout: FrameLayout; rows: string }>());

/** Lets a picture take a box of any shape: what doesn't fit is cut off. */
export function dropProportions(world: EditorWorld, eid: number): void {
  const { AssetId, KeepAspectRatio, ScaleMode: fit } = world.components;
  if (!hasComponent(world, eid, KeepAspectRatio)) return;
  detachComponent(world, eid, KeepAspectRatio);
  for (const fill of layerFillsOf(world, eid)) {
    const isPicture = hasComponent(world, fill, AssetId) && !hasComponent(world, fill, fit);
    if (isPicture) setComponent(world, fill, fit, ScaleMode.COVER);
  }
}

function takeBox(world: EditorWorld, eid: number, size: Size): void {
  const { height, width } = world.components.Computed;
  if (Math.abs(size.width * height[eid]! - size.height * width[eid]!) > size.width + size.height)
    dropProportions(world, eid);
  const resize = () => resizeEntity(world, eid, { ...size });
  // Templates lay themselves out.
  if (isTemplateMount(world, eid) || !stackingOrderOf(world, eid).length) resize();
  else keepLayout(world, eid, resize);
}

/**
 * Arranges what lies in a frame anew when that gets another size, so that all of it is still seen. While a size is stepped
 * or dragged, others come in between: as long as nothing else changes, the layout counts that the frame had before, which
 * comes back with its size. Adjustment layers stay where they are: what they are moved by, they add to their targets.
 */
export function keepLayout(world: EditorWorld, frame: number, resize: () => void): void {
  const { Computed } = world.components;
  const earlier = earlierLayouts(world).get(frame);
  const isAgain = !!earlier && earlier.rows === rowsOf(world, frame);
  const before = isAgain ? earlier.layout : readLayout(world, frame);
  const isArranged = ({ eid }: PlacedLayer) => !isCaptionLayer(world, eid) && !isAdjustmentLayer(world, eid);
  const captions = before.layers.flatMap(({ eid }) =>
    isCaptionLayer(world, eid) ? [holdCaptionPlace(world, eid, frame)] : [],
  );
  resize();
  const after = { width: Computed.width[frame] ?? 0, height: Computed.height[frame] ?? 0 };
  for (const place of captions) place();
  for (const { eid } of before.layers)
    if (isAdjustmentLayer(world, eid)) resizeEntity(world, eid, { ...after });
  const smallest = smallestLetters(after);
  const layers = before.layers
    .filter(isArranged)
    .map((layer) => ({ ...layer, least: layer.letters && Math.min(1, smallest / layer.letters) }));
  const writer = createDragWriter(world);
  for (const [at, { x, y, width, height, scale }] of arrange(layers, before, after).entries()) {
    const { eid, box, moment, size, content } = layers[at]!;
    if (scale === null) {
      takeBox(world, eid, {
        width: Math.round(size.width * (box.width ? width / box.width : 1)),
        height: Math.round(size.height * (box.height ? height / box.height : 1)),
      });
      const now = boxAt(world, eid, moment);
      shiftPosition(world, eid, { x: Math.round(x - now.x), y: Math.round(y - now.y) });
      continue;
    }
    if (scale !== 1 || isAgain) applyScaleToContent(world, content, scale, writer);
    writer.finish();
    shiftPosition(world, eid, { x: Math.round(x - scale * box.x), y: Math.round(y - scale * box.y) });
  }
  const rows = rowsOf(world, frame);
  if (rows) earlierLayouts(world).set(frame, { layout: before, rows });
}
