import { type EditorWorld, parentOf, setComponent, TextBaseline } from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

/** Kept free between a caption and the edge of its scene. */
const MARGIN = 80;

export interface CaptionBox {
  width: number;
  height: number;
  align: TextBaseline;
}

/** Gives a caption its box in the scene that it lies in; false for one that lies nowhere. */
export function placeCaptionBox(world: EditorWorld, caption: number, box: CaptionBox): boolean {
  const scene = parentOf(world, caption);
  if (scene === null) return false;
  const { Caption, Computed, Position } = world.components;
  const { width, height } = box;
  const [sceneWidth, sceneHeight] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  const align = Caption.verticalAlign[caption] ?? box.align;
  const below = sceneHeight - height;
  const y = align === TextBaseline.TOP ? MARGIN : align === TextBaseline.BOTTOM ? below - MARGIN : below / 2;
  resizeEntity(world, caption, { width, height });
  setComponent(world, caption, Position, { x: Math.round((sceneWidth - width) / 2), y: Math.round(y) });
  return true;
}
