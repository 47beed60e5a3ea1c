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
