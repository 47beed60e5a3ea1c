import type { Affine } from "@document/world/geometry";
import type { Context2D } from "./shadow";

const sameAs = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((value, at) => Object.is(value, b[at]));

/** The pixels of a canvas that a box in a space covers. */
function pixelsOf({ canvas }: Context2D, { a, b, c, d, e, f }: Affine, width: number, height: number) {
  const [x, y] = [
    [0, a * width, c * height, a * width + c * height].map((shift) => shift + e),
    [0, b * width, d * height, b * width + d * height].map((shift) => shift + f),
  ];
  const left = Math.max(0, Math.floor(Math.min(...x)));
  const top = Math.max(0, Math.floor(Math.min(...y)));
  const right = Math.min(canvas.width, Math.ceil(Math.max(...x)));
  const bottom = Math.min(canvas.height, Math.ceil(Math.max(...y)));
  return { left, top, width: right - left, height: bottom - top };
}

/**
 * Keeps a drawing that is asked for again as it was: while one template plays, those beside it need no more than a copy
 * of their pixels.
 */
export function createKeptDrawing() {
  let known: readonly unknown[] = [];
  let kept: { canvas: OffscreenCanvas; left: number; top: number } | null = null;

  function keep(
    context: Context2D,
    space: Affine,
    size: { width: number; height: number },
    paint: (context: Context2D) => void,
  ) {
    const { left, top, ...pixels } = pixelsOf(context, space, size.width, size.height);
    if (pixels.width < 1 || pixels.height < 1) return null;
    const canvas = new OffscreenCanvas(pixels.width, pixels.height);
    const own = canvas.getContext("2d");
    if (!own) return null;
    const { a, b, c, d, e, f } = space;
    own.setTransform(a, b, c, d, e - left, f - top);
    paint(own);
    return { canvas, left, top };
  }

  return {
    /**
     * Paints a box, and may leave the context in another space. `state` is all that the picture depends on besides the
     * present one.
     */
    draw(
      context: Context2D,
      space: Affine,
      size: { width: number; height: number },
      state: readonly unknown[],
      paint: (context: Context2D) => void,
    ): void {
      const { a, b, c, d, e, f } = space;
      const { canvas, filter, globalAlpha, globalCompositeOperation } = context;
      const now = [...state, size.width, size.height, a, b, c, d, e, f, canvas.width, canvas.height];
      const isSame = sameAs(known, now);
      known = now;
      if (!isSame) kept = null;
      // See-through cards show each other, but not in a picture that is see-through as a whole.
      const isPlain = globalAlpha === 1 && globalCompositeOperation === "source-over" && filter === "none";
      if (isSame && isPlain) kept ??= keep(context, space, size, paint);
      if (!kept || !isPlain) {
        paint(context);
        return;
      }
      context.resetTransform();
      context.drawImage(kept.canvas, kept.left, kept.top);
    },
    forget(): void {
      known = [];
      kept = null;
    },
  };
}
