import type { PixelSize } from "@contracts/generation";
import { type Accessor, createMemo } from "solid-js";
import type { GalleryItem, GenerationGroup } from "./groups";
import { type createGalleryLayout, rowTileSize } from "./layout";
import { tileRatio } from "./tile";
import type { View } from "./windowed";

export const GAP = 8;
const EDGE = 16;
/** Of the heading, with the room around it. */
const GROUP_HEIGHT = 60;

/** How large creations are shown, and where they lie: each making in lines of its own, or all in columns. */
export function createGalleryWall(
  layout: ReturnType<typeof createGalleryLayout>,
  view: View,
  shown: Accessor<readonly GenerationGroup[]>,
) {
  const items = createMemo(() => shown().flatMap((group) => group.tiles));
  /** The items in turn, each column from top to bottom. */
  const columns = createMemo(() => {
    const count = layout.columns();
    const dealt: GalleryItem[][] = Array.from({ length: count }, () => []);
    for (const [index, item] of items().entries()) dealt[index % count]!.push(item);
    return dealt;
  });
  /** Between the edges. */
  const room = () => Math.max(0, view.width() - 2 * EDGE);
  const tileBox = (item: GalleryItem): PixelSize => {
    if (layout.layout() === "rows") return rowTileSize(layout.side(), tileRatio(item));
    const width = Math.floor((room() - (layout.columns() - 1) * GAP) / layout.columns());
    return { width, height: layout.layout() === "grid" ? width : Math.round(width / tileRatio(item)) };
  };
  /** Its tiles lie in lines, as many as there is room for. */
  const groupHeight = ({ tiles }: GenerationGroup) => {
    let [x, lineHeight, height] = [0, 0, GROUP_HEIGHT];
    for (const item of tiles) {
      const size = tileBox(item);
      if (x > 0 && x + size.width > room()) {
        height += lineHeight + GAP;
        [x, lineHeight] = [0, 0];
      }
      x += size.width + GAP;
      lineHeight = Math.max(lineHeight, size.height);
    }
    return height + lineHeight;
  };
  /** Stacks that stand side by side, with the creations in each part of them. */
  const stacks = () =>
    layout.layout() === "rows"
      ? [shown().map((group) => ({ keys: group.tiles.map(({ key }) => key), height: groupHeight(group) }))]
      : columns().map((column) =>
          column.map((item) => ({ keys: [item.key], height: tileBox(item).height + GAP })),
        );
  const topOf = (wanted: string): number | undefined => {
    for (const stack of stacks()) {
      let top = 0;
      for (const { keys, height } of stack) {
        if (keys.includes(wanted)) return top;
        top += height;
      }
    }
  };
  /** How far the person has scrolled, and by which creation that is known when others have come or gone. */
  const standing = () => {
    const top = view.scroller()?.scrollTop ?? 0;
    let below = -top;
    for (const { keys, height } of top > 0 ? stacks()[0]! : []) {
      if (below >= 0) return { top, key: keys[0]!, below };
      below += height;
    }
    return { top };
  };
  return {
    columns,
    tileBox,
    groupHeight,
    height: () => Math.max(...stacks().map((stack) => stack.reduce((sum, part) => sum + part.height, 0))),
    topOf,
    standing,
  };
}
