import { dropProportions, keepLayout } from "@canvas/edit/frame-layout";
import { isGroupLayer, isScene, isTextLayer } from "@canvas/edit/kinds";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { resizeEntity, type SizeChange } from "@document/world/geometry";
import { holdTextSide } from "@picture/text/style";
import { isTypeReel, resizeTypeReel, sizeWithSides } from "@templates/reels/resize";

/** Sides may miss the proportions of a picture by a pixel, as they are whole. */
const ROUNDING = 1;

/** A group has no size that could be set, but a scale, which is no part of how large it says it is. */
function refuseGroup(world: EditorWorld, group: number, { width, height }: SizeChange): never {
  const { Computed } = world.components;
  const [asked, own] =
    width === undefined ? [height, Computed.height[group]] : [width, Computed.width[group]];
  const record = { UniformScale: Number(((asked ?? 0) / (own || 1)).toPrecision(4)) };
  const scale = JSON.stringify({ ops: [{ op: "record", eid: group, record }] });
  throw new Error(
    `${group} is a group, which is as large as what is in it — resize its layers, or scale it with edit_records ${scale}`,
  );
}

/**
 * Gives a layer the sides that were asked for. With one of them a picture keeps its proportions; with both it fills its
 * box, and what doesn't fit is cut off.
 */
export function resizeLayer(world: EditorWorld, layer: number, { width, height }: SizeChange): void {
  const { KeepAspectRatio: kept } = world.components;
  if (isGroupLayer(world, layer)) refuseGroup(world, layer, { width, height });
  if (isTypeReel(world, layer)) {
    resizeTypeReel(world, layer, sizeWithSides(world, layer, { width, height }));
    return;
  }
  if (width !== undefined && height !== undefined && hasComponent(world, layer, kept)) {
    const ratio = (kept.width[layer] || 1) / (kept.height[layer] || 1);
    if (Math.abs(width / ratio - height) > ROUNDING) dropProportions(world, layer);
  }
  if (isTextLayer(world, layer)) {
    if (width !== undefined) holdTextSide(world, layer, "width");
    if (height !== undefined) holdTextSide(world, layer, "height");
  }
  const resize = () =>
    resizeEntity(world, layer, {
      ...(width !== undefined && { width }),
      ...(height !== undefined && { height }),
    });
  if (isScene(world, layer)) keepLayout(world, layer, resize);
  else resize();
}
