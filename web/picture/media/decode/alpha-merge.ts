/** Largest picture that joining colour and alpha gives: previews never show more. */
const MAX_PIXELS = 1280 * 720;

/**
 * No vertex buffer is needed: the four vertex numbers alone give the corners of a strip that fills
 * the canvas. Vertex 2, for instance, gets uv (0, 1) and so lands at (-1, 1), the top left.
 */
const VERTEX = `#version 300 es
out vec2 uv;
void main() {
  uv = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1);
  gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
}`;

/**
 * Colour is multiplied by alpha here because the context is created with `premultipliedAlpha`;
 * unmultiplied values would show too bright at soft edges.
 */
const FRAGMENT = `#version 300 es
precision mediump float;
uniform sampler2D colorTex;
uniform sampler2D alphaTex;
in vec2 uv;
out vec4 result;
void main() {
  float a = texture(alphaTex, uv).r;
  result = vec4(texture(colorTex, uv).rgb * a, a);
}`;

interface Merger {
  canvas: OffscreenCanvas;
  gl: WebGL2RenderingContext;
  color: WebGLTexture;
  alpha: WebGLTexture;
}

let merger: Merger | null = null;
/**
 * Remembers a failed set-up, so that later frames don't try again each time.
 */
let impossible = false;
/**
 * Only ever grows, and is filled across an await: two overlapping merges would overwrite each
 * other's bytes.
 */
let planes = new Uint8Array(0);
let flipped = new Uint8Array(0);

function createMerger(): Merger | null {
  if (typeof OffscreenCanvas === "undefined") return null;
  const canvas = new OffscreenCanvas(1, 1);
  const gl = canvas.getContext("webgl2", {
    alpha: true,
    premultipliedAlpha: true,
    antialias: false,
    depth: false,
    stencil: false,
  });
  if (!gl) return null;
  const program = gl.createProgram();
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(kind)!;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) return null;
  gl.useProgram(program);
  gl.uniform1i(gl.getUniformLocation(program, "colorTex"), 0);
  gl.uniform1i(gl.getUniformLocation(program, "alphaTex"), 1);
  gl.bindVertexArray(gl.createVertexArray());
  gl.disable(gl.BLEND);
  // Alpha rows are packed without padding. With the default alignment of 4, a row 6 pixels wide
  // would be read as 8 bytes and the picture would slant.
  gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
  const texture = (unit: number) => {
    const made = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D, made);
    // The default filter expects mipmaps; without them the texture would count as incomplete and
    // read as black.
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return made;
  };
  return { canvas, gl, color: texture(0), alpha: texture(1) };
}

function getMerger(): Merger | null {
  // A lost context makes its textures useless, so everything is built anew.
  if (merger && !merger.gl.isContextLost()) return merger;
  if (impossible) return null;
  merger = createMerger();
  impossible = merger === null;
  return merger;
}

/**
 * Joins a colour frame with the frame whose brightness is its alpha. Null when they can't be joined; the
 * caller then shows the colour frame as it is. Neither frame is closed.
 */
export async function mergeAlphaFrames(color: VideoFrame, alpha: VideoFrame): Promise<ImageBitmap | null> {
  // A frame whose format is null is turned down here too.
  if (!alpha.format?.startsWith("I4") && alpha.format !== "NV12") return null;
  // `copyTo` copies the visible rectangle by default, so the row loop must use the same measures.
  const width = alpha.visibleRect?.width ?? alpha.codedWidth;
  const height = alpha.visibleRect?.height ?? alpha.codedHeight;
  const size = alpha.allocationSize();
  if (planes.length < size) planes = new Uint8Array(size);
  // The last await: from here on nothing can come between the GL calls of one merge.
  const [luma] = await alpha.copyTo(planes);
  const target = getMerger();
  if (!target || !luma) return null;
  const { canvas, gl } = target;

  // The root spreads the reduction over both sides: 2560 × 1440 has four times the permitted
  // pixels, so the scale is 0.5 and 1280 × 720 comes out. Smaller pictures are never enlarged.
  const scale = Math.min(1, Math.sqrt(MAX_PIXELS / (color.displayWidth * color.displayHeight)));
  const outWidth = Math.max(1, Math.floor(color.displayWidth * scale));
  const outHeight = Math.max(1, Math.floor(color.displayHeight * scale));
  if (canvas.width !== outWidth || canvas.height !== outHeight) {
    canvas.width = outWidth;
    canvas.height = outHeight;
  }
  gl.viewport(0, 0, outWidth, outHeight);

  gl.activeTexture(gl.TEXTURE0);
  gl.bindTexture(gl.TEXTURE_2D, target.color);
  gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, color);
  gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);

  // Flipping on upload does not reach byte buffers, so the rows are turned here.
  if (flipped.length !== width * height) flipped = new Uint8Array(width * height);
  for (let row = 0; row < height; row++) {
    // The stride can exceed the width, so only `width` bytes of each row are taken. Of three rows,
    // row 0 goes to `2 * width`, the last place.
    const start = luma.offset + row * luma.stride;
    flipped.set(planes.subarray(start, start + width), (height - 1 - row) * width);
  }
  gl.activeTexture(gl.TEXTURE1);
  gl.bindTexture(gl.TEXTURE_2D, target.alpha);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.R8, width, height, 0, gl.RED, gl.UNSIGNED_BYTE, flipped);

  gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  // Hands the drawn pixels over without copying; the bitmap is then the caller's to close.
  return canvas.transferToImageBitmap();
}
