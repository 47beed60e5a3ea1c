import { type EditorWorld, parentOf, setComponent, TextBaseline } from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

/** Kept free between a caption and the edge of its scene. */
const MARGIN = 80;

export interface CaptionBox {
  width: number;
  height: number;
  align: TextBaseline;
}

/** Gives a caption its box, and its place in the scene that it lies in. On the canvas itself it stays where it is. */
export function placeCaptionBox(world: EditorWorld, caption: number, box: CaptionBox): void {
  const { width, height } = box;
  resizeEntity(world, caption, { width, height });
  const scene = parentOf(world, caption);
  if (scene === null) return;
  const { Caption, Computed, Position } = world.components;
  const [sceneWidth, sceneHeight] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  const align = Caption.verticalAlign[caption] ?? box.align;
  const below = sceneHeight - height;
  const y = align === TextBaseline.TOP ? MARGIN : align === TextBaseline.BOTTOM ? below - MARGIN : below / 2;
  setComponent(world, caption, Position, { x: Math.round((sceneWidth - width) / 2), y: Math.round(y) });
}
