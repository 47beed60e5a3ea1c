type Edges = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

/** The pixels of the screen that the browser paints a box on. It rounds each edge, which isn't the same as the size. */
export function devicePixelsOf({ left, top, right, bottom }: Edges): { width: number; height: number } {
  const pixel = (edge: number) => Math.round(edge * devicePixelRatio);
  return { width: pixel(right) - pixel(left), height: pixel(bottom) - pixel(top) };
}
