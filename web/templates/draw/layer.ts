import type { SlotPicture } from "./paint";
import { isLightTheme, isPlaceholderImage } from "./placeholders";
import type { Context2D } from "./shadow";
import { isStill } from "./slot-pictures";

type LayerContext = OffscreenCanvasRenderingContext2D;

/** A canvas of a template's own, pixel upon pixel over the one that it is shown in. */
export interface FrameLayer {
  /**
   * Shows what `paint` paints as one picture, so that its blending reaches nothing beneath. While the entries of
   * `key` and the place of the frame stay the same, the last picture is shown again; without a key never.
   */
  draw(
    context: Context2D,
    frame: { width: number; height: number },
    key: readonly unknown[] | null,
    paint: (context: LayerContext) => void,
  ): void;
  release(): void;
}

const isSameKey = (a: readonly unknown[] | null, b: readonly unknown[]) =>
  a?.length === b.length && b.every((entry, at) => Object.is(entry, a[at]));

export function createFrameLayer(): FrameLayer {
  let canvas: OffscreenCanvas | null = null;
  let shown: readonly unknown[] | null = null;
  return {
    draw(context, { width, height }, key, paint) {
      const space = context.getTransform();
      const corners = [0, width].flatMap((x) => [0, height].map((y) => space.transformPoint({ x, y })));
      const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
      // Only what can be seen: zoomed in, a whole frame would be larger than any canvas.
      const left = Math.max(0, Math.floor(Math.min(...xs)));
      const top = Math.max(0, Math.floor(Math.min(...ys)));
      const right = Math.min(context.canvas.width, Math.ceil(Math.max(...xs)));
      const bottom = Math.min(context.canvas.height, Math.ceil(Math.max(...ys)));
      if (!(right > left && bottom > top)) return;

      const { a, b, c, d, e, f } = space;
      const place = key && [...key, a, b, c, d, e, f, left, top, right, bottom];
      if (!canvas || !place || !isSameKey(shown, place)) {
        const isAsLarge = canvas?.width === right - left && canvas.height === bottom - top;
        if (!canvas || !isAsLarge) canvas = new OffscreenCanvas(right - left, bottom - top);
        const layer = canvas.getContext("2d")!;
        layer.reset();
        layer.setTransform(a, b, c, d, e - left, f - top);
        paint(layer);
        shown = place;
      }
      context.save();
      context.resetTransform();
      context.drawImage(canvas, left, top);
      context.restore();
    },
    release() {
      canvas = shown = null;
    },
  };
}

/** What makes pictures look as they do, as entries of a key; null while one of them may change by itself. */
export function keyOfPictures(pictures: readonly (SlotPicture | null)[]): unknown[] | null {
  const key: unknown[] = [];
  for (const picture of pictures) {
    if (picture && isPlaceholderImage(picture)) key.push(picture.placeholder, isLightTheme());
    else if (!picture || isStill(picture) || picture instanceof VideoFrame) key.push(picture);
    else return null;
  }
  return key;
}
