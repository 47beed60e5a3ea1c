const SOFTWARE = /swiftshader|llvmpipe|softpipe|software|basic render/i;
let known: boolean | undefined;

/**
 * Whether a graphics card draws the page's canvases. Where a processor imitates one, a canvas whose pixels stay in
 * memory is several times faster to draw and to encode.
 */
export function hasGraphicsCard(): boolean {
  if (known !== undefined) return known;
  const context = new OffscreenCanvas(1, 1).getContext("webgl");
  const names = context?.getExtension("WEBGL_debug_renderer_info");
  const renderer = String((names && context?.getParameter(names.UNMASKED_RENDERER_WEBGL)) ?? "");
  context?.getExtension("WEBGL_lose_context")?.loseContext();
  known = context !== null && !SOFTWARE.test(renderer);
  return known;
}

type GetContext = (this: unknown, kind: string, settings?: object) => unknown;

/**
 * Makes canvases keep their pixels in memory where there is no graphics card, unless their code says otherwise:
 * playing a film then takes less than half the work. It has to reach the canvases of libraries, too, so it stands in between.
 */
export function preferMemoryForCanvases(): void {
  for (const { prototype } of [HTMLCanvasElement, OffscreenCanvas]) {
    const getContext = prototype.getContext as GetContext;
    const inMemory: GetContext = function (kind, settings) {
      const isSlow = kind === "2d" && !hasGraphicsCard();
      return getContext.call(this, kind, isSlow ? { willReadFrequently: true, ...settings } : settings);
    };
    Object.assign(prototype, { getContext: inMemory });
  }
}

/**
 * A canvas for drawing layers where nobody looks. Chromium smooths the edges of clips only on a page's own kind of
 * canvas: on the other one, round photos come out jagged. Drawing code treats both kinds alike. One without a pixel, as
 * for what is seen from very far away, couldn't be drawn.
 */
export function createLayerCanvas(width: number, height: number): OffscreenCanvas {
  const size = { width: Math.max(1, width), height: Math.max(1, height) };
  if (typeof document === "undefined") return new OffscreenCanvas(size.width, size.height);
  const canvas = Object.assign(document.createElement("canvas"), size);
  return canvas as unknown as OffscreenCanvas;
}

/** The picture on a canvas of either kind, as a file. */
export function readCanvas(canvas: OffscreenCanvas, type: string, quality?: number): Promise<Blob> {
  if (canvas instanceof OffscreenCanvas) return canvas.convertToBlob({ type, quality });
  const own = canvas as unknown as HTMLCanvasElement;
  return new Promise((resolve, reject) =>
    own.toBlob(
      (blob) =>
        blob
          ? resolve(blob)
          : reject(new Error("This picture is too large to be written. Choose a smaller size.")),
      type,
      quality,
    ),
  );
}

/** The file in a "data:" address, which nobody has to give back. */
export function dataAddress(file: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
