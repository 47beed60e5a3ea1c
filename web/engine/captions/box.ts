import { type EditorWorld, parentOf, setComponent, TextBaseline } from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";

/** Kept free between a caption and the edge of its scene. */
const MARGIN = 80;

export interface CaptionBox {
  width: number;
  height: number;
  align: TextBaseline;
  /** Its left edge; without one it lies in the middle. */
  x?: number;
}

/** Gives a caption its box, and its place in the scene that it lies in. On the canvas itself it stays where it is. */
export function placeCaptionBox(world: EditorWorld, caption: number, box: CaptionBox): void {
  const { Caption, Computed, Position } = world.components;
  const scene = parentOf(world, caption);
  const { height } = box;
  const sceneWidth = scene === null ? 0 : (Computed.width[scene] ?? 0);
  // In a narrow scene long lines break, or their ends would lie outside.
  const room = sceneWidth - 2 * (box.x ?? 0);
  const width = room > 0 ? Math.min(box.width, room) : box.width;
  resizeEntity(world, caption, { width, height });
  if (scene === null) return;
  const sceneHeight = Computed.height[scene] ?? 0;
  const align = Caption.verticalAlign[caption] ?? box.align;
  const below = sceneHeight - height;
  const y = align === TextBaseline.TOP ? MARGIN : align === TextBaseline.BOTTOM ? below - MARGIN : below / 2;
  const x = box.x ?? (sceneWidth - width) / 2;
  setComponent(world, caption, Position, { x: Math.round(x), y: Math.round(y) });
}
