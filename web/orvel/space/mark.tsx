import { overlayTransform } from "./camera";
import { SPACE_THEMES, type SpaceTheme, TILE_RADIUS } from "./drawing";
import type { WrappedHit, WrappedTile } from "./wrapped-grid";

/** The tile under the pointer. */
export interface MarkedTile extends WrappedHit {
  hasOpenTag: boolean;
}

/** In pixels on the screen, whatever the scale. */
const OPEN_TAG = { width: 46, height: 22, bottom: 10 } as const;
/** Around the button, for fingers. */
const OPEN_MARGIN = 8;

/** Whether there is room for the button on a tile. Far away, a press can only mean the picture as a whole. */
export const showsOpenTag = ({ w, h }: Pick<WrappedTile, "w" | "h">, scale: number): boolean =>
  scale >= 1 && w * scale >= 72 && h * scale >= 64;

/** Whether a point of the plane lies on the button of a tile. */
export function inOpenArea(
  { tile, x, y }: Pick<WrappedHit, "tile" | "x" | "y">,
  scale: number,
  at: { x: number; y: number },
): boolean {
  const { width, height, bottom } = OPEN_TAG;
  const middle = y + tile.h / 2 - (bottom + height / 2) / scale;
  return (
    Math.abs(at.x - x) * scale <= width / 2 + OPEN_MARGIN &&
    Math.abs(at.y - middle) * scale <= height / 2 + OPEN_MARGIN
  );
}

/** Stands on the plane, above the films that play there; its lines and its button keep their size on the screen. */
export function TileMark(props: { marked: MarkedTile; theme: SpaceTheme }) {
  const px = (size: number) => `calc(${size}px / var(--space-scale))`;
  const colors = () => SPACE_THEMES[props.theme];
  return (
    <div
      class="space-mark absolute top-0 left-0"
      style={{
        width: `${props.marked.tile.w}px`,
        height: `${props.marked.tile.h}px`,
        transform: overlayTransform(props.marked),
        "border-radius": `${TILE_RADIUS}px`,
        outline: `${px(1.25)} solid ${colors().hoverOutline}`,
      }}
    >
      {props.marked.hasOpenTag && (
        <span
          class="absolute left-1/2 grid -translate-x-1/2 place-items-center"
          style={{
            bottom: px(OPEN_TAG.bottom),
            width: px(OPEN_TAG.width),
            height: px(OPEN_TAG.height),
            "border-radius": px(4),
            "font-size": px(12),
            "line-height": 1,
            "box-shadow": `0 ${px(3)} ${px(10)} ${colors().openTagShadow}`,
            background: colors().openTagBackground,
            color: colors().openTagText,
          }}
        >
          Open
        </span>
      )}
    </div>
  );
}
