import { type EditorWorld, parentOf, setComponent, TextBaseline } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { captionPresetOf } from "./presets";

/** Kept free between a caption and the edge of its scene. */
const MARGIN = 80;

export interface CaptionBox {
  width: number;
  height: number;
  align: TextBaseline;
  /** Its left edge; without one it lies in the middle. */
  x?: number;
}

/** Where a caption lies in its scene as long as nobody moves it. */
function boxInScene(world: EditorWorld, caption: number, scene: number, box: CaptionBox) {
  const { Caption, Computed } = world.components;
  const { height } = box;
  const sceneWidth = Computed.width[scene] ?? 0;
  // In a narrow scene long lines break, or their ends would lie outside.
  const room = sceneWidth - 2 * (box.x ?? 0);
  const width = room > 0 ? Math.min(box.width, room) : box.width;
  const align = Caption.verticalAlign[caption] ?? box.align;
  const below = (Computed.height[scene] ?? 0) - height;
  const y = align === TextBaseline.TOP ? MARGIN : align === TextBaseline.BOTTOM ? below - MARGIN : below / 2;
  const x = box.x ?? (sceneWidth - width) / 2;
  return { width, height, x: Math.round(x), y: Math.round(y) };
}

/** The middle of a caption that somebody has moved away from the place of its box; null when nobody has. */
function chosenMiddle(world: EditorWorld, caption: number, scene: number, box: CaptionBox) {
  const { Computed, Position } = world.components;
  const given = boxInScene(world, caption, scene, box);
  const left = Position.x[caption] ?? 0;
  const top = Position.y[caption] ?? 0;
  if (Math.round(left) === given.x && Math.round(top) === given.y) return null;
  const x = left + (Computed.width[caption] ?? 0) / 2;
  const y = top + (Computed.height[caption] ?? 0) / 2;
  // A scene of another size may have left it outside.
  const isInside =
    x >= 0 && y >= 0 && x <= (Computed.width[scene] ?? 0) && y <= (Computed.height[scene] ?? 0);
  return isInside ? { x, y } : null;
}

/**
 * Gives a caption its box, and its place in the scene that it lies in. One that somebody has moved since it got its
 * `former` box stays there, as it does on the canvas itself.
 */
export function placeCaptionBox(
  world: EditorWorld,
  caption: number,
  box: CaptionBox,
  former?: CaptionBox,
): void {
  const scene = parentOf(world, caption);
  if (scene === null) {
    resizeEntity(world, caption, { width: box.width, height: box.height });
    return;
  }
  const middle = former ? chosenMiddle(world, caption, scene, former) : null;
  const { width, height, x, y } = boxInScene(world, caption, scene, box);
  resizeEntity(world, caption, { width, height });
  const place = middle ? { x: middle.x - width / 2, y: middle.y - height / 2 } : { x, y };
  setComponent(world, caption, world.components.Position, place);
}

/**
 * Call it before the scene of a caption gets another size, and the answer afterwards: the caption lies where captions do in
 * the new one, or as far down and across as somebody had moved it.
 */
export function holdCaptionPlace(world: EditorWorld, caption: number, scene: number): () => void {
  const { Caption, Computed, Position } = world.components;
  const { box } = captionPresetOf(Caption.type[caption]);
  const middle = chosenMiddle(world, caption, scene, box);
  const [before, down] = [Computed.width[scene] || 1, Computed.height[scene] || 1];
  return () => {
    const { width, height, x, y } = boxInScene(world, caption, scene, box);
    resizeEntity(world, caption, { width, height });
    const place = middle && {
      x: Math.round((middle.x * Computed.width[scene]) / before - width / 2),
      y: Math.round((middle.y * Computed.height[scene]) / down - height / 2),
    };
    setComponent(world, caption, Position, place ?? { x, y });
  };
}
