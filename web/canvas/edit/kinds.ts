import {
  type Component,
  type ComponentStores,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  isZoomClipKey,
  parentOf,
} from "@document/world/core";

type KindTest = (world: EditorWorld, eid: number) => boolean;

const carries =
  (pick: (components: ComponentStores) => Component): KindTest =>
  (world, eid) =>
    hasComponent(world, eid, pick(world.components));
const isDrawnAs =
  (kind: GeometryKind): KindTest =>
  (world, eid) =>
    hasComponent(world, eid, world.components.Geometry) && world.components.Geometry[eid] === kind;

export const isScene = carries((c) => c.Scene);
export const isMaskLayer = carries((c) => c.IsMask);
export const isSequence = carries((c) => c.Sequential);
export const isCaptionLayer = carries((c) => c.Caption);
export const isAudioLayer = carries((c) => c.Audio);
export const isAdjustmentLayer = carries((c) => c.AdjustmentLayer);
export const isGroupLayer = carries((c) => c.Group);
export const isTextLayer = isDrawnAs(GeometryKind.TEXT);
export const isVectorPathLayer = isDrawnAs(GeometryKind.PATH);
export const isEllipseLayer = isDrawnAs(GeometryKind.ELLIPSE);
/** Pictures, videos and sounds are rectangles too. */
export const isRectangleLayer = isDrawnAs(GeometryKind.RECT);
export const isShapeLayer: KindTest = (world, eid) =>
  hasComponent(world, eid, world.components.Geometry) && !isTextLayer(world, eid);
export const isZoomLayer: KindTest = (world, eid) => isZoomClipKey(world.components.Key[eid]);

/** Whether a layer has an outline that can appear as if somebody drew it. */
export const canBeDrawn: KindTest = (world, eid) =>
  (isVectorPathLayer(world, eid) || isRectangleLayer(world, eid) || isEllipseLayer(world, eid)) &&
  !!world.components.Cache.strokes[eid]?.length;

/** The live entity that a template's program draws. */
export const isTemplateMount: KindTest = (world, eid) => {
  const { Deleted, Key, MountScript } = world.components;
  return (
    hasComponent(world, eid, MountScript) &&
    !hasComponent(world, eid, Deleted) &&
    (Key[eid] ?? "").startsWith("velk:")
  );
};

/** The frame in which a layer stands itself, not in a group. The clips of a sequence stand where it does. */
export function frameAround(world: EditorWorld, eid: number): number | null {
  const { Geometry, Group } = world.components;
  if (!hasComponent(world, eid, Geometry) && !hasComponent(world, eid, Group)) return null;
  let holder = parentOf(world, eid);
  while (holder !== null && isSequence(world, holder)) holder = parentOf(world, holder);
  return holder !== null && (isScene(world, holder) || isTemplateMount(world, holder)) ? holder : null;
}

export const isFramedLayer: KindTest = (world, eid) => frameAround(world, eid) !== null;
